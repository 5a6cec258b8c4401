import { asUntold } from '../../order/engine/kitchen.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';

/** A copy of the order whose lines are all new to the kitchen. */
export function wholeTicket(order: OrderRecord): OrderRecord {
  return structuredClone({ ...order, orderdata: asUntold(order.orderdata) });
}
