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

const countOf = (voucher_no: string, quantity: number, { line = '', processed = '', on = '' }) =>
  ({
    voucher_detail: { voucher_no, modified_datetime: processed, processing_date: on },
    item_detail: [{ name: 'Butter', itemmasterunkid: '7', bookstock: 21, quantity, tran_datetime: line }],
  }) as unknown as Count;

// The 2nd is a Wednesday. Both have found 15 missing from 21; the line's time and that of the other bear the working date.
it.each([
  ['another has booked since', '02 12:00:00', '02 12:10:00', '02', 6, true],
  ['... and as much has come since', '02 12:00:00', '02 12:10:00', '02', 21, true],
  ['another had booked before some was sold', '02 12:00:00', '02 09:00:00', '02', 4, false],
  ['the next morning, one of that morning has booked', '01 23:00:00', '02 09:00:00', '02', 21, true],
  ['one of the day before had been booked in the night', '02 09:00:00', '01 23:59:00', '01', 4, false],
  ['another has booked after midnight', '01 23:50:00', '01 00:10:00', '02', 6, true],
  ['... and after an early close', '03 00:00:00', '03 00:10:00', '03', 6, true],
  ['both the evening before, after an early close', '03 00:00:00', '03 23:10:00', '02', 21, false],
  ['another had booked after midnight, too', '02 00:15:00', '02 00:10:00', '03', 21, false],
  ['it was the stock of that morning', '02 00:00:00', '02 09:00:00', '02', 21, true],
  ['it was the stock of that evening', '01 23:59:59', '01 00:10:00', '02', 4, false],
  ['nobody knows when, and the books have changed', '', '02 12:10:00', '02', 6, true],
  ['nobody knows when, and the books have not', '', '02 12:10:00', '02', 21, false],
])('before a count is processed: %s', (_, line, processed, on, stock_on_hand, isNamed) => {
  const full = (time: string) => time && `2030-01-${time}`;
  const levels = [{ itemmasterunkid: 7, stock_on_hand }] as unknown as StockLevel[];
  const clock = { now: new Date('2030-01-03T00:20:00'), workingDay: '2030-01-02' };
  const named = (found: number, others: number) => {
    const other = countOf('PS-1', others, { processed: full(processed), on: full(on) });
    return countedTwice(countOf('PS-2', found, { line: full(line) }), [other], levels, clock);
  };
  expect([named(-15, -15), named(0, -15), named(-15, 0)]).toEqual([isNamed ? ['Butter (PS-1)'] : [], [], []]);
});
