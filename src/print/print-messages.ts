import { inject, Injectable } from '@angular/core';
import { EventBus } from '../core/event-bus.ts';
import { Notices } from '../ui/alert/notices.ts';
import { Failures } from '../ui/failures.ts';
import { NotReached } from '../platform/printing/printer-bridge.ts';
import type { PrintJob } from './engine/routing.ts';
import type { Outcome } from './outcome.ts';

const NOTICE_MS = 7000;
const TEMPLATE_NAMES = {
  KOT: 'KOT',
  CAPTAIN: 'captain',
  GUESTCHECK: 'Guest Check',
  RECEIPT: 'Receipt',
  LABEL: 'label',
};

type Failed = Pick<PrintJob, 'devicename' | 'deviceip' | 'sender'>;

/** Tells why something wasn't printed: here, or on the terminal that sent it. */
@Injectable({ providedIn: 'root' })
export class PrintMessages {
  private readonly eventListener = inject(EventBus);
  private readonly notices = inject(Notices);
  private readonly failures = new Failures('PRINTING');
  /** The first is on the screen. */
  private readonly waiting: string[] = [];

  readonly log = this.failures.log;

  warn(message: string, sender?: string, title = 'Warning'): void {
    if (sender) this.eventListener.publish('cloudprint:cloudprint-response', { sender, message });
    else this.failures.tell(title, message);
  }

  noTemplate(kind: keyof typeof TEMPLATE_NAMES, sender?: string): void {
    this.warn(
      `Please configure ${TEMPLATE_NAMES[kind]} template on terminal. Otherwise the printing operation won't work properly.`,
      sender,
    );
  }

  /** A network printer may have no name but its address. */
  failed({ devicename, deviceip, sender }: Failed, reason: string, cause?: unknown): Outcome {
    const message = `${devicename || deviceip || 'Printer'}: ${reason}`;
    this.log(cause ?? message);
    this.notify(message);
    if (sender) this.warn(message, sender);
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
