import { expect, test } from 'vitest';
import { waitingOrders } from './lock-screen.rules.ts';

test('counts the orders that wait, and finds the oldest', () => {
  const rows = [
    { foliounkid: '', updated: 1, order_datetime: '2026-03-02 09:00:00' },
    { foliounkid: '5', updated: 1, order_datetime: '2026-03-01 22:00:00' },
    { foliounkid: '', updated: 0, order_datetime: '2026-03-02 10:00:00' },
    { foliounkid: '6', updated: '0', order_datetime: '2026-03-02 11:00:00' },
  ];
  expect(waitingOrders(rows)).toEqual({
    totalNewOrders: 2,
    totalUpdatedOrder: 1,
    oldest: '2026-03-01 22:00:00',
  });
});
