// How far a payment has come. Each of these holds for voided payments, too, unless it says that it counts.
import { isOn } from './amounts.ts';
import { isLive } from './line-facts.ts';
import type { PaymentLine } from './order-record.ts';

/** It was taken at this terminal since the order was last read or saved, even if it has been voided again. */
export const isTakenHere = ({ add }: PaymentLine): boolean => add === 0;

/** The back office has yet to confirm that it has it; of a voided one it then knows neither the taking nor the void. */
export const isUnstored = ({ foliodetailunkid }: PaymentLine): boolean => !foliodetailunkid;

/** It was voided at this terminal, and the back office has yet to hear of that. */
export const isVoidedHere = (payment: PaymentLine): boolean =>
  !isLive(payment) && isOn(payment.currentvoidpayment);

/** It counts, and is news to those who are told of payments after the back office: the tax office and the guest. */
export const isNewPayment = (payment: PaymentLine): boolean =>
  isLive(payment) && (isTakenHere(payment) || isUnstored(payment));
