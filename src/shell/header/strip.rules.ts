/*
 * Answers questions about the header's strip, with single orders and tables or rooms treated
 * alike.
 */
import type { RunningOrderStripEntry, StripOrder } from './running-order-strip.ts';

type Strip = readonly RunningOrderStripEntry[];

const MAX_UNSAVED_ORDERS = 5;

/** The orders behind a button; a tap opens the first. */
export function ordersOf(entry: RunningOrderStripEntry): StripOrder[] {
  return entry.orders.length ? entry.orders : [{ ...entry, guestunkid: entry.guestunkid ?? '' }];
}

export function hasRoomForNewOrder(strip: Strip): boolean {
  // Counts orders, not buttons: a table with three new ones takes three of the five places.
  return strip.flatMap(ordersOf).filter((order) => order.isNew).length < MAX_UNSAVED_ORDERS;
}

/**
 * Gives -1 when no entry is active.
 */
export function activePosition(strip: Strip): number {
  return strip.findIndex((entry) => entry.isactive);
}
