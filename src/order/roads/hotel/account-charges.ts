import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import type { PaymentTypeRecord } from '../../../core/records/master-data.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isOn, type Numeric, parseJson } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import type { OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { hotelKey } from '../../engine/outside/hotel.ts';
import { isTakenHere, isUnstored } from '../../engine/payment-facts.ts';
import { idOf, noteTrail, trailOf, UNTRACED } from '../../engine/settlement/account-trail.ts';
import { effectsOf, isExternalPosting } from '../../engine/settlement/tenders.ts';
import { orderTotals } from '../../order-arithmetic.ts';
import { NeverAnswered, Reversals } from '../reversals.ts';
import { HotelRequests } from './hotel-requests.ts';
import { accountChargeAmounts, authOf, PmsCode, postingConfigOf } from './posting-forms.ts';

const NOTICE_MS = 6000;
/** Among the parameters, where none is named so. */
const OUTSIDE_GUESTS_POSITION = 4;

/**
 * Where a hotel keeps the accounts, each payment is charged to one of them, with its share of the order. That happens as
 * the order is saved; until then the payment notes how.
 */
@Injectable({ providedIn: 'root' })
export class AccountCharges {
  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);
  private readonly zqAlert = inject(AlertService);
  private readonly common = new Common();
  private isMissingSaid = false;

  get isConfigured(): boolean {
    return this.methods.length > 0;
  }

  /** Notes it on new payments. Asks where there are several methods, and rejects when none is chosen. */
  async claim(...orders: OrderRecord[]): Promise<void> {
    const isUnclaimed = (line: PaymentLine) =>
      isTakenHere(line) && !effectsOf(line).room && !trailOf(line).parameters;
    const lines = orders.flatMap(({ paymentdata }) => paymentdata.filter(isUnclaimed));
    if (!lines.length || !this.isConfigured) return;
    for (const order of orders) order.ispmsactive = true;
    const { Parameters_values = {} } = postingConfigOf(await this.chooseMethod());
    // A bar would end the field.
    const parameters = JSON.stringify(Parameters_values).replaceAll('|', String.raw`\u007c`);
    for (const line of lines) noteTrail(line, { parameters });
  }

  /** The customer's account, or the one for all outside guests. */
  accountOf(payment: PaymentLine): string {
    if (effectsOf(payment).account) return payment.account_code ?? '';
    const values = parseJson<Record<string, Numeric>>(trailOf(payment).parameters) ?? {};
    return String(values['OutsideGuestCode'] ?? Object.values(values).at(OUTSIDE_GUESTS_POSITION) ?? '');
  }

  /** Charges a payment that is claimed, and notes the hotel's id on it. Rejects with the hotel's reason. */
  async charge(order: OrderRecord, payment: PaymentLine): Promise<void> {
    const trail = trailOf(payment);
    const account = this.accountOf(payment);
    if (!account) this.sayWhatIsMissing();
    const mapped = await this.hotelRequests.POS2PMSMapping(structuredClone(order), PmsCode.Viewpoint);
    const { isNewOrder, sendForSync, display_order_no, pax, fname, receiptno } = order.guestdata;
    // Until its first save, that is a label of the order screen's. The hotel hears of the number after it.
    const number = isOn(isNewOrder) && !sendForSync ? '' : display_order_no;
    const totals = orderTotals.calculateOrderAmount(mapped);
    const share = payment.amount / totals.finalTotal;
    const digits = this.common.getCurDigitsAfterDecimal();
    const request = {
      operation: 'accountcharge',
      pms_code: PmsCode.Viewpoint,
      auth: authOf(parseJson(trail.parameters)),
      data: {
        foliono: '',
        remark: [this.hotelRequests.outletName, number, pax, fname].join(', '),
        receiptid: account,
        receiptno: receiptno ?? '',
        receiptdate: DateTimeUtil.getWorkingDateTime(),
        ...accountChargeAmounts(mapped.orderdata, totals, digits, share),
      },
      outletunkid: this.common.getOutletID(),
      operationtype: 'accountcharge',
    };
    const send = () => this.hotelRequests.carryOut(request);
    const key = this.keyOf(order, payment);
    const earlier = idOf(this.reversals.answerTo('accountcharge', key));
    // One that the hotel has taken back stands for nothing.
    if (earlier && this.reversals.isDone('accountchargevoid', hotelKey(earlier)))
      this.reversals.forget('accountcharge', key);
    // Without an answer it counts as charged, though nobody can take that back from here. The caller says so once.
    if (this.reversals.isRead('accountcharge', key))
      return noteTrail(payment, { ...trail, charge: UNTRACED });
    const charge = await this.reversals.once('accountcharge', key, send).catch((failure: unknown) => {
      if (failure instanceof NeverAnswered) noteTrail(payment, { ...trail, charge: UNTRACED });
      this.reversals.noteRead('accountcharge', key);
      throw failure;
    });
    noteTrail(payment, { ...trail, charge: charge || UNTRACED });
  }

  /** The hotel's id for the payment's charge, as far as this terminal knows; empty where nobody has yet to hear of one. */
  made(order: OrderRecord, payment: PaymentLine): string {
    const key = this.keyOf(order, payment);
    const answer = this.reversals.answerTo('accountcharge', key);
    if (answer !== undefined) return answer || UNTRACED;
    return this.reversals.isUnread('accountcharge', key) ? UNTRACED : '';
  }

  /** The hotel has taken the charge back: the next save makes another, unless that has been made, and not been stored yet. */
  renew(payment: PaymentLine): void {
    noteTrail(payment, { parameters: trailOf(payment).parameters });
  }

  /** Once: the money is taken all the same. */
  private sayWhatIsMissing(): void {
    if (!this.isMissingSaid) this.zqAlert.showNotification(text('order.lbl_no_account_code'), NOTICE_MS);
    this.isMissingSaid = true;
  }

  /** Asks where there are several. */
  async chooseMethod(): Promise<PaymentTypeRecord> {
    const { methods } = this;
    if (methods.length === 1) return methods[0];
    const data = methods.map((method) => ({
      id: method.paymenttypeunkid,
      value: method.paymentmethod,
      method,
    }));
    return (await this.modalCtrl.pickOne({ title: text('payment.lbl_select_payment'), data })).method;
  }

  /** Another outside system keeps no accounts. */
  private get methods(): PaymentTypeRecord[] {
    const types = Object.values(this.storage.read('APP_paymenttype') ?? {});
    return types.filter(
      (type) => isExternalPosting(type) && Number(postingConfigOf(type).pms_code) === PmsCode.Viewpoint,
    );
  }

  /** Until it is stored, a payment may be entered again after a reload, on the order as it was. */
  private keyOf({ guestdata, paymentdata }: OrderRecord, payment: PaymentLine) {
    if (!isUnstored(payment)) return payment;
    const { guestunkid, hash_code } = guestdata;
    const parts = [
      guestunkid,
      hash_code,
      paymentdata.indexOf(payment),
      this.accountOf(payment),
      payment.amount,
    ];
    return { hash_code: parts.join('/') };
  }
}
