import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { divisorOf } from '../../order/engine/line-facts.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';

export const NOT_PRINTED = 'The order is accepted, but could not be printed. Please reprint its KOT.';

const MAYBE_NOT_PRINTED =
  'No answer came. If the order no longer waits, it is accepted but not printed: please reprint its KOT.';

/** For a failed acceptance: one without an answer may have been carried out, and the kitchen knows nothing. */
export function warnOfMissingTicket(failure: unknown): never {
  throw isUnanswered(failure) ? new Refusal(MAYBE_NOT_PRINTED, failure) : failure;
}

/** A copy of the order whose lines are all new to the kitchen. */
export function wholeTicket(order: OrderRecord): OrderRecord {
  const ticket = structuredClone(order);
  for (const line of ticket.orderdata) line.difference = line.quantity / divisorOf(line);
  return ticket;
}
