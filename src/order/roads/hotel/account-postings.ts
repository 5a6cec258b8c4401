import { inject, Injectable } from '@angular/core';
import { messageOf } from '../../../core/api/refusal.ts';
import { Common } from '../../../core/common.ts';
import { parseJson } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { isLive } from '../../engine/line-facts.ts';
import type { OrderHeader, OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { awaitsCharge, noteTrail, trailOf } from '../../engine/settlement/account-trail.ts';
import { effectsOf } from '../../engine/settlement/tenders.ts';
import { isTakenHere, isVoidedHere } from '../../engine/payment-facts.ts';
import { Failures } from '../../../ui/failures.ts';
import { Reversals } from '../reversals.ts';
import { AccountCharges } from './account-charges.ts';
import { HotelRequests } from './hotel-requests.ts';
import { authOf, idOf, PmsCode, type PmsCommonRequest, postingConfigOf } from './posting-forms.ts';

/** What is done once for each charge is remembered by it: its payment may be entered anew. */
export const hotelKey = (chargeid: string) => ({ hash_code: `hotel-${chargeid}` });

/** Payments on accounts that the Viewpoint system keeps. Its refusals are shown and stop nothing. */
@Injectable({ providedIn: 'root' })
export class AccountPostings {
  private readonly accountCharges = inject(AccountCharges);
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** Voids the account postings of voided payments (with `voidAll`, of all), and charges and posts new payments. */
  async voidPMSAccountposting(orders: OrderRecord[], voidAll: boolean): Promise<void> {
    for (const order of orders) {
      for (const payment of order.paymentdata.filter((line) => !effectsOf(line).room)) {
        if (isVoidedHere(payment) || (voidAll && isLive(payment))) await this.voidPayment(order, payment);
        else if (isLive(payment) && order.ispmsactive) await this.postPayment(order, payment);
      }
    }
  }

  /** The back office has refused the order, so nobody holds its new payments. What the hotel won't void stands. */
  async takeBack(order: OrderRecord): Promise<void> {
    for (const payment of order.paymentdata) {
      const { charge, payment: paid } = trailOf(payment);
      const isNew = isLive(payment) && isTakenHere(payment);
      const isInDoubt = !paid && this.reversals.isDone('accountpayment', hotelKey(idOf(charge)));
      if (!charge || !isNew || effectsOf(payment).room || isInDoubt) continue;
      if (await this.voidPayment(order, payment)) this.accountCharges.renew(order, payment);
    }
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
    if (!chargeid && (effectsOf(payment).room || !trail.charge)) return;
    const data = chargeid
      ? { chargeid, paymentid: '' }
      : { chargeid: idOf(trail.charge), paymentid: idOf(trail.payment) };
    const auth = chargeid ? authOf(postingConfigOf(payment).Parameters_values) : authIn(payment);
    const request = requestOf('orderinfo', auth, { ...data, receiptNo, recinfo });
    this.hotelRequests.send({ ...request, outletunkid: this.common.getOutletID() }).catch(this.failures.log);
  }

  private async postPayment(order: OrderRecord, payment: PaymentLine): Promise<void> {
    const isRefused =
      awaitsCharge(payment) && !(await this.attempt(order, () => this.accountCharges.charge(order, payment)));
    if (isRefused) noteTrail(payment);
    const trail = trailOf(payment);
    if (!trail.charge || trail.payment || effectsOf(payment).account) return;
    const chargeid = idOf(trail.charge);
    const request = requestOf('accountpayment', authIn(payment), {
      Code: payment.shortcode,
      Amount: payment.amount,
      remark: `${this.hotelRequests.outletName}, ${payment.account_code}`,
      chargeid: chargeid.split(',').map(Number),
    });
    await this.attempt(order, async () => {
      const send = () => this.hotelRequests.carryOut(request);
      const paid = await this.reversals.once('accountpayment', hotelKey(chargeid), send);
      if (paid) noteTrail(payment, { ...trail, payment: paid });
    });
  }

  /** Whether nothing of it is left at the hotel. */
  private async voidPayment(order: OrderRecord, payment: PaymentLine): Promise<boolean> {
    const { charge, payment: paid } = trailOf(payment);
    const voids = [
      ['accountpaymentvoid', effectsOf(payment).account ? '' : idOf(paid)],
      ['accountchargevoid', idOf(charge)],
    ] as const;
    let isVoided = true;
    for (const [operation, chargeid] of voids) {
      if (!chargeid || this.reversals.isDone(operation, hotelKey(chargeid))) continue;
      const request = {
        ...requestOf(operation, authIn(payment), { chargeid }),
        outletunkid: this.common.getOutletID(),
      };
      const send = () => this.hotelRequests.carryOut(request);
      const isDone = await this.attempt(order, () =>
        this.reversals.once(operation, hotelKey(chargeid), send),
      );
      isVoided &&= isDone;
    }
    return isVoided;
  }

  /** False once the user knows why not, and with which of several orders. */
  private async attempt({ guestdata }: OrderRecord, posting: () => Promise<unknown>): Promise<boolean> {
    try {
      await posting();
      return true;
    } catch (error) {
      this.failures.log(error);
      const reason = messageOf(error) || text('payment.lbl_hotel_unanswered');
      this.failures.tell(text('common.lbl29'), `${guestdata.display_order_no}: ${reason}`);
      return false;
    }
  }
}

const authIn = (payment: PaymentLine) => authOf(parseJson(trailOf(payment).parameters));

function requestOf(operation: string, auth: PmsCommonRequest['auth'], data: object): PmsCommonRequest {
  return { operation, operationtype: operation, pms_code: PmsCode.Viewpoint, auth, data };
}
