import { inject, Injectable } from '@angular/core';
import { isOn, toDecimals } from '../../order/engine/amounts.ts';
import { findOrderTotal } from '../../order/engine/find-order-total.ts';
import { isClosed, isOverpaid, isSettled, nothingDue } from '../../order/engine/is-settled.ts';
import { unheardOf } from '../../order/engine/kitchen.ts';
import { OrderDataFilter } from '../../order/engine/order-data-filter.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { isVoidedHere } from '../../order/engine/payment-facts.ts';
import { pick } from '../../order/engine/pick.ts';
import { readOrder } from '../../order/engine/read-order.ts';
import { isRenumbered } from '../../order/engine/stored-ids.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { ApiService } from '../api/api.service.ts';
import { isSuccess } from '../api/server-reply.ts';
import { Common } from '../common.ts';
import { DatabaseService } from '../database/database.service.ts';
import { type NotificationEntry, notificationKey } from '../database/held-notifications.ts';
import { isWaiting, type Reconciliation, versionOf } from '../database/local-orders.ts';
import { DateFormatService } from '../dates/date-format.service.ts';
import { EventBus } from '../event-bus.ts';
import { Privilege } from '../privileges.ts';
import { StorageService } from '../records/storage.service.ts';
import { addedBefore, addedHere, takenOff } from './added-here.ts';
import { correctedTwice } from './corrected-twice.ts';
import { tellsTaxOffice } from '../device/tells-tax-office.ts';
import { OrderBooks } from './order-books.ts';
import {
  acceptedAs,
  beingPushed,
  comparedWith,
  hasArrived,
  mayFireOthers,
  withHeard,
  withHotelAnswers,
} from './push-notes.ts';
import { runWorker, type WorkerHost } from './run-worker.ts';
import { StoredCopies } from './stored-copies.service.ts';
import type { SyncStart, WorkerMessage } from './sync-messages.ts';
import { COMPARED_FIELDS } from './sync-plan.ts';

const RUNNING_ORDERS_PAGE = 999;

/** What one run knows. */
interface Run {
  /** The local orders as the run read them, and the version of each. */
  orders: Map<string, OrderRecord>;
  seen: Map<string, string | undefined>;
  notifications: NotificationEntry[];
  /** The keys of those of which others have to hear: by the end, the session may have gone, and with it who that is. */
  booked: string[];
  /** The report of the corrupted orders, which goes on beside the worker. */
  reported?: Promise<void>;
  changed: boolean;
}

/** An order as the back office has it now, with the key it had on the device. */
interface Update {
  key: string;
  copy: OrderRecord;
}

/** Somebody outside may keep a book about it. */
const isBooked = ({ ispmsactive, paymentdata }: OrderRecord) =>
  tellsTaxOffice() || !!ispmsactive || paymentdata.some(isVoidedHere);
/** Others may have voided the same ones. */
const hasVoidedPayments = (order: OrderRecord) => isWaiting(order) && order.paymentdata.some(isVoidedHere);
const keyOf = (order: OrderRecord) => order.guestdata.guestunkid;
const isCorrupted = ({ guestdata }: OrderRecord) =>
  guestdata.sync_attempt == null && guestdata.foliounkid === '';

/** The UI thread's half of a run: feeds the worker and applies what it finds. */
@Injectable({ providedIn: 'root' })
export class OrderExchangeService {
  private readonly storage = inject(StorageService);
  private readonly API = inject(ApiService);
  private readonly databaseService = inject(DatabaseService);
  private readonly eventListener = inject(EventBus);
  private readonly orderBooks = inject(OrderBooks);
  private readonly storedCopies = inject(StoredCopies);
  private readonly common = new Common();
  private readonly formatDate = new DateFormatService();
  /** By client key, the notes of pushes that the storage had no room for. */
  private readonly unnoted = new Map<string, OrderRecord['pushed']>();
  /** By `foliounkid`, orders as others had left them before this device's changes went up. */
  private readonly before = new Map<string | undefined, OrderRecord>();

  /** Tells whether the local orders changed; rejects unless every waiting order went up. */
  async exchange(signal: AbortSignal): Promise<boolean> {
    const run: Run = { orders: new Map(), seen: new Map(), notifications: [], booked: [], changed: false };
    const host: WorkerHost = {
      prepare: () => this.prepare(run, signal),
      sentForms: (keys) => this.sentForms(run, keys),
      apply: (message) => this.apply(run, message),
    };
    await runWorker(host, signal);
    await run.reported;
    return run.changed;
  }

  private async prepare(run: Run, signal: AbortSignal): Promise<SyncStart> {
    const orders = await this.readOrders(signal);
    run.orders = new Map(orders.map((order) => [keyOf(order), order]));
    run.seen = new Map(orders.map((order) => [keyOf(order), versionOf(order)]));
    run.notifications =
      (await this.databaseService.getAllNotification().catch((error) => this.log(error))) ?? [];
    const booked = orders.filter((order) => isWaiting(order) && isBooked(order));
    run.booked = booked.map(keyOf);
    if (booked.length) {
      await this.orderBooks.beforeStoring(booked);
      await this.amend(run.booked, (order) => withHotelAnswers(order, run.orders.get(keyOf(order))!));
    }
    run.reported = this.reportCorrupted(run, orders.filter(isCorrupted)).catch((error) => this.log(error));
    return this.startMessage(orders.filter((order) => !isCorrupted(order)));
  }

  /**
   * What an earlier run or save has sent, and not read back, is first looked for at the back office; so is what held
   * dishes have come to there.
   */
  private async readOrders(signal: AbortSignal): Promise<OrderRecord[]> {
    const orders = (await this.databaseService.getAllOrders()).map((order) =>
      isWaiting(order) && this.unnoted.has(keyOf(order))
        ? { ...order, pushed: this.unnoted.get(keyOf(order)) }
        : order,
    );
    const asked = orders.filter((order) => order.pushed || mayFireOthers(order) || hasVoidedPayments(order));
    if (!asked.length) return orders;
    const keys = asked.map(keyOf);
    const copies = await this.storedCopies.of(asked, signal);
    const compared = (order: OrderRecord) => {
      const copy = copies[keys.indexOf(keyOf(order))];
      if (copy && isRenumbered(order, copy))
        this.eventListener.publish('app:orderRenumbered', {
          was: order.guestdata.display_order_no,
          order: copy,
        });
      const local = comparedWith(order, copy);
      if (copy && !hasArrived(local)) this.before.set(copy.guestdata.foliounkid, copy);
      return withHeard(local, copy, order.pushed);
    };
    const isStored = !keys.some((key) => this.unnoted.has(key)) && (await this.amend(keys, compared));
    return isStored ? this.databaseService.getAllOrders() : orders.map(compared);
  }

  /** A full storage must not keep the orders from going up. */
  private amend(keys: string[], amended: (order: OrderRecord) => OrderRecord): Promise<boolean> {
    return this.databaseService.amendOrders(keys, amended).then(
      () => true,
      (error) => (this.log(error), false),
    );
  }

  private async sentForms({ orders }: Run, keys: string[]): Promise<string> {
    const noted = (order: OrderRecord) => beingPushed(order, orders.get(keyOf(order))!);
    const isStored = await this.amend(keys, noted);
    for (const key of keys) {
      if (isStored) this.unnoted.delete(key);
      else this.unnoted.set(key, noted(orders.get(key)!).pushed);
    }
    const sentForm = (order: OrderRecord) =>
      nextAttempt(correctedTwice(order, this.before.get(order.guestdata.foliounkid)));
    return JSON.stringify(Object.fromEntries(keys.map((key) => [key, sentForm(orders.get(key)!)])));
  }

  private startMessage(orders: OrderRecord[]): SyncStart {
    const workingdate = this.formatDate.getYMDDate(this.formatDate.getWorkingdate());
    const outletunkid = this.common.getOutletID();
    const digits = this.common.getCurDigitsAfterDecimal();
    const general = this.storage.read('selectedTerminal')?.outletconfig?.general;
    const runningOrders = {
      date: workingdate,
      outletunkid,
      current_user_list_only: !this.common.hasPrivilege(Privilege.seeAllOrders),
      digits_after_decimal: digits,
      page_no: 1,
      page_size: RUNNING_ORDERS_PAGE,
      order_status: 'running',
      order_type: '',
    };
    return {
      runningOrderHit: JSON.stringify({ url: 'order/sync_list', data: runningOrders }),
      localOrders: JSON.stringify(
        orders.map(({ guestdata }) => ({ guestdata: pick(guestdata, COMPARED_FIELDS) })),
      ),
      waitingOrders: orders.filter(isWaiting).map(keyOf),
      arrivedOrders: orders.filter(hasArrived).map(keyOf),
      settledOrders: orders.filter((order) => isSettled(order, digits)).map(keyOf),
      localOrderUrl: `${this.API.apiUrl}sync/post`,
      syncOrderUrl: `${this.API.apiUrl}sync/orders`,
      acid: `Bearer ${this.storage.getRaw('acid')}`,
      companyunkid: String(this.common.getCompanyunkid()),
      outletunkid,
      userunkid: String(this.common.getUserID()),
      appdeviceunkid: String(this.storage.read('appSetting')?.appdeviceunkid ?? ''),
      appversion: this.storage.read('app-version') ?? '',
      platform: AppPlatform.PLATFORM,
      workingdate,
      istranworkingdate: isOn(general?.activatedayclose) && isOn(general?.workingtrandate) ? 1 : 0,
    };
  }

  /** They leave the device only once the back office holds them. */
  private async reportCorrupted(run: Run, orders: OrderRecord[]): Promise<void> {
    if (!orders.length) return;
    const data = JSON.stringify(orders.map((order) => OrderDataFilter.filterOrderData(order)));
    const reply = await this.API.doPost({ url: 'frontservice/corruptedorderlog', data });
    if (!reply.status || reply.status.toLowerCase() === 'error') throw reply;
    await this.remove(run, orders);
  }

  private async apply(run: Run, message: WorkerMessage): Promise<void> {
    switch (message.action) {
      case 'addOrderToLocal':
        await this.reconcile(
          run,
          ordersIn(message.data).map((order) => ({ key: keyOf(order), order })),
        );
        break;
      case 'updateOrderToLocal':
        return this.update(
          run,
          ordersIn(message.data).map((copy, i) => ({ key: message.localKeys[i], copy })),
        );
      case 'ordersClosed':
        for (const copy of ordersIn(message.data)) this.before.set(copy.guestdata.foliounkid, copy);
        break;
      case 'ordersAccepted':
        await this.amend(Object.keys(message.data), (order) => acceptedAs(order, message.data[keyOf(order)]));
        this.eventListener.publish(
          'app:ordersSent',
          Object.keys(message.data).flatMap((key) => run.orders.get(key) ?? []),
        );
        break;
      case 'removeOrderFromLocal':
        return this.remove(run, JSON.parse(message.data) as OrderRecord[]);
      case 'error':
        throw new Error(message.data.msg);
    }
  }

  private async update(run: Run, updates: Update[]): Promise<void> {
    const digits = this.common.getCurDigitsAfterDecimal();
    const changes = updates.map(({ key, copy }) => {
      const closed = copy.guestdata.isvoid || isClosed(copy, digits);
      return { key, copy, seen: run.seen.get(key), order: closed ? undefined : copy };
    });
    // An order that changed meanwhile comes round again, so it gets its voucher and its messages then.
    const done = await this.reconcile(run, changes);
    void this.tellOthers(run, done);
    this.tellBillsToCheck(run, done, digits);
    this.tellKitchen(run, done);
    await this.processNotification(run.notifications, done).catch((error) => this.log(error));
  }

  /**
   * What was added here to an order or a dish that others have closed is on no running order, or somebody has paid
   * twice. So is what others had added to a dish that was voided here. An order that was paid here may have grown elsewhere, so that the guest has paid too little.
   */
  private tellBillsToCheck({ orders }: Run, updates: Update[], digits: number): void {
    const closed: string[] = [];
    const unpaid: string[] = [];
    const unbilled: string[] = [];
    for (const { key, copy } of updates) {
      const { foliounkid, isvoid, display_order_no, table_name } = copy.guestdata;
      const before = this.before.get(foliounkid) ?? copy;
      this.before.delete(foliounkid);
      const own = orders.get(key);
      if (!own || !isWaiting(own)) continue;
      const name = `#${display_order_no}${table_name ? ` (${table_name})` : ''}`;
      const isClosedElsewhere = isvoid || (isOverpaid(copy, digits) && !isOverpaid(own, digits));
      const added = addedHere(isClosedElsewhere ? own : takenOff(own, copy), before, digits);
      if (isClosedElsewhere || added) closed.push([name, added].filter(Boolean).join(': '));
      const lost = isvoid ? '' : addedBefore(own, before, copy);
      if (lost) unbilled.push(`${name}: ${lost}`);
      if (!isvoid && isSettled(own, digits) && !nothingDue(copy, digits))
        unpaid.push(`${name}: ${toDecimals(findOrderTotal(copy).baldue, digits)}`);
    }
    if (closed.length) this.eventListener.publish('app:ordersClosedElsewhere', closed);
    if (unpaid.length) this.eventListener.publish('app:ordersGrownElsewhere', unpaid);
    if (unbilled.length) this.eventListener.publish('app:dishesUnbilled', unbilled);
  }

  private tellKitchen({ orders }: Run, updates: Update[]): void {
    for (const { key, copy } of updates) {
      const orderdata = unheardOf(copy.orderdata, orders.get(key)?.pushed?.heard ?? {});
      if (orderdata.length && !copy.guestdata.isvoid)
        this.eventListener.publish('app:dishesUnheard', { ...copy, orderdata });
    }
  }

  /** One after the other, as a printer takes them. What others have changed, they have told. */
  private async tellOthers({ orders, booked }: Run, updates: Update[]): Promise<void> {
    for (const { key, copy } of updates) {
      const own = orders.get(key);
      if (!own || !booked.includes(key)) continue;
      // They may have gone on with it while it waited for its turn.
      const [latest = copy] = await this.storedCopies.of([copy]).catch((error) => (this.log(error), []));
      await this.orderBooks.afterStoring(latest, own);
    }
  }

  private async remove(run: Run, orders: OrderRecord[]): Promise<void> {
    await this.reconcile(
      run,
      orders.map(keyOf).map((key) => ({ key, seen: run.seen.get(key) })),
    );
  }

  private async reconcile<Change extends Reconciliation>(run: Run, changes: Change[]): Promise<Change[]> {
    const done = await this.databaseService.reconcileOrders(changes);
    run.changed ||= done.length > 0;
    for (const { key } of done) this.unnoted.delete(key);
    return done;
  }

  /** Sends the guest messages that were kept for these orders. */
  private async processNotification(pending: NotificationEntry[], updates: Update[]): Promise<void> {
    const orders = new Map(updates.map(({ key, copy }) => [key, copy]));
    const messages = pending.flatMap((entry) => {
      const order = orders.get(String(entry.guestunkid));
      if (!order) return [];
      const request = this.common.generateMessageBodyForNotification(
        order,
        entry.eventname,
        entry.messagebody ?? '',
      );
      return { ...entry, linkmasterunkid: order.guestdata.foliounkid, request };
    });
    if (!messages.length) return;
    const reply = await this.API.sendNotification({ data: JSON.stringify(messages) });
    if (!isSuccess(reply)) throw reply;
    const keys = new Set(messages.map(notificationKey));
    await Promise.all([...keys].map((key) => this.databaseService.removeNotification(key)));
  }

  private log(error: unknown): void {
    this.databaseService.logIt('ERROR', error, 'syncService');
  }
}

const ordersIn = (json: string) => (JSON.parse(json) as OrderRecord[]).map((order) => readOrder(order));

/** The sent form, which alone counts the attempt. */
function nextAttempt(order: OrderRecord) {
  const sent = OrderDataFilter.filterOrderData(order);
  sent.guestdata.sync_attempt = Number(order.guestdata.sync_attempt ?? 0) + 1;
  return sent;
}
