/** What the worker gets for one run: it can't reach the record store. */
export interface SyncStart {
  /** JSON text of `{url, data}`: the request for the running orders. */
  runningOrderHit: string;
  /** JSON text of the local orders, each as a `SyncOrder`. The worker asks for the whole of those that it pushes. */
  localOrders: string;
  /** Keys of the local orders that hold unconfirmed changes. */
  waitingOrders: string[];
  /** Keys of those among them that the back office is known to hold as they are. */
  arrivedOrders: string[];
  /** Keys of the local orders that are paid in full. */
  settledOrders: string[];
  localOrderUrl: string;
  syncOrderUrl: string;
  /** The session's token, as a request shows it. */
  acid: string;
  companyunkid: string;
  outletunkid: string;
  userunkid: string;
  appdeviceunkid: string;
  appversion: string;
  platform: string;
  workingdate: string;
  istranworkingdate: 0 | 1;
}

export type ServiceMessage =
  | { action: 'startProcess'; data: SyncStart }
  /** Answers `OrdersWanted` with the JSON text of their sent forms, by key. */
  | { action: 'orders'; data: string };

export interface OrdersWanted {
  action: 'sendOrders';
  keys: string[];
}

/** Lists of orders travel as JSON text. A removal, `syncFinished` or `error` is the last message of a run. */
export type WorkerMessage =
  | { action: 'addOrderToLocal' | 'removeOrderFromLocal'; data: string }
  /** `localKeys`: for each order the key it has on the device, which the back office may have replaced. */
  | { action: 'updateOrderToLocal'; data: string; localKeys: string[] }
  /** Of the waiting orders, those that are no longer running, as the back office has them before the push. */
  | { action: 'ordersClosed'; data: string }
  /** The back office's keys of a batch's orders, by their keys on the device. */
  | { action: 'ordersAccepted'; data: Record<string, string> }
  | { action: 'syncFinished' | 'error'; data: { msg: string } }
  | { action: 'no-action'; data: string };

export type SyncOutcome = 'completed' | 'no-records-to-sync' | 'error' | 'alreadyInProgress';

/** The payload of `app:callFromSyncService`; `value` is the name that the run was started with. */
export interface SyncNotice {
  action: SyncOutcome;
  value: string;
}
