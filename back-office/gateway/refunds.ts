import type { PaymentLine } from '../../src/order/engine/order-record.ts';
import { audit } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import type { Folio } from '../orders/tables.ts';
import { cardSales } from './tables.ts';

/** Gives a card payment back; false when that has been done before. */
export function refund({ foliounkid, outlet }: Folio, payment: PaymentLine, user: string): boolean {
  const entry = { operation: 'Card Refund', foliounkid, description: `Payment ${payment.hash_code}` };
  if (audit.find(entry)) return false;
  audit.add({ ...entry, time: dateTimeText(), user, outlet });
  const sale = cardSales.find({ foliounkid, hash_code: String(payment.hash_code), state: 'paid' });
  if (sale) cardSales.save({ ...sale, state: 'refunded' });
  return true;
}

/** A card payment that was voided in the settlement brings its refund request along. */
export function refundVoidedCards(folio: Folio, user: string): void {
  for (const payment of folio.paymentdata) {
    if (payment.pg_void) refund(folio, payment, user);
    delete payment.pg_void;
  }
}
