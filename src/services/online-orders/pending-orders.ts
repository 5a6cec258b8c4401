import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { Privilege } from '../../core/privileges.ts';
import { sameId } from '../../core/records/values.ts';
import { Failures } from '../../ui/failures.ts';
import { entriesOf } from './contactless.rules.ts';
import type { QueueEntry } from './online-topics.ts';

const RIGHTS = { _getOrders: Privilege.dineIn, _getRoomOrders: Privilege.roomService };
type Reading = keyof typeof RIGHTS;

/** What was read last, for a page that is opened again without a line. */
@Injectable({ providedIn: 'root' })
class LastReadings extends Map<Reading, QueueEntry[]> {
  constructor() {
    super();
    const [events, life] = [inject(EventBus), inject(DestroyRef)];
    // Also published when the user has changed the outlet.
    events.subscribe('user:loggedin', () => this.clear(), life);
    events.subscribe('contactless:status-update', ({ queueunkid }) => this.drop(queueunkid), life);
  }

  private drop(answered: string): void {
    for (const [reading, entries] of this)
      this.set(
        reading,
        entries.filter(({ queueunkid }) => !sameId(queueunkid, answered)),
      );
  }
}

/**
 * Reads the guests' waiting orders at the tables or in the rooms; after a failure it gives those that the
 * session read last. An outlet without guest ordering loads nothing. Made where `inject` works.
 */
export function pendingOrders(read: Reading): () => Promise<QueueEntry[]> {
  const cld = later(async () => (await import('./contactless-order.service.ts')).ContactlessOrderService);
  const last = inject(LastReadings);
  const { log } = new Failures('CONTACTLESS');
  return async () => {
    if (!new Common().allowContactless(RIGHTS[read])) return [];
    const reply = await cld()
      .then((service) => service[read]('PENDING'))
      .catch(log);
    if (reply) last.set(read, entriesOf(reply.data));
    return last.get(read) ?? [];
  };
}
