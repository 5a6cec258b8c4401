import { DestroyRef, inject, Injectable } from '@angular/core';
import { memberOf } from '../../core/api/http.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { sameId } from '../../core/records/values.ts';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import { entriesOf, readEntry } from '../../services/online-orders/contactless.rules.ts';
import { type HubOrder, statusOf } from '../../services/online-orders/hub-order.ts';
import { NotificationSystemService } from '../../services/online-orders/notification-system.service.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import type { ChannelNotice, QueueEntry, QueueOutcome } from '../../services/online-orders/online-topics.ts';
import { Failures } from '../../ui/failures.ts';
import { AlertTone } from './alert-tone.ts';
import {
  hubOrderOf,
  isAbout,
  isAboutLine,
  type OrderAlert,
  summaryType,
  withHubAlert,
} from './alerts.rules.ts';

const isOpen = (order: HubOrder): boolean => statusOf(order) !== 'cancelled';
const hubKey = ({ order }: HubOrder): string => `hub ${order.details.ref_id}`;
const queueKey = ({ queueunkid }: QueueEntry): string => `queue ${queueunkid}`;

/** Which alerts there are, and whether the tone rings. */
@Injectable({ providedIn: 'root' })
export class OrderAlerts {
  private readonly eventListener = inject(EventBus);
  private readonly morvel = inject(OnlineOrderHubService);
  private readonly cld = inject(ContactlessOrderService);
  private readonly pushNT = inject(NotificationSystemService);
  private readonly tone = inject(AlertTone);
  private readonly log = new Failures('NOTIFICATION').log;
  private readonly common = new Common();
  /** Rises at every reset, so that a late reply for the last session is dropped. */
  private session = 0;
  /** The waiting orders that the login's cards stand for, and the requests for them. */
  private readonly summarised = new Set<string>();
  private summaries: Promise<unknown> = Promise.resolve();

  /** Oldest first; another array after every change. */
  notificationList: OrderAlert[] = [];

  constructor() {
    const [events, life] = [this.eventListener, inject(DestroyRef)];
    const onDineInLoad = () => this.drop((alert) => alert.src === 'contactless' && !isAboutLine(alert));
    // Unlike the request for a logout, which may be refused, this is the session's end.
    events.subscribe('socket:disconnected', () => this.resetValues(), life);
    events.subscribe('morvel:new-notification', (notice) => this.onNewNotification(notice), life);
    events.subscribe('morvel:connected', (again) => this.catchUpWithHub(again).catch(this.log), life);
    events.subscribe('morvel:status-update', () => this.dropHubSummary().catch(this.log), life);
    events.subscribe('contactless:new-notification', (notice) => this.onCLDNewNotification(notice), life);
    events.subscribe('contactless:connected', () => this.catchUpWithQueue().catch(this.log), life);
    events.subscribe('contactless:update-orders', () => this.dropHandled().catch(this.log), life);
    events.subscribe('contactless:status-update', (outcome) => this.onCLDStatusUpdate(outcome), life);
    events.subscribe(
      'contactless:order-manipulated-notification',
      ({ data }) => this.onManipulatedCLDOrder(data),
      life,
    );
    events.subscribe('dinein:page-loaded', onDineInLoad, life);
    events.subscribe('roomservice:page-loaded', onDineInLoad, life);
    life.onDestroy(() => this.resetValues());
  }

  /** One card for all that waits at the hub, and one for the guests' queue. */
  async onLoginEvent(): Promise<void> {
    this.resetValues();
    this.summaries = Promise.all([
      this.summariseHub().catch(this.log),
      this.summariseQueue().catch(this.log),
    ]);
    await this.summaries;
  }

  remove(alert: OrderAlert): void {
    this.drop((listed) => listed === alert);
  }

  private resetValues(): void {
    this.session++;
    this.summarised.clear();
    this.drop(() => true);
  }

  private async summariseHub(): Promise<void> {
    if (!this.common.getFromTerminalConfig('morvel_ref_id')) return;
    const orders = (await this.hubOrders())?.filter(isOpen) ?? [];
    for (const order of orders) this.summarised.add(hubKey(order));
    if (orders.length) this.add({ type: 'new_orders', src: 'morvel' });
  }

  private async dropHubSummary(): Promise<void> {
    const summary = this.notificationList.find(({ type }) => type === 'new_orders');
    if (summary && (await this.hubOrders())?.some(isOpen) === false) this.remove(summary);
  }

  private async summariseQueue(): Promise<void> {
    const entries = this.common.allowContactless() ? await this.pendingEntries() : undefined;
    for (const entry of entries ?? []) this.summarised.add(queueKey(entry));
    if (entries?.length)
      this.add({ type: 'cld_new_orders', src: 'contactless', orderType: summaryType(entries) });
  }

  private onNewNotification(notice: ChannelNotice): void {
    if (isAboutLine(notice)) return this.onLineLost(notice, 'morvel');
    const order = hubOrderOf(notice.data);
    if (!order && notice.type !== 'outlet_status_update') return;
    const alert: OrderAlert = { ...notice, order, src: 'morvel', received_time: Date.now() };
    this.show(withHubAlert(this.notificationList, alert, this.common.getCompanyunkid()));
    if (this.notificationList.includes(alert)) this.ring();
    if (!order) return;
    const { ref_id, status } = order.order.details;
    if (notice.type === 'new_order') this.eventListener.publish('morvel:new-order', structuredClone(order));
    if (['status_update', 'rider_assigned'].includes(notice.type))
      this.eventListener.publish('morvel:status-update', { ref_id, status });
  }

  private onCLDNewNotification(notice: ChannelNotice): void {
    if (isAboutLine(notice)) return this.onLineLost(notice, 'contactless');
    const entry = readEntry(notice.data);
    if (!entry) return;
    const isRepeat = (listed: OrderAlert) =>
      listed.type === notice.type && sameId(listed.entry?.queueunkid, entry.queueunkid);
    this.drop(isRepeat);
    this.add({ ...notice, entry, src: 'contactless' });
  }

  /** One card a channel; the next loss replaces it. */
  private onLineLost(notice: ChannelNotice, src: OrderAlert['src']): void {
    this.dropLineAlerts(src);
    this.add({ ...notice, src });
  }

  private dropLineAlerts(src: OrderAlert['src']): void {
    this.drop((alert) => alert.src === src && isAboutLine(alert));
  }

  /** The relay's echo of this takes the cards away, here and on the other terminals. */
  private onCLDStatusUpdate({ status, queueunkid, device_id, outletunkid, block }: QueueOutcome): void {
    const alerts = this.notificationList.filter(
      ({ entry }) =>
        entry && (sameId(entry.queueunkid, queueunkid) || (block && entry.device_id === device_id)),
    );
    const numbers = new Map([[queueunkid, '']]);
    for (const alert of alerts) {
      alert.isHandled = true;
      if (alert.entry) numbers.set(alert.entry.queueunkid, alert.entry.orderInfo.guestdata.display_order_no);
    }
    for (const [id, display_order_no] of numbers) {
      const notice = { status, device_id, queueunkid: id, display_order_no, outletunkid };
      this.pushNT.sendNotificationToCLD('order_manipulated', notice);
    }
  }

  private onManipulatedCLDOrder(data: unknown): void {
    const queueunkid = memberOf(data, 'queueunkid') as string | undefined;
    this.drop(({ entry }) => !!entry && sameId(entry.queueunkid, queueunkid));
    this.dropHandled().catch(this.log);
  }

  /** Cards of guests' orders that no longer wait, and the summary once none does. */
  private async dropHandled(): Promise<void> {
    const asking = this.notificationList.filter(
      (alert) => alert.src === 'contactless' && !isAboutLine(alert) && alert.type !== 'order_settlement',
    );
    const pending = asking.length ? await this.pendingEntries() : undefined;
    if (!pending) return;
    const waits = ({ entry }: OrderAlert) =>
      pending.some((row) => !entry || sameId(row.queueunkid, entry.queueunkid));
    this.drop((alert) => asking.includes(alert) && !waits(alert));
  }

  private async catchUpWithQueue(): Promise<void> {
    this.dropLineAlerts('contactless');
    await this.summaries;
    await this.dropHandled();
    for (const data of (await this.pendingEntries()) ?? []) {
      const isListed = this.notificationList.some(({ entry }) => entry && queueKey(entry) === queueKey(data));
      if (isListed || this.summarised.has(queueKey(data))) continue;
      this.onCLDNewNotification({ type: data.orderInfo.neworderdata ? 'updated_order' : 'new_order', data });
    }
  }

  private async catchUpWithHub(again: boolean): Promise<void> {
    this.dropLineAlerts('morvel');
    await this.summaries;
    const asking = this.notificationList.filter(({ src, type }) => src === 'morvel' && type === 'new_order');
    const placed = (await this.hubOrders())?.filter((order) => statusOf(order) === 'placed');
    if (!placed) return;
    this.drop((alert) => asking.includes(alert) && !placed.some((order) => isAbout(alert, order)));
    for (const order of placed) {
      const isListed = this.notificationList.some((alert) => isAbout(alert, order));
      if (!isListed && !this.summarised.has(hubKey(order)))
        this.add({ type: 'new_order', src: 'morvel', data: order, order });
    }
    if (again) this.eventListener.publish('morvel:status-update', { ref_id: '', status: '' });
  }

  private hubOrders() {
    return this.ofThisSession(async () => (await this.morvel._getMorvelOrders()).resultValue);
  }

  private pendingEntries() {
    return this.ofThisSession(async () => entriesOf((await this.cld._getAllOrders('PENDING')).data));
  }

  private async ofThisSession<Result>(read: () => Promise<Result>): Promise<Result | undefined> {
    const { session } = this;
    const result = await read();
    return session === this.session ? result : undefined;
  }

  private add(alert: Omit<OrderAlert, 'received_time'>): void {
    this.show([...this.notificationList, { ...alert, received_time: Date.now() }]);
    this.ring();
  }

  private drop(goes: (alert: OrderAlert) => boolean): void {
    this.show(this.notificationList.filter((alert) => !goes(alert)));
  }

  private show(list: OrderAlert[]): void {
    this.notificationList = list;
    if (!this.hasNewOrder) this.tone.stop();
  }

  private ring(): void {
    this.tone.start(this.hasNewOrder);
  }

  private get hasNewOrder(): boolean {
    return this.notificationList.some(({ type }) => type === 'new_order');
  }
}
