// What the tax office hears of an order.
import { text4 } from '../amounts.ts';
import { findOrderTotal } from '../find-order-total.ts';
import { isLive } from '../line-facts.ts';
import { type OrderRecord, VoidKind } from '../order-record.ts';
import { isNewPayment, isUnstored, isVoidedHere } from '../payment-facts.ts';

/** To the last coin. Of a copy: summing marks saved charges as changed. */
export const isPaid = (order: OrderRecord): boolean => findOrderTotal(structuredClone(order)).baldue === 0;

/**
 * The vouchers after a save, one after the other; none where it has only changed an order that was paid before. Where a
 * payment was voided, the sale as it was is voided first. `sent` is the order as it was saved; without it, all is news.
 */
export function vouchersAfter(saved: OrderRecord, sent?: OrderRecord): OrderRecord[] {
  if (saved.guestdata.isvoid) return [];
  const isDone = isPaid(saved);
  if (sent?.isVoidRequest) return [saleBefore(saved, sent), ...(isDone ? [saved] : [])];
  return sent && isDone && !hasPaid(sent, saved) ? [] : [saved];
}

/** By its payments, or by the receipt number of what costs nothing. */
function hasPaid(sent: OrderRecord, saved: OrderRecord): boolean {
  // After a lost answer or a reload, somebody may have told of it already.
  if (saved.guestdata.FISCAL && !sent.guestdata.FISCAL) return false;
  const isNumberNew = !sent.guestdata.receiptno && !!saved.guestdata.receiptno;
  return sent.paymentdata.some(isNewPayment) || (isNumberNew && isPaid(sent));
}

function saleBefore(saved: OrderRecord, sent: OrderRecord): OrderRecord {
  const normal = { void: VoidKind.normal };
  const paymentdata = sent.paymentdata
    .filter((line) => isVoidedHere(line) || (isLive(line) && !isUnstored(line)))
    .map((line) => ({
      ...line,
      ...normal,
      extracharge: line.extracharge.map((charge) => ({ ...charge, ...normal })),
    }));
  const tipdata = sent.tipdata.filter((tip) => tip.foliodetailunkid);
  const guestdata = {
    ...saved.guestdata,
    receiptno: sent.guestdata.receiptno || saved.guestdata.receiptno,
  };
  const sale = { ...saved, guestdata, paymentdata, tipdata, isVoidRequest: true };
  // It was paid to the last coin, and the order has been rounded anew since.
  const { roundoffTotal, baldue } = findOrderTotal(structuredClone(sale));
  sale.roundoff = saved.roundoff.map((line) => ({ ...line, amount: text4(roundoffTotal - baldue) }));
  return sale;
}
