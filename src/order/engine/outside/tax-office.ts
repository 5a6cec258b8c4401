// What the tax office should hold of an order, and what it does hold. The difference is what it has yet to hear.
import { isBlank, text4 } from '../amounts.ts';
import { findOrderTotal } from '../find-order-total.ts';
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
}

/** An order as the tax office has been told of it. */
export interface Sale {
  by: 'printer' | 'portal';
  total: number;
  /** The marks of what counted: the payments, and all parts. */
  payments: number[];
  parts: number[];
}

/** What a terminal knows to have been told. */
export interface Told {
  sale?: Sale;
  /** Its void has left, and no answer has come. */
  isVoidSent?: boolean;
  /** The last ones, by which it can see whether somebody else has told of the order since. */
  answers: unknown[];
}

export const NOTHING_TOLD: Told = { answers: [] };

/** To the last coin. Of a copy: summing marks saved charges as changed. */
export const isPaid = (order: OrderRecord): boolean => findOrderTotal(structuredClone(order)).baldue === 0;

const marksOf = (parts: readonly (StoredPart & Partial<Voidable>)[]) =>
  parts.filter((part) => !part.void).map(({ hash_code }) => hash_code);

/** What it should hold of an order as that is stored: one sale, or nothing. */
export function saleOf(order: OrderRecord, roads: TaxRoads): Sale | undefined {
  const { isvoid, gstin_number, receiptno } = order.guestdata;
  const payments = order.paymentdata.filter(isLive);
  const parts = marksOf(partsOf(order));
  // What costs nothing gets no payment, only its receipt number.
  if (isvoid || !parts.length || !(payments.length || receiptno) || !isPaid(order)) return undefined;
  // To a printer, the hotel's own invoice takes the place of this one.
  const isOnRoom = payments.length > 0 && payments.every((payment) => effectsOf(payment).room);
  const by = roads.printer && !isOnRoom ? 'printer' : 'portal';
  if (by === 'portal' && !(roads.portal && gstin_number && receiptno)) return undefined;
  const total = findOrderTotal(structuredClone(order)).finalTotal;
  return { by, total, payments: marksOf(payments), parts };
}

const isAnswerTo = (told: Told, answer: unknown) =>
  told.answers.some((known) => JSON.stringify(known) === JSON.stringify(answer));

/** Whether somebody else has told of the order after all that is known here. */
const isToldElsewhere = ({ guestdata }: OrderRecord, told: Told): boolean =>
  !isBlank(guestdata.FISCAL) && !isAnswerTo(told, guestdata.FISCAL);

/** What it does hold. Others have told of the order as they have stored it. */
const heldOf = (stored: OrderRecord, told: Told, roads: TaxRoads): Sale | undefined =>
  isToldElsewhere(stored, told) ? saleOf(stored, roads) : told.sale;

/**
 * Whether the back office's copy has to tell what has been told of an order: somebody else may have sold it. A bulk
 * settlement sends no more than a header and a payment.
 */
export function isUnknown(order: OrderRecord, told: Told | undefined): boolean {
  if (told) return isToldElsewhere(order, told);
  const { foliounkid, receiptno, FISCAL } = order.guestdata;
  const wasPaid = !!(receiptno || FISCAL) || order.paymentdata.some((line) => !isUnstored(line));
  return !!foliounkid && (wasPaid || !order.orderdata.length);
}

/** What is to be known of an order that others have stored. Without an answer to it, they had nobody to tell. */
export function toldByOthers(stored: OrderRecord, roads: TaxRoads): Told {
  const { FISCAL } = stored.guestdata;
  if (!isBlank(FISCAL)) return { sale: saleOf(stored, roads), answers: [FISCAL] };
  return roads.keepsAnswers ? NOTHING_TOLD : { sale: saleOf(stored, roads), answers: [] };
}

/** As far as the tax office can see. */
const isSameSale = (a: Sale, b: Sale) =>
  a.by === b.by && a.total === b.total && String(a.payments) === String(b.payments);

export interface TaxMessage {
  sale: Sale;
  isVoid: boolean;
}

/** What it has yet to hear, one after the other: the sale that stands is voided before the next. */
export function messagesTo(roads: TaxRoads, order: OrderRecord, told: Told): TaxMessage[] {
  const [held, due] = [heldOf(order, told, roads), saleOf(order, roads)];
  if (held && due && isSameSale(held, due)) return [];
  // At the portal an invoice takes the place of the one before it. It is cancelled with its order, or for a printer's sale.
  const isKept = held?.by === 'portal' && due?.by !== 'printer' && !order.guestdata.isvoid;
  const isTakenBack = held && !isKept;
  return [
    ...(isTakenBack ? [{ sale: held, isVoid: true }] : []),
    ...(due ? [{ sale: due, isVoid: false }] : []),
  ];
}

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
    guestdata: { ...guestdata, isvoid: 0, FISCAL: answers.at(-1) ?? guestdata.FISCAL },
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
  const { finalTotal, roundoffTotal } = findOrderTotal(structuredClone(sold));
  const [line = {} as OrderRecord['roundoff'][number]] = order.roundoff;
  sold.roundoff = [{ ...line, amount: text4(roundoffTotal + sale.total - finalTotal) }];
  return sold;
}
