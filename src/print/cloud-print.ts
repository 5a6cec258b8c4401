import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../core/common.ts';
import { printsViaCloud } from '../core/device/prints-via-cloud.ts';
import { EventBus } from '../core/event-bus.ts';
import { randomUuid } from '../core/identifiers.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { type Id, isOn, sameId } from '../core/records/values.ts';
import { text } from '../core/texts/text.ts';
import { within } from '../platform/printing/within.ts';
import type { BillKind } from './bill-kind.ts';
import { delay } from './delay.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import type { Asker } from './engine/routing.ts';
import { PrintMessages } from './print-messages.ts';

declare module '../core/records/stored-records.ts' {
  interface KeptRecords {
    /** The outlet's print server, once it has said of a job that it has it. */
    answeringPrintServer: Id;
  }
}

const FIRST_WAIT_MS = 800;
const LONGEST_WAIT_MS = 5000;
/** A decision that has told the user so itself. */
const NOT_ACTIVE = 'not active';
/** Begins what a print server says of a job that it has. The job's mark follows. */
const TAKEN = 'taken:';
const ANSWER_WAIT_MS = 6000;
const MISSED_AFTER_MS = 60_000;

export interface OrderPrint {
  type: 'kot' | 'captain' | 'guestCheck' | 'printReceipt' | 'checkers' | 'label';
  printData: PrintedOrder;
  /** A copy that somebody has asked for. */
  isReprint?: boolean;
  /** A first ticket goes to both kinds of printer, a copy to one of them. */
  printOnCaptainPrinter?: boolean;
  /** Of a bill. */
  countsAs?: BillKind;
}

/** Nothing prints it, but its mark comes back as a job's does. */
interface Greeting {
  type: 'greeting';
  printData: { guestdata: object };
}

/** What one terminal hands to the outlet's print server. By its mark both know it again. */
export type HandedPrint = (Greeting | { type: 'miniReport'; printData: string } | OrderPrint) & {
  mark?: string;
};

/** "dropped": the user has been told. "later": nobody is signed in at a terminal. */
export type PrintPlace = 'here' | 'handed over' | 'dropped' | 'later';

/** Whether this terminal prints a job itself. */
@Injectable({ providedIn: 'root' })
export class CloudPrint {
  private readonly eventListener = inject(EventBus);
  private readonly storage = inject(StorageService);
  private readonly messages = inject(PrintMessages);
  private readonly life = inject(DestroyRef);
  private readonly common = new Common();
  /** Jobs on their way, by their marks. */
  private readonly untaken = new Map<string, () => void>();
  /** Since when the print server has been there and left jobs without an answer. */
  private silentSince?: number;
  /** The print server that was last asked for an answer: `isOver` once that has come, or it seems to be one that gives none. */
  private greeted?: { server: Id; isOver: Promise<unknown> };

  constructor() {
    this.greet();
    this.eventListener.subscribe(
      'cloudprint:update-cloudprint-name',
      (notice) => {
        this.silentSince = undefined;
        if (typeof notice === 'object' && notice.status === 'active') this.greet();
        else this.greeted = undefined;
      },
      this.life,
    );
  }

  /**
   * The outlet has a print server, and this terminal doesn't print through it. One that was set up after the server
   * starts so.
   */
  get isSwitchedOff(): boolean {
    return !!this.server && !printsViaCloud(this.storage);
  }

  /** Another terminal that prints for the outlet. */
  private get server(): Id | undefined {
    const { terminalunkid, cloudserver_terminalunkid: server } = this.storage.read('selectedTerminal') ?? {};
    return this.common.isPeripheralMode() && server && !sameId(server, terminalunkid) ? server : undefined;
  }

  private get isAnswering(): boolean {
    const answering = this.storage.read('answeringPrintServer');
    return !!answering && sameId(answering, this.server);
  }

  /** Until the terminal is chosen, its printers aren't known either. */
  get isSignedOut(): boolean {
    return this.life.destroyed || !this.storage.read('islogin');
  }

  /**
   * Starts the decision, waits for it, and hands the job over if that is what it says. `isKnown`: the user has heard why
   * nothing prints.
   */
  async route(job: HandedPrint, asker: Asker, isKnown = false): Promise<PrintPlace> {
    const { sender } = asker;
    const decisions: Promise<unknown>[] = [];
    this.eventListener.publish('cloudprint:cloudprint-status', {
      isKnown,
      waitUntil: (one) => void decisions.push(one),
    });
    const decided = Promise.allSettled(decisions);
    await delay(FIRST_WAIT_MS);
    const results = await within(LONGEST_WAIT_MS, decided);
    if (this.isSignedOut) return 'later';

    // The first decision of a session may be late or fail, and a terminal without printers has no other place.
    const status: string | number | boolean =
      this.storage.read('cloudPrintStatus') ?? (!!this.server && printsViaCloud(this.storage));
    if (!status || (status as string) === '0') return 'here';
    // A job that came from another terminal isn't passed on: it could go round for ever.
    if (isOn(status) && !sender) {
      if (await this.handOver(job)) return 'handed over';
      if (this.isSignedOut) return 'later';
    }
    const isTold = isKnown || results?.some((one) => one.status === 'fulfilled' && one.value === NOT_ACTIVE);
    if (sender || !isTold)
      this.messages.warn(
        text('common.lbl_cloud_print_availablity_warning'),
        asker,
        text('front_common.lbl_warning'),
      );
    return 'dropped';
  }

  /** Tells the terminal that has handed over a job that it is here. */
  confirm(sender: string, mark: string): void {
    this.eventListener.publish('cloudprint:cloudprint-response', { sender, message: TAKEN + mark });
  }

  /** The mark of the job that the print server has, if that is what the message says. */
  readConfirmation(message: string): string | undefined {
    if (!message.startsWith(TAKEN)) return undefined;
    const mark = message.slice(TAKEN.length);
    this.silentSince = undefined;
    if (this.server) this.storage.add('answeringPrintServer', this.server);
    this.untaken.get(mark)?.();
    return mark;
  }

  /**
   * Whether the print server has the job. Older builds don't say so, and not every back office passes it on: of a
   * server that has never answered, it must do that the job was sent.
   */
  private async handOver(job: HandedPrint): Promise<boolean> {
    const sent = await this.send(job);
    if (!sent) return false;
    if (!this.isAnswering) await this.greeted?.isOver;
    const isTaken = !this.isAnswering || (await sent.taken);
    if (!isTaken) this.noteSilence();
    return isTaken;
  }

  /** Finds out whether the print server answers, before the first ticket depends on it. */
  private greet(): void {
    const { server } = this;
    if (this.isSignedOut || !server || this.isSwitchedOff || this.isAnswering) return;
    if (this.greeted?.server === server) return;
    const greeting = { type: 'greeting', printData: { guestdata: {} }, mark: randomUuid() } as const;
    const isOver = this.send(greeting)
      .then((sent) => (sent ? sent.taken : (this.greeted = undefined)))
      .catch(this.messages.log);
    this.greeted = { server, isOver };
  }

  /** Nothing when it wasn't sent. `taken`: the print server has said in time that it has it. */
  private async send(job: HandedPrint): Promise<{ taken: Promise<boolean> } | undefined> {
    const { mark = '' } = job;
    const sending: Promise<boolean>[] = [];
    const answer = new Promise<true>((resolve) => this.untaken.set(mark, () => resolve(true)));
    this.eventListener.publish('cloudprint:cloudprint-data', {
      ...job,
      waitUntil: (sent) => void sending.push(sent),
    });
    const isSent = !(await Promise.all(sending)).includes(false);
    const taken = within(isSent ? ANSWER_WAIT_MS : 0, answer).then((isTaken) => {
      this.untaken.delete(mark);
      return !!isTaken;
    });
    return isSent ? { taken } : undefined;
  }

  /** A terminal that has gone is missed within a minute. One that stays, and no longer answers, has an older build now. */
  private noteSilence(): void {
    this.silentSince ??= Date.now();
    if (Date.now() - this.silentSince > MISSED_AFTER_MS) this.storage.remove('answeringPrintServer');
  }
}
