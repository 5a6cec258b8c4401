import { hubOrder } from '../shared/online-order/hub-order.fixture.ts';
import { allowedActions, penaltyMessageAt, ridersOf } from './online-order-detail.rules.ts';

const LEFT = { veltraFormat: { guestdata: { ordertype: 'ROOMSERVICE' }, checkedoutGuest: 'Checked Out' } };

test.each([
  ['contactless', 'Placed', {}, {}, 'block accept decline'],
  ['contactless', 'Placed', {}, LEFT, 'block decline'],
  ['contactless', 'Confirmed', {}, {}, ''],
  ['swiggy', 'Placed', {}, {}, 'accept callBack'],
  ['swiggy', 'Confirmed', {}, { time_to_penalty_map: [{}] }, 'decline callBack foodReady'],
  ['swiggy', 'OnHold', {}, {}, 'held'],
  ['swiggy', 'Returned', {}, {}, 'callBack acceptReturn'],
  ['zomato', 'Acknowledged', { is_bulk_order: true }, {}, 'foodReady additionalRider'],
  ['zomato', 'FoodReady', { is_bulk_order: 1, rider_request: '1' }, {}, ''],
  ['quenby', 'Prepared', {}, {}, 'dispatch assignDriver'],
  ['quenby', 'Prepared', { order_type: '' }, {}, ''],
  ['call', 'FoodReady', { order_type: 2 }, {}, 'complete'],
  ['call', 'Dispatched', {}, {}, 'complete'],
  ['call', 'Completed', {}, {}, 'completed'],
])('%s %s %j %j offers "%s"', (source, status, details, rest, actions) => {
  expect(allowedActions(hubOrder(source, status, details, rest)).join(' ')).toBe(actions);
});

test('warnings follow one another by position as they expire', () => {
  const messages = [
    { message: 'second', message_order: '10', message_exp_time: 300 },
    { message: 'first', message_order: '9', message_exp_time: '60' },
  ];
  const shown = [59_999, 60_000, 300_000].map((now) => penaltyMessageAt(messages, now)?.message);
  expect(shown).toEqual(['first', 'second', undefined]);
});

test.each([
  ['swiggy', { drivername: 'Ravi || 555 || 48' }, { phone: '555, 48', otp: '48' }],
  ['swiggy', { drivername: 'Ravi || 555', return_details: { opt: 9 } }, { phone: '555', otp: '9' }],
  ['zomato', { drivername: 'Ravi || 555 || 48' }, { phone: '555', otp: '48' }],
  ['quenby', { drivername: 'Ravi', driver_contact: '556' }, { phone: '556', otp: undefined }],
])('the rider of %s %j', (source, details, rider) => {
  expect(ridersOf(hubOrder(source, 'Prepared', details))).toMatchObject([{ name: 'Ravi', ...rider }]);
});
