import { OrderTypeCode } from '../../core/enumerations.ts';
import type { Floor, Waiter } from '../../core/records/master-data.ts';
import { isPhoneNumber, phoneNumber } from '../../core/phone-number.ts';
import type { GuestField, OrderTypeConfig } from '../../core/records/outlet-records.ts';
import { type Id, isOn, sameId } from '../../core/records/values.ts';
import type { OrderHeader } from '../../order/engine/order-record.ts';
import { type Field, FIELDS, type OrderTypeSettings, switchOf } from '../../order/roads/guest-form.rules.ts';
import { isGuestEmail } from './email.rules.ts';

export { type Field, GUEST_FIELDS, shownFields } from '../../order/roads/guest-form.rules.ts';

const MAX_PAX = 999;
const MAX_DELIVERY_MINUTES = 1440;

/** Nobody can be made to choose from an empty list. */
export function withoutEmptyLists(
  config: OrderTypeConfig,
  lists: Partial<Record<GuestField, readonly unknown[]>>,
): OrderTypeConfig {
  const empty = Object.entries(lists).filter(([, rows]) => !rows.length);
  return { ...config, ...Object.fromEntries(empty.map(([name]) => [`mandatory${name}`, 0])) };
}

/** The header's fields that the form edits, all as text. */
export type FormValues = Record<Field, string>;

const E_INVOICE_FIELDS: Field[] = ['fname', 'address', 'city', 'zipcode'];
const REQUIRED_FOR_DELIVERY: Field[] = ['mobile', 'expected_delivery_time'];

export interface FormSettings extends OrderTypeSettings {
  /** The company issues e-invoices. */
  eInvoice: boolean;
  /** The order has been saved, and its no-charge account with it. */
  isSaved?: boolean;
}

export type Problem = 'required' | 'email' | 'paxTooLow' | 'paxTooHigh' | 'minutes' | 'mobile' | 'phone';
export type Problems = Partial<Record<Field, Problem>>;

export function isField(name: string): name is Field {
  return FIELDS.includes(name as Field);
}

/** What the form makes of a value, be it typed or taken over. */
export function valueOf(field: Field, value: string | number | null | undefined): string {
  const text = String(value ?? '');
  return field === 'mobile' || field === 'phone' ? phoneNumber(text) : text;
}

export function valuesOf(header: OrderHeader): FormValues {
  const values = Object.fromEntries(
    FIELDS.map((field) => [field, valueOf(field, header[field])]),
  ) as FormValues;
  // An empty pax is stored as 0, and must not come back as a typed 0.
  return { ...values, pax: Number(header.pax) ? values.pax : '' };
}

export function headerWith(header: OrderHeader, values: FormValues): OrderHeader {
  return {
    ...header,
    ...values,
    pax: Number(values.pax),
    expected_delivery_time: Number(values.expected_delivery_time),
    notificationtypeunkid: values.notificationtypeunkid || null,
  };
}

function needsEInvoice(values: FormValues, settings: FormSettings): boolean {
  return settings.eInvoice && values.gstin_number !== '';
}

export function lacksEInvoiceDetails(values: FormValues, settings: FormSettings): boolean {
  return needsEInvoice(values, settings) && E_INVOICE_FIELDS.some((field) => values[field] === '');
}

/** Whether or not the field is shown. */
export function isFieldMandatory(field: Field, values: FormValues, settings: FormSettings): boolean {
  const { orderType, config, isSaved } = settings;
  if (field === 'nochargeaccount') return orderType === OrderTypeCode.NoCharge && !isSaved;
  if (orderType === OrderTypeCode.Delivery && REQUIRED_FOR_DELIVERY.includes(field)) return true;
  if (needsEInvoice(values, settings) && E_INVOICE_FIELDS.includes(field)) return true;
  const name = switchOf(field);
  return !!name && isOn(config[`mandatory${name}`]);
}

function problemOf(field: Field, values: FormValues, settings: FormSettings): Problem | undefined {
  const value = values[field];
  const mandatory = isFieldMandatory(field, values, settings);
  if (value === '') return mandatory ? 'required' : undefined;
  switch (field) {
    case 'pax':
      if (Number(value) > MAX_PAX) return 'paxTooHigh';
      return Number(value) >= 1 ? undefined : 'paxTooLow';
    case 'expected_delivery_time':
      return Number(value) <= MAX_DELIVERY_MINUTES ? undefined : 'minutes';
    case 'mobile':
    case 'phone':
      return isPhoneNumber(value) ? undefined : field;
    case 'email':
      return (mandatory || isOn(settings.config.emailinfo)) && !isGuestEmail(value) ? 'email' : undefined;
    default:
      return undefined;
  }
}

export function validateFields(values: FormValues, settings: FormSettings): Problems {
  const found = FIELDS.map((field) => [field, problemOf(field, values, settings)] as const);
  return Object.fromEntries(found.filter(([, problem]) => problem));
}

/** The problems that are told by a notice of their own; of several, the first in this list. */
const LEADING = ['paxTooHigh', 'minutes', 'mobile', 'phone'] as const satisfies Problem[];
export type LeadingProblem = (typeof LEADING)[number];

export function leadingProblem(problems: Problems): LeadingProblem | undefined {
  return LEADING.find((problem) => Object.values(problems).includes(problem));
}

export function waiterByCode(waiters: readonly Waiter[], code: string): Waiter | undefined {
  return code
    ? waiters.find((waiter) => waiter.waiter_code?.toLowerCase() === code.toLowerCase())
    : undefined;
}

export function withWaiterOnTable(
  floors: readonly Floor[],
  tableId: Id,
  { waiterunkid, color }: Waiter,
): Floor[] {
  return floors.map((floor) => ({
    ...floor,
    tablelist: floor.tablelist.map((table) =>
      sameId(table.tableunkid, tableId) ? { ...table, waiterunkid, color } : table,
    ),
  }));
}
