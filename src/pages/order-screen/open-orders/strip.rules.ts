/*
 * Turns the running orders and those open on this terminal into the entries of the header strip.
 * Rows of the list are filtered first, then open orders without a listed row are brought into the
 * same row shape, so one loop handles both. That loop looks up the open state of each row and
 * either adds a single entry or collects orders in a group. Nothing is kept between calls.
 */
import { OrderTypeCode } from '../../../core/enumerations.ts';
import type { Numeric } from '../../../core/records/values.ts';
import type { OrderHeader } from '../../../order/engine/order-record.ts';
import type { RunningOrderStripEntry } from '../../../shell/header/running-order-strip.ts';
import { isRowOf, UNNUMBERED } from './open-orders.rules.ts';

/** What the strip needs of a row of the order list. */
export interface RunningRow {
  foliounkid?: string;
  order_timestamp: Numeric;
  display_order_no: string;
  due: Numeric;
  order_status: string;
  tableunkid?: string | null;
  table_name?: string | null;
  morvel_ref_id?: string | null;
  /** Never saved. */
  isNew?: boolean;
}

/**
 * Comes from the open order itself, so it can be newer than the row of the list.
 */
export interface OpenOrderState {
  header: OrderHeader;
  due: number;
  isDirty: boolean;
  isCurrent: boolean;
}

const isGrouped = (orderType: number): boolean =>
  orderType === OrderTypeCode.DineIn || orderType === OrderTypeCode.RoomService;

/** The running orders, then the open ones that aren't among them: by table, by room, or one by one. */
export function stripEntries(
  order_type: number,
  running: readonly RunningRow[],
  open: readonly OpenOrderState[],
): RunningOrderStripEntry[] {
  const listed = running.filter(
    (row) => row.order_status === 'running' && !(order_type === OrderTypeCode.Delivery && row.morvel_ref_id),
  );
  // Compared with the filtered rows, not with all running ones: an open order whose row was
  // dropped above still gets an entry, built from its header.
  const unlisted = open.filter(({ header }) => !listed.some((row) => isRowOf(row, header)));

  const entries: RunningOrderStripEntry[] = [];
  const groups = new Map<string, RunningOrderStripEntry>();
  for (const row of [...listed, ...unlisted.map((state) => rowOf(order_type, state))]) {
    const guestunkid = String(row.order_timestamp);
    // Undefined for an order that runs but isn't open here; it then counts as neither active, new
    // nor dirty.
    const state = open.find(({ header }) => isRowOf(row, header));
    const isactive = !!state?.isCurrent;
    const order = {
      foliounkid: row.foliounkid ?? '',
      guestunkid,
      display_order_no: row.display_order_no || UNNUMBERED,
      due: row.due,
      isNew: state?.header.isNewOrder === 1,
      isDirty: !!state?.isDirty,
    };
    if (!isGrouped(order_type)) {
      entries.push({ ...order, label: order.display_order_no, order_type, orders: [], isactive });
      continue;
    }
    // Tables go by id, rooms by name. Dine-in rows with tableunkid 5, 7 and 5 give two groups, the
    // first with two orders. Rows without a value share the group ''.
    const groupedby = String(
      (order_type === OrderTypeCode.DineIn ? row.tableunkid : row.table_name) ?? '',
    ).trim();
    // The first row of a group gives its label; later rows only add their order and flags.
    const group = groups.get(groupedby) ?? {
      label: row.table_name ?? '',
      groupedby,
      order_type,
      orders: [],
      isactive: false,
      isDirty: false,
    };
    groups.set(groupedby, group);
    group.orders.push(order);
    group.isactive ||= isactive;
    group.isDirty ||= order.isDirty;
  }
  // One of the two is empty, since grouping depends on the order type alone. Groups keep the order
  // in which their first rows came.
  return [...entries, ...groups.values()];
}

export function rowOf(
  orderType: number,
  { header, due }: Pick<OpenOrderState, 'header' | 'due'>,
): RunningRow {
  return {
    foliounkid: header.foliounkid,
    order_timestamp: header.guestunkid,
    display_order_no: header.display_order_no,
    due,
    order_status: 'running',
    tableunkid: header.tableunkid,
    table_name: orderType === OrderTypeCode.RoomService ? header.room_no : header.table_name,
    isNew: header.isNewOrder === 1,
  };
}
