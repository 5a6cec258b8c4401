import type { OrderHeader } from '../../order/engine/order-record.ts';
import type { SyncStart } from './sync-messages.ts';

export const COMPARED_FIELDS = ['guestunkid', 'foliounkid', 'updated_at', 'time'] as const;
/** Keeps each answer, and each write on the UI thread, small. */
export const FETCH_SIZE = 100;

/** As much of an order as the synchronisation looks at. */
export interface SyncOrder {
  guestdata: Pick<OrderHeader, (typeof COMPARED_FIELDS)[number]>;
}

/** A running order at the back office. */
export interface CloudEntry {
  foliounkid: string;
  updated_at: string;
}

export interface SyncPlan {
  newOrders: SyncOrder[];
  pushUpdates: SyncOrder[];
  /** Back-office keys of those among `pushUpdates` that are no longer running. */
  closed: string[];
  /** Local keys by back-office key. */
  pullUpdates: Map<string, string>;
  /** Back-office keys of the running orders that the device lacks. */
  missing: Set<string>;
  /** Local orders that are not among the running ones, with no change known to be waiting. */
  leftOver: SyncOrder[];
}

export const isLater = (local: SyncOrder, cloud: { updated_at: string }): boolean =>
  local.guestdata.updated_at > cloud.updated_at;

/** Decides for every order which way it goes. A waiting order is never overwritten, whatever the clocks say. */
export function planSync(
  local: SyncOrder[],
  { waitingOrders, arrivedOrders }: Pick<SyncStart, 'waitingOrders' | 'arrivedOrders'>,
  cloud: CloudEntry[],
): SyncPlan {
  const [waiting, arrived] = [new Set(waitingOrders), new Set(arrivedOrders)];
  const byId = new Map(cloud.map((entry) => [String(entry.foliounkid), entry]));
  const plan: SyncPlan = {
    newOrders: [],
    pushUpdates: [],
    closed: [],
    pullUpdates: new Map(),
    missing: new Set(byId.keys()),
    leftOver: [],
  };

  for (const order of local) {
    const { foliounkid, guestunkid: key, updated_at } = order.guestdata;
    if (!foliounkid) {
      plan.newOrders.push(order);
      continue;
    }
    const id = String(foliounkid);
    const entry = byId.get(id);
    plan.missing.delete(id);
    if (arrived.has(key)) plan.pullUpdates.set(id, key);
    else if (waiting.has(key) || (entry && isLater(order, entry))) {
      plan.pushUpdates.push(order);
      if (!entry) plan.closed.push(id);
    } else if (!entry) plan.leftOver.push(order);
    else if (entry.updated_at !== updated_at) plan.pullUpdates.set(id, key);
  }
  return plan;
}

export function chunks<Item>(items: Item[], size: number): Item[][] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, i) =>
    items.slice(i * size, (i + 1) * size),
  );
}
