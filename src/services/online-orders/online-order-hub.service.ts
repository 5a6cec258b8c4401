import { inject, Injectable } from '@angular/core';
import { accepted, isUnanswered, Refusal } from '../../core/api/refusal.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { memberOf } from '../../core/api/http.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { OnlineOrderStatus } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { asSought } from '../../core/phone-number.ts';
import { isNonZero, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import { tellsTaxOffice } from '../../core/device/tells-tax-office.ts';
import { text } from '../../core/texts/text.ts';
import { type GuestEvent, GuestNotificationService } from '../../order/api/guest-notification.service.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { type OrderRecord, VoidKind } from '../../order/engine/order-record.ts';
import { CashBack } from '../../order/roads/cash-back.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import { voidTicketOf } from '../../order/roads/void.rules.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { type Driver, HubClient, type HubReply } from './hub-client.ts';
import { type HubOrder, type HubOrderDetails, nameOf, sourceOf, statusOf } from './hub-order.ts';
import { HubQuestions } from './hub-questions.ts';
import { NotedAnswers } from './noted-answers.ts';
import { OrderDetails } from './order-details.ts';
import { type PrintedTicket, PrintedTickets } from './printed-tickets.ts';
import { wholeTicket } from './whole-ticket.ts';

export const DeliveryStatus = { preparing: 0, foodReady: 1, dispatched: 2, completed: 3 } as const;
export type DeliveryStatus = (typeof DeliveryStatus)[keyof typeof DeliveryStatus];

/** The hub's answers to a change that came too late. */
const LATE = new Map<unknown, string>([
  ['OrderAlreadyProcessed', 'Order already cancelled due to timeout.'],
  ['OrderStatusUpdated', 'Order status has already updated.'],
]);
/** Where the delivery paths have a word of their own. */
const DELIVERY_WORDS = new Map([
  ['acknowledged', 'confirmed'],
  ['foodready', 'prepared'],
]);
const WENT_WRONG = 'Something Went Wrong!';
const GUESTS_A_PAGE = 30;

/** An acceptance. */
interface HubAnswer extends Pick<HubOrderDetails, 'ref_id' | 'foliounkid'> {
  /** Its delivery time was reckoned from its own moment, to the millisecond: no other has the same. */
  isDated: boolean;
}

/**
 * The marketplaces' orders and the outlet's deliveries. What was closed or has been told rejects without a
 * reason; a refusal or a failed request is the caller's to report. Injected as `morvel`.
 */
@Injectable({ providedIn: 'root' })
export class OnlineOrderHubService extends HubClient {
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly modalCtrl = inject(ModalService);
  private readonly eventListener = inject(EventBus);
  private readonly orderApi = inject(OrderApiService);
  private readonly notificationService = inject(GuestNotificationService);
  private readonly cashBack = inject(CashBack);
  private readonly questions = inject(HubQuestions);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly orderDetails = later(() => Promise.resolve(OrderDetails));
  private readonly printService = later(
    async () => (await import('../../print/print.service.ts')).PrintService,
  );
  private readonly driversByOutlet = new Map<string, Driver[]>();

  private readonly answers = new NotedAnswers<HubAnswer, HubReply>('hub', {
    find: (sent, marks, refused) => this.findAnswer(sent, marks, refused),
    print: (sent, { resultValue }) =>
      LATE.has(resultValue) ? Promise.resolve() : this._printOnConfirm(sent),
  });

  private readonly printedTickets = new PrintedTickets((ticket) => this.recallTicket(ticket));

  async _acceptOrder(order: HubOrder): Promise<HubReply> {
    const asked = await this.questions.timings(order);
    const details = Object.assign(order.order.details, asked);
    const { ref_id, foliounkid, prep_time, delivery_time, expected_delivery_time } = details;
    const timings = { prep_time, delivery_time, expected_delivery_time };
    const sent = { ref_id, foliounkid, isDated: ['zomato', 'swiggy'].includes(sourceOf(order)) };
    const marks = [String(expected_delivery_time)];
    const reply = await this.answers
      .send(String(ref_id), sent, marks, async () => {
        const answered = await this.changeStatus(order, OnlineOrderStatus.acknowledged, timings);
        if (!LATE.has(answered.resultValue)) return answered;
        // Perhaps this very answer was before itself: browsers may send one twice.
        return (await this.findAnswer(sent, marks, true).catch(() => undefined)) || answered;
      })
      .catch((failure: unknown) => {
        throw isUnanswered(failure) ? new Refusal(text('morvelnotification.unanswered'), failure) : failure;
      });
    this.zqAlert.showNotification(LATE.get(reply.resultValue) ?? 'Successfully accepted the order!');
    return reply;
  }

  async _declineOrder(order: HubOrder): Promise<HubReply> {
    const reason = await this.questions.declineReason(order);
    const extras = { ...reason, voidedby: this.common.getUserID(), voidType: VoidKind.voidOrder };
    const reply = await this.moveTo(order, OnlineOrderStatus.cancelled, extras);
    this.zqAlert.showNotification(LATE.get(reply.resultValue) ?? reply.message);
    return reply;
  }

  /** `status` is an `OnlineOrderStatus` word in any letter case. */
  async _zMUpdateOrderStatus(order: HubOrder, status: string, extras: object = {}): Promise<HubReply> {
    const word = OnlineOrderStatus[status.toLowerCase() as keyof typeof OnlineOrderStatus];
    const reply = await this.moveTo(order, word, extras);
    this.zqAlert.showNotification(reply.message);
    return reply;
  }

  _getRejectionReason(order: HubOrder): Promise<string> {
    return this.questions.callBackReason(order);
  }

  /** Swiggy's orders can't be declined: its partner is asked to call. */
  async contactSwiggyPatner(order: HubOrder): Promise<HubReply> {
    const rejection_message = await this._getRejectionReason(order);
    return this._zMUpdateOrderStatus(order, OnlineOrderStatus.onhold, { rejection_message });
  }

  /** For the outlet's own orders. `notice` names the guest message that follows. */
  async _zQUpdateOrderStatus(
    foliounkid: Numeric,
    status: DeliveryStatus,
    notice?: { event?: GuestEvent | ''; data?: (HubOrder | OrderRecord)[] },
    swiggy_rider_request = false,
  ): Reply {
    const change = { foliounkid, status, ...this.outlet, swiggy_rider_request };
    const reply = await this._execVeltra('Post', 'delivery/updateorderstatus', change);
    if (notice?.event && notice.data?.length) {
      const { data, event } = notice;
      this.failures.onlyLog(() => this.notificationService.sendNotification(data, event));
    }
    return reply;
  }

  /** Shows a fresh copy from the back office, and ends when its dialog has closed. Reports its own failures. */
  async _viewOrderDetail(which: { order: HubOrder } | { foliounkid: Numeric }): Promise<void> {
    const filter =
      'foliounkid' in which
        ? { foliounkid: which.foliounkid }
        : { merchant_ref_id: which.order.order.details.ref_id };
    const order = await this.failures.attempt(
      async () =>
        (await this._getOrder(filter)).data.at(0) ?? Promise.reject(new Refusal(text('order.lbl_not_found'))),
    );
    if (order) await (await this.orderDetails()).show(order, 'large');
  }

  /** An outlet without drivers leaves the order as it is. */
  async assign_Driver(order: HubOrder): Promise<HubOrder> {
    const { outletunkid } = this.outlet;
    const drivers =
      this.driversByOutlet.get(outletunkid) ?? (await this.loader.during(() => this._getDriverList())).data;
    this.driversByOutlet.set(outletunkid, drivers);
    if (!drivers.length) return order;
    const data = drivers.map(({ driverid, drivername, mobile }) => ({
      id: driverid,
      value: drivername,
      mobile,
    }));
    const { id, value, mobile } = await this.modalCtrl.pickOne({ title: 'Select Driver', data });
    const { details } = order.order;
    await this.loader.during(() => this._assignDriver(details.foliounkid ?? '', id, value));
    Object.assign(details, { drivername: value, driver_contact: mobile });
    return order;
  }

  /** `orderId` is the order's `platform_ref_id`. */
  async requestAdditionalDriver(orderId: string): Promise<true> {
    const request = async () => {
      const granted = await this._requestAdditionalDriver(orderId).catch((failure: unknown) => {
        // Another request could bring another rider.
        throw isUnanswered(failure)
          ? new Refusal(text('delivery_manager.lbl_rider_unanswered'), failure)
          : failure;
      });
      if (Number(granted.code) !== 200) throw new Refusal(granted.message, granted);
      return accepted(await this._addRequestDriverPOS(orderId), 200);
    };
    const recorded = await this.failures.attempt(request, { fallback: WENT_WRONG });
    if (!recorded) return Promise.reject(false);
    this.zqAlert.showNotification(recorded.message);
    this.eventListener.publish('morvel:status-update', { ref_id: '', status: '' });
    return true;
  }

  /** Leaves it to its caller's list to say what failed: an alert would take the keys from whoever types the number. */
  async _getGuestList<Guest>(pageno: number, searchtext: string): Reply<Guest[]> {
    if (!this.internetService.online) return Promise.reject(false);
    const data = { pageno, pagesize: GUESTS_A_PAGE, searchtext: asSought(searchtext) };
    return accepted(
      await this.API.doGet<Guest[]>({ url: 'customerlookup/getlistfordeliverymanager', data }),
      200,
    );
  }

  /** A step that anybody may have taken: after a lost answer, the order itself tells whether it was. */
  private async moveTo(order: HubOrder, status: string, extras: object): Promise<HubReply> {
    try {
      return await this.changeStatus(order, status, extras);
    } catch (failure) {
      if (!isUnanswered(failure)) throw failure;
      const found = await this._getOrder({ merchant_ref_id: order.order.details.ref_id }).catch(
        this.failures.log,
      );
      const word = status.toLowerCase();
      if (!found?.data.some((now) => statusOf(now) === (DELIVERY_WORDS.get(word) ?? word))) throw failure;
      const resultValue = 'OrderStatusUpdated';
      return { status: 'success', message: LATE.get(resultValue) ?? '', resultValue };
    }
  }

  private async changeStatus({ order }: HubOrder, status: string, extras: object): Promise<HubReply> {
    const { ref_id, source } = order.details;
    const reply = await this.loader.during(() => this._updateStatus(ref_id, status, extras, source));
    if (memberOf(reply.resultValue, 'error') !== 'warning') return reply;
    return Promise.reject(this.failures.refusal('Warning', reply.message));
  }

  private async findAnswer(
    { ref_id, isDated }: HubAnswer,
    marks: string[],
    refused: boolean,
  ): Promise<HubReply | false | undefined> {
    const [order] = (await this._getOrder({ merchant_ref_id: ref_id })).data;
    if (!order || statusOf(order) === 'placed') return undefined;
    const isOurs =
      statusOf(order) !== 'cancelled' && marks.includes(String(order.order.details.expected_delivery_time));
    return isOurs && (isDated || !refused) && { status: 'success', message: '', resultValue: '' };
  }

  private async _printOnConfirm({ ref_id, foliounkid: known }: HubAnswer): Promise<void> {
    const { kot, receipt } = this.printsOnConfirm;
    if (!kot && !receipt && !tellsTaxOffice()) return;
    // The hub's own notice may not know under which number the back office keeps the order.
    const foliounkid =
      known || (await this._getOrder({ merchant_ref_id: ref_id })).data.at(0)?.order.details.foliounkid;
    const [order, printer] = await Promise.all([
      this.orderApi.getOrderData(String(foliounkid)),
      this.printService(),
    ]);
    this.printedTickets.note(ref_id);
    if (kot) this.failures.onlyLog(() => printer.printKot(wholeTicket(order), false, true));
    // The guest check, where the courier has yet to take the money.
    const moments = { ...this.common.getCommonPrintingSetting(order.guestdata.ordertype), printOnSave: true };
    this.failures.onlyLog(async () => {
      await this.outsideBooks.afterStoring(order);
      if (receipt) await printer.printingWrapper('saveOrder', order, false, moments);
    });
  }

  /** Its customer has cancelled it. Of a void here, for which there is a reason, the kitchen has heard. */
  private async recallTicket({
    ref_id,
    outletunkid = this.common.getOutletID(),
  }: PrintedTicket): Promise<((isCooking: boolean) => void) | undefined> {
    const [order] = (await this._getOrder({ merchant_ref_id: ref_id, outletunkid })).data;
    if (!order || statusOf(order) !== 'cancelled') return undefined;
    // That kitchen isn't among this terminal's printers now.
    if (!sameId(outletunkid, this.common.getOutletID())) {
      const message = `${text('morvelnotification.cancelled_elsewhere')} ${nameOf(order)}`;
      return (isCooking) => isCooking && this.failures.tell(text('order.lbl_kitchen_not_told'), message);
    }
    const [stored, printer] = await Promise.all([
      this.orderApi.getOrderData(String(order.order.details.foliounkid)),
      this.printService(),
    ]);
    if (isNonZero(stored.guestdata.reasonunkid)) return undefined;
    const void_datetime = DateTimeUtil.getWorkingDateTimeString();
    const ticket = voidTicketOf(stored, { reasonunkid: '', voidBy: sourceOf(order), void_datetime });
    return (isCooking) => {
      if (isCooking && this.printsOnConfirm.kot)
        this.failures.onlyLog(() => printer.printKot(ticket, false, true));
      this.outsideBooks.afterVoiding([stored]).catch(this.failures.log);
      this.cashBack.afterVoid([stored]);
    };
  }

  private get printsOnConfirm(): { kot: boolean; receipt: boolean } {
    const delivery = this.common.getOutletConfig('delivery');
    return {
      kot: isOn(delivery?.online_printkotonconfirm),
      receipt: isOn(delivery?.online_printreceiptonconfirm),
    };
  }
}
