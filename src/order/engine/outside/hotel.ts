// What a hotel should have charged for an order, and what it has. The difference is what it has yet to hear.
import { isVoidedHere } from '../payment-facts.ts';
import { isLive } from '../line-facts.ts';
import type { OrderRecord, PaymentLine } from '../order-record.ts';
import { idOf, isUntraced, trailOf } from '../settlement/account-trail.ts';
import { effectsOf, isOwnPosting } from '../settlement/tenders.ts';

/** A request that takes back a charge, or the money that was posted for it. */
export interface HotelVoid {
  kind: 'chargevoid' | 'accountpaymentvoid' | 'accountchargevoid';
  /** The hotel's own; a room's stands with the order. */
  chargeid: string;
  /** By which it is remembered: a payment on an account may be entered anew. */
  mark: { hash_code: number | string };
}

/** What a terminal remembers of them. */
export interface HotelMemory {
  /** The hotel has answered so. */
  isDone(kind: HotelVoid['kind'] | 'accountpayment', mark: HotelVoid['mark']): boolean;
  /** No answer has come: nobody knows, and it isn't sent again. */
  isUnanswered(kind: HotelVoid['kind'], mark: HotelVoid['mark']): boolean;
  /** The same, and the user has yet to read it. */
  isUnread(kind: HotelVoid['kind'], mark: HotelVoid['mark']): boolean;
  /** The hotel has refused it, or hasn't been asked yet. */
  isOwed(kind: HotelVoid['kind'] | 'accountpayment', mark: HotelVoid['mark']): boolean;
}

export const hotelKey = (chargeid: string): HotelVoid['mark'] => ({ hash_code: `hotel-${chargeid}` });

/** What it takes to undo at the hotel what a payment has brought there; nothing where that was never charged. */
export function voidsOf(payment: PaymentLine): HotelVoid[] {
  const { room, account } = effectsOf(payment);
  if (room || isUntraced(payment)) return [{ kind: 'chargevoid', chargeid: '', mark: payment }];
  const { charge, payment: paid } = trailOf(payment);
  return [
    { kind: 'accountpaymentvoid' as const, chargeid: account ? '' : idOf(paid) },
    { kind: 'accountchargevoid' as const, chargeid: idOf(charge) },
  ]
    .filter(({ chargeid }) => chargeid)
    .map((one) => ({ ...one, mark: hotelKey(one.chargeid) }));
}

/** What a hotel should hold: one charge for each payment that counts, if it is for the hotel to collect. */
export const isDueAtHotel = ({ guestdata }: OrderRecord, payment: PaymentLine): boolean =>
  !guestdata.isvoid && isLive(payment) && (effectsOf(payment).room || !!trailOf(payment).parameters);

/**
 * What it does hold, or may hold: each attempt to take back what got no answer says so. The charge of a payment that was
 * voided earlier is gone, unless this terminal knows better.
 */
export const isHeldByHotel = (payment: PaymentLine, memory: HotelMemory): boolean =>
  isLive(payment) || isVoidedHere(payment)
    ? voidsOf(payment).some(({ kind, mark }) => !memory.isDone(kind, mark))
    : isLeft(payment, memory);

/** The hotel has yet to take something of it back, or the user to read that nobody knows whether it has. */
const isLeft = (payment: PaymentLine, memory: HotelMemory) =>
  voidsOf(payment).some(({ kind, mark }) => memory.isOwed(kind, mark) || memory.isUnread(kind, mark));

/** Whoever has voided an order has had its charges taken back, but for those that this terminal still owes. */
export const stillOwed = (stored: OrderRecord, memory: HotelMemory): OrderRecord =>
  stored.guestdata.isvoid
    ? { ...stored, paymentdata: stored.paymentdata.filter((line) => isLeft(line, memory)) }
    : stored;

/** The payments whose charge no longer stands for anything. */
export const chargesToTakeBack = (order: OrderRecord, memory: HotelMemory): PaymentLine[] =>
  order.paymentdata.filter((line) => !isDueAtHotel(order, line) && isHeldByHotel(line, memory));

/** The hotel's own system has no request for that, nor has any without an id, so somebody there has to do it. */
export const isTakenBackByHand = (payment: PaymentLine): boolean =>
  isOwnPosting(payment) || isUntraced(payment);

/** Taken back, at least in part, for a void that has failed since. Nothing takes the place of what may still stand. */
export function isTakenBack(payment: PaymentLine, memory: HotelMemory): boolean {
  const voids = voidsOf(payment);
  const isAny = (known: HotelMemory['isUnanswered']) => voids.some(({ kind, mark }) => known(kind, mark));
  return isAny(memory.isDone.bind(memory)) && !isAny(memory.isUnanswered.bind(memory));
}

/** The payments that a hotel with accounts has yet to charge, or to be told the money of. A room is charged by its posting. */
export const chargesToMake = (order: OrderRecord, memory: HotelMemory): PaymentLine[] =>
  order.paymentdata.filter((line) => {
    const { room, account } = effectsOf(line);
    if (room || isUntraced(line) || !isDueAtHotel(order, line)) return false;
    const { charge, payment } = trailOf(line);
    const key = hotelKey(idOf(charge));
    if (!charge || isTakenBack(line, memory)) return true;
    // What it has been told may not be stored yet.
    const isNoted = memory.isOwed('accountpayment', key) || memory.isDone('accountpayment', key);
    return (
      !payment && !account && (order.ispmsactive || isNoted) && !memory.isUnanswered('accountchargevoid', key)
    );
  });

/** They are charged again only by a new posting. */
export const roomsTakenBack = (order: OrderRecord, memory: HotelMemory): PaymentLine[] =>
  order.paymentdata.filter(
    (line) => effectsOf(line).room && isDueAtHotel(order, line) && isTakenBack(line, memory),
  );

/** The hotel was to take them back, and has given no answer, which the user has yet to read. */
export const chargesInDoubt = (order: OrderRecord, memory: HotelMemory): PaymentLine[] =>
  order.paymentdata.filter((line) => voidsOf(line).some(({ kind, mark }) => memory.isUnread(kind, mark)));

/** Saving the order may have something to tell a hotel. */
export const concernsHotel = (order: OrderRecord): boolean =>
  !!order.ispmsactive || order.paymentdata.some((line) => isVoidedHere(line) && voidsOf(line).length > 0);
