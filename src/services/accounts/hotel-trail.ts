import { type Id, parseJson } from '../../core/records/values.ts';
import type { CashieringRow } from '../../order/api/account-records.ts';
import { idOf } from '../../order/engine/settlement/account-trail.ts';
import { authOf, PmsCode, type PmsCommonRequest } from '../../order/roads/hotel/posting-forms.ts';

/** Of a ledger's row: what tells whether, and how, a hotel knows of it. */
export type TrailRow = Pick<CashieringRow, 'Tran_Type' | 'Description'>;

/** By `Tran_Type`: how many fields of the description are the row's own, and the hotel's way to take it back. */
const AT_HOTEL: Partial<Record<string, { own: number; operation: HotelVoid['operation'] }>> = {
  PAYMENT: { own: 1, operation: 'accountpaymentvoid' },
  POSTING: { own: 5, operation: 'accountchargevoid' },
};

export interface HotelVoid {
  operation: 'accountpaymentvoid' | 'accountchargevoid';
  /** The hotel's own. */
  chargeid: string;
  /** Nothing when its connection values can't be read. */
  request: PmsCommonRequest | undefined;
}

export const fieldsOf = ({ Description }: TrailRow): string[] => (Description ?? '').split('|');

/** Undefined for a row that the hotel hasn't been told of. */
function hotelFields(row: TrailRow) {
  const [kind, fields] = [AT_HOTEL[row.Tran_Type], fieldsOf(row)];
  if (!kind || fields.length < kind.own + 2) return undefined;
  const [requestid, ...parameters] = fields.slice(kind.own);
  return { ...kind, requestid, parameters: parameters.join('|') };
}

/** Without the hotel's id and connection parameters, and without the fields that are empty. */
export function commentOf(row: TrailRow): string {
  return fieldsOf(row).slice(0, hotelFields(row)?.own).filter(Boolean).join(' | ');
}

/** Nothing for a row that needs no void at the hotel. */
export function hotelVoidOf(row: TrailRow, outletunkid: Id): HotelVoid | undefined {
  const fields = hotelFields(row);
  if (!fields?.requestid) return undefined;
  const { operation, requestid, parameters } = fields;
  const chargeid = idOf(requestid) || requestid;
  const values = ['', 'null'].includes(parameters) ? {} : parseJson<Record<string, unknown>>(parameters);
  if (typeof values !== 'object') return { operation, chargeid, request: undefined };
  const auth = authOf(values);
  const request = { operation, pms_code: PmsCode.Viewpoint, auth, data: { chargeid }, outletunkid };
  return { operation, chargeid, request: { ...request, operationtype: operation } };
}
