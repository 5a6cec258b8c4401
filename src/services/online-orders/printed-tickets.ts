import { DestroyRef, inject } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Numeric, sameId } from '../../core/records/values.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { OWED_FOR_MS } from '../../order/engine/kitchen.ts';
import { Failures } from '../../ui/failures.ts';

interface PrintedTicket {
  ref_id: Numeric;
  tab: string;
  /** Milliseconds since 1970. */
  at: number;
}

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    printedHubTickets: PrintedTicket[];
  }
}

/**
 * The marketplaces' orders that this terminal has sent to the kitchen: when one is cancelled soon after, this terminal
 * tells the kitchen. Made where `inject` works.
 */
export class PrintedTickets {
  private readonly storage = inject(StorageService);
  private readonly log = new Failures('DELIVERYMANAGER').log;
  private readonly recall: (ref_id: Numeric) => Promise<(() => void) | undefined>;

  /** `recall` gives what takes the ticket back, if the order has been cancelled. */
  constructor(recall: PrintedTickets['recall']) {
    this.recall = recall;
    const [events, life] = [inject(EventBus), inject(DestroyRef)];
    events.subscribe('morvel:status-update', ({ ref_id }) => this.look(ref_id), life);
    events.subscribe('morvel:connected', () => this.look(''), life);
  }

  note(ref_id: Numeric): void {
    this.storage.add('printedHubTickets', [
      ...this.without(ref_id),
      { ref_id, tab: THIS_TAB, at: Date.now() },
    ]);
  }

  /** Without an id, any of them may have been cancelled. */
  private async look(changed: Numeric): Promise<void> {
    for (const { ref_id, tab } of this.recent) {
      if ((changed && !sameId(changed, ref_id)) || !(await claimTab(tab))) continue;
      const takeBack = await this.recall(ref_id).catch(this.log);
      // Another notice may have been faster.
      if (!takeBack || !this.recent.some((ticket) => sameId(ticket.ref_id, ref_id))) continue;
      this.storage.add('printedHubTickets', this.without(ref_id));
      takeBack();
    }
  }

  private without(ref_id: Numeric): PrintedTicket[] {
    return this.recent.filter((ticket) => !sameId(ticket.ref_id, ref_id));
  }

  private get recent(): PrintedTicket[] {
    const tickets = this.storage.read('printedHubTickets') ?? [];
    return tickets.filter(({ at }) => Date.now() - at < OWED_FOR_MS);
  }
}
