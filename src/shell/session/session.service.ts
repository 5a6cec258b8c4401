import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { CentralizeOrderService } from '../../core/network/centralize-order.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { OutletChannel } from '../../order/ports.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { FirstPaint } from '../first-paint.ts';
import { NavigatorService } from '../navigator.service.ts';
import { AutoSyncService } from './auto-sync.service.ts';
import { DeviceLockService } from './device-lock.service.ts';
import { LogoutService } from './logout.service.ts';

/** Answers the events that begin, interrupt and end a session. */
@Injectable({ providedIn: 'root' })
export class SessionService {
  private readonly sessionWork = later(async () => (await import('./session-work.ts')).SessionWork);
  private readonly dayCloseReminder = later(
    async () => (await import('./day-close-reminder.ts')).DayCloseReminder,
  );
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly nav = inject(NavigatorService);
  private readonly firstPaint = inject(FirstPaint);
  private readonly centralizeOrder = inject(CentralizeOrderService);
  private readonly outletChannel = inject(OutletChannel);
  private readonly peripheralService = later(
    async () => (await import('../../services/peripherals/peripheral.service.ts')).PeripheralService,
  );
  private readonly freshFrontData = later(
    async () => (await import('../../services/session/fresh-front-data.ts')).FreshFrontData,
  );
  private readonly followUps = later(async () => (await import('../../order/roads/follow-ups.ts')).FollowUps);
  private readonly cutOffSaves = later(
    async () => (await import('../../order/roads/cut-off-saves.ts')).CutOffSaves,
  );
  private readonly autoSyncService = inject(AutoSyncService);
  private readonly deviceLockService = inject(DeviceLockService);
  private readonly logoutService = inject(LogoutService);
  private readonly common = new Common();
  /** Orders from an outage have gone up since the menu's stock was read. */
  private stockIsOld = false;

  start(): void {
    const events = this.eventListener;
    events.subscribe('user:loggedin', () => this.begin());
    events.subscribe('user:loggedout', () => this.logoutService.request());
    events.subscribe('user:sessionLogout', () => this.logoutService.expire());
    events.subscribe('user:dayClose', () => this.remindOfDayClose());
    events.subscribe('user:download_page', () => this.nav.setRoot('DownloadApplicationPage'));
    events.subscribe('cloudprint:cloudprint-response', (result) =>
      this.outletChannel.getPrintResponse(result),
    );
    events.subscribe('cloudprint:cloudprint-data', (job) =>
      job.waitUntil(this.outletChannel.notifyForCloudPrint(job)),
    );
    events.subscribe('cloudprint:cloudprint-status', (print) => {
      const decision = this.peripheralService().then((service) =>
        unlessDismissed(service.checkCloudPrintStatus(print?.isKnown)),
      );
      print?.waitUntil(decision);
    });
    events.subscribe('app:ordersSent', async (orders) => {
      this.stockIsOld = this.common.menuitemstockisactive();
      (await this.followUps()).announceTables(orders);
    });
    events.subscribe('app:callFromSyncService', () => this.readStock());
    events.subscribe('contactless:status-update', ({ status }) => {
      this.stockIsOld ||= status === 'ACCEPTED' && this.common.menuitemstockisactive();
      return this.readStock();
    });
    events.subscribe('app:dishesUnheard', async (order) => (await this.cutOffSaves()).printUnheard(order));
    events.subscribe('app:orderRenumbered', async (found) => (await this.cutOffSaves()).tellNumber(found));
    this.autoSyncService.startSyncService();
  }

  /** What the first page reads is in place before the first `await`. */
  private async begin(): Promise<void> {
    this.setUserProfile();
    this.storage.add('islogin', true);
    if (!this.storage.read('last-synced')) this.storage.add('last-synced', Date.now());
    // Also without a network, or a restart would unlock the device.
    if (this.deviceLockService.locked) return this.deviceLockService.openLockScreen();
    this.centralizeOrder.askConfirmation('init');
    this.autoSyncService.restart();

    await this.firstPaint.passed();
    (await this.sessionWork()).begin();
  }

  /** An outage's orders and guests' are taken off the menu's stock as they are stored, but no answer of theirs brings it. */
  private async readStock(): Promise<void> {
    if (!this.stockIsOld) return;
    this.stockIsOld = false;
    const front = await (await this.freshFrontData()).fetch();
    (await this.followUps()).updateMenuItemStock(front?.stockitem);
  }

  private setUserProfile(): void {
    const username = this.common.getUserSetting().name ?? '';
    const { formatDate } = this.common;
    this.API.setUserProfile({
      username,
      usernameInit: [...username].at(0) ?? '',
      companyId: this.common.getCompanyunkid(),
      companyName: this.common.getCompanysetting().companyname ?? '',
      outletName: this.common.getFromTerminalConfig('outletname') ?? '',
      terminalName: this.common.getFromTerminalConfig('terminal_name') ?? '',
      displayDate: formatDate.date(formatDate.getWorkingdate()),
      appVersion: this.storage.read('app-version') ?? '',
    });
  }

  private async remindOfDayClose(): Promise<void> {
    await (await this.dayCloseReminder()).presentDaycloseMsg();
  }
}
