import type { OrderHeader, OrderRecord } from '../../order/engine/order-record.ts';
import { isSameOrder, takeStoredIds } from '../../order/engine/stored-ids.ts';
import { readUtc, utcDateTimeText } from '../dates/date-forms.ts';
import { isReadable } from './readable-order.ts';
import type { Decision, LocalStore } from './local-store.ts';

export type PrintCounterKind = 'GUESTCHECK' | 'RECEIPT';

/** What the synchronisation wants done with a local order, provided that it is still as it was seen. */
export interface Reconciliation {
  key: string;
  /** `versionOf` the local order when it was read; missing when there was none. */
  seen?: string;
  /** The back office's copy, which may have another key. Without one the local order is removed. */
  order?: OrderRecord;
}

/** The order holds something that the back office has not confirmed. */
export const isWaiting = (order: OrderRecord): boolean => !!order.unsynced || !order.guestdata.foliounkid;

/** Whether `stored` holds waiting changes that were made neither before `order` was opened nor by its screen. */
export function holdsOthersChanges(stored: OrderRecord | undefined, order: OrderRecord): boolean {
  if (!stored?.edition || !isWaiting(stored)) return false;
  return stored.edition !== order.edition && stored.edition !== order.draft;
}

/** Differs between any two states in which an order is stored. */
export function versionOf(order: OrderRecord | undefined): string | undefined {
  return order && `${order.guestdata.updated_at} ${order.guestdata.hash_code} ${isWaiting(order)}`;
}

/** The orders kept on the device. Whether one is waiting is a mark on the order, never a matter of clocks. */
export class LocalOrders {
  private readonly store: LocalStore;
  /** Key and name, known since the last full read: the header asks for their number after every change. */
  private waiting: Map<string, string> | undefined;

  constructor(store: LocalStore) {
    this.store = store;
  }

  async read(keys?: readonly string[]): Promise<OrderRecord[]> {
    const orders = (await this.store.read('order', keys)).filter(isReadable);
    if (!keys)
      this.waiting = new Map(orders.filter(isWaiting).map((o) => [o.guestdata.guestunkid, nameOf(o)]));
    return orders;
  }

  async countWaiting(): Promise<number> {
    // Even a read that finds nothing waits for the writes that are under way.
    await this.read(this.waiting ? [''] : undefined);
    return this.waiting?.size ?? 0;
  }

  /** The store has been emptied behind our back. Gives the names of the orders that nobody has now. */
  takeLoss(): string[] {
    const lost = [...(this.waiting?.values() ?? [])];
    this.waiting = undefined;
    return lost;
  }

  /** False, with nothing stored, when that would cost somebody else's waiting changes. */
  async save(key: string, order: OrderRecord): Promise<boolean> {
    const copy = snapshot(order);
    let isFree = false;
    await this.change([key], (found) => {
      const stored = found.get(key);
      isFree = !holdsOthersChanges(stored, copy);
      return isFree ? [[key, changedHere(nextEdition(copy, stored), stored)]] : [];
    });
    return isFree;
  }

  update(key: string, order: OrderRecord): Promise<void> {
    const copy = snapshot(order);
    return this.edit(key, (stored) => stored && changedHere(nextEdition(copy, stored), stored));
  }

  /** For notes and ids, which are no change of the order. */
  amend(keys: string[], amended: (stored: OrderRecord) => OrderRecord): Promise<void> {
    return this.change(keys, (stored) => [...stored].map(([key, order]) => [key, amended(order)]));
  }

  /** `confirmed`: the back office has the count already, so it is no reason to synchronise. */
  setPrintCount(
    key: string,
    kind: PrintCounterKind,
    count: number,
    stamp: Partial<OrderHeader>,
    confirmed: boolean,
  ): Promise<void> {
    return this.edit(key, (stored) => {
      if (!stored) return undefined;
      const guestdata: OrderHeader = { ...stored.guestdata, ...stamp };
      // 1 says that guest data changed too, which must still reach the back office.
      if (guestdata.updated !== 1) guestdata.updated = 2;
      if (kind === 'GUESTCHECK') guestdata.guestcheck_print_counter = count;
      if (kind === 'RECEIPT') guestdata.receipt_print_counter = count;
      const order = { ...stored, guestdata };
      return confirmed && !isWaiting(stored) ? order : changedHere(order, stored);
    });
  }

  remove(key: string): Promise<void> {
    return this.edit(key, () => undefined);
  }

  async clear(): Promise<void> {
    await this.store.clear('order');
    this.waiting = undefined;
  }

  /** See `DatabaseService.keepSavedOrder`. */
  keepSaved(sent: OrderRecord, saved: OrderRecord | undefined): Promise<void> {
    const sentKey = sent.guestdata.guestunkid;
    const key = saved?.guestdata.guestunkid ?? sentKey;
    const copy = saved && snapshot(saved);
    return this.change([sentKey, key], (stored) => {
      const [own, other] = [stored.get(sentKey), stored.get(key)];
      const carried = own?.edition ? !holdsOthersChanges(own, sent) : isWaiting(sent);
      if (own && isWaiting(own) && !carried) return [];
      const occupied = key !== sentKey && other && isWaiting(other);
      return new Map([[sentKey, undefined], ...(occupied ? [] : [[key, copy] as const])]);
    });
  }

  /** Carries out the changes in one transaction, each only if it costs no newer local copy. Gives those done. */
  async reconcile<Change extends Reconciliation>(changes: Change[]): Promise<Change[]> {
    const keyOf = (change: Change) => change.order?.guestdata.guestunkid ?? change.key;
    const keys = new Set(changes.flatMap((change) => [change.key, keyOf(change)]));
    let done: Change[] = [];
    await this.change([...keys], (stored) => {
      const writes = new Map<string, OrderRecord | undefined>();
      const current = (key: string) => (writes.has(key) ? writes : stored).get(key);
      done = changes.filter((change) => {
        if (versionOf(current(change.key)) !== change.seen) return false;
        writes.set(change.key, undefined);
        // Should the new key be taken, a later run fetches the order.
        if (!current(keyOf(change))) writes.set(keyOf(change), change.order);
        return true;
      });
      return writes;
    });
    return done;
  }

  private async change(keys: string[], decide: Decision<OrderRecord>): Promise<void> {
    let writes: (readonly [string, OrderRecord | undefined])[] = [];
    await this.store.change<OrderRecord>('order', keys, (stored) => {
      const readable = new Map([...stored].filter(([, row]) => isReadable(row)));
      return (writes = [...decide(readable)]);
    });
    for (const [key, order] of writes) {
      if (order && isWaiting(order)) this.waiting?.set(key, nameOf(order));
      else this.waiting?.delete(key);
    }
  }

  private edit(
    key: string,
    next: (stored: OrderRecord | undefined) => OrderRecord | undefined,
  ): Promise<void> {
    return this.change([key], (stored) => [[key, next(stored.get(key))]]);
  }
}

const nameOf = ({ guestdata }: OrderRecord) =>
  [guestdata.display_order_no, guestdata.table_name].filter(Boolean).join(', ');

/** The order as it is now, and the same in both stores, whatever its screen goes on to do with it. */
const snapshot = (order: OrderRecord) => JSON.parse(JSON.stringify(order)) as OrderRecord;

/** A screen doesn't learn what the synchronisation has found out about its order since it was opened. */
function nextEdition({ draft, ...order }: OrderRecord, stored: OrderRecord | undefined): OrderRecord {
  const next = { ...order, edition: draft ?? order.edition };
  if (!stored || !isSameOrder(order, stored)) return next;
  return { ...takeStoredIds(next, stored), pushed: order.pushed ?? stored.pushed };
}

/** Marks the order as waiting. Its stamp rises with every write, also within a second or with a slow clock. */
function changedHere(order: OrderRecord, stored: OrderRecord | undefined): OrderRecord {
  const time = Math.max(timeOf(order) || Date.now(), (stored && timeOf(stored) + 1000) || 0);
  const updated_at = utcDateTimeText(new Date(time));
  return { ...order, guestdata: { ...order.guestdata, updated_at }, unsynced: true };
}

const timeOf = ({ guestdata }: OrderRecord) => readUtc(guestdata.updated_at).getTime();
