import type { OrderItemLine, OrderRecord, PaymentLine } from '../../order/engine/order-record.ts';
import { NOW, orderOf } from '../../order/engine/testing/master.fixture.ts';
import { fiscalVoucher } from './fiscal.rules.ts';

const SOLD = { product_name: 'Soup', void: 0, quantity: 3, devideBy: 1, baseprice: 10, totalprice: 50 };
const line = (fields: object = {}) =>
  ({ ...SOLD, tax: [], discount: [], modifier: [], ...fields }) as unknown as OrderItemLine;
const payment = (paymentmethod: string, voided: number) =>
  ({
    paymentmethod,
    paymenttype: 'Bank',
    amount: 50,
    void: voided,
    extracharge: [{ total: 1, void: voided }],
  }) as PaymentLine;

/** As the device gets it. */
function voucherOf(order: OrderRecord) {
  const command = fiscalVoucher(order, { userName: 'Maya', now: NOW, namesCurrencies: false });
  return command && (JSON.parse(JSON.stringify(command)) as { DataRows: { Row: object[] } });
}

const percent = (discountvalue: number, more = {}) => ({
  discounttype: 1,
  discountvalue,
  discountamount: '3',
  void: 0,
  ...more,
});

it.each<[string, object, object[]]>([
  [
    'percentages add up',
    { discount: [percent(10), percent(5), percent(50, { void: 1 })] },
    [{ DiscountPer: 15, DiscountAmt: 6, Price: 10 }],
  ],
  [
    'a fixed discount hides them',
    { discount: [percent(10), percent(3, { discounttype: 2 })] },
    [{ DiscountPer: 0, DiscountAmt: 6 }],
  ],
  [
    'a promotion is put back into the price',
    { discount: [percent(20, { ispromodiscount: '1', discountamount: 6 })] },
    [{ Price: 12 }],
  ],
  [
    'a split line has its share',
    { devideBy: 2, modifier: [line({ quantity: 2, price: 1 })] },
    [
      { Quantity: 1.5, Type: '' },
      { Quantity: 3, Type: 'S' },
    ],
  ],
])('item rows: %s', (_, fields, Row) => {
  expect(voucherOf(orderOf({ orderdata: [line(fields), line({ void: 1 })] }))).toMatchObject({
    DataRows: { Row },
  });
});

it('names no rate for a fixed tax and nothing for an exempt one', () => {
  const tax = (tax_name: string, tax_type: string, isexempt = 0) => ({
    tax_name,
    tax_type,
    isexempt,
    tax_rate: '5',
    taxTotal: '1.5000',
  });
  const orderdata = [line({ tax: [tax('VAT', '0'), tax('Duty', '1'), tax('Levy', '0', 1)] })];
  const fields = Object.entries(voucherOf(orderOf({ orderdata }))!.DataRows.Row[0]).filter(([key]) =>
    key.startsWith('Tax'),
  );
  expect(Object.fromEntries(fields)).toEqual({
    ...{ Tax1Name: 'VAT', Tax1: 5, Tax1Amount: 1.5, Tax2Name: 'Duty', Tax2Amount: 1.5 },
    ...{ Tax4Name: '', Tax4: 0, Tax4Amount: 0 },
  });
});

it('a sale has the live payments; its void repeats it, and needs the control code', () => {
  const order = orderOf({ orderdata: [line()], paymentdata: [payment('Cash', 1), payment('Card', 0)] });
  expect(voucherOf(order)).toMatchObject({
    ...{ CommandId: 14, SurchargeAmount: 1, TotalAmount: 51, VoucherDate: '20240305150000000' },
    PayRows: { Row: [{ PaymentName: 'Card', PaymentType: 'Bank', Amount: 50 }] },
  });
  order.isVoidRequest = true;
  expect(voucherOf(order)).toBeUndefined();
  order.guestdata.FISCAL = JSON.stringify({ Message: '{"No":"7","ControlCode":"CC-7"}' });
  expect(voucherOf(order)).toMatchObject({
    CommandId: 16,
    ControlCode: 'CC-7',
    TotalAmount: 51,
    PayRows: { Row: [{ PaymentName: 'Card' }] },
  });
});
