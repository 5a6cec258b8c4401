import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { OrderDataFilter } from '../../order/engine/order-data-filter.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type { OrderDiscountLine } from '../../order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../order/engine/order-totals.ts';
import { rewardsOn, unsavedRewardsOn } from '../../order/engine/rewards.ts';
import { discountOf, orderOf, testMaster } from '../../order/engine/testing/master.fixture.ts';
import {
  type Claim,
  discountFor,
  filterCoupon,
  isTaken,
  itemRewardOf,
  type LoyaltyDetails,
  orderRewardOf,
} from './coupons.rules.ts';
import { loyaltySettingOf } from './loyalty-setting.ts';

const master = testMaster();
const soup = { productunkid: '5', product_name: 'Soup', price: 40 };
const line = (quantity: number) => new OrderItemModel(master).prepareItem({ ...soup, quantity });
const stored = {
  order_amount_discount: 'a',
  item_percentage_discount: 'd',
  inactive_order_type: ['TAKEAWAY'],
};
const other = { third_party_loyalty_name: 'club', club_loyalty_setting: JSON.stringify(stored) };
const setting = loyaltySettingOf(other, 'DINEIN');
const loyalty = 'loyalty|club|X';

it.each([
  [other, 'DINEIN', true],
  [other, 'TAKEAWAY', false],
  [{ ...other, third_party_loyalty_name: '' }, 'DINEIN', false],
  [{ ...other, club_loyalty_setting: '{' }, 'DINEIN', false],
] as const)('rewards with %j on %s: %s', (config, orderType, isActive) => {
  expect(loyaltySettingOf(config, orderType).isActiveLoyalty).toBe(isActive);
});

it('offers only coupons that give something, and matches each with a discount of its kind', () => {
  const coupon = {
    coupon_name: 'Treat',
    coupon_code: 'X',
    discount_on: 'bill',
    discount_type: 'fixed',
    discount_value: 5,
  };
  const forItem = { ...coupon, discount_on: 'item', discount_type: 'percentage' };
  const products = [5, 9].map((_id) => ({ _id, quantity: 2 }));
  const extra_fields = [{ name: 'Points Value', value: 50 }];
  const given = [
    { ...coupon, discount_value: '' },
    forItem,
    { ...coupon, discount_on: 'tip' },
    coupon,
    { ...forItem, products, extra_fields },
  ];

  const offered = filterCoupon(given, [soup], setting);

  expect(offered).toMatchObject([
    { discount_type: '1', discountunkid: 'a', points: '', reward_type: 'Promotion', max_discount: 0 },
    { discount_type: '4', points: 50, product_active_list: 'Soup', product_inactive_list: '9' },
  ]);
  const discounts = [
    { discountunkid: 'a', apply_on: '1', discount_type: '2' },
    { discountunkid: 'd', apply_on: '1', discount_type: '1' },
  ] as DiscountDefinition[];
  expect(offered.map((one) => discountFor(one, discounts))).toMatchObject([
    { value: 5, remark: 'Treat', loyalty },
    undefined,
  ]);
});

it.each([
  ['100 off 80', { discount_type: '2', value: 100 }, 0, undefined],
  ['100 off 80, capped at 30', { discount_type: '2', value: 100 }, 30, 50],
  ['20 % under its cap', { value: 20 }, 50, 64],
  ['50 % over its cap', { value: 50 }, 15, 65],
])('%s leaves the same after a save', (_, discount, cap, left) => {
  const order = orderOf({ orderdata: [line(2)] });
  const reward = orderRewardOf(master, order, discountOf(0, { ...discount, loyalty }), cap);
  const discountdata = OrderDataFilter.filterOrderDiscounts(reward && [reward]) as OrderDiscountLine[];
  const total =
    reward && new OrderTotalsCalculator(master).calculateOrderAmount({ ...order, discountdata }).finalTotal;
  expect(total).toBe(left);
  const rewards = [rewardsOn, unsavedRewardsOn].map((among) => among({ ...order, discountdata }).length);
  expect(rewards).toEqual([reward ? 1 : 0, 0]);
});

it.each([20, 50])('a reward of %i %% and at most 30 takes off no more when the order grows', (value) => {
  const order = orderOf({ orderdata: [line(1)] });
  const reward = orderRewardOf(master, order, discountOf(value, { loyalty }), 30)!;
  const discountdata = OrderDataFilter.filterOrderDiscounts([reward]) as OrderDiscountLine[];
  for (const discounts of [[reward], discountdata]) {
    const grown = { ...order, orderdata: [line(9)], discountdata: discounts };
    expect(new OrderTotalsCalculator(master).calculateOrderAmount(grown).totalDiscount).toBeLessThanOrEqual(
      30,
    );
  }
});

it('an order discount that was there before leaves room for a reward on what it has left', () => {
  const before = discountOf(70, { discount_type: '2' });
  const order = orderOf({ orderdata: [line(2)] });
  order.discountdata.push(orderRewardOf(master, order, before, 0)!);
  const reward = (value: number) =>
    orderRewardOf(master, order, discountOf(value, { discount_type: '2', loyalty }), 0);
  expect([reward(10)?.discountamount, reward(11)]).toMatchObject([10, undefined]);
});

it.each<[Claim, number | undefined, string, boolean]>([
  [{ points: 20 }, 80, 'X', true],
  [{ points: 20 }, 100, 'X', false],
  [{ coupon_code: 'X' }, 100, 'Y', true],
  [{ coupon_code: 'X' }, 100, 'X', false],
  [{ coupon_code: 'X' }, undefined, '', false],
  [{ coupon_code: 'Z' }, 100, 'X', false],
])('after a lost answer, %j with %s points and coupon "%s" left: taken is %s', (claim, left, code, taken) => {
  const had = (loyalty_points: number | undefined, coupon_code: string) =>
    ({ loyalty_points, coupons: [{ coupon_code }] }) as LoyaltyDetails;
  expect(isTaken(claim, had(100, 'X'), had(left, code))).toBe(taken);
});

it('gives an item reward up to the worth of its line, and forgets it with that line', () => {
  expect(itemRewardOf(master, line(2), discountOf(41, { discount_type: '2', loyalty }), 0)).toBeUndefined();
  const free = itemRewardOf(master, line(2), discountOf(100, { loyalty, remark: 'Treat' }), 0)!;
  expect(free.totalprice).toBe(0);
  expect(unsavedRewardsOn(orderOf({ orderdata: [free] }))).toMatchObject([{ remark: 'Treat' }]);
  expect(rewardsOn(orderOf({ orderdata: [{ ...free, void: 1 }] }))).toEqual([]);
});

it.each([
  ['100 %', {}, 100, 7, 73],
  ['40 off each of two', { discount_type: '2' }, 40, 7, 73],
  ['20 % under its limit', {}, 20, 50, 64],
])(
  'an item reward of %s takes no more off than its limit, also when it is priced again',
  (_, kind, value, most, left) => {
    const reward = itemRewardOf(master, line(2), discountOf(value, { ...kind, loyalty }), most)!;
    expect([reward.totalprice, new OrderItemModel(master).recalculateLine(reward).totalprice]).toEqual([
      left,
      left,
    ]);
  },
);
