/*
 * Carries out the delivery steps and turns each into a plain yes or no, so that a caller needs no
 * error handling of its own. Steps that the hub service runs by itself pass through `done`, which
 * reports a rejection and answers false. Status changes of the outlet's own orders go through
 * `sendCode` with a numeric or named code and, for some steps, a notice for the guest. Assigning a
 * driver joins both: it ends in the same status change as a plain dispatch.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { isEmpty, isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { type HubOrder, statusOf } from '../online-orders/hub-order.ts';
import { DeliveryStatus, OnlineOrderHubService } from '../online-orders/online-order-hub.service.ts';
import { dueOf, folioOf, isLocal } from './delivery-order.ts';

export type NextStatus = 'FoodReady' | 'Dispatched' | 'Completed';
/**
 * Taken from the hub method's third parameter, so it follows any change there.
 */
type Notice = Parameters<OnlineOrderHubService['_zQUpdateOrderStatus']>[2];

const CODES = {
  FoodReady: DeliveryStatus.foodReady,
  Dispatched: DeliveryStatus.dispatched,
  Completed: DeliveryStatus.completed,
};

/**
 * Moves an order on its way to the guest: the outlet's own at the back office, a marketplace's at the hub.
 * Each step shows its own loader, questions and failures, and tells whether it was done.
 */
@Injectable({ providedIn: 'root' })
export class DeliveryStatusService {
  private readonly morvel = inject(OnlineOrderHubService);
  private readonly orderApi = inject(OrderApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('DELIVERYMANAGER');
  private readonly common = new Common();

  accept(order: HubOrder): Promise<boolean> {
    return this.done(this.morvel._acceptOrder(order));
  }

  decline(order: HubOrder): Promise<boolean> {
    return this.done(this.morvel._declineOrder(order));
  }

  contactSwiggyPatner(order: HubOrder): Promise<boolean> {
    return this.done(this.morvel.contactSwiggyPatner(order));
  }

  updateOrderStatus(order: HubOrder, status: NextStatus): Promise<boolean> {
    // A marketplace's order is sent with the status name, the outlet's own with its code from
    // `CODES`. Only a dispatch carries a notice here.
    if (!isLocal(order)) return this.done(this.morvel._zMUpdateOrderStatus(order, status));
    return this.sendCode(order, CODES[status], status === 'Dispatched' ? dispatchNotice(order) : undefined);
  }

  /** One step back, for the outlet's own dispatched or completed order. */
  async undoAction(order: HubOrder): Promise<boolean> {
    // The setting governs both ways back: completed to dispatched repeats the dispatch notice, and
    // any other status goes to preparing with the placement notice.
    const notifies = isOn(this.common.getOutletConfig('delivery')?.notifyforundoaction);
    if (statusOf(order) === 'completed')
      return this.sendCode(order, DeliveryStatus.dispatched, notifies ? dispatchNotice(order) : undefined);
    // An order that can't be read goes back all the same, without a message to the guest.
    const read = () => this.orderApi.getOrderData(folioOf(order)).catch(this.failures.log);
    const record = notifies ? await this.failures.attempt(read) : undefined;
    return this.sendCode(
      order,
      DeliveryStatus.preparing,
      record && { event: 'ONORDERPLACEMENT', data: [record] },
    );
  }

  /** Asks for the driver, then dispatches. */
  async assignDriver(order: HubOrder): Promise<boolean> {
    if (!(await this.done(this.morvel.assign_Driver(order)))) return false;
    // Checked after the step has succeeded: an order that still has no driver's name isn't
    // dispatched.
    if (isEmpty(order.order.details.drivername))
      return this.failures.refusal('Alert', text('delivery_manager.lbl_drivers_not_configured'));
    this.zqAlert.showNotification(text('delivery_manager.lbl_driver_successfully_assigned'));
    // The answer is that of the dispatch, so it can be false although the driver has been
    // assigned.
    return this.updateOrderStatus(order, 'Dispatched');
  }

  async swiggyRiderRequest(order: HubOrder): Promise<boolean> {
    const request = () => this.morvel._zQUpdateOrderStatus(folioOf(order), CODES.FoodReady, undefined, true);
    return !!(await this.failures.attempt(request));
  }

  requestAdditionalDriver({ order }: HubOrder): Promise<boolean> {
    return this.done(this.morvel.requestAdditionalDriver(String(order.details.platform_ref_id)));
  }

  /**
   * A missing reply counts as not done. A reply without a message still counts as done, just
   * without a notification.
   */
  private async sendCode(order: HubOrder, code: DeliveryStatus, notice: Notice): Promise<boolean> {
    const reply = await this.failures.attempt(() =>
      this.morvel._zQUpdateOrderStatus(folioOf(order), code, notice),
    );
    if (reply?.message) this.zqAlert.showNotification(reply.message);
    return !!reply;
  }

  private done(step: Promise<unknown>): Promise<boolean> {
    // Both outcomes resolve, so awaiting a step doesn't throw for its rejection; `?? false` stands
    // in where the report returns nothing.
    return step.then(
      () => true,
      (failure) => this.failures.report(failure) ?? false,
    );
  }
}

function dispatchNotice(order: HubOrder): Notice {
  // Works on copies, so the caller's order doesn't gain a `due`. With a total of 450 and 200 paid,
  // the notice says 250.
  const details = { ...order.order.details, due: dueOf(order) };
  return { event: 'ONDISPATCH', data: [{ ...order, order: { ...order.order, details } }] };
}
