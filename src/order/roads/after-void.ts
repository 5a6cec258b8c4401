import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { sameId } from '../../core/records/values.ts';
import { GuestNotificationService } from '../api/guest-notification.service.ts';
import type { VoidReply } from '../api/order-api.service.ts';
import { nothingDue } from '../engine/is-settled.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { GuestChannel, OrderPrinter } from '../ports.ts';
import { Failures } from '../../ui/failures.ts';
import { CashBack } from './cash-back.ts';
import { FollowUps } from './follow-ups.ts';
import { OutsideBooks } from './outside-books.ts';
import { stillMade, voidTicketOf } from './void.rules.ts';

/** What follows once the back office has voided orders. */
@Injectable({ providedIn: 'root' })
export class AfterVoid {
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly guestNotificationService = inject(GuestNotificationService);
  private readonly guestChannel = inject(GuestChannel);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly followUps = inject(FollowUps);
  private readonly cashBack = inject(CashBack);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** `orders` are as they stood before the void. Of one that `isLate`, nothing is printed any more. */
  async followUp(
    reply: VoidReply,
    orders: OrderRecord[],
    by: { reasonunkid: string; voidBy: string },
    isLate = false,
  ): Promise<void> {
    this.followUps.updateMenuItemStock(reply.stockitem);
    this.followUps.announceTables(orders);
    this.outsideBooks.afterVoiding(orders).catch(this.failures.log);
    this.cashBack.afterVoid(orders);
    for (const guest of reply.contactless ?? []) {
      const own = orders.find(({ guestdata }) =>
        sameId(guestdata.contactless?.cldorderqueueunkid, guest.cldorderqueueunkid),
      );
      this.guestChannel.sendNotificationToCLD('order_status_update', {
        status: 'REJECTED',
        device_id: guest.device_UUID,
        queueunkid: guest.cldorderqueueunkid,
        display_order_no: (own ?? orders[0]).guestdata.display_order_no,
      });
    }

    const entries = reply.notification_data ?? [];
    if (!entries.length) return;
    const folios = entries.map((entry) => String(entry.foliounkid));
    const stamp = { ...by, void_datetime: DateTimeUtil.getWorkingDateTimeString() };
    const notices = entries.flatMap((entry) => {
      const order = orders.find(({ guestdata }) => sameId(guestdata.foliounkid, entry.foliounkid));
      return order ? [{ ...entry, orderdata: voidTicketOf(order, stamp) }] : [];
    });
    if (!isLate) for (const notice of notices) this.print(notice.orderdata);
    await this.followUps.removeLocalOrders(folios).catch(this.failures.log);
    this.guestNotificationService.sendNotification(notices, 'ONVOIDORDER');
  }

  private print(ticket: OrderRecord): void {
    this.orderPrinter.printingWrapper('voidOrder', ticket);
    const isPaid = nothingDue(ticket, this.common.getCurDigitsAfterDecimal());
    const orderdata = isPaid ? stillMade(ticket) : ticket.orderdata;
    if (!orderdata.length) return;
    this.orderPrinter.printKot({ ...ticket, orderdata }, false, true);
    this.orderPrinter.printCheckersKot({ ...ticket, orderdata });
  }
}
