import { inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { unlessLeft } from '../../platform/page-left.ts';

export type Reversal = 'refund' | 'cashback' | 'chargevoid' | 'accountpaymentvoid' | 'accountchargevoid';
/** The postings that are remembered with them: they go out before their order, which may then be refused. */
type Remembered = Reversal | 'roomcharge' | 'accountcharge' | 'accountpayment';

/** A retry follows within the day; older entries only fill the store. */
const REMEMBERED = 500;
/** No answer has come, and nobody has been told of that. */
const ON_ITS_WAY = '?';
/** It has yet to be carried out. */
const OWED = '!';

/** A payment line, or what else a hotel knows by an id. */
interface Reversed {
  hash_code: number | string;
}

const keyOf = (kind: Remembered, payment: Reversed) => `${kind} ${payment.hash_code} `;

/**
 * Money goes back before the order is saved or voided, and that may still fail. This remembers what has
 * gone back, beyond a restart and a logout, so that a second attempt doesn't give it back twice.
 */
@Injectable({ providedIn: 'root' })
export class Reversals {
  private readonly storage = inject(StorageService);

  isDone(kind: Remembered, payment: Reversed): boolean {
    return this.answerTo(kind, payment) !== undefined;
  }

  isOwed(kind: Remembered, payment: Reversed): boolean {
    return this.entryOf(kind, payment) === OWED;
  }

  /** A later save has to carry it out. */
  owe(kind: Remembered, payment: Reversed): void {
    this.remember(kind, payment, OWED);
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

  /** A request without an answer counts as carried out, and is refused with a sentence that says so. */
  async neverTwice<Reply>(
    kind: Remembered,
    payment: Reversed,
    request: Promise<Reply>,
    sentence = text('payment.lbl_reversal_unanswered'),
  ): Promise<Reply> {
    try {
      return await request;
    } catch (error) {
      if (!isUnanswered(error)) throw error;
      this.remember(kind, payment);
      throw new Refusal(sentence, error);
    }
  }

  /**
   * The same for what gets an answer that must be kept, and is noted before it leaves: after a reload, too, the first
   * attempt is refused with that sentence. Gives the answer to whichever request was carried out, '' if none came.
   */
  async once(kind: Remembered, payment: Reversed, send: () => Promise<string>): Promise<string> {
    const earlier = this.answerTo(kind, payment);
    if (earlier === ON_ITS_WAY) {
      this.remember(kind, payment);
      throw new Refusal(text('payment.lbl_reversal_unanswered'));
    }
    if (earlier !== undefined) return earlier;
    this.remember(kind, payment, ON_ITS_WAY);
    await this.storage.flush();
    try {
      const answer = await this.neverTwice(kind, payment, unlessLeft(send()));
      this.remember(kind, payment, answer);
      return answer;
    } catch (failure) {
      if (this.answerTo(kind, payment) === ON_ITS_WAY) this.forget(kind, payment);
      throw failure;
    }
  }

  /** Undefined while it has not been carried out. */
  answerTo(kind: Remembered, payment: Reversed): string | undefined {
    const entry = this.entryOf(kind, payment);
    return entry === OWED ? undefined : entry;
  }

  private entryOf(kind: Remembered, payment: Reversed): string | undefined {
    const key = keyOf(kind, payment);
    return this.done.find((entry) => entry.startsWith(key))?.slice(key.length);
  }

  private get done(): string[] {
    return this.storage.read('reversed-payments') ?? [];
  }
}
