/*
 * Turns a priced document into texts for tables and a panel of totals. `pricedDetail` calculates
 * the totals, takes from `pricedColumns` what the lines give reason to show, and passes the totals
 * on to `pricedTotals` as a function. Forms can use the same columns and rows with entries of
 * their own, so a change here reaches both uses.
 */
import { isOn } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import {
  calculateInvOrderTotal,
  signed,
  type PurchaseOrderTotals,
} from '../../../services/inventory/engine/pricing.ts';
import type {
  Adjustment,
  Discount,
  PricedDocument,
  PurchaseOrderLine,
} from '../../../services/inventory/engine/records.ts';
import { numberOf } from '../../../services/inventory/engine/values.ts';
import { money, plain, quantity, rateText, type Column, type TotalRow } from './grid.ts';
import type { DocumentDetail } from './register-definition.ts';

type PricedColumn = Column<PurchaseOrderLine>;

/**
 * The type is a flag: on for an amount, off for a percentage.
 */
export const discountSign = ({ discounttype }: Discount): string => (isOn(discounttype) ? '$' : '%');

/**
 * Adds just the plus; a negative number brings its own minus. With two decimals 5 becomes "+5.00",
 * and zero stays "0.00" without a sign.
 */
const withSign = (adjustment: Adjustment) => (signed(adjustment) > 0 ? '+' : '') + money(signed(adjustment));

/**
 * Ten percent reads "−10 %", an amount of ten "−10". No discount gives an empty text, which the
 * grid drops before it joins the marks.
 */
const discountMark = ({ discount }: PurchaseOrderLine) =>
  numberOf(discount.discountValue)
    ? `−${plain(discount.discountValue)}${isOn(discount.discounttype) ? '' : ' %'}`
    : '';

/** The columns from the price on, as they are read. A form lays its entries over them. */
export function pricedColumns() {
  // In the cell the sign comes first: ten percent reads "%10".
  const discount = ({ discount }: PurchaseOrderLine) =>
    numberOf(discount.discountValue) ? discountSign(discount) + plain(discount.discountValue) : '';
  return {
    price: { label: text('purchaseorder.lbl_poprice'), times: true, text: (line) => rateText(line.rate) },
    discount: { label: text('purchaseorder.lbl_podiscount'), away: true, mark: discountMark, text: discount },
    tax: {
      label: text('purchaseorder.lbl_potax'),
      away: true,
      words: true,
      // The first entry names the tax; an empty list leaves the cell blank.
      text: (line) => line.taxlist[0]?.taxgroup_name ?? '',
    },
    subtotal: {
      label: text('purchaseorder.lbl_subtotal'),
      away: true,
      text: (line) => money(line.totalWithTax),
    },
    adjustment: {
      label: text('purchaseorder.lbl_poadjustment'),
      away: true,
      // Zero leaves no mark before the arrow, whereas the cell itself prints it as a figure.
      mark: ({ adjustment }) => (signed(adjustment) ? withSign(adjustment) : ''),
      text: (line) => withSign(line.adjustment),
    },
    total: {
      label: text('purchaseorder.lbl_total'),
      strong: true,
      text: (line) => money(line.amount),
    },
  } satisfies Record<string, PricedColumn>;
}

/** The document's own discount and adjustment stand between the lines' sums and the total. */
export function pricedTotals(
  totals: () => PurchaseOrderTotals,
  own: [Omit<TotalRow, 'label'>, Omit<TotalRow, 'label'>],
): TotalRow[] {
  // Both labels serve twice: for the calculated sum, and with a prefix for the document's own
  // figure.
  const [discount, adjustment] = [
    text('purchaseorder.lbl_podiscount'),
    text('purchaseorder.lbl_poadjustment'),
  ];
  // Each text calls `totals` anew, so a form that recalculates needs no new rows. `own` is the
  // discount first, then the adjustment; the two have the same type, so the compiler would not
  // notice a swap.
  return [
    { label: text('purchaseorder.lbl_itemprice'), text: () => money(totals().itemTotal.totalBaseAmount) },
    { label: text('purchaseorder.lbl_poextracharge'), text: () => money(totals().ecTotal.totalBaseAmount) },
    { label: discount, text: () => money(totals().orderTotal.discountTotal) },
    { label: text('purchaseorder.lbl_potax'), text: () => money(totals().orderTotal.TaxTotal) },
    { label: adjustment, text: () => money(totals().orderTotal.adjustmentTotal) },
    { label: `${text('dinein.lbl39')} ${discount}`, ...own[0] },
    { label: `${text('dinein.lbl39')} ${adjustment}`, ...own[1] },
    {
      label: text('purchaseorder.lbl_total'),
      grand: true,
      text: () => money(totals().orderTotal.FinalTotal),
    },
  ];
}

/** Tables and totals of a purchase order, a goods receipt or a return, for the register's pane. */
export function pricedDetail(document: PricedDocument): Pick<DocumentDetail, 'tables' | 'totals'> {
  // Once is enough here, as the pane only reads; the rows below get this same result each time
  // they ask.
  const totals = calculateInvOrderTotal(document, storedMaster.digits);
  const { price, discount, tax, subtotal, adjustment, total } = pricedColumns();
  // The pane is narrow: columns that would say nothing give way.
  const lines = [...document.item_detail, ...document.charge_detail];
  // Items and charges are judged together, so a discount on a single charge brings the column into
  // both tables.
  const discounted = lines.some((line) => numberOf(line.discount.discountValue)) ? [discount] : [];
  // The subtotal has its place just beside an adjustment, so the two come and go together.
  const adjusted = lines.some((line) => signed(line.adjustment)) ? [subtotal, adjustment] : [];
  const taxed = lines.some((line) => line.taxlist.length) ? [tax] : [];
  // With taxes but neither discounts nor adjustments this leaves price, tax and total.
  const rest: PricedColumn[] = [price, ...discounted, ...taxed, ...adjusted, total];
  const name = (label: string): PricedColumn => ({ label, text: (line) => line.name });
  // For the items alone: the table of charges goes from the name straight to the price.
  const amount: PricedColumn = {
    label: text('common_report.lbl15'),
    text: (line) => quantity(line.qty, line),
  };
  const charges = text('purchaseorder.lbl_poextracharge');
  return {
    tables: [
      {
        heading: text('common_report.lbl61'),
        lines: () => document.item_detail,
        columns: [name(text('purchaseorder.lbl_poitem')), amount, ...rest],
      },
      { heading: charges, lines: () => document.charge_detail, columns: [name(charges), ...rest] },
    ],
    totals: pricedTotals(
      () => totals,
      [
        { text: () => money(totals.orderTotal.orderDiscount) },
        { text: () => withSign(document.order_detail.adjustment) },
      ],
    ),
  };
}
