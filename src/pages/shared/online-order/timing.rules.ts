import { isEmpty, type Numeric } from '../../../core/records/values.ts';
import { type HubOrder, momentOf, sourceOf, statusOf } from '../../../services/online-orders/hub-order.ts';

/** The time that an order is allowed: `totalTime` seconds up to `deadline`, which is in ms. */
export interface Span {
  deadline: number;
  totalTime: number;
}

export const NO_DELAY = '0m 0s';
const MINUTES_TO_ACCEPT = new Map([
  ['zomato', 5],
  ['quenby', 15],
]);
const USUAL_MINUTES_TO_ACCEPT = 10;

/** In ms; not a number for a time that is missing or can't be read. */
export const timeOf = (time: Numeric | null | undefined): number => (isEmpty(time) ? NaN : momentOf(time));

/** The client key is the order's creation in unix seconds. */
export const createdAt = ({ order }: HubOrder): number => timeOf(order.details.guestunkid) * 1000;

export const isClosed = (order: HubOrder): boolean => ['completed', 'cancelled'].includes(statusOf(order));

const between = (start: number, deadline: number): Span => ({
  deadline,
  totalTime: (deadline - start) / 1000 || 0,
});

function acceptanceWindow(order: HubOrder): Span {
  const start = timeOf(order.order.details.ordered_time);
  const totalTime = (MINUTES_TO_ACCEPT.get(sourceOf(order)) ?? USUAL_MINUTES_TO_ACCEPT) * 60;
  return { deadline: start + totalTime * 1000, totalTime };
}

export function spanOnBoard(order: HubOrder): Span {
  if (['placed', 'onhold'].includes(statusOf(order))) return acceptanceWindow(order);
  return between(createdAt(order), timeOf(order.order.details.expected_delivery_time1));
}

export function spanInDetail(order: HubOrder): Span {
  const { order_type, ordered_time, expected_delivery_time } = order.order.details;
  const status = statusOf(order);
  if (status === 'placed' || (status === 'onhold' && isEmpty(order_type))) return acceptanceWindow(order);
  return between(timeOf(ordered_time), timeOf(expected_delivery_time));
}

/** A span without a length that hasn't run out has the highest share of all. */
export function timingAt({ deadline, totalTime }: Span, now: number) {
  const timeLeft = Math.max((deadline - now) / 1000 || 0, 0);
  const share = totalTime > 0 ? Math.round((timeLeft / totalTime) * 100) : Number.MAX_SAFE_INTEGER;
  return { timeLeft, timeLeftInPercentage: timeLeft ? share : 0 };
}

/** "3h 20m", or "2m 5s" under an hour; empty when an end can't be read. */
export function getTimeDiff(start: number, end: number): string {
  const seconds = Math.floor(Math.max(end - start, 0) / 1000);
  if (Number.isNaN(seconds)) return '';
  const minutes = Math.floor(seconds / 60);
  return minutes < 60 ? `${minutes}m ${seconds % 60}s` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}
