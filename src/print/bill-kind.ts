import type { PrintMoments } from '../core/common.ts';
import { findOrderTotal } from '../order/engine/find-order-total.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';

export const BILL_COUNTERS = {
  GUESTCHECK: 'guestcheck_print_counter',
  RECEIPT: 'receipt_print_counter',
} as const;
export type BillKind = keyof typeof BILL_COUNTERS;

/** A guest check for an order that isn't paid to the cent, where the terminal prints those; else the receipt. */
export function billKindOf(order: OrderRecord, { printGuestCheck }: PrintMoments): BillKind {
  // Of a copy: summing marks saved charges as changed.
  return printGuestCheck && findOrderTotal(structuredClone(order)).baldue !== 0 ? 'GUESTCHECK' : 'RECEIPT';
}
