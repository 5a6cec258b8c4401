import { Common } from '../../core/common.ts';
import { later } from '../../core/later.ts';
import { Failures } from '../../ui/failures.ts';
import { entriesOf } from './contactless.rules.ts';
import type { QueueEntry } from './online-topics.ts';

/**
 * Reads the guests' waiting orders at the tables or in the rooms; after a failure it gives those that it
 * read last. An outlet without guest ordering loads nothing. Made where `inject` works.
 */
export function pendingOrders(read: '_getOrders' | '_getRoomOrders'): () => Promise<QueueEntry[]> {
  const cld = later(async () => (await import('./contactless-order.service.ts')).ContactlessOrderService);
  const { log } = new Failures('CONTACTLESS');
  let entries: QueueEntry[] = [];
  return async () => {
    if (!new Common().allowContactless()) return [];
    const reply = await cld()
      .then((service) => service[read]('PENDING'))
      .catch(log);
    return (entries = reply ? entriesOf(reply.data) : entries);
  };
}
