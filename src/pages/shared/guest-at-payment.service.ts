/*
 * Asks the postponed guest questions just before the first payment and tells the caller whether to
 * go on. It answers true at once when there is nothing to ask, and otherwise only after the form
 * was saved.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { isOn } from '../../core/records/values.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { orderTypeKey } from '../../order/engine/order-types.ts';
import { OutletSetup } from '../../order/roads/outlet-setup.ts';
import { guestFormWaits } from '../../services/guests/late-guest-form.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OrderInformationComponent } from '../order-information/order-information.component.ts';

/** The questions about the guest that an outlet puts off until he pays. */
@Injectable({ providedIn: 'root' })
export class GuestAtPayment {
  private readonly outletSetup = inject(OutletSetup);
  private readonly modalCtrl = inject(ModalService);
  private readonly common = new Common();

  /** With the first payment only. False when they were left unanswered: nothing is paid then. */
  async ask(order: OrderRecord): Promise<boolean> {
    const { ordertype, type, isNewOrder } = order.guestdata;
    // Only live payments count: an order whose payments are all no longer live is asked again.
    if (order.paymentdata.some(isLive)) return true;
    if (!guestFormWaits(orderTypeKey(ordertype)) || !this.outletSetup.canShowGuestModal(type)) return true;

    // The form works on a copy, so closing it leaves the order as it was, with its pax too.
    const guestdata = structuredClone(order.guestdata);
    // For a new order under this setting the form opens with an empty pax instead of the number
    // already there.
    if (isNewOrder && isOn(this.common.getOutletConfig('dinein')?.mandatorypaxwise)) {
      Object.assign(guestdata, { pax: '' });
    }
    const params = { orderType: Number(type), guestdata, isneworder: false };
    const result = await unlessDismissed(this.modalCtrl.openFittedModal(OrderInformationComponent, params));
    if (result?.action === 'SAVE') order.guestdata = result.data;
    return result?.action === 'SAVE';
  }
}
