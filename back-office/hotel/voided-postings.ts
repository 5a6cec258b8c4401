import { isLive } from '../../src/order/engine/line-facts.ts';
import type { Folio } from '../orders/tables.ts';
import { hotelCharges } from './tables.ts';

/** Takes a voided posting off the room. A terminal does that itself for an outside hotel whose room the order names. */
export function takeBackVoidedPostings({ foliounkid, guestdata, paymentdata }: Folio): void {
  const postings = paymentdata.filter(
    ({ paymenttype }) =>
      paymenttype === 'Posting' || (paymenttype === 'ExternalPosting' && !guestdata.roominfo),
  );
  if (!postings.length || postings.some(isLive)) return;
  for (const charge of hotelCharges.all({ foliounkid })) hotelCharges.save({ ...charge, voided: true });
}
