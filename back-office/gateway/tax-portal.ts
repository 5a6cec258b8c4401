/*
 * Reports an order's invoice to the tax portal and cancels it again, while `taxSales` keeps what
 * the portal holds. Reporting also writes the invoice's reference into the order's header.
 * Cancelling finds the invoices by the order's id, which reporting has stored with them.
 */
import { createHash } from 'node:crypto';
import { findOrderTotal } from '../../src/order/engine/find-order-total.ts';
import { sendMessage } from '../company/tables.ts';
import { type Call, refuse } from '../core/paths.ts';
import { asFields, asList, asText } from '../core/values.ts';
import { noteInHeader } from '../orders/header.ts';
import { taxSales } from './tables.ts';

/** The outbox stands in for the tax office's portal. */
function toPortal(subject: string, text: string): void {
  sendMessage({ channel: 'E-INVOICE', to: 'portal', subject, text });
}

export function reportInvoice(call: Call): object {
  const header = asFields(call.args['guestdata']);
  // An empty number is refused before any message is sent or row written.
  const receipt = asText(header['receiptno']) || refuse('An e-invoice needs a receipt number.');
  toPortal('Invoice', `Receipt ${receipt} for ${asText(header['gstin_number'])}`);
  const foliounkid = asText(header['foliounkid']);
  const amount = findOrderTotal(call.args).finalTotal;
  // An invoice under the same number takes the place of the one before.
  const earlier = taxSales.find({ foliounkid, receiptno: receipt });
  const invoice = { by: 'portal', receiptno: receipt, amount, foliounkid, voided: false } as const;
  // `invoice` has no id, so the earlier row keeps its own. Its `voided: false` puts a cancelled
  // invoice back in force.
  if (earlier) taxSales.save({ ...earlier, ...invoice });
  else taxSales.add(invoice);
  // The hash depends on order and receipt alone, so a repeated report yields the same reference.
  const irn = createHash('sha256').update(`${foliounkid} ${receipt}`).digest('hex');
  noteInHeader(foliounkid, { FISCAL: { irn, signedQRCode: `https://tax.example/${irn}` } });
  return { result: receipt, data: { status: 'success' } };
}

export function cancelInvoices(call: Call): void {
  const ids = asList(call.args['foliounkids']).map(asText);
  toPortal('Cancellation', `Orders ${ids.join(', ')}`);
  // Rows are marked, not removed, and an order without invoices is passed over.
  for (const foliounkid of ids)
    for (const invoice of taxSales.all({ foliounkid })) taxSales.save({ ...invoice, voided: true });
}
