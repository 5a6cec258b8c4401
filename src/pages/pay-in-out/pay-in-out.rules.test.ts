/*
 * Checks that a typed amount keeps its base worth when the field changes currency.
 */
import { expect, test } from 'vitest';
import type { Currency } from '../../core/records/master-data.ts';
import { changedTo, typedIn } from './pay-in-out.rules.ts';

const BASE = { exchangerate1: 1, exchangerate2: 1, digitsafterdecimal: 2 } as Currency;
/**
 * Rates and decimals are texts here, numbers above; both must work.
 */
const DEAR = { exchangerate1: '1', exchangerate2: '80', digitsafterdecimal: '3' } as Currency;

test.each([
  ['5', DEAR, '400.0000', BASE, '400.00'],
  ['500', BASE, '500.0000', DEAR, '6.250'],
  ['0.05', BASE, '0.0500', DEAR, '0.001'],
  ['.', DEAR, '0.0000', BASE, ''],
])('%s typed keeps its worth in another currency', (typed, currency, baseamount, other, currencyamount) => {
  // 0.05 / 80 is 0.000625 and shows as 0.001, yet the worth stays 0.0500.
  expect(changedTo(other, typedIn(currency, typed))).toEqual({ currency: other, currencyamount, baseamount });
});
