import { type DestroyRef, ErrorHandler, inject, Injectable } from '@angular/core';
import type { OrderRecord } from '../order/engine/order-record.ts';
import type { DatabaseOperation } from './database/database.service.ts';
import type { SyncNotice } from './sync/sync-messages.ts';
import type { UpdateNotice } from './update/update-notice.ts';

/**
 * Every topic with its payload (`undefined`: none). A topic whose payload type lives on an upper floor
 * is added there, with `declare module`.
 */
export interface AppEvents {
  'user:loggedin': undefined;
  'user:loggedout': undefined;
  'user:sessionLogout': undefined;
  /** The working day's allowed hours are over. */
  'user:dayClose': undefined;
  'user:switchToFront': undefined;
  'user:download_page': undefined;
  /** The kinds of the notices that wait for the user. */
  'app:user-notification': (string | number)[];
  'app:manageInAppBrowser': { action: 'open' | 'close'; url?: string };
  /** A print job for the outlet's print server, its result, and the request to check that server. */
  'cloudprint:cloudprint-data': object & { waitUntil(sent: Promise<boolean>): void };
  'cloudprint:cloudprint-response': object;
  'cloudprint:cloudprint-status':
    { waitUntil(decision: Promise<unknown>): void; isKnown: boolean } | undefined;
  /** Whether this terminal prints through the outlet's print server, that server's state, or its name. */
  'cloudprint:update-cloudprint-name': 0 | 1 | { status: 'active' | 'inactive' } | string;
  /** A bill of that order has been printed, and this is its counter now. */
  'print:billCounted': {
    guestunkid: string;
    foliounkid?: string;
    counter: `${'receipt' | 'guestcheck'}_print_counter`;
    count: number;
  };
  'app:update-info': UpdateNotice;
  'app:NetworkStatus': { action: 'networkConnected' };
  'app:InternetStatus': { action: 'networkStatus'; data: 'online' | 'offline' };
  'app:electron-appversion': undefined;
  /** The operation of the shortcut that was pressed. */
  'electron:shortcutpress': string;
  'app:callFromSyncService': SyncNotice;
  'app:databaseOperation': DatabaseOperation;
  /** The numbers and tables of orders that waited on the device when its data was cleared. */
  'app:ordersLost': string[];
  /** Orders of which all or a dish was closed elsewhere before this device's changes went up, and what was added here. */
  'app:ordersClosedElsewhere': string[];
  /** Orders that were paid here, and what is due on them now: others had added to them, or given money back. */
  'app:ordersGrownElsewhere': string[];
  /** Orders on which a dish was voided here that others had ordered more of, each with what they had added. */
  'app:dishesUnbilled': string[];
  /** Orders changed offline, as the back office has just taken them. */
  'app:ordersSent': OrderRecord[];
  /** As the back office has it; its tickets bear the number `was`, which it couldn't be asked for then. */
  'app:orderRenumbered': { was: string; order: OrderRecord };
  /** An order with those of its dishes, and as many, that a merge has fired or voided without a word to the kitchen. */
  'app:dishesUnheard': OrderRecord;
  /** Saved orders that this terminal has changed, or has found changed: as they were, as they are, or both. */
  'order:stored': readonly OrderRecord[];
  'app:block': { action: 'block'; block: boolean; value?: string };
}

export type Topic = keyof AppEvents;
type Handler<T extends Topic> = (payload: AppEvents[T]) => unknown;
type Payload<T extends Topic> = undefined extends AppEvents[T]
  ? [payload?: AppEvents[T]]
  : [payload: AppEvents[T]];

/** Carries notices between parts that are not in each other's call path. Injected as `eventListener`. */
@Injectable({ providedIn: 'root' })
export class EventBus {
  private readonly errors = inject(ErrorHandler);
  private readonly handlers = new Map<Topic, Set<Handler<never>>>();

  /** Listens until `owner` is destroyed or the returned function is called. */
  subscribe<T extends Topic>(topic: T, handler: Handler<T>, owner?: DestroyRef): () => void {
    const handlers = this.handlers.get(topic) ?? new Set();
    this.handlers.set(topic, handlers.add(handler));
    const stop = () => void handlers.delete(handler);
    owner?.onDestroy(stop);
    return stop;
  }

  /** Calls the handlers at once, oldest first; one that fails is reported and doesn't stop the others. */
  publish<T extends Topic>(topic: T, ...[payload]: Payload<T>): void {
    for (const handler of [...(this.handlers.get(topic) ?? [])]) {
      try {
        handler(payload as never);
      } catch (error) {
        this.errors.handleError(error);
      }
    }
  }
}
