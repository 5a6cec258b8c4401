import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { later } from '../../core/later.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import type { StoredRecords } from '../../core/records/stored-records.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { Failures } from '../../ui/failures.ts';
import { entriesOf } from './contactless.rules.ts';
import type { QueueEntry } from './online-topics.ts';

const RIGHTS = { _getOrders: Privilege.dineIn, _getRoomOrders: Privilege.roomService };
type Reading = keyof typeof RIGHTS;

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** What this session has read last, and for which outlet. */
    waitingGuests: { outlet: Id } & Partial<Record<Reading, QueueEntry[]>>;
  }
}

/** What was read last, for a page that is opened again without a line, also after a reload. */
@Injectable({ providedIn: 'root' })
class LastReadings {
  private readonly storage = inject(StorageService);
  private readonly common = new Common();

  constructor() {
    inject(EventBus).subscribe(
      'contactless:status-update',
      ({ queueunkid }) => this.drop(queueunkid),
      inject(DestroyRef),
    );
  }

  get(reading: Reading): QueueEntry[] {
    return this.ofOutlet()[reading] ?? [];
  }

  set(reading: Reading, entries: QueueEntry[]): void {
    this.storage.add('waitingGuests', { ...this.ofOutlet(), [reading]: entries });
  }

  private ofOutlet(): StoredRecords['waitingGuests'] {
    const [outlet, last] = [this.common.getOutletID(), this.storage.get('waitingGuests')];
    return last && sameId(last.outlet, outlet) ? last : { outlet };
  }

  private drop(answered: string): void {
    for (const reading of Object.keys(RIGHTS) as Reading[])
      this.set(
        reading,
        this.get(reading).filter(({ queueunkid }) => !sameId(queueunkid, answered)),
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
    return last.get(read);
  };
}
