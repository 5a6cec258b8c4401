import { inject, Injectable } from '@angular/core';
import { isUnanswered, mayHaveArrived } from '../../core/api/refusal.ts';
import { tellsTaxOffice } from '../../core/device/tells-tax-office.ts';
import { StoredCopies } from '../../core/sync/stored-copies.service.ts';
import { num } from '../engine/amounts.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { awaitsCharge } from '../engine/settlement/account-trail.ts';
import { isNewPayment } from '../engine/payment-facts.ts';
import { OrderPrinter } from '../ports.ts';
import { OutsideBooks } from './outside-books.ts';
import { PrintCounts } from './print-counts.ts';
import { MONEY_LASTS_MS, SentNotes } from './sent-notes.ts';

/** "by switch": where the terminal prints receipts by itself. */
export type Receipt = 'wanted' | 'by switch' | 'none';

interface Settlement {
  orders: OrderRecord[];
  receipt: Receipt;
}

/**
 * Receipts for payments that are taken over a list or by a gateway, and the hotel's and the tax office's share in them:
 * should the page die meanwhile, no order screen brings them back.
 */
@Injectable({ providedIn: 'root' })
export class OwedReceipts {
  private readonly storedCopies = inject(StoredCopies);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly outsideBooks = inject(OutsideBooks);
  private readonly printCounts = inject(PrintCounts);
  /** By client key. */
  private readonly notes = new SentNotes<Settlement>(
    'owedReceipts',
    (settlement, _, { isLate }) => this.isPaid(isLate ? { ...settlement, receipt: 'none' } : settlement),
    { lastsMs: MONEY_LASTS_MS },
  );

  /** Has `save` send the paid orders. Without `print`, it has told nobody of them, which is left to `settle`. */
  async sendNoted<Saved>(
    settlement: Settlement,
    save: () => Promise<Saved>,
    print?: (saved: Saved) => void,
  ): Promise<Saved> {
    const id = settlement.orders.map(({ guestdata }) => guestdata.guestunkid).join();
    await this.notes.begin(id, structuredClone(settlement));
    try {
      const saved = await save();
      print?.(saved);
      if (print) this.notes.end(id);
      else this.notes.leave(id);
      return saved;
    } catch (failure) {
      if (isUnanswered(failure) || mayHaveArrived(failure)) this.notes.leave(id);
      else this.notes.end(id);
      throw failure;
    }
  }

  /** The order screen has closed an order of which nobody knows whether it was saved, and so paid. */
  async giveUp(order: OrderRecord): Promise<void> {
    if (!order.paymentdata.some(isNewPayment)) return;
    const id = order.guestdata.guestunkid;
    await this.notes.begin(id, { orders: [structuredClone(order)], receipt: 'by switch' });
    this.notes.leave(id);
    await this.settle();
  }

  settle(): Promise<void> {
    return this.notes.settle();
  }

  print(order: OrderRecord, receipt: Receipt): void {
    if (receipt !== 'none') this.orderPrinter.printingWrapper('settleOrder', order, receipt === 'wanted');
  }

  private async isPaid({ orders, receipt }: Settlement): Promise<boolean> {
    const isChargeDue = orders.some(({ paymentdata }) => paymentdata.some(awaitsCharge));
    if (receipt === 'none' && !tellsTaxOffice() && !isChargeDue) return true;
    const copies = await this.storedCopies.of(orders);
    const paid = orders.flatMap((sent, index) => {
      const stored = copies[index];
      const codes = stored?.paymentdata.filter(isLive).map(({ hash_code }) => hash_code);
      const isThere = sent.paymentdata
        .filter(isNewPayment)
        .every(({ hash_code }) => codes?.includes(hash_code));
      return stored && isThere ? { stored, receipts: num(sent.guestdata.receipt_print_counter) } : [];
    });
    for (const { stored, receipts } of paid) {
      if (receipt !== 'none') await this.printCounts.countAnewUnlessPrinted(stored, receipts);
      this.print(await this.outsideBooks.afterPayment(stored), receipt);
    }
    return paid.length === orders.length;
  }
}
