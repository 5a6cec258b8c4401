/*
 * Opens a card sale for a payment line that is waiting in an order, and later enters the guest's
 * verdict. The sale remembers the line by `foliounkid` and `hash_code`, and both steps look it up
 * afresh, because the order may change between them. `decide` tries the payment on a copy of the
 * folio, then changes the stored one, saves the sale's state and notifies the terminal last.
 */
import { isOn, round4 } from '../../src/order/engine/amounts.ts';
import { VoidKind } from '../../src/order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../src/order/engine/order-totals.ts';
import { dateTimeText } from '../core/clock.ts';
import { type Call, refuse } from '../core/paths.ts';
import { asFields, asText } from '../core/values.ts';
import { serverMaster } from '../orders/master.ts';
import { changeFolio } from '../orders/store-folio.ts';
import { type Folio, folios } from '../orders/tables.ts';
import { notifyPayment } from '../sockets/cloud-print.ts';
import { type CardSale, cardSales } from './tables.ts';

const NOT_DUE = 'This amount is no longer due.';

/**
 * A line is pending while its `void` is failOnlinePayment. Once `takeInto` has set it to normal,
 * this no longer finds it.
 */
const pendingLine = (folio: Folio | undefined, hashCode: string) =>
  folio?.paymentdata.find(
    (line) => line.void === VoidKind.failOnlinePayment && String(line.hash_code) === hashCode,
  );

export function openSale(call: Call): object {
  const request = asFields(call.args['data']);
  const info = asFields(request['paymentinfo']);
  const [foliounkid, hash_code] = [asText(info['invoiceno']), asText(info['hash_code'])];
  const line = pendingLine(folios.get(foliounkid), hash_code);
  const unknown = 'This order waits for no such card payment.';
  // The amounts are compared strictly: a line of 12.5 accepts the number 12.5, but neither 12 nor
  // the text "12.50".
  if (!line || line.amount !== info['amount']) refuse(unknown, { data: unknown });
  const sale = cardSales.add({
    foliounkid,
    hash_code,
    amount: line.amount,
    sign: asText(info['currency_sign']),
    gateway: asText(asFields(request['pgdetail'])['name']) || line.paymentmethod,
    socketId: asText(info['socketId']),
    settleOrderWithPrint: isOn(info['settleOrderWithPrint'] as boolean),
    state: 'open',
  });
  return { data: { transactionID: sale.id } };
}

/** Enters the outcome in the order and, unless the notice is to get lost, tells the terminal. */
export function decide(sale: CardSale, guestPays: boolean, notify = true): object {
  // A second verdict stops here, before the folio or the sale is touched.
  if (sale.state !== 'open') refuse('This payment has been decided already.');
  const stored = folios.get(sale.foliounkid) ?? refuse('The back office does not know this order.');
  // `takeInto` alters the folio even when it then returns false, so the trial runs on a clone.
  // Without the guest's consent it doesn't run at all.
  const paid = guestPays && takeInto(structuredClone(stored), sale);
  const responseMsg = paid ? 'Approved' : guestPays ? NOT_DUE : 'The card was declined.';
  const response = { cmnpgtransactionid: sale.id, paymentgatewayname: sale.gateway, message: responseMsg };
  const response_datetime = dateTimeText();

  changeFolio(stored, (folio) => {
    // A declined sale is only logged in the order. Its line stays pending, so `openSale` can open
    // another sale for it.
    if (!paid) return void (folio.trandata ??= []).push({ value: response, response_datetime });
    const pg_response = { ...response, pgtransactionid: `AUTH-${sale.id}` };
    // This must come before `takeInto`, which makes the line normal and so hides it from
    // `pendingLine`.
    Object.assign(pendingLine(folio, sale.hash_code) ?? {}, { pg_response, response_datetime });
    takeInto(folio, sale);
  });
  // A later refund looks for the state 'paid' to find this sale.
  cardSales.save({ ...sale, state: paid ? 'paid' : 'failed' });

  const { amount, foliounkid: folioUnkId, settleOrderWithPrint } = sale;
  const status = paid ? 'SUCCESS' : 'FAIL';
  const result = {
    ...response,
    amount: amount.toFixed(2),
    folioUnkId,
    status,
    responseMsg,
    settleOrderWithPrint,
  };
  if (notify) notifyPayment(sale.socketId, result);
  return result;
}

/** Makes the pending line count. False when the order has been paid otherwise or voided meanwhile. */
function takeInto(folio: Folio, sale: CardSale): boolean {
  const line = pendingLine(folio, sale.hash_code);
  if (!line || folio.voided) return false;
  line.void = VoidKind.normal;
  // Its surcharge counts now, which moves the round-off.
  const { baldue } = new OrderTotalsCalculator(serverMaster(line.userunkid)).calculateOrderAmount(folio);
  for (const roundoff of folio.roundoff) roundoff.updated = 0;
  // `baldue` is what remains once this line counts. If an order of 50 has meanwhile been paid in
  // cash, a card line of 50 leaves -50 and is refused; a part payment leaves a positive rest and
  // passes. Rounding keeps tiny floating-point remainders from deciding.
  return round4(baldue) >= 0;
}
