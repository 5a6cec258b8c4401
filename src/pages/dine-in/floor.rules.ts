import type { Floor, FloorTable, Waiter } from '../../core/records/master-data.ts';
import { type Id, type Numeric, sameId } from '../../core/records/values.ts';
import type { TableOrderCard, TableOrders } from '../../services/dine-in/table-orders.ts';

/** A table as the floor shows it. Guests, time and pictogram are those of its first order. */
export interface TableTile extends FloorTable {
  runningOrdersCount: number;
  /** Orders from guests' phones that wait for an answer. */
  pendingCount?: number;
  pax: number;
  /** The time of creation, in seconds. */
  since: number;
  notification_icon?: string | null;
  /** Who serves the first order; without one, whose table it is. */
  waiterName: string;
  assignedName: string;
  holdTable: boolean;
  print: boolean;
  /** This user has left changes for it on the order screen. */
  unsaved: boolean;
}

const counts = (value: Numeric | undefined) => Number(value) > 0;

export const cardsOf = (orders: TableOrders, tableunkid: Id): TableOrderCard[] =>
  orders[tableunkid]?.guestdata ?? [];

export function tilesOf(
  tables: readonly FloorTable[],
  waiters: readonly Waiter[],
  orders: TableOrders = {},
  unsavedTables: readonly (Id | null)[] = [],
): TableTile[] {
  const names = new Map(waiters.map((waiter) => [String(waiter.waiterunkid), waiter.waiter_name]));
  return tables.map((table) => {
    const cards = cardsOf(orders, table.tableunkid);
    const first = cards.at(0);
    const known = orders[table.tableunkid]?.waiterunkid;
    const waiterunkid = (known === undefined ? table.waiterunkid : known) ?? '';
    return {
      ...table,
      waiterunkid,
      runningOrdersCount: cards.length,
      pax: Number(first?.pax) || 0,
      since: Number(first?.guestunkid) || 0,
      notification_icon: first?.notification_icon,
      waiterName: names.get(String(first?.waiterunkid || waiterunkid)) ?? '',
      assignedName: names.get(String(waiterunkid)) ?? '',
      holdTable: cards.some((card) => counts(card.hold) || counts(card.holdcourse)),
      print: cards.some((card) => counts(card.guestprintcount) || counts(card.recprintcount)),
      unsaved: unsavedTables.some((id) => sameId(id, table.tableunkid)),
    };
  });
}

/** Over all floors. */
export function occupancy(floors: readonly Floor[], orders: TableOrders) {
  const tables = floors.flatMap((floor) => floor.tablelist);
  const totalOccupied = tables.filter(({ tableunkid }) => cardsOf(orders, tableunkid).length).length;
  return { totalOccupied, totalVacant: tables.length - totalOccupied };
}
