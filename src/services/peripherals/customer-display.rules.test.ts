import type { OrderRecord, OrderTotals, PaymentLine } from '../../order/engine/order-record.ts';
import { generateCDSObject, settlementOf, tenderedOf } from './customer-display.rules.ts';

const dollar = { sign: '$', signplacement: '1', digitsafterdecimal: 2 };
const euro = { sign: '€', signplacement: 2, digitsafterdecimal: 1 };

it('lists what the guest pays for, a shared line by its share', () => {
  const shown = { void: 0, printon_receipt: '1', quantity: 1 };
  const olives = {
    ...shown,
    product_name: 'Olives',
    quantity: 2,
    price: 1.5,
    totalprice: 1.5,
    totalmodprice: 3,
  };
  const pizza = { ...shown, product_name: 'Pizza', devideBy: 3, baseprice: 9, totalprice: 9.9 };
  const order = {
    orderdata: [
      { ...pizza, modifier: [olives, { ...olives, void: 1 }, { ...olives, printon_receipt: '0' }] },
      { ...pizza, void: 1 },
      { ...pizza, printon_receipt: '0' },
    ],
    extrachargedata: [0, 1].map((kind) => ({ void: kind, chargename: 'Service', rate: 1, total: 1.1 })),
  } as unknown as OrderRecord;
  const totals = {
    totalExtracharge: 1.1,
    taxTotal: 0.3,
    totalDiscount: 0,
    basepriceTotal: 4,
    finalTotal: 5.4,
  };

  expect(generateCDSObject(order, totals as OrderTotals, dollar)).toMatchObject({
    items: [
      {
        ...{ itemName: 'Pizza', quantity: 0.33, netAmount: 3, formattedGrossAmount: '$ 3.30' },
        modifiers: [{ itemName: 'Olives', quantity: 0.67, netAmount: 1, grossAmount: 1 }],
      },
    ],
    charges: [{ itemName: 'Service', price: 1, quantity: 0, grossAmount: 1.1 }],
    order: { formattedGrossTotal: '$ 5.40' },
  });
});

const dialog = { amount: 'change', amountNonFormatted: 7.5, moneytendered: 'paid', billamount: 'bill' };

it.each([
  [undefined, [0, '0.0 €', 12.5, '$ 12.50', 20, '20.0 €']],
  [{ ...dialog, show: false }, [0, '0.0 €', 12.5, '$ 12.50', 20, '20.0 €']],
  [{ ...dialog, show: 1 }, [7.5, 'change', 12.5, 'bill', 20, 'paid']],
])('a settlement with %o', (change, members) => {
  expect(Object.values(settlementOf(12.5, dollar, { amount: 20, format: euro }, change))).toEqual(members);
});

it('counts what was paid before the last part, and what comes back of that', () => {
  const payments = [{ amount: 10 }, { amount: 15.03 }] as PaymentLine[];
  const change = { ...dialog, show: true, amountinbase: '4.97' };
  expect(settlementOf(25.03, dollar, tenderedOf(payments, {}, dollar), change)).toMatchObject({
    moneyTendered: 30,
    formattedMoneyTendered: '$ 30.00',
  });
});

it.each([
  [[{ amount: 10 }, { amount: 5, void: 6 }, { amount: 15.03 }], { amount: 25.03, format: dollar }],
  [[{ amount: 10, exchangeamount: 9, currencyunkid: '2' }], { amount: 9, format: euro }],
  [[{ amount: 10, exchangeamount: 9, currencyunkid: '2' }, { amount: 2 }], { amount: 12, format: dollar }],
])('shows for the payments %j as paid %j', (payments, paid) => {
  const lines = payments.map((payment) => ({ void: 0, ...payment }) as PaymentLine);
  expect(tenderedOf(lines, { 2: euro }, dollar)).toMatchObject(paid);
});
