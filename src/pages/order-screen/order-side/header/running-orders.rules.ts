import type { Numeric } from '../../../../core/records/values.ts';
import type { OrderHeader } from '../../../../order/engine/order-record.ts';
import { isRowOf, UNNUMBERED } from '../../open-orders/open-orders.rules.ts';

/** What the list needs of a running order. */
export interface ListedOrder {
  foliounkid?: string;
  /** The order's `guestunkid`. */
  order_timestamp: string;
  display_order_no: string;
  guest_name?: string | null;
  pax?: Numeric | null;
  due?: Numeric;
  /** Never saved. */
  isNew?: boolean;
}

export interface RunningOrderEntry extends ListedOrder {
  type: number;
  isNew: boolean;
  isDirty: boolean;
  /** It is the order on the card. */
  isSelected: boolean;
}

/** The table or the room whose orders belong together; empty for the other order types. */
export function placeOf({ ordertype, tableunkid, room_no }: OrderHeader): string {
  if (ordertype === 'DINEIN') return String(tableunkid ?? '');
  return ordertype === 'ROOMSERVICE' ? String(room_no) : '';
}

/** The saved orders, then the shown one, then the unsaved ones of the same place; each order once. */
export function runningOrderEntries(
  saved: readonly ListedOrder[],
  shown: OrderHeader,
  unsaved: readonly OrderHeader[],
): RunningOrderEntry[] {
  const place = placeOf(shown);
  const open = [shown, ...unsaved.filter((header) => !place || placeOf(header) === place)];
  const rows = [...saved];
  for (const header of open) if (!rows.some((row) => isRowOf(row, header))) rows.push(rowOf(header));
  return rows.map((row) => {
    const isNew = open.some((header) => isRowOf(row, header) && header.isNewOrder === 1);
    const isDirty = isNew || unsaved.some((header) => isRowOf(row, header));
    return { ...row, type: shown.type, isNew, isDirty, isSelected: isRowOf(row, shown) };
  });
}

function rowOf({
  fname,
  pax,
  foliounkid = '',
  display_order_no,
  guestunkid,
  isNewOrder,
}: OrderHeader): ListedOrder {
  const number = display_order_no || UNNUMBERED;
  return {
    guest_name: fname,
    pax,
    foliounkid,
    display_order_no: number,
    order_timestamp: guestunkid,
    isNew: isNewOrder === 1,
  };
}
