/*
 * Checks which discounts are offered and which lines are built from them. One master with three
 * definitions, whose id doubles as `apply_on`, serves the tests, and its clock reads a variable
 * that the availability cases set before they ask.
 */
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { DiscountCalculator } from './discount-calculator.ts';
import { OrderItemModel } from './order-item-model.ts';
import { discountOf, NOW, taxRate, testMaster } from './testing/master.fixture.ts';

function definition(id: string, more: Partial<DiscountDefinition> = {}): DiscountDefinition {
  const offer = { discount_name: id, discount_type: '1', value: '10', ispromodiscount: '0' };
  return { ...offer, discountunkid: id, apply_on: id, isactive: '1', ...more };
}

/**
 * Read through the closure in `master`, so an assignment reaches the calculator without building a
 * new one.
 */
let now = NOW;
const master = testMaster(
  { ten: [taxRate('1', 10)] },
  { now: () => now, discounts: () => ['1', '2', '4'].map((id) => definition(id)) },
);
const calculator = new DiscountCalculator(master);
const ids = (list: DiscountDefinition[]) => list.map((one) => one.discountunkid);

it('offers each kind its discounts, without those that are applied', () => {
  const offers = [
    calculator.getOrderDiscount(1),
    calculator.getItemDiscount(1),
    calculator.getBulkItemDiscount(1),
  ];
  // The selection discount '4' is offered for a single item too, whereas '2' is not offered for a
  // selection.
  expect(offers.map(ids)).toEqual([['1'], ['2', '4'], ['4']]);
  const applied = [
    { discountunkid: '2', void: 0 },
    { discountunkid: '4', void: 1 },
  ];
  expect(ids(calculator.getItemDiscount(1, applied))).toEqual(['4']);
});

const daytime = { active_time_from: '10:00', active_time_to: '22:00' };

// With '65', Friday is still open a minute before midnight, but Saturday and Sunday are not. A
// daily window excludes its end, so 22:00 is too late, and one from 22:00 to 02:00 runs across
// midnight.
it.each<[Partial<DiscountDefinition>, number, string, boolean]>([
  [{ inorder_type: 'DINEIN,DELIVERY' }, 1, NOW, false],
  [{ inorder_type: 'DINEIN,DELIVERY' }, 4, NOW, false],
  [{ inorder_type: 'DINEIN,DELIVERY' }, 2, NOW, true],
  [{ inactive_days: '65' }, 1, '2024-03-08 23:59:00', true],
  [{ inactive_days: '65' }, 1, '2024-03-09 00:00:00', false],
  [{ inactive_days: '65' }, 1, '2024-03-10 12:00:00', false],
  [daytime, 1, NOW, true],
  [daytime, 1, '2024-03-05 09:00:00', false],
  [daytime, 1, '2024-03-05 22:00:00', false],
  [{ active_time_from: '22:00', active_time_to: '02:00' }, 1, '2024-03-05 23:00:00', true],
  [{ isactive: 0 }, 1, NOW, false],
])('%j for order type %d at %s is offered: %s', (more, orderType, time, offered) => {
  now = time;
  expect(calculator.getOrderDiscount(orderType, [], [definition('1', more)]).length > 0).toBe(offered);
});

// The price of 100 includes 10% tax: kind 0 takes 100 / 1.1 = 90.9091 per unit, times 3 is
// 272.7273. The other two take the ordered 100, which makes 300.
it.each([
  ['0', 272.7273],
  ['1', 300],
  ['2', 300],
])('an item discount of kind %s is given on %d', (ispromodiscount, productPrice) => {
  const product = { productunkid: '1', product_name: 'Dish', taxgroupunkid: 'ten', israteinclusive: '1' };
  const line = new OrderItemModel(master).prepareItem({ ...product, price: 100, quantity: 3 });
  const built = calculator.calculateItemDiscount(discountOf('10', { ispromodiscount }), line);
  expect(built).toMatchObject({
    productPrice,
    discountamount: 0,
    discountvalue: 10,
    userunkid: '7',
    isprorate_amount: 0,
  });
});

// On a base of 200 and a running total of 250, 10% is 20 or 25. The fixed 15 ignores the basis,
// which is noted all the same.
it.each([
  ['1', '1', 10, 25, 250],
  ['1', '0', 10, 20, 200],
  ['0', '0', 15, 15, 200],
])(
  'an order discount of type %s on %s at %d is %d of %d',
  (discount_type, discount_apply_on, value, amount, basis) => {
    // The entered `discountvalue` has to win over the 99 given here.
    const chosen = discountOf(99, {
      discount_type,
      discount_apply_on,
      discountvalue: value,
      userunkid: 'manager',
    });
    const line = calculator.calculateOrderDiscount(chosen, [], 200, 250);
    expect(line).toMatchObject({ discountamount: amount, calculateon: basis, value, userunkid: 'manager' });
  },
);
