/*
 * Checks order totals in two ways: a calculator that recomputes charges, order discounts,
 * surcharge and round-off and writes them back into the order, and a lookup that sums amounts the
 * records already carry. The helpers build priced lines, charges, discounts and payments from one
 * shared in-memory master, and the tables pass them in as parts of an order. Because a calculation
 * changes the order it is given, tests that call it twice rely on what the first call left behind,
 * above all the round-off line with its rule.
 */
import { DiscountCalculator, type ChosenDiscount } from './discount-calculator.ts';
import { findOrderTotal } from './find-order-total.ts';
import { OrderItemModel, type ItemSource } from './order-item-model.ts';
import type { ChargeRate, OrderItemLine, OrderRecord, OrderTotals, VoidKind } from './order-record.ts';
import { OrderTotalsCalculator } from './order-totals.ts';
import { PaymentFactory } from './payment-factory.ts';
import { chargeOf, discountOf, orderOf, taxRate, testMaster } from './testing/master.fixture.ts';

/**
 * Frozen, so a calculation that wrote into a master row instead of a copy would throw here.
 */
const rows = [chargeOf(5), chargeOf(11, { extrachargeunkid: '2', extrachargetype: '0' })].map((row) =>
  Object.freeze(row),
);
const master = testMaster(
  { ten: [taxRate('1', 10)], eighteen: [taxRate('2', 18)], quarter: [taxRate('3', 25)] },
  {
    extraCharge: (id) => rows.find((row) => row.extrachargeunkid === id),
    // Id 9 has no row in the master, so the list also covers an id that must be skipped.
    automaticCharges: (type) => (type === 'TAKEAWAY' ? '2,9,1' : undefined),
    currency: (id) => (id === 'EUR' ? { exchangerate1: '1', exchangerate2: '90' } : undefined),
  },
);
/**
 * Without an argument the rule is blank. The master's rule counts only while an order has no
 * round-off line; after that the line's own description decides.
 */
const calculator = (roundOff = '') => new OrderTotalsCalculator({ ...master, roundOff });
const model = new OrderItemModel(master);
const ten = { taxgroupunkid: 'ten' };

function item(
  price: number,
  source: Partial<ItemSource> = {},
  more: Partial<OrderItemLine> = {},
): OrderItemLine {
  const line = model.prepareItem({ productunkid: '1', product_name: 'Dish', price, quantity: 1, ...source });
  // Assigned after pricing, so a void kind, a divisor or a total price given here reaches the
  // totals exactly as written.
  return Object.assign(line, more);
}

function discounted(line: OrderItemLine, kind: string): OrderItemLine {
  // The discount is worked out on the priced line first; the line is then processed again so that
  // its amounts take the discount in.
  line.discount.push(
    new DiscountCalculator(master).calculateItemDiscount(discountOf(10, { ispromodiscount: kind }), line),
  );
  return model.processItemDiscount(line);
}

/**
 * Both totals are zero, so a percentage charge starts at 0 and gets its amount from
 * calculateOrderAmount, while a fixed one has its value at once.
 */
const charge = (value: number, more?: Partial<ChargeRate>) =>
  calculator().calculateExtracharge(chargeOf(value, more), 0, 0);
const discount = (value: number, more?: Partial<ChosenDiscount>) =>
  new DiscountCalculator(master).calculateOrderDiscount(discountOf(value, more), [], 0, 0);

function payment(amount: number, surcharge = 0, kind: VoidKind = 0) {
  // Type "0" makes the surcharge a fixed amount, which the zero totals in the helper can't wipe
  // out.
  const extracharge = surcharge ? [charge(surcharge, { extrachargetype: '0' })] : [];
  const entry = { amount, paymentmethod: 'Card', paymenttype: 'Bank', extracharge };
  return { ...new PaymentFactory(master).initPaymentObj(entry), void: kind };
}

describe('calculateOrderAmount', () => {
  // A function, because calculateOrderAmount writes into these records and each case needs fresh
  // ones. Tax makes 100 into 110, and 5% of that is 5.5, giving 115.5.
  const served = () => ({ orderdata: [item(100, ten)], extrachargedata: [charge(5)] });
  // Splitting an inclusive price into base and tax can leave the sum slightly off the menu price.
  // That drift must not push 30 to 31 or 60 to 59, yet a real fraction still rounds: 101 x 9.99 is
  // 1008.99 and goes down to 1008.
  const inclusive = (price: number, quantity: number, taxgroupunkid: string) => ({
    orderdata: [item(price, { quantity, taxgroupunkid, israteinclusive: '1' })],
  });

  // Charges on the base: "2" takes 10% of 100 - 10, so 9, and "0" takes 10% of 100 plus 1 tax, so
  // 11; taxTotal stays 9 because tax on a charge is part of the charge. Order discount: 10% of 110
  // is 11, and the paid surcharge of 2 joins afterwards, so 110 - 11 + 2 = 101. Void kinds: the
  // lines of 100 and 10000 count, and one payment with its surcharge of 1, which makes 10101.
  it.each<[string, string, Partial<OrderRecord>, Partial<OrderTotals>]>([
    [
      'tax and charge',
      '',
      served(),
      { basepriceTotal: 100, taxTotal: 10, totalExtracharge: 5.5, finalTotal: 115.5 },
    ],
    ['rounded up', '+1', served(), { finalTotal: 116, roundoffTotal: 0.5 }],
    [
      'the hidden difference',
      '',
      { orderdata: [item(115.4567)], paymentdata: [payment(100)] },
      { finalTotal: 115.46, hiddenRoundOff: 0.0033, roundoffTotal: 0, baldue: 15.46 },
    ],
    ['a tie in the currency', '', { orderdata: [item(1.005)] }, { finalTotal: 1.01 }],
    ['3 x 10 inclusive is not rounded up to 31', '+1', inclusive(10, 3, 'eighteen'), { finalTotal: 30 }],
    ['3 x 20 inclusive is not rounded down to 59', '-1', inclusive(20, 3, 'ten'), { finalTotal: 60 }],
    ['nor 300 x 10 up to 3001', '+1', inclusive(10, 300, 'eighteen'), { finalTotal: 3000 }],
    ['101 x 9.99 has no drift, and goes down', '-1', inclusive(9.99, 101, 'quarter'), { finalTotal: 1008 }],
    ['99 x 9.99 has none, and goes up', '+1', inclusive(9.99, 99, 'quarter'), { finalTotal: 990 }],
    [
      'a drift upwards excuses nothing below a step',
      '-1',
      { orderdata: [...inclusive(10, 999, 'eighteen').orderdata, item(0.96)] },
      { finalTotal: 9990 },
    ],
    [
      'a charge sees the one before',
      '',
      { orderdata: [item(100)], extrachargedata: [charge(10), charge(10)] },
      { totalExtracharge: 21 },
    ],
    [
      'charges on the base, with and without item discounts, one taxed',
      '',
      {
        orderdata: [discounted(item(100, ten), '0')],
        extrachargedata: [charge(10, { applyon: '2' }), charge(10, { applyon: '0', ...ten })],
      },
      { totalExtracharge: 20, totalItemDiscount: 10, taxTotal: 9, finalTotal: 119 },
    ],
    [
      'promotions',
      '',
      { orderdata: [discounted(item(100, ten), '1'), discounted(item(100, ten), '2')] },
      { basepriceTotal: 190, totalPromoDiscount: 20, totalItemDiscount: 0, finalTotal: 198 },
    ],
    [
      'an order discount leaves a paid surcharge out',
      '',
      {
        orderdata: [item(100, ten)],
        paymentdata: [payment(50, 2)],
        discountdata: [discount(10, { discount_apply_on: '1' })],
      },
      { totalDiscount: 11, totalExtracharge: 2, finalTotal: 101, baldue: 51 },
    ],
    [
      'a capped reward keeps its amount',
      '',
      {
        orderdata: [item(100)],
        discountdata: [{ ...discount(50), loyalty: {}, max_discount: 5, discountamount: 5 }],
      },
      { finalTotal: 95 },
    ],
    [
      'a split line',
      '',
      { orderdata: [item(100, { quantity: 2 }, { devideBy: 2 })] },
      { basepriceTotal: 100, finalTotal: 100 },
    ],
    [
      'void kinds',
      '',
      {
        orderdata: ([1, 2, 3, 4] as const).map((kind) => item(10 ** kind, {}, { void: kind })),
        paymentdata: ([0, 1, 3, 6] as const).map((kind) => payment(5, 1, kind)),
      },
      { finalTotal: 10_101, totalPaid: 5 },
    ],
  ])('%s', (_, rule, parts, expected) => {
    const order = orderOf(parts);
    const totals = calculator(rule).calculateOrderAmount(order);
    expect(totals).toMatchObject(expected);
    // One line holds both the round-off by the rule and the hidden difference, so the stored
    // amount must equal their sum.
    expect(order.roundoff.map((line) => line.amount)).toEqual([
      (totals.roundoffTotal + totals.hiddenRoundOff).toFixed(4),
    ]);
  });

  it('keeps the rule it began with, and marks saved parts only when their amounts change', () => {
    const order = orderOf({ ...served(), discountdata: [discount(10)] });
    calculator('+1').calculateOrderAmount(order);
    const parts = () => [order.extrachargedata[0], order.discountdata[0], order.roundoff[0]];
    // The id marks charge and discount as saved, which their change marks depend on; the round-off
    // line is marked without it.
    for (const part of parts()) Object.assign(part, { foliodetailunkid: '9', updated: 0 });

    // 115.5 less 10 is 105.5. The order keeps "+1" on its round-off line, so the result is 106
    // although this calculator was given "-1".
    expect(calculator('-1').calculateOrderAmount(order).finalTotal).toBe(106);
    expect(parts().map((part) => part.updated)).toEqual([0, 0, 0]);
    // A second dish brings 220 with tax, a charge of 11 and a discount of 20. The sum of 211 is
    // whole, so the round-off drops from 0.5 to 0 and all three parts change.
    model.addQuantity(order.orderdata[0], 1);
    calculator().calculateOrderAmount(order);
    expect(parts().map((part) => part.updated)).toEqual([1, 1, 1]);
  });

  it.each([
    ['fixed', '', '1', '1', 25, 'INR', 25],
    ['fixed, rounded by the rule', '+1', '1', '1', 24.2, 'INR', 25],
    ['of the tender', '', '1', '0', 2.5, 'INR', 1.25],
    ['of a foreign tender', '', '1', '0', 2, 'EUR', 90],
    ['without a charge', '', '9', '1', 25, 'INR', undefined],
  ])(
    'surcharge %s',
    (_, rule, extrachargeunkid, extrachargetype, extrachargepercent, currencyunkid, total) => {
      const order = orderOf({ orderdata: [item(100)] });
      // The first run creates the round-off line. The surcharge is rounded by the rule on that
      // line before the order itself is rounded, so without this run 24.2 would find no rule
      // there.
      calculator(rule).calculateOrderAmount(order);
      const totals = calculator(rule).calculateOrderAmount(order, {
        objPayment: { extrachargeunkid, extrachargetype, extrachargepercent },
        objScreen: { moneytender: '50', currencyunkid, basecurrencyunkid: 'INR' },
      });
      // An unknown charge id leaves surChargeData empty, hence the undefined total and a final
      // total of 100.
      expect([totals.surChargeData.total, totals.finalTotal]).toEqual([total, 100 + (total ?? 0)]);
    },
  );
});

// The number is how many steps make one unit, and the sign forces the direction: "2" rounds to
// halves, "20" to 0.05, "-1" down to whole units. 1.1 and 4.35 already sit on a hundredth, but
// times 100 they miss the whole number in binary, so plain rounding up or down would move them.
it.each([
  [115.3, '2', '115.5000'],
  [115.25, '2', '115.5000'],
  [115.9, '-1', '115.0000'],
  [1.1, '+100', '1.1000'],
  [4.35, '-100', '4.3500'],
  [10.025, '20', '10.0500'],
  [115.45678, '', '115.4568'],
  [115.4, '0', '115.4000'],
])('%d by the rule "%s" is %s', (value, rule, expected) => {
  expect(calculator().calculateRoundOff(value, rule)).toBe(expected);
});

it.each<[string, ChargeRate, number, number]>([
  ['percent of the running total', chargeOf(10), 25, 25],
  ['percent of the base', chargeOf(10, { applyon: '2', ...ten }), 20, 22],
  ['fixed, in the percent field', chargeOf(30, { extrachargetype: '0' }), 30, 30],
  [
    'fixed, inclusive',
    chargeOf(30, { extrachargetype: '0', rate: '11', israteinclusive: '1', ...ten }),
    10,
    11,
  ],
])('an extra charge: %s', (_, row, rate, total) => {
  // The running total is 250 and the base 200, so 10% gives 25 or 20. In the inclusive case the
  // rate of 11 wins over the percent field's 30 and splits into 10 plus 1 tax.
  expect(calculator().calculateExtracharge(row, 250, 200)).toMatchObject({
    rate,
    total,
    isnew: -1,
    updated: 0,
  });
});

it("adds the outlet's automatic charges in their order", () => {
  const order = orderOf({ orderdata: [item(89)] });
  calculator().applyAutoExtracharge(order);
  // Needed because automatic charges are added with zero totals. The fixed 11 brings 89 to 100,
  // and 5% of that is 5, which holds only if the charges keep the listed order.
  calculator().calculateOrderAmount(order);
  expect(order.extrachargedata.map((line) => line.total)).toEqual([11, 5]);
});

describe('findOrderTotal', () => {
  const roundoff = (kind: VoidKind) => [
    { amount: '0.0100', void: kind, time: '', userunkid: '', itemno: '', hash_code: 1, updated: 0 as const },
  ];
  const source = { productunkid: '2', product_name: 'Ice', modifieritemtranunkid: '1', price: 10, ...ten };
  // Two modifiers at 10 that differ only in this flag; just one of them adds its price and tax,
  // which gives 11 rather than 22.
  const modifiers = ['0', '1'].map((applyrateonsale) =>
    model.prepareModifierItem({ ...source, applyrateonsale }, 1),
  );

  // Void kinds count differently here: a line of kind 2 adds nothing, while calculateOrderAmount
  // includes it, and a voided round-off still adds its 0.01. For the split line the total price of
  // 30 is divided by 3, while the tax of 1 is taken as it stands.
  it.each<[string, Partial<OrderRecord>, Partial<OrderTotals>]>([
    ['nothing', {}, { finalTotal: 0, baldue: 0, taxTotal: 0 }],
    ['a voided round-off', { roundoff: roundoff(1) }, { finalTotal: 0.01 }],
    [
      'a split line',
      { orderdata: [item(10, ten, { devideBy: 3, totalprice: 30 })] },
      { finalTotal: 10, taxTotal: 1 },
    ],
    ['a line of a voided order', { orderdata: [item(10, {}, { void: 2 })] }, { finalTotal: 0 }],
    [
      'a free and a charged modifier',
      { orderdata: [item(0, { modifier: modifiers })] },
      { basepriceTotal: 10, taxTotal: 1, finalTotal: 11 },
    ],
    ['a surcharge', { paymentdata: [payment(1, 2)] }, { finalTotal: 2, totalExtracharge: 2, baldue: 1 }],
    [
      'only the round-off due',
      { orderdata: [item(7)], paymentdata: [payment(7)], roundoff: roundoff(0) },
      { baldue: 0.01 },
    ],
  ])('%s', (_, parts, expected) => {
    expect(findOrderTotal(parts)).toMatchObject(expected);
  });
});
