import type { Numeric } from '../../../core/records/values.ts';
import { linesHeldBy } from '../../../order/engine/arrival.ts';
import { positionId } from '../../../order/engine/line-facts.ts';
import type { OrderHeader, OrderRecord } from '../../../order/engine/order-record.ts';
import { isOrder, type OrderMark } from '../../../order/engine/stored-ids.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';

/** With a number after it, what a new order is called until its first save. */
export const NEW_ORDER_LABEL = 'New Order-';
/** What it is called after a failed save, where only the back office gives numbers. */
export const UNNUMBERED = 'New Order';

/** Running orders to ask for: neither the strip nor the card's list has a second page. */
export const MOST_LISTED = 200;

export const keyOf = ({ modified }: UnsavedOrderEntry): string => modified.guestdata.guestunkid;

export const isEntryOf = ({ modified }: UnsavedOrderEntry, mark: OrderMark): boolean =>
  isOrder(modified.guestdata, mark);

/** `row`: of a list of orders. */
export const isRowOf = (
  { order_timestamp, ...row }: Omit<OrderMark, 'guestunkid'> & { order_timestamp: Numeric },
  header: OrderHeader,
): boolean => isOrder(header, { ...row, guestunkid: order_timestamp });

export const isNew = (order: OrderRecord): boolean => Number(order.guestdata.isNewOrder) === 1;

export const differs = (a: unknown, b: unknown): boolean => JSON.stringify(a) !== JSON.stringify(b);

export const hasChanged = ({ modified, original }: UnsavedOrderEntry): boolean => differs(modified, original);

/** The guest of a new order is entered before its baseline is taken, and so isn't a change. */
export function hasGuest(order: OrderRecord): boolean {
  const { fname, mobile, address, remarks } = order.guestdata;
  return isNew(order) && !!(fname || mobile || address || remarks);
}

/** Whether somebody has typed something into the order that only this screen has. */
export const holdsWork = (entry: UnsavedOrderEntry): boolean => hasGuest(entry.modified) || hasChanged(entry);

/** There is something on the order, be it typed just now or saved long ago. */
export const isInHand = (entry: UnsavedOrderEntry): boolean =>
  entry.modified.orderdata.length > 0 || holdsWork(entry);

/**
 * Lines that were added to the saved order from outside, such as a guest's, join the open order beside the user's
 * own changes. False when something else has changed there, too: the order can't be saved any more.
 */
export function takeAddedLines({ modified, original }: UnsavedOrderEntry, stored: OrderRecord): boolean {
  if (linesHeldBy(stored, original.orderdata).length < original.orderdata.length) return false;
  const known = new Set(original.orderdata.map((line) => line.foliodetailunkid));
  const next = modified.orderdata.length;
  const added = stored.orderdata
    .filter((line) => !known.has(line.foliodetailunkid))
    .map((line, index) => ({ ...line, itemorderid: positionId(next + index) }));
  for (const order of [modified, original]) {
    order.orderdata.push(...structuredClone(added));
    order.guestdata.hash_code = stored.guestdata.hash_code;
  }
  return true;
}

/** 0 for an order that has a real number. */
export function labelNumber({ guestdata: { display_order_no } }: OrderRecord): number {
  return display_order_no?.startsWith(NEW_ORDER_LABEL)
    ? Number(display_order_no.slice(NEW_ORDER_LABEL.length))
    : 0;
}

/** Where the screen turns when `left` is done: to the entry before it, else to the last. */
export function entryAfter<T>(entries: readonly T[], left: T): T | undefined {
  return entries[entries.indexOf(left) - 1] ?? entries.findLast((entry) => entry !== left);
}
