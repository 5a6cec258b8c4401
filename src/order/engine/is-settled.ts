import { roundTo } from './amounts.ts';
import { findOrderTotal } from './find-order-total.ts';
import { isLive } from './line-facts.ts';
import type { OrderRecord } from './order-record.ts';

type OrderParts = Omit<OrderRecord, 'guestdata'>;

/** A live payment exists and nothing is due in the currency's `digits`. */
export function isSettled(order: OrderParts, digits: number): boolean {
  return !!order.paymentdata?.some(isLive) && nothingDue(order, digits);
}

/** Settled, or on the house: what costs nothing gets no payment, only its receipt number. */
export function isClosed(order: OrderRecord, digits: number): boolean {
  return (!!order.guestdata.receiptno || !!order.paymentdata?.some(isLive)) && nothingDue(order, digits);
}

export const nothingDue = (order: OrderParts, digits: number): boolean => dueOn(order, digits) <= 0;

export const isOverpaid = (order: OrderParts, digits: number): boolean => dueOn(order, digits) < 0;

const dueOn = (order: OrderParts, digits: number): number => roundTo(findOrderTotal(order).baldue, digits);
