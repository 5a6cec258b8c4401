import { inject, Injectable, type Type } from '@angular/core';
import { MenuController } from '@ionic/angular/menu-controller';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { DayCloseGate } from '../../order/roads/day-close-gate.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { UsageAnalytics } from '../../platform/usage-analytics.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { type Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { LandingService } from '../landing/landing.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { loadPage } from '../pages.ts';
import type { MenuEntry } from './menu-entries.ts';
import { NoSaleService } from './no-sale.service.ts';

const NO_MENU =
  'You have not configured menu or menu item for this outlet. Please check your configuration in the back office.';

/** Opens what was chosen in the side menu. */
@Injectable({ providedIn: 'root' })
export class MenuNavigationService {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly menuCtrl = inject(MenuController);
  private readonly nav = inject(NavigatorService);
  private readonly usageAnalytics = inject(UsageAnalytics);
  private readonly landingService = inject(LandingService);
  private readonly noSaleService = inject(NoSaleService);
  private readonly dayCloseGate = inject(DayCloseGate);
  private readonly common = new Common();

  async openPage(entry: MenuEntry): Promise<void> {
    const { defaultPageName, componentName, opens, orderType } = entry;
    this.usageAnalytics.trackEvent('navigation', 'redirect', defaultPageName);
    if (entry.requireInternet && !(await this.checkInternet())) return;
    await this.menuCtrl.close('appMenu');

    if (opens === 'action') return this.noSaleService.askReason();
    if (opens === 'web') return this.auth.openWebR4(defaultPageName === 'REPORT' ? 'REPORT' : 'INVENTORY');
    if (opens === 'newOrder' && orderType) {
      // Before the guest form.
      if (await this.nav.mayLeave()) await this.initNewOrder(orderType);
      return;
    }
    if (!componentName) return;
    if (opens === 'modal') {
      const dialog = loadPage(componentName) as Promise<Type<Dialog<unknown>>>;
      // A few lines would be lost on a whole screen.
      const isShort = componentName === 'ShortcutListComponent';
      const opened = isShort
        ? this.modalCtrl.openFittedModal(dialog)
        : this.modalCtrl.openDefaultModal(dialog);
      return void (await unlessDismissed(opened));
    }
    const isLeft = await this.nav.leaveTo(componentName);
    if (isLeft && defaultPageName === 'ORDERSUMMARY') this.dayCloseGate.showDayCloseMessage();
  }

  /** Asks for as long as the user retries without a connection. */
  private async checkInternet(): Promise<boolean> {
    while (!this.internetService.isInternetConnected()) {
      const question = {
        title: 'No Internet',
        message: 'Please check your connection and retry!',
        primaryButton: 'Retry',
      };
      if (!(await unlessDismissed(this.zqAlert.askConfirmation(question)))) return false;
      await this.loader.during(() => this.internetService.pingServer());
    }
    return true;
  }

  private async initNewOrder(orderType: number): Promise<void> {
    if (AppPlatform.isWeb && !this.internetService.isInternetConnected()) {
      void this.zqAlert.showAlertMessage(
        text('front_common.lbl_nointernet'),
        text('front_common.lbl_needinternet'),
      );
    } else if (this.storage.read('isMenuActive') !== true) {
      void this.zqAlert.showAlertMessage('Warning', NO_MENU);
    } else if (!this.common.hasPrivilege(Privilege.newOrder)) {
      void this.zqAlert.showAlertMessage('Warning', "You don't have permission to take new order.");
    } else {
      await this.landingService.openNewOrder(orderType, true);
    }
  }
}
