import { inject, Injectable } from '@angular/core';
import { EventBus } from '../core/event-bus.ts';
import { Notices } from '../ui/alert/notices.ts';
import { Failures } from '../ui/failures.ts';
import { NotReached } from '../platform/printing/printer-bridge.ts';
import type { Asker, PrintJob } from './engine/routing.ts';
import type { Outcome } from './outcome.ts';

const NOTICE_MS = 7000;
/** What a user misses, by the kind of print. */
export const UNPRINTED: Partial<Record<string, string>> = {
  KOT: 'The kitchen ticket',
  CAPTAIN: "The captain's ticket",
  CHECKERS: 'The ticket for the pass',
  GUESTCHECK: 'The guest check',
  RECEIPT: 'The receipt',
  LABEL: 'The label',
  MINIREPORT: 'The report',
};
const TEMPLATE_NAMES = {
  KOT: 'KOT',
  CAPTAIN: 'captain',
  GUESTCHECK: 'Guest Check',
  RECEIPT: 'Receipt',
  LABEL: 'label',
};

type Failed = Pick<PrintJob, 'devicename' | 'deviceip'> & Asker;

/** Tells why something wasn't printed: here, or on the terminal that sent it. */
@Injectable({ providedIn: 'root' })
export class PrintMessages {
  private readonly eventListener = inject(EventBus);
  private readonly notices = inject(Notices);
  private readonly failures = new Failures('PRINTING');
  /** The first is on the screen. */
  private readonly waiting: string[] = [];

  readonly log = this.failures.log;

  warn(message: string, { sender, orderName }: Asker = {}, title = 'Warning'): void {
    if (!sender) return this.failures.tell(title, message);
    const named = orderName ? `${orderName}: ${message}` : message;
    this.eventListener.publish('cloudprint:cloudprint-response', { sender, message: named });
  }

  noTemplate(kind: keyof typeof TEMPLATE_NAMES, asker: Asker): void {
    this.warn(
      `Please configure ${TEMPLATE_NAMES[kind]} template on terminal. Otherwise the printing operation won't work properly.`,
      asker,
    );
  }

  /** The dishes have a place in the kitchen for which this terminal has no printer, or none for that order type. */
  noPrinter(dishes: string[], asker: Asker): void {
    this.warn(`No printer for: ${dishes.join(', ')}`, asker);
  }

  notThroughServer(kind: keyof typeof TEMPLATE_NAMES): true {
    this.warn(
      `${UNPRINTED[kind]} was not printed. This terminal has no printer of its own, and "Active Cloud Print" is off in its Peripheral Settings.`,
    );
    return true;
  }

  /** A network printer may have no name but its address. */
  failed({ devicename, deviceip, ...asker }: Failed, reason: string, cause?: unknown): Outcome {
    const message = `${devicename || deviceip || 'Printer'}: ${reason}`;
    this.log(cause ?? message);
    this.notify(message);
    if (asker.sender) this.warn(message, asker);
    return cause instanceof NotReached ? 'not printed' : 'perhaps';
  }

  /** Notices follow one another, so that none hides the one before it. */
  notify(message: string): void {
    if (this.waiting.includes(message, 1)) return;
    if (this.waiting.push(message) === 1) void this.showWaiting();
  }

  private async showWaiting(): Promise<void> {
    for (; this.waiting.length; this.waiting.shift()) {
      await this.notices.flash(this.waiting[0], NOTICE_MS).catch(this.log);
    }
  }
}
