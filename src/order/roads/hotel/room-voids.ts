import { inject, Injectable } from '@angular/core';
import { messageOf } from '../../../core/api/refusal.ts';
import { text } from '../../../core/texts/text.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import { isOn } from '../../engine/amounts.ts';
import { isLive } from '../../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { Failures } from '../../../ui/failures.ts';
import { Reversals } from '../reversals.ts';
import { HotelRequests } from './hotel-requests.ts';
import { postedRoomInfoOf } from './posting-forms.ts';

/** The payment was voided while its order is open, and the back office has yet to hear of it. */
export const isVoidedNow = (payment: PaymentLine): boolean =>
  !isLive(payment) && isOn(payment.currentvoidpayment);

/** Takes room charges back from an outside hotel system. A failure is shown and stops nothing. */
@Injectable({ providedIn: 'root' })
export class RoomVoids {
  private readonly orderApiService = inject(OrderApiService);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);
  private readonly failures = new Failures('ORDEROPERATION');

  /** Before a save. */
  voidCancelledPayments(orders: OrderRecord[]): Promise<void> {
    return this.takeBack(orders, isVoidedNow);
  }

  /** Before whole orders are voided. */
  voidPMSData(orders: OrderRecord[]): Promise<void> {
    return this.takeBack(orders, isLive);
  }

  /** After whole orders were voided: the hotel's own form of posting has no void. */
  tellOfStandingCharges(orders: OrderRecord[]): void {
    const numbers = orders
      .filter((order) =>
        order.paymentdata.some((payment) => payment.paymenttype === 'Posting' && isLive(payment)),
      )
      .map((order) => order.guestdata.display_order_no);
    if (!numbers.length) return;
    const message = `The room charge for ${numbers.join(', ')} still stands. It must be taken back at the hotel.`;
    this.failures.tell(text('common.lbl29'), message);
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
      // What was charged is what the back office holds; the order may have been edited since.
      const { foliounkid } = order.guestdata;
      const charged = foliounkid
        ? await this.orderApiService.getOrderData(foliounkid)
        : structuredClone(order);
      const room = postedRoomInfoOf(charged.guestdata.roominfo);
      await this.hotelRequests.chargeOutside(
        { ...charged, paymentdata: order.paymentdata },
        room,
        payment,
        -1,
        (request) => this.reversals.neverTwice('chargevoid', payment, this.hotelRequests.send(request)),
      );
      this.reversals.remember('chargevoid', payment);
    } catch (failure) {
      this.failures.log(failure);
      this.failures.tell(text('common.lbl29'), messageOf(failure) || 'The room charge was not voided.');
    }
  }
}
