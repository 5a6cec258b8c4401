import { describe, expect, it } from 'vitest';
import type { KeypadParams } from './keypad-params.ts';
import { KeypadEntry } from './keypad.rules.ts';

const qty = { action: 'qty', min: 1, max: 999, initVal: 5 };
const price = { action: 'price', min: 1, max: 500, initVal: 2 };
const seat = { action: 'seat', min: 1, max: 99, initVal: '1' };
const pin = { action: 'pin', min: 0, max: 9999, initVal: '' };
const weight = { action: 'qty', min: 0.0001, max: 999, initVal: 1, soldByWeight: true, actualPrice: 200 };

/** Keys with blanks between them; "<" is backspace, QTY and PRICE are taps on those fields. */
function typed(params: KeypadParams, keys: string): KeypadEntry {
  const entry = new KeypadEntry(params);
  for (const key of keys.split(' ').filter(Boolean)) {
    if (key === '<') entry.backspace();
    else if (key === 'C') entry.clear();
    else if (key === 'QTY' || key === 'PRICE') entry.select(key);
    else entry.press(key);
  }
  return entry;
}

describe('the keypad', () => {
  it.each<[string, KeypadParams, string, string, boolean]>([
    ['the first key replaces the initial value', qty, '7 00', '700', true],
    ['also one that has all four decimals', { ...price, initVal: '12.5000' }, '8', '8', true],
    ['also when it is the point', { ...price, min: 0, initVal: 1.5 }, '. 5', '0.5', true],
    ['backspace first keeps the rest', { ...qty, initVal: 25 }, '< 3', '23', true],
    ['four decimals at most', price, '1 . 2 3 4 00 5 .', '1.2340', true],
    ['backspace makes room again', price, '1 . 2 3 4 5 < 9', '1.2349', true],
    ['zeros stay one zero', price, '0 0 00', '0', false],
    ['a digit replaces a lone zero', price, '0 5', '5', true],
    ['a price is never empty', price, '5 <', '0', false],
    ['a quantity may be empty', qty, '<', '', false],
    ['the maximum is allowed', qty, '9 9 9', '999', true],
    ['a seat has three digits at most', seat, '1 2 00 4', '120', false],
    ['a PIN keeps its leading zeros', pin, '0 0 4 2', '0042', true],
    ['C empties a PIN', pin, '1 C', '', false],
    ['a minimum of 0 is a limit', { action: 'tip', min: 0, max: 10, initVal: 0 }, '1 1', '11', false],
    ['a tip may be 0', { action: 'tip', min: 0, max: 10, initVal: 0 }, '', '0', true],
    ['one limit alone is no limit', { ...price, max: '' }, '0', '0', true],
    ['an amount gives the weight', weight, 'PRICE C 5 0', '0.2500', true],
    ['an amount typed straight away too', weight, 'PRICE 5 0', '0.2500', true],
    ['a computed field is full', weight, '1 . 5 PRICE 7', '1.5', true],
    ['the limits hold for the weight, not the amount', weight, 'PRICE 2 0 0 0', '10.0000', true],
    ['no weight from a price of 0', { ...weight, actualPrice: 0 }, 'PRICE 5', '0.0000', false],
  ])('%s', (_, params, keys, value, acceptable) => {
    expect(typed(params, keys)).toMatchObject({ value, acceptable });
  });

  it.each<[KeypadParams, string, string, boolean]>([
    [qty, '3', '3', false],
    [qty, '<', '', true],
    [price, '9 9 9', '999', true],
    [{ ...price, min: null }, '9 9 9', '999', false],
    [weight, '2 C', '0', true],
  ])('reports %j after "%s" as "%s", error %s', (params, keys, value, error) => {
    expect(typed(params, keys).report).toEqual({ value, error });
  });

  it('keeps the typed weight when the unit price changes', () => {
    const params = { ...weight };
    const entry = typed(params, '1 . 5');
    expect(entry.amount).toBe('300.0000');
    params.actualPrice = 100;
    entry.reprice();
    expect(entry).toMatchObject({ value: '1.5', quantity: '1.5', amount: '150.0000' });
  });
});
