/*
 * Carries a shift through its life: startShift adds it with its opening cash, movements and other
 * takings are booked while it runs, and endShift stores the count beside what was expected. An
 * empty closed_time is what marks a shift as running, here and in every search for one. startShift
 * and endShift do not look whether a shift is running already or closed; their callers have to do
 * that first.
 */
import type { Currency } from '../../src/core/records/master-data.ts';
import type { ShiftData } from '../../src/core/records/session-records.ts';
import { round4 } from '../../src/order/engine/amounts.ts';
import { toBaseCurrency } from '../../src/order/engine/settlement/exchange.ts';
import type { DenominationEntry } from '../../src/services/shifts/shift-records.ts';
import { currencies } from '../catalog/tables.ts';
import { shownTime } from '../company/shown-time.ts';
import type { User } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { refuse } from '../core/refusal.ts';
import { nextId } from '../core/store.ts';
import { drawerOf, sumOf } from './drawer.ts';
import { shifts, type Shift, type ShiftMovement, type Taking } from './tables.ts';

/** So much of one currency. */
export interface Cash {
  currencyunkid: string;
  /**
   * In the currency itself and without a sign. The direction comes from the kind of movement.
   */
  currencyamount: number;
  remarks?: string;
  notes?: DenominationEntry[];
}

export function runningShift(userunkid: string): Shift | undefined {
  return shifts.find({ userunkid, closed_time: '' });
}

/** What goes into or out of the drawer of the user who opens it, if his shift is running. */
export function bookTaking(userunkid: string, taken: Taking, direction: 'in' | 'out'): void {
  const shift = runningShift(userunkid);
  // Without a running shift the money is booked to no shift at all.
  if (!shift) return;
  const sign = direction === 'in' ? 1 : -1;
  const { paymentmethod, paymenttype, currencyunkid } = taken;
  // Money given back is stored below zero, so plain sums take it off: 20 out becomes -20 in both
  // amounts.
  const amounts = { amount: sign * taken.amount, exchangeamount: sign * taken.exchangeamount };
  const taking = { paymentmethod, paymenttype, currencyunkid, ...amounts };
  shifts.save({ ...shift, otherTakings: [...(shift.otherTakings ?? []), taking] });
}

export const currencyOf = (id: string): Currency =>
  currencies.get(id) ?? refuse('This currency is not known.');

/** By the back office's own rates, whatever the terminal has worked out. */
function worthOf({ currencyunkid, currencyamount }: Cash): number {
  // A negative amount would turn the direction round: a PAYOUT of -5 would add 5 to the drawer.
  // Zero is allowed, for an empty drawer at the start or the end.
  if (!Number.isFinite(currencyamount) || currencyamount < 0)
    refuse('An amount must be a number, 0 or more.');
  return round4(toBaseCurrency(currencyamount, currencyOf(currencyunkid)));
}

export function movementOf(
  trantype: ShiftMovement['trantype'],
  cash: Cash,
  trandatetime: string,
): ShiftMovement {
  // The worth in the base currency is stored with the movement, so a later change of rates does
  // not alter it.
  const { currencyunkid, currencyamount, remarks = '' } = cash;
  return {
    id: nextId(),
    trantype,
    trandatetime,
    currencyunkid,
    currencyamount,
    baseamount: worthOf(cash),
    remarks,
  };
}

export function startShift(
  userunkid: string,
  startedby: string,
  started_time: string,
  opening: Cash[],
): Shift {
  return shifts.add({
    shiftno: shifts.all().length + 1,
    userunkid,
    startedby,
    started_time,
    startdbtime: dateTimeText(),
    closed_time: '',
    printcount: 0,
    movements: opening.map((cash) => movementOf('OPEN', { ...cash, remarks: '' }, started_time)),
  });
}

export function endShift(shift: Shift, closedby: string, closed_time: string, counts: Cash[]): Shift {
  // This has to come before closing is set, because drawerOf then takes the cash from there
  // instead of adding up the payments.
  const { cashpayment: cash, expectedamt: expected, byCurrency } = drawerOf(shift);
  const counted = sumOf(counts, worthOf);
  const perCurrency = byCurrency.map(({ currency: { currencyunkid }, expected }) => {
    const count = counts.find((row) => row.currencyunkid === currencyunkid);
    // A currency that nobody counted is kept with 0 and no notes.
    return { currencyunkid, expected, counted: count?.currencyamount ?? 0, notes: count?.notes ?? [] };
  });
  // A shortage is positive: 145 expected and 140 counted give a variance of 5.
  const closing = {
    closedby,
    cash,
    expected,
    counted,
    variance: round4(expected - counted),
    currencies: perCurrency,
  };
  return shifts.save({ ...shift, closed_time, closing });
}

/** The user's running shift with its balance in each currency; no rows without one. */
export function shiftData(user: User): ShiftData {
  const shift = runningShift(user.userunkid);
  if (!shift) return { shiftdetails: [], maxshifttime: user.maxshifttime };
  const shiftdetails = drawerOf(shift).byCurrency.map(({ currency, expected }) => ({
    ...currency,
    currencyamount: expected,
  }));
  const { shiftno, started_time, startdbtime } = shift;
  const startedtime = shownTime(started_time);
  return { shiftdetails, shiftno, startedtime, startdbtime, maxshifttime: user.maxshifttime };
}
