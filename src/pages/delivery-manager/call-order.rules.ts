import { readDate } from '../../core/dates/date-forms.ts';
import type { Numeric } from '../../core/records/values.ts';

/** A known guest; what else a row holds goes to the order's form with it. */
export interface CallOrderGuest {
  contractunkid: string;
  /** The back office's key of the guest, by which past orders are found. */
  guestunkid?: string;
  fname: string;
  mobile: string;
  phone: string;
  email: string;
  address: string;
  birthdate?: string;
  formatted_birthdate?: string;
  anniversary?: string;
}

export interface GuestPastOrder {
  display_order_no: string;
  order_datetime: string;
  total: Numeric;
  outlet_name: string;
  source: string;
  driver_waiter_info: string;
}

const UNKNOWN = '--';

/** Empties whatever the guest before has left in the form. */
const BLANK = Object.fromEntries(
  'contractunkid fname mobile phone email gstin_number plumocardno address city zipcode deliveryinfo'
    .split(' ')
    .map((field) => [field, '']),
);

/** Without `guestunkid`: in an order that name is the order's own key. */
export function formValuesOf(guest: Partial<CallOrderGuest>): object {
  const { birthdate, formatted_birthdate, anniversary, guestunkid, ...values } = guest;
  return { ...BLANK, ...values };
}

export function insightsOf(
  { birthdate, formatted_birthdate = '' }: Partial<CallOrderGuest>,
  now = Date.now(),
) {
  if (!birthdate) return { birthdate: UNKNOWN, age: UNKNOWN };
  const age = Math.abs(new Date(now - readDate(birthdate).getTime()).getUTCFullYear() - 1970);
  return { birthdate: formatted_birthdate, age: Number.isNaN(age) ? UNKNOWN : String(age) };
}
