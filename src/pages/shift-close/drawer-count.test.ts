/*
 * Checks the drawer's arithmetic on plain objects, with no component around it. Each test starts
 * from a fresh two-currency drawer that should hold 520 in the base currency, since 120 at rate 1
 * and 5 at rate 80 make 120 + 400. The cases cover typed amounts, changed rates, and notes that
 * are counted, applied and emptied again.
 */
import { expect, test } from 'vitest';
import type { Currency } from '../../core/records/master-data.ts';
import { DrawerCount, NoteCount } from './drawer-count.ts';

const notes = (tenIsActive = true) =>
  JSON.stringify([
    { Note: '50', isActive: true },
    { Note: '10', isActive: tenIsActive },
  ]);

// The second currency has risen since its row was made, and the first isn't known at all.
const MASTER = { 2: { exchangerate1: 1, exchangerate2: 90 } as Currency };

function drawer(denominations = notes()): DrawerCount {
  const shiftdata = [
    {
      currencyunkid: '1',
      sign: '$',
      exchangerate1: 1,
      exchangerate2: 1,
      exp_closing_bal: 120,
      denominations,
    },
    { currencyunkid: '2', sign: 'K', exchangerate1: 1, exchangerate2: 80, exp_closing_bal: 5 },
  ];
  return new DrawerCount({ shiftdata, expectedamt: '520', shiftunkid: '7' }, 2, MASTER);
}

// In the first case 4 of the second currency is 320 in the totals, at the row's rate of 80, but
// 360 in its own row, at the master's 90. So 100 + 320 is 420, and 100 is missing. A typed 0 is
// sent as an amount, while an empty field or a lone point is sent empty and leaves the whole
// expected amount as variance.
test.each([
  [['100', '4'], ['20.00', '1.00'], ['100.0000', '360.0000'], ['100.0000', '4.0000'], 420, 100],
  [['0', ''], ['120.00', '5.00'], ['0.0000', undefined], ['0.0000', ''], 0, 520],
  [['.', '6.5'], ['120.00', '-1.50'], [undefined, '585.0000'], ['', '6.5000'], 520, 0],
])('a count of %j', (typed, variances, inBase, sent, actualBaseAmount, varianceBaseAmount) => {
  const count = drawer();
  count.rows.forEach((row, at) => count.enter(row, typed[at]));
  const { closingData, ...totals } = count.request('2026-01-02 03:04:05');
  expect(closingData.map(({ variance }) => variance)).toEqual(variances);
  expect(closingData.map(({ baseamount }) => baseamount)).toEqual(inBase);
  expect(closingData.map(({ currencyamount }) => currencyamount)).toEqual(sent);
  expect(totals).toMatchObject({ expectedBaseAmount: 520, actualBaseAmount, varianceBaseAmount });
});

test('a right drawer is right in all, also when a rate has changed since its money was taken', () => {
  const count = drawer();
  // The rates become 1.05 and 84, so the rows now expect 126 + 420 = 546, while expectedamt stays
  // at 520.
  const shiftdata = count.rows.map((row) => ({ ...row, exchangerate2: Number(row.exchangerate2) * 1.05 }));
  const later = new DrawerCount({ shiftdata, expectedamt: '520', shiftunkid: '7' }, 2);
  expect(later.varianceBaseAmount).toBe(546);
  for (const row of later.rows) later.enter(row, row.exp_closing_bal);
  expect([later.actualBaseAmount, later.varianceBaseAmount]).toEqual([546, 0]);
});

function countNotes(count: DrawerCount, ...quantities: string[]): NoteCount {
  const counter = new NoteCount(count.rows[0]);
  counter.entries.forEach((entry, at) => counter.enter(entry, quantities[at]));
  return counter;
}

test('notes count only once they are saved, and are there again afterwards', () => {
  const count = drawer();
  const counter = countNotes(count, '2', '3');
  expect(count.rows[0]).toMatchObject({ readonly: false, denominations: notes() });
  count.apply(counter);
  // 2 × 50 + 3 × 10 is 130, which is 10 more than the 120 expected.
  expect(count.rows[0]).toMatchObject({ readonly: true, currencyamount: 130, variance: '-10.00' });
  expect(new NoteCount(count.rows[0]).entries.map(({ Total }) => Total)).toEqual([100, 30]);
  expect(new NoteCount(count.rows[1]).entries).toEqual([]);
});

test.each([true, false])('emptied quantities free the field if all notes are active: %s', (active) => {
  const count = drawer(notes(active));
  count.apply(countNotes(count, '2', '3'));
  // Both entries are worth 0. The lock from the first count is carried over by the row, and a
  // total of 0 lifts it only if no note is inactive.
  count.apply(countNotes(count, '', '.'));
  expect(count.rows[0]).toMatchObject({ readonly: !active, currencyamount: 0 });
});
