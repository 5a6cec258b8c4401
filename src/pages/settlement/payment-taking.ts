import { inject, Injectable } from '@angular/core';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import type { PaymentLine } from '../../order/engine/order-record.ts';
import type { PaymentFault, Surcharge } from '../../order/engine/settlement/settlement.ts';
import { effectsOf, isExternalPosting, type Tender } from '../../order/engine/settlement/tenders.ts';
import type { SettlementResult } from '../../order/ports.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { TenderChecks } from '../../order/roads/tender-checks.ts';
import { LedgerCredit } from '../../services/settlement/ledger-credit.ts';
import { shownTime } from '../../services/settlement/shown-time.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { GuestAtPayment } from '../shared/guest-at-payment.service.ts';
import { CardPayment } from './card-payment.ts';
import { OpenSettlement } from './open-settlement.ts';
import { changeTable, faultWords } from './payment-messages.ts';
import { RoomPayment } from './room-payment.ts';

/** What the Pay and Save buttons do. Both answer with the dialog's result, or with nothing while it stays open. */
@Injectable()
export class PaymentTaking {
  private readonly tenderChecks = inject(TenderChecks);
  private readonly guestAtPayment = inject(GuestAtPayment);
  private readonly ledgerCredit = inject(LedgerCredit);
  private readonly accountCharges = inject(AccountCharges);
  private readonly zqAlert = inject(AlertService);
  private readonly open = inject(OpenSettlement);
  private readonly cardPayment = inject(CardPayment);
  private readonly roomPayment = inject(RoomPayment);
  private readonly failures = new Failures('SETTLEMENT');

  /** With nothing due there may be no amount to enter. */
  get mayPay(): boolean {
    const { settlement, order } = this.open;
    const { baldue } = settlement.totals;
    return (
      settlement.entry.tendered > 0 || (baldue === 0 && (!order.guestdata.receiptno || this.postsNothing))
    );
  }

  async savePayment(): Promise<SettlementResult | undefined> {
    const { settlement, order, objPayment: tender } = this.open;
    if (settlement.totals.baldue === 0) {
      if (tender && this.postsNothing) return this.processPayment(tender);
      if (!order.guestdata.receiptno) return this.finishWithoutPayment();
    }
    if (!tender) return void this.failures.tell('Alert', text('front_common.lbl_selectpaymenttype'));
    const fault = settlement.faultOf(tender);
    if (fault) return void this.refuse(fault);

    const surcharge = settlement.surchargeOf(tender);
    if (surcharge && !(await this.confirmSurcharge(tender, surcharge))) return undefined;
    return this.processPayment(tender, surcharge);
  }

  /** A balance may be left. */
  async saveChanges(): Promise<SettlementResult> {
    const { order, settlement, changedue, settleOrderWithPrint } = this.open;
    // Closing the question leaves the payments out at the hotel.
    await unlessDismissed(this.accountCharges.claim(order));
    const paid = settlement.totals.baldue <= 0;
    return { action: 'CHANGE', data: order, changeDue: changedue, ...(paid && { settleOrderWithPrint }) };
  }

  private get postsNothing(): boolean {
    const { objPayment: tender, settlement } = this.open;
    return !!tender && isExternalPosting(tender) && this.tenderChecks.isPostedForFree(settlement.totals);
  }

  private async processPayment(tender: Tender, surcharge?: Surcharge): Promise<SettlementResult | undefined> {
    const { open } = this;
    const payment = open.settlement.paymentOf(tender, shownTime(), surcharge);
    const { line, changedue } = payment;
    const { gateway, room, account, change } = effectsOf(line);
    try {
      if (!(await this.guestAtPayment.ask(open.order))) return undefined;
      if (gateway) return void (await this.cardPayment.take(payment));
      if (room) return await this.roomPayment.post(line);
      if (account && !(await this.mayPutOnAccount(line))) return undefined;
      if (change && changedue.amountNonFormatted) {
        const { entry, totals } = open.settlement;
        const table = changeTable(entry, changedue, totals.finalTotal + (surcharge?.growth ?? 0));
        void this.zqAlert.showAlertMessage(text('front_common.lbl_changedue'), table, 'done');
      }
      open.settlement.take(payment);
      open.changedue = changedue;
    } finally {
      open.setDefaultPayment();
    }
    return open.settlement.totals.baldue <= 0 ? this.saveChanges() : undefined;
  }

  private async finishWithoutPayment(): Promise<SettlementResult | undefined> {
    const question = text('front_common.lbl_zeroamountreceipt');
    const wanted = await unlessDismissed(this.zqAlert.confirm(question, undefined, { orNo: true }));
    if (wanted === undefined) return undefined;
    this.open.order.guestdata.generateReceiptNo = wanted ? 1 : 0;
    return this.saveChanges();
  }

  private refuse(fault: PaymentFault): void {
    if (fault === 'posted') this.open.paymentSection = 'process';
    this.failures.tell(...faultWords(fault));
  }

  private confirmSurcharge(tender: Tender, { growth }: Surcharge): Promise<boolean | undefined> {
    const { entry, paidNow } = this.open.settlement;
    return this.tenderChecks.confirmSurcharge(
      tender,
      entry.fromBase(paidNow),
      entry.fromBase(growth),
      entry.digits,
    );
  }

  private async mayPutOnAccount(line: PaymentLine): Promise<boolean> {
    const { cfaccountunkid = '', paymentmethod: business_name, credit_limit } = line;
    const unsaved = this.open.settlement.unsavedOnAccount(cfaccountunkid);
    const account = { cfaccountunkid, business_name, credit_limit };
    // Asked last: while a question is open, another till may use the account up.
    const isAllowed = () => this.ledgerCredit.allows(account, line.amount, unsaved);

    const header = this.open.order.guestdata;
    if (sameId(header.contractunkid, cfaccountunkid)) return isAllowed();
    const hasGuest = !!(header.contractunkid || header.fname);
    const answer = await unlessDismissed(
      this.zqAlert.askConfirmationOptions({
        title: 'Confirm',
        message: text(`front_common.lbl_cityledger_guestupdate_msg${hasGuest ? 2 : 1}`),
        button1: text('front_common.lbl_cityledger_guestupdate_op1'),
        button2: text('front_common.lbl_cityledger_guestupdate_op2'),
      }),
    );
    if (!answer?.action || !(await isAllowed())) return false;
    if (answer.data === 'button1') {
      Object.assign(header, { contractunkid: cfaccountunkid, updated: 1, contactupdated: 1 });
    }
    return true;
  }
}
