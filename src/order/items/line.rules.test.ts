import { describe, expect, it } from 'vitest';
import { exceedsStock, nextItemOrderId } from './line.rules.ts';

describe('position ids', () => {
  it.each([
    [[], 'ITMNO_1001'],
    [['ITMNO_1001', 'ITMNO_1003'], 'ITMNO_1004'],
    [['ITMNO_1007', '', 'ITMNO_1002'], 'ITMNO_1008'],
  ])('after %j comes %s', (ids, next) => {
    expect(nextItemOrderId(ids.map((itemorderid) => ({ itemorderid })))).toBe(next);
  });
});

describe('the stock of eggs', () => {
  const egg = (quantity: number, own: object = {}) => ({
    productunkid: 'egg',
    quantity,
    modifier: [],
    ...own,
  });
  const steak = (quantity: number, oldquantity: number, ...modifier: ReturnType<typeof egg>[]) => ({
    productunkid: 'steak',
    quantity,
    oldquantity,
    modifier,
  });

  it.each([
    ['is met by a line', 3, [egg(3)], false],
    ['is passed by a line', '3', [egg(4)], true],
    ['is passed by two lines together', 3, [egg(2), egg(2)], true],
    ['has lost the saved units already', 1, [egg(6, { oldquantity: 5 })], false],
    ['is gone, also for a unit that was saved before', 0, [egg(3, { oldquantity: 5 })], true],
    ['knows no voided line', 1, [egg(5, { void: 1 })], false],
    ["isn't counted", undefined, [egg(9)], false],
    ['is met by parts of dishes', 4, [steak(2, 0, egg(2))], false],
    ['is passed by parts of dishes', 4, [steak(3, 0, egg(2))], true],
    ['has lost the saved parts already', 2, [steak(3, 2, egg(2, { oldquantity: 2 }))], false],
    ['is passed by a part that a saved line gets', 2, [steak(3, 3, egg(1, { oldquantity: 0 }))], true],
    ['knows no voided part', 1, [steak(3, 0, egg(1, { void: 3 }))], false],
    ['is passed by dishes and parts together', 3, [egg(2), steak(2, 0, egg(1))], true],
  ])('%s', (_, stock, lines, exceeded) => {
    expect(exceedsStock('egg', stock, lines)).toBe(exceeded);
  });
});
