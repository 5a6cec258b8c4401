import { expect, it } from 'vitest';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import {
  type OrderItemLine,
  type OrderRecord,
  type PaymentLine,
  VoidKind,
} from '../../order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../order/engine/order-totals.ts';
import { orderOf, testMaster } from '../../order/engine/testing/master.fixture.ts';
import { deviceName, noteClaim, readEntry, withAddedLines } from './contactless.rules.ts';
import { hubFormOf } from './engine/hub-form.ts';
import type { HubItem, PenaltyBand } from './hub-order.ts';
import { penaltyAt, stockEntries, timingsProblem } from './hub.rules.ts';

const master = testMaster();
const model = new OrderItemModel(master);
const totalsOf = (order: OrderRecord) => new OrderTotalsCalculator(master).calculateOrderAmount(order);

const soup = (quantity: number, more: Partial<OrderItemLine> = {}): OrderItemLine => ({
  ...model.prepareItem({ productunkid: '1', product_name: 'Soup', price: 10, quantity }),
  ...more,
});

function saved(type: number, orderdata: OrderItemLine[], neworderdata?: OrderItemLine[]): OrderRecord {
  const order = orderOf({ orderdata, neworderdata });
  Object.assign(order.guestdata, { foliounkid: '5', type });
  return order;
}

it.each<[string, OrderRecord, number[]]>([
  ['the same seat', saved(1, [soup(2)], [soup(1)]), [3]],
  ['a dish with a remark of its own', saved(1, [soup(2)], [soup(1, { remark: 'No nuts' })]), [2, 1]],
  ['the line without a remark', saved(1, [soup(2, { remark: 'No nuts' }), soup(1)], [soup(1)]), [2, 2]],
  ['another seat', saved(1, [soup(2)], [soup(1, { pax: 2 })]), [2, 1]],
  ['another seat of a take-away', saved(2, [soup(2)], [soup(1, { pax: 2 })]), [3]],
  ['a line with a voided unit', saved(1, [soup(2), soup(1, { void: 1, addFlag: -1 })], [soup(1)]), [3]],
  ['a line with two voided units', saved(1, [soup(2), soup(2, { void: 1, addFlag: -1 })], [soup(1)]), [3, 1]],
  ['it, and all at once', saved(1, [soup(2), soup(2, { void: 1, addFlag: -1 })], [soup(2)]), [4]],
])("bills a guest's addition to %s", (_, order, quantities) => {
  const before = structuredClone(order);
  const merged = withAddedLines(order, model);
  expect(merged.orderdata.map((line) => line.quantity)).toEqual(quantities);
  expect(merged).not.toHaveProperty('neworderdata');
  expect(order).toEqual(before);
});

it('shows only the added lines of an addition, and of a voided order what went with it', () => {
  const addition = hubFormOf(saved(1, [soup(2)], [soup(1)]), { totalsOf }).order;
  expect(addition).toMatchObject({
    details: { status: 'Confirmed', gross_total: 10 },
    items: [{ quantity: 1 }],
  });

  const order = saved(1, [soup(1, { void: 2, devideBy: 2 }), soup(4, { void: 1 })]);
  order.guestdata.isvoid = 5;
  expect(hubFormOf(order, { totalsOf, voided: true }).order).toMatchObject({
    details: { isvoid: 'rejected', source: 'app' },
    items: [{ quantity: 0.5, gross_amount: 5 }],
  });
});

it.each<[string, number, Partial<PaymentLine>, object[], string]>([
  ['an order', 30, {}, [{ amount: 30 }], 'PAID'],
  ['an order before its addition', 20, {}, [{ amount: 20 }], 'PENDING'],
  ['nothing, since the card was declined', 30, { void: VoidKind.failOnlinePayment }, [], 'PENDING'],
])('shows who has paid for %s', (_, amount, fields, payments, payment_status) => {
  const order = saved(1, [soup(2)], [soup(1)]);
  order.paymentdata = [{ amount, baldue: 0, void: 0, ...fields } as PaymentLine];
  const form = hubFormOf(order, { totalsOf });
  expect(form).toMatchObject({ payments, order: { details: { payment_status } } });
  const voided = hubFormOf(order, { totalsOf, voided: true });
  expect(voided.payments).toHaveLength(payments.length);
});

it.each([
  null,
  'text',
  { queueunkid: '1', orderInfo: 7 },
  { queueunkid: '1', orderInfo: { guestdata: { guestunkid: '1' }, orderdata: [null] } },
  { orderInfo: { guestdata: { guestunkid: '1' } } },
  { queueunkid: { toString: 1 }, orderInfo: { guestdata: { guestunkid: '1' }, orderdata: [] } },
])('takes %j for no order', (data) => expect(readEntry(data)).toBeUndefined());

it.each([
  ['30', '30', ''],
  ['', '30', 'All fields are required!'],
  ['ten', '30', 'Only numbers are allowed!'],
  ['-5', '30', 'Only numbers are allowed!'],
  ['31', '40', 'Preparation time cannot be greater than 30 minutes!'],
  ['25', '9', 'Preparation time cannot be greater than delivery time!'],
])('answers the timings %j and %j with %j', (preparation, delivery, problem) => {
  expect(timingsProblem(preparation, delivery)).toBe(problem);
});

it('finds the penalty of the moment, and the last one beyond all bands', () => {
  const bands = [
    { start_duration: '0', end_duration: '60', penalty_amount: 2 },
    { start_duration: 61, end_duration: 300, penalty_amount: 5 },
  ] as PenaltyBand[];
  expect([60, 61, 400].map((seconds) => penaltyAt(bands, seconds).penalty_amount)).toEqual([2, 5, 5]);
});

it("gives a variant's options their item's kind", () => {
  const items = [{ ref_id: 'ig_1', options: [{ ref_id: 7 }] }, { ref_id: 7 }] as HubItem[];
  expect(stockEntries(items).map(({ itemtype }) => itemtype)).toEqual(['variant', 'variant', 'item']);
});

it("reads a blocked phone's name", () => {
  expect(['{&#34;platform&#34;:&#34;android&#34;}', '{}', 'nonsense', null].map(deviceName)).toEqual([
    'android',
    '',
    '',
    '',
  ]);
});

it('strangers who name paid orders without end fill no memory, and push out no claim that comes after theirs', () => {
  const claims = new Set<string>();
  for (let n = 0; n < 20_000; n++) noteClaim(claims, `${n}`.padEnd(n % 2 ? 100_000 : 200));
  noteClaim(claims, '4711');
  expect([...claims].join('').length).toBeLessThan(250_000);
  expect(claims).toContain('4711');
});
