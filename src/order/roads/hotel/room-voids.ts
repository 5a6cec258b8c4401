import { inject, Injectable } from '@angular/core';
import { messageOf } from '../../../core/api/refusal.ts';
import { text } from '../../../core/texts/text.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import { isLive } from '../../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { isExternalPosting, isOwnPosting } from '../../engine/settlement/tenders.ts';
import { isVoidedHere } from '../../engine/payment-facts.ts';
import { Failures } from '../../../ui/failures.ts';
import { Reversals } from '../reversals.ts';
import { HotelRequests } from './hotel-requests.ts';
import { postedRoomInfoOf } from './posting-forms.ts';

/** Takes room charges back from an outside hotel system. A failure is shown and stops nothing. */
@Injectable({ providedIn: 'root' })
export class RoomVoids {
  private readonly orderApiService = inject(OrderApiService);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);
  private readonly failures = new Failures('ORDEROPERATION');

  /** Before a save. */
  voidCancelledPayments(orders: OrderRecord[]): Promise<void> {
    return this.takeBack(orders, isVoidedHere);
  }

  /** Before whole orders are voided. */
  voidPMSData(orders: OrderRecord[]): Promise<void> {
    return this.takeBack(orders, isLive);
  }

  /**
   * After payments or, unless `isMeant` says which, whole orders were voided: a posting to the hotel's own system has
   * no void, and one to an outside system none without the room.
   */
  tellOfStandingCharges(orders: OrderRecord[], isMeant: (payment: PaymentLine) => boolean = isLive): void {
    const standing = orders.map(({ guestdata, paymentdata }) => ({
      number: guestdata.display_order_no,
      payments: paymentdata.filter(
        (payment) =>
          isMeant(payment) &&
          (isOwnPosting(payment) || (isExternalPosting(payment) && !guestdata.roominfo)) &&
          !this.reversals.isDone('chargevoid', payment),
      ),
    }));
    const numbers = standing.flatMap(({ number, payments }) => (payments.length ? number : []));
    if (!numbers.length) return;
    // A later save of the same order has the voided payment again.
    for (const payment of standing.flatMap(({ payments }) => payments))
      this.reversals.remember('chargevoid', payment);
    const message = `${text('payment.lbl_room_charge_stands')} ${numbers.join(', ')}`;
    this.failures.tell(text('common.lbl29'), message);
  }

  private async takeBack(orders: OrderRecord[], isMeant: (payment: PaymentLine) => boolean): Promise<void> {
    const voids = orders
      .filter((order) => order.guestdata.roominfo)
      .flatMap((order) =>
        order.paymentdata
          .filter((payment) => isExternalPosting(payment) && isMeant(payment))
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
      this.failures.tell(
        text('common.lbl29'),
        messageOf(failure) || text('payment.lbl_room_charge_not_voided'),
      );
    }
  }
}
