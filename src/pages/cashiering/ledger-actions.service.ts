/*
 * Enters payments, voids rows and prints receipts for the rows and account handed in, without
 * remembering either between calls. Each action ends at once when the terminal is offline. A
 * payment is kept while its dialog is still open and stored after the dialog has closed. Voiding
 * checks the rows, asks the user and then leaves the work to `LedgerVoids`.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { Id } from '../../core/records/values.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { AccountLookupService } from '../../order/api/account-lookup.service.ts';
import type { AccountTransaction, CashieringRow } from '../../order/api/account-records.ts';
import { num } from '../../order/engine/amounts.ts';
import { FollowUps } from '../../order/roads/follow-ups.ts';
import { type KeptPayment, LedgerPayments } from '../../services/accounts/ledger-payments.service.ts';
import { LedgerVoids } from '../../services/accounts/ledger-voids.service.ts';
import { InventoryPrintService } from '../../services/inventory/inventory-print.service.ts';
import type { PayInOutRecord } from '../../services/shifts/shift-records.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { PayInOutComponent } from '../pay-in-out/pay-in-out.component.ts';
import { amountAndCharges, isVoidable } from './cashiering.rules.ts';

/**
 * `value` is the name put before the user; the code is optional because it may not be known for a
 * chosen account.
 */
export interface LedgerAccountChoice {
  id: Id;
  value: string;
  account_code?: string;
}

/** What the ledger does with its ticked rows. True means that the list must be read again. */
@Injectable({ providedIn: 'root' })
export class LedgerActions {
  private readonly internetService = inject(NetworkStatusService);
  private readonly accountService = inject(AccountLookupService);
  private readonly ledgerPayments = inject(LedgerPayments);
  private readonly ledgerVoids = inject(LedgerVoids);
  private readonly followUps = inject(FollowUps);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('CASHERING');
  private readonly common = new Common();

  async enterPayment(
    template_type: AccountTransaction['template_type'],
    account: LedgerAccountChoice,
    rows: CashieringRow[],
  ): Promise<boolean> {
    if (!this.internetService.checkOnline()) return false;
    const receives = template_type === 'receivable';
    const title = text(receives ? 'accountlookup.lbl_received_from' : 'accountlookup.lbl_paid_out_to');
    // What he owes is no reason to give him money.
    const { amount, chargeid } = amountAndCharges(receives ? rows : []);
    const { account_code } = account;
    // What the dialog starts with. For money paid out the ticked rows are left aside, so the
    // amount is that of an empty sum and there are no charge ids.
    const data = { trantype: `${title} ${account.value}`, amount, account_code, chargeid };
    // Set by `store` from inside the dialog. Afterwards it alone tells whether a payment was
    // entered, as the result of the dialog is not looked at.
    let kept: KeptPayment | undefined;
    // The hotel knows by now, so it must not be lost with the dialog.
    const store = async (entered: PayInOutRecord) => {
      // Amounts, currency and rates come from what was entered, but `chargeid` stays that of the
      // ticked rows, whatever amount the cashier settled on. If keeping fails, `kept` stays empty
      // and the failure goes back to the caller of `store`.
      kept = await this.ledgerPayments.keep(
        {
          setdate: entered.setdate,
          contractunkid: account.id,
          currencyunkid: entered.currencyunkid,
          crdb: receives ? '0' : '1',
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
        },
        account.value,
      );
      return true;
    };
    await unlessDismissed(this.modalCtrl.openSmallModal(PayInOutComponent, { data, store }));
    // Nothing was kept, so the ledger is as it was and need not be read again.
    if (!kept) return false;
    const { masterunkid: linkmasterunkid } = kept.transaction;
    // The drawer opens only for a payment that has been stored. Trouble with the drawer is logged
    // and does not alter the outcome.
    if (await this.ledgerPayments.store(kept))
      this.failures.onlyLog(() => this.followUps.openCashDrawer([{ linkmasterunkid }]));
    // Also true when storing did not succeed, because the payment has been kept by then.
    return true;
  }

  async voidTransaction(rows: CashieringRow[], account: LedgerAccountChoice): Promise<boolean> {
    const refuse = (reason: TextKey) =>
      this.failures.refusal(text('accountlookup.lbl_warning'), text(reason));
    if (!this.internetService.checkOnline()) return false;
    // Has to come before the next check: `every` is true for an empty list, so no rows at all
    // would pass as voidable.
    if (!rows.length) return refuse('accountlookup.lbl_selectonerecord');
    // One row that cannot be voided refuses the whole selection; the others are not voided without
    // it.
    if (!rows.every(isVoidable)) return refuse('accountlookup.lbl_cannotvoidposting');
    // Only postings stand for orders that become due again. With postings for 101 and 102 and one
    // payment ticked, the question names 3 entries and the orders 101, 102.
    const orders = rows.filter(({ Tran_Type }) => Tran_Type === 'POSTING').map(({ Folio_No }) => Folio_No);
    // The message is put together as HTML, so the order numbers are escaped first. Without
    // postings the second fact is left out.
    const facts = [
      `${text('accountlookup.lbl_entries')} ${rows.length}`,
      ...(orders.length ? [`${text('accountlookup.lbl_due_again')} ${escapeHtml(orders.join(', '))}`] : []),
    ];
    const question = {
      title: text('accountlookup.lbl_voidtransactionheader'),
      message: `${text('accountlookup.lbl_voidtransaction')}<p>${facts.join('<br>')}</p>`,
      primaryButton: 'Void',
      danger: true,
    };
    if (!(await this.zqAlert.askConfirmation(question))) return false;
    return this.ledgerVoids.voidRows(rows, account.value);
  }

  /**
   * Gives no boolean, since printing changes nothing in the list.
   */
  async printTransaction({ foliodetailunkid, Credit }: CashieringRow): Promise<void> {
    if (!this.internetService.checkOnline()) return;
    // A credit above zero is money received. Zero or less takes the template for money paid out.
    const key = num(Credit) > 0 ? 'receivable_template' : 'payable_template';
    const reply = await this.failures.attempt(() => this.accountService.gettemplateunkid(key));
    // Without an answer about the template nothing is printed.
    if (reply) await this.invPrint.printPaymentReceipt(foliodetailunkid, reply.templateunkid ?? '');
  }
}
