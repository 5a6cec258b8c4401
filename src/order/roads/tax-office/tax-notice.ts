import { inject, Injectable } from '@angular/core';
import { fiscalPrinters } from '../../../core/device/tells-tax-office.ts';
import { text } from '../../../core/texts/text.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import type { Notice } from '../../../ui/alert/notices.ts';
import type { OrderRecord } from '../../engine/order-record.ts';
import { namesOf } from '../../engine/stored-ids.ts';

/** The notice must stay small. */
const NAMED = 5;

interface Question {
  words: string;
  answered: (isYes: boolean) => unknown;
}

/** All orders here have been stored, so this is their id. */
const keyOf = (order: OrderRecord) => namesOf(order)[0];

export const numberOf = ({ guestdata }: OrderRecord): string => `#${guestdata.display_order_no}`;

/**
 * The one notice about what the tax office hasn't heard, in the dock, where it covers nobody's work: it asks after the paper
 * of one voucher after the other, and names the orders that wait.
 */
@Injectable({ providedIn: 'root' })
export class TaxNotice {
  private readonly zqAlert = inject(AlertService);
  private readonly questions = new Map<string, Question>();
  /** The orders' numbers. */
  private readonly waiting = new Map<string, string>();
  /** Some of them haven't been named yet. */
  private hasNews = false;
  private shown?: { notice: Notice; question?: Question };

  ask(order: OrderRecord, words: string, answered: Question['answered']): void {
    const key = keyOf(order);
    this.waiting.delete(key);
    // A second tap, while the notice goes, is none.
    const answer = (isYes: boolean) => this.questions.get(key) === question && answered(isYes);
    const question = { words, answered: answer };
    if (!this.questions.has(key)) this.questions.set(key, question);
    this.renew();
  }

  takeBack(order: OrderRecord): void {
    if (!this.questions.delete(keyOf(order))) return;
    // They are told next. Whatever then still waits is named again.
    this.waiting.clear();
    this.renew();
  }

  /** `isLater` once the user may have read it, and closed the notice. */
  nameWaiting(order: OrderRecord, isLater: boolean): void {
    if (isLater && this.waiting.has(keyOf(order))) return;
    this.waiting.set(keyOf(order), numberOf(order));
    this.hasNews = true;
    this.renew();
  }

  endWaiting(order: OrderRecord): void {
    if (this.waiting.delete(keyOf(order))) this.renew();
  }

  /** What is shown is rewritten; only with other buttons, another notice takes its place. */
  private renew(): void {
    const [question] = this.questions.values();
    const isWanted = question || (this.waiting.size > 0 && (this.hasNews || this.shown));
    if (this.shown && isWanted && this.shown.question === question) {
      this.hasNews = false;
      return this.shown.notice.setMessage(this.wordsFor(question));
    }
    if (this.shown) return void this.shown.notice.dismiss();
    if (!isWanted) return;
    this.hasNews = false;
    const notice = question
      ? this.zqAlert.askInPassing(this.wordsFor(question), question.answered)
      : this.zqAlert.showNotificationWithButton(this.wordsFor(), 'OK', false);
    this.shown = { notice, question };
    void notice.present();
    void notice.onDidDismiss().then(() => {
      this.shown = undefined;
      this.renew();
    });
  }

  private wordsFor(question?: Question): string {
    const numbers = [...this.waiting.values()];
    const more = numbers.splice(NAMED).length;
    const orders = numbers.join(', ') + (more ? ` +${more}` : '');
    if (question)
      return orders ? `${question.words}\n${text('order.lbl_fiscal_waiting')} ${orders}` : question.words;
    const failed = fiscalPrinters().length
      ? 'Fiscal receipt could not be printed.'
      : text('order.lbl_invoice_not_sent');
    return `${failed} ${orders}`;
  }
}
