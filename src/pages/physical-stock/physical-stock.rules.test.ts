import type { StockLevel } from '../../services/inventory/engine/records.ts';
import { countedTwice, nextSteps, type Count } from './physical-stock.rules.ts';

it.each([
  ['CREATED', true, '222 223', 'APPROVED REJECTED'],
  ['APPROVED', true, '222 223', 'REJECTED PROCESSED'],
  ['REJECTED', true, '222 223', 'APPROVED'],
  ['PROCESSED', true, '222 223', ''],
  ['CREATED', true, '223', ''],
  ['APPROVED', true, '222', 'REJECTED'],
  ['CREATED', false, '222 223', 'PROCESSED'],
  ['APPROVED', false, '222 223', ''],
])('a count that is %s, approval %s, rights %s, may become: %s', (status, needsApproval, rights, steps) => {
  expect(nextSteps(status, needsApproval, (right) => rights.includes(right)).join(' ')).toBe(steps);
});

const countOf = (voucher_no: string, bookstock: number, quantity: number, processedAt?: string) =>
  ({
    voucher_detail: { voucher_no, modified_datetime: processedAt && `2030-01-01 ${processedAt}` },
    item_detail: [
      {
        ...{ name: 'Butter', itemmasterunkid: '7', isvoid: 0, tran_datetime: '2030-01-01 12:00:00' },
        ...{ bookstock, quantity },
      },
    ],
  }) as unknown as Count;

it.each([
  ['another has booked since', 21, -15, '12:10:00', -6.875, 14.125, ['Butter (PS-1)']],
  ['another has booked, nobody knows when', 21, -15, undefined, -6.875, 14.125, ['Butter (PS-1)']],
  ['another had booked before', 14.125, -8.125, '12:10:00', -6.875, 14.125, []],
  ['another had booked before some was sold', 14.125, -8.125, '09:00:00', -6.875, 12, []],
  ['another has found as booked', 21, -15, '12:10:00', 0, 20, []],
  ['was found as booked itself', 21, 0, '12:10:00', -6.875, 14.125, []],
])('before a count is processed, names what %s', (_, book, found, at, other, stock_on_hand, names) => {
  const levels = [{ itemmasterunkid: 7, stock_on_hand }] as unknown as StockLevel[];
  expect(countedTwice(countOf('PS-2', book, found), [countOf('PS-1', 21, other, at)], levels)).toEqual(names);
});
