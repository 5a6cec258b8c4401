import { sameId } from '../../core/records/values.ts';
import type {
  NewStripOrder,
  RunningOrderStripEntry,
  StripNotice,
  StripOrder,
} from './running-order-strip.ts';

type Strip = readonly RunningOrderStripEntry[];

const MAX_UNSAVED_ORDERS = 5;

/** The strip after a notice. A table or room has a dot while any of its orders has unsaved changes. */
export function applyNotice(strip: Strip, notice: StripNotice): Strip {
  switch (notice.action) {
    case 'list':
      return notice.data;
    case 'order-recall-success':
      return activate(strip, notice.data.guestunkid);
    case 'add-new-order':
      return add(strip, notice.data);
    case 'modify-dirty-state':
      return markDirty(strip, notice.data.guestunkid, notice.data.state);
    case 'remove-order':
      return remove(strip, notice.data.guestunkid);
  }
}

/** The orders behind a button; a tap opens the first. */
export function ordersOf(entry: RunningOrderStripEntry): StripOrder[] {
  return entry.orders.length ? entry.orders : [{ ...entry, guestunkid: entry.guestunkid ?? '' }];
}

export function hasRoomForNewOrder(strip: Strip): boolean {
  return strip.flatMap(ordersOf).filter((order) => order.isNew).length < MAX_UNSAVED_ORDERS;
}

function holds(entry: RunningOrderStripEntry, key: string): boolean {
  return ordersOf(entry).some((order) => sameId(order.guestunkid, key));
}

function withOrders(group: RunningOrderStripEntry, orders: StripOrder[]): RunningOrderStripEntry {
  return { ...group, orders, isDirty: orders.some((order) => order.isDirty) };
}

function activate(strip: Strip, key: string): Strip {
  return strip.map((entry) => ({ ...entry, isactive: holds(entry, key) }));
}

function add(strip: Strip, added: NewStripOrder): Strip {
  const { guestunkid, foliounkid = '', display_order_no = '', order_type, isNew, setDirty: isDirty } = added;
  if (strip.some((entry) => holds(entry, guestunkid))) return strip;
  const order = { guestunkid, foliounkid, display_order_no, due: 0, isNew, isDirty };
  if (!added.isChild) {
    return activate([...strip, { ...order, label: display_order_no, order_type, orders: [] }], guestunkid);
  }
  const groupedby = String(added.parentId ?? '');
  const entries = strip.some((entry) => sameId(entry.groupedby, groupedby))
    ? strip
    : [...strip, { label: added.parentName ?? '', groupedby, order_type, orders: [] }];
  return activate(
    entries.map((entry) =>
      sameId(entry.groupedby, groupedby) ? withOrders(entry, [...entry.orders, order]) : entry,
    ),
    guestunkid,
  );
}

function markDirty(strip: Strip, key: string, isDirty: boolean): Strip {
  const mark = (order: StripOrder) => (sameId(order.guestunkid, key) ? { ...order, isDirty } : order);
  return strip.map((entry) => {
    if (!holds(entry, key)) return entry;
    return entry.orders.length ? withOrders(entry, entry.orders.map(mark)) : { ...entry, isDirty };
  });
}

function remove(strip: Strip, key: string): Strip {
  return strip.flatMap((entry) => {
    if (!holds(entry, key)) return entry;
    const rest = entry.orders.filter((order) => !sameId(order.guestunkid, key));
    return rest.length ? withOrders(entry, rest) : [];
  });
}
