/*
 * Checks where Next and Previous lead for different states of the lists, and that a missing list
 * blocks the way.
 */
import { expect, test } from 'vitest';
import type { DayCloseOrderRow } from '../../services/day-close/day-close-records.ts';
import { DayCloseProgress } from './day-close-progress.ts';

/**
 * An undefined list stays undefined and so stands for one that wasn't loaded. The cast is enough
 * because the tests touch only `due`.
 */
const orders = (dues?: string[]) => dues?.map((due) => ({ due }) as DayCloseOrderRow);

// The columns are past dues, running dues, the step reached from the first, and whether Next is
// open there.
test.each([
  ['nothing open', [], [], 4, false],
  ['a running order', [], ['5'], 3, false],
  ['a running order with nothing due', [], ['0'], 3, false],
  ['a past order with a balance', ['0', '-1'], [], 2, false],
  ['paid past orders', ['0.0000'], [], 2, true],
  ['past orders not loaded', undefined, [], 2, false],
  ['running orders not loaded', [], undefined, 3, false],
])('Next with %s', (_, past, running, step, mayGoOn) => {
  const progress = Object.assign(new DayCloseProgress(), {
    users: [],
    past: orders(past),
    running: orders(running),
  });
  progress.next();
  expect([progress.step, progress.mayGoOn]).toEqual([step, mayGoOn]);
  progress.previous();
  // Previous goes back a single step, even onto a list that Next had skipped: from 4 it leads to
  // 3.
  expect(progress.step).toBe(step - 1);
});

test('users who could not be loaded are not passed', () => {
  const progress = Object.assign(new DayCloseProgress(), { past: [], running: [] });
  progress.next();
  expect(progress.step).toBe(1);
});
