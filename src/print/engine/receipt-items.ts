// The rows of a bill, and the tags of an item's row on bills and tickets alike.
import type { Id } from '../../core/records/values.ts';
import { isBlank, isOn, num } from '../../order/engine/amounts.ts';
import { isHeld } from '../../order/engine/kitchen.ts';
import { countedTax, divisorOf, isLive, isVoided } from '../../order/engine/line-facts.ts';
import type {
  ItemDiscountLine,
  ModifierLine,
  OrderItemLine,
  SoldLine,
  TaxLine,
} from '../../order/engine/order-record.ts';
import { amountForm } from './format-helper.ts';
import {
  courseName,
  digitsOf,
  modifierGroupName,
  type PrintedOrder,
  type PrintRecords,
  reasonName,
  signOf,
  sumOf,
} from './print-records.ts';
import { amountTags, type TagMap, textTags } from './template.ts';
import { namesOf, type PrintedRow, printQty2String } from './ticket-items.ts';

/**
 * Items and modifiers share these columns, which billedRow fills. The `singleqty` rates are for
 * one unit, the amounts for the row's whole quantity, after a split line has been divided.
 */
interface BilledRow extends PrintedRow {
  /**
   * Only a row with exactly 1 here is printed. The others still count in the group subtotals and
   * use up a number.
   */
  printonreceipt: number;
  /**
   * Comes from the line's stored total, divided by its split, and is not worked out from the rates
   * below.
   */
  final_price: number;
  hsn_code: string;
  discount: ItemDiscountLine[];
  tax: TaxLine[];
  tax_detail: string;
  /**
   * Zero when the row has no counted tax or no price of its own, so it can't stand in for the
   * amount before tax.
   */
  totaltaxableamount: number;
  singleqtyratewithouttax: number;
  singleqtyratewithtax: number;
  amountwithouttax: number;
  amountwithtax: number;
  /**
   * The line's `apply_rate` where one is filled in and the row is charged, otherwise the same as
   * `singleqtyratewithouttax`.
   */
  singleqtyconfiguredrate: number;
  amountwithconfiguredrate: number;
}

export interface ReceiptPrintModifier extends BilledRow {
  singleModItemRateWithouttax: number;
}

export interface ReceiptPrintItem extends BilledRow {
  /**
   * The unit rate less every discount that isn't voided, promotions included.
   */
  singleitemratewithouttax: number;
  amountWithModifiers: number;
  amountWithModifiersAndTax: number;
  amountWithModifierConfiguredRate: number;
  categoryunkid?: Id | null;
  subcategoryunkid?: Id | null;
  itemid: Id;
  void: number;
  /**
   * Already part of `total_discount`, so adding the two would count promotions twice.
   */
  total_promo: number;
  total_discount: number;
  modifier: ReceiptPrintModifier[];
}

/** The parts that weren't voided by themselves. The bill of a voided order shows all that it came to. */
export const standing = <Part extends { void?: number }>(parts: readonly Part[]): Part[] =>
  parts.filter((part) => !isVoided(part));

/** What a bill counts: nothing voided, and nothing that is still held. Of `asBilled` lines. */
export const billedLines = (lines: readonly OrderItemLine[]): OrderItemLine[] =>
  standing(lines).filter((line) => !isHeld(line));

/** The order as its bill shows it: who pays, be it a part, pays on what is still held, too. */
export function asBilled(order: PrintedOrder): PrintedOrder {
  // One live payment releases all held lines. With lines of 110.00 and 55.00, the second held, the
  // bill is 110.00 while unpaid and 165.00 once something is paid.
  if (!order.paymentdata.some(isLive)) return order;
  // The lines are copied, so the caller's order keeps its holds.
  return { ...order, orderdata: order.orderdata.map((line) => ({ ...line, hold: 0, holdcourse: 0 })) };
}

/**
 * A blank exemption flag keeps a tax out just as an exempt one does: the flag has to be filled in
 * and off.
 */
export const chargedTaxes = (taxes: readonly TaxLine[]): TaxLine[] =>
  taxes.filter((tax) => !isBlank(tax.isexempt) && !isOn(tax.isexempt));

/**
 * The default lets rows without discounts, such as a ticket's, come to zero instead of failing.
 */
export const findTotalDiscount = (discounts: readonly ItemDiscountLine[] = []): number =>
  sumOf(standing(discounts), (discount) => num(discount.discountamount));

const findTotalPromoDiscount = (discounts: readonly ItemDiscountLine[]) =>
  findTotalDiscount(discounts.filter((discount) => isOn(discount.ispromodiscount)));

/**
 * A quantity of zero gives zero, where plain division would put Infinity or NaN on the bill.
 */
const perUnit = (amount: number, quantity: number) => (quantity ? amount / quantity : 0);

export function getItemsForReceipt(
  records: PrintRecords,
  lines: readonly OrderItemLine[],
): ReceiptPrintItem[] {
  return billedLines(lines).map((line, index) => {
    // A quantity of 3 split by 2 is billed as 1.5, so at 10.00 the amount is 15.00, while
    // `quantity_print` still shows 3/2.
    const quantity = num(line.quantity) / divisorOf(line);
    const own = billedRow(records, line, quantity, num(line.baseprice));
    // Voided modifiers go before the numbering, so the numbers of the rest have no gaps.
    const modifier = standing(line.modifier).map((one, at) => modifierRow(records, one, line, at + 1));
    // A modifier's amounts already cover the line's quantity, so they are added as they are and
    // not multiplied again.
    const withModifiers = (field: 'amountwithouttax' | 'amountwithtax' | 'amountwithconfiguredrate') =>
      own[field] + sumOf(modifier, (row) => row[field]);
    return {
      srno: index + 1,
      ...namesOf(line),
      ...own,
      quantity_print: printQty2String(line.quantity, line.devideBy, line.soldbyweight),
      singleitemratewithouttax:
        own.singleqtyratewithouttax - perUnit(findTotalDiscount(line.discount), quantity),
      amountWithModifiers: withModifiers('amountwithouttax'),
      amountWithModifiersAndTax: withModifiers('amountwithtax'),
      amountWithModifierConfiguredRate: withModifiers('amountwithconfiguredrate'),
      final_price: num(line.totalprice) / divisorOf(line),
      remark: line.remark ?? '',
      seat_no: line.pax,
      course_name: courseName(records, line.courseunkid),
      categoryunkid: line.categoryunkid,
      subcategoryunkid: line.subcategoryunkid,
      itemid: line.productunkid,
      void: line.void,
      total_promo: findTotalPromoDiscount(line.discount),
      total_discount: findTotalDiscount(line.discount),
      modifier,
    };
  });
}

function modifierRow(
  records: PrintRecords,
  modifier: ModifierLine,
  line: OrderItemLine,
  srno: number,
): ReceiptPrintModifier {
  // Two of a modifier on a line of 3 make 6 units, and with the line split by 2 a quantity of 3.
  // The printed quantity is made from the 6 and the divisor.
  const units = num(modifier.quantity) * num(line.quantity);
  const quantity = units / divisorOf(line);
  // When this is off, no price is passed on: billedRow then gives zero rates but still adds the
  // modifier's tax to `amountwithtax`.
  const charged = isOn(modifier.applyrateonsale);
  const own = billedRow(records, modifier, quantity, charged ? num(modifier.price) : undefined);
  return {
    srno,
    ...namesOf(modifier, modifier.short_name),
    ...own,
    quantity_print: isOn(modifier.print_qty_on_receipt)
      ? printQty2String(units, line.devideBy, line.soldbyweight)
      : '',
    singleModItemRateWithouttax: charged
      ? own.singleqtyratewithouttax - perUnit(findTotalDiscount(modifier.discount), quantity)
      : 0,
    final_price: num(modifier.totalmodprice) / divisorOf(line),
    seat_no: line.pax,
    course_name: courseName(records, modifier.courseunkid, ''),
    modifiergroupname: modifierGroupName(records, modifier.modifiergroupunkid),
  };
}

/** Without a `basePrice` only its taxes are charged. Promotions are shown as discounts, so they are added back. */
function billedRow(
  records: PrintRecords,
  line: SoldLine & { hsncode?: string },
  quantity: number,
  basePrice?: number,
) {
  const charged = basePrice !== undefined;
  const tax = countedTax(line.tax);
  // A base price of 90 with a promotion of 10 on one unit gives a rate of 100. The promotion is
  // then taken off again where discounts are subtracted.
  const rate = charged ? basePrice + perUnit(findTotalPromoDiscount(line.discount), quantity) : 0;
  const amount = rate * quantity;
  const configured = charged && !isBlank(line.apply_rate) ? num(line.apply_rate) : rate;
  // One tax charged after discounts is enough to take all the line's discounts off its taxable
  // amount. With a rate of 100, a promotion of 10 and another discount of 10, that leaves 80,
  // otherwise 90.
  const afterDiscount = line.tax.some((one) => isOn(one.apply_after_discount));
  // A promotion is never taxed, whatever the tax says of discounts.
  const untaxed = line.discount.filter((one) => afterDiscount || num(one.ispromodiscount));
  const digits = digitsOf(records);
  const described = chargedTaxes(line.tax).map((one) => {
    // Type 0 is a percentage and gets the sign, as in "VAT 10.00% - AMT. 2.00". Other types print
    // the bare number.
    const rateText = amountForm(num(one.tax_rate), digits) + (num(one.tax_type) === 0 ? '%' : '');
    return `${one.tax_name} ${rateText} - AMT. ${amountForm(num(one.taxTotal), digits)}`;
  });
  return {
    quantity,
    singleqtyratewithouttax: rate,
    singleqtyratewithtax: rate + perUnit(tax, quantity),
    amountwithouttax: amount,
    amountwithtax: amount + tax,
    totaltaxableamount: charged && tax ? amount - findTotalDiscount(untaxed) : 0,
    singleqtyconfiguredrate: configured,
    amountwithconfiguredrate: configured * quantity,
    discount: line.discount,
    tax: line.tax,
    tax_detail: described.join(', '),
    printonreceipt: num(line.printon_receipt),
    hsn_code: line.hsncode ?? '',
    courseunkid: line.courseunkid ?? '',
    void_reason: reasonName(records, line.reason),
  };
}

/**
 * Everything beyond a ticket's columns is optional, so items, modifiers and ticket rows can share
 * one tag function. The nested modifiers are left out because each gets its tags from a call of
 * its own.
 */
type AnyRow = PrintedRow & Partial<Omit<ReceiptPrintItem & ReceiptPrintModifier, 'modifier'>>;

/** A ticket's rows have no amounts. */
export function getReceiptItemTag(records: PrintRecords, row: AnyRow, status = ''): TagMap {
  // `finalamount` is formatted here as text so that a row without a price prints blank, not zero.
  // `taxable_amount` takes off all standing discounts, whatever the taxes say, and so can differ
  // from `totaltaxableamount`.
  return {
    ...textTags({
      srno: row.srno,
      qty: row.quantity_print,
      itemname: row.itemname,
      alternatename: row.alternate_name_print,
      currencysign: signOf(records),
      preparationremark: row.remark,
      seat_no: row.seat_no,
      course_name: row.course_name,
      hsn_code: row.hsn_code,
      item_status: status,
      void_reason: row.void_reason,
      tax_detail: row.tax_detail,
      finalamount: row.final_price === undefined ? '' : amountForm(row.final_price, digitsOf(records)),
      modifire_group: row.modifiergroupname,
    }),
    ...amountTags({
      amountwithtax: row.amountwithtax,
      amountwithouttax: row.amountwithouttax,
      singleqtyratewithtax: row.singleqtyratewithtax,
      singleqtyratewithouttax: row.singleqtyratewithouttax,
      amountWithModifiers: row.amountWithModifiers,
      amountWithModifiersAndTax: row.amountWithModifiersAndTax,
      singleqtyconfiguredrate: row.singleqtyconfiguredrate,
      amountwithconfiguredrate: row.amountwithconfiguredrate,
      amountWithModifierConfiguredRate: row.amountWithModifierConfiguredRate,
      taxable_amount: num(row.amountwithouttax) - findTotalDiscount(row.discount),
      singleItemTaxableAmount: row.singleitemratewithouttax,
      singleModifierItemTaxableAmount: row.singleModItemRateWithouttax,
    }),
  };
}
