import { DestroyRef, inject, Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Subject } from 'rxjs';
import { isFailure } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DineInService } from '../../services/dine-in/dine-in.service.ts';
import type { TableOrderCard, TableOrders } from '../../services/dine-in/table-orders.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import { pendingOrders } from '../../services/online-orders/pending-orders.ts';
import { onQueueChange } from '../../services/online-orders/queue-changes.ts';
import {
  inheritUnsavedOrders,
  signedInOwner,
  storedUnsavedOrders,
} from '../../services/order-actions/unsaved-orders.ts';
import { SocketService } from '../../services/sockets/socket.service.ts';
import { Failures, failureText } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { cardsOf, occupancy, type TableTile, tilesOf } from './floor.rules.ts';

const NOT_CONNECTED = 'You are not connected to Internet.';

/** The floor that is shown and the outlet's running orders, kept up to date while the page lives. */
@Injectable()
export class FloorState {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly dineInService = inject(DineInService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('DINEIN');
  private readonly common = new Common();
  private readonly readPending = pendingOrders('_getOrders');
  private pending: QueueEntry[] = [];
  private orderList: TableOrders = {};
  private floorId: Id = '';
  /** This visit's first one, or one after a change: a tap on a table waits for it. */
  private awaitedLoad?: Promise<void>;
  private startedLoads = 0;
  private shownLoad = 0;

  /** The tables in sight show orders; what changes them needs no loader. */
  isKnown = false;
  /** After each load that brought orders. */
  readonly loaded = new Subject<void>();
  tables: TableTile[] = [];
  screenSummary = { totalOccupied: 0, totalVacant: 0 };
  /** Why the tiles may be out of date; empty while they aren't. */
  problem = '';

  constructor() {
    const life = inject(DestroyRef);
    const reload = () => void this.loadQuietly();
    this.eventListener.subscribe('socket:connected', reload, life);
    onQueueChange(reload);
    this.eventListener.subscribe(
      'app:callFromSyncService',
      ({ action }) => action === 'completed' && reload(),
      life,
    );
    this.eventListener.subscribe('order:stored', reload, life);
    this.eventListener.subscribe('app:InternetStatus', () => void this.readUnsaved().then(reload), life);
    inject(SocketService)
      .isEventOccuredDineIn()
      .pipe(takeUntilDestroyed())
      .subscribe(({ data }) => {
        if (sameId(data.outletUnkID, this.common.getOutletID()) && sameId(data.floorUnkID, this.floorId))
          reload();
      });
  }

  /** Starts on the first floor, with the orders that were known last: they are read again while they are in sight. */
  async initDineIn(): Promise<void> {
    const known = this.shownLoad
      ? undefined
      : await this.dineInService.lastKnownOrders().catch(this.failures.log);
    this.orderList = known ?? this.orderList;
    this.isKnown ||= !!known;
    this.eventListener.publish('orderonfloorload', 0);
    this.eventListener.publish('dinein:page-loaded');
    const firstFloor = this.storage.read('APP_floor')?.at(0)?.floorunkid ?? '';
    await Promise.all([this.showFloor(firstFloor, true), this.loader.during(() => this.readUnsaved())]);
  }

  /** The floor of the guest who ordered last. */
  async showPendingFloor(): Promise<void> {
    const tableunkid = this.pending.at(-1)?.orderInfo.guestdata.tableunkid;
    const floors = this.storage.read('APP_floor') ?? [];
    const index = floors.findIndex(({ tablelist }) =>
      tablelist.some((table) => sameId(table.tableunkid, tableunkid)),
    );
    if (index <= 0) return;
    this.eventListener.publish('orderonfloorload', index);
    await this.showFloor(floors[index].floorunkid);
  }

  showFloor(floorunkid: Id, isAwaited?: boolean): Promise<void> {
    this.floorId = floorunkid;
    this.noteTable('');
    this.initTables();
    return this.loadRunningOrders(isAwaited);
  }

  /** The table whose panel is open, for announcements to the other terminals. */
  noteTable(tableunkid: Id): void {
    this.storage.add('Floor_details', { floorUnkID: this.floorId, tableunkid });
  }

  cardsOf({ tableunkid }: TableTile): TableOrderCard[] {
    return cardsOf(this.orderList, tableunkid);
  }

  pendingOf({ tableunkid }: Pick<TableTile, 'tableunkid'>): QueueEntry[] {
    return this.pending.filter(({ orderInfo }) => sameId(orderInfo.guestdata.tableunkid, tableunkid));
  }

  /** What this user has left on the order screen for the table, the latest first. */
  unsavedOf({ tableunkid }: TableTile): OrderRecord[] {
    return this.unsaved.filter(({ guestdata }) => sameId(guestdata.tableunkid, tableunkid)).reverse();
  }

  /** The table as it is when the load has ended that a tap waits for: until then it may only look free. */
  async upToDate(table: TableTile): Promise<TableTile> {
    if (this.awaitedLoad) await this.loader.during(() => this.awaitedLoad!);
    return this.tables.find(({ tableunkid }) => sameId(tableunkid, table.tableunkid)) ?? table;
  }

  /** `isAwaited`: what is in sight is known to be out of date. */
  async loadRunningOrders(isAwaited = !this.shownLoad): Promise<void> {
    const load = this.loadQuietly();
    if (isAwaited) {
      const ended = () => {
        if (this.awaitedLoad === awaited) this.awaitedLoad = undefined;
      };
      const awaited = (this.awaitedLoad = load.then(ended, ended));
    }
    await (this.isKnown ? load : this.loader.during(() => load));
    this.isKnown ||= this.shownLoad > 0;
    if (this.problem === NOT_CONNECTED) this.failures.tell('Warning', NOT_CONNECTED);
  }

  /** When it fails the tiles stay as they were: a table shown as free would be given a second order. */
  private async loadQuietly(): Promise<void> {
    if (AppPlatform.isWeb && !this.internetService.isInternetConnected()) {
      this.problem = NOT_CONNECTED;
      return;
    }
    const load = ++this.startedLoads;
    try {
      const [orders, pending] = await Promise.all([
        this.dineInService.getRunningOrders(),
        this.readPending(),
      ]);
      if (load < this.shownLoad) return;
      this.shownLoad = load;
      this.orderList = orders;
      this.pending = pending;
      this.problem = '';
      this.initTables();
      this.loaded.next();
    } catch (failure) {
      if (load > this.shownLoad) this.problem = failureText(failure, text('dinein.lbl_not_loaded'));
      if (!isFailure(failure)) throw failure;
      this.failures.log(failure);
    }
  }

  private initTables(): void {
    const floors = this.storage.read('APP_floor') ?? [];
    const tables = floors.find(({ floorunkid }) => sameId(floorunkid, this.floorId))?.tablelist ?? [];
    const unsavedTables = this.unsaved.map(({ guestdata }) => guestdata.tableunkid);
    this.tables = tilesOf(tables, this.storage.read('APP_waiter') ?? [], this.orderList, unsavedTables);
    for (const table of this.tables) table.pendingCount = this.pendingOf(table).length;
    this.screenSummary = occupancy(floors, this.orderList);
  }

  private async readUnsaved(): Promise<void> {
    await inheritUnsavedOrders();
    if (this.unsaved.length) this.initTables();
  }

  /** As they are now: what a reload has cut off may be finished behind the user's back. */
  private get unsaved(): OrderRecord[] {
    const own = storedUnsavedOrders().filter(({ owner }) => owner === signedInOwner());
    return own.map(({ modified }) => modified);
  }
}
