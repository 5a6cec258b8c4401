import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';
import { takeStoredIds } from '../../order/engine/stored-ids.ts';
import { isWaiting } from '../database/local-orders.ts';

type Note = NonNullable<OrderRecord['pushed']>;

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
 * The note of an order whose last save was cut off, with the lines as they were sent. Any of the attempts before may
 * be the one that has arrived.
 */
export function cutOffNote(attempted: OrderItemLine[], earlier?: Note): Note {
  const isRepeated = (line: OrderItemLine) =>
    attempted.some((own) => JSON.stringify(own) === JSON.stringify(line));
  return {
    ...MAY_HAVE_ARRIVED,
    cutOff: [...attempted, ...(earlier?.cutOff ?? []).filter((line) => !isRepeated(line))],
    quantities: quantitiesOf(attempted, earlier),
  };
}

/** `local`, once the version `sent` is about to leave the device. */
export const beingPushed = (local: OrderRecord, sent: OrderRecord): OrderRecord => ({
  ...local,
  pushed: { updated_at: sent.guestdata.updated_at, quantities: quantitiesOf(sent.orderdata, local.pushed) },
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

/** `local`, once its note has been held against the back office's `copy`. */
export function comparedWith(local: OrderRecord, copy: OrderRecord | undefined): OrderRecord {
  const { pushed } = local;
  if (!pushed) return local;
  if (!copy) return { ...local, pushed: { ...pushed, accepted: undefined, cutOff: undefined } };
  const unsynced = isWaiting(local);
  const unchanged = unsynced && pushed.updated_at === local.guestdata.updated_at;
  const arrived = unchanged && (pushed.accepted || showsArrival(copy, local));
  return {
    ...takeStoredIds(local, copy),
    unsynced,
    pushed: arrived ? { ...pushed, accepted: true } : undefined,
  };
}

/** Whether the back office's `copy` shows that it has got the order just as it was sent. */
export function showsArrival(copy: OrderRecord, sent: OrderRecord): boolean {
  // Others may have added to a new order since; one that holds less is an earlier version that came late.
  if (!sent.guestdata.foliounkid)
    return (
      copy.orderdata.length >= sent.orderdata.length && copy.paymentdata.length >= sent.paymentdata.length
    );
  // Another terminal's change can bear the same second.
  return copy.guestdata.updated_at === sent.guestdata.updated_at && holdsTheSame(copy, sent);
}

/** The same by the marks of what was new in it: the back office may have put its own time on the order. */
export function holdsAllNew(copy: OrderRecord, sent: OrderRecord): boolean {
  const partsOf = ({ orderdata, paymentdata }: OrderRecord) => [...orderdata, ...paymentdata];
  const marks = new Set(partsOf(copy).map(({ hash_code }) => hash_code));
  const added = partsOf(sent).filter(({ foliodetailunkid }) => !foliodetailunkid);
  return added.length > 0 && added.every(({ hash_code }) => marks.has(hash_code)) && holdsTheSame(copy, sent);
}

export const holdsTheSame = (copy: OrderRecord, sent: OrderRecord): boolean =>
  outlineOf(copy) === outlineOf(sent);

function outlineOf({ orderdata, paymentdata }: OrderRecord): string {
  const lines = orderdata.map((line) => `${line.productunkid} ${line.quantity} ${isLive(line)}`);
  return [...lines.sort(), paymentdata.filter(isLive).length].join();
}
