import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import { text } from '../../core/texts/text.ts';
import type { OrderHeader, OrderRecord } from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';
import { guestFormWaits } from '../../services/guests/late-guest-form.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ShiftTimeService } from '../menu/shift-time.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { loadPage } from '../pages.ts';
import { isHeldToOrders } from './landing.rules.ts';

/** Loaded by `LandingService` when first needed, because it brings the order services along. */
@Injectable({ providedIn: 'root' })
export class NewOrderService {
  private readonly orderOp = inject(OrderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly nav = inject(NavigatorService);
  private readonly shiftTimeService = inject(ShiftTimeService);
  private readonly zqAlert = inject(AlertService);
  private readonly common = new Common();

  async open(orderType: number, multiModeTakeAway?: true): Promise<boolean> {
    // Others are stopped at the side menu.
    if (isHeldToOrders(this.common.getMultiMode()) && (await this.shiftTimeService.checkShiftend())) {
      void this.zqAlert.showAlertMessage('Warning', text('shiftmanagement.lbl_shifttimeover'));
      await this.nav.setRoot('ShiftManagementPage');
      return true;
    }
    const orderInfo = await this.create(orderType);
    if (!orderInfo) return false;
    await this.nav.setRoot('OrderscreenPage', { orderInfo, openSettlement: false, multiModeTakeAway });
    return true;
  }

  /** `place` is what it takes from its table or room. Undefined without the right, and when the manager declined or the guest form was cancelled. */
  async create(orderType: number, place?: Partial<OrderHeader>): Promise<OrderRecord | undefined> {
    if (!this.common.hasPrivilege(Privilege.newOrder))
      return void this.zqAlert.showAlertMessage('Warning', "You don't have permission to take new order.");
    const order = await unlessDismissed(this.orderOp.initNewOrder(orderType));
    if (order) Object.assign(order.guestdata, place);
    const waits = guestFormWaits(this.common.getOrderTypeFromNumber(orderType));
    if (!order || waits || !this.orderOp.canShowGuestModal(orderType)) return order;
    return (await this.fillInGuest(order, orderType)) ? order : undefined;
  }

  private async fillInGuest(order: OrderRecord, orderType: number): Promise<boolean> {
    const params = { orderType, guestdata: order.guestdata, isneworder: true };
    const form = loadPage('OrderInformationComponent');
    const result = await unlessDismissed(this.modalCtrl.openFittedModal(form, params));
    if (result?.action !== 'SAVE') return false;
    order.guestdata = result.data;
    return true;
  }
}
