/*
 * Answers the calls about accounts: looking them up, showing a ledger, entering and voiding
 * payments, and printing a receipt. Whatever is shown comes from the movements of the ledger,
 * which are worked out anew for each call. Writes go to where a movement has its source: an entry
 * to the entries table, a posting to the payment on its order. Entering or voiding an entry also
 * books the money on the shift side, after the entry itself is stored.
 */
import { Privilege } from '../../src/core/privileges.ts';
import type { AccountTransaction } from '../../src/order/api/account-records.ts';
import { num, round4, text4, toDecimals } from '../../src/order/engine/amounts.ts';
import { VoidKind } from '../../src/order/engine/order-record.ts';
import { paymentTypes } from '../catalog/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { currencyDigits } from '../orders/master.ts';
import { changeFolio } from '../orders/store-folio.ts';
import { folios } from '../orders/tables.ts';
import { printData } from '../reports/sheet.ts';
import { bookTaking } from '../shifts/running-shift.ts';
import { balanceOf, dayOf, ledgerOf, movementsOf, sumOf } from './ledger.ts';
import { accountEntries, accounts } from './tables.ts';

/** The types of payment that a ledger takes, by their id. */
const MASTERS: Partial<Record<string, string>> = { 4: 'Cash', 5: 'Bank' };
/** An equal record within this time is the same one, sent again. */
const REPEAT_MS = 60_000;

const accountOf = (id: string) => accounts.get(id) ?? refuse('This account is not known.');

/**
 * An id doesn't tell which account it belongs to, so the accounts are searched in turn and the
 * movements of each are built until one matches. The time this takes grows with the number of
 * accounts and their history.
 */
function movementOf(id: string) {
  for (const account of accounts.all()) {
    const movement = movementsOf(account.cfaccountunkid).find((one) => one.id === id);
    if (movement) return { account, movement };
  }
  refuse('This payment is not known.');
}

function accountList(call: Call): object {
  const data = accounts.all({ kind: 'CITYLEDGER' }).map((account) => {
    const { cfaccountunkid, business_name, city = '', country = '', mobile, email, account_code } = account;
    // The movements of the start date are part of this figure.
    const openingbal = text4(balanceOf(account, call.text('startdate')));
    return {
      contractunkid: cfaccountunkid,
      name: business_name,
      city,
      country,
      mobile,
      email,
      openingbal,
      account_code,
    };
  });
  return { data, cnt: data.length };
}

function noChargeTotal(call: Call): object {
  const end = call.text('enddate');
  // With an end on the 17th, MONTHLY counts from the 1st to the 17th; any other type counts the
  // 17th alone.
  const start = call.text('type') === 'MONTHLY' ? `${end.slice(0, 7)}-01` : end;
  const all = movementsOf(accountOf(call.text('ncaccountunkid')).cfaccountunkid);
  // The opening balance is left out: this is what was put on the account in the period, not what
  // it owes.
  return { paymentTotal: round4(sumOf(all.filter((one) => dayOf(one) >= start && dayOf(one) <= end))) };
}

function methodsOf(call: Call): object {
  const tenders = paymentTypes
    .all()
    .filter(({ paymenttype }) => paymenttype === MASTERS[call.text('mastertypeunkid')]);
  return {
    data: tenders.map((type) => ({ masterunkid: type.linkmasterunkid, master_name: type.paymentmethod })),
  };
}

function addPayment(call: Call): void {
  const sent = call.data as AccountTransaction;
  const { cfaccountunkid: contractunkid } = accountOf(sent.contractunkid);
  // Written as a negation so that NaN is refused too. The direction of a payment is told by
  // `crdb`, never by a minus sign.
  if (!(num(sent.baseamount) > 0)) refuse('The amount must be above 0.');
  const stored_at = dateTimeText();
  // The fields added on storing are taken off before comparing, so what remains must equal the
  // sent record as JSON text, including the order of its keys. The same record is refused after 30
  // seconds and accepted after 60. Voided entries are passed over, so a payment can be entered
  // again right after it was voided.
  const isRepeat = accountEntries
    .all({ contractunkid })
    .some(
      ({ id, stored_at: before, isvoid, ...entry }) =>
        !isvoid &&
        Date.parse(stored_at) - Date.parse(before) < REPEAT_MS &&
        JSON.stringify(entry) === JSON.stringify(sent),
    );
  if (isRepeat) refuse('This payment is stored already.', { status: 'Duplicate' });
  // Comes after the search for a repeat, or the entry would find itself. The stored time and the
  // void mark stand last, so they win over fields of the same name in what was sent.
  accountEntries.add({ ...sent, stored_at, isvoid: false });
  moveCash(call, sent, sent.crdb === '0');
}

/** Over the counter of whoever enters or voids it. */
function moveCash({ user }: Call, entry: AccountTransaction, isReceived: boolean): void {
  const { masterunkid, currencyunkid } = entry;
  const method = paymentTypes.all().find(({ linkmasterunkid }) => linkmasterunkid === masterunkid);
  // Without a known payment type there is nothing to book it under; the entry stays stored all the
  // same.
  if (!method) return;
  // The names shift here: the entry's `baseamount` becomes the taking's `amount`, and its `amount`
  // becomes `exchangeamount`.
  const [amount, exchangeamount] = [entry.baseamount, entry.amount].map(num);
  const taking = { ...method, currencyunkid, amount, exchangeamount };
  bookTaking(user.userunkid, taking, isReceived ? 'in' : 'out');
}

/** A posting is voided on its order, which is then due again. */
function voidAll(call: Call): void {
  for (const id of call.text('foliodetailunkid').split('_')) {
    // Only postings carry an order, so its absence marks an entry of the ledger.
    const { order } = movementOf(id).movement;
    if (!order) {
      const entry = accountEntries.get(id)!;
      accountEntries.save({ ...entry, isvoid: true });
      // `entry` was read before the save and still tells the earlier state, so voiding twice moves
      // the money once. The direction is the reverse of addPayment: what was received with '0' now
      // goes out.
      if (!entry.isvoid) moveCash(call, entry, entry.crdb !== '0');
    } else {
      const marks = { void: VoidKind.voidItem, voidtime: dateTimeText(), voiduserunkid: call.user.userunkid };
      // The payment is looked up again in the folio that changeFolio hands over, and is marked in
      // place there.
      changeFolio(folios.get(order.foliounkid)!, ({ paymentdata }) =>
        Object.assign(
          paymentdata.find(({ foliodetailunkid }) => foliodetailunkid === id)!,
          marks,
        ),
      );
    }
  }
}

function receipt(call: Call): object {
  const { account, movement } = movementOf(call.text('foliodetailunkid'));
  const { amount, method, description } = movement;
  const heading = { Account: account.business_name, Date: dayOf(movement) };
  // The remark is the description up to its first '|': "Deposit|A7" prints as "Deposit". The
  // amount is printed without a sign, since the title already tells the direction.
  const line = {
    Method: method,
    Remark: description.split('|')[0],
    Amount: toDecimals(Math.abs(amount), currencyDigits()),
  };
  return printData({
    title: amount < 0 ? 'Payment Receipt' : 'Payment Voucher',
    heading,
    lines: [line],
    totals: {},
  });
}

paths({
  'accountlookup/list': { right: Privilege.accountLookup, run: accountList },
  'cashiering/list': {
    run: (call) => ledgerOf(accountOf(call.text('accounttype')), call.text('startDate'), call.text('toDate')),
  },
  'cashiering/masterlist': {
    run: () => ({
      data: Object.entries(MASTERS).map(([mastertypeunkid, mastertype_name]) => ({
        mastertypeunkid,
        mastertype_name,
      })),
    }),
  },
  'cashiering/submasterlist': { run: methodsOf },
  'cashiering/addpayment': { once: true, ok: 'Success', right: Privilege.settleOrder, run: addPayment },
  'cashiering/voidAll': { once: true, ok: 'Success', right: Privilege.voidSettlement, run: voidAll },
  // The one layout draws both kinds.
  'cashiering/gettemplateunkid': { run: (call) => ({ templateunkid: call.text('keyname') }) },
  'cashiering/print_data': { run: receipt },
  'cashiering/getNoChargeAccountBalance': { run: noChargeTotal },
});
