/*
 * Takes the user from the choice of an outlet to a first page in it. `chooseOutlet` has the row
 * picked and hands it to `changeTo`, which sends waiting orders, fetches the new outlet's data and
 * empties the order table, in that order, and can give up after each of these steps. Only then do
 * `leave` and `enter` swap the device's registration and the stored configuration, and `land`
 * opens a page. The browser skips the sending, but there too a waiting order stops the change.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { DeviceService } from '../../core/device/device.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { FrontData, OutletRow, TakeAwayMode } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { text } from '../../core/texts/text.ts';
import { OutletChannel } from '../../order/ports.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { buildTerminalConfig } from '../../services/session/outlet.rules.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { LandingService } from '../landing/landing.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { LastSyncService } from '../session/last-sync.service.ts';
import { outletChoices } from './outlet-change.rules.ts';

/**
 * Only the outcome "error" leads to another attempt.
 */
const SYNC_ATTEMPTS = 3;
const NO_FRONT_DATA = 'Some error occurred while retrieving user data.';

/** Moves the terminal to another outlet. Nothing of the old one is touched until the new one's data are here. */
@Injectable({ providedIn: 'root' })
export class OutletChangeService {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly syncService = inject(OrderSyncService);
  private readonly lastSyncService = inject(LastSyncService);
  private readonly deviceService = inject(DeviceService);
  private readonly outletChannel = inject(OutletChannel);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly landingService = inject(LandingService);
  private readonly nav = inject(NavigatorService);
  private readonly common = new Common();

  async chooseOutlet(): Promise<void> {
    if (!this.internetService.checkOnline()) return;
    const all = this.storage.read('APP_all_outlet') ?? [];
    const own = this.storage.read('APP_outlet') ?? [];
    // The list leaves out the current outlet, so with fewer than two there is nothing to offer.
    if (all.length < 2) return;
    const data = outletChoices({
      all,
      own,
      current: this.storage.read('selectedTerminal'),
      withStores: AppPlatform.isWeb,
      modePerOutlet: isOn(this.storage.read('outletWisePeripheralEnable')),
    });
    const choice = await unlessDismissed(this.modalCtrl.pickOne({ title: 'Select Outlet', data }));
    // The dialog returns only an id and a label, so the full row is looked up again. A dismissed
    // dialog or an id that isn't in the list gives no outlet, and the method ends without a
    // message.
    const outlet =
      choice && (AppPlatform.isWeb ? own : all).find((row) => sameId(row.outletunkid, choice.id));
    // Asked only once an outlet is really chosen, and before the loader covers the page.
    if (!outlet || !(await this.nav.mayLeave())) return;
    if (await this.loader.during(() => this.changeTo(outlet))) await this.land();
  }

  private async changeTo(outlet: OutletRow): Promise<boolean> {
    if (!AppPlatform.isWeb && !(await this.synchronise()))
      return this.giveUp(text('front_common.lbl_not_synchronised'));
    const asked = this.frontDataRequest(outlet);
    // A rejected request is logged and becomes undefined, so the status test below handles it like
    // an unsuccessful answer.
    const front = await this.auth
      .getFrontData(
        asked.userunkid,
        asked.sysdefined,
        asked.outletunkid,
        asked.terminalunkid,
        asked.companyunkid,
      )
      .catch(this.log);
    // The session is looked at again after the wait: even a good answer is dropped if the user was
    // logged out or locked meanwhile.
    if (front?.status !== 'success' || this.sessionInterrupted) return this.giveUp(NO_FRONT_DATA);
    // An order may have been saved while the front data were on their way, so the table is counted
    // anew before it is emptied. A database error counts as a refusal too.
    if (!(await this.emptyOrders().catch(this.log)))
      return this.giveUp(text('front_common.lbl_not_synchronised'));
    // Below this line nothing leads to `giveUp` any more, so a new check that may refuse the
    // change belongs above `emptyOrders`.
    this.leave();
    this.storage.add('takeAwayMode', asked);
    await this.enter(outlet, front);
    return true;
  }

  /** Whether all local orders have gone up. */
  private async synchronise(): Promise<boolean> {
    for (let attempt = 1; attempt <= SYNC_ATTEMPTS; attempt++) {
      const outcome = await this.lastSyncService.run('outletChange');
      // "sent" is success. Other outcomes besides "error" end the loop as a failure at once.
      if (outcome !== 'error') return outcome === 'sent';
    }
    return false;
  }

  private frontDataRequest({ outletunkid }: OutletRow): TakeAwayMode {
    return {
      userunkid: this.common.getUserID() ?? '',
      sysdefined: this.common.isSystemDefined() ? '1' : '0',
      outletunkid,
      terminalunkid: this.common.getFromTerminalConfig('terminalunkid') ?? '',
      companyunkid: this.common.getCompanyunkid(),
    };
  }

  private async emptyOrders(): Promise<boolean> {
    // A single waiting order keeps the whole table.
    if (await this.databaseService.countWaitingOrders()) return false;
    // A run that the timer has begun meanwhile would bring the old outlet's orders back.
    this.syncService.setSyncingStatus(false);
    await this.databaseService.truncateOrder();
    return true;
  }

  /**
   * Neither call is awaited: a failure is logged and doesn't hold up the change.
   */
  private leave(): void {
    this.deviceService.logoutFromDevice().catch(this.log);
    if (AppPlatform.isWeb) return;
    this.deviceService.registerDeviceForPushNotification('').catch(this.log);
    this.outletChannel.disconnect();
  }

  private async enter(outlet: OutletRow, front: FrontData): Promise<void> {
    const { outletunkid, regno1, regno2, regno3 } = outlet;
    // The terminal keeps its id and name across the change, so both are read before the new
    // configuration is saved.
    const terminalunkid = this.common.getFromTerminalConfig('terminalunkid') ?? '';
    const terminal_name = this.common.getFromTerminalConfig('terminal_name') ?? '';
    const terminal = buildTerminalConfig(outlet, { terminalunkid, terminal_name, regno1, regno2, regno3 });
    // Both jobs start here and log their own failures, so in the `Promise.all` below only
    // `saveFrontdata` can reject and stop the change.
    const emptied = this.databaseService.truncateInventory().catch(this.log);
    const inventory = this.auth.saveOutletConfiguration(terminal).catch(this.log);
    await Promise.all([emptied, this.auth.saveFrontdata(front)]);
    // Comes after the front data are saved, so that the other tabs don't reload onto the old
    // outlet's.
    this.auth.reloadOtherTabs();
    if (!AppPlatform.isWeb) return;
    this.auth.saveLastLoginDetail({ outletunkid, terminalunkid, redirect: 'ordersummary' });
    // Only the browser waits for the configuration; on a device it may still be saving when `land`
    // runs.
    await inventory;
  }

  private async land(): Promise<void> {
    void this.auth.storeRatePlans();
    // `LandingService.land` publishes `user:loggedin` itself. The device branch goes straight to
    // `standBy`, which doesn't, and so has to publish it here.
    if (AppPlatform.isWeb) return void (await this.landingService.land({ leavesPage: true }));
    this.eventListener.publish('user:loggedin');
    await this.landingService.standBy();
  }

  /** Then the login page or the lock screen has the word. */
  private get sessionInterrupted(): boolean {
    return !this.auth.checkForSession() || this.storage.read('block') === true;
  }

  /**
   * The fixed false lets `changeTo` return the call directly, and `chooseOutlet` then skips
   * `land`.
   */
  private giveUp(message: string): false {
    if (!this.sessionInterrupted) void this.zqAlert.showAlertMessage('Outlet', message);
    return false;
  }

  /**
   * An arrow function, so that it can be passed to `catch` without losing `this`. Its undefined is
   * what the callers test as a failure.
   */
  private readonly log = (error: unknown): undefined =>
    void this.databaseService.logIt('ERROR', error, 'HEADER');
}
