import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { PmsService } from '../../order/api/pms.service.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type { OrderHeader, OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';
import { RatePlanResolver } from '../../order/engine/rate-plan-resolver.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { orderParams, orderTotals } from '../../order/roads/order-arithmetic.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { RangeTimerComponent } from '../../ui/minutes/range-timer.component.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ContactlessClient, type QueueUpdate } from './contactless-client.ts';
import { withAddedLines } from './contactless.rules.ts';
import { hubFormOf } from './engine/hub-form.ts';
import type { GuestOrder, HubOrder } from './hub-order.ts';
import { NotificationSystemService } from './notification-system.service.ts';
import type { QueueEntry, QueueOutcome } from './online-topics.ts';
import { OrderDetails } from './order-details.ts';
import { NOT_PRINTED, warnOfMissingTicket, wholeTicket } from './whole-ticket.ts';

const HANDLED = 'This order has already been handled.';
const DELIVERY_TIME = {
  title: 'Expected Delivery Time',
  value: 30,
  minValue: 15,
  maxValue: 180,
  allowMultiplesOf: 15,
};

/**
 * Orders from guests' phones. Accepting and declining show their own loader, notice and failure, and
 * answer whether it was done. Injected as `cld`.
 */
@Injectable({ providedIn: 'root' })
export class ContactlessOrderService extends ContactlessClient {
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly eventListener = inject(EventBus);
  private readonly orderApi = inject(OrderApiService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly pms = inject(PmsService);
  private readonly pushNT = inject(NotificationSystemService);
  private readonly orderDetails = later(() => Promise.resolve(OrderDetails));
  private readonly failures = new Failures('CONTACTLESS');

  /** `orderInfo` is the order as the guest sent it; it isn't changed. */
  _acceptOrder(entry: QueueEntry): Promise<boolean> {
    return this.told(async () => {
      const { queueunkid, device_id, orderInfo } = entry;
      const data = this.checkOrderForNewItems(await this.upToDate(orderInfo));
      await this.preChecking(data.guestdata);
      this.stamp(data.guestdata);
      const reply = await this.update(entry, 'ACCEPTED', { data }).catch(warnOfMissingTicket);
      const { foliounkid, order_no: orderNo, display_order_no } = reply;
      const added = data.guestdata.foliounkid ? orderInfo.neworderdata : undefined;
      this._printOnAccept(String(foliounkid), added).catch((error: unknown) => {
        this.failures.log(error);
        this.failures.tell('Warning', NOT_PRINTED);
      });
      this.zqAlert.showNotification('Successfully accepted the order!');
      const outcome = { status: 'ACCEPTED', device_id, queueunkid, foliounkid } as const;
      this.announce(outcome, { orderNo, display_order_no }, entry, reply);
    });
  }

  _declineOrder(entry: QueueEntry, block = false): Promise<boolean> {
    return this.told(async () => {
      const { queueunkid, device_id, orderInfo } = entry;
      const outcome = { status: 'REJECTED', device_id, queueunkid, block: block ? 1 : 0 } as const;
      const reply = await this.update(entry, 'REJECTED', { block: outcome.block, device_UUID: device_id });
      this.zqAlert.showNotification(
        block ? 'Successfully blocked the device!' : 'Successfully declined the order!',
      );
      this.announce(outcome, { display_order_no: orderInfo.guestdata.guestunkid }, entry, reply);
    });
  }

  /** A copy with the guest's additions merged in, and the charges that depend on them. */
  checkOrderForNewItems({ checkedoutGuest, ...order }: GuestOrder): OrderRecord {
    const merged = withAddedLines(order, new OrderItemModel(storedMaster));
    if (order.neworderdata) orderTotals.calculateOrderAmount(merged);
    return merged;
  }

  async _viewOrderDetail(entry: QueueEntry): Promise<void> {
    await (await this.orderDetails()).show(this._convertToMorvelObj(entry), 'full');
  }

  async _viewVoidOrderDetail({ order }: { order: OrderRecord }): Promise<void> {
    await (await this.orderDetails()).showVoided(this._convertToMorvelObjVoid({ order }));
  }

  _convertToMorvelObj({ orderInfo, queueunkid, device_id }: QueueEntry): HubOrder {
    const form = this.formOf(orderInfo, false);
    Object.assign(form.order.details, { cldqueueunkid: queueunkid, cld_device_id: device_id });
    return form;
  }

  _convertToMorvelObjVoid({ order }: { order: OrderRecord }): HubOrder {
    return this.formOf(order, true);
  }

  /** The phone's copy of a running order may lack what a waiter or another phone has added since. */
  private async upToDate(order: GuestOrder): Promise<GuestOrder> {
    const { guestdata, neworderdata } = order;
    const { foliounkid } = guestdata;
    if (!foliounkid || !neworderdata) return order;
    return { ...(await this.loader.during(() => this.orderApi.getOrderData(foliounkid))), neworderdata };
  }

  private formOf(order: GuestOrder, voided: boolean): HubOrder {
    const tender = this.storage.read('APP_paymenttype')?.[order.guestdata.hcyPaymenttypeunkid ?? ''];
    const form = hubFormOf(order, {
      voided,
      totalsOf: (shown) => orderTotals.calculateOrderAmount(shown),
      storeName: this.common.getFromTerminalConfig('outletname'),
      paymentMethod: tender?.paymentmethod,
    });
    return { ...form, veltraFormat: order };
  }

  private async told(work: () => Promise<void>): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (failure) {
      this.failures.report(failure);
      return false;
    }
  }

  private async update({ queueunkid }: QueueEntry, status: string, extras: object): Promise<QueueUpdate> {
    try {
      return await this.loader.during(() => this._updateStatus(queueunkid, status, extras));
    } catch (failure) {
      this.eventListener.publish('contactless:update-orders');
      throw failure instanceof Refusal && !failure.message ? new Refusal(HANDLED, failure.reply) : failure;
    }
  }

  /** To this terminal's screens, and to the guest's phone by both ways. */
  private announce(
    outcome: QueueOutcome,
    numbers: object,
    { orderInfo }: QueueEntry,
    reply: QueueUpdate,
  ): void {
    const link = orderInfo.guestdata.contactless?.contactless_url;
    this.eventListener.publish('contactless:status-update', {
      ...outcome,
      outletunkid: this.common.getOutletID(),
    });
    this.pushNT.sendNotificationToCLD('order_status_update', { ...outcome, ...numbers });
    this.sendFCMNotification(reply.fcm_reg_id, outcome.status, link).catch(this.failures.log);
  }

  private async preChecking(header: OrderHeader): Promise<void> {
    if (header.ordertype === 'DELIVERY') {
      header.expected_delivery_time = Number(
        await this.modalCtrl.openSmallModal(RangeTimerComponent, DELIVERY_TIME),
      );
    }
    if (header.ordertype !== 'ROOMSERVICE') return;
    const hotel = this.pms
      .getPostingMethods()
      .find((row) => sameId(row.paymenttypeunkid, header.linkpaymentmasterid));
    const authcode = hotel && this.pms.getAuthCode(hotel).authcode;
    if (!authcode) throw new Refusal('Room service is not configured in this outlet!');
    if ((await this.loader.during(() => this.pms.getIndexForRoom(authcode, header.room_no))) < 0)
      throw new Refusal(text('roomservice.lbl_already_guest_checkout'));
  }

  /** An addition keeps the number that its order has had since the first ticket. */
  private stamp(header: OrderHeader): void {
    if (!header.foliounkid) {
      header.manageordno = Common.manageCentralizeOrder();
      header.display_order_no = orderParams.getNextKotNumber();
    }
    header.terminalunkid = this.common.getFromTerminalConfig('terminalunkid') ?? '';
    header.seasonmasterunkid ||= new RatePlanResolver(storedMaster).getSessionID();
  }

  /** The kitchen gets only what is new; a bill is for the whole order. */
  private async _printOnAccept(foliounkid: string, added?: OrderItemLine[]): Promise<void> {
    const saved = await this.orderApi.getOrderData(foliounkid);
    const ticket = () => wholeTicket(added?.length ? { ...saved, orderdata: added } : saved);
    this.orderPrinter.printingWrapper('saveOrder', wholeTicket(saved));
    this.orderPrinter.printKot(ticket(), false, true);
    this.orderPrinter.printCheckersKot(ticket());
    this.orderPrinter.printLabels(ticket());
  }
}
