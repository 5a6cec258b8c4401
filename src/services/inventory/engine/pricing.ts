import { isOn, sameId } from '../../../core/records/values.ts';
import { round4, roundTo, tidy, toDecimals } from '../../../order/engine/amounts.ts';
import type { OrderMaster } from '../../../order/engine/order-master.ts';
import { TaxCalculator } from '../../../order/engine/tax-calculator.ts';
import { noAdjustment } from './defaults.ts';
import type { ItemCatalog } from './item-catalog.ts';
import type { Adjustment, Discount, LineTax, PricedDocument, PurchaseOrderLine } from './records.ts';
import { isLive, numberOf, PRICE_DIGITS } from './values.ts';

export const copyTax = (rows: readonly LineTax[] | null | undefined): LineTax[] =>
  (rows ?? []).map((row) => ({ ...row }));

export const signed = ({ adjustmenttype, adjustmentAmount }: Adjustment): number =>
  isOn(adjustmenttype) ? numberOf(adjustmentAmount) : 0 - numberOf(adjustmentAmount);

function discountOn(gross: number, { discounttype, discountValue }: Discount): number {
  return isOn(discounttype) ? numberOf(discountValue) : tidy((gross * numberOf(discountValue)) / 100);
}

/** Makes the value a number; a percentage outside 0 to 100 becomes 0. */
export function checkDiscount(discount: Discount): void {
  const value = numberOf(discount.discountValue);
  discount.discountValue = isOn(discount.discounttype) || (value > 0 && value <= 100) ? value : 0;
}

/** Notes the taxes that a stored line came with, so that computing it again keeps their rates. */
export function rememberTaxes(line: PurchaseOrderLine): void {
  line.oldtaxgroupunkid = line.taxgroupunkid ?? null;
  line.taxgroupchanged = 0;
  line.oldtaxlist ??= copyTax(line.taxlist);
}

/** Computes the amounts of a line in place, from its quantity, rate, discount, tax group and adjustment. */
export function getTranDetail(
  line: PurchaseOrderLine,
  master: OrderMaster,
  catalog: ItemCatalog,
  isStored = false,
): void {
  const taxCalculator = new TaxCalculator(master);
  const { discount, adjustment } = line;
  const rate = (line.baseamount = line.rate = numberOf(line.rate));
  const qty = (line.qty = numberOf(line.qty) || 1);
  const gross = tidy(rate * qty);
  line.price = toDecimals(gross, master.digits);
  line.updated = isStored ? 1 : 0;
  line.modified_datetime = isStored ? master.now() : null;
  for (const part of [discount, adjustment]) part.updated = part.purchaseorderunkid ? 1 : 0;

  checkDiscount(discount);
  discount.discountAmount = discountOn(gross, discount);
  const net = tidy(gross - discount.discountAmount, gross);

  const keepsTaxes =
    isStored &&
    line.oldtaxgroupunkid !== undefined &&
    sameId(line.taxgroupunkid ?? '', line.oldtaxgroupunkid ?? '');
  if (isStored) line.taxgroupchanged = keepsTaxes ? 0 : 1;
  const rows = copyTax(keepsTaxes ? line.oldtaxlist : master.taxGroup(line.taxgroupunkid ?? '')?.taxlist);
  const taxedUnits = catalog.inOwnUnit(line.linkmappingunkid, qty, line.unitunkid);
  const { totalTax, taxList } = taxCalculator.applyTaxOnProduct(gross, net, rows, '', taxedUnits);
  line.taxlist = taxList;

  adjustment.adjustmentAmount = toDecimals(numberOf(adjustment.adjustmentAmount), master.digits);
  line.totalWithTax = tidy(net + totalTax, gross);
  line.amount = toDecimals(tidy(line.totalWithTax + signed(adjustment), gross), master.digits);
}

/**
 * Works a typed total back into the rate; the adjustment takes up what is left, so the total is as typed. Each part
 * that is delivered takes the adjustment in full, so the rate gets the decimals that leave next to nothing.
 */
export function reverseCalculation(
  line: PurchaseOrderLine,
  total: number,
  master: OrderMaster,
  catalog: ItemCatalog,
  isStored = false,
): void {
  // A stored adjustment is changed: a second one beside it would count, too.
  Object.assign(line.adjustment, noAdjustment());
  const amountAt = (rate: number) => {
    line.rate = rate;
    getTranDetail(line, master, catalog, isStored);
    return numberOf(line.totalWithTax);
  };
  const rate = rateFor(total, line, amountAt);
  const bearable = Math.min(1 / 10 ** master.digits, Math.abs(total) / 1000);
  let rest = 0;
  for (let digits = master.digits; digits <= PRICE_DIGITS; digits++) {
    amountAt(roundTo(rate, digits));
    rest = roundTo(total - numberOf(line.amount), master.digits, total);
    if (Math.abs(rest) <= bearable) break;
  }
  line.adjustment.adjustmenttype = rest < 0 ? '0' : '1';
  line.adjustment.adjustmentAmount = toDecimals(Math.abs(rest), master.digits);
  line.amount = toDecimals(total, master.digits);
}

/** What a line comes to grows evenly with its rate, whatever its taxes and discount: two rates tell all others. */
function rateFor(total: number, line: PurchaseOrderLine, amountAt: (rate: number) => number): number {
  const { rate: old, qty, discount } = line;
  const fixedDiscount = isOn(discount.discounttype) ? numberOf(discount.discountValue) : 0;
  // Above the discount, where fixed taxes count.
  const tried = ((Math.abs(total) || 1) + fixedDiscount) / (numberOf(qty) || 1);
  const amount = amountAt(tried);
  const slope = (amountAt(2 * tried) - amount) / tried;
  // With 100 % discount every rate comes to nothing.
  return slope > 0 ? Math.max(0, tried + (total - amount) / slope) : numberOf(old);
}

/** The sums under a table of lines. */
export interface LineListTotals {
  /** Rate times quantity. */
  totalBaseAmount: number;
  discount: number;
  tax: number;
  subtotal: number;
  adjustment: number;
  total: number;
}

export interface PurchaseOrderTotals {
  itemTotal: LineListTotals;
  ecTotal: LineListTotals;
  orderTotal: Record<
    | 'SubTotal'
    | 'ExtrachargeTotal'
    | 'TaxTotal'
    | 'discountTotal'
    | 'adjustmentTotal'
    | 'orderDiscount'
    | 'FinalTotal',
    number
  >;
}

export function calculateOrderTotal(lines: readonly PurchaseOrderLine[]): LineListTotals {
  const live = lines.filter(isLive);
  const sum = (part: (line: PurchaseOrderLine) => number) =>
    round4(live.reduce((total, line) => total + part(line), 0));
  const taxOf = ({ taxlist }: PurchaseOrderLine) =>
    taxlist.reduce(
      (total, tax) => total + (isOn(tax.isexempt) ? 0 : numberOf(tax.taxTotal) || numberOf(tax.amount)),
      0,
    );
  return {
    totalBaseAmount: sum((line) => numberOf(line.price)),
    discount: sum((line) => discountOn(numberOf(line.rate) * numberOf(line.qty), line.discount)),
    tax: sum(taxOf),
    subtotal: sum((line) => round4(numberOf(line.totalWithTax))),
    adjustment: sum((line) => round4(signed(line.adjustment))),
    total: sum((line) => round4(numberOf(line.amount))),
  };
}

/**
 * The document's own discount comes off the sum of all lines, and changes no tax. It is rounded to the currency's
 * `digits`, or the total would be another than what is shown and paid.
 */
export function calculateInvOrderTotal(document: PricedDocument, digits: number): PurchaseOrderTotals {
  const itemTotal = calculateOrderTotal(document.item_detail);
  const ecTotal = calculateOrderTotal(document.charge_detail);
  const both = (field: keyof LineListTotals) => round4(itemTotal[field] + ecTotal[field]);
  const { discount, adjustment } = document.order_detail;
  const orderDiscount = roundTo(discountOn(both('total'), discount), digits);
  const orderTotal = {
    SubTotal: itemTotal.total,
    ExtrachargeTotal: ecTotal.total,
    TaxTotal: both('tax'),
    discountTotal: both('discount'),
    adjustmentTotal: both('adjustment'),
    orderDiscount,
    FinalTotal: tidy(both('total') - orderDiscount + signed(adjustment), both('total')),
  };
  return { itemTotal, ecTotal, orderTotal };
}
