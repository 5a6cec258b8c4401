import { inject, Injectable } from '@angular/core';
import { Common } from '../core/common.ts';
import { randomUuid } from '../core/identifiers.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { claimTab, THIS_TAB } from '../core/this-tab.ts';
import { isLive } from '../order/engine/line-facts.ts';
import type { BillKind } from './bill-kind.ts';
import type { OrderPrint } from './cloud-print.ts';
import { delay } from './delay.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import type { Outcome } from './outcome.ts';
import { isSameBill } from './printed-checks.ts';

declare module '../core/records/stored-records.ts' {
  interface KeptRecords {
    printJournal: JournalEntry[];
  }
}

export interface JournalEntry {
  /** The same for the same news of the same order. */
  mark: string;
  /** Milliseconds since 1970. */
  at: number;
  /** When it was new, if somebody has wanted it again since. */
  since?: number;
  /** Until every printer has it. */
  job?: OrderPrint;
  outlet?: string;
  tab?: string;
  /** By device. */
  got?: Partial<Record<string, Outcome>>;
  /** It was printed some time ago, for what is the same news: what comes now comes out marked. */
  isRepeat?: boolean;
  /** A bill that is in the order's counter by now: another attempt is no second print. */
  counted?: boolean;
  /** The user is asked what becomes of it. */
  failed?: boolean;
}

const LOOK_AGAIN_MS = 100;
const REMEMBERED = 500;
const MOST_WAITING = 60;
/** After so long, the kitchen may have heard of it some other way, so that nothing prints without a question. */
const PRINTS_BY_ITSELF_MS = 60 * 60_000;
const REMEMBERED_FOR_MS = 12 * PRINTS_BY_ITSELF_MS;

/**
 * Keeps each print of an order until its printers have it, so that it outlives a reload or a crash, and remembers
 * the last ones, so that the same news comes out a second time only with a mark.
 */
@Injectable({ providedIn: 'root' })
export class PrintJournal {
  private readonly storage = inject(StorageService);
  private readonly common = new Common();
  private readonly underWay = new Set<string>();

  /** News that `note` will be given once the printer has been loaded. */
  announce(job: OrderPrint): void {
    const entry = this.entryOf(job);
    if (!markOf(job) || this.underWay.has(entry.mark)) return;
    void claimTab(THIS_TAB);
    this.keep({ ...entry, tab: THIS_TAB });
  }

  /** Nothing while the very same news is on its way. */
  note(job: OrderPrint): JournalEntry | undefined {
    return this.begin(this.entryOf(job));
  }

  private entryOf(job: OrderPrint): JournalEntry {
    const mark = markOf(job);
    const earlier = mark ? this.entries.find((entry) => entry.mark === mark) : undefined;
    // The same items may well be moved to the same table twice.
    const isRepeat =
      !!job.printData.isRepeat ||
      (!!earlier && (!earlier.job || !!earlier.isRepeat) && !job.printData.guestdata.transferMessage);
    const owed = job.countsAs && this.findMissingBill(billOf(job));
    if (owed) this.write(this.without(owed));
    const same = owed?.job && isSameBill(owed.job.printData, job.printData) ? owed : undefined;
    return {
      got: (earlier ?? same)?.got,
      isRepeat,
      counted: owed?.counted,
      // The print server may have got the one that failed.
      mark: mark ?? same?.mark ?? randomUuid(),
      at: Date.now(),
      job,
      outlet: this.common.getOutletID(),
    };
  }

  /** Whether a bill of the order has been counted and never came out, so that the next one is no copy. */
  owesBill(kind: BillKind, order: string): boolean {
    return !!this.findMissingBill(billMark(kind, order))?.counted;
  }

  /** Notes how far it has come. */
  keep(entry: JournalEntry): JournalEntry {
    this.write([...this.without(entry), entry]);
    return entry;
  }

  /** Takes up a print that was left over. */
  begin(entry: JournalEntry): JournalEntry | undefined {
    if (this.underWay.has(entry.mark)) return undefined;
    this.underWay.add(entry.mark);
    void claimTab(THIS_TAB);
    return this.keep({ ...entry, tab: THIS_TAB, failed: undefined });
  }

  /** What the device has got by now. Resolves when that is on the disk. */
  mark(entry: JournalEntry, device: string, outcome: Outcome): Promise<void> {
    if (entry.got?.[device] !== outcome) {
      entry.got = { ...entry.got, [device]: outcome };
      this.keep(entry);
    }
    return this.storage.flush();
  }

  /** Resolves when it is on the disk. */
  saved(): Promise<void> {
    return this.storage.flush();
  }

  /** Resolves when nothing is on its way any more, or after `ms`. */
  async atRest(ms: number): Promise<void> {
    for (const end = Date.now() + ms; this.underWay.size && Date.now() < end;) await delay(LOOK_AGAIN_MS);
  }

  /** The print waits for the next session. */
  leave({ mark }: JournalEntry): void {
    this.underWay.delete(mark);
  }

  /**
   * For what is printed, in the hands of a device that has said so, or not needed. All else has `failed`, and the user
   * is asked. Only a mark is kept: of news, and of a bill that is still owed.
   */
  end(entry: JournalEntry, failed = false): void {
    const { mark, at, counted, got } = entry;
    const job = entry.job!;
    this.underWay.delete(mark);
    if (failed) return void this.keep({ ...entry, failed });
    const others = this.without(entry);
    if (counted && !hasComeOut(entry)) this.write([...others, { mark: billOf(job), at, counted, got }]);
    else if (markOf(job)) this.write([...others, { mark, at }]);
    else this.write(others);
    if (job.isReprint && hasComeOut(entry)) this.endFailed(job);
  }

  /** Somebody has had tickets printed anew: what has failed of the same dishes is no longer missing. */
  private endFailed({ type, printOnCaptainPrinter, printData: { guestdata, orderdata } }: OrderPrint): void {
    const heard = new Set(orderdata.map((line) => line.hash_code));
    for (const entry of this.leftOver) {
      const { type: failedType, printData } = entry.job!;
      const isSame = failedType === type && printData.guestdata.guestunkid === guestdata.guestunkid;
      const isHeard = printData.orderdata.every((line) => isLive(line) && heard.has(line.hash_code));
      if (entry.failed && isSame && isHeard && !printOnCaptainPrinter) this.end(entry);
    }
  }

  /** Takes over what tabs that are gone have left. */
  async inherit(): Promise<void> {
    for (const tab of new Set(this.entries.flatMap((entry) => (entry.job && entry.tab) || []))) {
      if (tab === THIS_TAB || !(await claimTab(tab))) continue;
      this.write(this.entries.map((entry) => (entry.tab === tab ? { ...entry, tab: THIS_TAB } : entry)));
    }
  }

  /** What waits of this outlet's prints, either to be printed or, with `failed`, for the user's answer. */
  get leftOver(): JournalEntry[] {
    const outlet = this.common.getOutletID();
    // A clock that has been put right may also have gone back.
    const isOld = ({ at }: JournalEntry) => Math.abs(Date.now() - at) > PRINTS_BY_ITSELF_MS;
    return this.entries
      .filter((entry) => entry.job && entry.outlet === outlet && entry.tab === THIS_TAB)
      .filter(({ mark }) => !this.underWay.has(mark))
      .map((entry) => ({ ...entry, failed: !!entry.failed || isOld(entry) }));
  }

  private findMissingBill(bill: string): JournalEntry | undefined {
    return this.entries.find(
      (entry) =>
        (entry.counted || entry.failed) &&
        !this.underWay.has(entry.mark) &&
        (entry.job ? billOf(entry.job) : entry.mark) === bill &&
        !hasComeOut(entry),
    );
  }

  /** What waits stays until it is answered, whatever the clock says by then. Only marks go by their age. */
  private get entries(): JournalEntry[] {
    const isYoung = ({ at }: JournalEntry) => Date.now() - at < REMEMBERED_FOR_MS;
    return (this.storage.read('printJournal') ?? []).filter((entry) => entry.job ?? isYoung(entry));
  }

  private without({ mark }: JournalEntry): JournalEntry[] {
    return this.entries.filter((entry) => entry.mark !== mark);
  }

  private write(entries: JournalEntry[]): void {
    const waiting = entries.filter(({ job }) => job).slice(-MOST_WAITING);
    const done = entries.filter(({ job }) => !job).slice(-REMEMBERED);
    try {
      this.storage.add('printJournal', [...done, ...waiting]);
    } catch {
      // A full store must not keep the ticket from the kitchen.
    }
  }
}

/** The print server may have printed it, and no longer knows. */
export const isForgotten = ({ at, since = at }: JournalEntry): boolean =>
  Date.now() - since > REMEMBERED_FOR_MS;

const hasComeOut = ({ got = {} }: JournalEntry): boolean => Object.values(got).includes('printed');

const billMark = (kind: BillKind | undefined, order: string): string => `${kind} ${order}`;

const billOf = ({ countsAs, printData }: OrderPrint): string =>
  billMark(countsAs, printData.guestdata.guestunkid);

/** Only news has one: whoever asks for a copy twice gets two. Another terminal may send the very same job again. */
function markOf({ type, isReprint, printData }: OrderPrint): string | undefined {
  if (printData.senderMark) return printData.senderMark;
  if (isReprint || type === 'guestCheck' || type === 'printReceipt') return undefined;
  return `${type} ${contentMark(printData)}`;
}

function contentMark({ guestdata, orderdata }: PrintedOrder): string {
  const lines = orderdata.map((line) => [
    [
      line.hash_code,
      line.itemorderid,
      line.quantity,
      line.addFlag,
      line.difference,
      line.void,
      line.canPrintVoidKOT,
    ],
    [line.hold, line.holdcourse, line.remark, line.heard],
    line.modifier.map((modifier) => [modifier.quantity, modifier.oldquantity, modifier.void]),
  ]);
  let sum = 0;
  for (const sign of JSON.stringify([guestdata.transferMessage, lines]))
    sum = (sum * 131 + sign.charCodeAt(0)) % 68_719_476_731;
  return `${guestdata.guestunkid} ${sum}`;
}
