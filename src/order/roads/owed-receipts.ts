import { inject, Injectable } from '@angular/core';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { OrderPrinter } from '../ports.ts';
import { newPayments } from './save.rules.ts';
import { SentNotes } from './sent-notes.ts';

/** Receipts for payments that are taken over a list: should the page die meanwhile, no order screen brings them back. */
@Injectable({ providedIn: 'root' })
export class OwedReceipts {
  private readonly storedCopies = inject(StoredCopies);
  private readonly orderPrinter = inject(OrderPrinter);
  /** By client key. */
  private readonly notes = new SentNotes<OrderRecord>('owedReceipts', (paid) => this.printIfPaid(paid));

  /** Saves the paid order with `save`, and has `print` hand its receipt to the printer. */
  async sendNoted<Saved>(
    paid: OrderRecord,
    save: () => Promise<Saved>,
    print: (saved: Saved) => Promise<void>,
  ): Promise<void> {
    const id = paid.guestdata.guestunkid;
    await this.notes.begin(id, structuredClone(paid));
    try {
      const saved = await save();
      void print(saved).finally(() => this.notes.end(id));
    } catch (failure) {
      this.notes.end(id);
      throw failure;
    }
  }

  settle(): Promise<void> {
    return this.notes.settle();
  }

  private async printIfPaid(sent: OrderRecord): Promise<boolean> {
    const [stored] = await this.storedCopies.of([sent]);
    const codes = stored?.paymentdata.filter(isLive).map(({ hash_code }) => hash_code);
    const isPaid = newPayments(sent).every(({ hash_code }) => codes?.includes(hash_code));
    if (stored && isPaid) this.orderPrinter.printingWrapper('settleOrder', stored, true);
    return isPaid;
  }
}
