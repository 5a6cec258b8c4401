import { DestroyRef, inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { ContactlessOrderService } from '../../services/online-orders/contactless-order.service.ts';
import { type HubOrder, sourceOf } from '../../services/online-orders/hub-order.ts';
import { OnlineOrderHubService } from '../../services/online-orders/online-order-hub.service.ts';
import type { ChannelNotice } from '../../services/online-orders/online-topics.ts';
import { Failures } from '../../ui/failures.ts';
import { NavigatorService } from '../navigator.service.ts';
import { hubOrderOf, isAbout, type OrderAlert, type SummaryType } from './alerts.rules.ts';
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

  /** Takes the card away and shows what it is about. */
  async open(alert: OrderAlert): Promise<void> {
    this.alerts.remove(alert);
    const { type, order, entry, orderType } = alert;
    if (entry) return this.cld._viewOrderDetail(entry);
    if (order) return this.openHubOrder(type, order);
    if (type === 'new_orders') return this.nav.setRoot('DeliveryManagerPage');
    if (type === 'cld_new_orders') return this.redirectToOrderType(orderType);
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
    const listed = order && this.alerts.notificationList.find((alert) => isAbout(alert, order));
    if (listed) this.alerts.remove(listed);
    if (order) await this.openHubOrder(type, order);
  }

  private openHubOrder(type: string, order: HubOrder): Promise<void> {
    if (type === 'new_order') return this.morvel._viewOrderDetail({ order });
    const { ref_id: id, status } = order.order.details;
    return this.nav.setRoot('DeliveryManagerPage', { highlight_order: { id, status } });
  }

  private async redirectToOrderType(type?: SummaryType): Promise<void> {
    if (type === 'dinein') return this.nav.setRoot('DineInPage', { toPendingOrder: true });
    if (type === 'roomservice') return this.nav.setRoot('RoomServicePage');
    if (this.nav.active !== 'ContactlessOrdersPage') await this.nav.push('ContactlessOrdersPage');
  }
}
