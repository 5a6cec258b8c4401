import type { OrderRecord } from '../../order/engine/order-record.ts';

/** What the synchronisation needs of the order roads: those who keep books about orders hear of what it stores. */
export abstract class OrderBooks {
  /** Writes what a hotel answers into the payments. */
  abstract beforeStoring(orders: OrderRecord[]): Promise<void>;
  /** `sent` is the device's own. Never rejects. */
  abstract afterStoring(stored: OrderRecord, sent?: OrderRecord): Promise<void>;
}
