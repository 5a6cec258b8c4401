/*
 * Prepares the captions and rows that the division screens show, without changing the order.
 * rowsOf brings items, charges and discounts into one row shape, so that a pane can treat them
 * alike. Item figures depend on the display settings, which choose between net and total amounts
 * and between the two product names.
 */
import { text, type TextKey } from '../../../core/texts/text.ts';
import { num, round4 } from '../../../order/engine/amounts.ts';
import { divisorOf } from '../../../order/engine/line-facts.ts';
import type { OrderHeader, OrderItemLine, SoldLine } from '../../../order/engine/order-record.ts';
import type { Share, ShareKind, SplitContent } from '../../../order/engine/regroup/order-division.ts';

export interface Figures {
  name: string;
  price: number;
  amount: number;
}

/** A line, a charge or a discount as a pane shows it. */
export interface PaneRow extends Figures {
  /** The same for a part in every state of the editor. */
  key: number;
  /** The quantity, the fixed amount or the percentage. */
  value: number;
  /**
   * Missing on a charge or discount that is shown but can't be moved.
   */
  share?: Share;
  modifiers: Figures[];
}

export interface Display {
  shownetamount: boolean;
  defaultNames: boolean;
}

export const orderLabel = ({ display_order_no }: OrderHeader) => `${text('order.lbl3')}: ${display_order_no}`;

/**
 * Places count from 0 and labels from 1, so place 0 reads as number 1.
 */
export const splitLabel = (place: number) => `${text('dinein.lbl12')} - ${place + 1}`;

export function pageTitle(caption: TextKey, header: OrderHeader): string {
  const table = header.ordertype === 'DINEIN' ? `${text('dinein.lbl1')} #: ${header.table_name}, ` : '';
  return `${text(caption)} - ${table}${orderLabel(header)}`;
}

export function rowsOf(content: SplitContent, display: Display): Record<ShareKind, PaneRow[]> {
  return {
    items: content.items.map(({ part, share }) => ({ key: share.index, share, ...lineRow(part, display) })),
    Extracharge: content.Extracharge.map(({ part, share }, key) => {
      // A charge with a share shows its fixed rate, one without shows its percentage. Such rows
      // have no share index to go by, hence the place in the list as key.
      const value = num(share ? part.rate : part.extrachargepercent);
      return {
        key,
        share,
        value,
        name: part.chargename,
        price: part.rate,
        amount: part.total,
        modifiers: [],
      };
    }),
    Discount: content.Discount.map(({ part, share }, key) => {
      // A discount has no unit price of its own, so the same figure serves as price and amount.
      const amount = num(part.discountamount);
      return {
        key,
        share,
        value: part.value,
        name: part.discount_name,
        price: amount,
        amount,
        modifiers: [],
      };
    }),
  };
}

function lineRow(line: OrderItemLine, { shownetamount, defaultNames }: Display) {
  // The alternate name is used only when default names are off and it isn't empty.
  const nameOf = (sold: SoldLine) => (!defaultNames && sold.alternate_name) || sold.product_name;
  // Net: a base of 5 for 2 units gives price 5 and amount 10. Otherwise a total of 12 for 2 units
  // gives price 6, and the amount is 12 over the line's divisor, for modifiers too.
  const figures = (units: number, base: number, total: number) =>
    shownetamount
      ? { price: base, amount: base * units }
      : { price: total / units, amount: total / divisorOf(line) };
  return {
    name: nameOf(line),
    value: line.quantity,
    ...figures(line.quantity, line.baseprice, line.totalprice),
    modifiers: line.modifier.map((modifier) => {
      // A modifier's quantity is per unit of the line: 2 on a line of 1.5 makes "3x". Rounding
      // keeps a product such as 0.1 times 3 from showing a long tail of decimals.
      const units = round4(modifier.quantity * line.quantity);
      return {
        name: `${units}x ${nameOf(modifier)}`,
        ...figures(units, modifier.price, modifier.totalmodprice),
      };
    }),
  };
}
