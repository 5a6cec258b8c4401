/*
 * Checks that spaces and dots leave a typed number, while names and addresses keep theirs.
 */
import { expect, test } from 'vitest';
import { asSought } from './phone-number.ts';

test.each([
  ['202 555 0106', '2025550106'],
  ['+1 202.55', '+120255'],
  ['J. Smith', 'J. Smith'],
  ['12 Mill Lane', '12 Mill Lane'],
])('a search for "%s" is one for "%s"', (typed, sought) => {
  expect(asSought(typed)).toBe(sought);
});
