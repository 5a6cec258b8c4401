import type { PostingSettings } from '../../../core/records/session-records.ts';
import { isBlank, isOn, num, text4 } from '../../engine/amounts.ts';
import { divisorOf, isLive, isVoided } from '../../engine/line-facts.ts';
import type { ItemDiscountLine, OrderItemLine, OrderRecord, TaxLine } from '../../engine/order-record.ts';

export interface TaxSum {
  tax: number;
  taxable: number;
  tax_name?: string;
  tax_per: TaxLine['tax_rate'];
}

/** By `taxunkid`. */
export type TaxSums = Record<string, TaxSum>;

/** `tax` with `taxable1_amount`, `tax2` with `taxable2_amount` ...; both empty in a slot that isn't used. */
export type TaxSlot = Record<string, string>;

const SLOT_NAMES = ['tax', 'tax2', 'tax3', 'tax4', 'tax5'] as const;

const sumOf = (values: number[]) => values.reduce((sum, value) => sum + value, 0);

/** The taxes of one line, modifier or charge, each with the amount that it was taken on. */
function itemTax(taxes: TaxLine[], base: number, discounts: ItemDiscountLine[] = [], divisor = 1): TaxSums {
  const given = discounts.filter(isLive);
  const discounted = (base - sumOf(given.map((discount) => num(discount.discountamount)))) / divisor;
  const sums: TaxSums = {};
  for (const tax of taxes.filter(({ isexempt }) => !isOn(isexempt))) {
    const sum = (sums[tax.taxunkid] ??= {
      tax: 0,
      taxable: 0,
      tax_name: tax.tax_name,
      tax_per: tax.tax_rate,
    });
    const earlierTaxes = (tax.apply_after_tax ?? '').split(',').map((id) => sums[id]?.tax ?? 0);
    sum.taxable += (isOn(tax.apply_after_discount) && given.length ? discounted : base) + sumOf(earlierTaxes);
    sum.tax += num(tax.taxTotal);
  }
  return sums;
}

/** One breakdown for the line, one for each of its modifiers. */
function getAppliedTax(line: OrderItemLine): TaxSums[] {
  const divisor = divisorOf(line);
  return [
    itemTax(line.tax, line.baseprice * line.quantity, line.discount, divisor),
    ...line.modifier
      .filter((modifier) => !isVoided(modifier))
      .map(({ tax, price, quantity, discount }) =>
        itemTax(tax, price * quantity * line.quantity, discount, divisor),
      ),
  ];
}

function merged(breakdowns: TaxSums[]): TaxSums {
  const total: TaxSums = {};
  for (const [id, part] of breakdowns.flatMap((sums) => Object.entries(sums))) {
    const sum = (total[id] ??= { ...part, tax: 0, taxable: 0 });
    sum.tax += part.tax;
    sum.taxable += part.taxable;
  }
  return total;
}

/** The taxes of the live lines and their modifiers. */
export const lineTaxes = (order: OrderRecord): TaxSums =>
  merged(order.orderdata.filter(isLive).flatMap(getAppliedTax));

/** The order's taxes in the five columns that the hotel keeps. */
export function calculatePostingTax(order: OrderRecord, setting: PostingSettings = {}): TaxSlot[] {
  const charges = order.extrachargedata.filter(isLive).map((charge) => itemTax(charge.tax, num(charge.rate)));
  const sums = merged([lineTaxes(order), ...charges]);
  return SLOT_NAMES.map((name, index) => {
    const slot = (tax: string, taxable: string) => ({ [name]: tax, [`taxable${index + 1}_amount`]: taxable });
    if (setting.bifurcateTax === 'NO') {
      return slot(text4(index ? 0 : sumOf(Object.values(sums).map((sum) => sum.tax))), text4(0));
    }
    const ids = setting[name];
    if (isBlank(ids)) return slot('', '');
    const listed = ids.split(',').flatMap((id) => sums[id.trim()] ?? []);
    return slot(text4(sumOf(listed.map((sum) => sum.tax))), text4(sumOf(listed.map((sum) => sum.taxable))));
  });
}
