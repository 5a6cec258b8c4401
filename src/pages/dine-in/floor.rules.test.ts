/*
 * Pins how cards become table tiles and how floors are counted, with small made-up tables, cards
 * and waiters. The first test feeds one order entry at a time through tilesOf. The second first
 * merges the device's own cards into a listing with withOwnCards, then gives the result to both
 * tilesOf and occupancy, so the tile counts and the totals are checked against the same orders.
 */
import { expect, test } from 'vitest';
import { withOwnCards } from '../../services/dine-in/table-orders.ts';
import { occupancy, tilesOf } from './floor.rules.ts';

const table = (tableunkid: string) => ({
  tableunkid,
  table_name: tableunkid,
  floorunkid: 'f',
  waiterunkid: 'a',
});
/**
 * The guest key is "10" plus the key, so card('1') carries 101, the number expected as since.
 */
const card = (key: string, more = {}) => ({ foliounkid: key, guestunkid: `10${key}`, due: '5.00', ...more });
const waiters = ['a', 'b'].map((waiterunkid) => ({ waiterunkid, waiter_name: waiterunkid.toUpperCase() }));

test.each([
  [undefined, { runningOrdersCount: 0, waiterName: 'A' }],
  [{ waiterunkid: 'b' }, { runningOrdersCount: 0, waiterName: 'B', waiterunkid: 'b' }],
  [{ waiterunkid: null }, { waiterName: '', waiterunkid: '' }],
  [
    {
      guestdata: [
        card('1', { pax: '3', waiterunkid: 'b', hold: '0' }),
        card('2', { pax: 9, recprintcount: '1' }),
      ],
    },
    {
      runningOrdersCount: 2,
      pax: 3,
      since: 101,
      waiterName: 'B',
      assignedName: 'A',
      holdTable: false,
      print: true,
    },
  ],
  [
    { guestdata: [card('1'), card('2', { holdcourse: '2' })] },
    { holdTable: true, print: false, waiterName: 'A' },
  ],
])('the entry %j gives the tile %j', (entry, tile) => {
  // toMatchObject compares just the fields a case names; the other fields of the tile may hold
  // anything.
  expect(tilesOf([table('t')], waiters, { t: entry })[0]).toMatchObject(tile);
});

test("orders changed offline count as the device has them, on all floors and only on the outlet's tables", () => {
  const listed = {
    t1: { guestdata: [card('1')] },
    t2: { guestdata: [card('2')] },
    t3: { guestdata: [card('3')] },
  };
  // Card 1 is paid off and leaves t1, card 2 moves from t2 to t4, card 3 has no folio key but the
  // guest key 103 of the listed one, so t3 still counts one order and not two.
  const orders = withOwnCards(listed, [
    card('1', { tableunkid: 't1', due: undefined, balancedue: 0 }),
    card('2', { tableunkid: 't4' }),
    card('3', { tableunkid: 't3', foliounkid: '' }),
    card('9', { tableunkid: 'elsewhere' }),
  ]);
  const tablelist = ['t1', 't2', 't3', 't4', 't5'].map(table);
  expect(tilesOf(tablelist, [], orders).map((tile) => tile.runningOrdersCount)).toEqual([0, 0, 1, 1, 0]);
  // The occupied tables t3 and t4 fall on different floors, so 2 occupied and 3 vacant come out
  // only when both floors are added up.
  const floors = [tablelist.slice(0, 3), tablelist.slice(3)].map((tables) => ({
    floorunkid: '',
    floor_name: '',
    tablelist: tables,
  }));
  expect(occupancy(floors, orders)).toEqual({ totalOccupied: 2, totalVacant: 3 });
});
