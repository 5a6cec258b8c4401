import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { OrderTypeCode } from '../../../core/enumerations.ts';
import { EventBus } from '../../../core/event-bus.ts';
import { later } from '../../../core/later.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { Privilege } from '../../../core/privileges.ts';
import { isOn } from '../../../core/records/values.ts';
import { OrderService } from '../../../order/order.service.ts';
import { CutOffSaves } from '../../../order/roads/cut-off-saves.ts';
import { AFTER_HOURS } from '../../../order/roads/day-close.rules.ts';
import { CustomerDisplayService } from '../../../services/peripherals/customer-display.service.ts';
import { PoleDisplayService } from '../../../services/peripherals/pole-display.service.ts';
import { LandingService } from '../../../shell/landing/landing.service.ts';
import { NavigatorService } from '../../../shell/navigator.service.ts';
import type { PageName } from '../../../shell/pages.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { entryAfter } from '../open-orders/open-orders.rules.ts';
import { OpenOrders } from '../open-orders/open-orders.service.ts';
import { OrderSwitch } from '../open-orders/order-switch.service.ts';
import type { OrderScreenOrigin } from '../order-screen.types.ts';
import { CancelCheck } from './cancel-check.service.ts';
import { logOffDelay } from './saving.rules.ts';

const ORIGIN_PAGES = {
  ORDERSUMMARY: 'OrderSummaryPage',
  DINEIN: 'DineInPage',
  ROOMSERVICE: 'RoomServicePage',
  DELIVERY: 'DeliveryManagerPage',
} satisfies Record<Exclude<OrderScreenOrigin, 'CONTACTLESS'>, PageName>;

const LONGEST_PRINT_MS = 10_000;

/** Where the screen goes from a finished order: to the next open one, a fresh one, another page or the login. */
@Injectable()
export class OrderLeaving {
  private readonly eventListener = inject(EventBus);
  private readonly nav = inject(NavigatorService);
  private readonly landingService = inject(LandingService);
  private readonly orderOp = inject(OrderService);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly poleDisplayService = inject(PoleDisplayService);
  private readonly loader = inject(LoaderService);
  private readonly zqAlert = inject(AlertService);
  private readonly orders = inject(OpenOrders);
  private readonly orderSwitch = inject(OrderSwitch);
  private readonly internetService = inject(NetworkStatusService);
  private readonly cancelCheck = inject(CancelCheck);
  private readonly cutOffSaves = inject(CutOffSaves);
  private readonly printJournal = later(
    async () => (await import('../../../print/print-journal.ts')).PrintJournal,
  );
  private readonly destroyRef = inject(DestroyRef);
  private readonly common = new Common();
  private redirectTo?: OrderScreenOrigin;
  private isInitiatedAsNewOrder = false;

  /** Notes how the screen was entered. */
  start(openFrom: OrderScreenOrigin | undefined, isNewOrder: boolean): void {
    this.redirectTo = openFrom;
    this.isInitiatedAsNewOrder = isNewOrder;
  }

  async afterSave(): Promise<void> {
    const wasTakeAway = this.orders.order.guestdata.ordertype === 'TAKEAWAY';
    if (this.turnToNextOpen() || (await this.checkAutoLogOff())) return;
    const goesOn = wasTakeAway && this.isInitiatedAsNewOrder && this.orderOp.showDayCloseMessage(AFTER_HOURS);
    if (goesOn && (await this.startAfresh())) return;
    if (!(await this.sendBackToOrigin())) await this.stayWithoutOrigin(!goesOn);
  }

  async close(): Promise<void> {
    const entry = this.orders.current;
    const mayClose = await this.cancelCheck.mayClose(entry);
    if (!mayClose || entry !== this.orders.current) return;
    void this.cutOffSaves.giveUp(entry.modified, entry.attempted);
    this.poleDisplayService.showDisplayText();
    if (this.turnToNextOpen() || (await this.checkAutoLogOff())) return;
    // Closing an empty order is the way to the menu and the logout.
    const hadLines = entry.modified.orderdata.length > 0;
    if (!(await this.sendBackToOrigin())) await this.stayWithoutOrigin(hadLines);
  }

  /** Takes the current order off the screen at once. False when it was the last: an empty one stands in for it. */
  private turnToNextOpen(): boolean {
    const left = this.orders.current;
    const next = entryAfter(this.orders.unsaved, left);
    this.orders.forget(left);
    if (next) {
      this.orderSwitch.show(next);
      return true;
    }
    this.orderSwitch.resetOrderData();
    return false;
  }

  /** A single-mode user is logged out after each order, once its tickets are out, or listed, and he has read all. */
  private async checkAutoLogOff(): Promise<boolean> {
    if (this.destroyRef.destroyed) return true;
    // Nobody could sign in again without a network, so the user goes on with the next order.
    if (!isOn(this.common.getMultiMode().st) || !this.internetService.online) return false;
    this.customerDisplayService.orderClosed();
    const delay = logOffDelay(this.common.getCompanysetting().delayPrintBySecond);
    const printed = new Promise((resolve) => setTimeout(resolve, delay))
      .then(this.printJournal)
      .then((journal) => journal.atRest(LONGEST_PRINT_MS - delay));
    await this.loader.during(() => Promise.all([printed, this.internetService.pingServer()]));
    await unlessDismissed(this.zqAlert.messagesRead());
    if (!this.internetService.isInternetAccessible()) return false;
    this.eventListener.publish('user:loggedout');
    return true;
  }

  private async startAfresh(): Promise<boolean> {
    this.customerDisplayService.orderClosed();
    const order = await this.orderSwitch.createOrder();
    if (order) this.orderSwitch.replace(order);
    return !!order;
  }

  /** False when the user has no list to go back to. */
  private async sendBackToOrigin(): Promise<boolean> {
    if (!(this.redirectTo ?? this.common.hasPrivilege(Privilege.orderSummary))) return false;
    if (this.redirectTo === 'CONTACTLESS')
      await this.nav.setRoot('OrderSummaryPage', { openContactless: true });
    else await this.nav.setRoot(ORIGIN_PAGES[this.redirectTo ?? 'ORDERSUMMARY']);
    return true;
  }

  /** Only take-away orders follow one another; the other types begin with a table, a room or a form. */
  private async stayWithoutOrigin(offerNewOrder: boolean): Promise<void> {
    const staysHere =
      offerNewOrder &&
      this.orders.orderType === OrderTypeCode.TakeAway &&
      this.common.hasPrivilege(Privilege.newOrder) &&
      (await this.startAfresh());
    if (!staysHere && !this.destroyRef.destroyed) await this.landingService.standBy();
  }
}
