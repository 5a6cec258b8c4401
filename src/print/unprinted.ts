import { inject, Injectable } from '@angular/core';
import type { ToastOptions } from '@ionic/angular';
import { text } from '../core/texts/text.ts';
import { orderName } from '../order/engine/order-name.ts';
import { type Notice, Notices } from '../ui/alert/notices.ts';
import { type JournalEntry, PrintJournal } from './print-journal.ts';

/** The one notice of the orders that have not printed. It stays until it is answered, also after a reload. */
@Injectable({ providedIn: 'root' })
export class Unprinted {
  private readonly notices = inject(Notices);
  private readonly journal = inject(PrintJournal);
  private notice?: Notice;
  private words = '';

  /** Lists what has failed by now in this outlet, in the user's language. `print` gets all of it, if that is wanted. */
  show(print: (entries: JournalEntry[]) => void): void {
    const options = this.describe(print);
    const words = JSON.stringify(options) ?? '';
    if (words === this.words) return;
    this.words = words;
    void this.notice?.dismiss();
    this.notice = options && this.notices.createStaying(options, false);
    void this.notice?.present();
  }

  private describe(print: (entries: JournalEntry[]) => void): ToastOptions | undefined {
    const orders = new Set(this.failed.map(({ job }) => orderName(job!.printData.guestdata)));
    if (!orders.size) return undefined;
    const answer = (act: (entries: JournalEntry[]) => void) => () => {
      act(this.failed);
      this.show(print);
    };
    const drop = (entries: JournalEntry[]) => entries.forEach((entry) => this.journal.end(entry));
    return {
      header: text('order.lbl_not_printed'),
      message: [...orders].join(', '),
      buttons: [
        { text: text('order.lbl_print_not_needed'), handler: answer(drop) },
        { text: text('order.lbl_print_now'), handler: answer(print) },
      ],
    };
  }

  private get failed(): JournalEntry[] {
    return this.journal.leftOver.filter((entry) => entry.failed);
  }
}
