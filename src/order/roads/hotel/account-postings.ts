import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { parseJson } from '../../../core/records/values.ts';
import { hotelKey, voidsOf } from '../../engine/outside/hotel.ts';
import type { OrderHeader, OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { awaitsCharge, idOf, noteTrail, trailOf, UNTRACED } from '../../engine/settlement/account-trail.ts';
import { effectsOf } from '../../engine/settlement/tenders.ts';
import { Failures } from '../../../ui/failures.ts';
import { NeverAnswered, Reversals } from '../reversals.ts';
import { AccountCharges } from './account-charges.ts';
import { HotelRequests } from './hotel-requests.ts';
import { authOf, PmsCode, type PmsCommonRequest, postingConfigOf } from './posting-forms.ts';

/** Payments on accounts that the Viewpoint system keeps. Each rejects with what the hotel has against it. */
@Injectable({ providedIn: 'root' })
export class AccountPostings {
  private readonly accountCharges = inject(AccountCharges);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** Charges the account and, unless the customer will pay his bill there, posts the money that was taken for it. */
  async post(order: OrderRecord, payment: PaymentLine): Promise<void> {
    if (awaitsCharge(payment)) await this.accountCharges.charge(order, payment);
    const trail = trailOf(payment);
    if (!idOf(trail.charge) || trail.payment || effectsOf(payment).account) return;
    const chargeid = idOf(trail.charge);
    const request = requestOf('accountpayment', authIn(payment), {
      Code: payment.shortcode,
      Amount: payment.amount,
      remark: `${this.hotelRequests.outletName}, ${payment.account_code}`,
      chargeid: chargeid.split(',').map(Number),
    });
    const send = () => this.hotelRequests.carryOut(request);
    const paid = await this.reversals
      .once('accountpayment', hotelKey(chargeid), send)
      .catch((failure: unknown) => {
        if (failure instanceof NeverAnswered) noteTrail(payment, { ...trail, payment: UNTRACED });
        throw failure;
      });
    noteTrail(payment, { ...trail, payment: paid || UNTRACED });
  }

  /** The page may have died before the payment could note what the hotel has answered, or hasn't. */
  recall(order: OrderRecord, payment: PaymentLine): void {
    const trail = trailOf(payment);
    const charge = trail.charge || this.accountCharges.made(order, payment);
    if (!charge) return;
    const key = hotelKey(idOf(charge));
    const isLost = this.reversals.isUnanswered('accountpayment', key);
    const paid =
      trail.payment || (isLost ? UNTRACED : (this.reversals.answerTo('accountpayment', key) ?? ''));
    if (charge !== trail.charge || paid !== trail.payment)
      noteTrail(payment, { ...trail, charge, payment: paid });
  }

  /** Sends all that takes it back, also when the hotel refuses the first. */
  async takeBack(payment: PaymentLine): Promise<void> {
    const failures: unknown[] = [];
    for (const { kind, chargeid, mark } of voidsOf(payment)) {
      const request = {
        ...requestOf(kind, authIn(payment), { chargeid }),
        outletunkid: this.common.getOutletID(),
      };
      await this.reversals
        .once(kind, mark, () => this.hotelRequests.carryOut(request))
        .catch((failure: unknown) => failures.push(failure));
    }
    if (failures.length) throw failures[0];
  }

  /** After a save: tells the hotel system the receipt number of a new account payment. */
  reportReceipt(payment: PaymentLine | undefined, header: OrderHeader): void {
    if (!payment || !this.common.isPMSActive('VIEWPOINT')) return;
    const info = [
      this.hotelRequests.outletName,
      header.display_order_no,
      header.pax,
      header.receiptno,
      header.fname,
    ];
    this.postOrderInfo(payment, header.receiptno, '', info.join(', '));
  }

  /** With a `chargeid` the payment is a room posting; without, its description says what it is. */
  postOrderInfo(
    payment: PaymentLine,
    receiptNo: string | undefined,
    chargeid: string,
    recinfo: string,
  ): void {
    const trail = trailOf(payment);
    if (!chargeid && (effectsOf(payment).room || !idOf(trail.charge))) return;
    const data = chargeid
      ? { chargeid, paymentid: '' }
      : { chargeid: idOf(trail.charge), paymentid: idOf(trail.payment) };
    const auth = chargeid ? authOf(postingConfigOf(payment).Parameters_values) : authIn(payment);
    const request = requestOf('orderinfo', auth, { ...data, receiptNo, recinfo });
    this.hotelRequests.send({ ...request, outletunkid: this.common.getOutletID() }).catch(this.failures.log);
  }
}

const authIn = (payment: PaymentLine) => authOf(parseJson(trailOf(payment).parameters));

function requestOf(operation: string, auth: PmsCommonRequest['auth'], data: object): PmsCommonRequest {
  return { operation, operationtype: operation, pms_code: PmsCode.Viewpoint, auth, data };
}
