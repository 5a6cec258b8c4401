import type { ShiftBalance } from '../../core/records/session-records.ts';
import { type Id, isOn } from '../../core/records/values.ts';
import { startRequest } from '../../services/shifts/shift.rules.ts';

/** The request that starts one's own shift. The base currency is always in it, another only with an amount. */
export function shiftStartRequest(userunkid: Id, balances: ShiftBalance[], time: string) {
  const request = startRequest(userunkid, userunkid, balances, time);
  const rows = request.shiftdetail.filter((row) => isOn(row.isbasecurrency) || row.currencyamount !== 0);
  // The back office wants the rows keyed by their positions, not as a list.
  return { ...request, shiftdetail: Object.fromEntries(rows.entries()) };
}
