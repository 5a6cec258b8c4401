import { DestroyRef, inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import { type HubOrder, sourceOf } from '../../services/online-orders/hub-order.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import type { ChannelNotice } from '../../services/online-orders/online-topics.ts';
import { Failures } from '../../ui/failures.ts';
import { NavigatorService } from '../navigator.service.ts';
import { hubOrderOf, isAbout, type OrderAlert, summaryType } from './alerts.rules.ts';
import { OrderAlerts } from './order-alerts.service.ts';

/** What a tap on an alert does. */
@Injectable({ providedIn: 'root' })
export class AlertActions {
  private readonly alerts = inject(OrderAlerts);
  private readonly morvel = inject(OnlineOrderHubService);
  private readonly cld = inject(ContactlessOrderService);
  private readonly nav = inject(NavigatorService);
  private readonly failures = new Failures('NOTIFICATION');

  constructor() {
    inject(EventBus).subscribe(
      'morvel:notification-clicked',
      (push) => this.openPushed(push),
      inject(DestroyRef),
    );
  }

  /** Shows what the card is about, and takes it away. It stays with a user who stays on his page. */
  async open(alert: OrderAlert): Promise<void> {
    const { type, order } = alert;
    const entry = alert.entry ?? alert.paid;
    if (!entry && type !== 'new_order' && !(await this.leaveFor(alert))) return;
    this.alerts.remove(alert);
    if (entry) await this.cld._viewOrderDetail(entry);
    else if (order && type === 'new_order') await this.morvel._viewOrderDetail({ order });
  }

  acceptOrder(alert: OrderAlert): Promise<void> {
    const { entry, order } = alert;
    return this.handle(alert, () =>
      entry ? this.cld._acceptOrder(entry) : order && this.morvel._acceptOrder(order),
    );
  }

  declineOrder(alert: OrderAlert, block = false): Promise<void> {
    const { entry, order } = alert;
    return this.handle(alert, () => {
      if (!order) return entry && this.cld._declineOrder(entry, block);
      return sourceOf(order) === 'swiggy'
        ? this.morvel.contactSwiggyPatner(order)
        : this.morvel._declineOrder(order);
    });
  }

  /** The card stays until its channel reports the change, and can't be answered again meanwhile. */
  private async handle(alert: OrderAlert, work: () => Promise<unknown> | undefined): Promise<void> {
    if (alert.isHandled) return;
    alert.isHandled = true;
    let done: unknown;
    try {
      done = await work()?.catch((failure: unknown) => this.failures.report(failure));
    } finally {
      alert.isHandled = !!done;
    }
    // The hub says nothing more about an answer that came too late.
    if (done && alert.order) this.alerts.remove(alert);
  }

  private async openPushed({ type, data }: ChannelNotice): Promise<void> {
    const order = hubOrderOf(data);
    if (!order || (type !== 'new_order' && !(await this.showOnBoard(order)))) return;
    const listed = this.alerts.notificationList.find((alert) => isAbout(alert, order));
    if (listed) this.alerts.remove(listed);
    if (type === 'new_order') await this.morvel._viewOrderDetail({ order });
  }

  private async leaveFor({ type, order, waiting = [] }: OrderAlert): Promise<boolean> {
    if (order) return this.showOnBoard(order);
    if (type === 'new_orders') return this.nav.leaveTo('DeliveryManagerPage');
    if (type !== 'cld_new_orders') return true;
    const orderType = summaryType(waiting);
    if (orderType === 'dinein') return this.nav.leaveTo('DineInPage', { toPendingOrder: true });
    if (orderType === 'roomservice') return this.nav.leaveTo('RoomServicePage');
    if (this.nav.active !== 'ContactlessOrdersPage') await this.nav.push('ContactlessOrdersPage');
    return true;
  }

  private showOnBoard({ order }: HubOrder): Promise<boolean> {
    const { ref_id: id, status } = order.details;
    return this.nav.leaveTo('DeliveryManagerPage', { highlight_order: { id, status } });
  }
}
