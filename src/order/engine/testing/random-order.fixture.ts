/*
 * Draws random shops and orders from a seed and turns them into calculated order records for
 * tests. `randomShop` makes the settings and the catalog, `randomPlan` picks from a catalog what
 * is ordered, and `buildOrder` runs the plan through the engine. The plan holds no results, so
 * other pricing code can work from the same one. All draws share the state of one `Random`, so
 * adding, dropping or moving a draw changes everything drawn after it for the same seed.
 * `amountsOf` reduces a finished order to one comparable text.
 */
import { DiscountCalculator, type ChosenDiscount } from '../discount-calculator.ts';
import { isLive, positionId } from '../line-facts.ts';
import { OrderItemModel, type ItemSource, type ModifierSource } from '../order-item-model.ts';
import type { OrderMaster } from '../order-master.ts';
import {
  VoidKind,
  type ChargeRate,
  type ModifierLine,
  type OrderItemLine,
  type OrderRecord,
} from '../order-record.ts';
import { OrderTotalsCalculator } from '../order-totals.ts';
import { PaymentFactory } from '../payment-factory.ts';
import { chargeOf, discountOf, orderOf, taxRate, testMaster } from './master.fixture.ts';

/** What orders are drawn from: `randomShop`'s, or a real outlet's. */
export interface Catalog {
  products: Omit<ItemSource, 'quantity'>[];
  modifiers: ModifierSource[];
  itemDiscounts: ChosenDiscount[];
  orderDiscounts: ChosenDiscount[];
  charges: ChargeRate[];
}

export interface PlannedLine<Source> {
  source: Source;
  /**
   * On a modifier this counts per unit of the dish, and the order's total for it is the product of
   * both.
   */
  quantity: number;
  discounts: ChosenDiscount[];
}

export interface PlannedItem extends PlannedLine<Catalog['products'][number]> {
  modifiers: PlannedLine<ModifierSource>[];
  /**
   * Into how many parts the line is split; its modifiers get the same divisor.
   */
  divisor: number;
  voided: boolean;
}

/** What was ordered, with no amount worked out. */
export interface OrderPlan {
  items: PlannedItem[];
  discounts: ChosenDiscount[];
  charges: ChargeRate[];
  tips: number[];
  payments: number[];
}

/** The same orders on every run, so that only a change of the code can fail them. "random" explores others. */
export function seedOf(setting = '1'): number {
  // A random seed lies between 0 and 2 ** 31 - 1; any other setting has to be the text of a
  // number.
  return setting === 'random' ? Math.floor(Math.random() * 2 ** 31) : Number(setting);
}

/** For a counted loop that waits for nothing: a time limit would only measure the machine. */
export const UNTIMED = { timeout: 0 };

/** A seeded generator (mulberry32): the same seed gives the same orders. */
export class Random {
  private state: number;

  constructor(seed: number) {
    this.state = seed;
  }

  /**
   * Both ends can come up. The bits become a fraction from 0 to just under 1, so with 1 to 6 a
   * fraction of 0.5 gives 1 + floor(3) = 4. A range of one value still uses up a draw.
   */
  int(from: number, to: number): number {
    // `| 0` wraps the sum to 32 bits; without it the state would grow until additions lost their
    // low digits.
    const state = (this.state = (this.state + 0x6d2b79f5) | 0);
    let bits = Math.imul(state ^ (state >>> 15), state | 1);
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61);
    return from + Math.floor((((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32) * (to - from + 1));
  }

  oneIn(count: number): boolean {
    return this.int(1, count) === 1;
  }

  of<T>(choices: readonly T[]): T {
    // The list must not be empty: the index would be 0 and the result undefined.
    return choices[this.int(0, choices.length - 1)];
  }

  /** Up to `most` different choices. */
  some<T>(choices: readonly T[], most: number): T[] {
    // The count is drawn first, then that many picks, and the set drops repeats, so fewer may come
    // back than were drawn. An empty list uses up no draw.
    return choices.length > 0 ? [...new Set(times(this.int(0, most), () => this.of(choices)))] : [];
  }
}

export function times<T>(count: number, make: (index: number) => T): T[] {
  return Array.from({ length: count }, (_, index) => make(index));
}

/** Rates that end in 5 make half-unit ties common. */
const PERCENTAGES = [2.5, 5, 6, 7.25, 8.875, 9, 10, 12.5, 15, 18, 20, 0.75];

export function randomShop(random: Random): { master: OrderMaster; catalog: Catalog } {
  // Gives '1' once in `oneIn` draws on average.
  const flag = (oneIn: number) => (random.oneIn(oneIn) ? '1' : '0');
  // Mixes small and large prices with 0, 2 or 3 decimals: 4999 becomes 4999, 49.99 or 4.999.
  const price = () => random.int(1, random.of([500, 5000, 99_999])) / random.of([1, 100, 100, 100, 1000]);
  // Ids run from 1 within each group, so `apply_after_tax` can name an earlier tax, the tax itself
  // or one that isn't there; only earlier ones add to the base. The last spread turns about one
  // tax in eight into a fixed amount per unit, and it has to stay last to replace the percentage.
  const taxes = (taxgroupunkid: string) =>
    times(random.int(1, 3), (index) =>
      taxRate(`${index + 1}`, random.of(PERCENTAGES), {
        taxgroupunkid,
        apply_after_discount: random.of(['0', '1', '1']),
        apply_after_tax: random.of(['', '', '1', '1,2']),
        can_exempt: flag(2),
        ...(random.oneIn(8) && { tax_type: '1', tax_rate: random.of(['0.05', '0.35', '2']) }),
      }),
    );
  // An empty id means no tax group, and group 3 comes up twice as often as each other one. An
  // inclusive price can therefore meet a line without taxes.
  const taxed = () => ({ taxgroupunkid: random.of(['', '1', '2', '3', '3']), israteinclusive: flag(3) });
  const product = (id: number) => ({
    productunkid: `${id}`,
    product_name: `Dish ${id}`,
    price: price(),
    ...taxed(),
  });
  const discount = (id: number) => {
    // A prorated discount has type '0' like a fixed one, but its value is a percentage, which is
    // why only 'fixed' draws a small amount of 0.01 to 0.30.
    const kind = random.of(['percent', 'percent', 'fixed', 'prorated']);
    return discountOf(kind === 'fixed' ? random.int(1, 30) / 100 : random.of([...PERCENTAGES, 33.3333]), {
      discountunkid: `${id}`,
      discount_type: kind === 'percent' ? '1' : '0',
      isprorate_amount: kind === 'prorated' ? 1 : 0,
      ispromodiscount: random.of(['0', '0', '1', '2']),
      discount_apply_on: flag(2),
      istaxexempted: flag(8),
    });
  };
  // Type '0' charges use the drawn number as an amount, the others as a percentage of the base
  // that `applyon` selects.
  const charge = (id: number) =>
    chargeOf(random.of(PERCENTAGES), {
      extrachargeunkid: `${id}`,
      extrachargetype: random.of(['1', '1', '0']),
      applyon: random.of(['0', '1', '2']),
      ...taxed(),
    });
  // The keys are the ids that `taxed` draws from.
  const groups = { 1: taxes('1'), 2: taxes('2'), 3: taxes('3') };
  // Digits of 3 and 4 leave more of the total unrounded, and the signs in `roundOff` force a
  // direction, so both are drawn independently.
  const settings = {
    digits: random.of([0, 2, 2, 3, 4]),
    roundOff: random.of(['', '', '1', '+1', '-1', '2', '20', '+4']),
  };
  return {
    master: testMaster(groups, settings),
    catalog: {
      products: times(8, (id) => product(id + 1)),
      modifiers: times(4, (id) => ({
        ...product(id + 100),
        modifieritemtranunkid: `choice${id}`,
        applyrateonsale: '1',
      })),
      itemDiscounts: [
        ...times(6, (id) => discount(id + 1)),
        discountOf(random.of([50, 99, 100]), { discountunkid: '7' }),
      ],
      orderDiscounts: times(3, (id) => discount(id + 10)),
      charges: times(3, (id) => charge(id + 1)),
    },
  };
}

export function randomPlan(random: Random, catalog: Catalog): OrderPlan {
  // Half of the lines get no discount at all, and the rest draw up to two.
  const discounts = () => (random.oneIn(2) ? random.some(catalog.itemDiscounts, 2) : []);
  // Drawn once per plan, so that all lines are split into the same number of parts.
  const divisor = random.oneIn(5) ? random.int(2, 7) : 1;
  return {
    items: times(random.int(1, random.oneIn(50) ? 30 : 5), () => ({
      source: random.of(catalog.products),
      quantity: random.oneIn(6) ? random.int(1, 5000) / 1000 : random.int(1, random.of([3, 3, 12, 200])),
      discounts: discounts(),
      modifiers: random
        .some(catalog.modifiers, random.of([0, 2]))
        .map((source) => ({ source, quantity: random.of([1, 1, 2, 3]), discounts: discounts() })),
      divisor,
      voided: random.oneIn(12),
    })),
    discounts: random.some(catalog.orderDiscounts, random.of([0, 2])),
    charges: random.some(catalog.charges, 2),
    tips: random.oneIn(4) ? [random.int(1, 2000) / 100] : [],
    payments: times(random.int(0, 2), () => random.int(1, 5000) / 100),
  };
}

/** A take-away order made the way the order screen makes it, with its totals calculated. */
export function buildOrder(plan: OrderPlan, master: OrderMaster): OrderRecord {
  // The master has to be the one whose tax groups the catalog refers to, as lines find their taxes
  // by group id. Chosen discounts and charges are passed as copies, which leaves the plan fit for
  // a second build.
  const totals = new OrderTotalsCalculator(master);
  const discounts = new DiscountCalculator(master);
  const payments = new PaymentFactory(master);
  const order = orderOf({
    orderdata: plan.items.map((item, index) => buildLine(item, index, master)),
    discountdata: plan.discounts.map((chosen) => discounts.calculateOrderDiscount({ ...chosen }, [], 0, 0)),
    extrachargedata: plan.charges.map((charge) => totals.calculateExtracharge({ ...charge }, 0, 0)),
    tipdata: plan.tips.map((value, index) => payments.initTip({ value }, index)),
    paymentdata: plan.payments.map((amount) =>
      payments.initPaymentObj({ amount, paymentmethod: 'Cash', paymenttype: 'cash' }),
    ),
  });
  // This comes last because the order discounts and charges above were made against amounts of 0:
  // their bases exist only once the lines are there.
  totals.calculateOrderAmount(order);
  return order;
}

function buildLine(item: PlannedItem, index: number, master: OrderMaster): OrderItemLine {
  const model = new OrderItemModel(master);
  const calculator = new DiscountCalculator(master);
  // Adds the discounts one at a time in the chosen order. The calculator reads the line itself, so
  // quantity and divisor must be set before this is called.
  const give = (line: OrderItemLine | ModifierLine, chosen: ChosenDiscount[], isModifier: boolean) =>
    line.discount.push(
      ...chosen.map((one) => calculator.calculateItemDiscount({ ...one }, line, isModifier)),
    );

  const line = model.prepareItem({ ...item.source, quantity: item.quantity });
  line.itemorderid = positionId(index);
  line.devideBy = item.divisor;
  give(line, item.discounts, false);
  line.modifier = item.modifiers.map((planned) => {
    const modifier = model.prepareModifierItem(planned.source, item.quantity, 1);
    // The modifier was prepared for a quantity of 1, so its amounts are out of date from here
    // until the line is recalculated below.
    modifier.quantity = planned.quantity;
    modifier.devideBy = item.divisor;
    give(modifier, planned.discounts, true);
    return modifier;
  });
  // A plain line stays as it was prepared, so that a later recalculation has something to disagree with.
  const plain = [item, ...item.modifiers].every((planned) => planned.discounts.length === 0);
  // Discounts, a divisor or a modifier quantity above 1 were set after the amounts were prepared,
  // so those lines need a new calculation.
  if (!plain || item.divisor > 1 || item.modifiers.some((planned) => planned.quantity > 1)) {
    model.recalculateLine(line);
  }
  // Voided only after the amounts are worked out, so the line keeps realistic amounts that the
  // totals must then leave out.
  if (item.voided) {
    line.void = VoidKind.voidItem;
    model.updateItemFlag(line);
  }
  return line;
}

export function soldLines(order: OrderRecord) {
  return order.orderdata.filter(isLive).flatMap((line) => [line, ...line.modifier]);
}

/** Every calculated amount of the order; unrounded ones to 6 places, cut away from the ties. */
export function amountsOf(order: OrderRecord): string {
  // Only dish lines have a `baseprice`, which tells them from modifiers. The shift of 0.1234 moves
  // ties off the rounding edge: 1.0000005 becomes 1000000.6234 and gives 1000001 even when the
  // last bits of the float differ.
  const lines = soldLines(order).map((line) => [
    ('baseprice' in line ? [line.baseprice, line.totalprice] : [line.price, line.totalmodprice]).map(
      (amount) => Math.round(amount * 1e6 + 0.1234),
    ),
    line.discount.map((discount) => discount.discountamount),
    line.tax.map((tax) => [tax.taxTotal, tax.isexempt]),
  ]);
  const charges = order.extrachargedata.map((charge) => [charge.rate, charge.total]);
  const discounts = order.discountdata.map((discount) => discount.discountamount);
  return JSON.stringify([lines, charges, discounts, order.roundoff.map((line) => line.amount)]);
}
