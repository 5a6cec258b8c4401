import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import { WebUpdateService } from '../../../core/update/web-update.service.ts';
import { whenIdle } from '../../../platform/idle.ts';
import { CustomerDisplayService } from '../../../services/peripherals/customer-display.service.ts';
import { Layers } from '../../../ui/modal/layers.ts';
import { SAVED_NOTICE_MS } from '../actions/saving.rules.ts';
import { hasChanged, holdsWork } from './open-orders.rules.ts';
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
  private readonly webUpdateService = inject(WebUpdateService);
  private readonly customerDisplayService = inject(CustomerDisplayService);
  private readonly layers = inject(Layers);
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
      setTimeout(() => whenIdle(() => this.look(), LOOK_AFTER_MS), LOOK_AFTER_MS),
    );
  }

  /** A counter never leaves this screen, so a new build gets its turn between two orders, after notice and tickets. */
  offerUpdate(): void {
    clearTimeout(this.updateTimer);
    this.updateTimer = setTimeout(() => {
      const release = this.releaseUpdate;
      this.releaseUpdate = this.holdUpdate();
      release();
    }, SAVED_NOTICE_MS);
  }

  /** What a dialog holds, such as the modifiers of the first item, isn't on the order yet. */
  private holdUpdate(): () => void {
    return this.webUpdateService.holdReloadWhile(() => !!this.layers.top || this.orders.all.some(holdsWork));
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
