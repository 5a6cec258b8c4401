import type { OrderRecord } from '../../../order/engine/order-record.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';

/** With a number after it, what a new order is called until its first save. */
export const NEW_ORDER_LABEL = 'New Order-';
/** What it is called after a failed save, where only the back office gives numbers. */
export const UNNUMBERED = 'New Order';

/** Running orders to ask for: neither the strip nor the card's list has a second page. */
export const MOST_LISTED = 200;

export const keyOf = ({ modified }: UnsavedOrderEntry): string => modified.guestdata.guestunkid;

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
