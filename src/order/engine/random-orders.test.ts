/*
 * Builds random orders and compares their taxes and totals with a second set of rules that reckons
 * in fractions. Each order must then also add up from its parts, and keep its amounts when it is
 * calculated again. The rounding helpers underneath are tested on their own. One seed drives the
 * random parts and is printed, so that a failure can be replayed.
 */
import { deepStrictEqual, ok } from 'node:assert';
import fc from 'fast-check';
import { num, percentOf, round4, roundTo } from './amounts.ts';
import { findOrderTotal } from './find-order-total.ts';
import { countedTax, isLive } from './line-facts.ts';
import { OrderItemModel } from './order-item-model.ts';
import type { OrderMaster } from './order-master.ts';
import type { OrderRecord, OrderTotals } from './order-record.ts';
import { OrderTotalsCalculator } from './order-totals.ts';
import { Fraction } from './testing/fraction.fixture.ts';
import {
  amountsOf,
  buildOrder,
  Random,
  randomPlan,
  randomShop,
  seedOf,
  soldLines,
  UNTIMED,
} from './testing/random-order.fixture.ts';
import { referenceRules } from './testing/reference-rules.fixture.ts';

const ORDERS = Number(process.env['RANDOM_ORDERS'] ?? 5000);
/**
 * Shops are used up whole: 5000 orders take 100 shops, while a setting of 60 would still run 100
 * orders.
 */
const ORDERS_PER_SHOP = 50;
const seed = seedOf(process.env['SEED']);

function taxTexts(order: OrderRecord): string[] {
  return soldLines(order).flatMap((line) => line.tax.map((tax) => `${tax.taxTotal} on ${tax.taxableAmount}`));
}

function checkPartsAddUp(order: OrderRecord, totals: OrderTotals): void {
  const lines = soldLines(order);
  // Promotions that lower the price are in the base total already.
  const shown = lines
    .flatMap((line) => line.discount)
    .reduce((sum, one) => sum + (one.ispromodiscount === '2' ? one.discountamount : 0), 0);
  const added = totals.basepriceTotal + totals.taxTotal + totals.totalExtracharge + totals.totalTip;
  const taken = totals.totalItemDiscount + shown + totals.totalDiscount;
  // The round-off is part of the final total but of none of the sums above, so it is added here.
  const parts = added - taken + num(order.roundoff[0].amount);
  // Weighed and split lines are rounded one by one, the base total once.
  const exact = order.orderdata.every((line) => Number.isInteger(line.quantity) && line.devideBy === 1);
  // An exact order may differ only by floating-point noise. Otherwise each line and the base total
  // may be off by a fraction of the fourth place: three lines allow 0.0004.
  ok(Math.abs(parts - totals.finalTotal) < (exact ? 1e-6 : (lines.length + 1) / 1e4), `parts give ${parts}`);

  const stored = findOrderTotal(order);
  // The stored tax total includes the taxes on extra charges, which the calculated one leaves out,
  // so they are added before comparing.
  const chargeTaxes = order.extrachargedata.reduce((sum, charge) => sum + countedTax(charge.tax), 0);
  deepStrictEqual(
    [stored.finalTotal, stored.baldue, stored.basepriceTotal, stored.taxTotal],
    [totals.finalTotal, totals.baldue, totals.basepriceTotal, round4(totals.taxTotal + chargeTaxes)],
  );
}

/**
 * Calculating must be repeatable: a second pass over lines that already hold results may change
 * neither the totals nor any amount in the snapshot. The lines come first, as the totals are built
 * on them.
 */
function checkRecalculation(order: OrderRecord, totals: OrderTotals, master: OrderMaster): void {
  const before = amountsOf(order);
  const model = new OrderItemModel(master);
  for (const line of order.orderdata.filter(isLive)) model.recalculateLine(line);
  deepStrictEqual(new OrderTotalsCalculator(master).calculateOrderAmount(order), totals);
  deepStrictEqual(amountsOf(order), before);
}

it(`${ORDERS} random orders are exact, add up and survive a recalculation`, UNTIMED, () => {
  console.log(`Random orders: replay with SEED=${seed}`);
  const random = new Random(seed);
  // Has no increment of its own, because the inner loop advances `count`.
  for (let count = 0; count < ORDERS;) {
    const { master, catalog } = randomShop(random);
    const oracle = referenceRules(Fraction.of, master);
    for (const end = count + ORDERS_PER_SHOP; count < end; count++) {
      const plan = randomPlan(random, catalog);
      try {
        const order = buildOrder(plan, master);
        const totals = new OrderTotalsCalculator(master).calculateOrderAmount(order);
        deepStrictEqual({ taxes: taxTexts(order), totals }, oracle(plan));
        checkPartsAddUp(order, totals);
        checkRecalculation(order, totals, master);
      } catch (cause) {
        // Carries the plan and the seed, and keeps the failed comparison as its cause.
        throw new Error(`Order ${count} of RANDOM_ORDERS=${ORDERS} SEED=${seed}: ${JSON.stringify(plan)}`, {
          cause,
        });
      }
    }
  }
});

describe('rounding', () => {
  // Halves go away from zero, also where the binary value lies just below the half, as with 1.005.
  // `toBe` tells 0 from -0, so the tiny negative value must give a plain 0.
  it.each([
    [1.005, 2, 1.01],
    [-1.005, 2, -1.01],
    [1.00499999, 2, 1],
    [2.5, 0, 3],
    [-0.00001, 4, 0],
    [123_456_789.12345, 4, 123_456_789.1235],
    [123_456_789.123449, 4, 123_456_789.1234],
  ])('takes %d to %d places as %d', (value, digits, expected) => {
    expect(roundTo(value, digits)).toBe(expected);
  });

  it('reads text as Number does', () => {
    // The first pattern gives ordinary decimals, the second short mixtures such as "1e-" that are
    // often no number. `Object.is` accepts NaN for NaN and still tells 0 from -0.
    const text = fc.oneof(fc.stringMatching(/^\d{0,12}\.?\d{0,6}$/), fc.stringMatching(/^[\d.e -]{0,6}$/));
    fc.assert(
      fc.property(text, (value) => Object.is(num(value), Number(value))),
      { seed, numRuns: 5000 },
    );
  });

  it('agrees with exact arithmetic on percentages of amounts up to a billion', UNTIMED, () => {
    const amounts = fc.integer({ min: -1e13, max: 1e13 }).map((count) => count / 1e4);
    // Eighths are exact in binary, so the rate brings in no error of its own: 13 gives 1.625
    // percent.
    const rate = fc.integer({ min: 0, max: 800 }).map((eighths) => eighths / 8);
    const agrees = fc.property(amounts, rate, (amount, percent) => {
      const exact = Fraction.of(amount).times(Fraction.of(percent)).div(Fraction.of(100));
      return percentOf(amount, percent) === exact.toDecimalPlaces(4).toNumber();
    });
    fc.assert(agrees, { seed, numRuns: ORDERS });
  });
});
