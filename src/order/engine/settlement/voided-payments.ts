import { isOn } from '../amounts.ts';
import { isLive } from '../line-facts.ts';
import type { PaymentLine } from '../order-record.ts';

/** The payment was voided while its order is open, and the back office has yet to hear of it. */
export const isVoidedNow = (payment: PaymentLine): boolean =>
  !isLive(payment) && isOn(payment.currentvoidpayment);
