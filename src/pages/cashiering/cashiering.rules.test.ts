import type { CashieringRow } from '../../order/api/account-records.ts';
import { amountAndCharges, commentOf, hotelVoidOf } from './cashiering.rules.ts';

const row = (Tran_Type: string, Description: string | null, Debit = '0') =>
  ({ Tran_Type, Description, Debit }) as CashieringRow;

it.each([
  ['PAYMENT', 'Rent', 'Rent', undefined],
  ['PAYMENT', null, '', undefined],
  [
    'PAYMENT',
    'Rent|x,7,8|{"key":"a|b"}',
    'Rent',
    { data: { chargeid: '7,8' }, auth: [{ name: 'key', value: 'a|b' }] },
  ],
  ['PAYMENT', '|9|null', '', { operation: 'accountpaymentvoid', data: { chargeid: '9' }, auth: [] }],
  ['PAYMENT', 'Rent|x,7|secret', 'Rent', 'unreadable'],
  ['POSTING', 'Account|ref|note', 'Account | ref | note', undefined],
  [
    'POSTING',
    'Account|||||x,5|{"key":"k"}',
    'Account',
    { operation: 'accountchargevoid', data: { chargeid: '5' } },
  ],
])('a %s row with %j shows %j', (type, description, comment, atHotel) => {
  expect(commentOf(row(type, description))).toBe(comment);
  expect({ request: hotelVoidOf(row(type, description), '1') }).toMatchObject({ request: atHotel });
});

it('a payment starts with the debits and the hotel charges of the ticked rows', () => {
  const rows = [
    row('POSTING', 'a|||||x,7,8|{}', '10'),
    row('POSTING', 'a|||||x|{}', '5.5'),
    row('PAYMENT', null),
  ];
  expect(amountAndCharges(rows)).toEqual({ amount: '15.5000', chargeid: ['7', '8'] });
});
