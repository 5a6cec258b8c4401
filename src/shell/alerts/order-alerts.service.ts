import { DestroyRef, inject, Injectable } from '@angular/core';
import { memberOf } from '../../core/api/http.ts';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { sameId } from '../../core/records/values.ts';
import { GuestQueue } from '../../services/online-orders/guest-queue.service.ts';
import { type HubOrder, statusOf } from '../../services/online-orders/hub-order.ts';
import { NotificationSystemService } from '../../services/online-orders/notification-system.service.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import type { ChannelNotice, QueueEntry, QueueOutcome } from '../../services/online-orders/online-topics.ts';
import { Failures } from '../../ui/failures.ts';
import { NavigatorService } from '../navigator.service.ts';
import type { PageName } from '../pages.ts';
import { AlertTone } from './alert-tone.ts';
import {
  hubOrderOf,
  isAbout,
  isAboutLine,
  type OrderAlert,
  withHubAlert,
  withoutGuestOrders,
} from './alerts.rules.ts';

const SHOWN_BY_PAGE: Partial<Record<PageName, OrderTypeCode>> = {
  DineInPage: OrderTypeCode.DineIn,
  RoomServicePage: OrderTypeCode.RoomService,
};
const isOpen = (order: HubOrder): boolean => statusOf(order) !== 'cancelled';
const hubKey = ({ order }: HubOrder): string => `hub ${order.details.ref_id}`;

/** Which alerts there are, and whether the tone rings. */
@Injectable({ providedIn: 'root' })
export class OrderAlerts {
  private readonly eventListener = inject(EventBus);
  private readonly morvel = inject(OnlineOrderHubService);
  private readonly queue = inject(GuestQueue);
  private readonly pushNT = inject(NotificationSystemService);
  private readonly tone = inject(AlertTone);
  private readonly nav = inject(NavigatorService);
  private readonly log = new Failures('NOTIFICATION').log;
  private readonly common = new Common();
  /** Rises at every reset, so that a late reply for the last session is dropped. */
  private session = 0;
  /** The marketplaces' orders that the login's card stands for, and the request for them. */
  private readonly summarised = new Set<string>();
  private summary: Promise<unknown> = Promise.resolve();
  /** The guests' waiting orders as their cards were made, by queue id; none before the login's reading. */
  private told?: Map<string, string>;

  /** Oldest first; another array after every change. */
  notificationList: OrderAlert[] = [];

  constructor() {
    const [events, life] = [this.eventListener, inject(DestroyRef)];
    const readQueue = () => void this.queue.read();
    // Unlike the request for a logout, which may be refused, this is the session's end.
    events.subscribe('socket:disconnected', () => this.resetValues(), life);
    events.subscribe('morvel:new-notification', (notice) => this.onNewNotification(notice), life);
    events.subscribe('morvel:connected', (again) => this.catchUpWithHub(again).catch(this.log), life);
    events.subscribe('morvel:status-update', () => this.dropHubSummary().catch(this.log), life);
    events.subscribe('contactless:new-notification', (notice) => this.onCLDNewNotification(notice), life);
    events.subscribe('contactless:order-manipulated-notification', () => this.queue.ring(), life);
    events.subscribe('contactless:connected', () => this.dropLineAlerts('contactless'), life);
    events.subscribe('contactless:connected', readQueue, life);
    events.subscribe('contactless:update-orders', readQueue, life);
    events.subscribe('contactless:status-update', (outcome) => this.onCLDStatusUpdate(outcome), life);
    events.subscribe('contactless:queue-changed', (entries) => this.showQueue(entries), life);
    events.subscribe('contactless:order-paid', (entry) => this.showPaid(entry), life);
    events.subscribe('dinein:page-loaded', () => this.dropShown(OrderTypeCode.DineIn), life);
    events.subscribe('roomservice:page-loaded', () => this.dropShown(OrderTypeCode.RoomService), life);
    life.onDestroy(() => this.resetValues());
  }

  /** One card for all that waits at the hub, and one for the guests' queue. */
  async onLoginEvent(): Promise<void> {
    this.resetValues();
    this.summary = this.summariseHub().catch(this.log);
    await Promise.all([this.summary, this.queue.read()]);
  }

  remove(alert: OrderAlert): void {
    this.drop((listed) => listed === alert);
  }

  private resetValues(): void {
    this.session++;
    this.summarised.clear();
    this.told = undefined;
    this.queue.reset();
    this.drop(() => true);
  }

  private async summariseHub(): Promise<void> {
    if (!this.pushNT.hearsHub) return;
    const orders = (await this.hubOrders())?.filter(isOpen) ?? [];
    for (const order of orders) this.summarised.add(hubKey(order));
    if (orders.length) this.add({ type: 'new_orders', src: 'morvel' });
  }

  private async dropHubSummary(): Promise<void> {
    const summary = this.notificationList.find(({ type }) => type === 'new_orders');
    if (summary && (await this.hubOrders())?.some(isOpen) === false) this.remove(summary);
  }

  private onNewNotification(notice: ChannelNotice): void {
    if (isAboutLine(notice)) return this.onLineLost(notice, 'morvel');
    const order = hubOrderOf(notice.data);
    if (!order && notice.type === 'new_order') return void this.catchUpWithHub(true).catch(this.log);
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
    this.queue.ring(notice.type === 'order_settlement' && memberOf(notice.data, 'queueunkid'));
  }

  /** Each waiting order gets one card, and another one when the guest has changed it. */
  private showQueue(entries: QueueEntry[]): void {
    const before = this.told;
    this.told = new Map(entries.map((entry) => [String(entry.queueunkid), JSON.stringify(entry.orderInfo)]));
    const isNews = ({ queueunkid }: QueueEntry) =>
      before?.get(String(queueunkid)) !== this.told?.get(String(queueunkid));
    this.show(withoutGuestOrders(this.notificationList, isNews));
    const news = entries.filter(isNews);
    if (!before) {
      if (news.length) this.add({ type: 'cld_new_orders', src: 'contactless', waiting: news });
      return this.dropShown(this.nav.active && SHOWN_BY_PAGE[this.nav.active]);
    }
    for (const entry of news) {
      const type = entry.orderInfo.neworderdata ? 'updated_order' : 'new_order';
      this.add({ type, src: 'contactless', entry });
    }
  }

  private showPaid(paid: QueueEntry): void {
    this.drop(({ paid: listed }) => sameId(listed?.queueunkid, paid.queueunkid));
    this.add({ type: 'order_settlement', src: 'contactless', paid });
  }

  /** A page that shows the orders of one kind itself takes their cards away. */
  private dropShown(type?: OrderTypeCode): void {
    const isShown = ({ orderInfo }: QueueEntry) => Number(orderInfo.guestdata.type) === type;
    this.show(withoutGuestOrders(this.notificationList, isShown));
  }

  /** One card a channel; the next loss replaces it. */
  private onLineLost(notice: ChannelNotice, src: OrderAlert['src']): void {
    this.dropLineAlerts(src);
    this.add({ ...notice, src });
  }

  private dropLineAlerts(src: OrderAlert['src']): void {
    this.drop((alert) => alert.src === src && isAboutLine(alert));
  }

  /** Has the other terminals look, too. */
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
    void this.queue.read();
  }

  private async catchUpWithHub(again: boolean): Promise<void> {
    if (!this.pushNT.hearsHub) return;
    this.dropLineAlerts('morvel');
    await this.summary;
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
