/*
 * Makes facts from the audit trail, the accounts and the shifts. Each exported function stands
 * alone: it reads its table whole, narrows it to the period and returns flat facts under the field
 * names that report columns use. The audit trail and the shifts share one test of the period,
 * while the accounts compare days themselves because they also need what came before.
 */
import { dayOf, movementsOf, sumOf } from '../accounts/ledger.ts';
import { accounts } from '../accounts/tables.ts';
import { audit } from '../company/tables.ts';
import { userName } from '../orders/master.ts';
import { drawerOf, takingsOf } from '../shifts/drawer.ts';
import { shifts } from '../shifts/tables.ts';
import type { Fact } from './columns.ts';
import type { Period } from './order-facts.ts';

/** As the filter numbers them. */
const ACCOUNT_TYPES = { CITYLEDGER: '1', SUPPLIER: '2', NOCHARGE: '' };

/**
 * Year-first dates sort as text in the order of time. Cutting off the time makes the whole last
 * day count.
 */
const within = ({ from, to }: Period, time: string) => from <= time.slice(0, 10) && time.slice(0, 10) <= to;

export const auditTrail = (period: Period): Fact[] =>
  audit
    .all()
    .filter(({ time }) => within(period, time))
    .map(({ time, operation, description, user = '' }) => {
      return {
        day: time.slice(0, 10),
        time: time.slice(11),
        operation,
        description,
        userId: user,
        user: userName(user),
      };
    });

/** For each account what it stood at before the period, then what happened in it. */
export function accountMovements({ from, to }: Period): Fact[] {
  // The empty number of NOCHARGE is falsy, so accounts of that kind are dropped here.
  const kept = accounts.all().filter(({ kind }) => ACCOUNT_TYPES[kind]);
  return kept.flatMap(({ cfaccountunkid: accountId, business_name: account, kind, opening_balance }) => {
    // Holds everything up to the end of the period, and `from` then splits it into the opening
    // balance and the facts. Later movements are left out, so `isSettled` tells how the account
    // stood on the last day.
    const all = movementsOf(accountId).filter((one) => one.isLive && dayOf(one) <= to);
    const before = opening_balance + sumOf(all.filter((one) => dayOf(one) < from));
    // Sums of fractions may miss zero by a trace, so less than half a cent counts as settled. It
    // is stored as 1 or 0 because a fact holds no booleans.
    const isSettled = Number(Math.abs(opening_balance + sumOf(all)) < 0.005);
    const head = { accountId, account, accountTypeId: ACCOUNT_TYPES[kind], isSettled };
    // An amount of -20 shows as a credit of 20, but `balance` keeps the sign. With 100 brought
    // forward, summing `balance` then gives 80.
    const facts = all
      .filter((one) => dayOf(one) >= from)
      .map((one) => ({
        ...head,
        day: dayOf(one),
        description: one.order ? `Order ${one.order.number}` : one.description || one.method,
        [one.amount < 0 ? 'credit' : 'debit']: Math.abs(one.amount),
        balance: one.amount,
      }));
    return [{ ...head, description: 'Brought forward', before, balance: before }, ...facts];
  });
}

/** Of the shifts that began in the period: what makes up the drawer's content, and what was paid otherwise. */
export function shiftAmounts(period: Period): Fact[] {
  return shifts
    .all()
    .filter((shift) => within(period, shift.started_time))
    .flatMap((row) => {
      const hours = `${row.started_time.slice(11, 16)} to ${row.closed_time.slice(11, 16) || 'now'}`;
      const head = {
        shiftId: row.shiftunkid,
        shift: `${row.shiftno} - ${userName(row.userunkid)}, ${hours}`,
      };
      const drawer = drawerOf(row);
      // What leaves the drawer is negated so that the entries add up to its content. A shift
      // without a closing has a variance of 0, and zero entries are dropped below.
      const inDrawer = Object.entries({
        'Opening cash': drawer.opening_bal,
        'Cash payments': drawer.cashpayment,
        'Paid in': drawer.paid_in,
        'Paid out': -drawer.paid_out,
        'Safe drop': -drawer.safe_drop,
        'Over or short': -(row.closing?.variance ?? 0),
      });
      // Cash already stands among the drawer's entries, so listing it here too would show it
      // twice.
      const others = takingsOf(row).filter(({ paymenttype }) => paymenttype.toLowerCase() !== 'cash');
      return [
        ...inDrawer
          .filter(([, amount]) => amount)
          .map(([name, amount]) => ({ ...head, kind: 'drawer', name, amount })),
        ...others.map(({ paymentmethod: name, amount }) => ({
          ...head,
          kind: 'other payments',
          name,
          amount,
        })),
      ];
    });
}
