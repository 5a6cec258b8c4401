import { describe, expect, it } from 'vitest';
import { exceedsStock, nextItemOrderId, shortOfStock } from './line.rules.ts';

describe('position ids', () => {
  it.each([
    [[], 'ITMNO_1001'],
    [['ITMNO_1001', 'ITMNO_1003'], 'ITMNO_1004'],
    [['ITMNO_1007', '', 'ITMNO_1002'], 'ITMNO_1008'],
  ])('after %j comes %s', (ids, next) => {
    expect(nextItemOrderId(ids.map((itemorderid) => ({ itemorderid })))).toBe(next);
  });
});

describe('stock', () => {
  it.each([
    ['a new line within it', 3, 3, undefined, false],
    ['a new line beyond it', 3, 4, undefined, true],
    ['a merge beyond it', 3, 1, { quantity: 3, oldquantity: 0 }, true],
    ['saved units are off it already', 1, 1, { quantity: 5, oldquantity: 5 }, false],
    ['none left was asked about before', 0, 1, undefined, false],
    ['not counted', undefined, 9, undefined, false],
  ])('%s', (_, menu_stock, quantity, existing, exceeded) => {
    expect(exceedsStock({ menu_stock, quantity }, existing)).toBe(exceeded);
  });

  const rib = { product_name: 'Rib', quantity: 2, oldquantity: 0, void: 0 };
  const egg = { product_name: 'Egg', quantity: 1, oldquantity: 0, void: 0 };

  it.each([
    ['enough', { ...rib, menu_stock: 3, modifier: [{ ...egg, menu_stock: 3 }, egg] }, []],
    ['the item', { ...rib, menu_stock: '2' }, ['Rib']],
    ['sold out, though the unit was saved before', { ...rib, oldquantity: 5, menu_stock: 0 }, ['Rib']],
    ['a modifier', { ...rib, menu_stock: 9, modifier: [{ ...egg, menu_stock: 2 }] }, ['Egg']],
    ['a voided modifier', { ...rib, menu_stock: 9, modifier: [{ ...egg, menu_stock: 0, void: 1 }] }, []],
    ['both', { ...rib, menu_stock: 2, modifier: [{ ...egg, menu_stock: 2 }] }, ['Rib', 'Egg']],
  ])('short for one more: %s', (_, line, names) => {
    expect(shortOfStock(line, 1)).toEqual(names);
  });
});
