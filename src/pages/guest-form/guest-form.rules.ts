import { isPhoneNumber } from '../../core/phone-number.ts';
import type { GuestRecord } from '../../services/guests/guest-record.ts';

const DOMAIN_PART = '[a-z\\d]([a-z\\d-]{0,61}[a-z\\d])?';
const EMAIL = new RegExp(
  `^(?=.{1,254}$)(?=.{1,64}@)[\\w+-]+(\\.[\\w+-]+)*@(${DOMAIN_PART}\\.)+[a-z]{2,4}$`,
  'i',
);
const DAY = /^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])$/;

export type CheckedField = 'name' | 'email' | 'mobile' | 'phone';

/**
 * Empty, where the field must be filled, or filled with something that it can't hold. What a guest came with stays
 * good: not everybody who ordered by phone has an e-mail address.
 */
export function isWrong(guest: GuestRecord, field: CheckedField, stored?: GuestRecord): boolean {
  const value = guest[field];
  if (value === stored?.[field]) return false;
  if (field === 'name') return !value.trim();
  if (field === 'email') return !EMAIL.test(value);
  return value ? !isPhoneNumber(value) : field === 'mobile';
}

/** The one thing to tell the user: a wrong number comes before the missing fields. */
export function complaintOf(
  guest: GuestRecord,
  stored?: GuestRecord,
): 'mobile' | 'phone' | 'marked' | undefined {
  const number = (['mobile', 'phone'] as const).find(
    (field) => guest[field] && isWrong(guest, field, stored),
  );
  const marked = (['name', 'email', 'mobile'] as const).some((field) => isWrong(guest, field, stored));
  return number ?? (marked ? 'marked' : undefined);
}

/** Null for no date, and for what isn't one, such as a database's "0000-00-00". */
export const dayOrNull = (text: string | null): string | null => (text && DAY.test(text) ? text : null);
