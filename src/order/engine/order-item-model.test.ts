/*
 * Checks how `OrderItemModel` builds lines, prices them again after a discount, exemption or
 * change of quantity, marks them for saving and finds matching ones. The helpers build lines
 * through the model itself on a test master, then add discounts or put the lines into a saved or
 * split state. `give` and `split` do not reprice, so a test has to call the model before it reads
 * new totals. Several cases price a line twice, to show that a second run starts from the ordered
 * price and not from its own result.
 */
import { DiscountCalculator, type ChosenDiscount } from './discount-calculator.ts';
import { OrderItemModel, type ItemSource, type ModifierSource } from './order-item-model.ts';
import type { ModifierLine, OrderItemLine } from './order-record.ts';
import { discountOf, NOW, taxRate, testMaster } from './testing/master.fixture.ts';

/**
 * The 10 % rate is frozen, so code that wrote a line's tax amounts into the master's own rate
 * would throw here. In `mixed` the 5 % tax may not be exempted.
 */
const groups = {
  ten: [Object.freeze(taxRate('1', 10))],
  five: [taxRate('2', 5)],
  mixed: [taxRate('1', 10), taxRate('2', 5, { can_exempt: '0' })],
};
const master = testMaster(groups, {
  // Product 1 has an optional modifier group without hours and a forced one on offer from 18:00 to
  // 22:00; other products have none.
  modifierRules: (id) =>
    id === '1'
      ? [{ isforcemodifier: 0 }, { isforcemodifier: 1, active_time_from: '18:00', active_time_to: '22:00' }]
      : [],
});
const model = new OrderItemModel(master);
const ten = { taxgroupunkid: 'ten' };
const inclusive = { taxgroupunkid: 'ten', israteinclusive: '1' };
/**
 * Ten percent off: kind 0 is an ordinary discount, 1 a promotion that lowers the base price, 2 a
 * promotion shown as a discount.
 */
const promo = (kind: number) => discountOf(10, { ispromodiscount: String(kind) });
/**
 * Starts as a percentage, although its type is that of an amount; the first pricing turns it into
 * an amount per unit.
 */
const prorated = (percent: number) => discountOf(percent, { discount_type: '0', isprorate_amount: 1 });

/**
 * Without a tax group in `more` the line is untaxed.
 */
function item(price: number, quantity = 1, more: Partial<ItemSource> = {}): OrderItemLine {
  return model.prepareItem({ productunkid: '1', product_name: 'Dish', price, quantity, ...more });
}

function modifier(price: number, parentQuantity = 1, more: Partial<ModifierSource> = {}): ModifierLine {
  const source = { productunkid: '2', product_name: 'Cheese', modifieritemtranunkid: 'x', price };
  return model.prepareModifierItem({ ...source, ...more }, parentQuantity, 1);
}

/**
 * Adds discounts as the calculator makes them, but leaves the line's totals alone. An item line is
 * told from a modifier by its `modifier` list.
 */
function give<T extends OrderItemLine | ModifierLine>(line: T, ...discounts: ChosenDiscount[]): T {
  const calculator = new DiscountCalculator(master);
  line.discount.push(
    ...discounts.map((one) => calculator.calculateItemDiscount(one, line, !('modifier' in line))),
  );
  return line;
}

/**
 * Puts a line into the state of one that was stored: no part is marked as changed, and the line,
 * its modifiers, taxes and discounts have an id. A different `oldquantity` stands for a quantity
 * changed since then.
 */
function saved(line: OrderItemLine, oldquantity = line.quantity): OrderItemLine {
  for (const part of [line, ...line.modifier].flatMap((sold) => [sold, ...sold.tax, ...sold.discount])) {
    Object.assign(part, { updated: 0, foliodetailunkid: '55' });
  }
  return Object.assign(line, { addFlag: 1, oldquantity });
}

const split = (line: OrderItemLine, devideBy: number) => Object.assign(line, { devideBy });
/**
 * Amounts are compared as text with their four places; a line without taxes gives an empty string.
 */
const taxOf = (line: OrderItemLine | ModifierLine) => line.tax.map((tax) => tax.taxTotal).join(' ');

describe('building', () => {
  // Columns are base price, tax and total. Inclusive: 3 × 100 holds 10 % tax, so the net is
  // 272.7273, or 90.9091 a unit, and 27.2727 tax brings it back to 300. Weighed: 19.99 × 0.375 is
  // 7.49625, and with 0.7496 tax it rounds to 8.2459. An unknown group has no taxes, so the
  // inclusive price stays at 100.
  it.each<[string, OrderItemLine, number, string, number]>([
    ['untaxed', item(50), 50, '', 50],
    ['inclusive', item(100, 3, inclusive), 90.9091, '27.2727', 300],
    ['inclusive, unknown group', item(100, 3, { ...inclusive, taxgroupunkid: 'gone' }), 100, '', 300],
    ['weighed', item(19.99, 0.375, ten), 19.99, '0.7496', 8.2459],
  ])('an item: %s', (_, line, baseprice, tax, total) => {
    expect(line).toMatchObject({
      baseprice,
      totalprice: total,
      prediscountprice: total,
      apply_rate: line.price,
    });
    expect(taxOf(line)).toBe(tax);
  });

  // The total covers the modifier on the whole item quantity: 22 inclusive on three items is 66,
  // which is 60 net and 6 tax, so `price` becomes 20. `totalprice` of a modifier is its ordered
  // unit price, not a sum, which is why it equals `apply_rate`.
  it.each<[string, ModifierLine, number, string, number]>([
    ['taxed, on two items', modifier(20, 2, { taxgroupunkid: 'five' }), 20, '2.0000', 42],
    ['free', modifier(0, 1, ten), 0, '0.0000', 0],
    ['inclusive, on three items', modifier(22, 3, inclusive), 20, '6.0000', 66],
    ['inclusive without taxes', modifier(20, 3, { israteinclusive: '1' }), 20, '', 60],
  ])('a modifier: %s', (_, line, price, tax, totalmodprice) => {
    expect(line).toMatchObject({
      price,
      totalmodprice,
      quantity: 1,
      totalprice: line.apply_rate,
      addFlag: 0,
    });
    expect(taxOf(line)).toBe(tax);
  });

  it('takes two fields of a modifier from other names', () => {
    const line = modifier(1, 1, { isdiscountable: '1', kot_deviceunkid: '4' });
    expect(line).toMatchObject({ discountable: '1', kotunkid: '4' });
  });

  it('rebuilds a saved line as a new, undivided one that shares nothing with it', () => {
    const old = split(saved(give(item(100, 2, { ...ten, modifier: [modifier(5, 2, ten)] }), promo(0))), 2);
    // A snapshot taken before the rebuild. Changing the new line afterwards would show up in the
    // old one if they shared a tax, discount or modifier.
    const before = structuredClone(old);
    const line = model.prepareItem(old);
    // Two at 100 less 10 % are 180, plus 18 tax gives 198. Before the discount it was 200 plus 20.
    // The divisor 2 of the old line is gone.
    expect(line).toMatchObject({
      devideBy: 1,
      addFlag: 0,
      itemorderid: '',
      totalprice: 198,
      prediscountprice: 220,
    });
    expect(line.foliodetailunkid).toBeUndefined();
    model.addQuantity(line, 1);
    expect(old).toEqual(before);
  });
});

describe('recalculation', () => {
  // Columns are base price, amount of the first discount, tax and total. Discount and tax are
  // those of this order's share, the total is that of the whole line: split in two, 2 × 100 shows
  // 10.0000 tax but a total of 220. An ordinary discount comes after promotions even when listed
  // first: 100 becomes 90, then 9 off leaves 81.
  it.each<[string, OrderItemLine, number, number | undefined, string, number]>([
    ['ordinary', give(item(100, 2, ten), promo(0)), 100, 20, '18.0000', 198],
    ['promotion in the price', give(item(100, 1, ten), promo(1)), 90, 10, '9.0000', 99],
    ['promotion shown', give(item(100, 1, ten), promo(2)), 100, 10, '9.0000', 99],
    ['ordinary after a promotion', give(item(100), promo(0), promo(1)), 90, 9, '', 81],
    ['inclusive', give(item(110, 1, inclusive), promo(0)), 100, 10, '9.0000', 99],
    ['inclusive without taxes', give(item(100, 2, { israteinclusive: '1' }), promo(2)), 100, 20, '', 180],
    ['fixed per unit', give(item(100, 3), discountOf(5, { discount_type: '0' })), 100, 15, '', 285],
    ['pro-rated', give(item(100), prorated(10)), 100, 10, '', 90],
    ['pro-rated on two', give(item(60, 2), prorated(30)), 60, 36, '', 84],
    ['split', split(item(100, 2, ten), 2), 100, undefined, '10.0000', 220],
    ['split, inclusive', split(item(110, 2, inclusive), 2), 100, undefined, '10.0000', 220],
    ['split, promotion shown', give(split(item(100, 2, ten), 2), promo(2)), 100, 10, '9.0000', 198],
  ])('of an item, twice: %s', (_, line, base, discount, tax, total) => {
    // Pricing from the lowered base price would take a promotion off again in the second turn: 90
    // would become 81.
    for (const turn of [1, 2]) {
      model.processItemDiscount(line);
      const result = [line.baseprice, line.discount[0]?.discountamount, taxOf(line), line.totalprice];
      expect(result, `turn ${turn}`).toEqual([base, discount, tax, total]);
    }
  });

  // Units are the modifier's quantity times that of its item. Pro-rated: 2 × 3 × 20 is 120, less
  // 12 leaves 108. In the price: 2 × 20 less 4 leaves 36, or 18 a unit, and the second turn must
  // still start from 20.
  it.each<[string, ChosenDiscount, number, number, number, number, number]>([
    ['ordinary on three items', promo(0), 1, 3, 20, 6, 54],
    ['in the price, chosen twice', promo(1), 2, 1, 18, 4, 36],
    ['shown, on three items', promo(2), 1, 3, 20, 6, 54],
    ['pro-rated, twice on three items', prorated(10), 2, 3, 20, 12, 108],
  ])('of a modifier at 20, twice: %s', (_, discount, quantity, parentQuantity, price, amount, total) => {
    const line = give({ ...modifier(20, parentQuantity), quantity }, discount);
    for (const turn of [1, 2]) {
      model.processItemDiscount(line, true, parentQuantity, 1);
      const result = [line.price, line.discount[0].discountamount, line.totalmodprice];
      expect(result, `turn ${turn}`).toEqual([price, amount, total]);
    }
  });

  // 30 % of 60 is 18 a unit. With the flag cleared, the next pricing takes 18 × 2 and not 18
  // percent.
  it('keeps a pro-rated discount as an amount per unit', () => {
    const line = model.processItemDiscount(give(item(60, 2), prorated(30)));
    expect(line.discount[0]).toMatchObject({ discountvalue: 18, isprorate_amount: 0 });
  });

  // The voided promotion no longer lowers the price, so the total goes back to 100, yet its
  // recorded amount of 10 stays. The voided line is not repriced either, or five units would make
  // 500.
  it('leaves voided discounts and voided lines as they are', () => {
    const line = model.processItemDiscount(give(item(100), promo(1)));
    line.discount[0].void = 1;
    expect(model.processItemDiscount(line)).toMatchObject({
      totalprice: 100,
      discount: [{ discountamount: 10 }],
    });
    expect(model.processItemDiscount({ ...line, void: 1, quantity: 5 }).totalprice).toBe(100);
  });

  // After the discount 90 remains. With the 10 % tax exempted, only the 5 % tax is added, 4.50;
  // with the exemption skipped both are, 13.50.
  it.each([
    [false, [1, 0], 94.5],
    [true, [0, 0], 103.5],
  ])('an exempting discount, exemption skipped: %s', (skip, exempt, total) => {
    const line = give(item(100, 1, { taxgroupunkid: 'mixed' }), discountOf(10, { istaxexempted: '1' }));
    model.processItemDiscount(line, false, 1, 1, skip);
    expect([line.tax.map((tax) => tax.isexempt), line.totalprice]).toEqual([exempt, total]);
  });

  it('exempts a tax and takes that back', () => {
    const line = item(100, 1, ten);
    model.exemptItemTax('d1', 1, line);
    expect(line).toMatchObject({ totalprice: 100, updated: 1, modified_time: NOW });
    model.exemptItemTax('d1', 0, line);
    expect(line.totalprice).toBe(110);
    expect(model.voidTax(line, 0).totalprice).toBe(100);
  });

  // The base price of 22 inclusive is 20, so two without tax are 40. Charging the tax again would
  // give 44.
  it('does not charge the exempt tax of an inclusive modifier again when the quantity changes', () => {
    const line = item(100, 1, { modifier: [modifier(22, 1, inclusive)] });
    model.exemptItemTax('d1', 1, line.modifier[0], true, 1);
    model.addQuantity(line, 1);
    expect(line.modifier[0].totalmodprice).toBe(40);
  });

  // This order's share is half a modifier: 10 with 1 tax. The total is for the undivided line, 20
  // plus twice that tax.
  it("charges a modifier's tax again for this order's share of a split line", () => {
    const [half] = item(100, 1, { modifier: [modifier(20, 1, ten)] }).modifier;
    for (const exempt of [1, 0]) model.exemptItemTax('d1', exempt, half, true, 1, 2);
    expect(half).toMatchObject({ totalmodprice: 22, tax: [{ taxTotal: '1.0000' }] });
  });

  // 5 and 2 count. The 3 is already in the base price, and the 4 belongs to a voided discount.
  it('counts the live discounts that the base price does not hold', () => {
    const { discount } = give(item(100), promo(0), promo(1), promo(2), promo(0));
    [5, 3, 2, 4].forEach((amount, index) => (discount[index].discountamount = amount));
    discount[3].void = 1;
    expect(model.countItemDiscount(discount)).toBe(7);
  });
});

describe('quantities and markers', () => {
  const full = () =>
    saved(give(item(10, 3, { ...ten, modifier: [give(modifier(2, 3, ten), promo(0))] }), promo(0)));
  // The order is item, its tax, its discount, then the same three for the modifier; the expected
  // flags below follow it.
  const partsOf = (line: OrderItemLine) =>
    [line, ...line.modifier].flatMap((sold) => [sold, ...sold.tax, ...sold.discount]);

  // Adding gives the quantity less the saved one, even below zero: 4 - 5 is -1. Removing one of
  // three saved gives 0 and not -1. The row with 0.1 and 0.2 demands exactly 0.3, which plain
  // floating-point addition misses.
  it.each([
    [3, 3, 2, 5, 2],
    [3, 3, -1, 2, 0],
    [1.5, 0, -0.25, 1.25, 1.25],
    [0.1, 0, 0.2, 0.3, 0.3],
    [3, 5, 1, 4, -1],
  ])(
    '%d, saved as %d, changed by %d is %d with %d for the kitchen',
    (from, old, change, quantity, difference) => {
      const line = saved(item(10, from), old);
      if (change > 0) model.addQuantity(line, change);
      else model.removeQuantity(line, -change);
      expect(line).toMatchObject({ quantity, difference, totalprice: quantity * 10, modifiedBy: '7' });
    },
  );

  // Five units: the item is 50 less 5 plus 4.50 tax, the modifier 10 less 1 plus 0.90. Six flags
  // stand for the six parts.
  it('reprices and marks every part of a line whose quantity changed', () => {
    const line = full();
    model.addQuantity(line, 2);
    expect(partsOf(line).map((part) => part.updated)).toEqual([1, 1, 1, 1, 1, 1]);
    expect([line.totalprice, line.modifier[0].totalmodprice]).toEqual([49.5, 9.9]);
  });

  // Voided parts get -1 and the others 1: the item, its voided discount and the modifier that
  // takes over void kind 3. Taxes and the modifier's live discount are marked as changed.
  it('voids the modifiers with their item', () => {
    const line = Object.assign(full(), { void: 3 });
    line.discount[0].void = 1;
    model.updateItemFlag(line);
    expect(partsOf(line).map((part) => part.updated)).toEqual([-1, 1, -1, -1, 1, 1]);
    expect(line.modifier[0].void).toBe(3);
  });

  it('takes all ids off a copy and gives each part a code of its own', () => {
    const line = Object.assign(full(), { parentunkid: '8' });
    // Read before the call, so that old and new codes can be compared: six of each make twelve
    // different ones. The ids are looked for with `in`, because the key itself has to be gone.
    const codes = partsOf(line).map((part) => part.hash_code);
    const parts = partsOf(model.removeFoliodetailIds(line));
    expect(parts.filter((part) => 'foliodetailunkid' in part)).toEqual([]);
    expect(new Set([...codes, ...parts.map((part) => part.hash_code)]).size).toBe(12);
    expect(line.parentunkid).toBe('8');
  });
});

describe('matching', () => {
  const dish = (more: Partial<OrderItemLine> = {}) => ({
    ...item(10, 1, { ...ten, courseunkid: '1' }),
    ...more,
  });
  const [x, y] = [modifier(1), modifier(1, 1, { modifieritemtranunkid: 'y' })];
  const voidedDiscount = give(dish(), promo(0)).discount.map((one) => ({ ...one, void: 1 as const }));
  // Type 7 has no set of tests, so it finds nothing and is missing from the expected lists.
  const RECEIPT_TYPES = [0, 1, 2, 3, 7];

  // The two lists hold the receipt types for which a line still matches despite the difference:
  // first for merging, then for the voided part. A seat counts for types 0 and 1, a course for 0
  // and 3. The ordered price matters only to voided parts, and there type 3 compares the base
  // price instead.
  it.each<[string, Partial<OrderItemLine>, number[], number[]]>([
    ['nothing', {}, [0, 1, 2, 3], [0, 1, 2, 3]],
    ['course', { courseunkid: '2' }, [1, 2], [1, 2]],
    ['seat', { pax: 2 }, [2, 3], [2, 3]],
    ['name', { product_name: 'Other' }, [], [1, 2, 3]],
    ['remark', { remark: 'No garlic' }, [], [0, 1, 2, 3]],
    ['ordered price', { price: 11 }, [0, 1, 2, 3], [3]],
    ['base price', { baseprice: 11 }, [], [0, 1, 2]],
    ['divisor', { devideBy: 2 }, [], []],
    ['a voided discount', { discount: voidedDiscount }, [], []],
    ['an exemption', { tax: [{ ...dish().tax[0], isexempt: 1 }] }, [], []],
    ['a modifier', { modifier: [x] }, [], []],
    ['what the scales say', { ask_qty: '1', soldbyweight: '1' }, [], [0, 1, 2, 3]],
  ])('lines that differ in %s', (_, difference, merging, belonging) => {
    // The voided line with `addFlag` 1 comes first and must be passed over by both searches: the
    // voided part is at 1, the live line at 2.
    const voidedPart = dish({ ...difference, void: 1, addFlag: -1 });
    const lines = [dish({ ...difference, void: 1, addFlag: 1 }), voidedPart, dish(difference)];
    expect(RECEIPT_TYPES.filter((type) => model.getIndexOfItem(type, lines, dish()) === 2)).toEqual(merging);
    expect(RECEIPT_TYPES.filter((type) => model.getIndexOfVoidItem(type, lines, dish()) === 1)).toEqual(
      belonging,
    );
  });

  // Pairing ignores the void flag, so both lines look alike at first; the comparison of live
  // modifiers, none against one, then rules out the merge. The search for a voided part has no
  // such step.
  it('merges into no line whose modifier was voided, but still finds a voided part by its modifiers', () => {
    const [whole, without] = [x, { ...x, void: 1 as const }].map((modifier) => ({
      ...dish(),
      modifier: [modifier],
    }));
    expect(model.getIndexOfItem(2, [without, whole], whole)).toBe(1);
    expect(model.getIndexOfVoidItem(2, [{ ...without, void: 1, addFlag: -1 }], whole)).toBe(0);
  });

  // The second pair would pass if one entry could be matched twice, since x is found in both
  // places.
  it('matches modifiers one to one, in any order', () => {
    expect(model.checkModifierIsSame([x, y], [y, x])).toBe(true);
    expect(model.checkModifierIsSame([x, x], [x, y])).toBe(false);
    expect(model.checkModifierIsSame([x], [{ ...x, short_name: 'No' }])).toBe(false);
  });

  // The fixture's time lies outside the hours of the forced group, so product 1 has modifiers but
  // no forced ones.
  it('counts only the modifier groups that are on offer now', () => {
    const answers = [
      model.checkModifierForItem('1'),
      model.checkForceModifiers('1'),
      model.checkModifierForItem('2'),
    ];
    expect(answers).toEqual([true, false, false]);
  });
});
