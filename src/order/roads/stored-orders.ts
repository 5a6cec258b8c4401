import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import type { MenuStock } from '../../core/records/master-data.ts';
import { Failures } from '../../ui/failures.ts';
import { GuestNotificationService } from '../api/guest-notification.service.ts';
import { isClosed } from '../engine/is-settled.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { isTakenHere } from '../engine/payment-facts.ts';
import { CashBack } from './cash-back.ts';
import { FollowUps } from './follow-ups.ts';
import { GuestDishes } from './guest-dishes.ts';
import { OutsideBooks } from './outside-books.ts';
import { PrintCounts } from './print-counts.ts';
import { isPaidAnew, markedAsSaved } from './save.rules.ts';

export interface StoredOrder {
  /** The back office's copy. */
  stored: OrderRecord;
  /** As it was sent: its news are what the others hear of. Without it, there are none but a payment. */
  sent?: OrderRecord;
  /** What is left, where the answer says so. */
  stock?: MenuStock[];
  /**
   * What has stored it. "regroup" is a split, merge or transfer, "posting" a hotel's room, "gateway" a payment of which hotels
   * haven't heard yet. Of a "list" of paid orders, `OwedReceipts` tells hotels and the tax office.
   */
  by: 'save' | 'regroup' | 'posting' | 'gateway' | 'list';
}

/**
 * Everybody who has to hear of an order that the back office has stored, whichever road has brought it there. Who is to hear
 * of it on all roads is a line here.
 */
@Injectable({ providedIn: 'root' })
export class StoredOrders {
  private readonly databaseService = inject(DatabaseService);
  private readonly guestNotificationService = inject(GuestNotificationService);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly followUps = inject(FollowUps);
  private readonly cashBack = inject(CashBack);
  private readonly guestDishes = inject(GuestDishes);
  private readonly printCounts = inject(PrintCounts);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /**
   * The order is safe by now, so nothing in here may make its road look failed. Gives it as it is stored afterwards, with all
   * that its receipt must show.
   */
  follow(order: StoredOrder): Promise<OrderRecord> {
    // Whoever regroups orders announces them together: each time, all terminals read their floors again.
    if (order.by !== 'regroup')
      this.failures.onlyLog(() => this.followUps.announceTables([order.sent ?? order.stored]));
    return this.tellOthers(order);
  }

  /** Lists are read again once for all of them. */
  async followList(orders: OrderRecord[]): Promise<void> {
    this.failures.onlyLog(() => this.followUps.announceTables(orders));
    for (const stored of orders) await this.tellOthers({ stored, by: 'list' });
  }

  private async tellOthers({ stored, sent = markedAsSaved(stored), stock, by }: StoredOrder) {
    if (isPaidAnew(sent)) await this.printCounts.countReceiptsAnew(stored).catch(this.failures.log);
    this.failures.onlyLog(
      () => this.cashBack.afterSave(sent),
      () => this.followUps.sendToBarController(sent),
      () => this.followUps.updateMenuItemStock(stock, sent),
      () => this.guestDishes.tellKitchen(sent, stored),
      () => this.tellGuest(sent, stored, by),
    );
    await this.keepLocally(sent, stored).catch(this.failures.log);
    const order = await this.tellBooks(sent, stored, by).catch(this.failures.log);
    if (!order) return stored;
    if (order !== stored) await this.keepLocally(sent, order).catch(this.failures.log);
    return order;
  }

  /** Of its payment he hears when that is stored, not later. */
  private tellGuest(sent: OrderRecord, stored: OrderRecord, by: StoredOrder['by']): void {
    if (by === 'regroup') return;
    if (sent.unsynced)
      this.guestNotificationService.sendKept(sent.guestdata.guestunkid, stored).catch(this.failures.log);
    const isPaidNow = by !== 'save' || sent.paymentdata.some(isTakenHere);
    for (const event of this.followUps.guestEventsOf(sent, isPaidNow))
      this.guestNotificationService.sendNotification(stored, event);
    this.followUps.cldOrderStatusUpdate(sent, stored);
  }

  /** A closed order leaves the device, or it would look unpaid as soon as the network goes. */
  private async keepLocally(sent: OrderRecord, stored: OrderRecord): Promise<void> {
    const closed = isClosed(stored, this.common.getCurDigitsAfterDecimal());
    await this.databaseService.keepSavedOrder(sent, closed ? undefined : stored);
  }

  private async tellBooks(sent: OrderRecord, stored: OrderRecord, by: StoredOrder['by']) {
    if (by === 'gateway') return this.outsideBooks.afterPayment(stored);
    if (by === 'posting') await this.outsideBooks.afterPosting(sent, stored);
    else if (by !== 'list') await this.outsideBooks.afterStoring(stored, sent);
    return stored;
  }
}
