import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { text } from '../../core/texts/text.ts';
import { isLive } from '../engine/line-facts.ts';
import type { OrderRecord, PaymentLine } from '../engine/order-record.ts';
import { kindOf } from '../engine/settlement/tenders.ts';
import { CardRefunds } from '../ports.ts';
import { Failures } from '../../ui/failures.ts';
import { Reversals } from './reversals.ts';

export interface RefundOutcome {
  /** Orders on which no gateway holds money any more. */
  pass_foliounkids: string[];
  fail_foliounkids: string[];
  /** Why those have failed, for the user. */
  reason: string;
}

const isGatewayPayment = (payment: PaymentLine) =>
  isLive(payment) && kindOf(payment) === 'BANK' && !!payment.pg_response;

/** Gives card payments back through the gateway that took them. */
@Injectable({ providedIn: 'root' })
export class Refunds {
  private readonly cardRefunds = inject(CardRefunds);
  private readonly reversals = inject(Reversals);
  private readonly failures = new Failures('ORDEROPERATION');

  /** One refund after the other; never rejects. An order passes only when all its refunds have. */
  async VoidOnlinePayment(orders: OrderRecord[]): Promise<RefundOutcome> {
    const reason = "Some orders can't be voided due to error from Payment Gateway side.";
    const outcome: RefundOutcome = { pass_foliounkids: [], fail_foliounkids: [], reason };
    for (const order of orders) {
      let passed = true;
      for (const payment of order.paymentdata.filter(isGatewayPayment)) {
        await this.refund(order, payment).catch((failure: unknown) => {
          this.failures.log(failure);
          if (failure instanceof Refusal) outcome.reason = failure.message;
          // That says it.
          this.reversals.noteRead('refund', payment);
          passed = false;
        });
      }
      outcome[passed ? 'pass_foliounkids' : 'fail_foliounkids'].push(order.guestdata.foliounkid ?? '');
    }
    return outcome;
  }

  /** Rejects while the card still has to get its money, or nobody has been told that it may have it. */
  private async refund(order: OrderRecord, payment: PaymentLine): Promise<void> {
    if (this.reversals.isRead('refund', payment)) return;
    const send = async () => {
      if (!(await this.cardRefunds.refund(order, payment))) throw false;
      return '';
    };
    await this.reversals.once('refund', payment, send, text('order.lbl_refund_unanswered'));
  }
}
