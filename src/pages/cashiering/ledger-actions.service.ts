import { inject, Injectable } from '@angular/core';
import { accepted, isFailure, Refusal } from '../../core/api/refusal.ts';
import { endsSession } from '../../core/api/token-interceptor.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, sameId } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { AccountLookupService } from '../../order/api/account-lookup.service.ts';
import type { AccountTransaction, CashieringRow } from '../../order/api/account-records.ts';
import { num } from '../../order/engine/amounts.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { HotelRequests } from '../../order/roads/hotel/hotel-requests.ts';
import { InventoryPrintService } from '../../services/inventory/inventory-print.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures, failureText } from '../../ui/failures.ts';
import { escapeHtml } from '../../ui/html.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { PayInOutComponent } from '../pay-in-out/pay-in-out.component.ts';
import { amountAndCharges, hotelVoidOf, isVoidable } from './cashiering.rules.ts';

export interface LedgerAccountChoice {
  id: Id;
  value: string;
  account_code?: string;
}

/** What the ledger does with its ticked rows. True means that the list must be read again. */
@Injectable({ providedIn: 'root' })
export class LedgerActions {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly accountService = inject(AccountLookupService);
  private readonly accountCharges = inject(AccountCharges);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('CASHERING');
  private readonly common = new Common();

  /** The hotel would refuse a second void of these, should ours have failed after it. */
  private readonly voidedAtHotel = new Set<Id>();

  async enterPayment(
    template_type: AccountTransaction['template_type'],
    account: LedgerAccountChoice,
    rows: CashieringRow[],
  ): Promise<boolean> {
    if (!this.internetService.checkOnline()) return false;
    const { amount, chargeid } = amountAndCharges(rows);
    const data = { trantype: text('payment.lbl6'), amount, account_code: account.account_code, chargeid };
    const entered = await unlessDismissed(this.modalCtrl.openSmallModal(PayInOutComponent, { data }));
    if (!entered) return false;
    const transaction: AccountTransaction = {
      setdate: entered.setdate,
      contractunkid: account.id,
      currencyunkid: entered.currencyunkid,
      crdb: template_type === 'receivable' ? '0' : '1',
      exchangerate1: entered.exchangerate1,
      exchangerate2: entered.exchangerate2,
      format: 'Y-m-d',
      masterunkid: entered.masterunkid ?? '',
      mastertypeunkid: entered.mastertypeunkid ?? '',
      cheque: entered.cheque ?? '',
      comment: entered.remarks,
      amount: entered.currencyamount,
      baseamount: entered.baseamount,
      userunkid: this.common.getUserID() ?? '',
      chargeid,
      outletunkid: this.common.getOutletID(),
      template_type,
    };
    await this.store(transaction, account.value);
    return true;
  }

  async voidTransaction(rows: CashieringRow[]): Promise<boolean> {
    const refuse = (reason: TextKey) =>
      this.failures.refusal(text('accountlookup.lbl_warning'), text(reason));
    if (!this.internetService.checkOnline()) return false;
    if (!rows.length) return refuse('accountlookup.lbl_selectonerecord');
    if (!rows.every(isVoidable)) return refuse('accountlookup.lbl_cannotvoidposting');
    const question = {
      title: text('accountlookup.lbl_voidtransactionheader'),
      message: text('accountlookup.lbl_voidtransaction'),
      primaryButton: 'Void',
      danger: true,
    };
    if (!(await this.zqAlert.askConfirmation(question))) return false;
    const free = await this.loader.during(() =>
      Promise.all(rows.map((row) => this.voidPMSAccountposting(row))),
    );
    const ids = rows.filter((_, index) => free[index]).map(({ foliodetailunkid }) => foliodetailunkid);
    if (!ids.length) return false;
    const done = await this.failures.attempt(async () =>
      accepted(await this.accountService.voidTransactions(ids), 'Success'),
    );
    if (done) this.zqAlert.showNotification('Record voided !');
    return true;
  }

  async printTransaction({ foliodetailunkid, Credit }: CashieringRow): Promise<void> {
    if (!this.internetService.checkOnline()) return;
    const key = num(Credit) > 0 ? 'receivable_template' : 'payable_template';
    const reply = await this.failures.attempt(() => this.accountService.gettemplateunkid(key));
    if (reply) await this.invPrint.printPaymentReceipt(foliodetailunkid, reply.templateunkid ?? '');
  }

  /** The money has changed hands and the hotel knows, so the same record is offered until it is stored. */
  private async store(transaction: AccountTransaction, account: string, isRetry = false): Promise<void> {
    try {
      const reply = await this.loader.during(() => this.accountService.addTransaction(transaction));
      if (reply?.status !== 'Duplicate') accepted(reply, 'Success');
      else if (!isRetry) return this.zqAlert.showNotification('Dublicate record found...');
    } catch (failure) {
      if (!isFailure(failure)) throw failure;
      this.failures.log(failure);
      const message = failureText(failure, 'The payment was not saved.');
      const isOver = endsSession(failure instanceof Refusal ? failure.reply : failure.error);
      const retry = await this.askToRetry(isOver ? undefined : message, `${account}, ${transaction.amount}`);
      return retry ? this.store(transaction, account, true) : undefined;
    }
    const tenders = Object.values(this.storage.read('APP_paymenttype') ?? {});
    const tender = tenders.find(({ linkmasterunkid }) => sameId(linkmasterunkid, transaction.masterunkid));
    if (isOn(tender?.shouldopencashdrawer)) this.failures.onlyLog(() => this.orderPrinter.openCashDrawer());
  }

  /** The end of a session takes the question away. It comes back after the next login, and says what it is about. */
  private async askToRetry(message: string | undefined, payment: string): Promise<boolean> {
    const question = { title: 'Error', message: escapeHtml(message ?? ''), primaryButton: 'Retry' };
    const answer = message && (await unlessDismissed(this.zqAlert.askConfirmation(question)));
    if (typeof answer === 'boolean') return answer;
    await new Promise<void>((resolve) => {
      const stopListening = this.eventListener.subscribe('user:loggedin', () => {
        stopListening();
        resolve();
      });
    });
    return this.askToRetry(`The payment was not saved. ${payment}`, payment);
  }

  /** Whether the row may be voided here: the hotel has taken it back, or never knew of it. */
  private async voidPMSAccountposting(row: CashieringRow): Promise<boolean> {
    const request = this.accountCharges.isConfigured && hotelVoidOf(row, this.common.getOutletID());
    if (!request || this.voidedAtHotel.has(row.foliodetailunkid)) return true;
    try {
      if (request === 'unreadable') throw new Refusal('');
      accepted(await this.hotelRequests.send(request), 200);
      this.voidedAtHotel.add(row.foliodetailunkid);
      return true;
    } catch (failure) {
      this.failures.report(failure, { title: text('common.lbl29') });
      return false;
    }
  }
}
