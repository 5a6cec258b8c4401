/*
 * Builds an account's ledger from two sources: payments on orders that name the account, and
 * entries stored in its own table. Both become movements in one shape and one sign, and the
 * balances here are the account's opening balance plus a sum over them. A voided movement stays in
 * the list, so that it can be shown, but adds nothing to a sum. Days are compared as text, so
 * callers pass them year first with padded months and days. Nothing here writes.
 */
import type { CashieringRow } from '../../src/order/api/account-records.ts';
import { num, text4 } from '../../src/order/engine/amounts.ts';
import { isLive } from '../../src/order/engine/line-facts.ts';
import { paymentTypes } from '../catalog/tables.ts';
import { shownTime } from '../company/shown-time.ts';
import { outlets } from '../company/tables.ts';
import { folios } from '../orders/tables.ts';
import { type Account, accountEntries } from './tables.ts';

/**
 * Picks whole folios with at least one such payment, so movementsOf still has to filter the
 * payments of each.
 */
const PAID_ON_ACCOUNT =
  "EXISTS (SELECT 1 FROM json_each(body, '$.paymentdata') WHERE value ->> 'cfaccountunkid' = ?)";
const BROUGHT_FORWARD = '7';

/** A line of an account's ledger. What the account owes is positive. */
export interface Movement {
  id: string;
  time: string;
  /**
   * Keeps its value when voided; whoever adds amounts up has to look at `isLive`, as sumOf does.
   */
  amount: number;
  isLive: boolean;
  kind: 'POSTING' | 'PAYMENT';
  method: string;
  description: string;
  outlet: string;
  /** Of a posting. */
  order?: { foliounkid: string; number: string; receiptno: string };
}

export const dayOf = ({ time }: Movement): string => time.slice(0, 10);

/**
 * Live amounts of 100 and -40 with a voided 25 give 60.
 */
export const sumOf = (movements: Movement[]): number =>
  movements.reduce((sum, { amount, isLive }) => sum + (isLive ? amount : 0), 0);

/** The payments that orders have put on the account, and what was entered in its ledger; the oldest first. */
export function movementsOf(account: string): Movement[] {
  const postings = folios.rows(PAID_ON_ACCOUNT, account).flatMap((folio) => {
    const { foliounkid, day, outlet, guestdata, paymentdata, voided } = folio;
    const order = { foliounkid, number: guestdata.display_order_no, receiptno: guestdata.receiptno ?? '' };
    // The day comes from the folio and only the clock time from the payment, so one taken at 00:30
    // the next morning still counts for the folio's day.
    return paymentdata
      .filter(({ cfaccountunkid }) => cfaccountunkid === account)
      .map((payment): Movement => ({
        id: payment.foliodetailunkid ?? '',
        time: day + (payment.time ?? guestdata.time).slice(10),
        amount: payment.amount,
        isLive: !voided && isLive(payment),
        kind: 'POSTING',
        method: payment.paymentmethod,
        description: payment.description,
        outlet,
        order,
      }));
  });
  const methods = paymentTypes.all();
  // The sign comes from `crdb`: an amount of 50 lowers the debt by 50 when it is '0' and raises it
  // by 50 otherwise.
  const entered = accountEntries.all({ contractunkid: account }).map((entry): Movement => ({
    id: entry.id,
    time: entry.setdate + entry.stored_at.slice(10),
    amount: num(entry.baseamount) * (entry.crdb === '0' ? -1 : 1),
    isLive: !entry.isvoid,
    kind: 'PAYMENT',
    method: methods.find(({ linkmasterunkid }) => linkmasterunkid === entry.masterunkid)?.paymentmethod ?? '',
    description: entry.comment,
    outlet: entry.outletunkid,
  }));
  return [...postings, ...entered].sort((a, b) => a.time.localeCompare(b.time));
}

/**
 * Counts the given day itself, unlike the brought-forward sum in ledgerOf, which stops before
 * `from`.
 */
export function balanceOf(account: Account, day: string): number {
  return (
    account.opening_balance + sumOf(movementsOf(account.cfaccountunkid).filter((one) => dayOf(one) <= day))
  );
}

/** What was owed before comes as a row of its own, where there are others. */
export function ledgerOf(
  account: Account,
  from: string,
  to: string,
): { data: CashieringRow[]; balance: string } {
  const all = movementsOf(account.cfaccountunkid);
  const names = new Map(outlets.all().map((outlet) => [outlet.outletunkid, outlet.outlet_name]));
  let balance = account.opening_balance + sumOf(all.filter((one) => dayOf(one) < from));
  const blank = { Folio_No: '', Order_No: '', Outlet: '', Credit: '0', Debit: '0', isvoid: '0', is_grn: '0' };
  // Has to be built before the rows, because their mapping moves `balance` on.
  const forward = {
    ...blank,
    foliodetailunkid: '',
    Tran_Datetime: shownTime(from),
    Master_Name: 'Brought forward',
    Balance: text4(balance),
    mastertypunkid: BROUGHT_FORWARD,
    Tran_Type: '',
  };
  // Each row adds to the running balance, which relies on the oldest-first order. From 100, a
  // posting of 30, a voided 20 and a payment of 50 show 130, 130 and 80.
  const rows = all
    .filter((one) => from <= dayOf(one) && dayOf(one) <= to)
    .map(({ id, time, amount, isLive, kind, method, description, outlet, order }) => ({
      ...blank,
      foliodetailunkid: id,
      Tran_Datetime: shownTime(time),
      Folio_No: order?.number ?? '',
      Order_No: order?.receiptno ?? '',
      Outlet: names.get(outlet) ?? '',
      Master_Name: method,
      Description: description,
      [amount < 0 ? 'Credit' : 'Debit']: text4(Math.abs(amount)),
      Balance: text4((balance += isLive ? amount : 0)),
      isvoid: isLive ? '0' : '1',
      mastertypunkid: '0',
      Tran_Type: kind,
    }));
  return { data: rows.length && num(forward.Balance) ? [forward, ...rows] : rows, balance: text4(balance) };
}
