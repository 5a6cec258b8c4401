/*
 * Checks how many of the units noted as heard the kitchen still makes once the lines have changed.
 */
import { expect, it } from 'vitest';
import { stillHeard } from './kitchen.ts';
import type { OrderItemLine } from './order-record.ts';

it.each<[string, Partial<OrderItemLine>, number]>([
  ['as many as before, whatever was added since', { quantity: 3 }, 2],
  ['fewer, when some were voided since', { quantity: 1 }, 1],
  ['none, when all were', { quantity: 2, void: 1 }, 0],
  ['as many as before, when they were held for whoever voided them', { void: 1, hold: 1 }, 2],
])('has the kitchen make %s', (_, change, units) => {
  const line = { foliodetailunkid: '5', void: 0, ...change } as OrderItemLine;
  // No line has the id 6, so its count must stay as noted.
  expect(stillHeard({ 5: 2, 6: 1 }, [line])).toEqual({ 5: units, 6: 1 });
});
