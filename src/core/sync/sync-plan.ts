import type { OrderHeader } from '../../order/engine/order-record.ts';

export const COMPARED_FIELDS = [
  'guestunkid',
  'foliounkid',
  'display_order_no',
  'updated_at',
  'time',
] as const;

/** As much of an order as the synchronisation looks at. */
export interface SyncOrder {
  guestdata: Pick<OrderHeader, (typeof COMPARED_FIELDS)[number]>;
}

/** A running order at the back office. */
export interface CloudEntry {
  foliounkid: string;
  guestunkid: string;
  display_order_no: string;
  updated_at: string;
  /** The `updated_at` of the last copy that a device synchronised. */
  sent_at?: string;
}

export interface SyncPlan {
  newOrders: SyncOrder[];
  pushUpdates: SyncOrder[];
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
export function planSync(local: SyncOrder[], waiting: ReadonlySet<string>, cloud: CloudEntry[]): SyncPlan {
  const byId = new Map(cloud.map((entry) => [String(entry.foliounkid), entry]));
  const byKey = new Map(cloud.map((entry) => [String(entry.guestunkid), entry]));
  const plan: SyncPlan = {
    newOrders: [],
    pushUpdates: [],
    pullUpdates: new Map(),
    missing: new Set(byId.keys()),
    leftOver: [],
  };
  const pull = (entry: CloudEntry, key: string) => plan.pullUpdates.set(String(entry.foliounkid), key);

  for (const order of local) {
    const { foliounkid, guestunkid: key, display_order_no, updated_at } = order.guestdata;
    if (!foliounkid) {
      const twin = byKey.get(key);
      // It went up as it is now, and only the answer was lost.
      const arrived = twin?.display_order_no === display_order_no && twin.sent_at === updated_at;
      if (arrived) pull(twin, key);
      else plan.newOrders.push(order);
      continue;
    }
    const entry = byId.get(String(foliounkid));
    plan.missing.delete(String(foliounkid));
    if (waiting.has(key) || (entry && isLater(order, entry))) plan.pushUpdates.push(order);
    else if (!entry) plan.leftOver.push(order);
    else if (entry.updated_at !== updated_at) pull(entry, key);
  }
  return plan;
}
