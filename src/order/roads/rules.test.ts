import { describe, expect, it } from 'vitest';
import { utcDateTimeText } from '../../core/dates/date-forms.ts';
import type { GeneralConfig } from '../../core/records/outlet-records.ts';
import { DiscountCalculator } from '../engine/discount-calculator.ts';
import type { ModifierLine, OrderHeader, OrderItemLine, TipLine } from '../engine/order-record.ts';
import { OrderTotalsCalculator } from '../engine/order-totals.ts';
import { chargeOf, discountOf, orderOf, testMaster } from '../engine/testing/master.fixture.ts';
import { AFTER_HOURS, type GatedOperation, isPastDayCloseHours } from './day-close.rules.ts';
import { asksAboutGuest } from './guest-form.rules.ts';
import { barOrderOf, markedAsSaved } from './save.rules.ts';
import { additionalInfoFault, creditLeftIfExceeded } from './tender.rules.ts';
import { isAsShown, mayVoid, stillMade } from './void.rules.ts';

describe('the bar controller', () => {
  const line = (oldquantity: number, quantity: number, modifier: Partial<ModifierLine>[] = []) =>
    ({ bccode: '77', oldquantity, quantity, modifier }) as OrderItemLine;

  it.each([
    ['2 raised to 5', line(2, 5), '77,77,77'],
    ['an unchanged line', line(2, 2), undefined],
    ['a voided line', { ...line(0, 2), void: 1 as const }, undefined],
    ['a lowered line', line(2, 1), undefined],
    ['a new double shot on a saved line', line(1, 1, [{ bccode: '9', quantity: 2 }]), '9,9'],
    ['one more with its saved shot', line(1, 2, [{ bccode: '9', quantity: 1, oldquantity: 1 }]), '77,9'],
  ])('pours for %s', (_, changed, codes) => {
    expect(barOrderOf(orderOf({ orderdata: [changed] }))?.Itemcode).toBe(codes);
  });

  it.each([
    ['DINEIN', { waitercode: '3456', tablecode: '8765' }],
    ['TAKEAWAY', { waitercode: '555555', tablecode: '0' }],
  ])('is told who ordered a %s', (ordertype, who) => {
    const guestdata = {
      ordertype,
      waiterunkid: '123456',
      tableunkid: '98765',
      userunkid: '555555',
    } as OrderHeader;
    expect(barOrderOf(orderOf({ guestdata, orderdata: [line(0, 1)] }))).toMatchObject(who);
  });
});

it.each([
  ['ONORDER', 500, 500, 0, 0, 500],
  ['ONORDER', 500, 600, 200, 0, 300],
  ['ONORDER', 500, 499.99, 0, 0, undefined],
  ['MONTHLY', 1000, 150, 0, 900, 100],
  ['MONTHLY', 1000, 150, 0, 1100, 0],
  ['DAILY', 1000, 150, 60, 900, undefined],
  ['DAILY', 0.8, 0.1, 0, 0.7, 0.1],
  ['NOLIMIT', 0, 150, 0, 0, undefined],
  ['', 0, 150, 0, 0, undefined],
])(
  '%s limit %d, total %d, paid %d, spent %d: credit left %s',
  (kind, limit, finalTotal, totalPaid, spent, left) => {
    expect(creditLeftIfExceeded(kind, limit, { finalTotal, totalPaid }, spent)).toBe(left);
  },
);

it.each([
  ['', '', 'front_common.lbl_reference_remark_mandatory'],
  [' ', 'b', 'front_common.lbl_reference_mandatory'],
  ['a', '', 'front_common.lbl_remark_mandatory'],
  ['a', 'b|c', 'front_common.lbl_pipe_not_allowed'],
  ['a', 'b', undefined],
])('required reference "%s" and remark "%s": %s', (reference, remark, fault) => {
  const type = { reference: '1', remark: '1', mandatoryreference: '1', mandatoryremark: '1' };
  expect(additionalInfoFault(type, reference, remark)).toBe(fault);
});

describe('the right to void', () => {
  const running = { foliounkid: '1', orderDate: 'today', isSettled: false };
  const settled = { ...running, isSettled: true };
  const earlier = { ...settled, orderDate: 'yesterday' };

  it.each([
    [[running], ['267'], true],
    [[settled], ['267', '138'], false],
    [[running, settled], ['268'], false],
    [[running, settled], ['267', '268'], true],
    [[earlier], ['267', '268'], false],
    [[earlier, running], ['138'], true],
    [[settled, earlier], ['268'], true],
  ])('%j with %j: %s', (orders, codes, allowed) => {
    expect(mayVoid(orders, codes, 'today')).toBe(allowed);
  });
});

it.each([
  ['12.50', 12.5, true],
  ['12.49', 12.495, true],
  ['0.00', -5, true],
  ['3.70', 91.22, false],
  ['12.50', 0, false],
])(
  'an order that is listed with %s, and owes %d, may be voided as it was shown: %s',
  (due, owed, expected) => {
    const order = orderOf({ tipdata: [{ amount: owed, void: 0 } as TipLine] });
    const row = { foliounkid: '1', orderDate: 'today', isSettled: Number(due) <= 0, due };
    expect(isAsShown(order, row, undefined, 2)).toBe(expected);
  },
);

it.each([
  ['20:10:00', '2026-01-02 20:10:00', '20:40:00', true],
  ['20:10:00', '2026-01-02 20:10:00', '21:20:00', false],
  ['20:10:00, on the next working day', '2026-01-03 20:10:00', '20:40:00', true],
  ['23:50:00, before midnight', '2026-01-01 23:50:00', '00:20:00', true],
  ['an unknown time', '', '20:40:00', true],
  ['20:30:00, yesterday', '2026-01-01 20:30:00', '20:40:00', false, '2026-01-01 20:30:00'],
])('the kitchen may still make a dish of %s at %3$s: %4$s', (_, order_time, time, expected, changed?) => {
  const now = new Date(`2026-01-02T${time}`);
  const updated_at = utcDateTimeText(changed ? new Date(changed) : now);
  const order = orderOf({
    guestdata: { updated_at } as OrderHeader,
    orderdata: [{ order_time, modified_time: '' } as OrderItemLine],
  });
  expect(stillMade(order, now)).toHaveLength(expected ? 1 : 0);
});

describe('the allowed hours', () => {
  const general = {
    activatedayclose: '1',
    notifydayclose: '1',
    workingdate: '2024-05-01',
    notifyafterhours: '23:30',
    systemdate: '2024-05-02 00:10:00',
  };

  it.each<[GeneralConfig, GatedOperation, boolean, string?]>([
    [{}, '', true],
    [{ systemdate: '2024-05-01 23:00:00' }, '', false],
    [{ systemdate: '2024-05-01 23:30:00' }, '', false],
    [{ workingdate: '2024-05-01 00:00:00' }, '', true],
    [{ notifyafterhours: '04:00', systemdate: '2024-05-01 20:00:00' }, AFTER_HOURS, false],
    [{ notifyafterhours: '04:00', systemdate: '2024-05-02 03:59:00' }, AFTER_HOURS, false],
    [{ notifyafterhours: '04:00', systemdate: '2024-05-02 04:01:00' }, AFTER_HOURS, true],
    [{ notifyafterhours: '03:00', systemdate: '2024-05-02' }, '', false],
    [{ notifyafterhours: '02:00', systemdate: '2024-05-02' }, '', true],
    [{ notifyafterhours: '', systemdate: '2024-05-01 23:59:00' }, '', false],
    [{ notifyafterhours: '', systemdate: '2024-05-02' }, '', true],
    [{ activatedayclose: '0' }, AFTER_HOURS, false],
    [{ notifydayclose: '0', workingtrandate: '1' }, '', false],
    [{ notifydayclose: '0', workingtrandate: '1' }, AFTER_HOURS, true],
    [{ systemdate: '2024-05-01' }, '', false, '2024-05-01T23:29'],
    [{ systemdate: '2024-05-01' }, '', true, '2024-05-01T23:31'],
    [{ systemdate: '2024-05-01 09:00:00' }, AFTER_HOURS, true, '2024-05-03T08:00'],
  ] as const)('with %j for "%s" are over: %s', (changes, operation, over, clock = '2024-05-01T02:30') => {
    expect(isPastDayCloseHours({ ...general, ...changes }, operation, new Date(clock))).toBe(over);
  });
});

it.each([
  [1, { paxwise: '1' }, true],
  [1, { city: '1', guestname: '0' }, false],
  [2, { paxwise: '1', partytype: '1', guestinfoonsettlement: '1' }, false],
  [2, { guestname: '1' }, true],
  [3, {}, true],
  [4, {}, false],
  [4, { paxwise: '1' }, false],
  [4, { mobile: '1' }, true],
  [5, {}, true],
])('order type %i with %j has questions about the guest: %s', (orderType, config, expected) => {
  expect(asksAboutGuest({ orderType, config })).toBe(expected);
});

it('counts order discounts and charges as saved after an offline save, so that taking them off is a void', () => {
  const master = testMaster();
  const order = orderOf({
    discountdata: [new DiscountCalculator(master).calculateOrderDiscount(discountOf(10), [], 100, 100)],
    extrachargedata: [new OrderTotalsCalculator(master).calculateExtracharge(chargeOf(5), 100, 100)],
  });
  expect(markedAsSaved(order)).toMatchObject({
    discountdata: [{ isNew: 0 }],
    extrachargedata: [{ isnew: 0 }],
  });
});
