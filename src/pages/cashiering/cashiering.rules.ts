/*
 * Decides which ledger rows are live, void, selectable or voidable, and what a payment for them
 * starts with.
 */
import type { CashieringRow } from '../../order/api/account-records.ts';
import { num, text4 } from '../../order/engine/amounts.ts';
import { fieldsOf } from '../../services/accounts/hotel-trail.ts';

const UNSELECTABLE_TYPE = 7;
/**
 * Counted from zero.
 */
const CHARGE_FIELD = 5;

/**
 * `String` lets the flag arrive as a number or as text.
 */
export const isLiveRow = ({ isvoid }: CashieringRow): boolean => String(isvoid) === '0';

export const isVoidRow = ({ isvoid }: CashieringRow): boolean => String(isvoid) === '1';

export const isSelectable = (row: CashieringRow): boolean =>
  isLiveRow(row) && num(row.mastertypunkid) !== UNSELECTABLE_TYPE;

export const isVoidable = ({ plumo_token, is_grn }: CashieringRow): boolean =>
  !plumo_token && String(is_grn) === '0';

/** What a payment of these rows starts with. */
export function amountAndCharges(rows: readonly CashieringRow[]): { amount: string; chargeid: string[] } {
  // 'x,7,8' splits into x, 7 and 8, and `slice` drops the x. A missing field splits into one empty
  // entry, which is dropped likewise.
  return {
    amount: text4(rows.reduce((sum, row) => sum + num(row.Debit), 0)),
    chargeid: rows.flatMap((row) => (fieldsOf(row)[CHARGE_FIELD] ?? '').split(',').slice(1)),
  };
}
