/*
 * Checks the board's rules at a fixed time: which buttons a card offers, how long a rider waits,
 * how orders are sorted and counted, and what is taken from a caller's record. The orders come
 * from a shared fixture and are varied by source, status and a few details. The expected texts and
 * positions also pin down the order of the results, not just their content.
 */
import { hubOrder, NOON } from '../shared/online-order/hub-order.fixture.ts';
import {
  allowedActions,
  type BoardRights,
  cancelOrderSort,
  processSingleOrder,
  riderWaitAt,
  sortOrders,
  tabCounts,
} from './board.rules.ts';
import { formValuesOf, insightsOf } from './call-order.rules.ts';

/**
 * Both reprint rights are off, so a bill that was printed once can't be printed again in the cases
 * below.
 */
const RIGHTS: BoardRights = {
  canRecallRunning: true,
  canRecallCompleted: false,
  canSettleOrder: true,
  canPrintReciept: true,
  canPrintGuestCheck: true,
  CanreprintGuestCheckReceipt: false,
  canReprintKOT: false,
};
/**
 * Paid, with its receipt already printed, which rules out 'settle' and 'print'.
 */
const DONE = { total_payment: 20, receipt_print_counter: '1' };

// Each row has source, status, details and the expected actions in the order of the keys in
// `conditionsOf`. The total of 0.1 + 0.2 against a payment of 0.3 makes sure that a rounding
// remainder isn't taken for an amount due. Food ready at 11:55:01 leaves one second of the five
// minutes at noon, so no rider can be requested yet; at 11:50:00 the wait is over.
test.each([
  ['call', 'Confirmed', {}, 'recall assignDriver dispatch settle void print'],
  ['call', 'Confirmed', { order_type: '2', guestcheck_print_counter: 1 }, 'recall settle void'],
  ['call', 'Dispatched', { total_payment: 20, guestcheck_print_counter: 1 }, 'complete undo void print'],
  ['call', 'Completed', { ...DONE, gross_total: 0.1 + 0.2, total_payment: 0.3 }, 'undo void'],
  ['call', 'Completed', { ...DONE, order_type: '2' }, 'void'],
  ['call', 'Cancelled', {}, ''],
  ['Zomato', 'Placed', { ...DONE, is_bulk_order: 1 }, 'view accept decline'],
  ['zomato', 'Confirmed', { ...DONE, is_bulk_order: 1 }, 'view foodReady additionalRider'],
  ['zomato', 'Prepared', { ...DONE, is_bulk_order: 1, rider_request: 1 }, 'view'],
  ['swiggy', 'Placed', DONE, 'view accept callBack'],
  ['swiggy', 'Prepared', { ...DONE, food_ready_at: '2026-03-04 11:55:01' }, 'view callBack'],
  ['swiggy', 'Prepared', { ...DONE, food_ready_at: '2026-03-04 11:50:00' }, 'view riderRequest callBack'],
  ['swiggy', 'Returned', DONE, 'view callBack acceptReturn'],
  ['quenby', 'Dispatched', {}, 'view complete settle print'],
])('the card of %s %s %j offers "%s"', (source, status, details, actions) => {
  // Goes through `processSingleOrder` as on the board. This is why a confirmed telephone order
  // already offers 'assignDriver' and 'dispatch', which need the status 'prepared'.
  const order = processSingleOrder(hubOrder(source, status, details));
  expect(allowedActions(order, RIGHTS, NOON).join(' ')).toBe(actions);
});

// Arrival at 12:00:01 plus 180 seconds is 181 seconds after noon, just above the limit for
// pressing. Arrival at 11:50:00 would give a negative wait, which is cut to 0.
test.each([
  ['12:00:01', 181, false],
  ['12:00:00', 180, true],
  ['11:50:00', 0, true],
])('a rider who is there at %s waits %i s more', (time, seconds, isPressing) => {
  const order = hubOrder('swiggy', 'Prepared', { driver_arrival_time: `2026-03-04 ${time}` });
  expect(riderWaitAt(order, NOON)).toEqual({ hasArrived: true, seconds, isPressing });
});

test('the urgent come first and the completed last; on "All" the cancelled lead', () => {
  const until = (status: string, minute: number) =>
    hubOrder('call', status, { expected_delivery_time1: `2026-03-04 12:${minute}:00` });
  const orders = [
    until('Completed', 11),
    until('Prepared', 50),
    until('Cancelled', 30),
    until('Dispatched', 20),
  ];
  const positions = (list: typeof orders) => list.map((order) => orders.indexOf(order));
  // Ten minutes after noon. The completed order has the earliest deadline, 12:11, and still goes
  // last.
  const sorted = sortOrders(orders, NOON + 600_000);
  expect(positions(sorted)).toEqual([3, 2, 1, 0]);
  // The cancelled order moves to the front, and the other three keep their sequence.
  expect(positions(cancelOrderSort(sorted))).toEqual([2, 3, 1, 0]);
});

test('ready orders count as preparing', () => {
  // Numbers and numeric text are mixed on purpose: 2 + 3 + 1 + 4 + 5 gives 15.
  const counts = tabCounts({ placed: '2', preparing: 3, ready: '1', dispatched: 4, completed: 5 });
  expect(counts).toEqual({ ALL: 15, NEW: 2, PREPARING: 4, DISPATCHED: 4, COMPLETED: 5 });
});

test("a caller's key never becomes the order's, and the age is in whole years", () => {
  const guest = {
    guestunkid: '7',
    contractunkid: '7',
    birthdate: '1996-01-04',
    formatted_birthdate: '4 Jan',
  };
  // Comparing with the values of an empty guest shows that `contractunkid` alone is taken over
  // from this record.
  expect(formValuesOf(guest)).toEqual({ ...formValuesOf({}), contractunkid: '7' });
  expect(insightsOf(guest, NOON)).toEqual({ birthdate: '4 Jan', age: '30' });
  expect(insightsOf({ ...guest, birthdate: 'unknown' }, NOON).age).toBe('--');
});
