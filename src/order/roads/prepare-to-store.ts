import { Refusal } from '../../core/api/refusal.ts';
import { text } from '../../core/texts/text.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { orderTotals } from '../order-arithmetic.ts';
import { storedMaster } from '../stored-master.ts';
import { isPaidAnew, numberIfPaid } from './save.rules.ts';

/** Refuses an order whose lines have become less than its fixed discount. */
export function checkTotal(order: OrderRecord): void {
  if (orderTotals.calculateOrderAmount(structuredClone(order)).finalTotal < 0)
    throw new Refusal(text('front_common.lbl_lowerdisamount'));
}

/** What every road does with an order that it is about to store. */
export function prepareToStore(order: OrderRecord): void {
  checkTotal(order);
  numberIfPaid(order, storedMaster.digits);
  if (isPaidAnew(order)) order.guestdata.receipt_print_counter = 0;
}
