/*
 * Brings the application from launch to its first page, then does the work that can wait until
 * that page is painted. `initializeApp` starts the session and device services, and
 * `followAddress` picks the page: the one an outside link names, or the one `redirectUser` finds
 * for the session. `redirectUser` also runs later, on `user:switchToFront` and when an unlocked
 * screen has no session or page to return to. Side work hangs on promises of its own, so its
 * failure doesn't hold up the page.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { type DatabaseKind, TABLES } from '../../core/database/db-names.ts';
import { InstallationService } from '../../core/device/installation.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { AppLifecycle } from '../../platform/app-lifecycle.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { UsageAnalytics } from '../../platform/usage-analytics.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { ShortcutService } from '../../ui/shortcuts/shortcut.service.ts';
import { FirstPaint } from '../first-paint.ts';
import { LandingService } from '../landing/landing.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { preloadPages } from '../pages.ts';
import { DeviceLockService } from './device-lock.service.ts';
import { moveOldRecords } from './old-records.ts';
import { OutsideCalls } from './outside-calls.ts';
import { SessionService } from './session.service.ts';

/** Long enough for the first page to have drawn itself. */
const PRELOAD_AFTER_MS = 1000;
/** The names by which a server alert means this application. */
const ALERT_AUDIENCES = ['r4', 'all'];

/** Everything from the start of the application until its first page stands. */
@Injectable({ providedIn: 'root' })
export class StartUpService {
  /**
   * The import runs on the first call, which `storeLogoPath` makes just in the desktop shell, so a
   * start elsewhere goes without this module.
   */
  private readonly desktopDevices = later(async () => (await import('./desktop-devices.ts')).DesktopDevices);
  /**
   * Called by `finishStart` only when the journal still holds jobs and nobody is signed in.
   */
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly nav = inject(NavigatorService);
  private readonly firstPaint = inject(FirstPaint);
  private readonly installationService = inject(InstallationService);
  private readonly appLifecycle = inject(AppLifecycle);
  private readonly desktopShell = inject(DesktopShell);
  private readonly usageAnalytics = inject(UsageAnalytics);
  private readonly shortcutService = inject(ShortcutService);
  private readonly landingService = inject(LandingService);
  private readonly sessionService = inject(SessionService);
  private readonly deviceLockService = inject(DeviceLockService);
  private readonly outsideCalls = inject(OutsideCalls);
  /**
   * Passed bare to `catch` by the side work below, and to `moveOldRecords`.
   */
  private readonly log = new Failures('APP').log;
  private readonly common = new Common();

  /**
   * Resolves once the first page is set, not when the side work is done. A second call would
   * subscribe the listeners again.
   */
  async initializeApp(): Promise<void> {
    this.storage.add('platform', AppPlatform.PLATFORM);
    // False without a session, else the result of `prepare`. It is begun ahead of the other
    // services, and `followAddress` waits for it further down.
    const prepared = this.auth.checkForSession() && this.landingService.prepare();
    // Comes before the services start, so that an event published while they do finds its
    // listener.
    this.listen();
    this.sessionService.start();
    this.shortcutService.init();
    this.internetService.start();
    this.installationService
      .start()
      .then(() => this.storeLogoPath())
      .catch(this.log);
    this.appLifecycle.takeOverScreen().catch(this.log);

    // `Promise.resolve` accepts the plain false as well as a promise, so without a session there
    // is nothing to wait for.
    const opened = Promise.resolve(prepared).then(() => this.followAddress());
    this.firstPaint.expect(opened);
    // Not awaited, so the caller learns of the opened page without waiting for the databases and
    // the alert.
    void this.firstPaint.passed().then(() => this.finishStart());
    await opened;
    // The delay counts from the opened page, so that loading the other pages doesn't compete with
    // the first one.
    setTimeout(() => void preloadPages(), PRELOAD_AFTER_MS);
  }

  /** The login page without a session, else the user's landing. */
  async redirectUser(): Promise<void> {
    // Taken before the session check, so it is asked for even when the login page follows.
    // `WindowGuard` has a page kept before it loads a new build.
    const page = this.nav.takeKeptPage();
    if (!this.auth.checkForSession()) return this.nav.setRoot('LoginPage');
    // Awaited, so that the landing begins only after the old records have been dealt with.
    await moveOldRecords(this.storage, this.databaseService, this.log);

    // Falsy after a closed shift or when `land` reports no landing. If no page is active then, the
    // login page is set, while a truthy result leads to `standBy`.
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
    // `Object.keys` is typed as plain strings, hence the cast. A kind added to `TABLES` is opened
    // here without further change.
    const kinds = Object.keys(TABLES) as DatabaseKind[];
    // The databases are opened side by side, and one that fails is logged without stopping the
    // others.
    Promise.all(kinds.map((kind) => this.databaseService.initDB(kind))).catch(this.log);
    if (!AppPlatform.isWeb) this.appLifecycle.keepStorage().catch(this.log);
    // A session looks for them itself.
    if (!this.auth.checkForSession() && this.storage.read('printJournal')?.some(({ job }) => job))
      this.printService()
        .then((service) => service.resume())
        .catch(this.log);
    this.showServerAlert().catch((error: unknown) => console.warn('No server alert', error));
  }

  /**
   * The literal false makes `redirectUser` treat a closed shift like a landing that didn't happen.
   */
  private endClosedShift(): false {
    this.eventListener.publish('user:loggedout');
    return false;
  }

  private listen(): void {
    this.eventListener.subscribe('app:update-info', this.zqAlert.appUpdateAlert);
    this.eventListener.subscribe('user:switchToFront', () => this.redirectUser());
    this.eventListener.subscribe('app:block', ({ block }) => this.followLock(block));
    this.outsideCalls.listen();
  }

  /** The page under the lock screen stays with its user, and so does whatever is open on it. */
  private async followLock(block: boolean): Promise<void> {
    void this.deviceLockService.setBlocked(block);
    if (block) return;
    // With a session and an active page, `user:loggedin` is published and no page is set here.
    // Otherwise the page is chosen afresh.
    if (this.auth.checkForSession() && this.nav.active) this.eventListener.publish('user:loggedin');
    else await this.redirectUser();
  }

  /**
   * A link wins over the landing: `redirectUser` isn't run then, so a kept page isn't taken
   * either.
   */
  private async followAddress(): Promise<void> {
    const link = this.outsideCalls.takeLink();
    if (!link) return this.redirectUser();
    if (link.page === 'LoginPage') await this.nav.setRoot(link.page, { id: link.id });
    else await this.nav.setRoot(link.page, { data: link.data });
  }

  private async showServerAlert(): Promise<void> {
    if (AppPlatform.isWeb) return;
    const { status, data } = await this.API.checkAlert();
    // One matching name is enough: an alert for 'r4' is shown, while one without `for` isn't,
    // because the optional chain yields undefined.
    if (status === 'success' && ALERT_AUDIENCES.some((name) => data?.for?.includes(name))) {
      void this.zqAlert.showAlertMessage(data.title, data.content);
    }
  }

  private async storeLogoPath(): Promise<void> {
    // Tested before `desktopDevices` is called, since that call loads the module.
    if (!this.desktopShell.available) return;
    (await this.desktopDevices()).keepLogoPath();
  }
}
