/*
 * Carries out header actions that need data, a permission or a question before anything happens.
 * Guarded ones check their preconditions first and answer a failed one with a message; the outcome
 * then leaves through the navigator, a dialog or an event on the bus. Running orders and the
 * delivery status are fetched under the loader, and errors on those two paths are reported here
 * instead of reaching the template.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { OrderService } from '../../order/order.service.ts';
import { AFTER_HOURS } from '../../order/roads/day-close.rules.ts';
import { OrderListService } from '../../services/order-list/order-list.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { loadPage } from '../pages.ts';

/**
 * The keys also form the parameter type of `loadRunningOrder`, so an order type added here becomes
 * one that it accepts.
 */
const TYPE_NAMES = { [OrderTypeCode.DineIn]: 'Dine In', [OrderTypeCode.TakeAway]: 'Take Away' };
const DISPLAY_UNREACHABLE = `Not able to reach the Customer Display after several retries. Some of the possible reasons are:
  <ul>
    <li>The Customer Display might not be running or might not be in the same network.</li>
    <li>The connection settings in the Customer Display might got changed.</li>
    <li>Some other terminal must already be connected with the Customer Display you're trying to connect.</li>
  </ul>
  Please tap the Reconnect button to retry the connection.`;

/** What the header's buttons do that needs more than telling the page. */
@Injectable({ providedIn: 'root' })
export class HeaderActions {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly orderOp = inject(OrderService);
  private readonly orderListService = inject(OrderListService);
  /**
   * The import sits inside the function, so the header doesn't pull in the hub's module; it is
   * fetched when the hub is asked for.
   */
  private readonly hub = later(
    async () =>
      (await import('../../services/online-orders/online-order-hub.service.ts')).OnlineOrderHubService,
  );
  private readonly nav = inject(NavigatorService);
  private readonly failures = new Failures('HEADER');
  private readonly common = new Common();

  goBack(): Promise<void> {
    return this.nav.pop();
  }

  /**
   * Fetches the running orders of one type, recalls the first in the list and leaves for the order
   * screen with it. An empty list ends in a warning, an error at any step in a report.
   */
  async loadRunningOrder(type: keyof typeof TYPE_NAMES): Promise<void> {
    try {
      const first = (await this.loader.during(() => this.orderListService.getRunningOrders(type))).list.at(0);
      if (!first) return this.failures.tell('Warning', `No running ${TYPE_NAMES[type]} orders found!`);
      const orderInfo = await this.orderOp.recallOrder({
        foliounkid: String(first.foliounkid),
        guestunkid: String(first.order_timestamp),
        due: Number(first.due),
      });
      // `openFrom` is DINEIN for a take-away order too, so it says nothing about the order's type.
      await this.nav.leaveTo('OrderscreenPage', { orderInfo, openSettlement: false, openFrom: 'DINEIN' });
    } catch (error) {
      this.failures.report(error);
    }
  }

  /** Opens the delivery manager's panel for a call order, or closes it. */
  async startNewDeliveryOrder(isOpen: boolean): Promise<void> {
    if (!this.storage.read('isMenuActive')) return this.failures.tell('Alert', text('menu.lbl_errmenuconf'));
    // `isOpen` short-circuits, so closing the panel skips both the day-close check and the
    // manager's confirmation. When opening, a falsy result here leads to that confirmation further
    // down, once the privilege has been checked.
    const inHours = isOpen || this.orderOp.showDayCloseMessage(AFTER_HOURS);
    if (!this.common.hasPrivilege(Privilege.newOrder)) {
      return this.failures.tell('Warning', "You don't have permission to take new order.");
    }
    if (inHours || (await unlessDismissed(this.orderOp.managerConfirmation(AFTER_HOURS)))) {
      // One event serves both directions: the header flips its flag each time it hears it, so it
      // may go out only once per accepted tap.
      this.eventListener.publish('delivery:start-new-call-order');
    }
  }

  async openDeliveryStatus(): Promise<void> {
    if (!this.common.getFromTerminalConfig('morvel_ref_id')) {
      return this.failures.tell('Warning', text('front_common.lbl_err_onlineintegration'));
    }
    try {
      const { resultValue } = await this.loader.during(async () =>
        (await this.hub())._getOutletDeliveryStatus(),
      );
      const params = { deliveryStatusDetail: resultValue };
      // Inside the `try` as well, so that a dialog that fails to load is reported like a failed
      // request.
      await unlessDismissed(this.modalCtrl.openSmallModal(loadPage('PortalDeliveryStatusModal'), params));
    } catch (error) {
      this.failures.report(error);
    }
  }

  async invItemExport(): Promise<void> {
    await unlessDismissed(this.modalCtrl.openSmallModal(loadPage('InvVoucherExportComponent')));
  }

  async openMenuPreview(): Promise<void> {
    const action = await unlessDismissed(this.modalCtrl.openFittedModal(loadPage('MenuPreviewComponent')));
    // Closing the preview without a choice leaves nothing to publish.
    if (action) this.eventListener.publish('user:previewchange', { action });
  }

  askToReconnectDisplay(): Promise<boolean | undefined> {
    const question = { title: 'Customer Display', message: DISPLAY_UNREACHABLE, primaryButton: 'Reconnect' };
    return unlessDismissed(this.zqAlert.askConfirmation(question));
  }
}
