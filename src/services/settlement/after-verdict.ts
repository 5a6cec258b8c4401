import { inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { isOn } from '../../core/records/values.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import type { GatewayResult } from '../../order/ports.ts';
import { OwedReceipts, type Receipt } from '../../order/roads/owed-receipts.ts';
import { StoredOrders } from '../../order/roads/stored-orders.ts';

/** What follows a payment that the back office has recorded already: a card's, or a room's whose page has died. */
@Injectable({ providedIn: 'root' })
export class AfterVerdict {
  private readonly eventListener = inject(EventBus);
  private readonly orderApiService = inject(OrderApiService);
  private readonly storedOrders = inject(StoredOrders);
  private readonly owedReceipts = inject(OwedReceipts);

  /** `isLate`: its settlement has been closed, and an order screen may still show the order as unpaid. */
  async paid(
    { folioUnkId, settleOrderWithPrint }: Pick<GatewayResult, 'folioUnkId' | 'settleOrderWithPrint'>,
    { isLate = false } = {},
  ): Promise<void> {
    if (!folioUnkId) return;
    const paid = await this.orderApiService.getOrderData(String(folioUnkId));
    if (isLate) this.eventListener.publish('order:posted', { order: paid });
    await this.follow(paid, isOn(settleOrderWithPrint) ? 'wanted' : 'none');
  }

  /** The others hear of it after `first`. */
  async follow(paid: OrderRecord, receipt: Receipt, first?: Promise<unknown>): Promise<void> {
    // To whoever takes it up after a reload, the payments are news, but not the receipts: they have been counted.
    const noted: OrderRecord = {
      ...paid,
      guestdata: { ...paid.guestdata, receipt_print_counter: 0 },
      paymentdata: paid.paymentdata.map((line) => ({ ...line, add: 0 })),
    };
    const tell = async () => {
      await first;
      return this.storedOrders.follow({ stored: paid, by: 'gateway' });
    };
    const print = (order: OrderRecord) => this.owedReceipts.print(order, receipt);
    await this.owedReceipts.sendNoted({ orders: [noted], receipt }, tell, print);
  }
}
