import { type Id, sameId } from '../../core/records/values.ts';
import { tidy } from '../../order/engine/amounts.ts';
import type { ShiftListKind } from '../../services/shifts/shift-management.service.ts';
import type {
  MultiShiftClosingRow,
  MultiShiftEndRequest,
  ShiftManagerListRow,
} from '../../services/shifts/shift-records.ts';
import { typedAmount } from '../../services/shifts/shift.rules.ts';

export interface UserRow extends ShiftManagerListRow {
  /** Such a user's shift can't be ended from here. Never set without a running shift. */
  isloggedin: boolean;
  status: string;
  selected?: boolean;
}

export function userRows(rows: ShiftManagerListRow[], kind: ShiftListKind, signedIn: Id[]): UserRow[] {
  return rows.map((row) => {
    const isloggedin = kind === 'RUNNING' && signedIn.some((id) => sameId(id, row.userid));
    return { ...row, isloggedin, status: isloggedin ? 'Logged In' : 'Logged Out' };
  });
}

export const selectable = (rows: UserRow[]): UserRow[] => rows.filter(({ isloggedin }) => !isloggedin);
export const getSelectedUsers = (rows: UserRow[]): UserRow[] =>
  selectable(rows).filter(({ selected }) => selected);

/** The box in the head, and whether the button for several shows. */
export interface Selection {
  selectedAll: boolean;
  showActions: boolean;
}

/** Several shifts start from two users on, but end only all together. */
export function selectionAfter(box: 'row' | 'all', rows: UserRow[], kind: ShiftListKind): Selection {
  const count = getSelectedUsers(rows).length;
  const isAll = count > 0 && count === selectable(rows).length;
  if (kind === 'NOTRUNNING') return { selectedAll: isAll, showActions: count > 1 };
  const ends = box === 'all' ? count > 1 : isAll;
  return { selectedAll: ends, showActions: ends };
}

/** A row of a shift that wasn't asked for is left out: it would be closed unseen. */
export function rowsToCount(reply: MultiShiftClosingRow[], users: UserRow[]): MultiShiftClosingRow[] {
  return reply.flatMap((row) => {
    const user = users.find(({ shiftunkid }) => sameId(shiftunkid, row.shiftunkid));
    return user
      ? { ...row, name: user.name, username: user.username, currencyamount: 0, variance: row.exp_closing_bal }
      : [];
  });
}

/** With their counts. */
export const stillRunning = (rows: MultiShiftClosingRow[], running: UserRow[]): MultiShiftClosingRow[] =>
  rows.filter((row) => running.some(({ shiftunkid }) => sameId(shiftunkid, row.shiftunkid)));

export function calcVariance(row: MultiShiftClosingRow, typed: string): void {
  const expected = Number(row.exp_closing_bal);
  row.currencyamount = typed;
  row.variance = tidy(expected - (typedAmount(typed) ?? 0), expected);
}

export function multiEndRequest(ids: Id[], rows: MultiShiftClosingRow[], time: string): MultiShiftEndRequest {
  const closingData = rows.map((row) => {
    const amount = typedAmount(row.currencyamount) === undefined ? '' : row.currencyamount;
    return { ...row, currencyamount: amount, baseamount: amount, trandatetime: time };
  });
  return { shiftunkid: ids.join(), closeddatetime: time, multiple: true, closingData };
}
