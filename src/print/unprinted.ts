import { inject, Injectable } from '@angular/core';
import type { ToastOptions } from '@ionic/angular';
import { StorageService } from '../core/records/storage.service.ts';
import { text } from '../core/texts/text.ts';
import { orderName } from '../order/engine/order-name.ts';
import { type Notice, Notices } from '../ui/alert/notices.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import { type JournalEntry, PrintJournal } from './print-journal.ts';

type Print = (entries: JournalEntry[]) => void;

/**
 * The notices of the orders that have not printed. One stays until it is answered, also after a reload; the other, of
 * what prints by itself after the next login, until then.
 */
@Injectable({ providedIn: 'root' })
export class Unprinted {
  private readonly notices = inject(Notices);
  private readonly journal = inject(PrintJournal);
  private readonly storage = inject(StorageService);
  private readonly shown = new Map<string, { words: string; notice?: Notice }>();

  /** Lists what is missing by now in this outlet, in the user's language. `print` gets what has failed, if that is wanted. */
  show(print: Print): void {
    this.renew('failed', this.describeFailed(print));
    this.renew('put off', this.describePutOff());
  }

  /** Whoever sees an order join the others has heard why nothing prints, and goes on with the next one. */
  wouldGrowBy({ guestdata }: PrintedOrder): boolean {
    const listed = this.failed.map(({ job }) => orderName(job!.printData.guestdata));
    return listed.length > 0 && !listed.includes(orderName(guestdata));
  }

  private renew(kind: string, options?: ToastOptions): void {
    const words = JSON.stringify(options) ?? '';
    const before = this.shown.get(kind);
    if (words === (before?.words ?? '')) return;
    void before?.notice?.dismiss();
    const notice = options && this.notices.createStaying(options, false);
    this.shown.set(kind, { words, notice });
    void notice?.present();
  }

  private describeFailed(print: Print): ToastOptions | undefined {
    const message = namesOf(this.failed);
    if (!message) return undefined;
    const answer = (act: Print) => () => {
      act(this.failed);
      this.show(print);
    };
    const drop = (entries: JournalEntry[]) => entries.forEach((entry) => this.journal.end(entry));
    // It is wanted now, however old it is.
    const printNow = (entries: JournalEntry[]) =>
      print(entries.map((entry) => ({ ...entry, since: entry.since ?? entry.at, at: Date.now() })));
    return {
      header: text('order.lbl_not_printed'),
      message,
      buttons: [
        { text: text('order.lbl_print_not_needed'), handler: answer(drop) },
        { text: text('order.lbl_print_now'), handler: answer(printNow) },
      ],
    };
  }

  private describePutOff(): ToastOptions | undefined {
    if (this.storage.read('islogin')) return undefined;
    const orders = namesOf(this.journal.leftOver.filter((entry) => !entry.failed));
    return orders
      ? {
          header: text('order.lbl_not_printed'),
          message: `${orders}: ${text('order.lbl_prints_after_login')}`,
        }
      : undefined;
  }

  private get failed(): JournalEntry[] {
    return this.journal.leftOver.filter((entry) => entry.failed);
  }
}

const namesOf = (entries: JournalEntry[]): string =>
  [...new Set(entries.map(({ job }) => orderName(job!.printData.guestdata)))].join(', ');
