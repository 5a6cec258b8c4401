import { DestroyRef, inject } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Numeric, sameId } from '../../core/records/values.ts';
import { tellsTaxOffice } from '../../core/device/tells-tax-office.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { OWED_FOR_MS } from '../../order/engine/kitchen.ts';
import { Failures } from '../../ui/failures.ts';

export interface PrintedTicket {
  ref_id: Numeric;
  /** The version before noted none. */
  outletunkid?: string;
  tab: string;
  /** Milliseconds since 1970. */
  at: number;
}

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    printedHubTickets: PrintedTicket[];
  }
}

/** A sale that is told to the tax office is taken back whenever its customer cancels, if the day lasts that long. */
const SOLD_FOR_MS = 24 * 60 * 60_000;
const RETRY_MS = 10_000;
/** Of another outlet's orders, the hub doesn't tell. */
const ELSEWHERE_MS = 60_000;

/**
 * The marketplaces' orders that this terminal has sent to the kitchen or told the tax office of: when one is cancelled,
 * this terminal tells them. Made where `inject` works.
 */
export class PrintedTickets {
  private readonly storage = inject(StorageService);
  private readonly log = new Failures('DELIVERYMANAGER').log;
  private readonly common = new Common();
  private readonly recall: (ticket: PrintedTicket) => Promise<((isCooking: boolean) => void) | undefined>;
  /** Of which the back office has yet to say whether they stand. */
  private readonly unread = new Map<string, ReturnType<typeof setTimeout>>();

  /** `recall` gives what takes the order back, if it has been cancelled. */
  constructor(recall: PrintedTickets['recall']) {
    this.recall = recall;
    const [events, life] = [inject(EventBus), inject(DestroyRef)];
    events.subscribe('morvel:order-changed', (ref_id = '') => this.look(ref_id), life);
    events.subscribe('morvel:connected', () => this.look(''), life);
    events.subscribe('user:loggedin', () => this.lookElsewhere(), life);
    this.lookElsewhere();
    life.onDestroy(() => this.unread.forEach((retry) => clearTimeout(retry)));
  }

  note(ref_id: Numeric): void {
    this.storage.add('printedHubTickets', [
      ...this.without(ref_id),
      { ref_id, outletunkid: this.common.getOutletID(), tab: THIS_TAB, at: Date.now() },
    ]);
  }

  /** Without an id, any of them may have been cancelled. */
  private async look(changed: Numeric): Promise<void> {
    if (!changed) this.forgetOld();
    for (const ticket of this.standing) {
      const { ref_id, tab, at } = ticket;
      const isElsewhere = this.isElsewhere(ticket);
      // Its sale is taken back once the terminal works there again.
      if (isElsewhere && !isCooking(at)) continue;
      if ((changed && !sameId(changed, ref_id)) || !(await claimTab(tab))) continue;
      const takeBack = await this.recall(ticket).catch((failure: unknown) => {
        this.log(failure);
        this.lookLater(ref_id);
      });
      if (!takeBack && isElsewhere) this.lookLater(ref_id, ELSEWHERE_MS);
      // Another notice may have been faster.
      if (!takeBack || !this.standing.some((one) => sameId(one.ref_id, ref_id))) continue;
      const told = isElsewhere ? [{ ...ticket, at: at - OWED_FOR_MS }] : [];
      this.storage.add('printedHubTickets', [...this.without(ref_id), ...told]);
      this.forgetOld();
      takeBack(isCooking(at));
    }
  }

  private lookElsewhere(): void {
    this.forgetOld();
    for (const ticket of this.standing) if (this.isElsewhere(ticket)) void this.look(ticket.ref_id);
  }

  /** They would have every later user listen to the hub. */
  private forgetOld(): void {
    if (this.storage.read('printedHubTickets')?.length) this.storage.add('printedHubTickets', this.standing);
  }

  /** The next session looks after them all. */
  private lookLater(ref_id: Numeric, ms = RETRY_MS): void {
    clearTimeout(this.unread.get(String(ref_id)));
    const retry = setTimeout(() => this.storage.read('islogin') && this.look(ref_id), ms);
    this.unread.set(String(ref_id), retry);
  }

  private isElsewhere({ outletunkid }: PrintedTicket): boolean {
    return !!outletunkid && !sameId(outletunkid, this.common.getOutletID());
  }

  private without(ref_id: Numeric): PrintedTicket[] {
    return this.standing.filter((ticket) => !sameId(ticket.ref_id, ref_id));
  }

  private get standing(): PrintedTicket[] {
    const tickets = this.storage.read('printedHubTickets') ?? [];
    return tickets.filter(({ at }) => isCooking(at) || (tellsTaxOffice() && Date.now() - at < SOLD_FOR_MS));
  }
}

const isCooking = (at: number) => Date.now() - at < OWED_FOR_MS;
