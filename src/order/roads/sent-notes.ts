import { DestroyRef, inject } from '@angular/core';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { claimTab, THIS_TAB } from '../../core/this-tab.ts';
import { Failures } from '../../ui/failures.ts';
import { OWED_FOR_MS } from '../engine/kitchen.ts';
import { OrderPrinter } from '../ports.ts';

interface SentNote<Sent = unknown> {
  id: string;
  sent: Sent;
  outletunkid: string;
  /** The browser tab that looks after it. */
  tab: string;
  /** Milliseconds since 1970. */
  at: number;
}

interface NotedRecords {
  givenUpOrders: SentNote[];
  pendingVoids: SentNote[];
  guestAnswers: SentNote[];
  hubAnswers: SentNote[];
  owedReceipts: SentNote[];
  unheardOrders: SentNote[];
  printCounts: SentNote[];
}

declare module '../../core/records/stored-records.ts' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- It only adds these keys.
  interface KeptRecords extends NotedRecords {}
}

const RETRY_MS = 10_000;
/** For notes on which money hangs: a closing day, or a short holiday. */
export const MONEY_LASTS_MS = 7 * 24 * 60 * 60_000;
/** After so long, no request is still on its way. */
const MAY_ARRIVE_MS = 120_000;

/** How long ago a note was begun. */
export interface NoteAge {
  /** What isn't there by now has never arrived. */
  isOver: boolean;
  /** It needs no paper any more. */
  isLate: boolean;
  /** It has been refused for days. */
  isOld: boolean;
}

type SettleOne<Sent> = (sent: Sent, id: string, age: NoteAge) => Promise<boolean | undefined>;

/**
 * What is to be printed or told as soon as the back office has something, noted before that is sent. What a lost answer or a
 * dead page leaves is settled by this tab, or by the first that starts after it. Made where `inject` works.
 */
export class SentNotes<Sent> {
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly common = new Common();
  private readonly key: keyof NotedRecords;
  private readonly settleOne: SettleOne<Sent>;
  private readonly lastsMs: number;
  private readonly retryMs: number;
  /** When this page began them, by a clock that nobody sets. */
  private readonly begun = new Map<string, number>();
  /** What this page is sending or following up at the moment. */
  private readonly underWay = new Set<string>();
  private settling: Promise<void> = Promise.resolve();
  private next?: ReturnType<typeof setTimeout>;

  /**
   * `settleOne` prints what has arrived; false while that isn't there. It rejects when it can't tell, and gives undefined
   * when something is left to do.
   */
  constructor(
    key: keyof NotedRecords,
    settleOne: SettleOne<Sent>,
    { lastsMs = OWED_FOR_MS, retryMs = RETRY_MS } = {},
  ) {
    this.key = key;
    this.settleOne = settleOne;
    this.lastsMs = lastsMs;
    this.retryMs = retryMs;
    const life = inject(DestroyRef);
    const onNetwork = ({ data }: { data: string }) => data === 'online' && this.settle();
    inject(EventBus).subscribe('app:InternetStatus', onNetwork, life);
    life.onDestroy(() => clearTimeout(this.next));
  }

  /** Takes the place of an earlier note of this `id`. Resolves when it is on the disk, and the request may leave. */
  async begin(id: string, sent: Sent): Promise<void> {
    void claimTab(THIS_TAB);
    this.underWay.add(id);
    this.begun.set(id, performance.now());
    this.write({ id, sent, outletunkid: this.common.getOutletID(), tab: THIS_TAB, at: Date.now() });
    await this.storage.flush();
  }

  /** Goes on with what was noted, of which something has been done by now. */
  goOn(id: string, sent: Sent): void {
    this.underWay.add(id);
    const note = this.all.find((one) => one.id === id);
    if (note) this.write({ ...note, sent });
  }

  /** Nobody is at work on it any more: it waits to be settled. */
  leave(id: string): void {
    this.underWay.delete(id);
    this.settleLater();
  }

  end(id: string): void {
    this.underWay.delete(id);
    this.store(this.without(id));
  }

  isUnderWay(id: string): boolean {
    return this.underWay.has(id);
  }

  get ids(): string[] {
    return this.all.map(({ id }) => id);
  }

  find(id: string): Sent | undefined {
    return this.all.find((note) => note.id === id)?.sent;
  }

  /** Asks once after everything that waits, and goes on with that later. Never rejects. */
  settle(): Promise<void> {
    // One round after the other, or the kitchen would hear twice.
    return (this.settling = this.settling.then(async () => {
      if (this.internetService.online)
        for (const { id, tab } of this.owed) if (await claimTab(tab)) await this.askAfter(id);
      this.settleLater();
    }));
  }

  private async askAfter(id: string): Promise<void> {
    // As it is now: the user may have dealt with it meanwhile.
    const note = this.owed.find((one) => one.id === id);
    if (!note) return;
    const isSettled = await this.settlePrinting(note).catch(this.failures.log);
    const isTaken = this.all.find((one) => one.id === id)?.at !== note.at;
    const isLost = isSettled === false && this.ageOf(note).isOver;
    if (!isTaken && (isSettled || isLost)) this.end(id);
  }

  /** Once the printer is there, it has each ticket on record at once. Until then, nothing but the note outlives the page. */
  private async settlePrinting(note: SentNote<Sent>): Promise<boolean | undefined> {
    await this.orderPrinter.warmUp();
    return this.settleOne(note.sent, note.id, this.ageOf(note));
  }

  /** A timer that runs stays: in a rush, there is always one more to settle. */
  private settleLater(): void {
    if (!this.owed.length) return;
    this.next ??= setTimeout(() => {
      this.next = undefined;
      void this.settle();
    }, this.retryMs);
  }

  private get owed(): SentNote<Sent>[] {
    if (!this.storage.read('islogin')) return [];
    const outlet = this.common.getOutletID();
    return this.all.filter(({ id, outletunkid }) => !this.underWay.has(id) && sameId(outletunkid, outlet));
  }

  private write(note: SentNote<Sent>): void {
    this.store([...this.without(note.id), note]);
  }

  /** A full store costs the note, but must neither keep the request from leaving nor make it look failed. */
  private store(notes: SentNote<Sent>[]): void {
    this.failures.onlyLog(() => this.storage.add(this.key, notes));
  }

  private without(id: string): SentNote<Sent>[] {
    return this.all.filter((note) => note.id !== id);
  }

  private get all(): SentNote<Sent>[] {
    const notes = (this.storage.read(this.key) ?? []) as SentNote<Sent>[];
    return notes.filter((note) => this.msOf(note) < this.lastsMs);
  }

  private ageOf(note: SentNote): NoteAge {
    const ms = this.msOf(note);
    return { isOver: ms > MAY_ARRIVE_MS, isLate: ms > OWED_FOR_MS, isOld: ms > MONEY_LASTS_MS };
  }

  private msOf({ id, at }: SentNote): number {
    const begun = this.begun.get(id);
    return begun === undefined ? Date.now() - at : performance.now() - begun;
  }
}
