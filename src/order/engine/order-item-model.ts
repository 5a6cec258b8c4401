/*
 * Turns products and modifiers into order lines, then keeps their amounts, exemptions and change
 * markers in step as the order is edited. A new item is priced without discounts first and, if it
 * brings a discount list, a second time with it. Later edits change the line in place and go
 * through the private `price`, which writes the new amounts. Questions of merging and sameness are
 * handed to the line-matching functions. The instance holds only the master and a tax calculator
 * made from it; all other state lives in the lines that the caller passes.
 */
import { isActiveAt } from '../../core/availability.ts';
import type { ProductModifierRule } from '../../core/records/menu-records.ts';
import { isOn, num, round4, sameId } from './amounts.ts';
import { setQuantity } from './kitchen.ts';
import { divisorOf, isLive, isVoided } from './line-facts.ts';
import {
  indexOfVoidedPart,
  indexToMergeInto,
  sameDiscounts,
  sameModifiers,
  sameTaxes,
} from './line-matching.ts';
import { applyExemptions, priceLine } from './line-pricing.ts';
import {
  toItemLine,
  toModifierLine,
  type ItemSource,
  type ModifierSource,
  type PricedItem,
  type PricedModifier,
} from './line-records.ts';
import type { OrderMaster } from './order-master.ts';
import {
  DiscountKind,
  type Amount,
  type Flag,
  type ItemDiscountLine,
  type ModifierLine,
  type OrderItemLine,
  type SoldLine,
  type TaxLine,
} from './order-record.ts';
import { TaxCalculator } from './tax-calculator.ts';
import { outletTime } from './working-time.ts';

export type { ItemSource, ModifierSource };

/**
 * Both kinds carry taxes and discounts, but `price` and `totalprice` mean different things on
 * them. The pricing methods therefore take an `isModifier` switch, and it has to fit the line.
 */
type Line = OrderItemLine | ModifierLine;

/** Builds, prices, marks and matches item and modifier lines. */
export class OrderItemModel {
  private readonly master: OrderMaster;
  private readonly taxCalculator: TaxCalculator;

  constructor(master: OrderMaster) {
    this.master = master;
    this.taxCalculator = new TaxCalculator(master);
  }

  /** A new line that shares nothing with the product. Its divisor is 1 and the caller numbers it. */
  prepareItem(product: ItemSource): OrderItemLine {
    const price = num(product.price);
    // With no discounts among the parts, the first total is the price before discounts.
    // `prediscountprice` keeps it even when the line is priced again below.
    const parts = this.undiscountedParts(product);
    const { unitBase, total } = priceLine(this.taxCalculator, parts, price, num(product.quantity), 1);
    // Fields after the spread win over the product's own. Discounts and modifiers are copied row
    // by row because later pricing and marking write to such rows, and a shared row would change
    // the product as well.
    const line = toItemLine({
      ...product,
      tax: parts.tax,
      discount: product.discount?.map((discount) => ({ ...discount })),
      modifier: product.modifier?.map(copyOfModifier),
      baseprice: unitBase,
      totalprice: total,
      prediscountprice: total,
      apply_rate: price,
      order_time: this.master.now(),
      userunkid: this.master.userId,
      hash_code: this.master.hashCode(),
    });
    // The product's divisor counts only during this second pricing. Afterwards the line is set to
    // 1 again, with the amounts that were worked out under that divisor.
    if (product.discount) {
      line.devideBy = divisorOf(product);
      this.processItemDiscount(line, false);
      line.devideBy = 1;
    }
    return line;
  }

  /** A modifier chosen once for each unit of its item. */
  prepareModifierItem(
    modifier: ModifierSource,
    parentQuantity: Amount,
    parentDivisor: Amount = 1,
  ): ModifierLine {
    const price = num(modifier.price);
    // A divisor of 0 counts as 1, so the division below can't fail. A parent quantity of 3 split
    // by 2 gives 1.5 units; the split is then already in the units, hence the divisor of 1 in the
    // pricing call.
    const devideBy = num(parentDivisor) || 1;
    const parts = this.undiscountedParts(modifier);
    const { unitBase, total } = priceLine(
      this.taxCalculator,
      parts,
      price,
      num(parentQuantity) / devideBy,
      1,
    );
    // `totalprice` keeps the entered price of one unit, because `price` starts each repricing of a
    // modifier from it. The unit base goes to `price` and the amount for all units to
    // `totalmodprice`.
    const line = toModifierLine({
      ...modifier,
      tax: parts.tax,
      price: unitBase,
      totalprice: price,
      totalmodprice: total,
      apply_rate: price,
      devideBy,
      order_time: this.master.now(),
      userunkid: this.master.userId,
      hash_code: this.master.hashCode(),
    });
    line.addFlag = 0;
    return line;
  }

  convertToItem(source: PricedItem): OrderItemLine {
    return toItemLine(source);
  }

  convertToModifierItem(source: PricedModifier): ModifierLine {
    return toModifierLine(source);
  }

  /** Prices a live line anew from its ordered price. The parent's quantity and divisor matter to modifiers. */
  processItemDiscount<T extends Line>(
    line: T,
    isModifier = false,
    parentQuantity: Amount = 1,
    parentDivisor: Amount = line.devideBy,
    skipExemption = false,
  ): T {
    // A line that isn't live comes back with its amounts untouched.
    if (!isLive(line)) return line;
    // Exemptions have to be settled first, since the pricing that follows works with the line's
    // tax rows.
    if (!skipExemption) applyExemptions(line);
    this.price(line, isModifier, parentQuantity, parentDivisor);
    return line;
  }

  /** `processItemDiscount` for an item and each of its modifiers. */
  recalculateLine(line: OrderItemLine, skipExemption = false): OrderItemLine {
    // The item needs its new quantity before this call, as the modifiers' units are multiplied by
    // it. An item that isn't live is passed over, but its modifiers are still visited and judged
    // by their own state.
    this.processItemDiscount(line, false, line.quantity, line.devideBy, skipExemption);
    for (const modifier of line.modifier) {
      this.processItemDiscount(modifier, true, line.quantity, line.devideBy, skipExemption);
    }
    return line;
  }

  exemptItemTax(
    taxGroupDetailId: Flag | undefined,
    exempt: Flag,
    line: Line,
    isModifier = false,
    parentQuantity: Amount = 1,
    parentDivisor: Amount = line.devideBy,
  ): void {
    // Changes the first row with this id. Without a match the line is still repriced and marked.
    const tax = line.tax.find((candidate) => sameId(candidate.taxgroupdetailunkid, taxGroupDetailId));
    if (tax) tax.isexempt = isOn(exempt) ? 1 : 0;
    // Goes straight to `price`: unlike `voidTax`, this path neither runs `applyExemptions` nor
    // stops at a line that isn't live.
    this.price(line, isModifier, parentQuantity, parentDivisor);
    this.updateItemFlag(line);
  }

  /** Toggles the exemption of one tax. */
  voidTax<T extends Line>(
    line: T,
    taxIndex: number,
    isModifier = false,
    parentQuantity?: Amount,
    parentDivisor?: Amount,
  ): T {
    const tax = line.tax[taxIndex];
    tax.isexempt = isOn(tax.isexempt) ? 0 : 1;
    // Omitted parent values arrive as undefined, so the defaults apply: a quantity of 1 and the
    // line's own divisor.
    return this.processItemDiscount(line, isModifier, parentQuantity, parentDivisor);
  }

  /** The live discounts that the unit base price doesn't hold already. */
  countItemDiscount(discounts: readonly ItemDiscountLine[] = []): number {
    // With live discounts of 2 (ordinary), 3 (`lowersPrice`) and 1 (`shownAsDiscount`) the result
    // is 3. Counting the 3 as well would deduct it twice, as the base price is already lower.
    const counted = discounts.filter(
      (discount) => isLive(discount) && num(discount.ispromodiscount) !== DiscountKind.lowersPrice,
    );
    return round4(counted.reduce((sum, discount) => sum + num(discount.discountamount), 0));
  }

  addQuantity(line: OrderItemLine, quantity: Amount): void {
    this.changeQuantity(line, num(quantity));
  }

  removeQuantity(line: OrderItemLine, quantity: Amount): void {
    this.changeQuantity(line, -num(quantity));
  }

  /** Marks a line and all its parts as changed or voided; a voided item takes its modifiers along. */
  updateItemFlag(line: Line): void {
    this.stamp(line);
    line.updated = isVoided(line) ? -1 : 1;
    markParts(line);
    for (const modifier of modifiersOf(line)) {
      // A modifier voided earlier keeps its own kind of void. The marker on the next line must
      // come after this one, so that a modifier voided just now gets -1 and not 1.
      if (isLive(modifier)) modifier.void = line.void;
      modifier.updated = isLive(modifier) ? 1 : -1;
      markParts(modifier);
    }
  }

  /** Makes a copy of a saved line a record of its own in the eyes of the back office. */
  removeFoliodetailIds<T extends Line>(line: T): T {
    for (const sold of [line, ...modifiersOf(line)]) {
      for (const part of [sold, ...sold.tax, ...sold.discount]) {
        // Without an id the back office knows a part by its `hash_code`, so both have to change
        // together, on the line, its modifiers and all their taxes and discounts. The line is
        // changed in place: pass the copy, not the original.
        delete part.foliodetailunkid;
        part.hash_code = this.master.hashCode();
      }
    }
    return line;
  }

  /** The live line into which a new one merges, or -1. */
  getIndexOfItem(receiptType: Flag, lines: readonly OrderItemLine[], line: OrderItemLine): number {
    return indexToMergeInto(receiptType, lines, line);
  }

  /** The line that holds the part of `line` voided since the last save, or -1. */
  getIndexOfVoidItem(receiptType: Flag, lines: readonly OrderItemLine[], line: OrderItemLine): number {
    return indexOfVoidedPart(receiptType, lines, line);
  }

  checkTaxIsSame(a: readonly TaxLine[], b: readonly TaxLine[]): boolean {
    return sameTaxes(a, b);
  }

  validatingDiscount(a: readonly ItemDiscountLine[], b: readonly ItemDiscountLine[]): boolean {
    return sameDiscounts(a, b);
  }

  checkModifierIsSame(a: readonly ModifierLine[], b: readonly ModifierLine[]): boolean {
    return sameModifiers(a, b);
  }

  checkModifierForItem(productId: string): boolean {
    return this.activeModifierRules(productId).length > 0;
  }

  checkForceModifiers(productId: string): boolean {
    return this.activeModifierRules(productId).some((rule) => isOn(rule.isforcemodifier));
  }

  private activeModifierRules(productId: string): ProductModifierRule[] {
    const time = outletTime(this.master);
    // `modifierRules` is optional in the master. Where it is missing, the whole chain yields
    // undefined and the product counts as having no rules.
    return this.master.modifierRules?.(productId).filter((rule) => isActiveAt(rule, time)) ?? [];
  }

  private undiscountedParts({ taxgroupunkid, israteinclusive }: ItemSource | ModifierSource) {
    // The pricing completes the rows to tax lines.
    const tax = this.taxCalculator.taxesOfGroup(taxgroupunkid) as TaxLine[];
    return { tax, discount: [], israteinclusive };
  }

  private price(line: Line, isModifier: boolean, parentQuantity: Amount, parentDivisor: Amount): void {
    if (isModifier) {
      const modifier = line as ModifierLine;
      // A modifier taken 2 times on an item of quantity 3 is priced for 6 units. The split isn't
      // in this number; it goes to `priceLine` as the divisor.
      const units = num(line.quantity) * num(parentQuantity);
      const price = priceLine(this.taxCalculator, line, num(line.totalprice), units, num(parentDivisor) || 1);
      modifier.price = price.unitBase;
      modifier.totalmodprice = round4(price.total, num(line.totalprice) * units);
    } else {
      const item = line as OrderItemLine;
      const price = priceLine(this.taxCalculator, line, num(line.price), num(line.quantity), divisorOf(line));
      // An item's `price` is the input and stays as it is, so repeated repricing doesn't pile up
      // discounts.
      item.baseprice = price.unitBase;
      item.totalprice = price.total;
    }
  }

  private changeQuantity(line: OrderItemLine, change: number): void {
    // The quantity comes first because everything after it is worked out from it. Removal arrives
    // as a negative change: 3 and -1 give 2.
    setQuantity(line, round4(num(line.quantity) + change));
    this.recalculateLine(line);
    for (const sold of [line, ...line.modifier]) {
      this.stamp(sold);
      for (const part of [sold, ...sold.tax, ...sold.discount]) part.updated = 1;
    }
  }

  private stamp(line: SoldLine): void {
    line.modified_time = this.master.now();
    line.modifiedBy = this.master.userId;
  }
}

function modifiersOf(line: Line): ModifierLine[] {
  // The `modifier` list is what tells an item from a modifier at run time.
  return 'modifier' in line ? line.modifier : [];
}

function markParts(line: SoldLine): void {
  for (const tax of line.tax) tax.updated = 1;
  // A discount that isn't live is reported as voided, while tax rows get 1 even on a voided line.
  for (const discount of line.discount) discount.updated = isLive(discount) ? 1 : -1;
}

function copyOfModifier(modifier: ModifierLine): ModifierLine {
  // The spread alone would leave the tax and discount rows shared with the source.
  return {
    ...modifier,
    tax: modifier.tax.map((tax) => ({ ...tax })),
    discount: modifier.discount.map((discount) => ({ ...discount })),
  };
}
