/*
 * Checks the register's list without a page: one set of four rows goes through the status filter,
 * then through ticks and a search on the same `list`. `fill` empties the ticks, so each test
 * starts from it.
 */
import { RegisterList, statusChoices } from './register-list.ts';

const [all, created, voided] = statusChoices({ CREATED: 'Created' });
/**
 * Salt is void though its status says CREATED, so it has to be missing under Created.
 */
const rows = ['Fish', 'Milk', 'Wine', 'Salt'].map((party, at) => ({
  id: party,
  number: `PO-${at}`,
  party,
  time: '08:00',
  status: party === 'Wine' ? 'APPROVED' : 'CREATED',
  isvoid: party === 'Salt' ? '1' : '0',
}));
const list = new RegisterList();
const shown = () => list.shown.map((row) => row.id).join(' ');

it.each([
  [created, 'Fish Milk'],
  [voided, 'Salt'],
])('keeps the rows of %j', (status, ids) => {
  list.fill(rows, status);
  expect(shown()).toBe(ids);
});

// L finds Milk and Salt, and Fish follows as ticked. Ticking all adds Milk but not the void Salt,
// and puts it before Fish, which stays current until it is unticked.
it('keeps ticked rows in sight under a search, and ticks only what is shown and live', () => {
  list.fill(rows, all);
  list.toggle(rows[0]);
  list.search('L');
  expect(shown()).toBe('Milk Salt Fish');
  list.tickAll(true);
  expect([list.ticked.length, list.currentId, list.allTicked]).toEqual([2, 'Fish', true]);
  list.toggle(rows[0]);
  expect(list.currentId).toBe('Milk');
});
