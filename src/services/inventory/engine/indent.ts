import type { InventoryItem } from '../../../core/records/master-data.ts';
import type { Flag, Id, Numeric } from '../../../core/records/values.ts';
import type { Author } from './defaults.ts';
import type { ItemCatalog } from './item-catalog.ts';
import type { DocumentLine, Origin } from './records.ts';
import { unitFields } from './stock-vouchers.ts';
import { numberOf } from './values.ts';

export type IndentStatus = 'CREATED' | 'APPROVED' | 'REJECTED' | 'COMPLETED' | 'VOIDED';

/** Of the outlet that asks, and of the store that is asked. */
export type IndentTab = 'FORWARDED' | 'RECEIVED';

/** `outletunkid` asks, and `to_outletunkid` supplies. */
export interface IndentHeader extends Origin {
  indentunkid: Id;
  indent_voucherno: string;
  status: IndentStatus;
  remark: string;
  to_outletunkid: Id;
  to_outletname: string;
  /** Both name the outlet that asks. */
  outlet_name: string;
  received_from_outletname: string;
  /** A day, or a day with its time. */
  filterdate: string;
  /** Only a stored indent has it. */
  voucher_date?: string;
  indent_datetime: string;
  indent_time: string;
  updated: Flag;
  checked: boolean;
  isvoid: Flag;
  voiduserunkid: Id;
  voiddatetime: string;
  voidreasonunkid: Id;
}

/** Both quantities are in the line's unit. */
export interface IndentLine extends DocumentLine {
  indenttranunkid?: Id;
  indentunkid?: Id;
  itemmasterunkid: Id;
  quantity: Numeric;
  /** What the store grants. */
  auth_qty: Numeric;
  tran_datetime: string;
  voiduserunkid: Id | null;
}

export interface IndentRecord {
  indent_detail: IndentHeader;
  item_detail: IndentLine[];
}

export type IndentRow = Pick<
  IndentHeader,
  'indentunkid' | 'indent_voucherno' | 'status' | 'isvoid' | 'indent_time' | 'outlet_name' | 'to_outletname'
>;

export function createDefaultIndent({ origin, now }: Author): IndentRecord {
  return {
    indent_detail: {
      ...origin,
      indentunkid: '',
      indent_voucherno: 'New',
      status: 'CREATED',
      remark: '',
      to_outletunkid: '',
      to_outletname: '',
      outlet_name: '',
      received_from_outletname: '',
      filterdate: now,
      indent_datetime: now,
      indent_time: now.slice(11),
      updated: 0,
      checked: false,
      isvoid: '0',
      voiduserunkid: '',
      voiddatetime: '',
      voidreasonunkid: '',
    },
    item_detail: [],
  };
}

/** Asks for one of the item, in its own unit. */
export function newIndentLine(item: InventoryItem, catalog: ItemCatalog, now: string): IndentLine {
  const { name, itemmasterunkid, unitunkid } = item;
  return {
    name,
    itemmasterunkid,
    unitunkid,
    ...unitFields(catalog, itemmasterunkid, unitunkid),
    quantity: 1,
    auth_qty: 0,
    tran_datetime: now,
    updated: 0,
    isvoid: 0,
    voiduserunkid: null,
    voiddatetime: null,
  };
}

export const isAuthorised = (line: IndentLine): boolean => numberOf(line.auth_qty) > 0;

export const exceedsRequest = (line: IndentLine): boolean =>
  numberOf(line.auth_qty) > numberOf(line.quantity);

/** How many lines have an authorised quantity. Removed ones count too. */
export function authorisedShare(lines: IndentLine[]): 'none' | 'some' | 'all' {
  if (!lines.some(isAuthorised)) return 'none';
  return lines.every(isAuthorised) ? 'all' : 'some';
}
