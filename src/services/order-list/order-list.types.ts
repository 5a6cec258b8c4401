import type { OrderStatusFilter } from '../../core/enumerations.ts';
import type { Id, Numeric } from '../../core/records/values.ts';

/** A row of an order list, from the back office or from the device. Columns read further fields by their id. */
export interface OrderListRow {
  /** Empty for an order that only this device has. */
  foliounkid: string;
  /** The order's `guestunkid`. */
  order_timestamp: string;
  display_order_no: string;
  due: Numeric;
  total: Numeric;
  /** "running", "settled", "voided", "wastage" or "rejected". */
  order_status: string;
  /** In words, such as "Dine In". */
  order_type: string;
  order_type_code: Numeric;
  userunkid: Id;
  guest_name: string;
  pax: Numeric;
  tableunkid: Id | null;
  table_name: string;
  room_no: string;
  paymenttype?: string;
  /** Of an order from the online-order hub. */
  morvel_ref_id?: string;
  /** Of room service: the guest's stay, its state ("DIRTY", "CLEAN") and the time of the order. */
  linkmasterunkid?: string;
  room_status?: string;
  ms_orderdatetime?: string;
}

export interface OrderList {
  list: OrderListRow[];
  /** Of all pages. */
  count: number;
  /** How many rows the back office's page held, where orders that wait on the device have changed `list`. */
  pageLength?: number;
  /** The back office gave no answer, so orders of other terminals are missing. */
  isOfDevice?: boolean;
}

export interface OrderListFilter {
  /** The business day. */
  date: string;
  outletunkid: string;
  current_user_list_only: boolean;
  /** The position of the first row wanted, counted from 1. */
  page_no: number;
  page_size: number;
  digits_after_decimal: number;
  order_status: OrderStatusFilter;
  /** Empty for all types. */
  order_type: Numeric;
  exclude_voided_by_splitormerge: Numeric;
  /** A table's id or a room's number. */
  roomtableinfo?: string;
  /** Hotel stays, joined by ",". */
  roomlinkmasterunkid?: string;
  sort_key?: string;
  sort_order?: 'asc' | 'desc';
  searchText?: string;
  /** The fields to search, joined by ",". */
  searchField?: string;
  /** All rows at once. */
  selectall?: boolean;
}

/** By status. The back office may count more than "running", "settled" and "voided". */
export type OrderCounts = Partial<Record<string, Numeric>>;
