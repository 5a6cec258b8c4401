// What the tax office should hold of an order, and what it does hold. The difference is what it has yet to hear.
import { isBlank, text4 } from '../amounts.ts';
import { findOrderTotal } from '../find-order-total.ts';
import { nothingDue } from '../is-settled.ts';
import { isLive } from '../line-facts.ts';
import { type OrderRecord, type StoredPart, VoidKind, type Voidable } from '../order-record.ts';
import { isUnstored } from '../payment-facts.ts';
import { effectsOf } from '../settlement/tenders.ts';
import { partsOf } from '../stored-ids.ts';

/** How this terminal reaches the tax office. */
export interface TaxRoads {
  printer: boolean;
  portal: boolean;
  /** The back office stores the answers with the orders, as `FISCAL`. */
  keepsAnswers: boolean;
  /** Other terminals have printers, too, and may have told of an order. */
  hasOthers: boolean;
  /** Of the currency. */
  digits: number;
}

/** An order as the tax office has been told of it. */
export interface Sale {
  by: 'printer' | 'portal';
  total: number;
  /** The marks of what counted: the payments, and all parts. */
  payments: number[];
  parts: number[];
  /** The printer's, by which it can be voided. An earlier build kept it only among the other answers. */
  answer?: unknown;
}

/** What a terminal knows to have been told. */
export interface Told {
  sale?: Sale;
  /** The sale has left for a printer, and no answer has come. Only who stands there can see whether it came out. */
  isSaleSent?: boolean;
  /** The same of its void. */
  isVoidSent?: boolean;
  /** The last ones, by which it can see whether somebody else has told of the order since. */
  answers: unknown[];
  /** A sale stands that can't be voided from here, and the user has yet to read so. */
  isStanding?: boolean;
  /** What was to be told as this terminal last stored the order, and is to be if what it sends now arrives. */
  due?: (Sale | null)[];
}

export const NOTHING_TOLD: Told = { answers: [] };

/** It has no control code, so that sale can't be voided from here. */
export const NO_ANSWER = '{}';

const MISSING = '{"missing":';

/** Stands for an answer until that comes, also in the order: there may be a sale. */
export const missingAnswer = (code: number): string => `${MISSING}${code}}`;
export const isMissing = (answer: unknown): boolean =>
  typeof answer === 'string' && answer.startsWith(MISSING);

/** The portal's answer is a record, a printer's is text. What the one has sold stands until the other has an answer there. */
const isInvoiced = ({ isvoid, FISCAL }: OrderRecord['guestdata'], roads: TaxRoads): boolean =>
  roads.portal && roads.keepsAnswers && !isvoid && !isBlank(FISCAL) && typeof FISCAL !== 'string';

/** It isn't paid any more, and nobody has sold it so. */
const OPEN_AGAIN: Omit<Sale, 'by'> = { total: -1, payments: [], parts: [] };

export const isInDoubt = ({ isSaleSent, isVoidSent }: Told): boolean => !!(isSaleSent || isVoidSent);

const marksOf = (parts: readonly (StoredPart & Partial<Voidable>)[]) =>
  parts.filter((part) => !part.void).map(({ hash_code }) => hash_code);

/** What it should hold of an order as that is stored: one sale, or nothing. */
export function saleOf(order: OrderRecord, roads: TaxRoads): Sale | undefined {
  const { isvoid, gstin_number, receiptno } = order.guestdata;
  const payments = order.paymentdata.filter(isLive);
  const parts = marksOf(partsOf(order));
  // What costs nothing gets no payment, only its receipt number.
  if (isvoid || !parts.length || !(payments.length || receiptno)) return undefined;
  if (!nothingDue(order, roads.digits)) return undefined;
  // To a printer, the hotel's own invoice takes the place of this one.
  const isOnRoom = payments.length > 0 && payments.every((payment) => effectsOf(payment).room);
  const by = roads.printer && !isOnRoom ? 'printer' : 'portal';
  if (by === 'portal' && !(roads.portal && gstin_number && receiptno)) return undefined;
  const total = findOrderTotal(order).finalTotal;
  return { by, total, payments: marksOf(payments), parts };
}

const isAnswerTo = (told: Told, answer: unknown) =>
  told.answers.some((known) => JSON.stringify(known) === JSON.stringify(answer));

/** As far as the tax office can see, which hears of none twice. */
const isSameSale = (a?: Sale | null, b?: Sale | null): boolean =>
  a && b ? a.total === b.total && String(a.payments) === String(b.payments) : !a === !b;

/** Whether the back office's copy has to tell what has been told of an order: somebody else may have sold it. */
export function isUnknown(order: OrderRecord, told: Told | undefined, roads: TaxRoads): boolean {
  const { foliounkid, receiptno, FISCAL } = order.guestdata;
  if (!foliounkid) return false;
  // One that has waited on the device is as old as that; a bulk settlement sends no more than a header and a payment.
  if (order.unsynced || !order.orderdata.length) return true;
  if (told && roads.keepsAnswers) return !isBlank(FISCAL) && !isAnswerTo(told, FISCAL);
  return !!(receiptno || FISCAL) || order.paymentdata.some((line) => !isUnstored(line));
}

/**
 * What is to be known of an order that others may have stored since. They have told of it as it is: by their answer or,
 * where nobody keeps these, if it isn't as this terminal has left it.
 */
export function learnt(stored: OrderRecord, told: Told | undefined, roads: TaxRoads): Told {
  const { FISCAL } = stored.guestdata;
  const sale = saleOf(stored, roads);
  if (told && (isBlank(FISCAL) || isAnswerTo(told, FISCAL))) {
    const { due } = told;
    // An earlier build has noted nothing to go by.
    if (
      roads.keepsAnswers ||
      !roads.hasOthers ||
      !due ||
      [told.sale, ...due].some((left) => isSameSale(left, sale))
    )
      return told;
  }
  if (isBlank(FISCAL) && roads.keepsAnswers) return NOTHING_TOLD;
  const answer = FISCAL || NO_ANSWER;
  const held: Sale | undefined = isInvoiced(stored.guestdata, roads)
    ? { ...(sale ?? OPEN_AGAIN), by: 'portal' }
    : sale;
  return {
    sale: held && { ...held, answer },
    due: [sale ?? null],
    answers: [...(told?.answers ?? []), answer],
  };
}

/** Others can't know of what this terminal had yet to take back when they told of the order, but for a portal's invoice. */
export const isStray = ({ sale, due = [] }: Told, roads: TaxRoads): boolean =>
  !!sale && (sale.by === 'printer' || !roads.keepsAnswers) && !isSameSale(sale, due[0]);

/** `order` is about to be stored from here, which may fail, or has been. */
export const withDue = (told: Told, order: OrderRecord, roads: TaxRoads, isStored = false): Told => ({
  ...told,
  due: [...(isStored ? [] : (told.due ?? []).slice(0, 1)), saleOf(order, roads) ?? null],
});

export interface TaxMessage {
  sale: Sale;
  isVoid: boolean;
}

/** What it has yet to hear, one after the other: the sale that stands is voided before the next. */
export function messagesTo(roads: TaxRoads, order: OrderRecord, { sale: held }: Told): TaxMessage[] {
  const due = saleOf(order, roads);
  if (isSameSale(held, due)) return [];
  // At the portal an invoice takes the place of the one before it. It is cancelled with its order, or for a printer's sale.
  const isKept = held?.by === 'portal' && due?.by !== 'printer' && !order.guestdata.isvoid;
  const isTakenBack = held && !isKept;
  return [
    ...(isTakenBack ? [{ sale: held, isVoid: true }] : []),
    ...(due ? [{ sale: due, isVoid: false }] : []),
  ];
}

/**
 * Before it leaves for a printer: whatever becomes of this page, it isn't sent again unasked. `missing` is a `missingAnswer`.
 */
export const afterSending = (told: Told, { sale, isVoid }: TaxMessage, missing: string): Told => ({
  ...told,
  ...(isVoid ? { isVoidSent: true } : { isSaleSent: true, sale: { ...sale, answer: missing } }),
  answers: [...told.answers, missing],
});

/** Nothing has been told of the order since, so a late answer still counts. */
export const isAwaited = ({ answers }: Told, missing: string): boolean => answers.at(-1) === missing;

const ARRIVED = { isSaleSent: false, isVoidSent: false };

export const afterAnswer = (told: Told, { sale, isVoid }: TaxMessage, answer: unknown = NO_ANSWER): Told => ({
  ...{ ...told, ...ARRIVED },
  sale: isVoid ? undefined : { ...sale, answer },
  answers: [...told.answers, answer],
});

/** Somebody has looked whether the printer's paper came out, or the printer has refused it. */
export const afterLook = (told: Told, hasComeOut: boolean): Told => ({
  ...{ ...told, ...ARRIVED },
  sale: !!told.isSaleSent === hasComeOut ? told.sale : undefined,
});

/** The order as it was sold, for the void of that sale: with what counted then, and the total that was paid. */
export function voucherToVoid(
  order: OrderRecord,
  { sale, answers }: Pick<Required<Told>, 'sale' | 'answers'>,
): OrderRecord {
  const counted = <Part extends StoredPart & Partial<Voidable>>(parts: Part[]): Part[] =>
    parts
      .filter(({ hash_code }) => sale.parts.includes(hash_code))
      .map((part) => ({ ...part, void: VoidKind.normal }));
  const { orderdata, discountdata, extrachargedata, paymentdata, tipdata, guestdata } =
    structuredClone(order);
  const sold: OrderRecord = {
    ...order,
    guestdata: { ...guestdata, isvoid: 0, FISCAL: sale.answer ?? answers.at(-1) ?? guestdata.FISCAL },
    orderdata: counted(orderdata).map((line) => ({
      ...line,
      modifier: counted(line.modifier),
      discount: counted(line.discount),
    })),
    discountdata: counted(discountdata),
    extrachargedata: counted(extrachargedata),
    paymentdata: counted(paymentdata).map((payment) => ({
      ...payment,
      extracharge: payment.extracharge.map((charge) => ({ ...charge, void: VoidKind.normal })),
    })),
    tipdata: counted(tipdata),
    isVoidRequest: true,
  };
  // The order has been rounded anew since, and a dish's number may have changed.
  const { finalTotal, roundoffTotal } = findOrderTotal(sold);
  const [line = {} as OrderRecord['roundoff'][number]] = order.roundoff;
  sold.roundoff = [{ ...line, amount: text4(roundoffTotal + sale.total - finalTotal) }];
  return sold;
}
