import { expect, test } from 'vitest';
import type { OrderTypeConfig } from '../../core/records/outlet-records.ts';
import type { OrderHeader } from '../../order/engine/order-record.ts';
import { isGuestEmail } from './email.rules.ts';
import {
  type FormValues,
  headerWith,
  leadingProblem,
  type Problems,
  shownFields,
  validateFields,
  valueOf,
  valuesOf,
  withoutEmptyLists,
} from './order-information.rules.ts';

const [DINE_IN, TAKE_AWAY, ROOM, DELIVERY, NO_CHARGE] = [1, 2, 3, 4, 5];
const header = {
  guestunkid: 'g1',
  pax: 1,
  expected_delivery_time: 30,
  notificationtypeunkid: null,
} as OrderHeader;

function problems(orderType: number, config: OrderTypeConfig, typed: Partial<FormValues>, eInvoice = false) {
  return validateFields({ ...valuesOf(header), ...typed }, { orderType, config, eInvoice });
}

test.each<[string, number, OrderTypeConfig, string[]]>([
  [
    'a switch counts as text or number',
    DINE_IN,
    { paxwise: 1, waiter: '1', remark: '0' },
    ['waiterunkid', 'pax'],
  ],
  ['room service always has the name', ROOM, { guestname: '0' }, ['fname']],
  ['no charge always has the account', NO_CHARGE, {}, ['nochargeaccount']],
  ['take-away has neither pax nor party', TAKE_AWAY, { paxwise: '1', partytype: '1' }, []],
  [
    'delivery',
    DELIVERY,
    { paxwise: '1' },
    ['mobile', 'zipcode', 'city', 'address', 'expected_delivery_time'],
  ],
  ['zip code and city open no section', DINE_IN, { zipcode: '1', city: '1' }, []],
  ['but join one', DINE_IN, { city: '1', referenceno: '1' }, ['city', 'ref_no']],
])('shown: %s', (_, orderType, config, expected) => {
  expect([...shownFields({ orderType, config })]).toEqual(expected);
});

test.each<[number, OrderTypeConfig, Partial<FormValues>, Problems]>([
  [DINE_IN, {}, { pax: '' }, {}],
  [DINE_IN, { mandatorypaxwise: '1' }, { pax: '' }, { pax: 'required' }],
  [DINE_IN, {}, { pax: '0' }, { pax: 'paxTooLow' }],
  [DINE_IN, {}, { pax: '999' }, {}],
  [DINE_IN, {}, { pax: '1000' }, { pax: 'paxTooHigh' }],
  [
    DINE_IN,
    { mandatorywaiter: 1, mandatorypartytype: '1' },
    {},
    { waiterunkid: 'required', notificationtypeunkid: 'required' },
  ],
  [DINE_IN, {}, { mobile: '(020)555-0', phone: '+12345' }, {}],
  [DINE_IN, {}, { mobile: '202 5550104', phone: '12345' }, { mobile: 'mobile', phone: 'phone' }],
  [DINE_IN, {}, { mobile: '1'.repeat(21), phone: '1'.repeat(20) }, { mobile: 'mobile' }],
  [DINE_IN, {}, { email: 'nonsense' }, {}],
  [DINE_IN, { emailinfo: '1' }, { email: '' }, {}],
  [DINE_IN, { emailinfo: '1' }, { email: 'nonsense' }, { email: 'email' }],
  [DINE_IN, { mandatoryemailinfo: '1' }, { email: 'nonsense' }, { email: 'email' }],
  [DELIVERY, {}, { expected_delivery_time: '' }, { mobile: 'required', expected_delivery_time: 'required' }],
  [DELIVERY, {}, { mobile: '123456', expected_delivery_time: '0' }, {}],
  [DELIVERY, {}, { mobile: '123456', expected_delivery_time: '1440' }, {}],
  [DELIVERY, {}, { mobile: '123456', expected_delivery_time: '1441' }, { expected_delivery_time: 'minutes' }],
  [NO_CHARGE, {}, {}, { nochargeaccount: 'required' }],
])('type %i with %j and %j: %j', (orderType, config, typed, expected) => {
  expect(problems(orderType, config, typed)).toEqual(expected);
});

test('a no-charge account that can no longer be chosen is not required', () => {
  expect(
    validateFields(valuesOf(header), {
      ...{ orderType: NO_CHARGE, config: {}, eInvoice: false },
      isSaved: true,
    }),
  ).toEqual({});
});

test.each([
  ['202 555 0101', '2025550101'],
  ['+1 (202) 555.0101', '+1(202)5550101'],
])('the number %j, taken over or typed, is %j', (number, plain) => {
  expect(valuesOf({ ...header, phone: number }).phone).toBe(plain);
  expect(problems(ROOM, {}, { mobile: valueOf('mobile', number) })).toEqual({});
});

test('nobody has to choose a waiter where there are none', () => {
  const config = withoutEmptyLists(
    { mandatorywaiter: '1', mandatorypartytype: '1' },
    { waiter: [], partytype: [1] },
  );
  expect(problems(DINE_IN, config, {})).toEqual({ notificationtypeunkid: 'required' });
});

test('an e-invoice needs the address only of a guest with a tax number', () => {
  const guest = { gstin_number: 'GB1', fname: 'A', address: 'B' };
  expect(problems(TAKE_AWAY, {}, guest, true)).toEqual({ zipcode: 'required', city: 'required' });
  expect(problems(TAKE_AWAY, {}, { ...guest, gstin_number: '' }, true)).toEqual({});
  expect(problems(TAKE_AWAY, {}, guest, false)).toEqual({});
});

test('of several problems the mobile is told before the phone, and an empty field by no notice of its own', () => {
  expect(leadingProblem({ fname: 'required', phone: 'phone', mobile: 'mobile' })).toBe('mobile');
  expect(leadingProblem({ mobile: 'required' })).toBeUndefined();
});

test('a header saved without pax keeps its other fields, and can be saved again', () => {
  const saved = headerWith(header, { ...valuesOf(header), pax: '' });
  expect(saved).toMatchObject({ ...header, pax: 0 });
  expect(problems(DINE_IN, {}, valuesOf(saved))).toEqual({});
});

test.each([
  ["Sean.O'Brien+pos@Mail.example", true],
  ['jürgen@bücher.例え', true],
  ['"a b\\""@c.d', true],
  ['a@1.b2.c', true],
  ['a@localhost', false],
  ['a@b.c1', false],
  ['a..b@c.de', false],
  ['a@-b.de', false],
  ['a b@c.de', false],
  [`a@${'a.'.repeat(200)}!`, false],
])('the address %j is valid: %s', (address, valid) => {
  expect(isGuestEmail(address)).toBe(valid);
});
