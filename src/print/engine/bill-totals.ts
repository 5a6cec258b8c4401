import { num, Sum } from '../../order/engine/amounts.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderItemLine, PaymentLine } from '../../order/engine/order-record.ts';
import { PrintFormatHelper } from './format-helper.ts';
import { type PrintedOrder, type PrintRecords, sumOf } from './print-records.ts';
import { getItemsForReceipt, type ReceiptPrintItem, standing } from './receipt-items.ts';
import { getDiscounts, getPayments, getTaxByName, getTaxByRate, getTaxes } from './summaries.ts';
import { amountTags, type TagMap } from './template.ts';

export type BillTotals = ReturnType<typeof billTotals>;

const withModifiers = (items: ReceiptPrintItem[]) => items.flatMap((item) => [item, ...item.modifier]);

const discountTotal = (...parts: Parameters<typeof getDiscounts>) =>
  sumOf(getDiscounts(...parts), (row) => row.discountValue);

/** The sums under a bill, by the names of their tags. They add up the rows that the bill prints. */
export function billTotals(records: PrintRecords, order: PrintedOrder) {
  const items = getItemsForReceipt(records, order.orderdata);
  const rows = withModifiers(items);
  const payments = getPayments(order.paymentdata);
  const paidAs = (...kinds: string[]) =>
    sumOf(payments, (payment) =>
      kinds.includes(String(payment.type).toLowerCase()) ? num(payment.amount) : 0,
    );
  const surcharges = payments.flatMap((payment) => payment.extracharge.filter(isLive));

  const billamount = sumOf(rows, (row) => row.amountwithouttax);
  const totaltax = sumOf(getTaxes(order.orderdata, order.extrachargedata), (row) => row.tax_values);
  const totalItemDiscount = discountTotal(order.orderdata);
  const totalOrderDiscount = discountTotal([], order.discountdata);
  const totaldiscount = totalItemDiscount + totalOrderDiscount;
  const totalextracharge =
    sumOf(standing(order.extrachargedata), (charge) => num(charge.rate)) +
    sumOf(surcharges, (surcharge) => num(surcharge.total));
  const totaltip = sumOf(standing(order.tipdata), (tip) => num(tip.amount));
  const roundoff = num(order.roundoff[0]?.amount) || 0;
  const final = new Sum();
  for (const term of [billamount, totaltax, -totaldiscount, totalextracharge, totaltip, roundoff])
    final.add(term);
  const totalpaid = paidAs('cash', 'bank');
  const totalposting = paidAs('posting', 'cityledger');
  const totalsettle = sumOf(payments, (payment) => num(payment.amount));
  return {
    counts: { items: sumOf(items, (row) => row.quantity), withModifiers: sumOf(rows, (row) => row.quantity) },
    amounts: {
      billamount,
      totaltax,
      totaldiscount,
      totalextracharge,
      totaltip,
      roundoff,
      totalItemDiscount,
      totalOrderDiscount,
      discountedBillAmount: billamount - totalItemDiscount,
      totaltaxableamount: sumOf(rows, (row) => row.totaltaxableamount),
    },
    inCurrency: {
      finalbillamount: final.value,
      totalpaid,
      totalposting,
      totalsettle,
      due: final.value - totalsettle,
      billamountwithtax: sumOf(rows, (row) => row.amountwithtax),
    },
    tender: tenderOf(records, payments),
  };
}

/** The last payment with remarks decides. Cash that was counted leaves "0|$ 50.00|$ 8.00". */
function tenderOf(
  records: PrintRecords,
  payments: PaymentLine[],
): Record<'moneytendered' | 'changedue', string | number> {
  const [kind, tendered, change] =
    payments.findLast((one) => one.paymentremarks)?.paymentremarks?.split('|') ?? [];
  if (Number(kind) !== 0) return { moneytendered: 0, changedue: 0 };
  // A quick payment, which is always exact, leaves "0|$ 50.00|0".
  const changedue = change === '0' ? new PrintFormatHelper(records).amount2currency(0) : change;
  return { moneytendered: tendered, changedue };
}

/** What a formula may add and subtract, by tag. */
export function formulaOperands(
  records: PrintRecords,
  order: PrintedOrder,
  totals: BillTotals,
): Record<string, number> {
  const taxes = getTaxes(order.orderdata, order.extrachargedata);
  const operands: Record<string, number> = { ...totals.amounts, ...totals.inCurrency };
  for (const group of [1, 2, 3, 4, 5] as const) {
    const ids: string[] = String(records.read('taxSetting')?.[`taxReport${group}`] ?? '').match(/\w+/g) ?? [];
    operands[`tax${group}`] = sumOf(taxes, (tax) => (ids.includes(tax.taxunkid) ? tax.tax_values : 0));
  }
  for (const [name, text] of Object.entries(totals.tender)) {
    operands[name] = Number(/-?\d+(\.\d+)?/.exec(String(text).replaceAll(',', ''))?.[0] ?? 0);
  }
  return Object.fromEntries(Object.entries(operands).map(([name, value]) => [`{${name}}`, value]));
}

/** The sums of one category of a bill, from its rows and its lines. */
export function getGroupFooterTags(items: ReceiptPrintItem[], lines: OrderItemLine[]): TagMap {
  const rows = withModifiers(items);
  return {
    ...amountTags({
      group_total: sumOf(rows, (row) => row.final_price),
      group_subtotal: sumOf(rows, (row) => row.amountwithouttax),
      group_totaldicount: discountTotal(lines),
    }),
    '{group_taxvaluebyname}': [getTaxByName(lines), 'TAX'],
    '{group_taxvaluebyrate}': [getTaxByRate(lines), 'TAX'],
  };
}
