import { findOrderTotal } from '../find-order-total.ts';
import type { OrderRecord, PaymentLine } from '../order-record.ts';
import { orderOf } from '../testing/master.fixture.ts';
import {
  isStray,
  isUnknown,
  learnt,
  messagesTo,
  type TaxRoads,
  type Told,
  voucherToVoid,
  withDue,
} from './tax-office.ts';

const PRINTER: TaxRoads = { printer: true, portal: false, keepsAnswers: true, hasOthers: true, digits: 2 };
const PORTAL: TaxRoads = { printer: false, portal: true, keepsAnswers: true, hasOthers: true, digits: 2 };

const CASH = { paymentmethod: 'Cash', amount: 40, hash_code: 1 };
const CARD = { paymentmethod: 'Card', amount: 40.8, hash_code: 2 };
const BANK = { paymentmethod: 'Bank', amount: 30, hash_code: 3 };
const FEE = { total: '0.8000', void: 0 };
const VOIDED = { void: 1 };

function paidWith(...payments: object[]): OrderRecord {
  const paymentdata = payments.map((payment) => ({
    ...{ void: 0, extracharge: [], paymenttype: 'Cash', foliodetailunkid: '1' },
    ...payment,
  })) as object[] as PaymentLine[];
  const charge = { total: '40.0000', rate: 40, tax: [], void: 0, hash_code: 9 };
  const order = { ...orderOf({ paymentdata }), extrachargedata: [charge] } as object as OrderRecord;
  return { ...order, guestdata: { ...order.guestdata, foliounkid: '5' } };
}

/** What the tax office hears after one save and after the next; of each voucher whether it is a void, and its payments. */
function heardOf(roads: TaxRoads, ...saves: OrderRecord[]): unknown[] {
  let told: Told = { answers: [] };
  return saves.map((saved) =>
    messagesTo(roads, saved, told).map(({ sale, isVoid }) => {
      const voucher = isVoid ? voucherToVoid(saved, { sale, answers: told.answers }) : saved;
      told = { sale: isVoid ? undefined : sale, answers: [] };
      const live = voucher.paymentdata.filter((line) => !line.void);
      return [isVoid, live.map(({ paymentmethod }) => paymentmethod)];
    }),
  );
}

const CASH_SALE = [false, ['Cash']];

it.each<[string, object[], object[], unknown[]]>([
  ['a change of an order that was paid before', [CASH], [CASH], []],
  [
    'cash changed to a card that costs extra',
    [CASH],
    [
      { ...CASH, ...VOIDED },
      { ...CARD, extracharge: [FEE] },
    ],
    [
      [true, ['Cash']],
      [false, ['Card']],
    ],
  ],
  ['a payment that was voided, and not replaced', [CASH], [{ ...CASH, ...VOIDED }], [[true, ['Cash']]]],
])('after a sale and %s', (_, before, after, expected) => {
  expect(heardOf(PRINTER, paidWith(...before), paidWith(...after))).toEqual([[CASH_SALE], expected]);
});

it('hears of the second of two parts that was replaced', () => {
  const [part, rest] = [{ ...CASH, amount: 10 }, BANK];
  const replaced = paidWith(part, { ...rest, ...VOIDED }, { ...CARD, amount: 30 });
  expect(heardOf(PRINTER, paidWith(part), paidWith(part, rest), replaced)).toEqual([
    [],
    [[false, ['Cash', 'Bank']]],
    [
      [true, ['Cash', 'Bank']],
      [false, ['Cash', 'Card']],
    ],
  ]);
});

it('voids a sale with the total that was paid, however the order is rounded by now', () => {
  const sold = paidWith({ ...CASH, amount: 41, extracharge: [FEE] });
  sold.roundoff = [{ amount: '0.2000' }] as OrderRecord['roundoff'];
  const saved = paidWith(
    { ...CASH, ...VOIDED, amount: 41, extracharge: [{ ...FEE, void: 1 }] },
    { ...CARD, amount: 40 },
  );
  saved.roundoff = [{ amount: '0.0000' }] as OrderRecord['roundoff'];
  const [{ sale }] = messagesTo(PRINTER, sold, { answers: [] });
  expect(findOrderTotal(voucherToVoid(saved, { sale, answers: [] })).finalTotal).toBe(41);
});

const withHeader = (order: OrderRecord, more: object) => ({
  ...order,
  guestdata: { ...order.guestdata, ...more },
});
const INVOICED = { receiptno: '7', gstin_number: 'TAX-9' };

it('holds one sale of a bill that went from a room to the till, where a printer and a portal tell of them', () => {
  const posting = { ...CASH, paymentmethod: 'Hotel', paymenttype: 'Posting' };
  const [onRoom, inCash] = [paidWith(posting), paidWith({ ...posting, ...VOIDED }, { ...CARD, amount: 40 })];
  const orders = [onRoom, inCash].map((order) => withHeader(order, INVOICED));
  expect(heardOf({ ...PRINTER, portal: true }, ...orders)).toEqual([
    [[false, ['Hotel']]],
    [
      [true, ['Hotel']],
      [false, ['Card']],
    ],
  ]);
});

it.each<[string, object]>([
  ['opened again', { ...CASH, ...VOIDED, paymenttype: 'Posting' }],
  ['sold without a printer', CASH],
])(
  'has an invoice cancelled that another till has %s, once its bill is paid anew at a printer',
  (_, payment) => {
    const roads = { ...PRINTER, portal: true };
    const invoiced = { ...INVOICED, FISCAL: { irn: 'IRN-7' } };
    const stored = withHeader(paidWith(payment), invoiced);
    const told = learnt(stored, undefined, roads);
    expect(messagesTo(roads, stored, told)).toEqual([]);
    const paid = withHeader(paidWith({ ...payment, ...VOIDED }, CARD), invoiced);
    const heard = messagesTo(roads, paid, told).map(({ sale, isVoid }) => [sale.by, isVoid]);
    expect(heard).toEqual([
      ['portal', true],
      ['printer', false],
    ]);
    // Whoever does that knows of the invoice by himself.
    expect(isStray(withDue(told, paidWith({ ...payment, ...VOIDED }), roads, true), roads)).toBe(false);
  },
);

it.each<[string, TaxRoads, OrderRecord, number]>([
  ['is paid in part', PRINTER, paidWith({ ...CASH, amount: 10 }), 0],
  ['is on a room', PRINTER, paidWith({ ...CASH, paymenttype: 'Posting' }), 0],
  [
    'is on a room, for the portal',
    PORTAL,
    withHeader(paidWith({ ...CASH, paymenttype: 'Posting' }), INVOICED),
    1,
  ],
  ['names no tax number', PORTAL, withHeader(paidWith(CASH), { receiptno: '7' }), 0],
  ['gets one after it was paid', PORTAL, withHeader(paidWith(CASH), INVOICED), 1],
  ['others have told of', PRINTER, withHeader(paidWith(CASH), { FISCAL: 'their answer' }), 0],
])('an order that %s is told %#', (_, roads, order, messages) => {
  expect(messagesTo(roads, order, learnt(order, { answers: [] }, roads))).toHaveLength(messages);
});

it('is asked for what others have told of an order that has waited on the device', () => {
  const orderdata = [{ modifier: [], discount: [], tax: [] }] as object[] as OrderRecord['orderdata'];
  const order = { ...withHeader(paidWith(CASH), { FISCAL: 'own answer' }), orderdata };
  const told = { answers: ['own answer'] };
  const waiting = { ...order, unsynced: true };
  expect([order, waiting].map((one) => isUnknown(one, told, PRINTER))).toEqual([false, true]);
});

it.each<[string, TaxRoads, object, boolean]>([
  ['with an answer', PRINTER, { FISCAL: 'their answer' }, true],
  ['whose printer was off', PRINTER, {}, false],
  ['where nobody keeps the answers', { ...PRINTER, keepsAnswers: false }, {}, true],
])('an order that another terminal has sold, %s, counts as told: %#', (_, roads, more, isTold) => {
  const order = withHeader(paidWith(CASH), more);
  expect(isUnknown(order, undefined, roads)).toBe(true);
  expect(messagesTo(roads, order, learnt(order, undefined, roads))).toHaveLength(isTold ? 0 : 1);
});
