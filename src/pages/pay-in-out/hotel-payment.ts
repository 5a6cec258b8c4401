import { inject, Injectable } from '@angular/core';
import { isUnanswered, messageOf } from '../../core/api/refusal.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { HotelRequests, isDone } from '../../order/roads/hotel/hotel-requests.ts';
import { authOf, PmsCode, postingConfigOf } from '../../order/roads/hotel/posting-forms.ts';
import { PaymentJournal } from '../../services/settlement/payment-journal.ts';
import type { PayInOutRecord } from '../../services/shifts/shift-records.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';

export const NOTICE_MS = 3000;

/** Tells the hotel's system of a payment on charges that it holds. */
@Injectable({ providedIn: 'root' })
export class HotelPayment {
  private readonly storage = inject(StorageService);
  private readonly accountCharges = inject(AccountCharges);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly journal = inject(PaymentJournal);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('PAYINOUT');

  /** The record to store, with what a later void needs. Nothing when the user has cancelled or been told. */
  async PMSpaymentPosting(record: PayInOutRecord): Promise<PayInOutRecord | undefined> {
    if (!record.account_code || !record.chargeid?.length || !this.accountCharges.isConfigured) return record;
    const tenders = Object.values(this.storage.read('APP_paymenttype') ?? {});
    const tender = tenders.find(({ linkmasterunkid }) => sameId(linkmasterunkid, record.masterunkid));
    if (!tender) return this.notice(text('order.lbl_no_account_code'));
    const method = await unlessDismissed(this.accountCharges.chooseMethod());
    if (!method) return undefined;

    const parameters = postingConfigOf(method).Parameters_values ?? {};
    const requestid = await this.PMSPayment(record, tender.shortcode, parameters);
    if (requestid === undefined) return undefined;
    const remarks = [record.remarks, requestid, JSON.stringify(parameters)].join('|');
    return { ...record, remarks, pmspayment: method.paymenttypeunkid };
  }

  private async PMSPayment(
    { baseamount, account_code, chargeid }: PayInOutRecord,
    Code: string | undefined,
    parameters: Record<string, unknown>,
  ): Promise<string | undefined> {
    const remark = `Outlet: ${this.hotelRequests.outletName}, Account: ${account_code}`;
    const request = {
      operation: 'accountpayment',
      operationtype: 'accountpayment',
      pms_code: PmsCode.Viewpoint,
      auth: authOf(parameters),
      // The hotel isn't told a currency, and was charged in this one.
      data: { Code, Amount: String(Number(baseamount)), remark, chargeid },
    };
    const doubt = text('accountlookup.lbl_hotel_unanswered');
    this.journal.noteDoubt(account_code ?? '', `${baseamount}: ${doubt}`);
    try {
      const reply = await this.loader.during(() => this.hotelRequests.send(request));
      // Until the payment is kept for the ledger, the note is all that knows of it.
      if (isDone(reply)) return reply.requestid ?? '';
      this.journal.clear();
      return this.notice(messageOf(reply) || text('front_common.lbl_somethingwentwrong'));
    } catch (failure) {
      this.failures.report(failure, isUnanswered(failure) ? { fallback: doubt } : {});
      // A reload fails the request too, and the note must outlive it.
      void this.zqAlert.messagesRead().then(() => this.journal.clear());
      return undefined;
    }
  }

  private notice(message: string): undefined {
    this.zqAlert.showNotification(message, NOTICE_MS);
  }
}
