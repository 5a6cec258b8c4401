import { Common } from '../core/common.ts';
import { text } from '../core/texts/text.ts';
import { round4 } from './engine/amounts.ts';
import { findOrderTotal } from './engine/find-order-total.ts';
import { orderName } from './engine/order-name.ts';
import type { OrderRecord, SoldLine } from './engine/order-record.ts';

const common = new Common();

/** What a manager reads of the dishes for which his approval is asked: "4 Garlic bread". */
export const wordsOfDishes = (
  lines: readonly Pick<SoldLine, 'product_name' | 'quantity'>[],
  quantity?: number,
): string => lines.map((line) => `${round4(quantity ?? line.quantity)} ${line.product_name}`).join(', ');

/** The same of whole orders: "BK12 (4), 44.26", or "7 orders, 414.39". */
export function wordsOfOrders(orders: readonly OrderRecord[]): string {
  const total = orders.reduce((sum, order) => sum + findOrderTotal(order).finalTotal, 0);
  const which =
    orders.length === 1 ? orderName(orders[0].guestdata) : `${orders.length} ${text('order.lbl_orders')}`;
  return [which, common.toFixDecimal(total)].filter(Boolean).join(', ');
}
