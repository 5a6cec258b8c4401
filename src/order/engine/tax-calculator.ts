import { isBlank, isOn, num, percentInUnits, text4, toUnits, unitsToText } from './amounts.ts';
import type { OrderMaster } from './order-master.ts';
import { VoidKind, type Amount, type Flag, type TaxLine, type TaxRate } from './order-record.ts';

export interface TaxResult<T = TaxLine> {
  /** The taxes that are not exempt, each rounded to 4 places. */
  totalTax: number;
  taxList: T[];
}

export interface ReverseTaxResult extends TaxResult {
  /** Per unit, text with 4 places. */
  baseprice: string;
}

/** A tax row of an inventory document. */
export interface ProductTaxLine extends Omit<TaxLine, 'taxableAmount' | 'hash_code'> {
  amount: string;
  value: Amount;
  linkmappingunkid?: string;
}

/** A master row, or a line that has been calculated before. */
type TaxInput = TaxRate & Partial<TaxLine>;
type MaybeAmount = Amount | null | undefined;

const PERCENTAGE = 0;
const FIXED_PER_UNIT = 1;

/**
 * Taxes of one amount. The given lines are changed in place, so never hand in master rows themselves.
 * The exemption index and the modifier flag have no effect: each line's own `isexempt` decides.
 */
export class TaxCalculator {
  private readonly master: OrderMaster;

  constructor(master: OrderMaster) {
    this.master = master;
  }

  /** Own copies of a group's rows, to be completed by a calculation; none for an unknown group. */
  taxesOfGroup(id: string | null | undefined): TaxInput[] {
    return (id ? this.master.taxGroup(id)?.taxlist?.map((row) => ({ ...row })) : undefined) ?? [];
  }

  calculateTax(
    amount: Amount,
    discountedAmount: MaybeAmount,
    taxes: TaxInput[] | null | undefined,
    _exemptionIndex?: Flag,
    quantity?: MaybeAmount,
    divisor: Amount = 1,
    reverse = false,
    _isModifier = false,
  ): TaxResult {
    if (!taxes?.length) return { totalTax: 0, taxList: [] };
    const whole = num(amount);
    const discounted = isBlank(discountedAmount) ? whole : num(discountedAmount);
    const units = isBlank(quantity) ? 1 : num(quantity);
    const parts = reverse ? num(divisor) : 1;
    const time = this.master.now();
    const counted = new Array<number>(taxes.length);
    let total = 0;
    let taxable = NaN;
    let taxableText = '';

    for (let index = 0; index < taxes.length; index++) {
      const tax = taxes[index];
      const base = appliesAfterDiscount(tax) ? discounted : whole;
      const withTaxes = base + sumOfNamed(taxes, index, counted) / 1e4;
      const taxUnits = taxInUnits(tax, base, parts === 1 ? withTaxes : base / parts, units, whole);
      // The taxes of one line mostly share their base, which is then written out once.
      if (withTaxes !== taxable) taxableText = text4((taxable = withTaxes), whole);
      const taxableAmount = parts === 1 ? taxableText : num(taxableText) / (units * parts);
      this.write(tax, unitsToText(taxUnits), taxableAmount, time);
      counted[index] = tax.isexempt === 1 ? 0 : taxUnits;
      total += counted[index];
    }
    return { totalTax: total / 1e4, taxList: taxes as TaxLine[] };
  }

  /** Splits an amount that includes its taxes. Exempt taxes are taken out too: the base stays the same. */
  calculateReverseTax(
    amount: Amount,
    discountedAmount: MaybeAmount,
    taxes: TaxInput[] | null | undefined,
    _exemptionIndex?: Flag,
    quantity: Amount = 1,
    divisor: Amount = 1,
    _isModifier = false,
  ): ReverseTaxResult {
    if (!taxes?.length) return { totalTax: 0, taxList: [], baseprice: text4(num(amount)) };
    const useDiscounted = appliesAfterDiscount(taxes[taxes.length - 1]) && !isBlank(discountedAmount);
    const gross = num(useDiscounted ? discountedAmount : amount);
    const units = num(quantity) || 1;
    const net = netOf(gross, taxes, units * num(divisor));
    const netUnits = toUnits(net, gross);
    const { totalTax, taxList } = this.calculateTax(netUnits / 1e4, '', taxes, '', units, divisor, true);
    return { baseprice: text4(net / units, gross / units), totalTax, taxList };
  }

  /** For inventory documents. */
  applyTaxOnProduct<T extends TaxRate & Partial<ProductTaxLine>>(
    amount: Amount,
    discountedAmount: MaybeAmount,
    taxes: T[] | null | undefined,
    _exemptionIndex?: Flag,
    quantity?: MaybeAmount,
  ): TaxResult<T & ProductTaxLine> {
    const rows = taxes ?? [];
    const units = isBlank(quantity) ? 1 : num(quantity);
    const counted: number[] = [];
    const taxList = rows.map((tax, index) => {
      const base = num(appliesAfterDiscount(tax) ? discountedAmount : amount);
      const taxUnits = taxInUnits(
        tax,
        base,
        base + sumOfNamed(rows, index, counted) / 1e4,
        units,
        num(amount),
      );
      const exempt = isOn(tax.isexempt);
      counted.push(exempt ? 0 : taxUnits);
      if (!exempt) Object.assign(tax, { void: VoidKind.normal, time: this.master.now() });
      return Object.assign(tax, {
        isexempt: exempt ? 1 : 0,
        taxTotal: unitsToText(taxUnits),
        amount: unitsToText(taxUnits),
        value: tax.tax_rate,
        linkmappingunkid: tax.taxgroupdetailunkid,
        updated: tax.foliodetailunkid ? 1 : 0,
      } as const);
    });
    return { totalTax: counted.reduce((sum, count) => sum + count, 0) / 1e4, taxList };
  }

  private write(tax: TaxInput, taxTotal: string, taxableAmount: Amount, time: string): void {
    const exempt = isOn(tax.isexempt);
    if (tax.updated !== 1) {
      const sameStamp = exempt || (tax.time === time && tax.void === VoidKind.normal && tax.isexempt === 0);
      const sameAmounts = tax.taxTotal === taxTotal && tax.taxableAmount === taxableAmount;
      tax.updated = sameStamp && sameAmounts && tax.hash_code ? 0 : 1;
    }
    if (!exempt) {
      tax.void = VoidKind.normal;
      tax.time = time;
    }
    tax.isexempt = exempt ? 1 : 0;
    tax.taxTotal = taxTotal;
    tax.taxableAmount = taxableAmount;
    tax.hash_code ||= this.master.hashCode();
  }
}

/** The amount without the taxes that it includes, not rounded. */
export function netOf(gross: number, taxes: readonly TaxRate[], quantity: number): number {
  const effectiveRates: number[] = [];
  let percent = 0;
  let fixed = 0;
  for (const tax of taxes) {
    const rate = num(tax.tax_rate);
    const type = isBlank(tax.tax_type) ? NaN : num(tax.tax_type);
    const effective =
      type === PERCENTAGE
        ? rate + (rate * sumOfNamed(taxes, effectiveRates.length, effectiveRates)) / 100
        : 0;
    effectiveRates.push(effective);
    percent += effective;
    if (type === FIXED_PER_UNIT) fixed += rate * quantity;
  }
  // A binary remainder of "price less fixed taxes" must not count as something to tax.
  const rest = toUnits(gross - fixed, gross) > 0 ? gross - fixed : 0;
  return (100 * rest) / (percent + 100);
}

function appliesAfterDiscount(tax: TaxRate): boolean {
  return tax.apply_after_discount !== '0' && tax.apply_after_discount !== 0;
}

function taxInUnits(
  tax: TaxRate,
  base: number,
  taxable: number,
  quantity: number,
  undiscounted: number,
): number {
  const rate = num(tax.tax_rate);
  if (tax.tax_type === '0' || tax.tax_type === PERCENTAGE) return percentInUnits(taxable, rate, undiscounted);
  // A full discount, being rounded, can leave a base of 0.00003: nothing to tax.
  return toUnits(base, undiscounted) > 0 ? toUnits(rate * quantity) : 0;
}

/** Adds up the values of those earlier taxes that the tax at `index` is charged on. */
function sumOfNamed(taxes: readonly TaxRate[], index: number, values: readonly number[]): number {
  const named = taxes[index].apply_after_tax;
  if (!named) return 0;
  const ids = idsOf(named);
  let sum = 0;
  for (let earlier = 0; earlier < index; earlier++) {
    if (ids.includes(String(taxes[earlier].taxunkid))) sum += values[earlier];
  }
  return sum;
}

/** Splitting costs more than the tax itself, and a company has only a handful of these lists. */
const idLists = new Map<string, string[]>();

function idsOf(list: string): string[] {
  let ids = idLists.get(list);
  if (!ids) {
    ids = String(list)
      .split(',')
      .map((id) => id.trim());
    idLists.set(list, ids);
  }
  return ids;
}
