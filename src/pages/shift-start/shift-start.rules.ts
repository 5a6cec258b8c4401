import type { ShiftBalance } from '../../core/records/session-records.ts';
import { type Id, isOn } from '../../core/records/values.ts';

/** The request that starts a shift. The base currency is always in it, another only with an amount. */
export function shiftStartRequest(userunkid: Id, balances: ShiftBalance[], time: string) {
  const rows = balances
    .filter((row) => isOn(row.isbasecurrency) || amountOf(row) !== 0)
    .map((row) => ({
      ...row,
      currencyamount: amountOf(row),
      trantype: 'OPEN',
      trandatetime: time,
      remarks: 'null',
      baseamount: baseAmountOf(row),
    }));
  // The back office wants the rows keyed by their positions, not as a list.
  const shiftdetail = Object.fromEntries(rows.entries());
  return { userunkid, startedby: userunkid, started_time: time, printcount: 0, shiftdetail };
}

function amountOf({ currencyamount }: ShiftBalance): number {
  return Number(currencyamount) || 0;
}

function baseAmountOf(row: ShiftBalance): number {
  if (isOn(row.isbasecurrency)) return amountOf(row);
  return (Number(row.exchangerate2) * amountOf(row)) / Number(row.exchangerate1);
}
