import { inject, Injectable } from '@angular/core';
import type { OrderRecord } from '../../engine/order-record.ts';
import { isVoidedNow } from '../../engine/settlement/voided-payments.ts';
import { AccountPostings } from './account-postings.ts';
import { RoomVoids } from './room-voids.ts';

/** Whether saving the order may have something to tell a hotel system. */
export const concernsHotel = (order: OrderRecord): boolean =>
  !!order.ispmsactive || order.paymentdata.some(isVoidedNow);

/** What the hotel system hears of before an order goes to the back office. Its refusals stop nothing. */
@Injectable({ providedIn: 'root' })
export class HotelStep {
  private readonly roomVoids = inject(RoomVoids);
  private readonly accountPostings = inject(AccountPostings);

  /** Writes the hotel's ids into the given orders. What has been carried out is not sent again. */
  async beforeSave(orders: OrderRecord[]): Promise<void> {
    await this.roomVoids.voidCancelledPayments(orders);
    await this.accountPostings.voidPMSAccountposting(orders, false);
  }
}
