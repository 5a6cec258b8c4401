import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { whenIdle } from '../../../platform/idle.ts';
import { CustomerDisplayService } from '../../../services/peripherals/customer-display.service.ts';
import { NavigatorService } from '../../../shell/navigator.service.ts';
import { hasChanged, isInHand } from './open-orders.rules.ts';
import { OpenOrders } from './open-orders.service.ts';
import { RunningStrip } from './running-strip.service.ts';

const LOOK_AFTER_MS = 150;

/**
 * Notices that the current order has changed, whoever changed it, and tells the record store, the strip and
 * the customer display. Comparing takes the order's JSON text, so it is done a moment after the tap's frame.
 */
@Injectable()
export class ChangeWatch {
  private readonly zone = inject(NgZone);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly orders = inject(OpenOrders);
  private readonly strip = inject(RunningStrip);
  private lookTimer?: ReturnType<typeof setTimeout>;
  private seen = '';
  private wasChanged = false;

  constructor() {
    const listening = new AbortController();
    const lookNow = () => this.look();
    this.zone.runOutsideAngular(() => {
      addEventListener('pagehide', lookNow, listening);
      document.addEventListener('visibilitychange', lookNow, listening);
    });
    inject(DestroyRef).onDestroy(() => {
      listening.abort();
      lookNow();
    });
    // A reload keeps it, but must not come between a waiter and the order that he is looking at.
    inject(NavigatorService).work = { isUnderWay: () => this.orders.all.some(isInHand) };
  }

  /** Costs next to nothing: for every pass of change detection. */
  lookSoon(): void {
    this.lookTimer ??= this.zone.runOutsideAngular(() =>
      setTimeout(() => whenIdle(() => this.look(), LOOK_AFTER_MS), LOOK_AFTER_MS),
    );
  }

  private look(): void {
    if (!this.lookTimer) return;
    clearTimeout(this.lookTimer);
    this.lookTimer = undefined;
    const now = JSON.stringify(this.orders.order);
    if (now === this.seen) return;
    this.seen = now;
    this.orders.store();
    this.customerDisplayService.sendOrderDetailToCDS(this.orders.order);

    const isChanged = hasChanged(this.orders.current);
    if (isChanged !== this.wasChanged) this.zone.run(() => this.strip.redraw());
    this.wasChanged = isChanged;
  }
}
