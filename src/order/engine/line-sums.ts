import { num, Sum, tidy } from './amounts.ts';
import { chargesOf, countedTax, divisorOf, includesTax, isLive, isVoided } from './line-facts.ts';
import { DiscountKind, type OrderItemLine, type SoldLine } from './order-record.ts';

/** This order's share of its item and modifier lines. */
export class LineSums {
  readonly base = new Sum();
  readonly running = new Sum();
  tax = 0;
  ordinaryDiscount = 0;
  promoDiscount = 0;
  /** How far rounded base prices and taxes can have moved the total away from the inclusive menu prices. */
  drift = 0;

  /** Also settles the totals of lines that show a promotion as a discount. */
  constructor(lines: readonly OrderItemLine[]) {
    for (const line of lines) {
      if (isVoided(line)) continue;
      const divisor = divisorOf(line);
      const share = num(line.quantity) / divisor;
      this.tax += chargesOf(line);
      for (const modifier of line.modifier) {
        if (isVoided(modifier)) continue;
        const total = this.add(modifier, num(modifier.price), num(modifier.quantity) * share, divisor);
        if (total !== undefined) modifier.totalmodprice = total;
        this.running.add(num(modifier.totalmodprice) / divisor);
      }
      const total = this.add(line, num(line.baseprice), share, divisor);
      if (total !== undefined) line.totalprice = total;
      this.running.add(num(line.totalprice) / divisor);
    }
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
    if (includesTax(line)) this.drift += (Math.ceil(share) + line.tax.length) / 1e4;
    return shown > 0 ? tidy((base + tax - shown - ordinary) * divisor, base * divisor) : undefined;
  }
}
