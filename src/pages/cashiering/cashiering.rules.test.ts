/*
 * Pins how the starting amount and the charge ids of a payment are drawn from ticked rows.
 */
import type { CashieringRow } from '../../order/api/account-records.ts';
import { amountAndCharges } from './cashiering.rules.ts';

it('a payment starts with the debits and the hotel charges of the ticked rows', () => {
  const row = (Tran_Type: string, Description: string | null, Debit = '0') =>
    ({ Tran_Type, Description, Debit }) as CashieringRow;
  // Debits: 10 + 5.5 + 0. The leading `x` is no charge, and a null description adds none.
  const rows = [
    row('POSTING', 'a|||||x,7,8|{}', '10'),
    row('POSTING', 'a|||||x|{}', '5.5'),
    row('PAYMENT', null),
  ];
  expect(amountAndCharges(rows)).toEqual({ amount: '15.5000', chargeid: ['7', '8'] });
});
