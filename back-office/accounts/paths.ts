import { round4 } from '../../src/order/engine/amounts.ts';
import { isLive } from '../../src/order/engine/line-facts.ts';
import { audit } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asFields, asText } from '../core/values.ts';
import { folios } from '../orders/tables.ts';
import { accounts } from './tables.ts';

const PAID_ON_ACCOUNT =
  "EXISTS (SELECT 1 FROM json_each(body, '$.paymentdata') WHERE value ->> 'cfaccountunkid' = ?)";
const REFUND = 'Card Refund';

const accountOf = (id: string) => accounts.get(id) ?? refuse('This account is not known.');
const sumOf = (rows: { amount: number }[]) => round4(rows.reduce((sum, row) => sum + row.amount, 0));

/** The live payments that orders have put on the account. */
function postingsOf(account: string) {
  return folios
    .rows(PAID_ON_ACCOUNT, account)
    .filter((folio) => !folio.voided)
    .flatMap(({ foliounkid, day, guestdata, paymentdata }) =>
      paymentdata
        .filter((payment) => isLive(payment) && payment.cfaccountunkid === account)
        .map(({ foliodetailunkid, amount }) => {
          return { foliodetailunkid, foliounkid, date: day, receiptno: guestdata.receiptno, amount };
        }),
    );
}

function ledger(call: Call): object {
  const account = accountOf(call.text('accounttype'));
  const postings = postingsOf(account.cfaccountunkid).filter((row) => row.date <= call.text('toDate'));
  return {
    data: postings.filter((row) => row.date >= call.text('startDate')),
    balance: round4(account.opening_balance + sumOf(postings)),
  };
}

function noChargeTotal(call: Call): object {
  const end = call.text('enddate');
  const start = call.text('type') === 'MONTHLY' ? `${end.slice(0, 7)}-01` : end;
  const postings = postingsOf(accountOf(call.text('ncaccountunkid')).cfaccountunkid);
  return { paymentTotal: sumOf(postings.filter((row) => row.date >= start && row.date <= end)) };
}

/** Plays the card gateway, which gives a payment back once. */
function refund(call: Call): void {
  const info = asFields(asFields(call.args['data'])['paymentinfo']);
  const folio = folios.get(asText(info['invoiceno']));
  const payment = folio?.paymentdata.find((line) => String(line.hash_code) === asText(info['hash_code']));
  if (!folio || !payment) refuse('The gateway does not know this payment.');
  const entry = {
    operation: REFUND,
    foliounkid: folio.foliounkid,
    description: `Payment ${payment.hash_code}`,
  };
  if (audit.find(entry)) refuse('This payment has already been refunded.');
  audit.add({ ...entry, time: dateTimeText(), user: call.user.userunkid, outlet: folio.outlet });
}

paths({
  'cashiering/list': { run: ledger },
  'cashiering/getNoChargeAccountBalance': { run: noChargeTotal },
  'order/voidonlinepgorder': { once: true, run: refund },
});
