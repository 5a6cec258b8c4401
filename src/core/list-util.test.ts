/*
 * Pins down the sort directions, the identity check and the row filter of ListUtil, with seat
 * numbers held as strings.
 */
import { ListUtil } from './list-util.ts';

const util = new ListUtil();
const seats = () => [{ no: '1' }, { no: '10' }, { no: '2' }];
const order = (rows: { no: string }[]) => rows.map((row) => row.no).join();

describe('ListUtil', () => {
  it('sorts', async () => {
    expect(order(util.sortData(seats(), 'no'))).toBe('10,2,1');
    expect(order(util.sortData(seats(), 'no', 'desc'))).toBe('1,2,10');
    // Compared as text, "2" is greater than "10", and "10" is greater than "1".
    expect(order(await util.sortBy(seats(), 'no', 1))).toBe('2,10,1');
    expect(order(await util.sortBy(seats(), 'no', -1))).toBe('1,10,2');
    // "10" is not in the given order, so its index of -1 puts it first.
    expect(order(util.sortingByArray(seats(), ['2', '1'], 'no'))).toBe('10,2,1');
  });

  it.each([
    ['2', '*2,1,10'],
    [2, '1,10,2'],
    ['', '1,10,2'],
  ])('puts the entry identical to %o first', (checkedId, expected) => {
    // The number 2 is not identical to "2", so nothing is checked and the order stays.
    const entries = util.filterSelectableModal(seats(), 'no', 'no', checkedId);
    expect(entries.map((entry) => (entry.checked ? '*' : '') + entry.id).join()).toBe(expected);
  });

  it('leads with "Select" on request', () => {
    expect(util.filterComboWithSelect(seats(), 'no', 'no', true)[0]).toEqual({ id: '-1', value: 'Select' });
  });

  it('sums only the rows that are known to be live', () => {
    // Only 0 and "0" count: 2 × 2.5 = 5, against 6 × 2.5 = 15 without the filter.
    const rows = [0, '0', 1, '1', '', undefined].map((state) => ({ amount: '2.5', state }));
    expect([util.getSumOf(rows, 'amount', 'state'), util.getSumOf(rows, 'amount')]).toEqual([5, 15]);
  });
});
