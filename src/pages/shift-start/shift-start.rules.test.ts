/*
 * Checks which opening balances a start request carries, under which keys, and what they are worth
 * in the base currency.
 */
import { expect, test } from 'vitest';
import { shiftStartRequest } from './shift-start.rules.ts';

const currency = (sign: string, exchangerate1: number, exchangerate2: number) => ({
  currencyunkid: sign,
  sign,
  signplacement: 1,
  digitsafterdecimal: 2,
  exchangerate1,
  exchangerate2,
  isbasecurrency: Number(sign === '$'),
});
/**
 * An amount is multiplied by the second rate and divided by the first: 10 £ are worth 10 * 5 / 2 =
 * 25 $.
 */
const CURRENCIES = [currency('$', 1, 1), currency('€', 1, 3), currency('£', 2, 5)];

test.each([
  [['', '', ''], { 0: '$ 0' }],
  [['.', '0.00', '10'], { 0: '$ 0', 1: '£ 25' }],
  [['12.5', '1', '1'], { 0: '$ 12.5', 1: '€ 3', 2: '£ 2.5' }],
])('opening balances of %j', (typed, sent) => {
  const balances = CURRENCIES.map((row, index) => ({ ...row, currencyamount: typed[index] }));
  const { shiftdetail } = shiftStartRequest('7', balances, '2026-01-02 03:04:05');
  const rows = Object.entries(shiftdetail).map(([key, row]) => [key, `${row.sign} ${row.baseamount}`]);
  expect(Array.isArray(shiftdetail)).toBe(false);
  // Keys count only the rows kept, so £ moves to 1 when € is left out.
  expect(Object.fromEntries(rows)).toEqual(sent);
});
