import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { escapeHtml } from '../../../core/html.ts';
import { Privilege } from '../../../core/privileges.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { text } from '../../../core/texts/text.ts';
import { roundTo } from '../../../order/engine/amounts.ts';
import type { Bit, OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { unsavedPayments } from '../../../services/order-actions/unsaved-orders.ts';
import { CashCorrection } from '../../../services/settlement/cash-correction.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { correctCash, takeBackCorrection } from '../actions/saving.rules.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';

/** What may have to be said or asked before any order is saved. */
@Injectable({ providedIn: 'root' })
export class SaveQuestions {
  private readonly storage = inject(StorageService);
  private readonly orderOp = inject(OrderService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly cashCorrection = inject(CashCorrection);
  private readonly common = new Common();

  /** True when the outlet has moved on to another working date: the user has been told and must be logged out. */
  async warnIfBackDated(): Promise<boolean> {
    const backDated = await this.loader.during(() => this.orderOp.checkSystemDate());
    if (!backDated || !this.storage.read('islogin')) return false;
    await this.zqAlert.awaitPrompt(
      text('common.lbl_dayclose'),
      `<b>${escapeHtml(this.common.getUserSetting().name)}</b> ${text('common.lbl_systemon_backdate')}`,
      [],
      [{ text: text('shiftmanagement.lbl_logout') }],
    );
    return true;
  }

  /** A save closes an order whose payments more than cover it, as after a void: nobody would think of the rest. */
  async mayKeepSurplus(entry: UnsavedOrderEntry): Promise<boolean> {
    const { modified: order } = entry;
    // Its account pays what the order costs by then.
    if (order.guestdata.ordertype === 'NOCHARGE') return true;
    takeBackCorrection(entry);
    // With a new payment the save is refused.
    if (unsavedPayments(order).length || this.surplusOf(order) <= 0) return true;
    const corrected = await unlessDismissed(this.cashCorrection.of(order, entry.original));
    const surplus = this.surplusOf(corrected ?? order);
    if (surplus > 0) {
      const mayVoid = this.common.hasPrivilege(Privilege.voidSettlement);
      const question = text(mayVoid ? 'order.lbl_paid_too_much' : 'order.lbl_paid_too_much_manager');
      if (!(await this.confirm(`<b>${this.common.toFixDecimal(surplus)}</b><br>${question}`))) return false;
    }
    if (corrected) correctCash(entry, corrected);
    return true;
  }

  private surplusOf(order: OrderRecord): number {
    const { baldue, totalPaid } = this.orderOp.calculateOrderAmount(order);
    return totalPaid ? -roundTo(baldue, this.common.getCurDigitsAfterDecimal()) : 0;
  }

  /** A paid order gets its receipt number. Of any other with nothing due, the user decides in place of `wanted`. */
  async askGenerateReceiptNo(order: OrderRecord, wanted: Bit): Promise<void> {
    const { baldue, totalPaid } = this.orderOp.calculateOrderAmount(order);
    const { receiptno, ordertype } = order.guestdata;
    if (totalPaid && baldue <= 0 && !receiptno && ordertype !== 'NOCHARGE') wanted = 1;
    else if (baldue === 0 && !receiptno) {
      // A payment whose save has failed has asked for the number already.
      if (totalPaid && order.guestdata.generateReceiptNo) return;
      wanted = (await this.confirm(text('front_common.lbl_zeroamountreceipt'))) ? 1 : 0;
    }
    // A recalled order may lack the field, and writing 0 would make it a changed one.
    if (wanted || order.guestdata.generateReceiptNo) order.guestdata.generateReceiptNo = wanted;
  }

  /** Undefined when the question was closed without an answer. */
  confirm(message: string): Promise<boolean | undefined> {
    return unlessDismissed(this.zqAlert.confirm(message, undefined, { orNo: true }));
  }
}
