import { inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { unlessLeft } from '../../platform/page-left.ts';

export type Reversal = 'refund' | 'cashback' | 'chargevoid' | 'accountpaymentvoid' | 'accountchargevoid';
/** The postings that are remembered with them: they go out before their order, which may then be refused. */
type Remembered = Reversal | 'roomcharge' | 'accountcharge' | 'accountpayment' | 'leftout';

/** A retry follows within the day; older entries only fill the store. */
const REMEMBERED = 500;
/** It has left, and no answer has come. */
const UNANSWERED = '?';
/** The same, and the user has read that. */
const READ = '??';
/** It has yet to be carried out. */
const OWED = '!';

/** A payment line, or what else a hotel knows by an id. */
interface Reversed {
  hash_code: number | string;
}

/** Without an answer it may have been carried out, so it isn't sent again. */
export class NeverAnswered extends Refusal {}

const keyOf = (kind: Remembered, payment: Reversed) => `${kind} ${payment.hash_code} `;

/**
 * Money goes back before the order is saved or voided, and that may still fail. This remembers what has
 * gone back, beyond a restart and a logout, so that a second attempt doesn't give it back twice.
 */
@Injectable({ providedIn: 'root' })
export class Reversals {
  private readonly storage = inject(StorageService);

  /** An answer has come that says so. */
  isDone(kind: Remembered, payment: Reversed): boolean {
    return this.answerTo(kind, payment) !== undefined;
  }

  /** Nobody knows whether it has been carried out. */
  isUnanswered(kind: Remembered, payment: Reversed): boolean {
    return this.isUnread(kind, payment) || this.isRead(kind, payment);
  }

  /** The same, and the user has yet to read it. */
  isUnread(kind: Remembered, payment: Reversed): boolean {
    return this.entryOf(kind, payment) === UNANSWERED;
  }

  /** The same, and the user has read it. */
  isRead(kind: Remembered, payment: Reversed): boolean {
    return this.entryOf(kind, payment) === READ;
  }

  isOwed(kind: Remembered, payment: Reversed): boolean {
    return this.entryOf(kind, payment) === OWED;
  }

  /** A later save has to carry it out, unless that has been tried without an answer. */
  owe(kind: Remembered, payment: Reversed): void {
    if (!this.isUnanswered(kind, payment)) this.remember(kind, payment, OWED);
  }

  noteRead(kind: Remembered, payment: Reversed): void {
    if (this.isUnread(kind, payment)) this.remember(kind, payment, READ);
  }

  remember(kind: Remembered, payment: Reversed, answer = ''): void {
    this.forget(kind, payment);
    this.storage.add('reversed-payments', [...this.done, keyOf(kind, payment) + answer].slice(-REMEMBERED));
  }

  forget(kind: Remembered, payment: Reversed): void {
    const key = keyOf(kind, payment);
    this.storage.add(
      'reversed-payments',
      this.done.filter((entry) => !entry.startsWith(key)),
    );
  }

  /**
   * Has `send` carry it out, unless that has been done, and gives the answer. It is noted before it leaves: whatever
   * becomes of the answer or of this page, it never leaves twice. Then this rejects with `sentence`.
   */
  async once(
    kind: Remembered,
    payment: Reversed,
    send: () => Promise<string>,
    sentence = text('payment.lbl_reversal_unanswered'),
  ): Promise<string> {
    const [earlier, isLost] = [this.answerTo(kind, payment), this.isUnanswered(kind, payment)];
    if (earlier !== undefined) return earlier;
    this.remember(kind, payment, UNANSWERED);
    if (isLost) throw new NeverAnswered(sentence);
    await this.storage.flush();
    try {
      const answer = await unlessLeft(send());
      this.remember(kind, payment, answer);
      return answer;
    } catch (failure) {
      if (isUnanswered(failure)) throw new NeverAnswered(sentence, failure);
      this.forget(kind, payment);
      throw failure;
    }
  }

  /** Undefined where none has come. */
  answerTo(kind: Remembered, payment: Reversed): string | undefined {
    const entry = this.entryOf(kind, payment);
    return entry === OWED || this.isUnanswered(kind, payment) ? undefined : entry;
  }

  private entryOf(kind: Remembered, payment: Reversed): string | undefined {
    const key = keyOf(kind, payment);
    return this.done.find((entry) => entry.startsWith(key))?.slice(key.length);
  }

  private get done(): string[] {
    return this.storage.read('reversed-payments') ?? [];
  }
}
