import { inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { PmsService } from '../../order/api/pms.service.ts';
import { isSettled } from '../../order/engine/is-settled.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type { OrderHeader, OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';
import { RatePlanResolver } from '../../order/engine/rate-plan-resolver.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { dayOf } from '../../order/roads/day-close.rules.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import { orderParams, orderTotals } from '../../order/order-arithmetic.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { RangeTimerComponent } from '../../ui/minutes/range-timer.component.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OrderActions } from '../order-actions/order-actions.service.ts';
import { OrderLocks } from '../order-actions/order-locks.service.ts';
import { ContactlessClient, type QueueUpdate } from './contactless-client.ts';
import { withAddedLines } from './contactless.rules.ts';
import { hubFormOf } from './engine/hub-form.ts';
import type { GuestOrder, HubOrder } from './hub-order.ts';
import { NotedAnswers } from './noted-answers.ts';
import { NotificationSystemService } from './notification-system.service.ts';
import type { QueueEntry, QueueOutcome } from './online-topics.ts';
import { OrderDetails } from './order-details.ts';
import { paidInVain } from './paid-in-advance.ts';
import { wholeTicket } from './whole-ticket.ts';

const DELIVERY_TIME = {
  inputName: 'Expected Delivery Time',
  value: 30,
  minValue: 15,
  maxValue: 180,
  allowMultiplesOf: 15,
};

/** What was answered to a guest, with what has to be told and printed of it. */
interface GuestAnswer extends Pick<QueueOutcome, 'status' | 'queueunkid' | 'device_id' | 'block'> {
  guestunkid: string;
  link?: string;
  /** The lines of an addition. */
  added?: OrderItemLine[];
  /** Who has paid what, before he was declined. */
  paid?: string;
}

const answerTo = ({ queueunkid, device_id, orderInfo: { guestdata } }: QueueEntry) => ({
  ...{ queueunkid, device_id, guestunkid: guestdata.guestunkid },
  link: guestdata.contactless?.contactless_url,
});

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
  private readonly orderActions = inject(OrderActions);
  private readonly locks = inject(OrderLocks);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly pms = inject(PmsService);
  private readonly pushNT = inject(NotificationSystemService);
  private readonly orderDetails = later(() => Promise.resolve(OrderDetails));
  private readonly failures = new Failures('CONTACTLESS');

  private readonly answers = new NotedAnswers<GuestAnswer, QueueUpdate>('guest', {
    find: (sent, marks, refused) => this.findAnswer(sent, marks, refused),
    tell: (sent, reply) => this.announce(sent, reply),
    print: async ({ status, added }, { foliounkid }) => {
      if (status === 'ACCEPTED') await this._printOnAccept(String(foliounkid), added);
    },
  });

  /** `orderInfo` is the order as the guest sent it; it isn't changed. */
  _acceptOrder(entry: QueueEntry): Promise<boolean> {
    return this.told(async () => {
      const { orderInfo } = entry;
      const order = await this.upToDate(orderInfo);
      const data = this.checkOrderForNewItems(order);
      this.checkOpenOrder(order, data);
      await this.preChecking(data.guestdata);
      const marks = this.stamp(data);
      const added = data.guestdata.foliounkid ? orderInfo.neworderdata : undefined;
      await this.answer({ ...answerTo(entry), status: 'ACCEPTED', added }, marks, { data });
      this.zqAlert.showNotification('Successfully accepted the order!');
    });
  }

  _declineOrder(entry: QueueEntry, block = false): Promise<boolean> {
    return this.told(async () => {
      const paid = paidInVain(entry);
      const answer = { ...answerTo(entry), status: 'REJECTED', block: block ? 1 : 0, paid } as const;
      await this.answer(answer, [], { block: answer.block, device_UUID: answer.device_id });
      this.zqAlert.showNotification(
        block ? 'Successfully blocked the device!' : 'Successfully declined the order!',
      );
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
    if (this.locks.isOpen(foliounkid))
      return { ...(await this.loader.during(() => this.orderApi.getOrderData(foliounkid))), neworderdata };
    const [stored] = (await this.orderActions.readForWork([guestdata])) ?? [];
    if (!stored) throw undefined;
    return { ...stored, neworderdata };
  }

  /** An order screen takes over added lines, but no change to a line that its user may have changed as well. */
  private checkOpenOrder({ guestdata, orderdata, neworderdata = [] }: GuestOrder, merged: OrderRecord): void {
    const changesLines = merged.orderdata.length < orderdata.length + neworderdata.length;
    if (changesLines && !this.orderActions.checkSaved([guestdata.foliounkid])) throw undefined;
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

  private async answer(sent: GuestAnswer, marks: string[], extras: object): Promise<void> {
    const { queueunkid, status } = sent;
    try {
      await this.loader.during(() =>
        this.answers.send(String(queueunkid), sent, marks, () =>
          this._updateStatus(queueunkid, status, extras),
        ),
      );
    } catch (failure) {
      this.eventListener.publish('contactless:update-orders');
      if (isUnanswered(failure)) throw new Refusal(text('morvelnotification.unanswered'), failure);
      throw failure instanceof Refusal && !failure.message
        ? new Refusal(text('morvelnotification.handled'), failure.reply)
        : failure;
    }
  }

  private async findAnswer(
    { queueunkid, status }: GuestAnswer,
    marks: string[],
    refused: boolean,
  ): Promise<QueueUpdate | false | undefined> {
    const { data } = await this._getAllOrders('all');
    const row = data.find((listed) => sameId(listed.cldorderqueueunkid, queueunkid));
    if (row?.status === 'PENDING') return undefined;
    // Who has declined it can't be told, and makes no difference to the guest.
    if (status === 'REJECTED') return !refused && row?.status === status && { foliounkid: '' };
    if (!row?.foliounkid) return false;
    const { guestdata, orderdata } = await this.orderApi.getOrderData(String(row.foliounkid));
    const isOurs =
      sameId(guestdata.terminalunkid, this.terminal) &&
      // An addition may have gone into lines that were there.
      ((!marks.length && !refused) || orderdata.some(({ hash_code }) => marks.includes(String(hash_code))));
    const { display_order_no } = guestdata;
    return isOurs && { foliounkid: row.foliounkid, order_no: display_order_no, display_order_no };
  }

  /** To this terminal's screens, and to the guest's phone by both ways. */
  private announce(
    { status, queueunkid, device_id, block, guestunkid, link, paid }: GuestAnswer,
    { foliounkid, order_no: orderNo, display_order_no, fcm_reg_id }: QueueUpdate,
  ): void {
    const outcome = {
      ...{ status, device_id, queueunkid },
      ...(status === 'ACCEPTED' ? { foliounkid } : { block }),
    };
    const numbers = status === 'ACCEPTED' ? { orderNo, display_order_no } : { display_order_no: guestunkid };
    const outletunkid = this.common.getOutletID();
    this.eventListener.publish('contactless:status-update', { ...outcome, outletunkid });
    this.pushNT.sendNotificationToCLD('order_status_update', { ...outcome, ...numbers });
    this.sendFCMNotification(fcm_reg_id, status, link).catch(this.failures.log);
    if (paid) this.failures.tell(text('morvelnotification.declined_paid'), paid);
  }

  private async preChecking(header: OrderHeader): Promise<void> {
    if (header.ordertype === 'DELIVERY') {
      const title = [DELIVERY_TIME.inputName, header.fname].filter(Boolean).join(': ');
      header.expected_delivery_time = Number(
        await this.modalCtrl.openSmallModal(RangeTimerComponent, { ...DELIVERY_TIME, title }),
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

  /** Gives the codes that the new lines now have on this terminal alone. An addition keeps its order's number. */
  private stamp(order: OrderRecord): string[] {
    const { guestdata: header, orderdata } = order;
    if (!header.foliounkid) {
      header.manageordno = Common.manageCentralizeOrder();
      header.display_order_no = orderParams.getNextKotNumber();
      // Its day may have been closed while it waited.
      const now = DateTimeUtil.getWorkingDateTimeString();
      if (dayOf(header.time) < dayOf(now)) header.time = now;
    }
    if (isSettled(order, this.common.getCurDigitsAfterDecimal())) header.generateReceiptNo = 1;
    header.terminalunkid = this.terminal;
    header.seasonmasterunkid ||= new RatePlanResolver(storedMaster).getSessionID();
    const added = orderdata.filter(({ foliodetailunkid }) => !foliodetailunkid);
    for (const line of added) line.hash_code = this.common.getHashCode();
    return added.map(({ hash_code }) => String(hash_code));
  }

  private get terminal(): string {
    return this.common.getFromTerminalConfig('terminalunkid') ?? '';
  }

  /** The kitchen gets only what is new; a bill is for the whole order. */
  private async _printOnAccept(foliounkid: string, added?: OrderItemLine[]): Promise<void> {
    const saved = await this.orderApi.getOrderData(foliounkid);
    const ticket = () => wholeTicket(added?.length ? { ...saved, orderdata: added } : saved);
    this.orderPrinter.printKot(ticket(), false, true);
    this.orderPrinter.printCheckersKot(ticket());
    this.orderPrinter.printLabels(ticket());
    this.failures.onlyLog(async () => {
      await this.outsideBooks.afterStoring(saved);
      this.orderPrinter.printingWrapper('saveOrder', wholeTicket(saved));
    });
  }
}
