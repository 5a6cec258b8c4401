import type { Standing } from '../../services/inventory/engine/late-papers.ts';
import { clashesOf, nextSteps, type Count } from './physical-stock.rules.ts';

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

const countOf = (quantity: number, { line = '', processed = '', on = '' }) =>
  ({
    voucher_detail: { modified_datetime: processed, processing_date: on },
    item_detail: [{ itemmasterunkid: '7', bookstock: 21, quantity, tran_datetime: line }],
  }) as unknown as Count;

const full = (time: string) => time && `2030-01-${time}`;
const clock = { now: new Date('2030-01-03T00:20:00'), workingDay: '2030-01-02' };
const isNamed = (other: Count, { item_detail: [line] }: Count, all: number) =>
  clashesOf({ line, all, until: {} } as Standing, [other], clock).length > 0;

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
])('before a count is processed: %s', (_, line, processed, on, stock, expected) => {
  const other = countOf(-15, { processed: full(processed), on: full(on) });
  const named = [-15, 0].map((found) => isNamed(other, countOf(found, { line: full(line) }), stock));
  expect(named).toEqual([expected, expected]);
});

it.each([
  ['later', '02 12:00:00', '02 14:00:00', '02', true],
  ['earlier', '02 12:00:00', '02 09:00:00', '02', false],
  ['perhaps after midnight', '02 23:50:00', '02 00:10:00', '03', true],
  ['nobody knows when', '', '', '02', true],
])('another count found the books right, and was written %s', (_, own, others, on, expected) => {
  const other = countOf(0, { line: full(others), processed: full('02 23:55:00'), on: full(on) });
  expect(isNamed(other, countOf(-15, { line: full(own) }), 21)).toBe(expected);
});
