import { DestroyRef, inject } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { readEntry } from './contactless.rules.ts';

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
  events.subscribe('contactless:new-notification', ({ data }) => readEntry(data) && changed(), life);
  events.subscribe('contactless:order-manipulated-notification', changed, life);
  events.subscribe('contactless:status-update', changed, life);
  events.subscribe('contactless:update-orders', changed, life);
  events.subscribe('contactless:connected', changed, life);
}
