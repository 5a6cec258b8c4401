import { expect, test } from 'vitest';
import { toggleReason } from './preparation-remark.rules.ts';

test.each([
  ['', 'Spicy', 'Spicy'],
  ['no ice,extra lemon', 'Spicy', 'no ice, extra lemon, Spicy'],
  ['no ice, extra lemon,\n Spicy ', 'Spicy', 'no ice, extra lemon'],
  ['Spicy, hot, Spicy', 'Spicy', 'hot, Spicy'],
  ['spicy', 'Spicy', 'spicy, Spicy'],
  ['Not Spicy', 'Spicy', 'Not Spicy, Spicy'],
  ['a,', 'X', 'a, , X'],
  ['  ', 'X', ', X'],
  ['a, b', 'a, b', 'a, b, a, b'],
])('%j and a tap on %j give %j', (remark, reason, expected) => {
  expect(toggleReason(remark, reason)).toBe(expected);
});
