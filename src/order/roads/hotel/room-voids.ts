import { inject, Injectable } from '@angular/core';
import { accepted } from '../../../core/api/refusal.ts';
import { OrderApiService } from '../../api/order-api.service.ts';
import { type OrderRecord, type PaymentLine, VoidKind } from '../../engine/order-record.ts';
import { idOf } from '../../engine/settlement/account-trail.ts';
import { isSamePart } from '../../engine/stored-ids.ts';
import { Reversals } from '../reversals.ts';
import { HotelRequests } from './hotel-requests.ts';
import { type ChargedRoom, chargedRoomOf } from './posting-forms.ts';

/** Takes room charges back from an outside hotel system. Shows nothing. */
@Injectable({ providedIn: 'root' })
export class RoomVoids {
  private readonly orderApiService = inject(OrderApiService);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);

  /** Rejects with what the hotel has against it. */
  async takeBack(order: OrderRecord, payment: PaymentLine): Promise<void> {
    const charged = await this.asCharged(order, payment);
    const request = await this.hotelRequests.outsideCharge(charged, this.roomOf(charged), payment, -1);
    await this.reversals.once('chargevoid', payment, async () => {
      const reply = await this.hotelRequests.send({ ...request, paymentdata: order.paymentdata });
      return accepted(reply, 200).requestid ?? '';
    });
  }

  /** Before another posting of the order, with which the back office forgets what the hotel has called this one. */
  async noteCharge(order: OrderRecord, payment: PaymentLine): Promise<void> {
    if (this.reversals.answerTo('roomcharge', payment)) return;
    const { guestdata } = await this.asCharged(order, payment);
    this.reversals.remember('roomcharge', payment, guestdata.roominfo.split('|')[0]);
  }

  /** What was charged is what the back office holds; the order may have been edited since. */
  private async asCharged(order: OrderRecord, payment: PaymentLine): Promise<OrderRecord> {
    const { foliounkid } = order.guestdata;
    const stored = foliounkid ? await this.orderApiService.getOrderData(foliounkid) : structuredClone(order);
    const line = stored.paymentdata.find((own) => isSamePart(own, payment)) ?? payment;
    // Its surcharge was charged, too.
    const extracharge = line.extracharge.map((charge) => ({ ...charge, void: VoidKind.normal }));
    return { ...stored, paymentdata: [{ ...line, void: VoidKind.normal, extracharge }] };
  }

  private roomOf({ guestdata, paymentdata: [payment] }: OrderRecord): ChargedRoom {
    const room = chargedRoomOf(guestdata.roominfo, payment);
    const known = this.reversals.answerTo('roomcharge', payment);
    return known ? { ...room, chargeid: idOf(known) } : room;
  }
}
