import { expect, it } from 'vitest';
import { type GuestRecord, guestRecord } from '../../services/guests/guest-record.ts';
import { complaintOf, dayOrNull } from './guest-form.rules.ts';

const GOOD = { ...guestRecord(), name: 'Ida', mobile: '+1(202)555-0101', email: 'ida_h.1@mail-box.co.uk' };

it.each<[Partial<GuestRecord>, ReturnType<typeof complaintOf>]>([
  [{}, undefined],
  [{ name: '  ' }, 'marked'],
  [{ mobile: '' }, 'marked'],
  [{ mobile: '12345', phone: 'x', name: '' }, 'mobile'],
  [{ mobile: '202 555 0101' }, 'mobile'],
  [{ mobile: '1'.repeat(21) }, 'mobile'],
  [{ phone: '55501x1', email: '' }, 'phone'],
  [{ email: '' }, 'marked'],
  [{ email: 'ida@mail.c' }, 'marked'],
  [{ email: 'ida@mail.travel' }, 'marked'],
  [{ email: 'ida-m+h@mail.com' }, undefined],
  [{ email: 'ida..h@mail.com' }, 'marked'],
  [{ email: 'ida@-mail.com' }, 'marked'],
])('a guest with %j: %s', (change, complaint) => {
  expect(complaintOf({ ...GOOD, ...change })).toBe(complaint);
});

it('lets a guest keep what he came with, and checks what is changed', () => {
  const stored = { ...GOOD, email: '', mobile: '202 555 0101' };
  expect(complaintOf({ ...stored, city: 'Oulu' }, stored)).toBeUndefined();
  expect(complaintOf({ ...stored, email: 'ida@mail' }, stored)).toBe('marked');
  expect(complaintOf({ ...GOOD, email: '' }, GOOD)).toBe('marked');
});

it('takes only real days', () => {
  expect(['1990-02-28', '0000-00-00', '28/02/1990', ''].map(dayOrNull)).toEqual([
    '1990-02-28',
    null,
    null,
    null,
  ]);
});
