import { inject, Injectable } from '@angular/core';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { CardRefunds } from '../ports.ts';
import { Failures } from '../../ui/failures.ts';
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
  private readonly cardRefunds = inject(CardRefunds);
  private readonly reversals = inject(Reversals);
  private readonly failures = new Failures('ORDEROPERATION');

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
    if (!(await this.cardRefunds.refund(order, payment))) return false;
    this.reversals.remember('refund', payment);
    return true;
  }
}
