import type { OrderRecord } from '../../order/engine/order-record.ts';

/** What the synchronisation needs of the hotel roads. */
export abstract class PendingPostings {
  /** Tells the hotel system what it missed of orders saved offline, and writes its ids into their payments. */
  abstract beforeSave(orders: OrderRecord[]): Promise<void>;
}
