import { describe, expect, it } from 'vitest';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import {
  type DiscountableLine,
  openValueLimit,
  prorate,
  scanItemsForBulkDiscount,
} from './discount.rules.ts';

const line = (fields: object) =>
  ({
    void: 0,
    discountable: '1',
    price: 10,
    baseprice: 8,
    quantity: 1,
    devideBy: 1,
    discount: [],
    modifier: [],
    ...fields,
  }) as unknown as DiscountableLine;
const discount = (fields: Partial<DiscountDefinition>): DiscountDefinition => ({
  ...{
    discountunkid: '1',
    discount_name: '',
    isactive: 1,
    apply_on: 4,
    ispromodiscount: 0,
    discount_type: '1',
    value: 10,
  },
  ...fields,
});
const fixed = (value: number) => ({ discount_type: '2', value });
const given = (discountunkid: string, discountamount: number, more = {}) => ({
  discount: [{ discountunkid, discountamount, void: 0, ispromodiscount: 0, ...more }],
});

describe('whether a line takes a discount', () => {
  it.each<[string, object, Partial<DiscountDefinition>, string[]]>([
    ['all of its worth', {}, fixed(8), ['isDiscountApplicable']],
    ['more than its worth', {}, fixed(10), ['isDiscountAmountGreaterThanPrice']],
    [
      'a promotion counts from the price',
      {},
      { ...fixed(10), ispromodiscount: '1' },
      ['isDiscountApplicable'],
    ],
    ['too much beside another', given('2', 4), { value: 60 }, ['isDiscountAmountGreaterThanPrice']],
    ['a voided one does not count', given('1', 8, { void: 1 }), { value: 60 }, ['isDiscountApplicable']],
    ['nor does the one to be replaced', given('1', 4.8), { value: 60 }, ['isDiscountApplied']],
    ['a split share has only its part', { devideBy: 2 }, fixed(10), ['isDiscountAmountGreaterThanPrice']],
    [
      'a pro-rated amount is tested later',
      {},
      { ...fixed(99), isprorate_amount: '1' },
      ['isDiscountApplicable'],
    ],
    [
      'another category',
      { categoryunkid: '5' },
      { discount_category_ids: '3,7,55' },
      ['isCategoryRestricted'],
    ],
    ['its category', { categoryunkid: '7' }, { discount_category_ids: '3,7' }, ['isDiscountApplicable']],
    [
      'categories limit only bulk discounts',
      {},
      { apply_on: 2, discount_category_ids: '3' },
      ['isDiscountApplicable'],
    ],
    ['not discountable', { discountable: '0' }, {}, []],
    [
      'a modifier of 3 items',
      { modifieritemtranunkid: '4', ...given('2', 15) },
      { value: 50 },
      ['isDiscountApplicable'],
    ],
  ])('%s', (_, fields, definition, flags) => {
    const dish = 'modifieritemtranunkid' in fields ? { quantity: 3, devideBy: 1 } : undefined;
    const [scanned] = scanItemsForBulkDiscount([line(fields)], discount(definition), dish);
    expect(Object.entries(scanned).flatMap(([flag, value]) => (value === true ? [flag] : []))).toEqual(flags);
  });
});

describe('the most that may be typed', () => {
  it.each<[string, Partial<DiscountDefinition>, DiscountableLine | undefined, number]>([
    ['a percentage', { maximum_value: 50 }, line({}), 50],
    ['an amount on a selection', { ...fixed(0), maximum_value: 50 }, undefined, 50],
    ['an amount on one line', { ...fixed(0), maximum_value: 50 }, line({}), 8],
    ['an amount with a low maximum', { ...fixed(0), maximum_value: '5' }, line({}), 5],
    ['a percentage without a maximum', { maximum_value: '0' }, line({}), Infinity],
    ['an amount on one line without a maximum', { ...fixed(0), maximum_value: '0.0000' }, line({}), 8],
    ['a promotion without a maximum', { ...fixed(0), maximum_value: '', ispromodiscount: 2 }, line({}), 10],
  ])('%s', (_, definition, single, limit) => {
    expect(openValueLimit(discount(definition), single)).toBe(limit);
  });
});

describe('spreading an amount', () => {
  it.each([
    [
      30,
      [
        [100, 0],
        [200, 0],
      ],
      { percent: 10 },
    ],
    [
      0.3,
      [
        [0.1, 0],
        [0.2, 0],
      ],
      { percent: 100 },
    ],
    [
      301,
      [
        [100, 0],
        [200, 0],
      ],
      { tooSmall: 'all' },
    ],
    [
      30,
      [
        [100, 95],
        [200, 0],
      ],
      { tooSmall: 'some' },
    ],
    [5, [], { tooSmall: 'all' }],
  ])('%d over %j', (amount, shares, result) => {
    expect(
      prorate(
        amount,
        shares.map(([price, discountAmount]) => ({ price, discountAmount })),
      ),
    ).toEqual(result);
  });
});
