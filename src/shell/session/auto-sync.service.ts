import { DestroyRef, inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { WorkingDateService } from '../../core/dates/working-date.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { escapeHtml } from '../../core/html.ts';
import { later } from '../../core/later.ts';
import { CentralizeOrderService } from '../../core/network/centralize-order.service.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { AppLifecycle } from '../../platform/app-lifecycle.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { DeviceLockService } from './device-lock.service.ts';
import { isDayClosed, syncMinutes } from './session.rules.ts';

const DAY_CLOSED =
  'Your auditor have performed the day close process and the app was currently working in back date.';

/**
 * Synchronises every few minutes, and notices on the way when the day was closed on another terminal.
 * What colleagues have changed is fetched within two seconds: the line may go, and this terminal's floor shows it. In a
 * pocket nothing is fetched, but all of it on the way back.
 * Orders that wait although the back office answers (a save without an answer, a run that failed) go up sooner.
 */
@Injectable({ providedIn: 'root' })
export class AutoSyncService {
  private readonly workingDateService = inject(WorkingDateService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly syncService = inject(OrderSyncService);
  private readonly centralizeOrder = inject(CentralizeOrderService);
  private readonly appLifecycle = inject(AppLifecycle);
  private readonly deviceLockService = inject(DeviceLockService);
  private readonly owedNotices = later(async () => (await import('./owed-notices.ts')).OwedNotices);
  private readonly log = new Failures('APP').log;
  private readonly common = new Common();

  private readonly life = new AbortController();
  private attached = false;
  private timer?: number;
  private period = syncMinutes(null) * 60_000;
  private retry?: number;
  private fetch?: number;

  /** Milliseconds. `retry` doubles with every try that leaves orders waiting; `fetch` gathers changes. */
  readonly timing = { firstTick: 4500, firstRetry: 2000, retry: 2000, fetch: 1500 };

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.life.abort();
      clearTimeout(this.timer);
      clearTimeout(this.retry);
      clearTimeout(this.fetch);
    });
  }

  /** Leaves the first seconds of the application to its first page. */
  startSyncService(): void {
    this.timer = window.setTimeout(() => this.tick(), this.timing.firstTick);
    const sendSoon = () => {
      this.retry ??= window.setTimeout(() => void this.sendWaiting(), this.timing.retry);
    };
    this.eventListener.subscribe('app:databaseOperation', sendSoon);
    this.eventListener.subscribe('app:callFromSyncService', sendSoon);
    // Whoever starts a run, such as a logout, fetches what has changed by then.
    this.syncService.onSyncingStatus().subscribe((syncing) => syncing && this.stopFetching());
    this.eventListener.subscribe('socket:ordersChanged', () => this.fetchSoon());
    // A device that sleeps doesn't hear of changes.
    this.appLifecycle.onResume(() => this.fetchSoon(), this.life.signal);
    const tell = (caption: TextKey) => (orders: string[]) => {
      const message = `${text(caption)} ${orders.map(escapeHtml).join('; ')}`;
      this.owedNotices()
        .then((notices) => notices.tell(message))
        .catch(this.log);
    };
    this.eventListener.subscribe('app:ordersLost', tell('common.lbl_orders_lost'));
    this.eventListener.subscribe('app:ordersClosedElsewhere', tell('common.lbl_orders_closed_elsewhere'));
    this.eventListener.subscribe('app:ordersGrownElsewhere', tell('common.lbl_orders_grown_elsewhere'));
    this.eventListener.subscribe('app:dishesUnbilled', tell('common.lbl_dishes_unbilled'));
  }

  /** Takes the period of the login that has just happened, and ticks at once. */
  restart(): void {
    const minutes = syncMinutes(this.storage.getRaw('syncDuration'));
    this.storage.addRaw('syncDuration', String(minutes));
    this.period = minutes * 60_000;
    if (this.attached) this.tick();
  }

  async processAutoSync(): Promise<void> {
    const closed = await this.wasDayClosed().catch(this.log);
    if (!this.mayWork) return;
    if (closed) {
      // In this order, because a logout closes all dialogs.
      this.eventListener.publish('user:loggedout');
      void this.zqAlert.showAlertMessage('Warning', DAY_CLOSED);
      return;
    }
    this.syncService.startSyncProcess('autoSync');
    if (closed === false) this.centralizeOrder.askConfirmation('auto');
  }

  private tick(): void {
    this.attached = true;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.tick(), this.period);
    if (this.mayWork && !this.appLifecycle.isAppInBackground) void this.processAutoSync();
  }

  /** Less and less often, as long as some are left. */
  private async sendWaiting(): Promise<void> {
    this.retry = undefined;
    const { orderCount } = await this.syncService.getSyncOrderInfo();
    if (!orderCount) this.timing.retry = this.timing.firstRetry;
    if (!orderCount || !this.mayWork || this.syncService.getSyncingStatus()) return;
    this.timing.retry = Math.min(2 * this.timing.retry, this.period);
    this.syncService.startSyncProcess('autoSync');
  }

  private stopFetching(): void {
    clearTimeout(this.fetch);
    this.fetch = undefined;
  }

  /** A run that is going on may have asked for the list before the change. */
  private fetchSoon(): void {
    this.fetch ??= window.setTimeout(() => {
      this.stopFetching();
      if (!this.mayWork || this.appLifecycle.isAppInBackground) return;
      if (this.syncService.getSyncingStatus()) this.fetchSoon();
      else this.syncService.startSyncProcess('autoSync', true);
    }, this.timing.fetch);
  }

  private get mayWork(): boolean {
    return (
      isOn(this.storage.read('islogin')) && this.internetService.online && !this.deviceLockService.locked
    );
  }

  private async wasDayClosed(): Promise<boolean> {
    if (!this.workingDateService.isInForce) return false;
    const general = this.common.getOutletConfig('general') ?? {};
    try {
      return isDayClosed(general, (await this.workingDateService.fetchWorkingDate()).currentDate);
    } catch (failure) {
      if (failure instanceof Refusal && failure.message && this.mayWork)
        void this.zqAlert.showAlertMessage('Warning', escapeHtml(failure.message));
      throw failure;
    }
  }
}
