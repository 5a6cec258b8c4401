import { DestroyRef, inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { type DatabaseKind, TABLES } from '../../core/database/db-names.ts';
import { InstallationService } from '../../core/device/installation.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { SettlementDialog } from '../../order/ports.ts';
import { AppLifecycle } from '../../platform/app-lifecycle.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { InAppBrowser } from '../../platform/in-app-browser.ts';
import { UsageAnalytics } from '../../platform/usage-analytics.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { ShortcutService } from '../../ui/shortcuts/shortcut.service.ts';
import { FirstPaint } from '../first-paint.ts';
import { LandingService } from '../landing/landing.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { preloadPages } from '../pages.ts';
import { WindowGuard } from '../window-guard.service.ts';
import { DeviceLockService } from './device-lock.service.ts';
import { moveOldRecords } from './old-records.ts';
import { startLink } from './session.rules.ts';
import { SessionService } from './session.service.ts';

/** Long enough for the first page to have drawn itself. */
const PRELOAD_AFTER_MS = 1000;
/** The names by which a server alert means this application. */
const ALERT_AUDIENCES = ['r4', 'all'];

/** Everything from the start of the application until its first page stands. */
@Injectable({ providedIn: 'root' })
export class StartUpService {
  private readonly desktopDevices = later(async () => (await import('./desktop-devices.ts')).DesktopDevices);
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly nav = inject(NavigatorService);
  private readonly windowGuard = inject(WindowGuard);
  private readonly firstPaint = inject(FirstPaint);
  private readonly installationService = inject(InstallationService);
  private readonly appLifecycle = inject(AppLifecycle);
  private readonly desktopShell = inject(DesktopShell);
  private readonly inAppBrowser = inject(InAppBrowser);
  private readonly usageAnalytics = inject(UsageAnalytics);
  private readonly shortcutService = inject(ShortcutService);
  private readonly landingService = inject(LandingService);
  private readonly sessionService = inject(SessionService);
  private readonly deviceLockService = inject(DeviceLockService);
  private readonly settlementDialog = inject(SettlementDialog);
  private readonly log = new Failures('APP').log;
  private readonly common = new Common();
  private readonly running = new AbortController();

  constructor() {
    inject(DestroyRef).onDestroy(() => this.running.abort());
  }

  async initializeApp(): Promise<void> {
    this.storage.add('platform', AppPlatform.PLATFORM);
    const prepared = this.auth.checkForSession() && this.landingService.prepare();
    this.listen();
    this.sessionService.start();
    this.shortcutService.init();
    this.internetService.start();
    this.installationService
      .start()
      .then(() => this.storeLogoPath())
      .catch(this.log);
    this.appLifecycle.takeOverScreen().catch(this.log);

    const opened = Promise.resolve(prepared).then(() => this.followAddress());
    this.firstPaint.expect(opened);
    void this.firstPaint.passed().then(() => this.finishStart());
    await opened;
    setTimeout(() => void preloadPages(), PRELOAD_AFTER_MS);
  }

  /** The login page without a session, else the user's landing. */
  async redirectUser(): Promise<void> {
    const page = this.nav.takeKeptPage();
    if (!this.auth.checkForSession()) return this.nav.setRoot('LoginPage');
    await moveOldRecords(this.storage, this.databaseService, this.log);

    const landed = this.storage.read('ShiftClosed')
      ? this.endClosedShift()
      : await this.landingService.land({ page });
    // A logout needs the network, and a guest form may be cancelled: neither must leave an empty window.
    if (!this.nav.active) await (landed ? this.landingService.standBy() : this.nav.setRoot('LoginPage'));
    this.usageAnalytics.trackSession({
      companyId: this.common.getCompanyunkid(),
      companyName: this.common.getCompanysetting().companyname ?? '',
      platform: AppPlatform.PLATFORM,
      userId: this.common.getUserID() ?? '',
      appVersion: this.storage.read('app-version') ?? '',
    });
    void this.firstPaint.passed().then(() => this.API.checkAppUpdate());
  }

  /** The first page has opened the databases that it needs itself. */
  private finishStart(): void {
    const kinds = Object.keys(TABLES) as DatabaseKind[];
    Promise.all(kinds.map((kind) => this.databaseService.initDB(kind))).catch(this.log);
    if (!AppPlatform.isWeb) this.appLifecycle.keepStorage().catch(this.log);
    this.showServerAlert().catch((error: unknown) => console.warn('No server alert', error));
  }

  private endClosedShift(): false {
    this.eventListener.publish('user:loggedout');
    return false;
  }

  private listen(): void {
    const { signal } = this.running;
    this.eventListener.subscribe('app:update-info', this.zqAlert.appUpdateAlert);
    this.eventListener.subscribe('user:switchToFront', () => this.redirectUser());
    this.eventListener.subscribe('app:block', ({ block }) => this.followLock(block));
    this.eventListener.subscribe('app:manageInAppBrowser', ({ action, url = '' }) =>
      action === 'open' ? this.inAppBrowser.open(url) : this.inAppBrowser.close(),
    );
    this.eventListener.subscribe('socket:pgNotification', (result) =>
      this.settlementDialog.showGatewayResult(result),
    );
    this.appLifecycle.onDeepLink('/switchToFront', () => void this.switchToFront()).catch(this.log);
    addEventListener('hashchange', () => void this.followLink(), { signal });
    addEventListener('storage', (change) => this.followOtherTab(change), { signal });
  }

  /** The page under the lock screen stays with its user, and so does whatever is open on it. */
  private async followLock(block: boolean): Promise<void> {
    void this.deviceLockService.setBlocked(block);
    if (block) return;
    if (this.auth.checkForSession() && this.nav.active) this.eventListener.publish('user:loggedin');
    else await this.redirectUser();
  }

  /** Opened in a running application. */
  private async followLink(): Promise<void> {
    if (!startLink(location.hash)) return;
    if (await this.nav.mayLeave()) this.windowGuard.reload();
    else forgetLink();
  }

  private async followAddress(): Promise<void> {
    const link = startLink(location.hash);
    if (!link) return this.redirectUser();
    forgetLink();
    if (link.page === 'LoginPage') await this.nav.setRoot(link.page, { id: link.id });
    else await this.nav.setRoot(link.page, { data: link.data });
  }

  /** Its success publishes `user:switchToFront`; a failure is in the log already. */
  private switchToFront(): Promise<boolean> {
    return this.auth.processSwitchToFront().catch(() => false);
  }

  /** Tabs share one session. That the marker was cleared is no news to a tab that is signing in. */
  private followOtherTab({ key, newValue }: StorageEvent): void {
    if (key === 'logout-event' && (newValue || this.nav.active !== 'LoginPage')) this.windowGuard.reload();
  }

  private async showServerAlert(): Promise<void> {
    if (AppPlatform.isWeb) return;
    const { status, data } = await this.API.checkAlert();
    if (status === 'success' && ALERT_AUDIENCES.some((name) => data?.for?.includes(name))) {
      void this.zqAlert.showAlertMessage(data.title, data.content);
    }
  }

  private async storeLogoPath(): Promise<void> {
    if (!this.desktopShell.available) return;
    (await this.desktopDevices()).keepLogoPath();
  }
}

/** A link works once, so it is taken out of the address and out of the browser's history. */
function forgetLink(): void {
  history.replaceState(null, '', location.pathname + location.search);
}
