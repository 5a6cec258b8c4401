import { DestroyRef, inject, Injectable } from '@angular/core';
import { first, type Subscription } from 'rxjs';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { DeviceService } from '../../core/device/device.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isNonZero, isOn, sameId } from '../../core/records/values.ts';
import { GuestChannel, OutletChannel, SettlementDialog } from '../../order/ports.ts';
import { DayCloseGate } from '../../order/roads/day-close-gate.ts';
import { CustomerDisplayService } from '../../services/peripherals/customer-display.service.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { AlertPlace } from '../alerts/alert-place.ts';
import { NoticeBadges } from '../header/notice-badges.ts';
import { loadPage } from '../pages.ts';
import { DesktopDevices } from './desktop-devices.ts';
import { EndedShift } from './ended-shift.service.ts';

const LOGO_KEY = 'outlet-logo';
/** Long enough for the first page to have drawn itself. */
const SETTLEMENT_AFTER_MS = 1000;

/** Where the print drivers find the outlet's logo, as a data URL. */
const veltra = ((globalThis as { veltra?: { logo?: string } }).veltra ??= {});

/** What starts with every session, beside the first page. Nobody waits for any of it. */
@Injectable({ providedIn: 'root' })
export class SessionWork {
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly modalCtrl = inject(ModalService);
  private readonly deviceService = inject(DeviceService);
  private readonly outletChannel = inject(OutletChannel);
  private readonly guestChannel = inject(GuestChannel);
  private readonly settlementDialog = inject(SettlementDialog);
  private readonly alertPlace = inject(AlertPlace);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly desktopDevices = inject(DesktopDevices);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly cutOffSaves = later(
    async () => (await import('../../order/roads/cut-off-saves.ts')).CutOffSaves,
  );
  private readonly unheardVoids = later(
    async () => (await import('../../order/roads/unheard-voids.ts')).UnheardVoids,
  );
  private readonly orderLocks = later(
    async () => (await import('../../services/order-actions/order-locks.service.ts')).OrderLocks,
  );
  private readonly ledgerPayments = later(
    async () => (await import('../../services/accounts/ledger-payments.service.ts')).LedgerPayments,
  );
  private readonly ledgerVoids = later(
    async () => (await import('../../services/accounts/ledger-voids.service.ts')).LedgerVoids,
  );
  private readonly log = new Failures('APP').log;
  private readonly common = new Common();
  private awaitedLine?: Subscription;
  private settlementTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(EndedShift);
    // The notices may come before the first header is there.
    inject(NoticeBadges);
    inject(DestroyRef).onDestroy(() => clearTimeout(this.settlementTimer));
  }

  begin(): void {
    if (!this.auth.checkForSession()) return;
    const { online } = this.internetService;
    this.setOutletLogo().catch(this.log);
    if (this.storage.read('printJournal')?.some(({ job }) => job))
      this.printService()
        .then((service) => service.resume())
        .catch(this.log);
    this.customerDisplayService.initialize();
    this.desktopDevices.connectPoleDisplay().catch(this.log);
    clearTimeout(this.settlementTimer);
    this.settlementTimer = setTimeout(
      () => this.auth.checkForSession() && this.settlementDialog.prepare().catch(this.log),
      SETTLEMENT_AFTER_MS,
    );
    this.connectWhenOnline();
    const pack = this.storage.read('langdata');
    if (pack) this.auth.loadLanguage(pack);

    // Who comes from the web back office for one module isn't held up.
    if (this.storage.read('loginSrc')?.module) return;
    this.dayCloseGate.showDayCloseMessage();
    if (!online) return;
    this.checkAnnouncement().catch(this.log);
    this.checkReleaseNote().catch(this.log);
  }

  private connectWhenOnline(): void {
    this.awaitedLine?.unsubscribe();
    const connect = () => void (this.auth.checkForSession() && this.connect().catch(this.log));
    if (this.internetService.online) return connect();
    this.awaitedLine = this.internetService
      .onNetworkChange()
      .pipe(first(() => this.internetService.online))
      .subscribe(connect);
  }

  private async connect(): Promise<void> {
    await this.deviceService.registerDevice('app_init');
    // A failed registration, or a counter that was due after working offline, is no reason to stay deaf all day.
    if (this.storage.read('block') || !this.auth.checkForSession()) return;
    this.listenForOrders().catch(this.log);
    // It frees them by itself, on whatever page the user is.
    if (this.storage.read('lockedOrders')?.length) this.orderLocks().catch(this.log);
    if (this.storage.read('givenUpOrders')?.length)
      this.cutOffSaves().then((service) => service.settle(), this.log);
    if (this.storage.read('pendingVoids')?.length)
      this.unheardVoids().then((service) => service.settle(), this.log);
    if (this.storage.read('halfVoids')?.length)
      this.ledgerVoids().then((service) => service.settle(), this.log);
    if (this.storage.read('keptPayments')?.length)
      this.ledgerPayments().then((service) => service.settle(), this.log);
    void this.API.checkAppUpdate();
    await this.outletChannel.connect();
  }

  /** The alerts first, so that they hear the first order. */
  private async listenForOrders(): Promise<void> {
    if (this.common.getFromTerminalConfig('morvel_ref_id') || this.common.allowContactless())
      await this.alertPlace.begin();
    if (this.auth.checkForSession()) this.guestChannel.initNotificationSystem();
  }

  /** The stored logo serves until the image store has answered, and when it doesn't. */
  private async setOutletLogo(): Promise<void> {
    const path = () => this.common.getOutletConfig('other')?.outletLogo;
    const wanted = path();
    veltra.logo = wanted && (await this.databaseService.getConfiguration<string>(LOGO_KEY));
    if (!wanted || !this.internetService.online) return;
    const logo = await asDataUrl(await this.API.getImage(wanted));
    // Every write to the configuration has the menu read again.
    if (logo === veltra.logo || path() !== wanted || !this.auth.checkForSession()) return;
    veltra.logo = logo;
    await this.databaseService.saveConfiguration(LOGO_KEY, logo);
  }

  private async checkAnnouncement(): Promise<void> {
    if (!isNonZero(this.common.getCompanysetting().nonoem)) return;
    const announcement = await this.auth.checkAnnouncement<{ show_popup?: string }>();
    if (!isOn(announcement?.show_popup) || !this.auth.checkForSession()) return;
    const dialog = loadPage('FeatureAnnouncementComponent');
    await unlessDismissed(this.modalCtrl.openSmallModal(dialog, { announcement }, 'feature-announcement'));
  }

  private async checkReleaseNote(): Promise<void> {
    const notices = await this.auth.userNotification();
    if (!notices) return;
    const kinds = notices
      .filter(({ outletunkid }) => sameId(outletunkid, 0) || sameId(outletunkid, this.common.getOutletID()))
      .map((notice) => notice.notification_type);
    this.eventListener.publish('app:user-notification', kinds);
  }
}

function asDataUrl(image: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(image);
  });
}
