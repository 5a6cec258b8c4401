import { DestroyRef, inject, Injectable } from '@angular/core';
import { EventBus } from '../../../core/event-bus.ts';
import { findOrderTotal } from '../../../order/engine/find-order-total.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { OrderListService } from '../../../services/order-list/order-list.service.ts';
import { FirstPaint } from '../../../shell/first-paint.ts';
import { Failures } from '../../../ui/failures.ts';
import { hasChanged, isNew, isRowOf, MOST_LISTED } from './open-orders.rules.ts';
import { OpenOrders } from './open-orders.service.ts';
import { rowOf, type RunningRow, stripEntries } from './strip.rules.ts';

/** Tells the page header which orders are running, which are unsaved, and which is on the screen. */
@Injectable()
export class RunningStrip {
  private readonly eventListener = inject(EventBus);
  private readonly orderListService = inject(OrderListService);
  private readonly orderOp = inject(OrderService);
  private readonly firstPaint = inject(FirstPaint);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly orders = inject(OpenOrders);
  private readonly destroyRef = inject(DestroyRef);
  private running: RunningRow[] = [];
  private latestLoad = 0;

  /** Orders taken offline get their ids and numbers in a synchronisation, so the list is read again after each. */
  start(): void {
    const load = () => void this.loadRunningOrdersForHeader();
    this.eventListener.subscribe(
      'app:callFromSyncService',
      ({ action }) => action === 'completed' && load(),
      this.destroyRef,
    );
    this.redraw();
    void this.firstPaint.passed().then(load);
  }

  /** When the list can't be had, the strip keeps the running orders that it knows. */
  async loadRunningOrdersForHeader(): Promise<void> {
    const load = ++this.latestLoad;
    const reply = await this.orderListService
      .getRunningOrders(this.orders.orderType, '', '', false, MOST_LISTED)
      .catch(this.failures.log);
    if (load !== this.latestLoad) return;
    this.running = reply?.list ?? this.running;
    this.redraw();
  }

  /** Shows the order's new state at once, without waiting for the list. */
  noteSaved(order: OrderRecord): void {
    const { baldue } = findOrderTotal(order);
    const row = rowOf(this.orders.orderType, { header: order.guestdata, due: baldue });
    const index = this.running.findIndex((listed) => isRowOf(listed, order.guestdata));
    const stillRunning = baldue > 0 && Number(order.guestdata.type) === this.orders.orderType;
    this.running.splice(index < 0 ? this.running.length : index, 1, ...(stillRunning ? [row] : []));
    void this.loadRunningOrdersForHeader();
  }

  redraw(): void {
    if (this.destroyRef.destroyed) return;
    const open = this.orders.all.map((entry) => ({
      header: entry.modified.guestdata,
      due: this.orderOp.calculateOrderAmount(entry.modified).baldue,
      isDirty: isNew(entry.modified) || hasChanged(entry),
      isCurrent: entry === this.orders.current,
    }));
    const data = stripEntries(this.orders.orderType, this.running, open);
    this.eventListener.publish('header:running-order-list', { action: 'list', data });
  }
}
