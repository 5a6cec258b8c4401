import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { escapeHtml } from '../../../core/html.ts';
import { Privilege } from '../../../core/privileges.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isOn } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { num, roundTo } from '../../../order/engine/amounts.ts';
import { isLive } from '../../../order/engine/line-facts.ts';
import type { Bit, OrderRecord, PaymentLine } from '../../../order/engine/order-record.ts';
import { kindOf } from '../../../order/engine/settlement/tenders.ts';
import { OrderService } from '../../../order/order.service.ts';
import { unsavedPayments } from '../../../services/order-actions/unsaved-orders.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import type { UnsavedOrderEntry } from '../order-screen.types.ts';

/** What may have to be said or asked before any order is saved. */
@Injectable({ providedIn: 'root' })
export class SaveQuestions {
  private readonly storage = inject(StorageService);
  private readonly orderOp = inject(OrderService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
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
  async mayKeepSurplus({ modified: order, original }: UnsavedOrderEntry): Promise<boolean> {
    // With a new payment the save is refused.
    if (unsavedPayments(order).length) return true;
    const surplus = this.surplusOf(order);
    const before = structuredClone(original);
    if (isCashSpentAgain(this.surplusOf(before) - Math.max(surplus, 0), order, before)) {
      void this.zqAlert.showAlertMessage(text('order.lbl_cannotcontinue'), text('order.lbl_surplus_spent'));
      return false;
    }
    if (surplus <= 0) return true;
    const mayVoid = this.common.hasPrivilege(Privilege.voidSettlement);
    const question = text(mayVoid ? 'order.lbl_paid_too_much' : 'order.lbl_paid_too_much_manager');
    if (!(await this.confirm(`<b>${this.common.toFixDecimal(surplus)}</b><br>${question}`))) return false;
    // What was too much before has been dealt with at that time.
    this.tellOfCash(order, surplus - Math.max(this.surplusOf(before), 0));
    if (!order.guestdata.receiptno) order.guestdata.generateReceiptNo = 1;
    return true;
  }

  private surplusOf(order: OrderRecord): number {
    const { baldue, totalPaid } = this.orderOp.calculateOrderAmount(order);
    return totalPaid ? -roundTo(baldue, this.common.getCurDigitsAfterDecimal()) : 0;
  }

  /** The payment stands as it was booked, so only a movement of the shift explains what leaves the drawer. */
  private tellOfCash({ paymentdata }: OrderRecord, surplus: number): void {
    const cash = cashOf(paymentdata);
    const back = Math.min(surplus, sumOf(cash));
    if (back <= 0) return;
    const hint = isOn(this.common.getUserSetting().shiftEnable) ? text('order.lbl_enter_pay_out') : '';
    const message = `<b>${this.common.toFixDecimal(back)}</b><br>${hint}`;
    this.orderOp.openCashDrawer(cash);
    void this.zqAlert.showAlertMessage(text('order.lbl_give_cash_back'), message);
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

const cashOf = (payments: PaymentLine[]): PaymentLine[] =>
  payments.filter((payment) => isLive(payment) && kindOf(payment) === 'CASH');

const sumOf = (payments: PaymentLine[]): number => payments.reduce((sum, { amount }) => sum + num(amount), 0);

/** What was paid too much has left the drawer, though its payment stands: it can't pay for what comes later. */
function isCashSpentAgain(spent: number, order: OrderRecord, before: OrderRecord): boolean {
  const cash = sumOf(cashOf(order.paymentdata));
  return spent > 0 && cash > 0 && cash === sumOf(cashOf(before.paymentdata));
}
