/*
 * Keeps floors and waiters. Tables are stored inside their floor's `tablelist`, so `findTable`
 * looks them up in a map by id that is derived from `floors`.
 */
import type { Floor, FloorTable, Waiter } from '../../src/core/records/master-data.ts';
import { derived, table } from '../core/store.ts';

export const floors = table<Floor & { outletunkid: string }, 'floorunkid'>('floor', 'floorunkid', [
  'outletunkid',
]);
export const waiters = table<Waiter, 'waiterunkid'>('waiter', 'waiterunkid');

const tablesById = derived(
  [floors],
  () => new Map(floors.all().flatMap((floor) => floor.tablelist.map((seat) => [seat.tableunkid, seat]))),
);

export function findTable(id: string | null | undefined): Readonly<FloorTable> | undefined {
  return tablesById().get(id ?? '');
}
