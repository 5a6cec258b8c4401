import { arrivalOf } from '../../order/engine/arrival.ts';
import { heardFromOne, isHeld, stillHeard } from '../../order/engine/kitchen.ts';
import type { OrderHeader, OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';
import { isSamePart, takeStoredIds } from '../../order/engine/stored-ids.ts';
import { isWaiting } from '../database/local-orders.ts';

type Note = NonNullable<OrderRecord['pushed']>;

/** The header's, of each save. A back office may put its own time in the first. */
const STAMPS = ['updated_at', 'modified_datetime'] as const;

/** The note of an order of which some version, nobody knows which, may have arrived. */
export const MAY_HAVE_ARRIVED: Note = { updated_at: '' };

/** What has been sent of the lines, now and, unanswered, before: no other quantity there is this device's doing. */
export function quantitiesOf(lines: readonly OrderItemLine[], earlier?: Note): Note['quantities'] {
  const sent = { ...earlier?.quantities };
  for (const { hash_code, quantity } of lines)
    sent[hash_code] = [...new Set([...(sent[hash_code] ?? []), quantity])];
  return sent;
}

/** The note of an order whose save got no answer. */
export const unansweredNote = ({ orderdata, pushed }: OrderRecord): Note => ({
  ...MAY_HAVE_ARRIVED,
  quantities: quantitiesOf(orderdata, pushed),
});

/**
 * The note of an order whose last save was cut off, with the lines and the header as they were sent. Any of the attempts
 * before may be the one that has arrived.
 */
export function cutOffNote(attempted: OrderItemLine[], earlier?: Note, header?: OrderHeader): Note {
  const isRepeated = (line: OrderItemLine) =>
    attempted.some((own) => JSON.stringify(own) === JSON.stringify(line));
  return {
    ...MAY_HAVE_ARRIVED,
    cutOff: [...attempted, ...(earlier?.cutOff ?? []).filter((line) => !isRepeated(line))],
    headers: header ? [...(earlier?.headers ?? []), header] : earlier?.headers,
    quantities: quantitiesOf(attempted, earlier),
  };
}

/** `local`, once the version `sent` is about to leave the device. */
export const beingPushed = (local: OrderRecord, sent: OrderRecord): OrderRecord => ({
  ...local,
  pushed: {
    updated_at: sent.guestdata.updated_at,
    quantities: quantitiesOf(sent.orderdata, local.pushed),
    heard: sent.pushed?.heard,
  },
});

/** `local`, with what a hotel has answered to the payments of `told`: if it changes on its way, it is charged no more. */
export const withHotelAnswers = (local: OrderRecord, told: OrderRecord): OrderRecord => ({
  ...local,
  paymentdata: local.paymentdata.map((payment) => {
    const { description, updated } = told.paymentdata.find((other) => isSamePart(other, payment)) ?? payment;
    return { ...payment, description, updated: payment.updated || updated };
  }),
});

/** `local`, once the back office has answered that it holds the pushed version. */
export function acceptedAs(local: OrderRecord, foliounkid: string): OrderRecord {
  return {
    ...local,
    guestdata: { ...local.guestdata, foliounkid },
    unsynced: isWaiting(local),
    pushed: { ...(local.pushed ?? MAY_HAVE_ARRIVED), accepted: true },
  };
}

/** The back office holds the order as it is on the device: it is only read back. */
export const hasArrived = ({ pushed, guestdata }: OrderRecord): boolean =>
  !!pushed?.accepted && pushed.updated_at === guestdata.updated_at;

/** Whether a merge may let the kitchen have another number of a dish than either terminal has told it of. */
export const mayFireOthers = (local: OrderRecord): boolean =>
  isWaiting(local) && local.orderdata.some((line) => line.foliodetailunkid && (isHeld(line) || line.updated));

/** `local`, with what the kitchen has heard of such dishes before the merge. */
export function withHeard(local: OrderRecord, copy: OrderRecord | undefined, earlier?: Note): OrderRecord {
  const lines = copy?.orderdata ?? [];
  const heard = { ...heardFromOne(local.orderdata, lines), ...stillHeard(earlier?.heard, lines) };
  if (!isWaiting(local) || !Object.keys(heard).length) return local;
  return { ...local, pushed: { ...MAY_HAVE_ARRIVED, ...local.pushed, heard } };
}

/** `local`, once its note has been held against the back office's `copy`. */
export function comparedWith(local: OrderRecord, copy: OrderRecord | undefined): OrderRecord {
  const { pushed } = local;
  if (!pushed) return local;
  if (!copy) return { ...local, pushed: { ...pushed, accepted: undefined, cutOff: undefined } };
  const unsynced = isWaiting(local);
  const unchanged = unsynced && pushed.updated_at === local.guestdata.updated_at;
  // What has no mark of its own, such as a print's count, may have been changed after an earlier version arrived.
  const hasStamp =
    !local.guestdata.foliounkid || STAMPS.some((name) => copy.guestdata[name] === local.guestdata[name]);
  const arrived = unchanged && (pushed.accepted || (hasStamp && arrivalOf(local, copy) !== 'no'));
  return {
    ...takeStoredIds(local, copy),
    unsynced,
    pushed: arrived ? { ...pushed, accepted: true } : undefined,
  };
}
