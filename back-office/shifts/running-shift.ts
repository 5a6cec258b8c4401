import type { ShiftData } from '../../src/core/records/session-records.ts';
import { currencies } from '../catalog/tables.ts';
import type { User } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { refuse } from '../core/refusal.ts';
import { shifts, type Shift, type ShiftMovement } from './tables.ts';

export interface Opening {
  currencyunkid: string;
  currencyamount: number;
}

export function runningShift(userunkid: string): Shift | undefined {
  return shifts.find({ userunkid, closed_time: '' });
}

function openingMovement({ currencyunkid, currencyamount }: Opening, trandatetime: string): ShiftMovement {
  const currency = currencies.get(currencyunkid) ?? refuse('This currency is not known.');
  if (!(currencyamount >= 0)) refuse('An opening balance must be a number, 0 or more.');
  const baseamount = (Number(currency.exchangerate2) * currencyamount) / Number(currency.exchangerate1);
  return { trantype: 'OPEN', trandatetime, currencyunkid, currencyamount, baseamount };
}

export function startShift(
  userunkid: string,
  startedby: string,
  started_time: string,
  opening: Opening[],
): Shift {
  return shifts.add({
    shiftno: shifts.all().length + 1,
    userunkid,
    startedby,
    started_time,
    startdbtime: dateTimeText(),
    closed_time: '',
    printcount: 0,
    movements: opening.map((row) => openingMovement(row, started_time)),
  });
}

const signed = ({ trantype, currencyamount }: ShiftMovement) =>
  trantype === 'OPEN' || trantype === 'PAYIN' ? currencyamount : -currencyamount;

/** The user's running shift with the balance of its movements in each currency; no rows without one. */
export function shiftData(user: User): ShiftData {
  const shift = runningShift(user.userunkid);
  if (!shift) return { shiftdetails: [], maxshifttime: user.maxshifttime };
  const shiftdetails = currencies.all().map((currency) => {
    const own = shift.movements.filter((movement) => movement.currencyunkid === currency.currencyunkid);
    return { ...currency, currencyamount: own.reduce((sum, movement) => sum + signed(movement), 0) };
  });
  const { shiftno, started_time: startedtime, startdbtime } = shift;
  return { shiftdetails, shiftno, startedtime, startdbtime, maxshifttime: user.maxshifttime };
}
