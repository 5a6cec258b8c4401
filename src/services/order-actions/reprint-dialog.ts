import type { OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';

export type ReprintType = 'KOT' | 'captain' | 'label';

export interface ReprintResult {
  /** Copies of the chosen lines, ready for the printer: the held ones are fired. */
  orderdata: OrderItemLine[];
  printType: ReprintType;
}

/** The dialog in which the lines to print again are chosen. It changes nothing in the order. */
export abstract class ReprintDialog {
  /** Undefined when it is closed without a choice. */
  abstract open(order: OrderRecord): Promise<ReprintResult | undefined>;
}
