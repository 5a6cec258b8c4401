import { inject, Injectable } from '@angular/core';
import { text } from '../core/texts/text.ts';
import { type Notice, Notices } from '../ui/alert/notices.ts';
import { type JournalEntry, PrintJournal } from './print-journal.ts';

/** The one notice of the orders that have not printed. It stays until it is answered, also after a reload. */
@Injectable({ providedIn: 'root' })
export class Unprinted {
  private readonly notices = inject(Notices);
  private readonly journal = inject(PrintJournal);
  private notice?: Notice;

  /** Lists what has failed by now. `print` gets all of it, if the user wants that. */
  show(print: (entries: JournalEntry[]) => void): void {
    const orders = new Set(this.failed.map(({ job }) => nameOf(job!.printData.guestdata)));
    if (!orders.size) return;
    const message = [...orders].join(', ');
    if (this.notice) return this.notice.setMessage(message);
    const answer = (wanted: boolean) => () => {
      const entries = this.failed;
      this.notice = undefined;
      if (wanted) print(entries);
      else for (const entry of entries) this.journal.end(entry);
    };
    this.notice = this.notices.createStaying(
      {
        header: text('order.lbl_not_printed'),
        message,
        buttons: [
          { text: text('order.lbl_print_not_needed'), handler: answer(false) },
          { text: text('front_common.lbl_print'), handler: answer(true) },
        ],
      },
      false,
    );
    void this.notice.present();
  }

  private get failed(): JournalEntry[] {
    return this.journal.leftOver.filter((entry) => entry.failed);
  }
}

/** As the waiter knows it. */
function nameOf({
  display_order_no,
  table_name,
}: {
  display_order_no?: string;
  table_name?: string;
}): string {
  return [display_order_no, table_name && `(${table_name})`].filter(Boolean).join(' ');
}
