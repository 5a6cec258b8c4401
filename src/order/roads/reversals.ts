import { inject, Injectable } from '@angular/core';
import { isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';

export type Reversal = 'refund' | 'chargevoid' | 'accountpaymentvoid' | 'accountchargevoid';
/** The one posting that is remembered with them: the synchronisation may send it from another copy. */
type Remembered = Reversal | 'accountpayment';

/** A retry follows within the day; older entries only fill the store. */
const REMEMBERED = 500;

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

  isDone(kind: Reversal, payment: Reversed): boolean {
    return this.answerTo(kind, payment) !== undefined;
  }

  /** Undefined while it has not been carried out. */
  answerTo(kind: Remembered, payment: Reversed): string | undefined {
    const key = keyOf(kind, payment);
    return this.done.find((entry) => entry.startsWith(key))?.slice(key.length);
  }

  remember(kind: Remembered, payment: Reversed, answer = ''): void {
    this.storage.add('reversed-payments', [...this.done, keyOf(kind, payment) + answer].slice(-REMEMBERED));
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

  private get done(): string[] {
    return this.storage.read('reversed-payments') ?? [];
  }
}
