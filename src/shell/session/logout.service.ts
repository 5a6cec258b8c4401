import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { WindowGuard } from '../window-guard.service.ts';
import { DeviceLockService } from './device-lock.service.ts';
import { Farewell } from './farewell.ts';
import { LastSyncService } from './last-sync.service.ts';

const NOTICE_MS = 5000;

/** Ends a session. The local orders are never touched: what hasn't gone up does so after the next login. */
@Injectable({ providedIn: 'root' })
export class LogoutService {
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly nav = inject(NavigatorService);
  private readonly windowGuard = inject(WindowGuard);
  private readonly syncService = inject(OrderSyncService);
  private readonly lastSyncService = inject(LastSyncService);
  private readonly deviceLockService = inject(DeviceLockService);
  private readonly farewell = inject(Farewell);
  private readonly log = new Failures('APP').log;
  private leaving?: Promise<void>;

  /**
   * Needs the network, because nobody could sign in again without it. Only after the user's shift has ended it
   * doesn't: what is sold then belongs to no shift. Closes the open dialogs at once, but waits for a message to be read.
   */
  async request(): Promise<void> {
    if (!this.internetService.online && !this.hasToStop) return this.zqAlert.showNoInternetMessage();
    if (this.deviceLockService.blocked) return this.deviceLockService.openLockScreen();
    await (this.leaving ??= this.leave().finally(() => (this.leaving = undefined)));
  }

  /** The back office no longer knows the token, so nothing can be sent first. */
  async expire(): Promise<void> {
    if (this.zqAlert.hasMessage) await this.messagesRead();
    this.farewell.disconnectSockets();
    this.forgetSession();
    // Late replies of the old session must not wipe out what the next user is typing.
    if (this.nav.active === 'LoginPage') return;
    this.closeDialogs();
    await this.showLogin();
    if (!this.leaving) this.tellOfEnd();
  }

  /** For a login that is given up before its first page, and for a shift that has ended without a network. */
  async abandon(): Promise<void> {
    const wasOpen = this.auth.checkForSession();
    if (wasOpen && !AppPlatform.isWeb) await this.loader.during(() => this.farewell.signOff());
    this.farewell.disconnectSockets();
    this.forgetSession();
    if (wasOpen) this.farewell.disconnectDevices();
    await this.storage.flush();
    await this.showLogin();
  }

  private async leave(): Promise<void> {
    if (this.zqAlert.hasMessage) await this.messagesRead();
    this.storage.remove('isOfflineRestricted');
    this.closeDialogs();
    // Without a token there is nothing to send, and no session that would be worth keeping.
    if (!this.storage.getRaw('acid')) return this.logout();
    if (!(await this.loader.during(() => this.isReachable()))) return this.stopIfNeeded();
    if (!AppPlatform.isWeb) return this.logoutDevice();
    await this.farewell.freeOrders();
    return this.logout();
  }

  /** A line that is up but carries nothing passes for online until the next ping. Tells the user when it is so. */
  private async isReachable(): Promise<boolean> {
    await this.internetService.pingServer();
    if (!this.internetService.online && !this.hasToStop) this.zqAlert.showNoInternetMessage();
    return this.internetService.online;
  }

  private get hasToStop(): boolean {
    return !!this.storage.read('ShiftClosed');
  }

  private async stopIfNeeded(): Promise<void> {
    if (!this.hasToStop) return;
    await this.abandon();
    await this.tellOfWaitingOrders();
  }

  private async logoutDevice(): Promise<void> {
    this.loader.showProcessLoader();
    try {
      const outcome = await this.lastSyncService.run('logout');
      if (this.deviceLockService.blocked) return;
      if (outcome === 'error' && !(await this.isReachable())) return await this.stopIfNeeded();
      await this.farewell.freeOrders();
      await this.farewell.signOff();
      await this.logout();
    } finally {
      this.loader.closeProcessLoader();
    }
    this.farewell.disconnectDevices();
    await this.tellOfWaitingOrders();
  }

  private async logout(): Promise<void> {
    this.farewell.disconnectSockets();
    await this.databaseService.truncateConfiguration().catch(this.log);
    const origin = this.webOrigin();
    this.forgetSession();
    await this.storage.flush();
    if (origin) this.windowGuard.leaveFor(origin);
    else await this.showLogin();
  }

  /** The login page of the product from which the user came into the web application. */
  private webOrigin(): string | undefined {
    if (!AppPlatform.isWeb) return undefined;
    if (this.storage.read('snslogin')) return this.API.hcySNS;
    return this.storage.read('fromWebLogin') ? `${this.API.oldZQAPI}/#!/login` : undefined;
  }

  private forgetSession(): void {
    const supportSession = this.storage.read('SupportSessionActive');
    // First, because emptying the store makes the other tabs reload and look at it.
    this.storage.add('islogin', false);
    this.storage.empty('logout');
    if (supportSession) this.storage.add('SupportSessionActive', supportSession);
    this.auth.reloadOtherTabs();
  }

  /** Several roads may lead here at once, and the next user may be typing already. */
  private async showLogin(): Promise<void> {
    if (this.nav.active !== 'LoginPage') await this.nav.setRoot('LoginPage');
  }

  /** It may be the change that a guest is due, or an allergy that the kitchen hasn't heard of. */
  private async messagesRead(): Promise<void> {
    await unlessDismissed(this.zqAlert.messagesRead());
  }

  private closeDialogs(): void {
    this.modalCtrl.dismissAllOpenModel();
    this.zqAlert.popAlert();
  }

  private tellOfEnd(): void {
    const kept = this.storage.read('unsavedDirtyOrders')?.length ?? 0;
    const orders = kept === 1 ? 'the order is' : 'the orders are';
    this.zqAlert.showNotification(
      kept
        ? `Your session has ended. Sign in again: ${orders} kept on this device.`
        : 'Your session has ended. Please sign in again.',
      NOTICE_MS,
    );
  }

  private async tellOfWaitingOrders(): Promise<void> {
    const { orderCount } = await this.syncService.getSyncOrderInfo();
    if (!orderCount) return;
    const orders = orderCount === 1 ? '1 order is' : `${orderCount} orders are`;
    this.zqAlert.showNotification(
      `${orders} kept on this device and will be sent after the next login.`,
      NOTICE_MS,
    );
  }
}
