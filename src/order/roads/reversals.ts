import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import type { PaymentLine } from '../engine/order-record.ts';

export type Reversal = 'refund' | 'chargevoid' | 'accountpaymentvoid' | 'accountchargevoid';
/** The one posting that is remembered with them: the synchronisation may send it from another copy. */
type Remembered = Reversal | 'accountpayment';

/** A retry follows within the day; older entries only fill the store. */
const REMEMBERED = 500;

const keyOf = (kind: Remembered, payment: PaymentLine) => `${kind} ${payment.hash_code} `;

/**
 * Money goes back before the order is saved or voided, and that may still fail. This remembers what has
 * gone back, beyond a restart and a logout, so that a second attempt doesn't give it back twice.
 */
@Injectable({ providedIn: 'root' })
export class Reversals {
  private readonly storage = inject(StorageService);

  isDone(kind: Reversal, payment: PaymentLine): boolean {
    return this.answerTo(kind, payment) !== undefined;
  }

  /** Undefined while it has not been carried out. */
  answerTo(kind: Remembered, payment: PaymentLine): string | undefined {
    const key = keyOf(kind, payment);
    return this.done.find((entry) => entry.startsWith(key))?.slice(key.length);
  }

  remember(kind: Remembered, payment: PaymentLine, answer = ''): void {
    this.storage.add('reversed-payments', [...this.done, keyOf(kind, payment) + answer].slice(-REMEMBERED));
  }

  private get done(): string[] {
    return this.storage.read('reversed-payments') ?? [];
  }
}
