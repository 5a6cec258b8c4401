/*
 * Shapes a shift into the records that the app's shift screens read. Balances are worked out by
 * drawerOf at each call, and nothing is written here. For a running shift they therefore follow
 * its payments and movements, while an ended one keeps the cash stored at its closing.
 */
import { isOn } from '../../src/core/records/values.ts';
import type * as App from '../../src/services/shifts/shift-records.ts';
import { shownTime } from '../company/shown-time.ts';
import type { User } from '../company/tables.ts';
import { drawerOf } from './drawer.ts';
import { currencyOf, runningShift } from './running-shift.ts';
import type { Shift, ShiftMovement } from './tables.ts';

const SIGN_AFTER_AMOUNT = 2;

const headOf = ({ shiftunkid, shiftno, started_time, printcount }: Shift) => ({
  shiftunkid,
  shiftno,
  startedtime: shownTime(started_time),
  printcount,
});

function transactionRow(movement: ShiftMovement): App.ShiftTransactionRow {
  const { sign, signplacement, digitsafterdecimal } = currencyOf(movement.currencyunkid);
  // The sign goes either before or after the amount, and the other field stays empty. The amount
  // has no minus for money going out; the kind tells the direction.
  const isAfter = Number(signplacement) === SIGN_AFTER_AMOUNT;
  return {
    shiftdetailunkid: movement.id,
    trandate: shownTime(movement.trandatetime),
    trantype: movement.trantype,
    remarks: movement.remarks,
    amount: movement.currencyamount,
    digitsafterdecimal,
    cur_prefix: isAfter ? '' : sign,
    cur_suffix: isAfter ? sign : '',
    isvoid: Number(!!movement.isvoid),
  };
}

export function shiftDetail(shift: Shift): App.RunningShiftRecord {
  const { byCurrency, ...figures } = drawerOf(shift);
  // The opening is left out of the list, as it is among the figures already. Voided rows stay in
  // it, marked with 1, though the figures do not include them.
  const transactionlist = shift.movements.filter(({ trantype }) => trantype !== 'OPEN').map(transactionRow);
  return { ...headOf(shift), ...figures, transactionlist };
}

export function closingRows(shift: Shift): App.ShiftClosingRow[] {
  // Nothing is counted yet, so the whole expected amount is still open: 145 less 0 is 145.
  return drawerOf(shift).byCurrency.map(({ currency, expected }) => ({
    ...currency,
    exp_closing_bal: expected,
    variance: expected,
  }));
}

export function multiClosingRow(shift: Shift): object {
  const { byCurrency, expectedamt } = drawerOf(shift);
  // The expected amount is the total over all currencies in the base currency, so it must be shown
  // with that currency's sign.
  const base = byCurrency.find(({ currency }) => isOn(currency.isbasecurrency))?.currency;
  return {
    shiftunkid: shift.shiftunkid,
    currencyunkid: base?.currencyunkid,
    sign: base?.sign,
    exp_closing_bal: expectedamt,
  };
}

export function shiftSummary(shift: Shift): App.ShiftSummaryRecord {
  const { opening_bal, expectedamt: exp_amt } = drawerOf(shift);
  const closedtime = shownTime(shift.closed_time);
  return { ...headOf(shift), closedtime, opening_bal, exp_amt, act_closing_bal: shift.closing?.counted ?? 0 };
}

export function managerRow({ userunkid: userid, name, username }: User): object {
  const shift = runningShift(userid);
  // Without a running shift the row has no balances and no shift id.
  if (!shift) return { userid, name, username };
  const { opening_bal, expectedamt: exp_closing_bal } = drawerOf(shift);
  return { userid, name, username, ...headOf(shift), opening_bal, exp_closing_bal };
}
