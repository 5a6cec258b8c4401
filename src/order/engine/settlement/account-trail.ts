import { isLive } from '../line-facts.ts';
import type { PaymentLine } from '../order-record.ts';
import { isTakenHere, isUnstored } from '../payment-facts.ts';

/** What a hotel that keeps the accounts knows of a payment. */
export interface AccountTrail {
  /** The request id of the charge; empty until the hotel has carried it out. */
  charge: string;
  /** The values of the connection, as JSON. */
  parameters: string;
  /** The request id of the money that was taken for it. */
  payment: string;
}

/** In the "|"-separated description: method, reference, remark, tendered and change. The trail comes after them. */
const OWN_FIELDS = 5;

/** The hotel system's own id in a request id. */
export const idOf = (requestid = ''): string => requestid.split(',').slice(1).join();

const fieldsOf = ({ description }: Pick<PaymentLine, 'description'>) => (description ?? '').split('|');

export function trailOf(payment: Pick<PaymentLine, 'description'>): AccountTrail {
  const [charge, parameters = '', id = ''] = fieldsOf(payment).slice(OWN_FIELDS);
  // A way of paying may have a text of its own there.
  return parameters ? { charge, parameters, payment: id } : { charge: '', parameters, payment: '' };
}

/** Notes it on the payment in place of what was there; without a trail, the hotel has nothing to do with it. */
export function noteTrail(payment: PaymentLine, trail?: Partial<AccountTrail>): void {
  const own = fieldsOf(payment).slice(0, OWN_FIELDS);
  const { charge = '', parameters = '', payment: id } = trail ?? {};
  while (trail && own.length < OWN_FIELDS) own.push('');
  payment.description = [...own, ...(trail ? [charge, parameters] : []), ...(id ? [id] : [])].join('|');
  // A void stays marked as one.
  if (payment.foliodetailunkid) payment.updated ||= 1;
}

/** In place of an id that never came: it may stand, and only the hotel can take it back. */
export const UNTRACED = '?';

export const isUntraced = (payment: PaymentLine): boolean =>
  [trailOf(payment).charge, trailOf(payment).payment].includes(UNTRACED);

/** The hotel is to charge it, and has yet to hear of it. */
export const awaitsCharge = (payment: PaymentLine): boolean =>
  isLive(payment) && !!trailOf(payment).parameters && !trailOf(payment).charge;

/** Nobody else knows of it, neither the back office nor a hotel: it can be dropped, where others have to be voided. */
export const isDroppable = (payment: PaymentLine): boolean =>
  isTakenHere(payment) && isUnstored(payment) && !trailOf(payment).charge;
