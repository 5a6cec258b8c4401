import { expect, it } from 'vitest';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { differsBeyondCounters, type FinishAction, logOffDelay, printPlan } from './saving.rules.ts';

const order = (lines: number, header: object = {}) =>
  ({ guestdata: { type: 2, ...header }, orderdata: Array<object>(lines).fill({}) }) as OrderRecord;

it.each<[string, OrderRecord, FinishAction, boolean, boolean, string | undefined]>([
  ['new lines', order(2), 'saveOrder', false, true, 'onSave'],
  ['new lines and a bill that was asked for', order(2), 'saveOrder', true, true, undefined],
  ['another guest only', order(1, { fname: 'Ada' }), 'saveOrder', false, false, undefined],
  ['a conversion to no charge', order(1, { type: 5 }), 'saveOrder', false, false, 'onSettle'],
  ['quick pay with new lines', order(2), 'quickPay', false, true, 'onSettle'],
  ['a settlement with print', order(1), 'settleOrderWithPrint', false, false, 'always'],
  ['a settlement without print', order(2), 'settleOrderWithNoPrint', false, true, undefined],
])('prints after %s', (_, saved, action, printed, tickets, bill) => {
  const plan = printPlan(saved, order(1), action, printed);
  expect([plan.tickets, plan.bill]).toEqual([tickets, bill]);
});

it('takes a print counter for no change', () => {
  expect(differsBeyondCounters(order(1, { receipt_print_counter: 1 }), order(1))).toBe(false);
  expect(differsBeyondCounters(order(1, { pax: 2 }), order(1))).toBe(true);
});

it.each([
  ['0', 1000],
  [500, 1500],
  ['3000', 2000],
  [undefined, 2000],
  ['', 2000],
  ['soon', 2000],
])('with the print delay %j, logs a single-mode user out after %i ms', (setting, delay) => {
  expect(logOffDelay(setting)).toBe(delay);
});
