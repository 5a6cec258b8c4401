// The discounts, taxes, payments and extra charges of a bill, as rows and as tags.
import type { Id } from '../../core/records/values.ts';
import { isOn, num, toDecimals } from '../../order/engine/amounts.ts';
import { isVoided } from '../../order/engine/line-facts.ts';
import {
  type ExtraChargeLine,
  type Flag,
  type OrderDiscountLine,
  type OrderItemLine,
  type PaymentLine,
  VoidKind,
} from '../../order/engine/order-record.ts';
import { digitsOf, groupRows, type PrintRecords, signOf, sumOf } from './print-records.ts';
import { billedLines, chargedTaxes, standing } from './receipt-items.ts';
import { amountTags, type TagMap, type TaxAmount, textTags } from './template.ts';

export interface DiscountSummaryRow {
  srno: number;
  discountunkid: Id;
  discountName: string;
  /** 1 a percentage. */
  type: Flag;
  rate: number;
  discountValue: number;
}

export interface TaxSummaryRow extends TaxAmount {
  srno: number;
  tax_name?: string;
  /** 0 a percentage. */
  tax_type: Flag;
  taxableAmount: number;
}

export interface PaymentSummaryRow {
  srno: number;
  paymenttypename: string;
  paymentmethodname: string;
  paymentamount: number;
  paymentamtwithcurrency: string;
}

const SIGN_AFTER_AMOUNT = 2;

/** The items' discounts, then the order's, then the modifiers'. */
export function getDiscounts(
  lines: readonly OrderItemLine[],
  orderDiscounts: readonly OrderDiscountLine[] = [],
): DiscountSummaryRow[] {
  const billed = billedLines(lines);
  return standing([
    ...billed.flatMap((line) => line.discount),
    ...orderDiscounts,
    ...billed.flatMap((line) => standing(line.modifier)).flatMap((modifier) => modifier.discount),
  ]).map((discount, index) => ({
    srno: index + 1,
    discountunkid: discount.discountunkid,
    discountName: discount.discount_name,
    ...('discounttype' in discount
      ? { type: discount.discounttype, rate: num(discount.discountvalue) }
      : { type: discount.discount_type, rate: num(discount.value) }),
    discountValue: num(discount.discountamount),
  }));
}

/** One row a discount, which keeps the number of its first. By rate they group alike. */
export function getDiscountByName(...parts: Parameters<typeof getDiscounts>): DiscountSummaryRow[] {
  return Object.values(groupRows(getDiscounts(...parts), (row) => row.discountunkid)).map((rows) => ({
    ...rows[0],
    discountValue: sumOf(rows, (row) => row.discountValue),
  }));
}

export function getTaxes(
  lines: readonly OrderItemLine[],
  charges: readonly ExtraChargeLine[] = [],
): TaxSummaryRow[] {
  return [...billedLines(lines).flatMap((line) => [line, ...standing(line.modifier)]), ...standing(charges)]
    .flatMap((part) => chargedTaxes(part.tax))
    .map((tax) => ({
      srno: 0,
      taxunkid: tax.taxunkid,
      tax_name: tax.tax_name,
      tax_type: tax.tax_type,
      tax_rate: num(tax.tax_rate),
      tax_values: num(tax.taxTotal),
      taxableAmount: num(tax.taxableAmount),
    }));
}

/** Groups are numbered as they first occur. */
function summed<Row, Sum>(
  rows: Row[],
  keyOf: (row: Row) => string,
  sum: (group: Row[], srno: number) => Sum,
): Sum[] {
  const keys = [...new Set(rows.map(keyOf))];
  return Object.values(groupRows(rows, keyOf)).map((group) => sum(group, keys.indexOf(keyOf(group[0])) + 1));
}

const addTaxes = (rows: TaxSummaryRow[], srno: number): TaxSummaryRow => ({
  ...rows[0],
  srno,
  tax_values: sumOf(rows, (row) => row.tax_values),
  taxableAmount: sumOf(rows, (row) => row.taxableAmount),
});

export const getTaxByName = (...parts: Parameters<typeof getTaxes>): TaxSummaryRow[] =>
  summed(getTaxes(...parts), (row) => row.taxunkid, addTaxes);

export const getTaxByRate = (...parts: Parameters<typeof getTaxes>): TaxSummaryRow[] =>
  summed(getTaxes(...parts), (row) => `${row.taxunkid}_${row.tax_rate}`, addTaxes);

/** Those that were neither voided nor refused by a gateway. */
export const getPayments = (payments: readonly PaymentLine[]): PaymentLine[] =>
  payments.filter((payment) => !isVoided(payment) && num(payment.void) !== VoidKind.failOnlinePayment);

/** One row for each type or method, country and currency. */
export function getPaymentsBy(
  records: PrintRecords,
  payments: readonly PaymentLine[],
  field: 'type' | 'paymentmethod',
): PaymentSummaryRow[] {
  const currencyOf = (payment?: PaymentLine) => records.read('APP_currency')?.[payment?.currencyunkid ?? ''];
  const isInBase = (payment: PaymentLine) => isOn(currencyOf(payment)?.isbasecurrency ?? 1);
  // In the base currency, quick and bulk payments leave `exchangeamount` at 0.
  const tenderedOf = (payment: PaymentLine) => (isInBase(payment) ? payment.amount : payment.exchangeamount);
  const keyOf = (payment: PaymentLine) =>
    [payment[field], payment.countryunkid, isInBase(payment) ? '' : payment.currencyunkid].join(' ');
  return summed(getPayments(payments), keyOf, (rows, srno) => {
    const tendered = sumOf(rows, (row) => num(tenderedOf(row) ?? row.amount));
    const currency = currencyOf(rows.at(-1));
    const words = [
      currency?.sign,
      toDecimals(tendered, num(currency?.digitsafterdecimal ?? digitsOf(records))),
    ];
    if (num(currency?.signplacement) === SIGN_AFTER_AMOUNT) words.reverse();
    return {
      srno,
      paymenttypename: rows[0].type,
      paymentmethodname: rows[0].paymentmethod,
      paymentamount: sumOf(rows, (row) => num(row.amount)),
      paymentamtwithcurrency: words.join(' ').trim(),
    };
  });
}

export const getDisocuntTags = (row: DiscountSummaryRow): TagMap => ({
  ...textTags({ srno: row.srno, discountname: row.discountName }),
  '{discountamount}': [row.discountValue, 'AMT'],
  '{discounrate}': [row.rate, isOn(row.type) ? 'PER' : 'AMT'],
});

export const getTaxTags = (row: TaxSummaryRow): TagMap => ({
  ...textTags({ srno: row.srno, taxname: row.tax_name }),
  ...amountTags({ taxamount: row.tax_values, taxableAmount: row.taxableAmount }),
  '{taxrate}': [row.tax_rate, num(row.tax_type) === 0 ? 'PER' : 'AMT'],
});

export const getPaymentTags = (
  records: PrintRecords,
  { paymentamount, paymentamtwithcurrency, ...texts }: PaymentSummaryRow,
): TagMap => ({
  ...textTags({ ...texts, basecurrencysign: signOf(records) }),
  ...amountTags({ paymentamount }),
  '{paymentamtwithcurrency}': [paymentamtwithcurrency, 'SIGNED'],
});

export const getExtrachargeTags = (
  charge: ExtraChargeLine & { hsncode?: string },
  index: number,
): TagMap => ({
  ...textTags({ srno: index + 1, extrachargename: charge.chargename, hsncode: charge.hsncode }),
  ...amountTags({ extrachargeamount: num(charge.rate) }),
});
