import { inject, Injectable } from '@angular/core';
import { messageOf, SESSION_EXPIRED } from '../../../core/api/refusal.ts';
import { Common } from '../../../core/common.ts';
import { parseJson } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import type { PostingReply } from '../../api/pms.service.ts';
import { isLive } from '../../engine/line-facts.ts';
import type { OrderHeader, OrderRecord, PaymentLine } from '../../engine/order-record.ts';
import { kindOf } from '../../engine/settlement/tenders.ts';
import { isVoidedNow } from '../../engine/settlement/voided-payments.ts';
import { Failures } from '../../../ui/failures.ts';
import { Reversals } from '../reversals.ts';
import { HotelRequests, isDone } from './hotel-requests.ts';
import { authOf, idOf, PmsCode, type PmsCommonRequest, postingConfigOf } from './posting-forms.ts';

/** Positions in the "|"-separated description of a payment on a hotel account. */
const Field = { charge: 5, parameters: 6, payment: 7 } as const;

interface AccountTrail {
  auth: PmsCommonRequest['auth'];
  chargeid: string;
  /** Empty until the payment itself has been posted. */
  paymentid: string;
}

/** What the hotel system knows the payment by; undefined when it has no account posting. */
function trailOf(payment: PaymentLine): AccountTrail | undefined {
  const fields = (payment.description ?? '').split('|');
  const kind = kindOf(payment);
  if (kind === 'POSTING' || !fields[Field.charge]) return undefined;
  return {
    auth: authOf(parseJson(fields[Field.parameters])),
    chargeid: idOf(fields[Field.charge]),
    paymentid: kind === 'CITYLEDGER' ? '' : idOf(fields[Field.payment]),
  };
}

/** Payments on accounts that the Viewpoint system keeps. Its refusals are shown and stop nothing. */
@Injectable({ providedIn: 'root' })
export class AccountPostings {
  private readonly hotelRequests = inject(HotelRequests);
  private readonly reversals = inject(Reversals);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** Voids the account postings of voided payments (with `voidAll`, of all) and posts new payments. */
  async voidPMSAccountposting(orders: OrderRecord[], voidAll: boolean): Promise<void> {
    try {
      for (const order of orders) {
        for (const payment of order.paymentdata) {
          const trail = trailOf(payment);
          if (!trail) continue;
          if (isVoidedNow(payment) || (voidAll && isLive(payment))) await this.voidPayment(payment, trail);
          else if (isLive(payment) && order.ispmsactive) await this.postPayment(payment, trail);
        }
      }
    } catch (error) {
      this.failures.log(error);
      this.failures.tell(text('common.lbl29'), messageOf(error) || text('payment.lbl_hotel_unanswered'));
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
    const trail = chargeid
      ? { auth: authOf(postingConfigOf(payment).Parameters_values), chargeid, paymentid: '' }
      : trailOf(payment);
    if (!trail) return;
    const data = { chargeid: trail.chargeid, paymentid: trail.paymentid, receiptNo, recinfo };
    const request = { ...requestOf('orderinfo', trail, data), outletunkid: this.common.getOutletID() };
    this.hotelRequests.send(request).catch(this.failures.log);
  }

  private async postPayment(payment: PaymentLine, trail: AccountTrail): Promise<void> {
    const fields = payment.description.split('|');
    if (kindOf(payment) === 'CITYLEDGER' || fields[Field.payment]) return;
    const requestid =
      this.reversals.answerTo('accountpayment', payment) ?? (await this.sendPayment(payment, trail));
    if (!requestid) return;
    fields[Field.payment] = requestid;
    payment.description = fields.join('|');
  }

  /** Gives the posting's request id, unless it was refused. */
  private async sendPayment(payment: PaymentLine, trail: AccountTrail): Promise<string | undefined> {
    const request = requestOf('accountpayment', trail, {
      Code: payment.shortcode,
      Amount: payment.amount,
      remark: `${this.hotelRequests.outletName}, ${payment.account_code}`,
      chargeid: trail.chargeid.split(',').map(Number),
    });
    const reply = await this.reversals.neverTwice('accountpayment', payment, this.PMSAccountPosting(request));
    if (reply) this.reversals.remember('accountpayment', payment, reply.requestid);
    return reply?.requestid;
  }

  private async voidPayment(payment: PaymentLine, trail: AccountTrail): Promise<void> {
    const voids = [
      ['accountpaymentvoid', trail.paymentid],
      ['accountchargevoid', trail.chargeid],
    ] as const;
    for (const [operation, chargeid] of voids) {
      if (!chargeid || this.reversals.isDone(operation, payment)) continue;
      const request = {
        ...requestOf(operation, trail, { chargeid }),
        outletunkid: this.common.getOutletID(),
      };
      const reply = await this.reversals.neverTwice(operation, payment, this.PMSAccountPosting(request));
      if (reply) this.reversals.remember(operation, payment);
    }
  }

  /** The reply when the request was carried out. */
  private async PMSAccountPosting(request: PmsCommonRequest): Promise<PostingReply | undefined> {
    const reply = await this.hotelRequests.send(request);
    if (isDone(reply)) return reply;
    const reason = [reply.statusCode, reply.message].filter(Boolean).join(' : ');
    this.failures.tell(text('common.lbl29'), reason || SESSION_EXPIRED);
    return undefined;
  }
}

function requestOf(operation: string, { auth }: AccountTrail, data: object): PmsCommonRequest {
  return { operation, operationtype: operation, pms_code: PmsCode.Viewpoint, auth, data };
}
