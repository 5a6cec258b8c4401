import { isOn, text4 } from '../amounts.ts';
import { findOrderTotal } from '../find-order-total.ts';
import { isLive } from '../line-facts.ts';
import { type OrderRecord, type PaymentLine, VoidKind } from '../order-record.ts';

/** The payment was voided while its order is open, and the back office has yet to hear of it. */
export const isVoidedNow = (payment: PaymentLine): boolean =>
  !isLive(payment) && isOn(payment.currentvoidpayment);

/**
 * What a fiscal printer gets after a save, one after the other. Where a payment was voided, that is the void of the
 * sale as it was, and then the new sale, if nothing is due. `sent` is the order as it was saved.
 */
export function vouchersAfter(saved: OrderRecord, sent?: OrderRecord): OrderRecord[] {
  if (!sent?.isVoidRequest) return [saved];
  const normal = { void: VoidKind.normal };
  const paymentdata = sent.paymentdata
    .filter((line) => isVoidedNow(line) || (isLive(line) && line.foliodetailunkid))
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
  return findOrderTotal(structuredClone(saved)).baldue === 0 ? [sale, saved] : [sale];
}
