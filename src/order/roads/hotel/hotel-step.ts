import { inject, Injectable } from '@angular/core';
import { accepted } from '../../../core/api/refusal.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import type { OrderRecord } from '../../engine/order-record.ts';
import { awaitsCharge } from '../../engine/settlement/account-trail.ts';
import { isVoidedHere } from '../../engine/payment-facts.ts';
import { AccountPostings } from './account-postings.ts';
import { RoomVoids } from './room-voids.ts';

/** Whether saving the order may have something to tell a hotel system. */
export const concernsHotel = (order: OrderRecord): boolean =>
  !!order.ispmsactive || order.paymentdata.some(isVoidedHere);

/** What the hotel system hears of before an order goes to the back office. Its refusals stop nothing. */
@Injectable({ providedIn: 'root' })
export class HotelStep {
  private readonly orderApiService = inject(OrderApiService);
  private readonly roomVoids = inject(RoomVoids);
  private readonly accountPostings = inject(AccountPostings);

  /** Writes the hotel's ids into the given orders. What has been carried out is not sent again. */
  async beforeSave(orders: OrderRecord[]): Promise<void> {
    await this.roomVoids.voidCancelledPayments(orders);
    await this.accountPostings.voidPMSAccountposting(orders, false);
  }

  /**
   * A gateway's yes goes to the back office, and only then does the hotel hear of that payment. Gives the order as it is
   * stored afterwards, if that has changed it.
   */
  async afterGateway(paid: OrderRecord): Promise<OrderRecord | undefined> {
    if (!paid.paymentdata.some(awaitsCharge)) return undefined;
    const { guestunkid, foliounkid } = paid.guestdata;
    const order = { ...structuredClone(paid), ispmsactive: true };
    order.guestdata.updated_at = DateTimeUtil.getUTCDateTimeString();
    await this.beforeSave([order]);
    accepted(await this.orderApiService.syncOrder({ [guestunkid]: order }));
    return this.orderApiService.getOrderData(foliounkid!);
  }

  /** Of what `beforeSave` has told, the part that has come to nothing. */
  async afterRefusal(order: OrderRecord): Promise<void> {
    await this.accountPostings.takeBack(order);
  }
}
