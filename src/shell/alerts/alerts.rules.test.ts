import { expect, it } from 'vitest';
import type { HubOrder } from '../../services/online-orders/hub-order.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import { hubOrderOf, type OrderAlert, summaryType, withHubAlert } from './alerts.rules.ts';

/** From "type ref_id status". */
function alertOf(words: string): OrderAlert {
  const [type, ref_id, status] = words.split(' ');
  return {
    type,
    src: 'morvel',
    received_time: 0,
    order: { order: { details: { ref_id, status } } } as HubOrder,
  };
}

it.each([
  ['new_order 1 Placed', '', ['new_order 2 Placed', 'new_order 1 Placed']],
  ['status_update 1 Acknowledged', '', ['new_order 2 Placed']],
  ['status_update 1 Cancelled', '', ['new_order 2 Placed', 'status_update 1 Cancelled']],
  ['status_update 1 Cancelled', '1305', ['new_order 2 Placed']],
  ['status_update 1 Placed', '1305', ['new_order 2 Placed', 'status_update 1 Placed']],
  ['rider_assigned 1 Placed', '', ['new_order 1 Placed', 'new_order 2 Placed', 'rider_assigned 1 Placed']],
])('lists "%s" for the company %j', (notice, company, listed) => {
  const waiting = ['new_order 1 Placed', 'new_order 2 Placed'].map(alertOf);
  expect(withHubAlert(waiting, alertOf(notice), company)).toEqual(listed.map(alertOf));
});

it('an ended order takes the news of its rider along', () => {
  const riders = ['rider_assigned 1 Dispatched', 'rider_assigned 2 Dispatched'].map(alertOf);
  const ended = alertOf('status_update 1 Completed');
  expect(withHubAlert(riders, ended, '')).toEqual([riders[1], ended]);
});

it('takes no notice for an order that lacks its guest', () => {
  const order = { details: { ref_id: '1' } };
  expect([hubOrderOf({ order }), hubOrderOf({ order, customer: {} })]).toEqual([
    undefined,
    { order, customer: {} },
  ]);
});

it.each([
  [[1, 1, 9], 'dinein'],
  [[1, 4], 'mixed'],
  [[9], ''],
])('sums up guest orders of the types %j as %j', (types, summary) => {
  expect(summaryType(types.map((type) => ({ orderInfo: { guestdata: { type } } }) as QueueEntry))).toBe(
    summary,
  );
});
