import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { printsViaCloud } from '../../core/device/prints-via-cloud.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isNonZero, isOn, sameId } from '../../core/records/values.ts';
import { SettlementDialog } from '../../order/ports.ts';
import { DayCloseGate } from '../../order/roads/day-close-gate.ts';
import { CustomerDisplayService } from '../../services/peripherals/customer-display.service.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { NoticeBadges } from '../header/notice-badges.ts';
import { loadPage } from '../pages.ts';
import { DesktopDevices } from './desktop-devices.ts';
import { EndedShift } from './ended-shift.service.ts';
import { OutletLogo } from './outlet-logo.ts';
import { OwedNotices } from './owed-notices.ts';
import { SessionLine } from './session-line.ts';

/** Long enough for the first page to have drawn itself. */
const SETTLEMENT_AFTER_MS = 1000;

/** What starts with every session, beside the first page. Nobody waits for any of it. */
@Injectable({ providedIn: 'root' })
export class SessionWork {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly modalCtrl = inject(ModalService);
  private readonly settlementDialog = inject(SettlementDialog);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly desktopDevices = inject(DesktopDevices);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly outletLogo = inject(OutletLogo);
  private readonly line = inject(SessionLine);
  private readonly owedNotices = inject(OwedNotices);
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly log = new Failures('APP').log;
  private readonly common = new Common();
  private settlementTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(EndedShift);
    // The notices may come before the first header is there.
    inject(NoticeBadges);
    const life = inject(DestroyRef);
    life.onDestroy(() => clearTimeout(this.settlementTimer));
    this.eventListener.subscribe(
      'cloudprint:update-cloudprint-name',
      (notice) => typeof notice === 'object' && notice.status === 'active' && this.meetPrintServer(),
      life,
    );
  }

  begin(): void {
    if (!this.auth.checkForSession()) return;
    const { online } = this.internetService;
    this.outletLogo.load().catch(this.log);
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
    this.line.connectWhenOnline();
    const pack = this.storage.read('langdata');
    if (pack) this.auth.loadLanguage(pack);

    // Who comes from the web back office for one module isn't held up.
    if (this.storage.read('loginSrc')?.module) return;
    this.dayCloseGate.showDayCloseMessage();
    this.owedNotices.tellAgain();
    if (!online) return;
    this.checkAnnouncement().catch(this.log);
    this.checkReleaseNote().catch(this.log);
  }

  /** The print service asks it for an answer, before a ticket depends on that. */
  private meetPrintServer(): void {
    if (printsViaCloud(this.storage)) this.printService().catch(this.log);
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
