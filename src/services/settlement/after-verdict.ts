import { inject, Injectable } from '@angular/core';
import { isOn } from '../../core/records/values.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { GatewayResult } from '../../order/ports.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import { OwedReceipts, type Receipt } from '../../order/roads/owed-receipts.ts';
import { SaveRoad } from '../../order/roads/save-road.ts';
import { Failures } from '../../ui/failures.ts';

/** What follows a card's payment, which the back office has recorded already. */
@Injectable({ providedIn: 'root' })
export class AfterVerdict {
  private readonly orderApiService = inject(OrderApiService);
  private readonly saveRoad = inject(SaveRoad);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly owedReceipts = inject(OwedReceipts);
  private readonly followUps = inject(FollowUps);
  private readonly failures = new Failures('SETTLEMENT');

  async paid({
    folioUnkId,
    settleOrderWithPrint,
  }: Pick<GatewayResult, 'folioUnkId' | 'settleOrderWithPrint'>): Promise<void> {
    if (!folioUnkId) return;
    const paid = await this.orderApiService.getOrderData(String(folioUnkId));
    this.announce(paid);
    this.failures.onlyLog(() => this.followUps.tellGuestOfPayment(paid));
    const receipt: Receipt = isOn(settleOrderWithPrint) ? 'wanted' : 'none';
    // To whoever takes it up after a reload, the payments are news.
    const sent: OrderRecord = { ...paid, paymentdata: paid.paymentdata.map((line) => ({ ...line, add: 0 })) };
    const tell = async () => {
      const order = await this.outsideBooks.afterPayment(paid);
      if (order !== paid) this.announce(order);
      return order;
    };
    const print = (order: OrderRecord) => this.owedReceipts.print(order, receipt);
    await this.owedReceipts.sendNoted({ orders: [sent], receipt }, tell, print);
  }

  /** The device's copy is renewed, too: it would look unpaid as soon as the network goes. */
  private announce(order: OrderRecord): void {
    this.failures.onlyLog(
      () => this.followUps.announceTables([order]),
      () => this.saveRoad.updateLocalOrder(order, order),
    );
  }
}
