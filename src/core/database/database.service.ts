import { inject, Injectable, NgZone } from '@angular/core';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { settings } from '../../platform/settings.ts';
import { openPhoneSqlite } from '../../platform/sqlite.ts';
import { Common } from '../common.ts';
import { DateFormatService } from '../dates/date-format.service.ts';
import { EventBus } from '../event-bus.ts';
import { Privilege } from '../privileges.ts';
import { StorageService } from '../records/storage.service.ts';
import { sameId } from '../records/values.ts';
import { type DatabaseKind, LogTable } from './db-names.ts';
import { HeldNotifications, type NotificationEntry } from './held-notifications.ts';
import { IndexedDbStore } from './indexed-db-store.ts';
import { LocalOrders, type PrintCounterKind, type Reconciliation } from './local-orders.ts';
import type { LocalStore } from './local-store.ts';
import {
  countOrders,
  type DineInCard,
  dineInCards,
  type LocalOrderRow,
  type OrderCounts,
  orderListRow,
} from './order-rows.ts';
import { packMenu, unpackMenu } from './packed-menu.ts';
import { QuietStore } from './quiet-store.ts';
import { SqliteStore } from './sqlite-store.ts';

const MENU_KEY = 'APP_menuconfig';

/** The payload of `app:databaseOperation`, published once the local orders have changed. */
export type DatabaseOperation = 'saveOrder' | 'updateOrder' | 'updatePrintCount' | 'deleteOrder';

/**
 * The device's five databases. On the web no orders and no notifications are kept: writes do nothing and
 * lists are empty. Injected as `databaseService`.
 */
@Injectable({ providedIn: 'root' })
export class DatabaseService {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly common = new Common();
  private readonly formatDate = new DateFormatService();
  private readonly zone = inject(NgZone);
  private readonly store: LocalStore = new QuietStore(
    AppPlatform.isPhone
      ? new SqliteStore(openPhoneSqlite, settings.ordersDatabaseKey ?? '')
      : new IndexedDbStore((kind) => kind === 'order' && this.zone.run(() => this.tellLoss())),
    this.zone,
  );
  private readonly orders = new LocalOrders(this.store);
  private readonly notifications = new HeldNotifications(this.store);

  /** Configuration that a full disk refused; it serves until the application ends. */
  private readonly unwritten = new Map<string, unknown>();

  /** Moves on with every write to the configuration, so that a copy in memory knows when it is old. */
  configurationRevision = 0;

  /** Shows early whether the database can be opened; any operation would open it too. */
  initDB(kind: DatabaseKind): Promise<void> {
    return this.store.open(kind);
  }

  /** `tag` names the calling module, such as "PRINTING". */
  logIt(type: string, error: unknown, tag: string): void {
    if (AppPlatform.isWeb) return console.error(type, tag, error);
    const row = {
      errorType: type,
      errorMessage: describe(error),
      errorReference: tag,
      errorTime: Date.now(),
    };
    this.log(LogTable.LOG, row);
  }

  auditIt(operation: string, data: unknown): void {
    if (AppPlatform.isWeb) return console.info(operation, data);
    this.log(LogTable.AUDIT, { operation, data, time: Date.now() });
  }

  /**
   * Stores an order that was changed on this device; it waits for the synchronisation. False, with nothing
   * stored, when the key holds a waiting copy that this one wasn't made from.
   */
  async saveOrder(key: string, order: OrderRecord): Promise<boolean> {
    let stored = true;
    await this.write('saveOrder', async () => void (stored = await this.orders.save(key, order)));
    return stored;
  }

  /** Like `saveOrder`, but only in place of a stored order. */
  updateOrder(key: string, order: OrderRecord): Promise<void> {
    return this.write('updateOrder', () => this.orders.update(key, order));
  }

  /**
   * After the back office has accepted `sent`: keeps its copy `saved` as the local one, which waits for
   * nothing; without `saved` (the order is settled) the local copy goes. A local copy with waiting changes
   * that `sent` didn't carry stays as it is.
   */
  keepSavedOrder(sent: OrderRecord, saved?: OrderRecord): Promise<void> {
    return this.write(saved ? 'saveOrder' : 'deleteOrder', () => this.orders.keepSaved(sent, saved));
  }

  /** `confirmed`: the back office has accepted this count. */
  updatePrintCount(key: string, kind: PrintCounterKind, count: number, confirmed = false): Promise<void> {
    const stamp = {
      updated_at: this.formatDate.getUTCDateTime(),
      modified_datetime: this.formatDate.commonDateTimeString(this.formatDate.getWorkingdate()),
      modifiedby: this.common.getUserID() ?? undefined,
    };
    return this.write('updatePrintCount', () =>
      this.orders.setPrintCount(key, kind, count, stamp, confirmed),
    );
  }

  deleteOrder(key: string): Promise<void> {
    return this.write('deleteOrder', () => this.orders.remove(key));
  }

  async truncateOrder(): Promise<void> {
    if (AppPlatform.isWeb) return;
    await this.orders.clear();
    this.eventListener.publish('app:databaseOperation', 'deleteOrder');
  }

  /** For the synchronisation. Gives the changes that were made; the others met a newer local copy. */
  async reconcileOrders<Change extends Reconciliation>(changes: Change[]): Promise<Change[]> {
    const done = await this.orders.reconcile(changes);
    if (done.length) this.eventListener.publish('app:databaseOperation', 'updateOrder');
    return done;
  }

  /** Rewrites the notes and ids of those of these orders that are stored. Nobody is told. */
  async amendOrders(keys: string[], amended: (stored: OrderRecord) => OrderRecord): Promise<void> {
    if (!AppPlatform.isWeb) await this.orders.amend(keys, amended);
  }

  recallOrder(key: string): Promise<OrderRecord[]> {
    return this.recallMultipleOrder([key]);
  }

  /** `keys`: a list, or one text with commas. */
  async recallMultipleOrder(keys: string | readonly string[]): Promise<OrderRecord[]> {
    return AppPlatform.isWeb ? [] : this.orders.read(typeof keys === 'string' ? keys.split(',') : keys);
  }

  async getAllOrders(): Promise<OrderRecord[]> {
    return AppPlatform.isWeb ? [] : this.orders.read();
  }

  /** How many orders hold changes that the back office has not confirmed. Cheap. */
  async countWaitingOrders(): Promise<number> {
    return AppPlatform.isWeb ? 0 : this.orders.countWaiting();
  }

  async getOrderList(): Promise<LocalOrderRow[]> {
    const users = this.storage.read('APP_user');
    const waiters = this.storage.read('APP_waiter');
    return (await this.getAllOrders()).map((order) => {
      const { time, userunkid, waiterunkid } = order.guestdata;
      return orderListRow(order, {
        time: this.formatDate.currTime(time),
        userName: users?.[userunkid],
        // The back office puts the name into the order, but only once that has gone up.
        waiterName: waiters?.find((waiter) => sameId(waiter.waiterunkid, waiterunkid))?.waiter_name,
      });
    });
  }

  async getOrderCount(): Promise<OrderCounts> {
    return countOrders(await this.getAllOrders());
  }

  /** Cards by `tableunkid`. */
  async getAllDineinOrders(
    isWanted: (order: OrderRecord) => boolean = () => true,
  ): Promise<Record<string, DineInCard[]>> {
    const anyOrder = this.common.hasPrivilege(Privilege.seeAllOrders);
    const user = String(this.common.getUserID());
    const orders = (await this.getAllOrders()).filter(isWanted);
    return dineInCards(orders, (owner) => anyOrder || String(owner) === user);
  }

  async getConfiguration<Value>(key: string): Promise<Value | undefined> {
    if (this.unwritten.has(key)) return structuredClone(this.unwritten.get(key)) as Value;
    const [value] = await this.store.read<Value>('configuration', [key]);
    return key === MENU_KEY && value ? (unpackMenu(value) as Value) : value;
  }

  saveConfiguration(key: string, value: unknown): Promise<void> {
    this.unwritten.delete(key);
    const row = key === MENU_KEY && value ? packMenu(value) : value;
    const written = this.store.put('configuration', key, row).catch((error: unknown) => {
      this.unwritten.set(key, value);
      throw error;
    });
    return this.configure(written);
  }

  truncateConfiguration(): Promise<void> {
    this.unwritten.clear();
    return this.configure(this.store.clear('configuration'));
  }

  async getInventory<Value>(key: string): Promise<Value | undefined> {
    return (await this.store.read<Value>('inventory', [key]))[0];
  }

  saveInventory(key: string, value: unknown): Promise<void> {
    return this.store.put('inventory', key, value);
  }

  truncateInventory(): Promise<void> {
    return this.store.clear('inventory');
  }

  async saveNotification(entries: readonly NotificationEntry[]): Promise<void> {
    if (!AppPlatform.isWeb) await this.notifications.add(entries);
  }

  async getAllNotification(): Promise<NotificationEntry[]> {
    return AppPlatform.isWeb ? [] : this.notifications.all();
  }

  /** `key` comes from `notificationKey`. */
  async removeNotification(key: string): Promise<void> {
    if (!AppPlatform.isWeb) await this.notifications.remove(key);
  }

  private tellLoss(): void {
    const lost = this.orders.takeLoss();
    if (!lost.length) return;
    this.eventListener.publish('app:ordersLost', lost);
    this.eventListener.publish('app:databaseOperation', 'deleteOrder');
  }

  private configure(change: Promise<void>): Promise<void> {
    this.configurationRevision++;
    return change.finally(() => this.configurationRevision++);
  }

  private async write(operation: DatabaseOperation, change: () => Promise<void>): Promise<void> {
    if (AppPlatform.isWeb) return;
    await change();
    Common.updateSyncedUTC();
    this.eventListener.publish('app:databaseOperation', operation);
  }

  private log(table: LogTable, row: object): void {
    // Reporting this failure as an error would only come back here.
    this.store.log(table, row).catch((failure: unknown) => console.warn('Not logged:', row, failure));
  }
}

/** JSON text of anything thrown; an `Error` on its own would give "{}". */
function describe(error: unknown): string {
  try {
    const spelledOut = (_key: string, value: unknown) =>
      value instanceof Error ? { name: value.name, message: value.message, stack: value.stack } : value;
    return JSON.stringify(error ?? null, spelledOut);
  } catch {
    // It refers to itself.
    return JSON.stringify(String(error));
  }
}
