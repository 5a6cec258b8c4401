import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { WebUpdateService } from '../../../core/update/web-update.service.ts';
import { CustomerDisplayService } from '../../../services/peripherals.ts';
import { hasChanged, holdsWork } from './open-orders.rules.ts';
import { OpenOrders } from './open-orders.service.ts';
import { RunningStrip } from './running-strip.service.ts';

const LOOK_AFTER_MS = 150;
/** Time for the tickets of the order that was just finished. */
const UPDATE_AFTER_MS = 3000;

/**
 * Notices that the current order has changed, whoever changed it, and tells the record store, the strip and
 * the customer display. Comparing takes the order's JSON text, so it is done a moment after the tap's frame.
 */
@Injectable()
export class ChangeWatch {
  private readonly zone = inject(NgZone);
  private readonly webUpdateService = inject(WebUpdateService);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly orders = inject(OpenOrders);
  private readonly strip = inject(RunningStrip);
  private lookTimer?: ReturnType<typeof setTimeout>;
  private updateTimer?: ReturnType<typeof setTimeout>;
  private releaseUpdate = this.holdUpdate();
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
      clearTimeout(this.updateTimer);
      this.releaseUpdate();
    });
  }

  /** Costs next to nothing: for every pass of change detection. */
  lookSoon(): void {
    this.lookTimer ??= this.zone.runOutsideAngular(() =>
      setTimeout(() => this.lookWhenIdle(), LOOK_AFTER_MS),
    );
  }

  /** A counter never leaves this screen, so a new build gets its turn between two orders. */
  offerUpdate(): void {
    clearTimeout(this.updateTimer);
    this.updateTimer = setTimeout(() => {
      const release = this.releaseUpdate;
      this.releaseUpdate = this.holdUpdate();
      release();
    }, UPDATE_AFTER_MS);
  }

  private holdUpdate(): () => void {
    return this.webUpdateService.holdReloadWhile(() => this.orders.all.some(holdsWork));
  }

  /** Not between the next tap and its frame either, where the browser can tell. */
  private lookWhenIdle(): void {
    if (typeof requestIdleCallback === 'undefined') return this.look();
    requestIdleCallback(() => this.look(), { timeout: LOOK_AFTER_MS });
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
