import { sameId } from '../../core/records/values.ts';
import { searchable } from '../../core/search-text.ts';
import type { OrderListFilter, OrderListRow } from './order-list.types.ts';

type DeviceRow = OrderListRow & { outletunkid?: string; order_datetime: string };

const naturally = new Intl.Collator('en', { numeric: true }).compare;

/** The field that a column shows. */
export function fieldOf(row: OrderListRow, id: string): string {
  return String((row as unknown as Partial<Record<string, string | number | null>>)[id] ?? '');
}

/** Does on the device what the back office does with a filter, but for the paging. */
export function rowsOfDevice<Row extends DeviceRow>(
  rows: Row[],
  filter: OrderListFilter,
  userId: string | null,
): Row[] {
  const { roomtableinfo: place, sort_key, order_status, order_type } = filter;
  const stays = filter.roomlinkmasterunkid?.split(',');
  const search = searchable(filter.searchText);
  const searched = ['display_order_no', 'total', ...(filter.searchField?.split(',') ?? [])];
  const kept = rows.filter(
    (row) =>
      // After a login at another outlet the device still holds the orders of the last.
      (!row.outletunkid || sameId(row.outletunkid, filter.outletunkid)) &&
      row.order_datetime.slice(0, 10) === filter.date &&
      (!order_status || row.order_status === order_status) &&
      (!order_type || sameId(row.order_type_code, order_type)) &&
      (!place || sameId(row.tableunkid, place) || sameId(row.room_no, place)) &&
      (!stays || stays.includes(String(row.linkmasterunkid))) &&
      (!filter.current_user_list_only || sameId(row.userunkid, userId)) &&
      (!search || searched.some((id) => searchable(fieldOf(row, id)).includes(search))),
  );
  if (!sort_key) return kept;
  const direction = filter.sort_order === 'asc' ? 1 : -1;
  return kept.sort((a, b) => direction * naturally(fieldOf(a, sort_key), fieldOf(b, sort_key)));
}
