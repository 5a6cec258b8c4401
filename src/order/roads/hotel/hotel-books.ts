import { inject, Injectable } from '@angular/core';
import { messageOf } from '../../../core/api/refusal.ts';
import { escapeHtml } from '../../../core/html.ts';
import { text } from '../../../core/texts/text.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { isLive } from '../../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import {
  chargesToMake,
  chargesToTakeBack,
  hotelKey,
  isRoomLeftOut,
  isTakenBackByHand,
  stillOwed,
  voidsOf,
} from '../../engine/outside/hotel.ts';
import { isTakenHere, isVoidedHere } from '../../engine/payment-facts.ts';
import { idOf, trailOf } from '../../engine/settlement/account-trail.ts';
import { effectsOf, isExternalPosting } from '../../engine/settlement/tenders.ts';
import { isSamePart } from '../../engine/stored-ids.ts';
import { Reversals } from '../reversals.ts';
import { AccountCharges } from './account-charges.ts';
import { AccountPostings } from './account-postings.ts';
import { RoomVoids } from './room-voids.ts';

/** Has hotels hold what `engine/outside/hotel.ts` says. Their refusals are shown, with the order, and stop nothing. */
@Injectable({ providedIn: 'root' })
export class HotelBooks {
  private readonly accountCharges = inject(AccountCharges);
  private readonly accountPostings = inject(AccountPostings);
  private readonly roomVoids = inject(RoomVoids);
  private readonly reversals = inject(Reversals);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDEROPERATION');

  /** Something is left to tell the hotel or, where that has no request for it, the user. */
  owes(order: OrderRecord): boolean {
    return (
      chargesToTakeBack(order, this.reversals).length > 0 || chargesToMake(order, this.reversals).length > 0
    );
  }

  /** The order as far as this terminal has to do with it: whoever has voided it has told the hotels. */
  ownShareOf = (stored: OrderRecord): OrderRecord => stillOwed(stored, this.reversals);

  tellOfMissingCharge(stored: OrderRecord): void {
    if (isRoomLeftOut(stored, this.reversals))
      this.failures.tell(
        text('common.lbl29'),
        `${text('payment.lbl_room_left_out')} ${stored.guestdata.display_order_no}`,
      );
  }

  /** Writes the hotels' ids into the given orders. What has been carried out is not sent again. */
  async settle(orders: OrderRecord[], isQuiet = false): Promise<void> {
    const gone = orders.map((order) => chargesToTakeBack(order, this.reversals));
    for (const payment of gone.flat().filter(isTakenBackByHand)) this.reversals.owe('chargevoid', payment);
    const rooms = orders.flatMap((order, index) =>
      gone[index].filter(isExternalPosting).map((payment) => this.takeBack(order, payment, isQuiet)),
    );
    await Promise.all(rooms);
    for (const [index, order] of orders.entries()) {
      const due = chargesToMake(order, this.reversals);
      for (const payment of order.paymentdata) {
        if (effectsOf(payment).room || isTakenBackByHand(payment)) continue;
        if (gone[index].includes(payment)) await this.takeBack(order, payment, isQuiet);
        else if (due.includes(payment)) await this.charge(order, payment, isQuiet);
      }
    }
  }

  /** The back office holds no more than `stored` of the order, so nobody has its other new payments. */
  async takeBackUnstored(order: OrderRecord, stored?: OrderRecord): Promise<void> {
    for (const payment of order.paymentdata) {
      const { charge, payment: paid } = trailOf(payment);
      const isNew = isLive(payment) && isTakenHere(payment);
      const isStored = stored?.paymentdata.some((theirs) => isSamePart(theirs, payment));
      const isInDoubt = !paid && this.reversals.isDone('accountpayment', hotelKey(idOf(charge)));
      if (!idOf(charge) || !isNew || isStored || effectsOf(payment).room || isInDoubt) continue;
      if (await this.attempt(order, () => this.accountPostings.takeBack(payment)))
        this.accountCharges.renew(order, payment);
    }
  }

  /** Another room is about to be charged: what it takes to void the charges that are to go once that has been done. */
  async noteCharges(order: OrderRecord): Promise<void> {
    const isGoing = (line: PaymentLine) =>
      effectsOf(line).room && isVoidedHere(line) && !this.reversals.isDone('chargevoid', line);
    const going = order.paymentdata.filter(isGoing);
    for (const payment of going.filter(isExternalPosting)) await this.roomVoids.noteCharge(order, payment);
    for (const payment of going) this.reversals.owe('chargevoid', payment);
  }

  /** It hasn't been done. */
  keepCharges(order: OrderRecord): void {
    for (const payment of order.paymentdata.filter(isVoidedHere))
      if (this.reversals.isOwed('chargevoid', payment)) this.reversals.forget('chargevoid', payment);
  }

  /** Once the orders are stored: names those of whose charges only the hotel can take one back. Owed until that is read. */
  async tellOfStandingCharges(orders: OrderRecord[]): Promise<void> {
    const numbers: string[] = [];
    const standing = orders.flatMap((order) => {
      const payments = chargesToTakeBack(order, this.reversals).filter(isTakenBackByHand);
      if (payments.length) numbers.push(order.guestdata.display_order_no);
      return payments;
    });
    if (!numbers.length) return;
    const message = `${text('payment.lbl_room_charge_stands')} ${numbers.join(', ')}`;
    const isRead = await unlessDismissed(
      this.zqAlert.showAlertMessage(text('common.lbl29'), escapeHtml(message)),
    );
    // A later save has the voided payment again.
    if (isRead) for (const payment of standing) this.reversals.remember('chargevoid', payment);
  }

  private async takeBack(order: OrderRecord, payment: PaymentLine, isQuiet: boolean): Promise<void> {
    const request = () =>
      effectsOf(payment).room
        ? this.roomVoids.takeBack(order, payment)
        : this.accountPostings.takeBack(payment);
    const fallback = text('payment.lbl_room_charge_not_voided');
    if (await this.attempt(order, request, isQuiet, fallback)) return;
    for (const { kind, mark } of voidsOf(payment))
      if (!this.reversals.isDone(kind, mark)) this.reversals.owe(kind, mark);
  }

  private async charge(order: OrderRecord, payment: PaymentLine, isQuiet: boolean): Promise<void> {
    // The hotel has taken it back for a void that failed.
    const earlier = hotelKey(idOf(trailOf(payment).charge));
    if (this.reversals.isDone('accountchargevoid', earlier)) this.accountCharges.renew(order, payment);
    if (await this.attempt(order, () => this.accountPostings.post(order, payment), isQuiet)) return;
    const key = hotelKey(idOf(trailOf(payment).charge));
    if (trailOf(payment).charge && !this.reversals.isDone('accountpayment', key))
      this.reversals.owe('accountpayment', key);
  }

  /** False once the user knows why not, and with which of several orders. */
  private async attempt(
    { guestdata }: OrderRecord,
    posting: () => Promise<unknown>,
    isQuiet = false,
    fallback = text('payment.lbl_hotel_unanswered'),
  ): Promise<boolean> {
    try {
      await posting();
      return true;
    } catch (failure) {
      this.failures.log(failure);
      const message = `${guestdata.display_order_no}: ${messageOf(failure) || fallback}`;
      if (!isQuiet) this.failures.tell(text('common.lbl29'), message);
      return false;
    }
  }
}
