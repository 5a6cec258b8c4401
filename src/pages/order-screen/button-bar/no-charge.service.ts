import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { OrderTypeCode } from '../../../core/enumerations.ts';
import { Privilege } from '../../../core/privileges.ts';
import type { LedgerAccount } from '../../../core/records/master-data.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { sameId } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { num, round4 } from '../../../order/engine/amounts.ts';
import { isLive } from '../../../order/engine/line-facts.ts';
import type { OrderRecord, PaymentLine, SoldLine } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { paymentFactory } from '../../../order/order-arithmetic.ts';
import { HeldDishes } from '../../../services/order-actions/held-dishes.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { SaveQuestions } from './save-questions.service.ts';

/** Puts an order on a no-charge account. True: it is ready to be saved. False: its payments and type are as they were. */
@Injectable({ providedIn: 'root' })
export class NoChargeService {
  private readonly storage = inject(StorageService);
  private readonly orderOp = inject(OrderService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly saveQuestions = inject(SaveQuestions);
  private readonly heldDishes = inject(HeldDishes);
  private readonly common = new Common();

  /** Turns an order of another type into a no-charge order. */
  async convert(order: OrderRecord): Promise<boolean> {
    const account =
      this.isConvertible(order) &&
      (await this.confirmHeld(order)) &&
      (await this.confirmConversion()) &&
      (await this.pickAccount());
    if (!account) return false;
    const { generateReceiptNo } = order.guestdata;
    await this.saveQuestions.askGenerateReceiptNo(order, 1);
    if (!(await this.hasCredit(account, order)) || !(await this.addPayment(account, order))) {
      order.guestdata.generateReceiptNo = generateReceiptNo;
      return false;
    }
    Object.assign(order.guestdata, {
      nochargeaccount: account.cfaccountunkid,
      type: OrderTypeCode.NoCharge,
      ordertype: 'NOCHARGE',
      ordertypechanged: 1,
      updated: 1,
      modified_datetime: DateTimeUtil.getWorkingDateTimeString(),
    });
    return true;
  }

  /** Has the account of a no-charge order pay what is due. */
  async charge(order: OrderRecord): Promise<boolean> {
    if (!this.common.hasPrivilege(Privilege.noCharge) && this.givesMore(order))
      return this.failures.refusal(text('order.lbl_cannotcontinue'), text('order.lbl_nocharge_more'));
    const payment = order.paymentdata.findLast(isLive);
    const accountId = order.guestdata.nochargeaccount || payment?.cfaccountunkid;
    const account = this.accounts.find(({ cfaccountunkid }) => sameId(cfaccountunkid, accountId));
    if (!account)
      return this.failures.refusal(
        text('order.lbl_cannotcontinue'),
        text('order.lbl_choose_nocharge_account'),
      );
    if (!(await this.hasCredit(account, order)) || !(await this.confirmHeld(order))) return false;
    return payment ? this.raisePayment(account, order, payment) : this.addPayment(account, order);
  }

  private get accounts(): LedgerAccount[] {
    return this.storage.read('APP_NoChargeAccounts') ?? [];
  }

  /** Also where the dishes cost nothing. */
  private givesMore(order: OrderRecord): boolean {
    const isMore = ({ foliodetailunkid, quantity, oldquantity }: SoldLine) =>
      !foliodetailunkid || num(quantity) > num(oldquantity ?? quantity);
    const sold = order.orderdata.filter(isLive).flatMap((line) => [line, ...line.modifier.filter(isLive)]);
    return sold.some(isMore) || this.orderOp.calculateOrderAmount(order).baldue > 0;
  }

  /** The order is paid with this save, and nobody looks at it again. */
  private async confirmHeld(order: OrderRecord): Promise<boolean> {
    return !!(await unlessDismissed(this.heldDishes.confirmHeld(order)));
  }

  private isConvertible(order: OrderRecord): boolean {
    const title = text('order.lbl_cannotcontinue');
    const { baldue, finalTotal } = this.orderOp.calculateOrderAmount(order);
    if (order.guestdata.receiptno) return this.failures.refusal(title, text('order.lbl_settledorder'));
    if (baldue !== finalTotal) {
      return this.failures.refusal(
        title,
        'Payment for this order is already saved, please void them to continue!',
      );
    }
    return (
      this.accounts.length > 0 ||
      this.failures.refusal("Can't continue", 'No charge accounts not configured!')
    );
  }

  private confirmConversion(): Promise<boolean | undefined> {
    const question = `${text('front_common.lbl_cnf_nchrg')} <b>${text('order.lbl_nocharge')}</b>?`;
    return unlessDismissed(this.zqAlert.confirm(question, text('front_common.lbl_mrk_as_nochrg')));
  }

  private async pickAccount(): Promise<LedgerAccount | undefined> {
    const data = this.accounts.map((account) => ({
      id: account.cfaccountunkid,
      value: account.business_name,
      desc: account.name,
      account,
    }));
    const title = text('payment.lbl_select_account');
    return (await unlessDismissed(this.modalCtrl.pickOne({ title, data, withDescription: true })))?.account;
  }

  private async hasCredit(account: LedgerAccount, order: OrderRecord): Promise<boolean> {
    const check = async () => {
      await this.orderOp.canContinueNoCharge(account.cfaccountunkid);
      return account.creditlimit_type === 'NOLIMIT' || this.orderOp.checkCreditLimit(account, order);
    };
    return !!(await unlessDismissed(this.loader.during(check)));
  }

  private async addPayment(account: LedgerAccount, order: OrderRecord): Promise<boolean> {
    if (!(await this.askNoChargePin(account))) return false;
    const asGuest = await this.saveQuestions.confirm(text('common.lbl_savecityledgerasguest'));
    if (asGuest === undefined) return false;
    order.paymentdata.push(this.paymentOf(account, this.orderOp.calculateOrderAmount(order).baldue));
    if (asGuest)
      Object.assign(order.guestdata, {
        contractunkid: account.cfaccountunkid,
        updated: 1,
        contactupdated: 1,
      });
    return true;
  }

  private async raisePayment(
    account: LedgerAccount,
    order: OrderRecord,
    payment: PaymentLine,
  ): Promise<boolean> {
    const { baldue } = this.orderOp.calculateOrderAmount(order);
    if (baldue === 0 && !this.givesMore(order)) return true;
    if (!(await this.askNoChargePin(account))) return false;
    if (baldue === 0) return true;
    Object.assign(payment, {
      amount: round4(payment.amount + baldue),
      updated: 1,
      modified_time: DateTimeUtil.getWorkingDateTimeString(),
      modifiedBy: this.common.getUserID(),
    });
    order.guestdata.generateReceiptNo = 1;
    return true;
  }

  private paymentOf(account: LedgerAccount, amount: number): PaymentLine {
    const payment = paymentFactory.initPaymentObj({
      ...account,
      amount,
      type: 'cityledger',
      paymenttype: 'CITYLEDGER',
      paymentmethod: account.business_name,
      paymentremarks: 'nocharge',
      time: DateTimeUtil.getWorkingDateTimeString(),
      baldue: 0,
      exchangeamount: 0,
      exchangerate1: '',
      exchangerate2: '',
      jsondata: '',
    });
    return { ...payment, description: `No charge - Posted by ${this.common.getUserSetting().name}` };
  }

  private async askNoChargePin({ userpin }: LedgerAccount): Promise<boolean> {
    if (!userpin) return true;
    const typed = await this.zqAlert.askText({
      title: text('order.lbl_userpin'),
      name: 'userpin',
      id: 'nocharge-userpin',
      type: 'password',
      placeholder: text('order.lbl_enterpin'),
      cancel: text('front_common.lbl_cancel'),
      button: text('common.lbl1'),
    });
    const isRight = typed === String(userpin).trim();
    if (!isRight && typed !== undefined) this.zqAlert.showNotification(text('order.lbl_entervalidpin'));
    return isRight;
  }
}
