import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { Failures } from '../../ui/failures.ts';
import { round4 } from '../engine/amounts.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { isTakenHere, isVoidedHere } from '../engine/payment-facts.ts';
import { takenIn, withSign } from '../engine/settlement/exchange.ts';
import { kindOf } from '../engine/settlement/tenders.ts';
import { FollowUps } from './follow-ups.ts';
import { Reversals } from './reversals.ts';

/** What the drawer's count no longer expects in it. Cards and rooms have been paid back by themselves. */
@Injectable({ providedIn: 'root' })
export class CashBack {
  private readonly storage = inject(StorageService);
  private readonly reversals = inject(Reversals);
  private readonly followUps = inject(FollowUps);
  private readonly failures = new Failures('ORDEROPERATION');

  /** `orders` are as they stood before the void. */
  afterVoid(orders: readonly OrderRecord[]): void {
    this.tell(orders.map((order) => ({ order, back: order.paymentdata.filter(isLive), taken: [] })));
  }

  /**
   * Of payments that were voided before the save, less what has been paid in cash instead. The drawer opens once for what
   * goes back and what was taken.
   */
  afterSave(order: OrderRecord): void {
    // Kept on the device, the order names them again at its next save.
    const back = order.paymentdata.filter(
      (line) => isVoidedHere(line) && !this.reversals.isDone('cashback', line),
    );
    for (const line of back) this.reversals.remember('cashback', line);
    this.tell([{ order, back, taken: order.paymentdata.filter(isTakenHere) }]);
  }

  private tell(changes: { order: OrderRecord; back: PaymentLine[]; taken: PaymentLine[] }[]): void {
    const owed = changes
      .map(({ order, back, taken }) => ({
        back: back.filter(isCash),
        sums: this.sumsOf(back.filter(isCash), taken.filter(isLive).filter(isCash)),
        name: order.guestdata.display_order_no,
      }))
      .filter(({ sums }) => sums.length);
    const amounts = owed.map(({ name, sums }) => `${name}: ${sums.join(' + ')}`);
    if (owed.length) this.failures.tell(text('order.lbl_give_cash_back'), amounts.join(', '));
    this.followUps.openCashDrawer([
      ...changes.flatMap(({ taken }) => taken),
      ...owed.flatMap(({ back }) => back),
    ]);
  }

  private sumsOf(back: PaymentLine[], taken: PaymentLine[]): string[] {
    return Object.values(this.storage.read('APP_currency') ?? {}).flatMap((currency) => {
      const sumOf = (lines: PaymentLine[]) => lines.reduce((sum, line) => sum + takenIn(currency, line), 0);
      const sum = round4(sumOf(back) - sumOf(taken));
      return sum > 0 ? withSign(sum, currency) : [];
    });
  }
}

const isCash = (payment: PaymentLine): boolean => kindOf(payment) === 'CASH';
