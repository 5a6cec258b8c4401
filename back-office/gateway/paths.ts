/*
 * Registers the routes for card sales, refunds, fiscal answers and e-invoices, along with the
 * control calls that play the guest and switch the fiscal printer. A card sale is opened by
 * 'contactless/getpgTranid' and read by '/commonpg/sale'. It is then decided either by
 * '/commonpg/decide' or by a control call, and both end in `decide`, which accepts a sale only
 * while it is open. A refund starts from the payment line in the folio, not from the sale.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { audit } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { type ControlCall, controls } from '../core/controls.ts';
import { html } from '../core/files.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { transaction } from '../core/store.ts';
import { asFields, asText, parsed } from '../core/values.ts';
import { noteInHeader } from '../orders/header.ts';
import { folios } from '../orders/tables.ts';
import { switchOff, switchOn } from './fiscal-printer.ts';
import { refund } from './refunds.ts';
import { decide, openSale } from './sales.ts';
import { cardSales } from './tables.ts';
import { cancelInvoices, reportInvoice } from './tax-portal.ts';

const saleOf = (id: string) => cardSales.get(id) ?? refuse('The gateway does not know this transaction.');

function refundPayment(call: Call): void {
  const info = asFields(asFields(call.args['data'])['paymentinfo']);
  const folio = folios.get(asText(info['invoiceno']));
  // The hash code is compared as text on both sides, so a number in the folio matches the same
  // digits in the call. A missing folio leaves `payment` undefined, too.
  const payment = folio?.paymentdata.find((line) => String(line.hash_code) === asText(info['hash_code']));
  if (!folio || !payment) refuse('The gateway does not know this payment.');
  if (!refund(folio, payment, call.user.userunkid)) refuse('This payment has already been refunded.');
}

/** What the guest would do on the page of that sale, or of the newest one that is open. */
function playGuest({ args }: ControlCall): object {
  const id = asText(args['id']);
  const sale = id
    ? saleOf(id)
    : (cardSales.all({ state: 'open' }).at(-1) ?? refuse('No card payment is open.'));
  const action = asText(args['do']);
  // This check has to come before `decide`: below, anything other than 'fail' counts as paying, so
  // a misspelt word would approve the sale.
  if (!['pay', 'fail', 'pay-silently'].includes(action)) refuse('Give `do`: pay, fail or pay-silently.');
  // 'pay' becomes decide(sale, true, true), 'fail' becomes (false, true) and 'pay-silently' (true,
  // false). The transaction spans the change to the folio and the sale's new state.
  return transaction(() => decide(sale, action !== 'fail', action !== 'pay-silently'));
}

paths({
  'contactless/getpgTranid': { once: true, run: openSale },
  'order/voidonlinepgorder': { once: true, run: refundPayment },
  'order/insertFailpgresponse': {
    run(call) {
      const entry = { operation: 'Gateway Failure', description: '', details: call.data };
      audit.add({ ...entry, time: dateTimeText(), user: call.user.userunkid, outlet: call.login?.outlet });
    },
  },
  'contactless/doPost': { open: true, run: () => undefined },

  '/commonpg/pgservices.php': {
    open: true,
    bare: true,
    run: () => html(readFileSync(join(import.meta.dirname, 'gateway.html'), 'utf8')),
  },
  '/commonpg/sale': {
    open: true,
    run(call) {
      // Only these four fields go out; the order's id, the hash code and the socket id are left
      // behind.
      const { amount, sign, gateway, state } = saleOf(call.text('id'));
      return { data: { amount, sign, gateway, state } };
    },
  },
  '/commonpg/decide': {
    open: true,
    // Any word but 'pay' declines the card, and the terminal is told in either case.
    run: (call) => ({ data: decide(saleOf(call.text('id')), call.text('do') === 'pay') }),
  },

  'fiscal/saveFiscalResponse': {
    run: (call) =>
      noteInHeader(call.text('foliounkid'), { FISCAL: asText(parsed(call.args['fiscal_info'])) }),
  },
  'frontservice/saveAcknowledgementNo': {
    run: (call) => noteInHeader(call.text('foliounkid'), { AckNo: call.text('AckNo') }),
  },
  'servicecontroller/sendportaldata': { once: true, run: reportInvoice },
  'servicecontroller/docancelirn': { once: true, run: cancelInvoices },
});

controls({
  'POST gateway': playGuest,
  'POST fiscal': switchOn,
  'DELETE fiscal': switchOff,
});
