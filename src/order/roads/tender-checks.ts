/*
 * Decides whether a payment may go ahead, from stored settings, the back office's figures and the
 * user's answers. The checks stand on their own, and the caller picks those that suit the tender.
 * Outcomes differ: some checks reject with false or with a refusal that carries a message, the PIN
 * check gives a number, and the confirmations give undefined when they are dismissed. A credit
 * check fetches what was paid in the period if the limit needs it, works out what is left, and
 * then asks or tells the user through `mayExceed`.
 */
import { inject, Injectable } from '@angular/core';
import { messageOf } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { LedgerAccount } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isEmpty, isOn, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { AccountLookupService } from '../api/account-lookup.service.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { num, toDecimals } from '../engine/amounts.ts';
import type { OrderTypeName, StoredTotals } from '../engine/order-record.ts';
import { orderTypeKey } from '../engine/order-types.ts';
import { type Tender, TenderOffer } from '../engine/settlement/tenders.ts';
import { Failures } from '../../ui/failures.ts';
import { reckoning } from './reckoning.ts';
import {
  additionalInfoFault,
  creditLeftIfExceeded,
  isPeriodLimit,
  type TenderQuestions,
} from './tender.rules.ts';

/** A payment type of the caller's own, not the shared record: the answers are written into it. */
export type AskedTender = TenderQuestions & { referenceValue?: string; remarkValue?: string };

const LARGEST_PIN = 9999;
/**
 * For the percentage in the surcharge question; the amounts there use the currency's digits.
 */
const RATE_DIGITS = 3;

/** What must hold, or be asked, before a payment is taken. Refusals reject with false. */
@Injectable({ providedIn: 'root' })
export class TenderChecks {
  private readonly storage = inject(StorageService);
  private readonly orderApiService = inject(OrderApiService);
  private readonly accountLookupService = inject(AccountLookupService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** What may pay an order of that type here, or orders of all of these types together. */
  offerFor(...orderTypes: OrderTypeName[]): TenderOffer {
    const types = Object.values(this.storage.read('APP_paymenttype') ?? {});
    // One entry for each order type, in the same order. A type without settings gets an empty
    // object, so the lists keep the same length.
    const settings = orderTypes.map((type) => this.common.getOutletConfig(orderTypeKey(type)) ?? {});
    return new TenderOffer(types, settings, {
      postsToHotel: this.common.getCompanysetting().pmsEnable !== 'NO',
    });
  }

  /** One hotel system also wants to hear of an order that costs nothing. */
  isPostedForFree({ finalTotal }: Pick<StoredTotals, 'finalTotal'>): boolean {
    return finalTotal === 0 && this.common.isPMSActive('GUESTLINE');
  }

  /**
   * Rejects in two ways: with a bare false when the account isn't known here, and with a refusal
   * that has its own words when the connection is lacking. An account with a limit per order
   * passes offline, since that limit needs no figures from outside.
   */
  canContinueNoCharge(accountId: string): Promise<true> {
    const account = this.storage
      .read('APP_NoChargeAccounts')
      ?.find((row) => sameId(row.cfaccountunkid, accountId));
    if (!account) return Promise.reject(false);
    if (isPeriodLimit(account.creditlimit_type) && !this.internetService.isInternetConnected()) {
      return Promise.reject(
        this.failures.refusal('No Internet', 'You need internet connectivity for this operation!'),
      );
    }
    return Promise.resolve(true);
  }

  /**
   * With a daily limit of 100, 80 paid today and an order of 25, 105 reaches the limit and 20 is
   * left, so the user is asked. An order of 20 makes exactly 100 and is asked about as well.
   * Resolves with true or throws, so a caller can't overlook a refusal.
   */
  async checkCreditLimit(account: LedgerAccount, totals: StoredTotals): Promise<true> {
    const kind = account.creditlimit_type;
    // Other kinds of limit skip the request and so work without a connection.
    const paid = isPeriodLimit(kind) ? await this.paidInPeriod(account.cfaccountunkid, kind) : 0;
    const left = creditLeftIfExceeded(kind, num(account.credit_limit), totals, paid);
    // Compared with undefined because 0 is a real result: the limit is used up. A dismissed
    // question counts as a no.
    if (left !== undefined && !(await this.mayExceed(account, left))) throw false;
    return true;
  }

  /**
   * Asks by the till's working date, which needn't be the calendar's.
   */
  getncAccountPaymentTotal(accountId: string, kind: 'DAILY' | 'MONTHLY') {
    return this.orderApiService.getncAccountAmount(
      accountId,
      kind,
      dateText(DateTimeUtil.getWorkingDateTime()),
    );
  }

  async getCashierDetails(toDate: string, startDate: string, accounttype: string): Promise<number> {
    const filter = { toDate, startDate, accounttype, format: 'Y-m-d', orderby: '' } as const;
    return num((await this.accountLookupService.getChasheringData(filter)).balance);
  }

  /** With `refuse`, a tender that has questions is turned down instead of asking them. */
  async askAdditionalInfo(tender: AskedTender, kind: string, refuse = false): Promise<true> {
    // Leaves before anything is written, so a credit tender keeps the values it came with.
    if (kind === 'Credit') return true;
    // Lists what is asked at all. Whether an entry may stay empty is decided later, in `prompt`.
    const asked = (['reference', 'remark'] as const).filter((name) => isOn(tender[name]));
    if (asked.length && refuse) throw false;
    // Without questions both values become empty text, which also clears what an earlier attempt
    // left in the tender. If the prompt is cancelled, this line throws false and the tender stays
    // unchanged.
    const { reference = '', remark = '' } = asked.length ? await this.prompt(tender, asked) : {};
    Object.assign(tender, { referenceValue: reference, remarkValue: remark });
    return true;
  }

  /**
   * 1 for the right PIN or where there is none, 0 for a wrong one, -1 when the keypad was closed, or when the account's
   * limit can't be checked anyway.
   */
  async askCityLedgerPIN(account: Pick<LedgerAccount, 'userpin' | 'credit_limit'>): Promise<1 | 0 | -1> {
    // Comes before the PIN, so that nobody types one in vain. It holds for accounts without a PIN
    // too, and for a limit of whatever kind.
    if (!isEmpty(account.credit_limit) && !this.internetService.online) {
      this.failures.tell(text('front_common.lbl_nointernet'), text('settlement.lbl_limit_needs_connection'));
      return -1;
    }
    if (isEmpty(account.userpin)) return 1;
    const keypad = {
      title: 'PIN',
      action: 'pin',
      min: 0,
      max: LARGEST_PIN,
      initVal: '',
      inputType: 'password',
    };
    const entry = await unlessDismissed(this.modalCtrl.openKeypadModal(keypad));
    // Closing the keypad is told apart from a wrong PIN, so the caller can stay silent about it.
    if (!entry) return -1;
    // Compared as text: a stored 1234 matches the entry "1234" whether it is kept as a number or a
    // string.
    return entry.value === String(account.userpin) ? 1 : 0;
  }

  /**
   * A failed request must not pass as nothing paid, or the limit would seem to be kept. It ends
   * the check with a refusal that shows the failure's message, or a general one if that is empty.
   */
  private async paidInPeriod(accountId: string, kind: 'DAILY' | 'MONTHLY'): Promise<number> {
    try {
      return num((await this.getncAccountPaymentTotal(accountId, kind)).paymentTotal);
    } catch (failure) {
      throw this.failures.refusal('Alert', messageOf(failure) || 'Something went wrong');
    }
  }

  /** A user with the `right` is asked; any other is told what is `left`. */
  async mayExceed(
    account: Pick<LedgerAccount, 'business_name'>,
    left: number,
    right: Privilege = Privilege.exceedCreditLimit,
  ): Promise<boolean | undefined> {
    const title = text('common.lbl_insufficientcredit');
    // The message is markup, so the account's name is escaped; a name with "<" or "&" would
    // otherwise break it.
    const message =
      `<p>${text('common.lbl_creditmsg')}.</p><ul><li><b>${escapeHtml(account.business_name)}</b>.</li></ul>` +
      `<p>${text('common.lbl_availablecredit')} ${this.common.toFixDecimal(left)}</p>`;
    if (!this.common.hasPrivilege(right)) {
      // Not waited for: the caller gets its false while the message is still on the screen.
      void this.zqAlert.showAlertMessage(title, message);
      return false;
    }
    const question = this.zqAlert.askConfirmation({
      title,
      message: `${message}<p>${text('common.lbl_continuemsg')}</p>`,
      primaryButton: text('front_common.lbl_continue'),
      cancelButton: text('front_common.lbl_no'),
    });
    // True to go on, and undefined when the question is dismissed, so callers should test for
    // truth rather than compare with false.
    return unlessDismissed(question);
  }

  /** The amounts are in the tendered currency. */
  confirmSurcharge(
    tender: Tender,
    paid: number,
    surcharge: number,
    digits: number,
  ): Promise<boolean | undefined> {
    // The percentage is shown where `extrachargetype` is off. Where it is on, the caption has no
    // rate.
    const rate = isOn(tender.extrachargetype)
      ? ''
      : `(${toDecimals(num(tender.extrachargepercent), RATE_DIGITS)}%) :`;
    // The surcharge arrives reckoned and is just added here: 100 paid and 2.50 on top give 102.50.
    // Nothing is written to the tender, so applying it is up to the caller.
    const message = reckoning([
      ['Settlement Amount:', toDecimals(paid, digits)],
      [`Surcharge:${rate}`, toDecimals(surcharge, digits)],
      ['Final Amount:', toDecimals(paid + surcharge, digits)],
    ]);
    const question = { title: 'Surcharge Confirmation', message, primaryButton: 'Apply' };
    return unlessDismissed(this.zqAlert.askConfirmation(question));
  }

  /** Stays open, with what was typed, until the entries are in order. */
  private prompt(
    tender: AskedTender,
    asked: ('reference' | 'remark')[],
  ): Promise<Partial<Record<string, string>>> {
    const captions = {
      reference: text('front_common.lbl_reference'),
      remark: text('front_common.lbl_remark'),
    };
    // The field's name becomes the key under which `save` finds the entry.
    const inputs = asked.map((name) => ({ name, type: 'textarea' as const, placeholder: captions[name] }));
    // Settles by the buttons: "Save" resolves once the entries are in order, "Cancel" rejects with
    // false. Until then whoever called `askAdditionalInfo` keeps waiting.
    return new Promise((resolve, reject) => {
      const save = (values: Partial<Record<string, string>>) => {
        // A field that wasn't asked is missing from the values and counts as empty.
        const fault = additionalInfoFault(tender, values['reference'] ?? '', values['remark'] ?? '');
        if (fault) this.zqAlert.showNotification(text(fault));
        else resolve(values);
        // False keeps the prompt open after a fault, and the promise stays pending, so the user
        // can correct the entry and save again.
        return !fault;
      };
      this.zqAlert.showPrompt(text('front_common.lbl_additional_info'), '', inputs, [
        { text: 'Cancel', handler: () => reject(false) },
        { text: 'Save', handler: save },
      ]);
    });
  }
}
