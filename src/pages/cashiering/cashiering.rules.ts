import { type Id, parseJson } from '../../core/records/values.ts';
import type { CashieringRow } from '../../order/api/account-records.ts';
import { num, text4 } from '../../order/engine/amounts.ts';
import { authOf, idOf, PmsCode, type PmsCommonRequest } from '../../order/roads/hotel/posting-forms.ts';

const UNSELECTABLE_TYPE = 7;

/** By `Tran_Type`: how many fields of the description are the row's own, and the hotel's way to take it back. */
const AT_HOTEL: Partial<Record<string, { own: number; operation: string }>> = {
  PAYMENT: { own: 1, operation: 'accountpaymentvoid' },
  POSTING: { own: 5, operation: 'accountchargevoid' },
};
const CHARGE_FIELD = 5;

const fieldsOf = ({ Description }: CashieringRow) => (Description ?? '').split('|');

export const isLiveRow = ({ isvoid }: CashieringRow): boolean => String(isvoid) === '0';

export const isVoidRow = ({ isvoid }: CashieringRow): boolean => String(isvoid) === '1';

export const isSelectable = (row: CashieringRow): boolean =>
  isLiveRow(row) && num(row.mastertypunkid) !== UNSELECTABLE_TYPE;

export const isVoidable = ({ plumo_token, is_grn }: CashieringRow): boolean =>
  !plumo_token && String(is_grn) === '0';

/** Undefined for a row that the hotel hasn't been told of. */
function hotelFields(row: CashieringRow) {
  const [kind, fields] = [AT_HOTEL[row.Tran_Type], fieldsOf(row)];
  if (!kind || fields.length < kind.own + 2) return undefined;
  const [requestid, ...parameters] = fields.slice(kind.own);
  return { ...kind, requestid, parameters: parameters.join('|') };
}

/** Without the hotel's id and connection parameters, and without the fields that are empty. */
export function commentOf(row: CashieringRow): string {
  return fieldsOf(row).slice(0, hotelFields(row)?.own).filter(Boolean).join(' | ');
}

/** What a payment of these rows starts with. */
export function amountAndCharges(rows: readonly CashieringRow[]): { amount: string; chargeid: string[] } {
  return {
    amount: text4(rows.reduce((sum, row) => sum + num(row.Debit), 0)),
    chargeid: rows.flatMap((row) => (fieldsOf(row)[CHARGE_FIELD] ?? '').split(',').slice(1)),
  };
}

/** Nothing for a row that needs no void at the hotel. */
export function hotelVoidOf(
  row: CashieringRow,
  outletunkid: Id,
): PmsCommonRequest | 'unreadable' | undefined {
  const fields = hotelFields(row);
  if (!fields) return undefined;
  const { operation, requestid, parameters } = fields;
  const values = ['', 'null'].includes(parameters) ? {} : parseJson<Record<string, unknown>>(parameters);
  if (typeof values !== 'object') return 'unreadable';
  const data = { chargeid: idOf(requestid) || requestid };
  return {
    operation,
    pms_code: PmsCode.Viewpoint,
    auth: authOf(values),
    data,
    outletunkid,
    operationtype: operation,
  };
}
