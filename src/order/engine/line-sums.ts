import { num, Sum, tidy } from './amounts.ts';
import { chargesOf, countedTax, divisorOf, includesTax, isLive, isVoided } from './line-facts.ts';
import { DiscountKind, type OrderItemLine, type SoldLine } from './order-record.ts';
import type { Drift } from './round-off.ts';
import { netOf } from './tax-calculator.ts';

/** The most that keeping a unit's base price to 4 places can add or take. */
const UNIT_DRIFT = 0.00005;

/** This order's share of its item and modifier lines. */
export class LineSums {
  readonly base = new Sum();
  readonly running = new Sum();
  tax = 0;
  ordinaryDiscount = 0;
  promoDiscount = 0;
  /** How far rounded base prices and taxes have moved the total away from the inclusive menu prices. */
  readonly drift: Drift = { signed: 0, blur: 0 };

  /** Also settles the totals of lines that show a promotion as a discount. */
  constructor(lines: readonly OrderItemLine[]) {
    for (const line of lines) {
      if (isVoided(line)) continue;
      const divisor = divisorOf(line);
      const share = num(line.quantity) / divisor;
      this.tax += chargesOf(line);
      for (const modifier of line.modifier) {
        if (isVoided(modifier)) continue;
        const units = num(modifier.quantity) * share;
        this.addDrift(modifier, num(modifier.totalprice), num(modifier.price), units);
        const total = this.add(modifier, num(modifier.price), units, divisor);
        if (total !== undefined) modifier.totalmodprice = total;
        this.running.add(num(modifier.totalmodprice) / divisor);
      }
      this.addDrift(line, num(line.price), num(line.baseprice), share);
      const total = this.add(line, num(line.baseprice), share, divisor);
      if (total !== undefined) line.totalprice = total;
      this.running.add(num(line.totalprice) / divisor);
    }
  }

  private addDrift(line: SoldLine, orderedPrice: number, unitBase: number, share: number): void {
    if (!includesTax(line)) return;
    let [gross, base] = [orderedPrice * share, unitBase * share];
    for (const discount of line.discount) {
      const kind = isLive(discount) ? num(discount.ispromodiscount) : DiscountKind.ordinary;
      if (kind !== DiscountKind.ordinary) gross -= num(discount.discountamount);
      if (kind === DiscountKind.shownAsDiscount) base -= num(discount.discountamount);
    }
    const net = netOf(gross, line.tax, share);
    const most = UNIT_DRIFT * share;
    const drift = Math.min(Math.max(base - net, -most), most);
    // With discounts the taxes are taken of the rounded base, and drift along.
    this.drift.signed += line.discount.length && net > 0 ? (drift * gross) / net : drift;
    this.drift.blur += (line.tax.length + 1) / 1e4;
  }

  /** Answers the line's total when a promotion is shown as a discount on it. */
  private add(line: SoldLine, unitBase: number, share: number, divisor: number): number | undefined {
    const base = unitBase * share;
    const tax = countedTax(line.tax);
    let ordinary = 0;
    let shown = 0;
    for (const discount of line.discount) {
      if (!isLive(discount)) continue;
      const kind = num(discount.ispromodiscount);
      const amount = num(discount.discountamount);
      if (kind === DiscountKind.ordinary) ordinary += amount;
      else this.promoDiscount += amount;
      if (kind === DiscountKind.shownAsDiscount) shown += amount;
    }
    this.base.add(base);
    this.tax += tax;
    this.ordinaryDiscount += ordinary;
    return shown > 0 ? tidy((base + tax - shown - ordinary) * divisor, base * divisor) : undefined;
  }
}
