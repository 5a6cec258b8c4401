import type { Currency } from '../../core/records/master-data.ts';
import { type Id, isEmpty, isOn, type Numeric } from '../../core/records/values.ts';
import { hasRates, toBaseCurrency } from '../../order/engine/settlement/exchange.ts';
import type { MovementKind } from './shift-records.ts';

export const MOVEMENT_CAPTIONS = {
  PAYIN: 'shiftmanagement.lbl_payin',
  PAYOUT: 'shiftmanagement.lbl_payout',
  BANK: 'shiftmanagement.lbl_safedrop',
} as const;

export const isMovementKind = (kind: string): kind is MovementKind => Object.hasOwn(MOVEMENT_CAPTIONS, kind);

export type OpeningAmount = Currency & { currencyamount?: Numeric };

/** The number in an amount field. A text that is none, such as a lone point, counts as an empty field. */
export function typedAmount(typed: Numeric | null | undefined): number | undefined {
  return isEmpty(typed) || !Number.isFinite(Number(typed)) ? undefined : Number(typed);
}

/** 0 for a currency whose rate was never entered. */
export const inBase = (amount: number, rates: Parameters<typeof hasRates>[0]): number =>
  hasRates(rates) ? toBaseCurrency(amount, rates) : 0;

/** Starts the shift of one user, or the shifts of a list of them. */
export function startRequest(userunkid: Id | Id[], startedby: Id, amounts: OpeningAmount[], time: string) {
  const shiftdetail = amounts.map((row) => {
    const currencyamount = typedAmount(row.currencyamount) ?? 0;
    const baseamount = isOn(row.isbasecurrency) ? currencyamount : inBase(currencyamount, row);
    return { ...row, currencyamount, trantype: 'OPEN', trandatetime: time, remarks: 'null', baseamount };
  });
  return { userunkid, startedby, started_time: time, printcount: 0, shiftdetail };
}

export type ShiftStartRequest = ReturnType<typeof startRequest>;
