import { inject, Injectable } from '@angular/core';
import { parseJson } from '../../core/records/values.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { PaymentGatewayService } from '../ports.ts';
import { Failures } from './failures.ts';
import { Reversals } from './reversals.ts';

export interface RefundOutcome {
  /** Orders on which no gateway holds money any more. */
  pass_foliounkids: string[];
  fail_foliounkids: string[];
}

const isGatewayPayment = (payment: PaymentLine) =>
  isLive(payment) && payment.paymenttype === 'Bank' && !!payment.pg_response;

/** Gives card payments back through the gateway that took them. */
@Injectable({ providedIn: 'root' })
export class Refunds {
  private readonly paymentGatewayService = inject(PaymentGatewayService);
  private readonly reversals = inject(Reversals);
  private readonly failures = inject(Failures);

  /** One refund after the other; never rejects. An order passes only when all its refunds have. */
  async VoidOnlinePayment(orders: OrderRecord[]): Promise<RefundOutcome> {
    const outcome: RefundOutcome = { pass_foliounkids: [], fail_foliounkids: [] };
    for (const order of orders) {
      let passed = true;
      for (const payment of order.paymentdata.filter(isGatewayPayment)) {
        if (!(await this.refund(order, payment).catch(this.failures.log))) passed = false;
      }
      outcome[passed ? 'pass_foliounkids' : 'fail_foliounkids'].push(order.guestdata.foliounkid ?? '');
    }
    return outcome;
  }

  private async refund(order: OrderRecord, payment: PaymentLine): Promise<boolean> {
    if (this.reversals.isDone('refund', payment)) return true;
    const { pg_response } = payment;
    const sale =
      typeof pg_response === 'string' ? parseJson<{ cmnpgtransactionid?: string }>(pg_response) : pg_response;
    const request = this.paymentGatewayService.preparePGRequestBody(order, payment, payment.amount, 'void');
    request.data.cmnpgtransactionid = sale?.cmnpgtransactionid;
    if (Number((await this.paymentGatewayService.voidpayment(request)).statusCode) !== 200) return false;
    this.reversals.remember('refund', payment);
    return true;
  }
}
