import { inject, Injectable } from '@angular/core';
import { Common } from '../core/common.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { delay } from './delay.ts';
import type { PrintedOrder } from './engine/print-records.ts';

declare module '../core/records/stored-records.ts' {
  interface StoredRecords {
    ticketJournal: JournalEntry[];
  }
}

export interface JournalEntry {
  /** The same for the same news of the same order. */
  mark: string;
  /** Milliseconds since 1970. */
  at: number;
  /** A printer may have got it. */
  sent: boolean;
  /** Until the printers have answered. */
  owed?: { order: PrintedOrder; printOnCaptainPrinter: boolean; outlet: string };
}

/** A page that is being left fails its requests, and nobody reads the notice. */
const FAILURE_SEEN_MS = 3000;
const REMEMBERED = 30;
/** After so long, the kitchen has heard of the order some other way. */
const OWED_FOR_MS = 60 * 60_000;

/**
 * Keeps each kitchen ticket from the save until the printer's answer, so that it outlives a reload or a crash,
 * and remembers the last ones, so that the same ticket comes out a second time only as a reprint.
 */
@Injectable({ providedIn: 'root' })
export class TicketJournal {
  private readonly storage = inject(StorageService);
  private readonly common = new Common();
  private readonly underWay = new Set<string>();

  /** Nothing while the very same ticket is on its way. */
  owe(order: PrintedOrder, printOnCaptainPrinter: boolean): JournalEntry | undefined {
    const mark = markOf(order);
    if (this.underWay.has(mark)) return undefined;
    this.underWay.add(mark);
    const earlier = this.entries.find((entry) => entry.mark === mark);
    // The same items may well be moved to the same table twice.
    const sent = !!earlier?.sent && (!order.guestdata.transferMessage || !!earlier.owed);
    const owed = { order, printOnCaptainPrinter, outlet: this.common.getOutletID() };
    return this.store({ mark, at: earlier?.owed ? earlier.at : Date.now(), sent, owed });
  }

  /** `deliver` says whether every printer took it. */
  async send(entry: JournalEntry, deliver: () => Promise<boolean>): Promise<void> {
    this.store({ ...entry, sent: true });
    if (!(await deliver())) await delay(FAILURE_SEEN_MS);
    this.close(entry, { sent: true });
  }

  /** With `stillOwed` it waits for the next session. */
  close({ mark, at }: JournalEntry, outcome: { sent: boolean } | 'stillOwed'): void {
    this.underWay.delete(mark);
    if (outcome !== 'stillOwed') this.store({ mark, at, ...outcome });
  }

  /** What an earlier run has left of this outlet's tickets. */
  leftOver(): NonNullable<JournalEntry['owed']>[] {
    const entries = this.entries;
    this.write(entries);
    return entries.flatMap(({ owed }) => (owed?.outlet === this.common.getOutletID() ? [owed] : []));
  }

  private get entries(): JournalEntry[] {
    return (this.storage.read('ticketJournal') ?? []).filter(({ at }) => Date.now() - at < OWED_FOR_MS);
  }

  private store(entry: JournalEntry): JournalEntry {
    this.write([...this.entries.filter(({ mark }) => mark !== entry.mark), entry]);
    return entry;
  }

  private write(entries: JournalEntry[]): void {
    try {
      this.storage.add('ticketJournal', entries.slice(-REMEMBERED));
    } catch {
      // A full store must not keep the ticket from the kitchen.
    }
  }
}

function markOf({ guestdata, orderdata }: PrintedOrder): string {
  const lines = orderdata.map((line) => [
    [
      line.hash_code,
      line.itemorderid,
      line.quantity,
      line.addFlag,
      line.difference,
      line.void,
      line.hold,
      line.holdcourse,
    ],
    line.modifier.map((modifier) => [modifier.quantity, modifier.oldquantity, modifier.void]),
  ]);
  let sum = 0;
  for (const sign of JSON.stringify([guestdata.transferMessage, lines]))
    sum = (sum * 131 + sign.charCodeAt(0)) % 68_719_476_731;
  return `${guestdata.guestunkid} ${sum}`;
}
