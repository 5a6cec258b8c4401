import type { OrderStatusFilter } from '../../core/enumerations.ts';
import type { UserRights } from '../../core/user-rights.ts';
import type {
  OrderCounts,
  OrderListFilter,
  OrderListRow,
} from '../../services/order-list/order-list.types.ts';

export type OrderRights = ReturnType<UserRights['orderPrivilege']>;
type Hiding = Pick<OrderRights, 'canHideSettleOrder' | 'canHideVoideOrder'>;
export type Sort = Required<Pick<OrderListFilter, 'sort_key' | 'sort_order'>>;
export type AllowedActions = ReturnType<typeof allowedActions>;

export const FIRST_SORT: Sort = { sort_key: 'display_order_no', sort_order: 'desc' };

export const isVoided = ({ order_status }: OrderListRow): boolean =>
  ['voided', 'wastage', 'rejected'].includes(order_status);

/** Two terminals may make the same client key, and an order that only the device has lacks the other. */
export const keyOf = (row: OrderListRow): string => `${row.order_timestamp} ${row.foliounkid}`;

/** Lists say "-N/A-" for none. */
export const tableOf = ({ table_name }: OrderListRow): string => (table_name === '-N/A-' ? '' : table_name);

export function nextSort(sort: Partial<Sort>, sort_key: string): Sort {
  return { sort_key, sort_order: sort.sort_key === sort_key && sort.sort_order !== 'asc' ? 'asc' : 'desc' };
}

export function shownTabs({ canHideSettleOrder, canHideVoideOrder }: Hiding): OrderStatusFilter[] {
  const hidden = {
    '': canHideSettleOrder && canHideVoideOrder,
    running: false,
    settled: canHideSettleOrder,
    voided: canHideVoideOrder,
  };
  return (['', 'running', 'settled', 'voided'] as const).filter((status) => !hidden[status]);
}

export function isShown(row: OrderListRow, { canHideSettleOrder, canHideVoideOrder }: Hiding): boolean {
  return isVoided(row) ? !canHideVoideOrder : row.order_status !== 'settled' || !canHideSettleOrder;
}

/** "All" adds up whatever the back office has counted, but for what the user doesn't see. */
export function countOf(tab: OrderStatusFilter, counts: OrderCounts, hiding: Hiding): number {
  if (tab) return Number(counts[tab] ?? 0);
  const hidden = [hiding.canHideSettleOrder && 'settled', hiding.canHideVoideOrder && 'voided'];
  return Object.entries(counts).reduce(
    (sum, [status, count]) => sum + (hidden.includes(status) ? 0 : Number(count)),
    0,
  );
}

export function mayRecall({ due }: OrderListRow, rights: OrderRights): boolean {
  return Number(due) === 0 ? rights.canRecallCompleted : rights.canRecallRunning;
}

/** With nothing ticked most buttons are live, and ask for an order. */
export function allowedActions(ticked: OrderListRow[], tab: OrderStatusFilter, rights: OrderRights) {
  const first = ticked.at(0);
  const one = ticked.length === 1;
  const settledTab = tab === 'settled';
  const settled = first?.order_status === 'settled';
  return {
    canRecall: !first || (one && mayRecall(first, rights)),
    canSettle: rights.canSettleOrder && (!first || (!settledTab && !settled)),
    canPrint: !first || one,
    canReprintKOT: !first || (one && rights.canReprintKOT),
    canVoid: true,
    canSplit: !first || (one && !(settledTab && settled) && !first.morvel_ref_id && rights.canSplitOrder),
    canMerge: ticked.length > 1 && !settledTab && rights.canMergeOrder,
    canChangeOwner: !first || rights.canChangeOwner,
  };
}

/** "Dine In" gives the order type "DINEIN". */
export function bulkOrderOf(
  { foliounkid, order_timestamp, due, order_type }: OrderListRow,
  outletunkid: string,
) {
  const ordertype = order_type.trim().replace(' ', '').toUpperCase();
  return { foliounkid, guestunkid: order_timestamp, due, outletunkid, ordertype };
}
