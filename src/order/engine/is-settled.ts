import { roundTo } from './amounts.ts';
import { findOrderTotal } from './find-order-total.ts';
import { isLive } from './line-facts.ts';
import type { OrderRecord } from './order-record.ts';

/** A live payment exists and nothing is due in the currency's `digits`. Leaves the order as it is. */
export function isSettled(order: OrderRecord, digits: number): boolean {
  if (!order.paymentdata?.some(isLive)) return false;
  const extrachargedata = order.extrachargedata?.map((charge) => ({ ...charge }));
  return roundTo(findOrderTotal({ ...order, extrachargedata }).baldue, digits) <= 0;
}
