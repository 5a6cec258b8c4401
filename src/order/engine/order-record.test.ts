/*
 * Checks the plain data of an order at its borders: the header and number of a new order, the
 * lines made for tips and payments, what is sent to the back office, and what is read from
 * outside. The tests share one master, and single cases override parts of it in a copy.
 * `fullOrder` builds a fresh order for the sending and reading tests, so changing it in one test
 * doesn't touch another.
 */
import type { DeviceRecord } from '../../core/records/session-records.ts';
import { OrderDataFilter } from './order-data-filter.ts';
import type { DeviceMaster } from './order-master.ts';
import { OrderParams } from './order-params.ts';
import type { OrderRecord } from './order-record.ts';
import { PaymentFactory } from './payment-factory.ts';
import { readOrder } from './read-order.ts';
import { chargeOf, discountOf, NOW, taxRate, testMaster } from './testing/master.fixture.ts';
import { buildOrder } from './testing/random-order.fixture.ts';

/**
 * The tax group "ten" holds a single rate of 10, and `fullOrder` refers to it by that name. The
 * waiter id has to show up on the dine-in header.
 */
const master = testMaster({ ten: [taxRate('1', 10)] }, { waiterId: '4' });

/**
 * Puts something into items, modifiers, discounts, charges, tips and payments, because the tests
 * below read the first entry of several of these lists.
 */
function fullOrder(): OrderRecord {
  const source = { productunkid: '1', product_name: '7', price: 10, taxgroupunkid: 'ten' };
  const line = { quantity: 2, discounts: [discountOf(10)] };
  const modifiers = [{ ...line, source: { ...source, modifieritemtranunkid: '1' } }];
  const items = [{ ...line, source, modifiers, divisor: 1, voided: false }];
  const charges = [chargeOf(5, { taxgroupunkid: 'ten' })];
  return buildOrder({ items, discounts: [discountOf(5)], charges, tips: [1], payments: [5] }, master);
}

describe('a new order', () => {
  it.each([
    [1, { ordertype: 'DINEIN', waiterunkid: '4', expected_delivery_time: 0 }],
    [4, { ordertype: 'DELIVERY', waiterunkid: '', expected_delivery_time: 30 }],
  ])('of type %d', (type, expected) => {
    // `toMatchObject` looks only at the fields named here; other header fields may change without
    // failing this test.
    const common = { type, isNewOrder: 1, pax: 1, display_order_no: '', seasonmasterunkid: null, time: NOW };
    expect(new OrderParams(master).initOrderParams(type)).toMatchObject({ ...common, ...expected });
  });

  const outletPrefix = {
    useoutletprefix: '1',
    app_order_prefix: 'A',
    device_prefix: '{YYYY}/{MM}',
    next_counter: 5,
  };
  // Built with the same default locale as the code under test, so the expected name fits whatever
  // language the machine uses.
  const march = new Date(2024, 2).toLocaleString(undefined, { month: 'short' });

  // The last column lists the counters stored: an empty list proves that no number was used up. A
  // device prefix that ends in a dash keeps it, which gives the double dash in "T-1--9". The first
  // row relies on `NOW` lying in March 2024.
  it.each<[Partial<DeviceRecord>, Partial<DeviceMaster>, string, number[]]>([
    [{ device_prefix: 'K{YY}{MMM}', app_order_prefix: 'A', next_counter: '17' }, {}, `K24${march}-17`, [18]],
    [outletPrefix, { now: () => '2024-01-31 23:59:59' }, 'A-2024/1-5', [6]],
    [{ device_prefix: 'T-1-', next_counter: 9 }, {}, 'T-1--9', [10]],
    [outletPrefix, { platform: 'web' }, '', []],
    [outletPrefix, { centralNumbering: '1' }, '', []],
    [{}, {}, '', []],
  ])('on the device %j with %j is numbered "%s"', (device, more, number, counters) => {
    const stored: number[] = [];
    // `more` is spread last so that a case can replace the clock, platform or numbering of the
    // shared master.
    const params = new OrderParams({ ...master, device, storeCounter: (next) => stored.push(next), ...more });
    expect([params.getTimingAndNumberForNewOrder().display_order_no, stored]).toEqual([number, counters]);
  });
});

describe('tips and payments', () => {
  const factory = new PaymentFactory(master);

  it('keeps a tip to 4 places', () => {
    // The value comes as text and is rounded up in the fourth place, from 12.345678 to 12.3457.
    // Index 0 gives item number 1.
    expect(factory.initTip({ value: '12.345678' }, 0)).toMatchObject({ amount: 12.3457, itemno: 'ITMNO_1' });
  });

  // Both cases enter the name "Ana"; the type alone decides whether the line keeps it.
  it.each([
    ['cityledger', 'Ana'],
    ['cash', ''],
  ])('a %s entry gives the name "%s" and never the PIN', (type, name) => {
    const entry = {
      amount: '5',
      paymentmethod: 'Acme',
      paymenttype: 'KIND',
      remarkValue: 'lunch',
      userpin: '4711',
      trandetail: 'Till 2',
    };
    const line = factory.initPaymentObj({ ...entry, type, name: 'Ana' });
    // The middle piece of the description is empty because the entry has no reference. The line's
    // `type` comes from the entry's `paymenttype`, not from its `type`.
    expect(line).toMatchObject({ amount: 5, name, userpin: '', type: 'KIND', description: 'Acme||lunch' });
    expect(line.trandetail).toBe('Till 2');
  });
});

it('sends only what the back office keeps, and leaves the order alone', () => {
  // Of these four additions only `trandata` may be sent.
  const order = {
    ...fullOrder(),
    deleteguestdata: [],
    ispmsactive: true,
    isVoidRequest: true,
    trandata: [1],
  };
  order.paymentdata[0].currentvoidpayment = true;
  // A deep copy, since a filter that changed a nested line would change a shallow copy along with
  // the order.
  const before = structuredClone(order);
  const sent = OrderDataFilter.filterOrderData(order);

  expect(order).toEqual(before);
  // Joining the keys checks their order as well as their names.
  expect(Object.keys(sent).join()).toBe(
    'guestdata,orderdata,discountdata,extrachargedata,tipdata,paymentdata,roundoff,trandata',
  );
  expect(sent.paymentdata).toEqual(order.paymentdata);
  // The discount is calculated on 20, the price of 10 times the quantity of 2.
  expect(sent.orderdata[0].discount[0].calculateon).toBe(20);
  const { guestdata, orderdata, extrachargedata } = sent;
  // The quotes make each name match as a whole, so "total" doesn't hit a longer key such as
  // "totalExtracharge".
  const left =
    /"(isNewOrder|foliounkid|totalprice|totalmodprice|total|addFlag|productPrice|apply_after_tax)"/;
  // Payments are left out of this search because they are sent as they stand, which the comparison
  // above requires.
  expect(JSON.stringify([guestdata, orderdata, extrachargedata])).not.toMatch(left);
});

describe('reading an order from outside', () => {
  it('gives the same record when every number came as text', () => {
    const order = JSON.parse(JSON.stringify(fullOrder())) as OrderRecord;
    // The replacer reaches numbers at every depth; booleans, nulls and texts pass unchanged.
    const asText = JSON.stringify(order, (_, value: unknown) =>
      typeof value === 'number' ? `${value}` : value,
    );
    const read = readOrder(JSON.parse(asText) as OrderRecord);
    // Picks the header, tips and round-off whole and samples from the other lists. `toEqual` tells
    // 5 from "5", so a picked number left as text fails the test.
    const typed = ({
      guestdata,
      orderdata,
      tipdata,
      roundoff,
      discountdata,
      paymentdata,
      extrachargedata,
    }: OrderRecord) => [
      { guestdata, tipdata, roundoff },
      orderdata.map((line) => [
        line.quantity,
        line.tax,
        line.modifier[0].price,
        line.discount[0].discountamount,
      ]),
      [discountdata[0].value, paymentdata[0].amount, paymentdata[0].type, extrachargedata[0].total],
    ];
    expect(typed(read)).toEqual(typed(order));
  });

  it('makes ids text and fills in missing lists', () => {
    const read = readOrder(
      JSON.parse('{"orderdata":[{"productunkid":5,"product_name":"7","tax":null}]}') as object,
    );
    // The name "7" looks like a number but has to stay text, while the id 5 becomes text. A null
    // list and a missing one both end up empty.
    expect(read.orderdata).toEqual([
      { productunkid: '5', product_name: '7', tax: [], discount: [], modifier: [] },
    ]);
    expect(read.paymentdata).toEqual([]);
  });
});
