import type { OrderRecord } from '../../order/engine/order-record.ts';
import { readOrder } from '../../order/engine/read-order.ts';

const LISTS = ['orderdata', 'paymentdata', 'extrachargedata', 'discountdata', 'tipdata', 'roundoff'] as const;

/**
 * Whether a stored row is an order; one of an older version gets the lists that it lacks.
 * A garbled row is passed over and left where it is, so that it can't hold up the others.
 */
export function isReadable(row: unknown): row is OrderRecord {
  const order = row as OrderRecord | undefined;
  try {
    if (!order?.guestdata?.guestunkid || !Array.isArray(order.orderdata))
      throw new TypeError('This is no order.');
    const isComplete =
      LISTS.every((list) => Array.isArray(order[list])) &&
      order.orderdata.every((line) => line.modifier && line.tax && line.discount);
    if (!isComplete) readOrder(order);
    return true;
  } catch (error) {
    console.warn('A stored order cannot be read', error);
    return false;
  }
}
