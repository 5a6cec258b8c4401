import { findOrderTotal } from '../find-order-total.ts';
import type { OrderRecord, PaymentLine } from '../order-record.ts';
import { orderOf } from '../testing/master.fixture.ts';
import { vouchersAfter } from './vouchers.ts';

const CASH = { paymentmethod: 'Cash', amount: 40, foliodetailunkid: '1' };
const CARD = { paymentmethod: 'Card', amount: 40.8, add: 0 };
const FEE = { total: '0.8000', void: 0 };
const VOIDED = { void: 1, currentvoidpayment: true };

function paidWith(...payments: object[]): OrderRecord {
  const paymentdata = payments.map(
    (payment) => ({ void: 0, extracharge: [], ...payment }) as unknown as PaymentLine,
  );
  const charge = { total: '40.0000', rate: 40, tax: [], void: 0 };
  return { ...orderOf({ paymentdata }), extrachargedata: [charge] } as unknown as OrderRecord;
}

/** Of each voucher: whether it is a void, and the payments that it names. */
const shown = (orders: OrderRecord[]) =>
  orders.map(({ isVoidRequest = false, paymentdata }) => [
    isVoidRequest,
    paymentdata.filter((line) => !line.void).map(({ paymentmethod }) => paymentmethod),
  ]);

it.each<[string, object[], boolean, unknown[]]>([
  ['a sale', [{ ...CASH, add: 0 }], false, [[false, ['Cash']]]],
  ['a change of an order that was paid before', [CASH], false, []],
  ['a save with something due', [{ ...CASH, amount: 10 }], false, [[false, ['Cash']]]],
  [
    'cash changed to a card that costs extra',
    [
      { ...CASH, ...VOIDED },
      { ...CARD, extracharge: [FEE] },
    ],
    true,
    [
      [true, ['Cash']],
      [false, ['Card']],
    ],
  ],
  ['a payment that was voided, and not replaced', [{ ...CASH, ...VOIDED }], true, [[true, ['Cash']]]],
  [
    'the second of two parts replaced',
    [
      { ...CASH, amount: 10 },
      { ...CASH, ...VOIDED, amount: 30, paymentmethod: 'Bank' },
      { ...CARD, amount: 30 },
    ],
    true,
    [
      [true, ['Cash', 'Bank']],
      [false, ['Cash', 'Card']],
    ],
  ],
])('after %s', (_, payments, isVoidRequest, expected) => {
  const saved = paidWith(...payments);
  expect(shown(vouchersAfter(saved, { ...saved, isVoidRequest }))).toEqual(expected);
});

it('voids a sale with the total that was paid, however the order is rounded by now', () => {
  const saved = paidWith({ ...CASH, ...VOIDED, amount: 41, extracharge: [FEE] }, { ...CARD, amount: 40 });
  saved.roundoff = [{ amount: '0.0000' }] as OrderRecord['roundoff'];
  const totals = vouchersAfter(saved, { ...saved, isVoidRequest: true }).map(findOrderTotal);
  expect(totals.map(({ finalTotal }) => finalTotal)).toEqual([41, 40]);
});

const UNHEARD = { ...CASH, foliodetailunkid: undefined };

it.each<[string, object[], object, number]>([
  ['paid here offline', [UNHEARD], {}, 1],
  ['paid here offline, of which the tax office has heard', [UNHEARD], { FISCAL: 'its answer' }, 0],
  ['paid here with an answer that got lost', [CASH], {}, 1],
  ['paid at another terminal and changed here', [], {}, 0],
])('an order that was %s', (_, payments, more, vouchers) => {
  const saved = paidWith(CASH);
  Object.assign(saved.guestdata, { receiptno: '7', ...more });
  expect(vouchersAfter(saved, paidWith(...payments))).toHaveLength(vouchers);
});
