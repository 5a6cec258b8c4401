import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { DeviceService } from '../../core/device/device.service.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { NotificationSystemService, SocketService } from '../../order/ports.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { CustomerDisplayService } from '../../services/peripherals.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { DeviceLockService } from './device-lock.service.ts';
import { LastSyncService } from './last-sync.service.ts';
import { ShellLog } from './shell-log.ts';

/** The farewell to the back office needs the token, but must not hold the logout up. */
const FAREWELL_MS = 2000;
const NOTICE_MS = 5000;
const SESSION_ENDED = 'Your session has ended. Please sign in again.';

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
  private readonly syncService = inject(OrderSyncService);
  private readonly lastSyncService = inject(LastSyncService);
  private readonly deviceService = inject(DeviceService);
  private readonly desktopShell = inject(DesktopShell);
  private readonly socketService = inject(SocketService);
  private readonly notificationSystemService = inject(NotificationSystemService);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly deviceLockService = inject(DeviceLockService);
  private readonly log = inject(ShellLog).log;
  private leaving?: Promise<void>;

  /** Needs the network, because nobody could sign in again without it. Closes the open dialogs at once. */
  async request(): Promise<void> {
    if (!this.internetService.online) return this.zqAlert.showNoInternetMessage();
    if (this.deviceLockService.blocked) return this.deviceLockService.openLockScreen();
    if (this.leaving) return;
    this.storage.remove('isOfflineRestricted');
    this.closeDialogs();
    this.leaving = AppPlatform.isWeb ? this.logout() : this.logoutDevice();
    await this.leaving.finally(() => (this.leaving = undefined));
  }

  /** The back office no longer knows the token, so nothing can be sent first. */
  async expire(): Promise<void> {
    this.socketService.disconnect();
    this.forgetSession();
    // Late replies of the old session must not wipe out what the next user is typing.
    if (this.nav.active === 'LoginPage') return;
    this.closeDialogs();
    await this.showLogin();
    if (!this.leaving) this.zqAlert.showNotification(SESSION_ENDED, NOTICE_MS);
  }

  private async logoutDevice(): Promise<void> {
    this.loader.showProcessLoader();
    try {
      await this.lastSyncService.run('logout');
      if (this.deviceLockService.blocked) return;
      await this.sayFarewell();
      await this.logout();
    } finally {
      this.loader.closeProcessLoader();
    }
    this.customerDisplayService.disconnectCDS();
    this.notificationSystemService.disconnectWebSockets();
    if (AppPlatform.isDesktop) this.desktopShell.send('disconnect-device');
    await this.tellOfWaitingOrders();
  }

  private async sayFarewell(): Promise<void> {
    const sent = Promise.all([
      this.deviceService.logoutFromDevice().catch(this.log),
      this.deviceService.registerDeviceForPushNotification('').catch(this.log),
    ]);
    await Promise.race([sent, new Promise((resolve) => setTimeout(resolve, FAREWELL_MS))]);
  }

  private async logout(): Promise<void> {
    this.socketService.disconnect();
    await this.databaseService.truncateConfiguration().catch(this.log);
    const origin = this.webOrigin();
    this.forgetSession();
    this.auth.reloadOtherTabs();
    if (origin) location.assign(origin);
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
  }

  private showLogin(): Promise<void> {
    return this.nav.setRoot('LoginPage');
  }

  private closeDialogs(): void {
    this.modalCtrl.dismissAllOpenModel();
    this.zqAlert.popAlert();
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
