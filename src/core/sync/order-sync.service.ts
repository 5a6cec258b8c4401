import { inject, Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { ApiService } from '../api/api.service.ts';
import { accepted, isAccepted } from '../api/refusal.ts';
import { Common } from '../common.ts';
import { DatabaseService } from '../database/database.service.ts';
import { isWaiting } from '../database/local-orders.ts';
import { readUtc } from '../dates/date-forms.ts';
import { DateTimeUtil } from '../dates/date-time-util.ts';
import { DeviceService } from '../device/device.service.ts';
import { EventBus } from '../event-bus.ts';
import { StorageService } from '../records/storage.service.ts';
import { OrderExchangeService } from './order-exchange.service.ts';
import type { SyncOutcome } from './sync-messages.ts';

type Ending = Exclude<SyncOutcome, 'alreadyInProgress'> | 'block';

interface Run {
  callFrom: string;
  fetches: boolean;
  controller: AbortController;
}

/**
 * Reconciles the local orders with the back office. The outcome is published as `app:callFromSyncService`,
 * every change of the local orders as `app:databaseOperation`. Injected as `syncService`.
 */
@Injectable({ providedIn: 'root' })
export class OrderSyncService {
  private readonly storage = inject(StorageService);
  private readonly API = inject(ApiService);
  private readonly databaseService = inject(DatabaseService);
  private readonly deviceService = inject(DeviceService);
  private readonly eventListener = inject(EventBus);
  private readonly orderExchangeService = inject(OrderExchangeService);
  private readonly syncing = new BehaviorSubject(false);
  private current: Run | undefined;

  /**
   * `callFrom` comes back with the outcome: "autoSync", "onInternetConnect", "outletChange", "manual", "logout".
   * A run that only `fetches` what others have changed costs the back office as little as it can.
   */
  startSyncProcess(callFrom: string, fetches = false): void {
    if (AppPlatform.isWeb) return;
    if (this.getSyncingStatus()) {
      this.eventListener.publish('app:callFromSyncService', { action: 'alreadyInProgress', value: callFrom });
      return;
    }
    const run = (this.current = { callFrom, fetches, controller: new AbortController() });
    this.syncing.next(true);
    void this.synchronise(run).then((ending) => this.stop(run, ending));
  }

  getSyncingStatus(): boolean {
    return this.syncing.value;
  }

  /** The current value at once, then every change. */
  onSyncingStatus(): Observable<boolean> {
    return this.syncing.asObservable();
  }

  /** Clearing the flag ends a run that is going on with "error", so that two never work side by side. */
  setSyncingStatus(syncing: boolean): void {
    if (!syncing && this.current) this.stop(this.current, 'error');
    else if (syncing !== this.getSyncingStatus()) this.syncing.next(syncing);
  }

  /** How many orders are waiting, and the time of the last synchronisation as the user reads it. */
  async getSyncOrderInfo(): Promise<{ orderCount: number; syncedTime: string }> {
    const orderCount = await this.databaseService
      .countWaitingOrders()
      .catch((error) => this.failed(error, 0));
    const synced = this.storage.read('synced-utc');
    const time = synced ? readUtc(synced) : new Date();
    return { orderCount, syncedTime: DateTimeUtil.formatedDateTime(time) };
  }

  /** The waiting orders. Never rejects. */
  async getAllDateSyncOrderInfo(): Promise<{ order: OrderRecord[] }> {
    try {
      return { order: (await this.databaseService.getAllOrders()).filter(isWaiting) };
    } catch (error) {
      return this.failed(error, { order: [] });
    }
  }

  private async synchronise({ fetches, controller: { signal } }: Run): Promise<Ending> {
    try {
      // Only what goes up needs a registered device.
      const sendsNothing = fetches && !(await this.getSyncOrderInfo()).orderCount;
      if (!sendsNothing && !(await this.isAuthorised())) return 'block';
      const ending = await this.orderExchangeService.exchange(signal).then(
        (changed): Ending => (changed ? 'completed' : 'no-records-to-sync'),
        (error: unknown) => this.failed<Ending>(error, 'error'),
      );
      signal.throwIfAborted();
      // Callers empty the local orders on "completed", so sent reasons must not hide a failed push.
      return (await this.syncCancelOrderReason()) && ending !== 'error' ? 'completed' : ending;
    } catch (error) {
      return this.failed<Ending>(error, 'error');
    }
  }

  /** Registers the device, or reports its order counter when that is due. */
  private async isAuthorised(): Promise<boolean> {
    const outcome = await this.deviceService.registerDevice('order_sync', false);
    if (outcome === 'unregistered') return false;
    if (outcome === 'registered') return true;
    if (outcome === 'syncSeq' && isAccepted(await this.deviceService.syncOrderSequence())) return true;
    throw new Error('The device could not be registered.');
  }

  /** Uploads the reasons of orders cancelled offline; tells whether there were any. */
  private async syncCancelOrderReason(): Promise<boolean> {
    const reasons = () => this.storage.read('offline-audit-trail')?.cancelOrder ?? [];
    const sent = reasons();
    if (!Array.isArray(sent) || !sent.length) return false;
    const data = JSON.stringify(Object.fromEntries(sent.entries()));
    const reply = await this.API.doSyncOrder({ url: 'frontservice/syncaudittrail', data });
    accepted(reply, 200);
    // More may have come while we waited.
    const uploaded = new Set(sent.map((reason) => JSON.stringify(reason)));
    const cancelOrder = reasons().filter((reason) => !uploaded.has(JSON.stringify(reason)));
    this.storage.add('offline-audit-trail', { cancelOrder });
    return true;
  }

  /** The flag goes first: a listener may start the next run at once. */
  private stop(run: Run, ending: Ending): void {
    if (run !== this.current) return;
    this.current = undefined;
    run.controller.abort(new Error('The synchronisation was stopped.'));
    if (ending !== 'error' && ending !== 'block') {
      Common.updateSyncedUTC();
      this.storage.add('last-synced', Date.now());
    }
    this.syncing.next(false);
    const value = run.callFrom;
    if (ending === 'block') this.eventListener.publish('app:block', { action: 'block', block: true, value });
    else this.eventListener.publish('app:callFromSyncService', { action: ending, value });
  }

  private failed<Result>(error: unknown, result: Result): Result {
    this.databaseService.logIt('ERROR', error, 'syncService');
    return result;
  }
}
