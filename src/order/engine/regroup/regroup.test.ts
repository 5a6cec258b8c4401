/*
 * Checks that splitting, merging and transferring orders neither loses nor invents dishes and
 * money. Orders are built with small helpers, given ids as if saved, and passed to the regrouper;
 * the resulting set is then compared with the sources by quantity and by billed total. The editor
 * for splits and transfers is tested by itself and as the supplier of the parts that the regrouper
 * takes. Fixed cases pin single rules with numbers that can be worked out by hand, and a seeded
 * random run at the end checks the same sums over many shops and orders.
 */
import { deepStrictEqual, ok } from 'node:assert';
import { num } from '../amounts.ts';
import { DiscountCalculator } from '../discount-calculator.ts';
import { isLive } from '../line-facts.ts';
import { OrderItemModel } from '../order-item-model.ts';
import type { DeviceMaster } from '../order-master.ts';
import {
  ABSORBED,
  type ItemDiscountLine,
  type OrderItemLine,
  type OrderRecord,
  ReceiptType,
} from '../order-record.ts';
import { OrderTotalsCalculator } from '../order-totals.ts';
import { Fraction } from '../testing/fraction.fixture.ts';
import { chargeOf, discountOf, orderOf, taxRate, testMaster } from '../testing/master.fixture.ts';
import {
  buildOrder,
  Random,
  randomPlan,
  randomShop,
  seedOf,
  times,
  UNTIMED,
} from '../testing/random-order.fixture.ts';
import { rewardsOn, rewardsOnBill } from '../rewards.ts';
import { OrderDivision } from './order-division.ts';
import { soldLinesOf } from './portions.ts';
import { Regrouper, setOf, type SplitMergeTransferSet } from './regrouper.ts';

const master = testMaster({ vat: [taxRate('1', 18)], ten: [taxRate('2', 10)] });
const regrouper = new Regrouper(master);
const totals = new OrderTotalsCalculator(master);
/**
 * Shared by all tests in the file, so no two saved orders or lines get the same id unless a test
 * sets it.
 */
let lastId = 0;

/** As the back office returns it. */
function saved(order: OrderRecord): OrderRecord {
  // Both ids carry the same number, because the template for the key reads the counter just after
  // it was raised.
  Object.assign(order.guestdata, { foliounkid: `${++lastId}`, guestunkid: `key${lastId}` });
  for (const line of order.orderdata) {
    Object.assign(line, { foliodetailunkid: `${++lastId}`, oldquantity: line.quantity, addFlag: 1 });
  }
  return order;
}

/**
 * A unit costs 10 plus 10 % tax, so 11 in all. What is in `more` is laid over the line after
 * pricing, so a divisor, seat or void given there leaves the amounts as they were.
 */
function line(quantity: number, more: Partial<OrderItemLine> = {}): OrderItemLine {
  const source = { productunkid: '1', product_name: 'Soup', price: 10, taxgroupunkid: 'ten', quantity };
  return { ...new OrderItemModel(master).prepareItem(source), ...more };
}

const orderWith = (...orderdata: OrderItemLine[]) => saved(orderOf({ orderdata }));
/**
 * The orders that remain in use: a set also holds the absorbed sources, which would count the same
 * dishes twice.
 */
const made = (set: SplitMergeTransferSet) =>
  Object.values(set).filter(({ guestdata }) => guestdata.updated !== ABSORBED);
const billed = (order: OrderRecord) => totals.calculateOrderAmount(order).finalTotal;
/**
 * Type "2" makes the charge an amount, but `more` comes last and can override it.
 */
const fixedCharge = (rate: number, more = {}) =>
  totals.calculateExtracharge(chargeOf(rate, { extrachargetype: '2', ...more }), 0, 0);
const orderDiscount = (value: number, more = {}) =>
  new DiscountCalculator(master).calculateOrderDiscount(discountOf(value, more), [], 0, 0);

test('saved orders to which two terminals have given one key all stay in the set, beside a new one', () => {
  const [first, second, fresh] = [orderWith(line(1)), orderWith(line(2)), orderOf({ orderdata: [line(3)] })];
  // Replaces the distinct keys from `saved`. In a plain map by key, one of the three orders would
  // overwrite the other two.
  for (const { guestdata } of [first, second, fresh]) guestdata.guestunkid = '1798000000';
  const set = setOf([first, second, fresh]);
  expect(new Set(Object.values(set))).toEqual(new Set([first, second, fresh]));
  expect(set['1798000000']).toBe(fresh);

  // Both sources have to be marked as absorbed. If one had displaced the other in the set, its
  // dishes would stay billed beside the merged order.
  const merged = Object.values(regrouper.merge(first, [second], 0));
  expect(merged.filter(({ guestdata }) => guestdata.updated === ABSORBED)).toHaveLength(2);
});

// The split by quantity gets its source without lines and the same parts twice, since this test
// looks at nothing but the header data that the new orders take over.
it.each<[string, (order: OrderRecord) => SplitMergeTransferSet]>([
  ['split into halves', (order) => regrouper.splitOrderEqually(order, 2)],
  ['split by quantity', ({ guestdata, ...parts }) => regrouper.split(orderOf({ guestdata }), [parts, parts])],
  ['merge', (order) => regrouper.merge(order, [orderWith(line(1))], 0)],
])('after a %s nobody takes the new orders for the one that was paid and printed before', (_, regroup) => {
  const order = orderWith(line(2));
  const printed = { receiptno: '7', receipt_print_counter: 1, guestcheck_print_counter: 2, FISCAL: 'ok' };
  Object.assign(order.guestdata, printed);
  for (const { guestdata } of made(regroup(order))) {
    expect(guestdata).toMatchObject({ receipt_print_counter: 0, guestcheck_print_counter: 0 });
    expect(guestdata).not.toHaveProperty('receiptno');
    expect(guestdata).not.toHaveProperty('FISCAL');
  }
});

// One reward is a discount on a line and the other a discount on the whole order, and that place
// decides which of them survives.
test('a merge loses the rewards on the bills, and none on a dish', () => {
  const reward = (remark: string) => ({ ...orderDiscount(5), remark, loyalty: 'x' });
  const free = orderWith(line(1, { discount: [reward('Free soup') as object as ItemDiscountLine] }));
  const cheap = { ...orderWith(line(2)), discountdata: [reward('Welcome back')] };
  expect([free, cheap].flatMap(rewardsOnBill)).toMatchObject([{ remark: 'Welcome back' }]);
  const merged = made(regrouper.merge(free, [cheap], ReceiptType.plain));
  expect(merged.flatMap(rewardsOn)).toMatchObject([{ remark: 'Free soup' }]);
});

it.each<[string, (order: OrderRecord) => OrderRecord[]]>([
  ['an equal split', (order) => made(regrouper.splitOrderEqually(order, 2))],
  [
    'a split by quantity',
    (order) =>
      made(
        regrouper.split(
          order,
          order.orderdata.map((one) => ({ ...order, orderdata: [one] })),
        ),
      ),
  ],
  ['a transfer', (order) => regrouper.transfer(order, orderOf(), [order.orderdata[1]]) as OrderRecord[]],
])('after %s the orders together have the discount on as much as was approved', (_, regroup) => {
  // The two lines come to 10 and 30 before tax, so 40 is a discount approved on everything and 10
  // one approved on a part. The transfer moves the line worth 30.
  const order = orderWith(line(1), line(3, { product_name: 'Stew' }));
  const sumOf = (orders: OrderRecord[]) =>
    orders.reduce((sum, { discountdata }) => sum + num(discountdata[0].calculateon), 0);
  for (const approvedOn of [40, 10]) {
    // The limit has to be shared out among the results: if each order kept the full 10, two orders
    // would have the discount on 20.
    order.discountdata = [{ ...orderDiscount(50), calculateon: approvedOn }];
    expect(sumOf(regroup(order))).toBe(approvedOn);
  }
});

describe('an equal split', () => {
  it('gives each order its own key, its own parts and its share of every amount', () => {
    // The ten dishes come to 110 with tax, and the void line must add nothing. With the charge of
    // 40, less 20 and less 10 % of the 100 before tax, the bill is 120.
    const order = orderWith(line(10), line(1, { void: 1 }));
    order.extrachargedata = [fixedCharge(40)];
    order.discountdata = [orderDiscount(20, { discount_type: '2' }), orderDiscount(10)];
    expect(billed(order)).toBe(120);

    const set = regrouper.splitOrderEqually(order, 4);

    // The source stays in the set under its own key, voided, with the number of orders it was
    // split into.
    expect(set[order.guestdata.guestunkid].guestdata).toMatchObject({ updated: -1, isvoid: 1, splitby: 4 });
    expect(made(set).map(billed)).toEqual([30, 30, 30, 30]);
    const [first, second] = made(set);
    // The line keeps its quantity of 10 and its total of 110, and the divisor says that a quarter
    // is due. Tax, charge and fixed discount are divided themselves: 10 to 2.50, 40 to 10 and 20
    // to 5. The percentage stays 10, and just its amount becomes 2.50.
    expect(first).toMatchObject({
      orderdata: [{ quantity: 10, devideBy: 4, totalprice: 110, tax: [{ taxTotal: '2.5000' }] }],
      extrachargedata: [{ rate: 10, total: 10 }],
      discountdata: [{ value: 5 }, { value: 10, discountamount: '2.5000' }],
    });
    // With the old ids, a new line would pass for the line already saved on the source.
    expect(JSON.stringify(first)).not.toContain('foliodetailunkid');
    expect(first.guestdata).not.toHaveProperty('foliounkid');
    // Each order needs its own objects, or a later change to the discount of one would show up in
    // another.
    expect(first.discountdata[0]).not.toBe(second.discountdata[0]);
  });
});

describe('the split editor', () => {
  it('moves part of a charge that includes its tax without taxing it again', () => {
    const order = orderWith(line(2));
    // Of the 118, 18 is tax, so the share that can be moved has a size of 100.
    order.extrachargedata = [fixedCharge(118, { taxgroupunkid: 'vat', israteinclusive: '1' })];
    const division = new OrderDivision(master, order, 'split');
    const share = division.on('left').Extracharge[0].share!;

    // 100.01 is below the 118 entered but above the share's 100. NaN is refused because the test
    // asks whether the size is above zero, which is false for NaN.
    for (const amount of [0, -5, 100.01, NaN]) {
      division.tick(share, amount);
      expect(division.move('left')).toEqual([share]);
    }
    // A move in which every share is refused returns before it records a step.
    expect(division.canUndo).toBe(false);
    division.tick(share, 40);
    division.move('left');

    // The tax follows the rate: 60 with 10.80 stays and 40 with 7.20 moves, which together make
    // 118 again.
    expect(division.splits.map(({ Extracharge }) => Extracharge[0].part.total)).toEqual([70.8, 47.2]);
  });

  it('takes a percentage of each split before its discounts, and a capped reward only once', () => {
    const order = orderWith(line(10, { pax: 3 }), line(5, { pax: 1 }));
    const reward = { ...orderDiscount(50), loyalty: {}, max_discount: 7, discountamount: 7 };
    order.discountdata = [orderDiscount(10, { discount_apply_on: '1' }), reward];

    // Groups are sorted by seat number, so seat 1 with five dishes comes first although its line
    // is second in the order.
    const { splits } = new OrderDivision(master, order, 'split', ({ pax }) => pax);

    // 10 % is taken from 55 and from 110, tax included, and the 7 isn't subtracted first. The
    // capped reward has become a fixed amount, which goes to the first split alone; as a
    // percentage it would appear in both.
    expect(splits.map(({ Discount }) => Discount.map(({ part }) => num(part.discountamount)))).toEqual([
      [5.5, 7],
      [11],
    ]);
  });

  it('keeps other ticks at a single move, joins what comes back, and lets a reset be undone', () => {
    const division = new OrderDivision(master, orderWith(line(3), line(2)), 'split');
    const quantities = () => division.splits.map(({ items }) => items.map(({ part }) => part.quantity));
    const [first, second] = division.on('left').items.map(({ share }) => share);
    division.tick(first, 1);
    division.tick(second, 1);

    // Naming the shares leaves other ticked ones where they are. The first line stays ticked, but
    // its pending size goes back from 1 to its whole 3.
    division.move('left', [second]);
    expect([quantities(), division.pending(first)]).toEqual([[[3, 1], [1]], 3]);
    // This share isn't ticked, so all of it moves. It joins the rest of its line in place, which
    // makes the division equal to its first step again, and so there is nothing to reset.
    division.move('right', [division.on('right').items[0].share]);
    expect([quantities(), division.canReset, division.canSave]).toEqual([[[3, 2], []], false, false]);

    division.addSplit();
    // Moves the first line whole, as it is still ticked with 3, into the split just added, which
    // is now the one shown on the right.
    division.move('left');
    division.reset();
    expect([quantities(), division.shown.right]).toEqual([[[3, 2], []], 1]);
    division.undo();
    expect([quantities(), division.shown.right]).toEqual([[[2], [], [3]], 2]);
    // A new step after an undo cuts off the steps that could have been redone, here the reset.
    division.addSplit();
    expect(division.canRedo).toBe(false);
  });
});

describe('a merge', () => {
  const part = (quantity: number, devideBy: number) => line(quantity, { devideBy });
  const { plain, bySeat, byCourse } = ReceiptType;

  // Results read as quantity/divisor. A half and a quarter become 4/8 and 2/8, so 6/8: the
  // divisors are multiplied and the fraction isn't reduced, unless it comes out whole, as two
  // halves do. In the last row four halves become 2/1, the void line is dropped, and the other
  // order's two live lines stay apart.
  it.each([
    ['equal lines', [line(1)], [line(2)], bySeat, '3/1'],
    ['two seats', [line(1)], [line(2, { pax: 2 })], bySeat, '1/1 2/1'],
    ['two seats in the plain layout', [line(1)], [line(2, { pax: 2 })], plain, '3/1'],
    ['two courses', [line(1)], [line(2, { courseunkid: '9' })], byCourse, '1/1 2/1'],
    ['two waiters', [line(1)], [line(2, { waiterunkid: '9' })], plain, '1/1 2/1'],
    ['a fired and a held line', [line(1)], [line(2, { hold: 1 })], plain, '1/1 2/1'],
    ['two remarks', [line(1, { remark: 'No nuts' })], [line(2, { remark: 'Rare' })], plain, '1/1 2/1'],
    ['an unknown layout', [line(1)], [line(2)], 7, '1/1 2/1'],
    ['two halves', [part(1, 2)], [part(1, 2)], plain, '1/1'],
    ['a third and a half', [part(1, 3)], [part(1, 2)], plain, '5/6'],
    ['a half and a quarter', [part(1, 2)], [part(1, 4)], plain, '6/8'],
    ['lines that only the others have', [], [part(4, 2), line(1), line(1, { void: 1 })], plain, '2/1 1/1'],
  ])('%s', (_, own, others, layout, expected) => {
    const [merged] = made(regrouper.merge(orderWith(...own), [orderWith(...others)], layout));
    expect(merged.orderdata.map(({ quantity, devideBy }) => `${quantity}/${devideBy}`).join(' ')).toBe(
      expected,
    );
  });
});

it('carries all charges into a merge: a shared percentage on everything, another one as it was', () => {
  const [parent, child] = [orderWith(line(1)), orderWith(line(3))];
  const inPercent = (extrachargeunkid: string) =>
    totals.calculateExtracharge(chargeOf(10, { extrachargetype: '1', extrachargeunkid }), 0, 0);
  parent.extrachargedata = [inPercent('service')];
  child.extrachargedata = [inPercent('service'), inPercent('late'), fixedCharge(5)];
  const apart = billed(parent) + billed(child);
  const [merged] = made(regrouper.merge(parent, [child], ReceiptType.plain));
  // Added after the merge to tell the percentages apart: the shared one must grow with the new
  // dishes, while "late" must stay at what it came to on the child's own bill. If both grew, the
  // difference would exceed 24.20.
  merged.orderdata.push(line(2));
  expect(merged.extrachargedata).toHaveLength(3);
  // With 10 % for service on the 22.00 that the two new dishes come to.
  expect(billed(merged)).toBeCloseTo(apart + 24.2);
});

describe('a transfer', () => {
  // A copy of the saved line with its ids, in which the quantity says how much is to go.
  const moving = (source: OrderRecord, quantity: number) => [{ ...source.orderdata[0], quantity }];

  // When a part moves, the saved line keeps its id with what is left, and the moved part stays
  // behind as a void line without an id. On the target, `difference` must equal what arrived: 2 of
  // 3 when the dish joins an equal line, while a line that it can't join keeps its 0.
  it.each([
    ['part of a line to a new order', 2, [], ['2 void', '1 saved'], ['2 of 2']],
    ['a whole line', 3, [], ['3 void saved'], ['3 of 3']],
    ['to the same dish', 2, [line(1)], ['2 void', '1 saved'], ['2 of 3']],
    [
      'to the same dish with a remark',
      2,
      [line(1, { remark: 'No nuts', difference: 0 })],
      ['2 void', '1 saved'],
      ['0 of 1', '2 of 2'],
    ],
    [
      'to the same dish on another seat',
      2,
      [line(1, { pax: 2, difference: 0 })],
      ['2 void', '1 saved'],
      ['0 of 1', '2 of 2'],
    ],
  ])('%s', (_, quantity, lines, staying, forKitchen) => {
    const order = orderWith(line(3));
    const [source, target] = regrouper.transfer(
      order,
      orderWith(...lines),
      moving(order, quantity),
    ) as OrderRecord[];
    expect(
      source.orderdata.map(
        (one) => `${one.quantity}${one.void ? ' void' : ''}${one.foliodetailunkid ? ' saved' : ''}`,
      ),
    ).toEqual(staying);
    expect(target.orderdata.map((one) => `${one.difference} of ${one.quantity}`)).toEqual(forKitchen);
  });

  it('takes percentages along to a new order, which costs what the editor says, and no fixed amount', () => {
    const automaticCharges = { automaticCharges: () => '1', extraCharge: () => chargeOf(5) };
    const shop = testMaster({ ten: [taxRate('2', 10)] }, automaticCharges);
    const order = orderWith(line(3));
    // 50 % capped at 4. It must stay on the source and not be applied to the new order as another
    // percentage.
    const reward = { ...orderDiscount(50), loyalty: 'x', max_discount: 4, discountamount: 4 };
    order.discountdata = [orderDiscount(10), orderDiscount(6, { discount_type: '2' }), reward];
    const division = new OrderDivision(shop, order, 'transfer');
    division.tick(division.on('left').items[0].share, 2);
    division.move('left');
    const moved = division.on('right').parts.orderdata;

    const fresh = orderOf();
    // The automatic charge is put on the new order before the transfer. The saved order further
    // down goes without it, and so comes to a plain 33.
    new OrderTotalsCalculator(shop).applyAutoExtracharge(fresh);
    const there = (target: OrderRecord) =>
      (new Regrouper(shop).transfer(order, target, moved) as OrderRecord[]).map((one) => [
        billed(one),
        one.discountdata.map(({ value }) => value),
      ]);

    // One dish stays, at 11 with tax: less 10 % of 10, the fixed 6 and the reward's 4, that is 0.
    // The new order has two dishes at 22 plus a 5 % charge, less 10 % of 20, so 21.10. The editor
    // must show these same totals beforehand.
    const staying = [11 - 1 - 6 - 4, [10, 6, 50]];
    expect(there(fresh)).toEqual([staying, [22 * 1.05 - 2, [10]]]);
    expect(there(orderWith(line(1)))[1]).toEqual([33, []]);
    expect(
      [division.on('left'), division.on('right')].map(({ orderTotal }) => orderTotal.finalTotal),
    ).toEqual([0, 21.1]);
  });

  // 998 and 2 would make 1000, which is refused as too many. Asking for 4 of 3, or for a line that
  // has been voided, means that the source isn't what the caller took it for. The comparison as
  // text shows that nothing was half done before the refusal.
  it('changes neither order when a line would overflow, or the source no longer has that much', () => {
    const [source, target, voided] = [
      orderWith(line(3)),
      orderWith(line(998)),
      orderWith(line(3, { void: 1 })),
    ];
    const before = JSON.stringify([source, target]);
    expect(regrouper.transfer(source, target, moving(source, 2))).toBe('too many');
    expect(regrouper.transfer(source, target, moving(source, 4))).toBe('changed');
    expect(regrouper.transfer(voided, target, moving(voided, 2))).toBe('changed');
    expect(JSON.stringify([source, target])).toBe(before);
  });
});

describe('random orders', () => {
  const ORDERS = Number(process.env['RANDOM_ORDERS'] ?? 2000);
  // The seed appears in the test's name and in its errors, so a failing run can be repeated by
  // setting SEED to it.
  const seed = seedOf(process.env['SEED']);

  /** By dish, as exact fractions. */
  function quantitiesOf(orders: OrderRecord[]): Record<string, Fraction> {
    // Thirds have no exact floating-point value, so sums are kept as fractions, and the check for
    // equal quantities needs no tolerance.
    const sums: Record<string, Fraction> = {};
    for (const { productunkid, quantity, devideBy } of orders.flatMap(({ orderdata }) =>
      orderdata.filter(isLive),
    )) {
      sums[productunkid] = (sums[productunkid] ?? new Fraction(0n)).plus(
        Fraction.of(quantity).div(Fraction.of(devideBy)),
      );
    }
    return sums;
  }

  // `wholeBill` is true for the two kinds of split, where charges and order discounts must add up
  // as well. A merge drops rewards on the bill, and a transfer can add or leave behind discounts,
  // so there just the amounts on the lines are compared.
  function checkSums(shop: DeviceMaster, sources: OrderRecord[], results: OrderRecord[], wholeBill: boolean) {
    const [before, after] = [sources, results].map(quantitiesOf);
    deepStrictEqual(Object.keys(after).sort(), Object.keys(before).sort());
    for (const dish in before)
      ok(before[dish].minus(after[dish]).toNumber() === 0, `quantity of dish ${dish}`);

    const calculator = new OrderTotalsCalculator(shop);
    const [was, is] = [sources, results].map((orders) =>
      orders.map((one) => calculator.calculateOrderAmount(one)),
    );
    // Each amount is kept to 4 places, and an inclusive price has its base rounded for each unit.
    const parts = [...sources, ...results].flatMap(({ orderdata }) => orderdata.flatMap(soldLinesOf));
    const units = sources.flatMap(({ orderdata }) => orderdata).reduce((sum, one) => sum + one.quantity, 0);
    // With 6 sold lines and 2 results a split may be off by (36 + 8) / 10000, or 0.0044. Ten units
    // in a merge or transfer add 0.0070 to such a sum, because of the rounding for each unit.
    const allowance = (6 * parts.length + 4 * results.length + (wholeBill ? 0 : 7 * units)) / 1e4;
    const names = ['basepriceTotal', 'taxTotal', 'totalItemDiscount', 'totalPromoDiscount'] as const;
    for (const name of [...names, ...(wholeBill ? (['totalExtracharge', 'totalDiscount'] as const) : [])]) {
      const [a, b] = [was, is].map((all) => all.reduce((sum, one) => sum + one[name], 0));
      ok(Math.abs(a - b) <= allowance, `${name}: ${a} became ${b}`);
    }
  }

  function deal(random: Random, division: OrderDivision): void {
    const start = JSON.stringify(division.splits);
    for (let step = random.int(1, 4); step > 0; step--) {
      if (random.oneIn(4)) division.addSplit();
      const side = random.of(['left', 'left', 'right'] as const);
      const { items, Extracharge, Discount } = division.on(side);
      for (const { share } of random.some([...items, ...Extracharge, ...Discount], 3)) {
        // Percentages have no share and are passed over. The size is capped at what the share
        // holds, since `move` would refuse more.
        if (share) division.tick(share, Math.min(random.int(1, 4), share.size));
      }
      // With nothing ticked on that side this records no step, so a round may leave the division
      // as it was.
      division.move(side);
    }
    const end = JSON.stringify(division.splits);
    // Going back to the first step and forward to the last must give the same contents, amounts
    // included, and leaves the division where the moves had put it for the caller to use.
    while (division.canUndo) division.undo();
    ok(JSON.stringify(division.splits) === start, 'undo');
    while (division.canRedo) division.redo();
    ok(JSON.stringify(division.splits) === end, 'redo');
  }

  function regroupOne(random: Random, { master: base, catalog }: ReturnType<typeof randomShop>): void {
    const shop = base as DeviceMaster;
    const regrouper = new Regrouper(shop);
    const order = (undivided = true) => {
      const plan = { ...randomPlan(random, catalog), tips: [], payments: [] };
      for (const item of undivided ? plan.items : []) item.divisor = 1;
      // A tax per unit on a percentage charge is due on each bill.
      const perUnit = (id?: string | null) =>
        shop.taxGroup(id ?? '')?.taxlist.some((tax) => tax.tax_type === '1');
      plan.charges = plan.charges.filter((one) => one.extrachargetype !== '1' || !perUnit(one.taxgroupunkid));
      return saved(buildOrder(plan, shop));
    };
    const way = random.of(['equally', 'editor', 'merge', 'transfer']);
    // The merge alone gets lines that are already divided; in the other ways every divisor is set
    // to 1 first.
    const sources = times(way === 'merge' || way === 'transfer' ? 2 : 1, () => order(way !== 'merge'));
    const [first, second] = sources;
    const untouched = JSON.stringify(sources);
    let results: OrderRecord[];
    if (way === 'equally') results = made(regrouper.splitOrderEqually(first, random.int(2, 5)));
    else if (way === 'merge') results = made(regrouper.merge(first, [second], random.int(0, 3)));
    else if (way === 'editor') {
      // The remainder gives up to three first splits, and the editor makes at least two even when
      // all dishes fall into one group.
      const division = new OrderDivision(shop, first, 'split', ({ productunkid }) => num(productunkid) % 3);
      deal(random, division);
      results = made(
        regrouper.split(
          first,
          division.splits.map(({ parts }) => parts),
        ),
      );
    } else {
      const division = new OrderDivision(shop, first, 'transfer');
      deal(random, division);
      // Takes just the split shown on the right at the end. Lines dealt to other splits along the
      // way aren't passed on, so they have to remain on the source.
      results = regrouper.transfer(first, second, division.on('right').parts.orderdata) as OrderRecord[];
    }
    // Comes before the sums, so a source altered by the regrouping is reported as that and not as
    // a wrong total.
    ok(JSON.stringify(sources) === untouched, 'the sources were changed');
    checkSums(shop, sources, results, way === 'equally' || way === 'editor');
  }

  it(`${ORDERS} add up after a split, a merge or a transfer (SEED=${seed})`, UNTIMED, () => {
    const random = new Random(seed);
    // Count 0 draws another shop at once, yet this first draw uses up random numbers: without it,
    // the same seed would give different orders.
    let shop = randomShop(random);
    for (let count = 0; count < ORDERS; count++) {
      if (count % 50 === 0) shop = randomShop(random);
      try {
        regroupOne(random, shop);
      } catch (cause) {
        // Adds which order failed and under which seed, and keeps the original error as the cause.
        throw new Error(`Order ${count} of SEED=${seed}: ${String(cause)}`, { cause });
      }
    }
  });
});
