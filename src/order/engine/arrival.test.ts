import { describe, expect, it } from 'vitest';
import { quantitiesOf } from '../../core/sync/push-notes.ts';
import { arrivalOf, linesHeldBy, linesPerhapsHeldBy } from './arrival.ts';
import type { OrderHeader, OrderItemLine, OrderRecord, PaymentLine } from './order-record.ts';
import { orderOf } from './testing/master.fixture.ts';

const line = (quantity: number, more: Partial<OrderItemLine> = {}) =>
  ({
    hash_code: 7,
    productunkid: '1',
    addFlag: 0,
    quantity,
    modifier: [],
    discount: [],
    ...more,
  }) as OrderItemLine;
/** A line that the order had before. */
const old = (quantity: number, more: Partial<OrderItemLine> = {}) =>
  line(quantity, { hash_code: 5, foliodetailunkid: '5', addFlag: 1, ...more });
const raised = (quantity: number) => old(quantity, { updated: 1 });
const soup = line(1, { hash_code: 9 });
const cash = { hash_code: 8, amount: 5 } as PaymentLine;

const NOON = '2026-01-01 12:00:00';
const order = (
  orderdata: OrderItemLine[],
  guestdata: Partial<OrderHeader> = {},
  more: Partial<OrderRecord> = {},
) =>
  orderOf({
    orderdata,
    guestdata: { foliounkid: '1', modified_datetime: NOON, ...guestdata } as OrderHeader,
    ...more,
  });
/** As it is after somebody else's save. */
const later = { modified_datetime: '2026-01-01 12:00:05' };

describe('a save has arrived', () => {
  it.each<[string, OrderRecord, OrderRecord | undefined, string]>([
    ['there is no such order', order([line(1)]), undefined, 'no'],
    ['a new dish is there', order([old(1), line(2)]), order([old(1), line(2)]), 'yes'],
    ['beside what others have added', order([old(1), line(2)]), order([old(1), line(2), soup], later), 'yes'],
    ['a new dish is not there', order([old(1), line(2)]), order([old(1), soup]), 'no'],
    ['one of two is there, from an earlier save', order([line(2), soup]), order([line(2)]), 'no'],
    ['a colleague has ordered more of it', order([line(2)]), order([line(3)], later), 'yes'],
    ['he has taken it off again', order([line(2)]), order([line(2, { void: 1 })], later), 'no'],
    [
      'a payment is there',
      order([old(1)], {}, { paymentdata: [cash] }),
      order([old(1)], {}, { paymentdata: [cash] }),
      'yes',
    ],
    ['a payment is not there', order([old(1)], {}, { paymentdata: [cash] }), order([old(1)]), 'no'],
    ['one more of an old dish is there', order([raised(2)]), order([old(2)]), 'yes'],
    [
      'but perhaps from a colleague, whom the guest has asked, too',
      order([raised(2)]),
      order([old(2)], later),
      'perhaps',
    ],
    ['more than one more is there', order([raised(2)]), order([old(3)], later), 'no'],
    ['an old dish is off', order([old(1, { void: 1, updated: -1 })]), order([old(1, { void: 1 })]), 'yes'],
    ['a held dish is fired', order([old(1, { updated: 1 })]), order([old(1, { hold: 1 })]), 'no'],
    [
      'a remark was added after it had arrived',
      order([line(1, { remark: 'No nuts' })]),
      order([line(1)]),
      'no',
    ],
    [
      'a payment was taken back after it had arrived',
      order([line(1)]),
      order([line(1)], {}, { paymentdata: [cash] }),
      'no',
    ],
    [
      'a dish was taken off after it had arrived',
      order([line(2)], {}, { pushed: { updated_at: '', quantities: quantitiesOf([line(2), soup]) } }),
      order([line(2), soup]),
      'no',
    ],
    ['it has moved, too', order([line(1)], { updated: 1, tableunkid: '4' }), order([line(1)]), 'no'],
  ])('%s: %#', (_, sent, copy, arrival) => {
    expect(arrivalOf(sent, copy)).toBe(arrival);
  });

  it('not when the quantity may come from an earlier attempt', () => {
    const pushed = { updated_at: '', quantities: quantitiesOf([line(2)]) };
    expect(arrivalOf(order([line(2)], {}, { pushed }), order([line(3)]))).toBe('yes');
    expect(arrivalOf(order([line(4)], {}, { pushed }), order([line(3)]))).toBe('no');
  });
});

it.each<[string, OrderItemLine[], OrderItemLine[], (number | string)[]]>([
  ['as they were sent', [line(2), soup], [line(2)], [2]],
  ['with more ordered by a colleague since', [line(2)], [line(3)], [2]],
  ['with fewer', [line(2)], [line(1)], [2]],
  ['which he has taken off, and the kitchen never heard of', [line(2)], [line(2, { void: 1 })], []],
  ['from the last of two attempts', [line(4), line(2)], [line(4)], [4]],
  ['from the first', [line(4), line(2)], [line(2)], [2]],
  ['from the first, with one more from a colleague', [line(4), line(2)], [line(3)], [2]],
  ['of an old dish, if nobody else has changed it', [raised(2)], [old(2)], [2]],
  ['of an old dish, with more ordered by a colleague: perhaps all of them', [raised(2)], [old(3)], ['2?']],
  ['of an old dish, but there are no more than before', [raised(2)], [old(1)], []],
])('the kitchen hears of dishes that have arrived %s', (_, sent, stored, quantities) => {
  const perhaps = linesPerhapsHeldBy(order(stored), sent).map(({ quantity }) => `${quantity}?`);
  const sure = linesHeldBy(order(stored), sent).map(({ quantity }) => quantity);
  expect([...sure, ...perhaps]).toEqual(quantities);
});
