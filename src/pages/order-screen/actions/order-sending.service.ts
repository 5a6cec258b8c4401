import { inject, Injectable } from '@angular/core';
import { mayHaveArrived, Refusal } from '../../../core/api/refusal.ts';
import { MAY_HAVE_ARRIVED } from '../../../core/sync/push-notes.ts';
import { text } from '../../../core/texts/text.ts';
import { GrownDiscounts } from '../../../order/discounts/grown-discounts.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { CutOffSaves } from '../../../order/roads/cut-off-saves.ts';
import { unsavedPayments } from '../../../services/order-actions/unsaved-orders.ts';
import { Failures } from '../../../ui/failures.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { OpenOrders } from '../open-orders/open-orders.service.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';
import { OrderPrints } from './order-prints.service.ts';
import { SaveStamp } from './save-stamp.service.ts';
import { type FinishAction, takeBackCorrection, takeBackQuickPay } from './saving.rules.ts';

export interface SentOrder {
  sent: OrderRecord;
  saved: OrderRecord;
}

/** Has an open order saved: stamped, stored on the device first, and left as it was when it is refused. */
@Injectable()
export class OrderSending {
  private readonly orderOp = inject(OrderService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('ORDERSCREEN');
  private readonly orders = inject(OpenOrders);
  private readonly prints = inject(OrderPrints);
  private readonly cutOffSaves = inject(CutOffSaves);
  private readonly saveStamp = inject(SaveStamp);
  private readonly grownDiscounts = inject(GrownDiscounts);

  /** Undefined when the order wasn't saved, which the user has then been told. */
  async save(entry: UnsavedOrderEntry, action: FinishAction): Promise<SentOrder | undefined> {
    const approval = action === 'saveOrder' && this.grownDiscounts.approveFree(entry.modified);
    if (approval && !(await unlessDismissed(approval))) return takeBackCorrection(entry);
    return this.loader.during(() => this.send(entry, action));
  }

  private async send(entry: UnsavedOrderEntry, action: FinishAction): Promise<SentOrder | undefined> {
    let failure: unknown;
    const { beforeCorrection } = entry;
    try {
      this.checkPayments(entry.modified);
      await this.saveStamp.stamp(entry);
      if (action !== 'saveOrder') entry.settling = action;
      entry.refused = false;
      // After a reload, whatever is sent now may have arrived.
      delete entry.beforeCorrection;
      // Should the application die from here on, the order comes back with its key, and its number stays taken.
      await this.orders.storeDurably();
      const sent = structuredClone(entry.modified);
      const isPrinterThere = this.prints.warmUp();
      const result = await this.orderOp.finishOrder([entry.modified]);
      // Until then, the order is all that a dying page would leave of its bill.
      await isPrinterThere;
      if (result.status === 'success') return { sent, saved: result.data };
      if (result.arrived) this.cutOffSaves.printArrived(sent, result.arrived, sent.pushed?.cutOff);
      // It has its answer now: an equal change at the back office is somebody else's.
      entry.modified.pushed = MAY_HAVE_ARRIVED;
      entry.attempted = undefined;
      entry.outdated = true;
      failure = new Refusal(text('order.lbl_outdated'), result);
    } catch (error) {
      failure = error;
    }
    entry.refused = failure instanceof Refusal && !mayHaveArrived(failure);
    if (action === 'quickPay' && !mayHaveArrived(failure)) takeBackQuickPay(entry);
    if (!mayHaveArrived(failure)) takeBackCorrection(Object.assign(entry, { beforeCorrection }));
    this.failures.reportUnsaved(failure);
    return undefined;
  }

  /** Payments wait on the order after a part payment or a refused save, and meanwhile it can shrink. */
  private checkPayments(order: OrderRecord): void {
    if (unsavedPayments(order).length && this.orderOp.calculateOrderAmount(order).baldue < 0)
      throw new Refusal(text('order.lbl_payments_exceed_total'));
  }
}
