/*
 * Feeds ledger rows to `commentOf` and `hotelVoidOf` side by side, so that one description proves
 * both what is shown of it and what the hotel is asked to take back.
 */
import { commentOf, hotelVoidOf } from './hotel-trail.ts';

const request = (data: object, more = {}) => ({ request: { data, ...more } });

it.each([
  ['PAYMENT', 'Rent', 'Rent', undefined],
  ['PAYMENT', null, '', undefined],
  [
    'PAYMENT',
    'Rent|x,7,8|{"key":"a|b"}',
    'Rent',
    request({ chargeid: '7,8' }, { auth: [{ name: 'key', value: 'a|b' }] }),
  ],
  ['PAYMENT', '|9|null', '', request({ chargeid: '9' }, { operation: 'accountpaymentvoid', auth: [] })],
  ['PAYMENT', 'Rent|x,7|secret', 'Rent', { chargeid: '7', request: undefined }],
  ['POSTING', 'Account|ref|note', 'Account | ref | note', undefined],
  [
    'POSTING',
    'Account|||||x,5|{"key":"k"}',
    'Account',
    request({ chargeid: '5' }, { operation: 'accountchargevoid' }),
  ],
])('a %s row with %j shows %j', (Tran_Type, Description, comment, atHotel) => {
  const row = { Tran_Type, Description };
  expect(commentOf(row)).toBe(comment);
  // The wrapper lets undefined be compared too, and members that a case doesn't list, such as
  // `pms_code`, go unchecked.
  expect({ void: hotelVoidOf(row, '1') }).toMatchObject({ void: atHotel });
});
