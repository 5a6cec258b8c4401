import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { MenuStore } from '../../order/items/menu-store.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { NavigatorService } from '../navigator.service.ts';
import { loadPage, type PageName } from '../pages.ts';
import { chooseLanding, type Landing } from './landing.rules.ts';

export interface LandingOptions {
  /** The `redirect` of the outlet choice; "INVENTORY" and "REPORT" lead into these modules. */
  redirect?: string;
  /** The caller's page can't stay when the first order's guest form is cancelled. */
  leavesPage?: boolean;
  /** Where a reload that nobody had asked for has interrupted the user. */
  page?: PageName;
}

/** The one rule for a user's first page: after the login, after an outlet change and at the start. */
@Injectable({ providedIn: 'root' })
export class LandingService {
  private readonly newOrders = later(async () => (await import('./new-order.service.ts')).NewOrderService);
  private readonly unsavedNotice = later(
    async () => (await import('./unsaved-notice.service.ts')).UnsavedNotice,
  );
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly nav = inject(NavigatorService);
  private readonly menuStore = inject(MenuStore);
  private readonly log = new Failures('APP').log;
  private readonly common = new Common();

  /**
   * Where the user will land on an order, fetches its code and its menu all at once, so that the screen is drawn
   * only once, with its tiles. What fails here is reported when it is needed.
   */
  async prepare(): Promise<void> {
    if (this.choose().kind !== 'newOrder') return;
    await Promise.allSettled([
      this.menuStore.loadMenu(),
      this.menuStore.loadRateMatrix(),
      import('./new-order.service.ts'),
      loadPage('OrderscreenPage'),
    ]);
  }

  /**
   * Publishes `user:loggedin` and opens the first page; a guest form that is cancelled leaves the caller's
   * page. False when the user was refused: told so, with `user:loggedout` alone.
   */
  async land({ redirect, leavesPage, page }: LandingOptions = {}): Promise<boolean> {
    const landing = this.choose(redirect);
    if (landing.kind === 'refused' || landing.kind === 'inventoryRefused') {
      if (landing.kind === 'refused') this.refuse();
      else void this.refuseInventory();
      return false;
    }
    this.eventListener.publish('user:loggedin');
    await (page ? this.nav.setRoot(page) : this.open(landing, leavesPage));
    this.tellOfUnsaved().catch(this.log);
    return true;
  }

  /**
   * Starts an order of that type on the order screen, after the guest form where the outlet asks for it.
   * False when the manager declined or the form was cancelled. `multiModeTakeAway` has the menu of a take-away
   * user fetched anew; a landing leaves it out, because it follows a fetch or must not wait for one.
   */
  async openNewOrder(orderType: number, multiModeTakeAway?: true): Promise<boolean> {
    return (await this.newOrders()).open(orderType, multiModeTakeAway);
  }

  /** A lasting page for a user who has no order to work on: the order summary, else the word that it is denied. */
  standBy(): Promise<void> {
    return this.common.hasPrivilege(Privilege.orderSummary)
      ? this.nav.setRoot('OrderSummaryPage')
      : this.nav.setRoot('PrivilegeAccessPage', { privilegeMsg: 'Order Summary' });
  }

  private async tellOfUnsaved(): Promise<void> {
    const page = this.nav.active;
    const hasUnsaved = (['unsavedDirtyOrders', 'setAsideOrders'] as const).some(
      (key) => this.storage.read(key)?.length,
    );
    if (page && hasUnsaved) await (await this.unsavedNotice()).show(page);
  }

  private refuse(): void {
    // In this order, because a logout closes all dialogs.
    this.eventListener.publish('user:loggedout');
    void this.zqAlert.showAlertMessage('Warning', "You don't have privileges to access this page!");
  }

  private async refuseInventory(): Promise<void> {
    const warning = this.zqAlert.showAlertMessage('Warning', text('inventoryitem.lbl_invertory_noaccess'));
    if (await unlessDismissed(warning)) this.eventListener.publish('user:loggedout');
  }

  private choose(redirect?: string): Landing {
    return chooseLanding({
      redirect,
      outletType: this.common.getFromTerminalConfig('outlettype'),
      multimode: this.common.getMultiMode(),
      privileges: this.common.getPrivileges(),
      activeTypes: this.storage.read('activeOrderType'),
    });
  }

  private async open(landing: Landing, leavesPage = false): Promise<void> {
    if (landing.kind === 'newOrder' && !this.common.hasPrivilege(Privilege.newOrder)) return this.standBy();
    if (landing.kind === 'newOrder' && !(await this.openNewOrder(landing.orderType)) && leavesPage)
      await this.standBy();
    if (landing.kind === 'page') await this.nav.setRoot(landing.page);
    if (landing.kind === 'denied')
      await this.nav.setRoot('PrivilegeAccessPage', { privilegeMsg: landing.title });
  }
}
