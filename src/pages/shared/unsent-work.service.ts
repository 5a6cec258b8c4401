/*
 * Keeps a shift's end or a day's close from passing over work that still waits on this terminal.
 * Both questions go through the same send: list what waits, try to deliver it behind the loader,
 * then list again. What is left decides whether the user is asked, with the order numbers and
 * payments named. The day's close has one more outcome: if anything was delivered, the close is
 * refused and the caller's figures are read again.
 */
import { inject, Injectable } from '@angular/core';
import { escapeHtml } from '../../core/html.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { text } from '../../core/texts/text.ts';
import { LedgerPayments } from '../../services/accounts/ledger-payments.service.ts';
import { LastSyncService } from '../../shell/session/last-sync.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';

type Closing = 'shiftEnd' | 'dayClose';

const QUESTIONS = {
  shiftEnd: { title: 'shiftmanagement.lbl_endshift', message: 'shiftmanagement.lbl_unsent_orders' },
  dayClose: { title: 'common.lbl_dayclose', message: 'dayclose.lbl_unsent_work' },
} as const;

const NOTICE_MS = 5000;

/** Orders and account payments that only this terminal has. A close sends them first, or names them. */
@Injectable({ providedIn: 'root' })
export class UnsentWork {
  private readonly syncService = inject(OrderSyncService);
  private readonly lastSyncService = inject(LastSyncService);
  private readonly ledgerPayments = inject(LedgerPayments);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);

  /** False when the user would rather wait. */
  async mayEndShift(): Promise<boolean> {
    return this.accepts('shiftEnd', (await this.send('shiftEnd')).left);
  }

  /** False also when something has arrived only now: what the user was shown of the day is read again. */
  async mayCloseDay(outlets: Id[], readAgain: () => unknown): Promise<boolean> {
    const { arrived, left } = await this.send('dayClose', outlets);
    // Only an unchanged day gets as far as the question. If some work arrived and some is left,
    // the answer is false without asking, and the next try starts from the shorter list.
    if (!arrived) return this.accepts('dayClose', left);
    this.zqAlert.showNotification(text('dayclose.lbl_work_arrived'), NOTICE_MS);
    await readAgain();
    return false;
  }

  /** What can't be sent is `left`. */
  async send(closing: Closing, outlets?: Id[]): Promise<{ arrived: boolean; left: string[] }> {
    const waiting = await this.waiting(outlets);
    if (!waiting.length) return { arrived: false, left: [] };
    await this.loader.during(async () => {
      await this.lastSyncService.run(closing);
      await this.ledgerPayments.settle();
    });
    const left = await this.waiting(outlets);
    // Judged by the counts alone: 3 waiting and 1 left is an arrival, 3 and 3 is none.
    return { arrived: left.length < waiting.length, left };
  }

  private async accepts(closing: Closing, left: string[]): Promise<boolean> {
    if (!left.length) return true;
    const { title, message } = QUESTIONS[closing];
    // The message is built as HTML, so the joined names are escaped before they go in.
    const question = {
      title: text(title),
      message: `${text(message)}<p class="data-value">${escapeHtml(left.join(', '))}</p>`,
      primaryButton: text(title),
      danger: true,
    };
    return !!(await unlessDismissed(this.zqAlert.askConfirmation(question)));
  }

  private async waiting(outlets?: Id[]): Promise<string[]> {
    const { order } = await this.syncService.getAllDateSyncOrderInfo();
    // Without outlets all orders count. An empty list of outlets matches no order.
    const numbers = order
      .filter(({ guestdata }) => !outlets || outlets.some((id) => sameId(id, guestdata.outletunkid)))
      .map(({ guestdata }) => guestdata.display_order_no);
    return [...numbers, ...this.ledgerPayments.unsent(outlets)];
  }
}
