import { Privilege } from '../../core/privileges.ts';
import { readDate, readUtc } from '../../core/dates/date-forms.ts';
import type { Numeric } from '../../core/records/values.ts';
import { num } from '../engine/amounts.ts';
import { findOrderTotal } from '../engine/find-order-total.ts';
import { isSettled } from '../engine/is-settled.ts';
import { OWED_FOR_MS } from '../engine/kitchen.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderItemLine, OrderRecord } from '../engine/order-record.ts';

/** A row of an order list that is to be voided. */
export interface SelectedOrder {
  foliounkid: string;
  /** The order's business date, "YYYY-MM-DD". */
  orderDate: string;
  /** As the list shows it. */
  isSettled: boolean;
  /** The same, where the list has the back office's own sum. */
  due?: Numeric;
}

/** The first order's date decides for the whole selection. Being system-defined grants nothing here. */
export function mayVoid(selected: SelectedOrder[], codes: readonly string[], workingDay: string): boolean {
  if (selected[0].orderDate !== workingDay) return codes.includes(Privilege.voidEarlierOrder);
  return selected.every(({ isSettled }) =>
    codes.includes(isSettled ? Privilege.voidSettledOrder : Privilege.voidRunningOrder),
  );
}

/** Whether an order is still what was to be voided: as it was read for an approval or, without one, as the list showed it. */
export function isAsShown(
  order: OrderRecord,
  { isSettled: wasSettled, due }: SelectedOrder,
  approved: OrderRecord | undefined,
  digits: number,
): boolean {
  const paymentsOf = ({ paymentdata }: OrderRecord) =>
    String(paymentdata.filter(isLive).map(({ foliodetailunkid, amount }) => [foliodetailunkid, amount]));
  const { baldue, finalTotal } = findOrderTotal(order);
  if (approved)
    return finalTotal === findOrderTotal(approved).finalTotal && paymentsOf(order) === paymentsOf(approved);
  if (due === undefined) return wasSettled || !isSettled(order, digits);
  // A list may round in its own way, and show what was paid too much as paid.
  return Math.abs(Math.max(baldue, 0) - Math.max(num(due), 0)) < 10 ** -digits;
}

/** As the back office will have it. */
export const asVoid = (order: OrderRecord): OrderRecord => ({
  ...order,
  guestdata: { ...order.guestdata, isvoid: 1 },
});

/** The copy from which the void tickets are printed: they announce the lines that were still live. */
export function voidTicketOf(
  order: OrderRecord,
  stamp: { reasonunkid: string; voidBy: string; void_datetime: string },
): OrderRecord {
  const copy = structuredClone(order);
  Object.assign(copy.guestdata, stamp);
  for (const line of copy.orderdata) {
    line.canPrintVoidKOT = isLive(line);
    if (line.canPrintVoidKOT) line.reason = stamp.reasonunkid;
  }
  return copy;
}

const DAY_MS = 24 * 60 * 60_000;

/**
 * What the kitchen may still be making of an order that nobody owes anything for: what it has heard of within the hour.
 * The lines have working date-times, of which only the time of day can be trusted: the day may have been closed since.
 */
export function stillMade({ guestdata, orderdata }: OrderRecord, now = new Date()): OrderItemLine[] {
  if (now.getTime() - readUtc(guestdata.updated_at).getTime() > OWED_FOR_MS) return [];
  const ageOf = ({ modified_time, order_time }: OrderItemLine) =>
    (now.getTime() - readDate(modified_time || order_time).getTime()) % DAY_MS;
  return orderdata.filter((line) => !((ageOf(line) + DAY_MS) % DAY_MS > OWED_FOR_MS));
}
