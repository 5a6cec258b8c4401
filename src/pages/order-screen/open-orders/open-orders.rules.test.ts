import { describe, expect, it } from 'vitest';
import type { OrderHeader, OrderItemLine, OrderRecord } from '../../../order/engine/order-record.ts';
import { isOrder, type OrderMark } from '../../../order/engine/stored-ids.ts';
import { entryAfter, takeAddedLines } from './open-orders.rules.ts';
import { type OpenOrderState, type RunningRow, stripEntries } from './strip.rules.ts';

const row = (key: string, more: Partial<RunningRow> = {}): RunningRow => ({
  foliounkid: `f${key}`,
  order_timestamp: key,
  display_order_no: `No ${key}`,
  due: 5,
  order_status: 'running',
  ...more,
});

const open = (key: string, header: Partial<OrderHeader>, isCurrent = false): OpenOrderState => ({
  header: { guestunkid: key, display_order_no: `Open ${key}`, isNewOrder: 0, ...header } as OrderHeader,
  due: 0,
  isDirty: true,
  isCurrent,
});

it.each([
  ['abc', 'c', 'b'],
  ['abc', 'a', 'c'],
  ['ab', 'x', 'b'],
  ['a', 'a', undefined],
])('of the open orders %s, leaving %s turns to %s', (entries, left, next) => {
  expect(entryAfter([...entries], left)).toBe(next);
});

const UNSENT: Partial<OrderHeader> = { guestunkid: '7', isNewOrder: 1 };
const SENT: Partial<OrderHeader> = { ...UNSENT, sendForSync: true };
const SAVED: Partial<OrderHeader> = { guestunkid: '7', isNewOrder: 0, foliounkid: 'a' };
it.each<[string, Partial<OrderHeader>, OrderMark, boolean]>([
  ['an unsent order', UNSENT, { guestunkid: '7', isNew: true }, true],
  ["another one that has the unsent one's key", UNSENT, { guestunkid: 7, foliounkid: 'b' }, false],
  ['what came of a save without an answer', SENT, { guestunkid: '7', foliounkid: 'a' }, true],
  ['a saved order under a new key', SAVED, { guestunkid: '8', foliounkid: 'a' }, true],
  ['another one with its key', SAVED, { guestunkid: '7', foliounkid: 'b' }, false],
  ['an unsent one with its key', SAVED, { guestunkid: '7', isNew: true }, false],
  ['its copy from before it had an id', SAVED, { guestunkid: '7' }, true],
])('%s: %j is %j: %s', (_, header, mark, expected) => {
  expect(isOrder(header as OrderHeader, mark)).toBe(expected);
});

it("takes a guest's dish over beside the waiter's own, but not over a change that both have made", () => {
  const line = (id: string, quantity = 1) =>
    ({ foliodetailunkid: id, hash_code: Number(id), quantity }) as Partial<OrderItemLine> as OrderItemLine;
  const orderOf = (hash_code: number, ...orderdata: OrderItemLine[]) =>
    structuredClone({
      guestdata: { hash_code } as OrderHeader,
      orderdata,
    }) as Partial<OrderRecord> as OrderRecord;
  const entry = { original: orderOf(1, line('1')), modified: orderOf(1, line('1', 2), line('')) };

  expect(takeAddedLines(entry, orderOf(2, line('1', 3), line('2')))).toBe(false);
  expect(entry.modified.guestdata.hash_code).toBe(1);
  expect(takeAddedLines(entry, orderOf(3, line('1'), line('2')))).toBe(true);
  const shown = ({ guestdata, orderdata }: OrderRecord) => [
    guestdata.hash_code,
    ...orderdata.map(({ foliodetailunkid, quantity }) => `${quantity} of ${foliodetailunkid}`),
  ];
  expect(shown(entry.modified)).toEqual([3, '2 of 1', '1 of ', '1 of 2']);
  expect(shown(entry.original)).toEqual([3, '1 of 1', '1 of 2']);
});

describe('the strip', () => {
  it("tells an unsaved order from a colleague's that has the same key", () => {
    const entries = stripEntries(2, [row('3')], [open('3', { isNewOrder: 1 }, true)]);
    expect(entries.map(({ label, isNew, isactive }) => [label, isNew, isactive])).toEqual([
      ['No 3', false, false],
      ['Open 3', true, true],
    ]);
  });

  it('lists running orders once, then the open ones that the list lacks', () => {
    const running = [row('1'), row('2', { order_status: 'settled' }), row('3', { order_timestamp: 3 })];
    const entries = stripEntries(2, running, [open('9', { isNewOrder: 1 }, true), open('3', {})]);
    expect(entries.map(({ label, isDirty, isNew, isactive }) => [label, isDirty, isNew, isactive])).toEqual([
      ['No 1', false, false, false],
      ['No 3', true, false, false],
      ['Open 9', true, true, true],
    ]);
  });

  it('leaves the deliveries of the online hub out', () => {
    expect(stripEntries(4, [row('1', { morvel_ref_id: 'x' }), row('2')], [])).toMatchObject([
      { label: 'No 2' },
    ]);
  });

  it.each([
    [1, { tableunkid: '7 ', table_name: 'T7' }, { tableunkid: '7', table_name: 'T7' }],
    [3, { table_name: '204' }, { room_no: '204' }],
  ])('groups orders of type %i by their place, and only the new one is new', (type, place, header) => {
    const running = [row('1', place), row('2', { tableunkid: '8', table_name: 'other' })];
    expect(stripEntries(type, running, [open('9', { ...header, isNewOrder: 1 }, true)])).toMatchObject([
      { label: place.table_name, isactive: true, isDirty: true, orders: [{ isNew: false }, { isNew: true }] },
      { label: 'other', isactive: false, isDirty: false },
    ]);
  });
});
