import { isOn, num, percentOf, round4, tidy } from './amounts.ts';
import { includesTax, isLive } from './line-facts.ts';
import { DiscountKind, type ItemDiscountLine, type SoldLine } from './order-record.ts';
import { netOf, type TaxCalculator } from './tax-calculator.ts';

export type PricedParts = Pick<SoldLine, 'tax' | 'discount' | 'israteinclusive'>;

export interface LinePrice {
  /** Unit price without included taxes and without the promotions that lower it. */
  unitBase: number;
  /** The whole line, undivided. */
  total: number;
}

/**
 * Prices an item or a modifier line and writes its tax and discount amounts.
 * `units` is the whole line's count (of a modifier: its own quantity times its item's); taxes and discounts
 * are those of this order's share, `units / divisor`.
 */
export function priceLine(
  calculator: TaxCalculator,
  line: PricedParts,
  orderedPrice: number,
  units: number,
  divisor: number,
): LinePrice {
  const share = units / divisor;
  if (line.discount.length > 0) return priceDiscounted(calculator, line, orderedPrice, share, divisor);

  const gross = orderedPrice * share;
  const inclusive = includesTax(line);
  const net = inclusive ? netOf(gross, line.tax, share) : gross;
  const unitBase = inclusive ? perUnit(net, gross, share) : orderedPrice;
  const { totalTax } = calculator.calculateTax(inclusive ? round4(net, gross) : net, '', line.tax, '', share);
  return { unitBase, total: round4(unitBase * units + totalTax * divisor) };
}

/** Promotions lower the ordered price; ordinary discounts are taken of what remains without taxes. */
function priceDiscounted(
  calculator: TaxCalculator,
  line: PricedParts,
  orderedPrice: number,
  share: number,
  divisor: number,
): LinePrice {
  const gross = orderedPrice * share;
  let promoted = 0;
  let shown = 0;
  for (const discount of line.discount) {
    const kind = num(discount.ispromodiscount);
    if (kind === DiscountKind.ordinary || !isLive(discount)) continue;
    const amount = priceDiscount(discount, gross, share, gross);
    promoted += amount;
    if (kind === DiscountKind.shownAsDiscount) shown += amount;
  }

  let unitBase = promoted > 0 ? orderedPrice - promoted / share : orderedPrice;
  if (includesTax(line)) unitBase = perUnit(netOf(gross - promoted, line.tax, share), gross, share);
  const base = unitBase * share;

  let ordinary = 0;
  for (const discount of line.discount) {
    if (num(discount.ispromodiscount) !== DiscountKind.ordinary || !isLive(discount)) continue;
    ordinary += priceDiscount(discount, base, share, gross);
  }

  const amount = tidy(base, gross);
  const { totalTax } = calculator.calculateTax(amount, tidy(base - ordinary, gross), line.tax, '', share);
  return {
    unitBase: tidy(shown > 0 ? unitBase + shown / share : unitBase, orderedPrice),
    total: tidy((base + totalTax - ordinary) * divisor, gross * divisor),
  };
}

/** Stores and answers the amount. A pro-rated percentage becomes an amount per unit. */
function priceDiscount(discount: ItemDiscountLine, base: number, share: number, gross: number): number {
  const value = num(discount.discountvalue);
  const percentage = isOn(discount.discounttype);
  const prorated = isOn(discount.isprorate_amount);
  const amount = percentage || prorated ? (base * value) / 100 : value * share;
  if (prorated && !percentage && share > 0) {
    discount.discountvalue = tidy(amount / share);
    discount.isprorate_amount = 0;
  }
  discount.discountamount = percentage || prorated ? percentOf(base, value, gross) : round4(amount, gross);
  return discount.discountamount;
}

function perUnit(net: number, gross: number, share: number): number {
  return share > 0 ? round4(net / share, gross / share) : 0;
}

/** A live discount that exempts from taxes exempts those that allow it. Nothing is made taxable again here. */
export function applyExemptions(line: PricedParts): void {
  if (!line.discount.some((discount) => isLive(discount) && isOn(discount.istaxexempted))) return;
  for (const tax of line.tax) if (isOn(tax.can_exempt)) tax.isexempt = 1;
}
