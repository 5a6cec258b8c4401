import { inject, Injectable } from '@angular/core';
import { text } from '../../../core/texts/text.ts';
import { isOn } from '../../engine/amounts.ts';
import { isLive } from '../../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { Failures, messageOf } from '../failures.ts';
import { Reversals } from '../reversals.ts';
import { HotelRequests } from './hotel-requests.ts';
import { postedRoomInfoOf } from './posting-forms.ts';

/** The payment was voided while its order is open, and the back office has yet to hear of it. */
export const isVoidedNow = (payment: PaymentLine): boolean =>
  !isLive(payment) && isOn(payment.currentvoidpayment);

/** Takes room charges back from an outside hotel system. A failure is shown and stops nothing. */
@Injectable({ providedIn: 'root' })
export class RoomVoids {
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);
  private readonly failures = inject(Failures);

  /** Before a save. */
  voidCancelledPayments(orders: OrderRecord[]): Promise<void> {
    return this.takeBack(orders, isVoidedNow);
  }

  /** Before whole orders are voided. */
  voidPMSData(orders: OrderRecord[]): Promise<void> {
    return this.takeBack(orders, isLive);
  }

  private async takeBack(orders: OrderRecord[], isMeant: (payment: PaymentLine) => boolean): Promise<void> {
    const voids = orders
      .filter((order) => order.guestdata.roominfo)
      .flatMap((order) =>
        order.paymentdata
          .filter((payment) => payment.paymenttype === 'ExternalPosting' && isMeant(payment))
          .map((payment) => this.voidCharge(order, payment)),
      );
    await Promise.all(voids);
  }

  private async voidCharge(order: OrderRecord, payment: PaymentLine): Promise<void> {
    if (this.reversals.isDone('chargevoid', payment)) return;
    try {
      const room = postedRoomInfoOf(order.guestdata.roominfo);
      await this.hotelRequests.chargeOutside(structuredClone(order), room, payment, -1);
      this.reversals.remember('chargevoid', payment);
    } catch (failure) {
      this.failures.log(failure);
      this.failures.tell(text('common.lbl29'), messageOf(failure) || 'The room charge was not voided.');
    }
  }
}
