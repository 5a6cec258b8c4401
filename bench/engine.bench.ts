/*
 * Times the order engine's full recalculation for 20, 50 and 500 lines and sets it beside the same
 * rules worked out with decimal.js. Both sides start from plans by `planOf` and share one master.
 * Before any timing, their totals for 20 lines must agree, as speeds of different results can't be
 * compared. `measure` then returns one median per job, in the order of the jobs.
 */
import { deepStrictEqual } from 'node:assert';
import { setImmediate } from 'node:timers/promises';
import { Decimal } from 'decimal.js';
import { OrderItemModel } from '../src/order/engine/order-item-model.ts';
import { OrderTotalsCalculator } from '../src/order/engine/order-totals.ts';
import { chargeOf, discountOf, taxRate, testMaster } from '../src/order/engine/testing/master.fixture.ts';
import { buildOrder, times, type OrderPlan } from '../src/order/engine/testing/random-order.fixture.ts';
import { referenceRules } from '../src/order/engine/testing/reference-rules.fixture.ts';
import type { Row } from './row.ts';

const master = testMaster(
  { 1: [taxRate('1', 2.5), taxRate('2', 8.875), taxRate('3', 1.5, { apply_after_tax: '1,2' })] },
  { roundOff: '20' },
);

/** Each line has two modifiers and a discount, all have three taxes, and every third price is inclusive. */
function planOf(lines: number): OrderPlan {
  // `price` comes in hundredths: the line with index 1 costs 495 + 135 = 630, which is 6.3.
  const product = (index: number, price: number) => ({
    productunkid: `${index}`,
    product_name: `Dish ${index}`,
    price: price / 100,
    taxgroupunkid: '1',
    israteinclusive: index % 3 ? '0' : '1',
  });
  // The lines vary by index, so that no single case is timed alone: for 0 to 4, `ispromodiscount`
  // is 0, 0, 0, 1, 2 and the quantity 1, 2, 3, 4, 1.
  return {
    items: times(lines, (index) => ({
      source: product(index, 495 + (index % 50) * 135),
      quantity: 1 + (index % 4),
      discounts: [discountOf(12.5, { ispromodiscount: `${index % 5 < 3 ? 0 : (index % 5) - 2}` })],
      modifiers: times(2, (choice) => ({
        source: {
          ...product(index, 75 + choice * 120),
          modifieritemtranunkid: `${choice}`,
          applyrateonsale: '1',
        },
        quantity: 1 + choice,
        discounts: [],
      })),
      divisor: 1,
      voided: false,
    })),
    discounts: [discountOf(5, { discount_apply_on: '1' })],
    charges: [chargeOf(10, { taxgroupunkid: '1' })],
    tips: [5],
    payments: [20],
  };
}

/** Prices every line and modifier anew, then the totals: more than any one tap asks for. */
function recalculation(lines: number) {
  // Built once, outside the returned function, so that only the pricing is timed; every call
  // prices this same order again.
  const order = buildOrder(planOf(lines), master);
  const model = new OrderItemModel(master);
  const totals = new OrderTotalsCalculator(master);
  return () => {
    for (const line of order.orderdata) model.recalculateLine(line);
    return totals.calculateOrderAmount(order);
  };
}

/** Milliseconds per call: the median of rounds that take turns, so that a busy machine slows all alike. */
async function measure(jobs: (() => unknown)[]): Promise<number[]> {
  const rounds = jobs.map((): number[] => []);
  for (let round = 0; round < 41; round++) {
    jobs.forEach((job, index) => {
      const start = performance.now();
      let calls = 0;
      // One call may be too short for the clock, so calls are repeated for 15 ms and averaged: 60
      // calls in 15.3 ms make 0.255 ms each.
      for (; performance.now() - start < 15; calls++) job();
      rounds[index].push((performance.now() - start) / calls);
    });
    // Lets the event loop take a turn between the rounds.
    await setImmediate();
  }
  // Of 41 sorted results, 41 >> 1 = 20 is the index of the middle one. Without the comparator,
  // numbers would be sorted as text.
  return rounds.map((results) => results.sort((a, b) => a - b)[results.length >> 1]);
}

export default async function engine(): Promise<Row[]> {
  const plan = planOf(20);
  const rules = referenceRules((value) => new Decimal(value), master);
  // Throws on any difference, and then no row is reported.
  deepStrictEqual(recalculation(20)(), rules(plan).totals);

  // `rules` gets the plan of 20 lines, hence `of20` is the figure to compare it with.
  const [of20, of50, of500, decimal] = await measure([
    ...[20, 50, 500].map(recalculation),
    () => rules(plan),
  ]);
  // An example for the second goal: 50 lines in 0.5 ms are 10 µs a line, so 500 lines may take 20
  // µs each, or 10 ms in all.
  return [
    {
      measured: 'Full recalculation of 50 lines, 100 modifiers',
      value: of50,
      unit: 'ms',
      goal: 'under 1 ms',
      met: of50 < 1,
    },
    {
      measured: 'Per line in an order of 500 lines',
      value: (of500 / 500) * 1000,
      beside: 'in one of 50',
      besideValue: (of50 / 50) * 1000,
      unit: 'µs',
      goal: 'linear: at most twice',
      met: of500 / 500 <= (2 * of50) / 50,
    },
    {
      measured: 'Full recalculation of 20 lines',
      value: of20,
      beside: 'the same rules with decimal.js',
      besideValue: decimal,
      unit: 'ms',
      goal: '20 times faster',
      met: decimal / of20 >= 20,
    },
  ];
}
