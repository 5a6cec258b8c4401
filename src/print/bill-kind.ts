import type { PrintMoments } from '../core/common.ts';
import { findOrderTotal } from '../order/engine/find-order-total.ts';
import type { PrintedOrder } from './engine/print-records.ts';

export const BILL_COUNTERS = {
  GUESTCHECK: 'guestcheck_print_counter',
  RECEIPT: 'receipt_print_counter',
} as const;
export type BillKind = keyof typeof BILL_COUNTERS;

/** Whether the order isn't paid to the cent. */
const isDue = (order: Partial<PrintedOrder>): boolean => findOrderTotal(order).baldue !== 0;

/** A guest check for an order that is due, where the terminal prints those; else the receipt. */
export const billKindOf = (order: Partial<PrintedOrder>, { printGuestCheck }: PrintMoments): BillKind =>
  printGuestCheck && isDue(order) ? 'GUESTCHECK' : 'RECEIPT';

/** As what a bill counts: one that the guest has yet to pay is no receipt, whatever it is printed with. */
export const countedAs = (order: Partial<PrintedOrder>, template: BillKind): BillKind =>
  isDue(order) ? 'GUESTCHECK' : template;
