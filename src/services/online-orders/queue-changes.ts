import { DestroyRef, inject } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';

/** One change comes under several topics. */
const GATHER_MS = 50;

/** Calls back whenever the contactless queue may have changed, here or elsewhere. Used where `inject` works. */
export function onQueueChange(listener: () => unknown): void {
  const [events, life] = [inject(EventBus), inject(DestroyRef)];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const changed = () => {
    timer ??= setTimeout(() => {
      timer = undefined;
      listener();
    }, GATHER_MS);
  };
  life.onDestroy(() => clearTimeout(timer));
  events.subscribe('contactless:queue-changed', changed, life);
  events.subscribe('contactless:order-paid', changed, life);
  events.subscribe('contactless:status-update', changed, life);
  events.subscribe('contactless:update-orders', changed, life);
  events.subscribe('contactless:connected', changed, life);
}
