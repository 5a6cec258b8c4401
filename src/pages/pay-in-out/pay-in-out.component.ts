/*
 * Runs the dialog in which one pay-in, pay-out, bank movement or account receipt is entered. The
 * opening parameters decide in ngOnInit between a shift's movement and an account's, and that
 * choice governs what save checks and which fields the record carries. The amount, its currency
 * and its base worth sit in one Money value that is replaced whole, by typing or by a change of
 * currency, so the three stay in step. On save the fields are gathered into a record, whose
 * posting is handed to the inherited finish.
 */
import { ChangeDetectionStrategy, Component, ElementRef, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { AccountLookupService } from '../../order/api/account-lookup.service.ts';
import { text4 } from '../../order/engine/amounts.ts';
import { hasRates } from '../../order/engine/settlement/exchange.ts';
import { effectsOf } from '../../order/engine/settlement/tenders.ts';
import type { PayInOutRecord } from '../../services/shifts/shift-records.ts';
import { isMovementKind, MOVEMENT_CAPTIONS, typedAmount } from '../../services/shifts/shift.rules.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { DateFieldComponent } from '../../ui/fields/date-field.component.ts';
import { FormFieldComponent } from '../../ui/fields/form-field.component.ts';
import { FormPickComponent } from '../../ui/fields/form-pick.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { StoringDialog } from '../../ui/modal/storing-dialog.ts';
import { HotelPayment, NOTICE_MS } from './hotel-payment.ts';
import { changedTo, isCheque, type Money, typedIn, withoutBars } from './pay-in-out.rules.ts';

export type { PayInOutRecord };

export interface PayInOutParams {
  /** "PAYIN", "PAYOUT" or "BANK" for a shift; any other text is the title of a movement on an account. */
  trantype: string;
  /**
   * Used for a shift's movement only; when missing, the record gets an empty text.
   */
  shiftid?: Id;
  /**
   * Worth in the base currency, whichever currency is picked later. Missing or zero leaves the
   * amount field empty.
   */
  amount?: Numeric;
  account_code?: string;
  chargeid?: string[];
}

interface Choice {
  id: Id;
  value: string;
}

/** Takes one movement of money, for a shift's drawer or an account. The opener stores it. */
@Component({
  selector: 'pay-in-out',
  imports: [
    DateFieldComponent,
    DialogHeaderComponent,
    FormFieldComponent,
    FormPickComponent,
    IonButton,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog typed-in' },
  templateUrl: './pay-in-out.component.html',
  styleUrl: './pay-in-out.component.css',
})
export class PayInOutComponent extends StoringDialog<PayInOutRecord> implements OnInit {
  data!: PayInOutParams;

  private readonly accountService = inject(AccountLookupService);
  private readonly hotelPayment = inject(HotelPayment);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly failures = new Failures('PAYINOUT');

  private readonly storage = inject(StorageService);
  /**
   * Read once, when the dialog is created; later changes in storage don't reach an open dialog.
   */
  private readonly currencies = Object.values(this.storage.read('APP_currency') ?? {});
  private readonly tenders = Object.values(this.storage.read('APP_paymenttype') ?? {});
  /**
   * Fixed when the dialog is created, so a record saved later still carries this time.
   */
  private readonly trandatetime = DateTimeUtil.getWorkingDateTimeString();
  protected readonly maxDate = this.trandatetime.slice(0, 10);
  protected title = '';
  protected isAccount = false;
  /**
   * Set in ngOnInit, because it depends on the data, which field initialisers can't read yet.
   */
  protected money!: Money;
  protected remarks = '';
  protected setdate = '';
  protected type?: Choice;
  protected method?: Choice;
  protected cheque = '';

  /**
   * Goes by the method's whole name in any case: "Cheque" and "CHECK" match, "Cheque 2" doesn't.
   */
  protected get showCheque(): boolean {
    return isCheque(this.method?.value);
  }

  ngOnInit(): void {
    const { trantype, amount } = this.data;
    this.isAccount = !isMovementKind(trantype);
    this.title = isMovementKind(trantype) ? text(MOVEMENT_CAPTIONS[trantype]) : trantype;
    // An account starts on the working date, a shift on the device's own calendar date.
    this.setdate = this.isAccount ? this.maxDate : dateText(new Date());
    // With no currency flagged as base, the first one stands in for it.
    const base = this.currencies.find(({ isbasecurrency }) => isOn(isbasecurrency)) ?? this.currencies[0];
    // An amount of '500.0000' shows as '500.00' in a base currency with two decimals.
    this.money = changedTo(base, { baseamount: text4(Number(amount ?? 0)) });
  }

  protected onAmountUpdate(typed: string): void {
    // The currency stays and the worth is worked out anew: 5 typed at rates 1 and 80 is worth
    // 400.0000.
    this.money = typedIn(this.money.currency, typed);
  }

  protected async opencurrencymodal(): Promise<void> {
    // Each row carries its whole currency, so the picked row needs no second lookup.
    const data = this.currencies
      .filter(hasRates)
      .map((currency) => ({ id: currency.currencyunkid, value: currency.sign, currency }));
    const picked = await unlessDismissed(
      this.modalCtrl.pickOne({ title: text('payment.lbl_select_currency'), data }),
    );
    // Picking the same currency again must not convert: it would rewrite what was typed, such as
    // '5' into '5.000' with three decimals.
    if (picked && picked.id !== this.money.currency.currencyunkid)
      this.money = changedTo(picked.currency, this.money);
  }

  protected async openPaymentTypeModal(): Promise<void> {
    // A load that yields nothing counts as an empty list, so the earlier choice stays.
    const types = await this.failures.attempt(() => this.accountService.getPaymentMaster());
    const rows = (types ?? []).map((row) => ({ id: row.mastertypeunkid, value: row.mastertype_name }));
    const picked = await this.choose('accountlookup.lbl_select_pay_typ', rows);
    // Methods are fetched for one type, so a method chosen under the earlier type can't be kept.
    if (picked) [this.type, this.method] = [picked, undefined];
  }

  protected async openPaymentMethodModal(): Promise<void> {
    const { type } = this;
    if (!type) return this.notice('accountlookup.lbl_null_paymenttype');
    const methods = await this.failures.attempt(() => this.accountService.getPaymentsByMaster(type.id));
    // Joins a method to the stored tenders by their link id; one linked tender with the effect is
    // enough.
    const has = (id: Id, effect: 'gateway' | 'surcharge') =>
      this.tenders.some((type) => sameId(type.linkmasterunkid, id) && effectsOf(type)[effect]);
    // No sale could be sent to it from here.
    const taken = (methods ?? []).filter(({ masterunkid }) => !has(masterunkid, 'gateway'));
    const rows = taken.map((row) => ({ id: row.masterunkid, value: row.master_name }));
    const picked = await this.choose('common_report.lbl_slectpayment', rows);
    if (!picked) return;
    // Chosen before the notice below: a surcharge is pointed out but doesn't prevent the choice.
    this.method = picked;
    // An account's entry has no place for it.
    if (has(picked.id, 'surcharge')) this.notice('accountlookup.lbl_no_surcharge');
  }

  protected async save(): Promise<void> {
    // Empty or unreadable text counts as 0, so it stops here like a zero or negative amount, and
    // the cursor goes to the field.
    if ((typedAmount(this.money.currencyamount) ?? 0) <= 0)
      return this.element.querySelector<HTMLElement>('.amount input')?.focus();
    // The type comes first because the method can't be picked without it. A shift's movement needs
    // neither.
    if (this.isAccount && !this.type) return this.notice('accountlookup.lbl_null_paymenttype');
    if (this.isAccount && !this.method) return this.notice('accountlookup.lbl_null_paymentmethod');
    // The record is built when finish runs this function, from the fields as they are then.
    await this.finish(() => this.hotelPayment.PMSpaymentPosting(this.record));
  }

  /**
   * Has two shapes: a shift's movement names its kind and shift, while an account's leaves both
   * blank and carries account, charges, type and method.
   */
  private get record(): PayInOutRecord {
    const { trantype, shiftid = '', account_code, chargeid } = this.data;
    const { currency, currencyamount, baseamount } = this.money;
    const { currencyunkid, exchangerate1, exchangerate2 } = currency;
    const { trandatetime, setdate } = this;
    // The rates go along with the amounts, so the record holds the ones its currency had here.
    const common = {
      currencyunkid,
      currencyamount,
      baseamount,
      exchangerate1,
      exchangerate2,
      remarks: withoutBars(this.remarks),
      trandatetime,
      setdate,
    };
    if (isMovementKind(trantype)) return { ...common, trantype, shiftunkid: shiftid };
    // The cheque number is added only while the method is a cheque, so one typed before switching
    // to another method is left out.
    return {
      ...common,
      trantype: '',
      shiftunkid: '',
      account_code,
      chargeid,
      mastertypeunkid: this.type?.id,
      masterunkid: this.method?.id,
      ...(this.showCheque && this.cheque && { cheque: this.cheque }),
    };
  }

  /** The only row is chosen without asking. */
  private async choose(title: TextKey, data: Choice[]): Promise<Choice | undefined> {
    // An empty list opens no dialog and gives undefined, which callers treat like a dismissed one.
    return data.length > 1 ? unlessDismissed(this.modalCtrl.pickOne({ title: text(title), data })) : data[0];
  }

  private notice(caption: TextKey): void {
    this.zqAlert.showNotification(text(caption), NOTICE_MS);
  }
}
