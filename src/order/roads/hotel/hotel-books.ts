import { inject, Injectable } from '@angular/core';
import { isUnanswered, messageOf } from '../../../core/api/refusal.ts';
import { Common } from '../../../core/common.ts';
import { escapeHtml } from '../../../core/html.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { text, type TextKey } from '../../../core/texts/text.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { isLive } from '../../engine/line-facts.ts';
import { orderName } from '../../engine/order-name.ts';
import type { OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import {
  chargesInDoubt,
  chargesToMake,
  chargesToTakeBack,
  hotelKey,
  type HotelVoid,
  isDueAtHotel,
  isTakenBack,
  isTakenBackByHand,
  roomsTakenBack,
  stillOwed,
  voidsOf,
} from '../../engine/outside/hotel.ts';
import { isTakenHere, isVoidedHere } from '../../engine/payment-facts.ts';
import { idOf, isUntraced, trailOf } from '../../engine/settlement/account-trail.ts';
import { effectsOf, isExternalPosting } from '../../engine/settlement/tenders.ts';
import { isSamePart } from '../../engine/stored-ids.ts';
import { NeverAnswered, Reversals } from '../reversals.ts';
import { asVoid } from '../void.rules.ts';
import { AccountCharges } from './account-charges.ts';
import { AccountPostings } from './account-postings.ts';
import { chargedRoomOf } from './posting-forms.ts';
import { RoomVoids } from './room-voids.ts';

/** Has hotels hold what `engine/outside/hotel.ts` says. Their refusals are shown, with the order, and stop nothing. */
@Injectable({ providedIn: 'root' })
export class HotelBooks {
  private readonly accountCharges = inject(AccountCharges);
  private readonly accountPostings = inject(AccountPostings);
  private readonly roomVoids = inject(RoomVoids);
  private readonly reversals = inject(Reversals);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDEROPERATION');

  /** Something is left to tell the hotel or, where that has no request for it, the user. */
  owes(order: OrderRecord): boolean {
    const left = [chargesToTakeBack, chargesToMake, chargesInDoubt].flatMap((find) =>
      find(order, this.reversals),
    );
    return left.length > 0 || this.roomsLeftOut(order).length > 0 || this.cardsLeftOut(order).length > 0;
  }

  /** The order as far as this terminal has to do with it: whoever has voided it has told the hotels. */
  ownShareOf = (stored: OrderRecord): OrderRecord => stillOwed(stored, this.reversals);

  /** The order stands, but not what was taken back for its void, or has got no answer. */
  tellOfMissingCharge(stored: OrderRecord): void {
    const tell = (find: (order: OrderRecord) => PaymentLine[], caption: TextKey) =>
      this.tellUntilRead(
        [stored],
        find,
        (names) => `${text(caption)} ${names}`,
        (payment) => this.reversals.remember('leftout', payment),
      );
    this.failures.onlyLog(
      () => this.tellOfDoubts(stored),
      () => tell(this.roomsLeftOut, 'payment.lbl_room_left_out'),
      () => tell(this.cardsLeftOut, 'payment.lbl_card_left_out'),
    );
  }

  /** Writes the hotels' ids into the given orders. What has been carried out is not sent again. */
  async tell(orders: OrderRecord[], isQuiet = false): Promise<void> {
    for (const order of orders)
      for (const payment of order.paymentdata)
        if (!isDueAtHotel(order, payment)) this.accountPostings.recall(order, payment);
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

  /**
   * The back office holds no more than `stored` of the order, so nobody has its other new payments. False while the hotel may
   * hold something of them.
   */
  async takeBackUnstored(order: OrderRecord, stored?: OrderRecord): Promise<boolean> {
    const charged = unstoredPayments(order, stored).filter((line) => isLive(line) && trailOf(line).charge);
    for (const payment of charged.filter((line) => !isUntraced(line)))
      if (await this.takeBack(order, payment, false)) this.accountCharges.renew(payment);
    return !charged.some((payment) => trailOf(payment).charge);
  }

  /** The same, where nobody will save the order again. False while something is left to tell the hotel or the user. */
  async takeBackGivenUp(
    order: OrderRecord,
    stored: OrderRecord | undefined,
    isOld: boolean,
  ): Promise<boolean> {
    for (const payment of order.paymentdata) this.accountPostings.recall(order, payment);
    const isLeft = (payment: PaymentLine) =>
      voidsOf(payment).some(
        ({ kind, mark }) => !this.reversals.isDone(kind, mark) && !this.reversals.isRead(kind, mark),
      );
    const unstored = unstoredPayments(order, stored);
    const share = asVoid({ ...order, paymentdata: unstored.filter(isLeft) });
    // What the hotel has refused before is no news.
    await this.tell([share], !isOld && this.ownShareOf(share).paymentdata.length > 0);
    this.tellOfStandingCharges([share]).catch(this.failures.log);
    return isOld || !unstored.some(isLeft);
  }

  /**
   * A room is about to be charged: what it takes to void the charges that are to go once that has been done. Gives what no
   * earlier posting had noted, which may still arrive.
   */
  async noteCharges(order: OrderRecord): Promise<HotelVoid[]> {
    const noted: HotelVoid[] = [];
    for (const payment of order.paymentdata.filter(isVoidedHere)) {
      const left = voidsOf(payment).filter(({ kind, mark }) => !this.reversals.isDone(kind, mark));
      if (left.length && isExternalPosting(payment)) await this.roomVoids.noteCharge(order, payment);
      noted.push(...left.filter(({ kind, mark }) => !this.reversals.isOwed(kind, mark)));
      for (const { kind, mark } of left) this.reversals.owe(kind, mark);
    }
    return noted;
  }

  /** It hasn't been done. */
  keepCharges(noted: HotelVoid[]): void {
    for (const { kind, mark } of noted)
      if (this.reversals.isOwed(kind, mark)) this.reversals.forget(kind, mark);
  }

  /** What was noted for payments that count all the same: the posting may still arrive. */
  voidsAhead({ guestdata, paymentdata }: OrderRecord): HotelVoid[] {
    const standing = paymentdata.filter((line) => isLive(line) && !isTakenBack(line, this.reversals));
    const owed = standing.flatMap(voidsOf).filter(({ kind, mark }) => this.reversals.isOwed(kind, mark));
    return guestdata.isvoid ? [] : owed;
  }

  /** Whether `order` has all payments that `earlier` wasn't stored with, or has others for the same charge. */
  holdsChargesOf(earlier: OrderRecord, order: OrderRecord): boolean {
    const chargeOf = (one: OrderRecord, payment: PaymentLine) =>
      idOf(trailOf(payment).charge || this.accountCharges.made(one, payment));
    const isSame = (payment: PaymentLine, other: PaymentLine) =>
      isSamePart(payment, other) ||
      (!!chargeOf(earlier, payment) && chargeOf(earlier, payment) === chargeOf(order, other));
    return earlier.paymentdata
      .filter(isTakenHere)
      .every((payment) => order.paymentdata.some((other) => isSame(payment, other)));
  }

  /** Once the orders are stored: names those of whose charges only the hotel can take one back. */
  tellOfStandingCharges(orders: OrderRecord[]): Promise<void> {
    return this.tellUntilRead(
      orders,
      (order) => chargesToTakeBack(order, this.reversals).filter(isTakenBackByHand),
      (names) => `${text('payment.lbl_room_charge_stands')} ${names}`,
      // A later save has the voided payment again.
      (payment) => this.reversals.remember('chargevoid', payment),
    );
  }

  private readonly roomsLeftOut = (order: OrderRecord): PaymentLine[] =>
    roomsTakenBack(order, this.reversals).filter((line) => !this.reversals.isDone('leftout', line));

  /** Their gateway gives money back before a void, as a hotel does. */
  private readonly cardsLeftOut = ({ guestdata, paymentdata }: OrderRecord): PaymentLine[] =>
    paymentdata.filter(
      (line) =>
        !guestdata.isvoid &&
        isLive(line) &&
        this.reversals.isDone('refund', line) &&
        !this.reversals.isDone('leftout', line),
    );

  private tellOfDoubts(order: OrderRecord): Promise<void> {
    return this.tellUntilRead(
      [order],
      () => chargesInDoubt(order, this.reversals),
      (names) => `${names}: ${text('payment.lbl_reversal_unanswered')}`,
      (payment) => {
        for (const { kind, mark } of voidsOf(payment)) this.reversals.noteRead(kind, mark);
      },
    );
  }

  /** Names the orders that have such payments. Whoever calls this later has it named again until somebody has read it. */
  private async tellUntilRead(
    orders: OrderRecord[],
    find: (order: OrderRecord) => PaymentLine[],
    message: (names: string) => string,
    noteRead: (payment: PaymentLine) => void,
  ): Promise<void> {
    const found = orders.flatMap((order) => find(order).map((payment) => ({ order, payment })));
    if (!found.length) return;
    const names = new Set(found.map(({ order, payment }) => chargeName(order, payment)));
    const alert = this.zqAlert.showAlertMessage(
      text('common.lbl29'),
      escapeHtml(message([...names].join(', '))),
    );
    if (await unlessDismissed(alert)) for (const { payment } of found) noteRead(payment);
  }

  private async takeBack(order: OrderRecord, payment: PaymentLine, isQuiet: boolean): Promise<boolean> {
    const request = () =>
      effectsOf(payment).room
        ? this.roomVoids.takeBack(order, payment)
        : this.accountPostings.takeBack(payment);
    const fallback = text('payment.lbl_room_charge_not_voided');
    const isDone = await this.attempt(order, request, isQuiet, fallback, chargeName(order, payment));
    for (const { kind, mark } of isDone ? [] : voidsOf(payment))
      if (!this.reversals.isDone(kind, mark)) this.reversals.owe(kind, mark);
    return isDone;
  }

  private async charge(order: OrderRecord, payment: PaymentLine, isQuiet: boolean): Promise<void> {
    if (isTakenBack(payment, this.reversals)) {
      if (!(await this.takeBack(order, payment, isQuiet))) return;
      this.accountCharges.renew(payment);
    }
    if (await this.attempt(order, () => this.accountPostings.post(order, payment), isQuiet)) return;
    const key = hotelKey(idOf(trailOf(payment).charge));
    if (trailOf(payment).charge && !this.reversals.isDone('accountpayment', key))
      this.reversals.owe('accountpayment', key);
  }

  /** False once the user knows why not, and with which of several orders. A lost answer is no quiet matter. */
  private async attempt(
    order: OrderRecord,
    posting: () => Promise<unknown>,
    isQuiet: boolean,
    fallback = text('payment.lbl_hotel_unanswered'),
    name = orderName(order.guestdata),
  ): Promise<boolean> {
    try {
      await posting();
      return true;
    } catch (failure) {
      this.failures.log(failure);
      // The line went before anything had left for the hotel, or the session has ended: it hears of it by and by.
      if (isUnanswered(failure) || !this.storage.read('islogin')) return false;
      const isLost = failure instanceof NeverAnswered;
      const words = [name, messageOf(failure) || fallback];
      if (isLost && chargesInDoubt(order, this.reversals).length)
        this.tellOfDoubts(order).catch(this.failures.log);
      else if (isLost || !isQuiet) this.failures.tell(text('common.lbl29'), words.filter(Boolean).join(': '));
      return false;
    }
  }
}

/** A charged room as its payment names it: the order may be for another one by now. */
function chargeName({ guestdata }: OrderRecord, payment: PaymentLine): string {
  if (!effectsOf(payment).room) return orderName(guestdata);
  const { room, guestname } = chargedRoomOf(guestdata.roominfo, payment);
  const charge = [room, guestname, new Common().toFixDecimal(payment.amount)].filter(Boolean).join(', ');
  return orderName({ display_order_no: guestdata.display_order_no, room_no: charge });
}

/** Taken here, and not in `stored`, where one that was taken anew may have the same charge. A room's posting stores it. */
function unstoredPayments({ paymentdata }: OrderRecord, stored?: OrderRecord): PaymentLine[] {
  const chargeOf = (payment: PaymentLine) => trailOf(payment).charge;
  const isIn = (payment: PaymentLine) => (theirs: PaymentLine) =>
    isSamePart(theirs, payment) || (!!chargeOf(payment) && chargeOf(theirs) === chargeOf(payment));
  return paymentdata.filter(
    (line) => isTakenHere(line) && !effectsOf(line).room && !stored?.paymentdata.some(isIn(line)),
  );
}
