/*
 * Tests the rules for online orders: time limits, money rows, addresses and complaints. The orders
 * come from the `hubOrder` fixture, which takes them at noon, so the expected figures can be
 * worked out by hand from `NOON`.
 */
import type { HubItem } from '../../../services/online-orders/hub-order.ts';
import { totalValueBreakUp } from './break-up.rules.ts';
import { hubOrder, NOON } from './hub-order.fixture.ts';
import { addressOf, complaintAbout } from './order-facts.rules.ts';
import { getTimeDiff, spanInDetail, spanOnBoard, timingAt } from './timing.rules.ts';

/**
 * One moment in two forms: `spanInDetail` reads the first field and `spanOnBoard` the second.
 */
const HALF_PAST = {
  expected_delivery_time: String(NOON + 1800_000),
  expected_delivery_time1: '2026-03-04 12:30:00',
};

// Two minutes are gone in each case. Zomato allows 5 minutes, so 180 of 300 s are left, or 60%;
// quenby allows 15, so 780 of 900 s, rounded to 87%; the usual 10 leave 480 of 600 s. The
// dispatched call runs to half past, with 1680 of 1800 s left. An unreadable deadline and one long
// past both give 0.
test.each([
  ['Zomato', 'Placed', HALF_PAST, 180, 60],
  ['quenby', 'Placed', {}, 780, 87],
  ['swiggy', 'Placed', {}, 480, 80],
  ['swiggy', 'OnHold', HALF_PAST, 480, 80],
  ['call', 'Dispatched', HALF_PAST, 1680, 93],
  ['call', 'Prepared', { expected_delivery_time: '', expected_delivery_time1: 'soon' }, 0, 0],
  ['zomato', 'Placed', { ordered_time: '2026-03-04 11:00:00' }, 0, 0],
])('two minutes after noon %s %s %j has %i s left, %i in 100', (source, status, details, timeLeft, share) => {
  // Both spans must agree here, although the board counts from the creation time and the detail
  // from `ordered_time`: the fixture sets both to noon.
  for (const spanOf of [spanOnBoard, spanInDetail]) {
    const timing = timingAt(spanOf(hubOrder(source, status, details)), NOON + 120_000);
    expect(timing).toEqual({ timeLeft, timeLeftInPercentage: share });
  }
});

// Fractions are cut off, seconds are dropped from an hour on, and a negative span counts as 0.
// Only an unreadable time gives an empty text.
test.each([
  [125.9, '2m 5s'],
  [3600, '1h 0m'],
  [12_010, '3h 20m'],
  [-5, '0m 0s'],
  [NaN, ''],
])('%d seconds read "%s"', (seconds, words) => expect(getTimeDiff(0, seconds * 1000)).toBe(words));

const discounts = (...values: number[]) => values.map((value) => ({ title: '', value }));
/**
 * Given to every order in the table below, though only the quenby case expects a row for it.
 */
const points = { payments: [{ description: 'Reward Points', amount: '4' }] };

// prettier-ignore
test.each([
  ['zomato', { total_discount: 50, discounts: discounts(20, 10), total_foodportal_tax: 12, round_off: -0.4 }, false,
    'Item Discount 20 deducted, Order Discount 30 deducted, Tax (Zomato) 12 struck, Grand Total 20 grand'],
  ['swiggy', { total_discount: 0.3, discounts: discounts(0.1, 0.2), round_off: '-0.4', tip: 'x' }, false,
    'Order Discount 0.3 deducted, Round Off -0.4, Grand Total 20 grand'],
  ['QUENBY', { discounts: discounts(0), total_foodportal_tax: 1, due_amount: 16 }, false,
    'Order Discount 0 deducted, Tax (Quenby) 1, Grand Total 20 grand, Reward Points 4 deducted, Due Amount 16'],
  ['app', { net_total: 500, total_discount: 50, total_tax: 45, total_tip: 10 }, true,
    'Sub Total 500, Item Discount 7 deducted, Order Discount 50 deducted, Tax 45, Tip 10, Total 20 grand'],
  ['zomato', { discounts: discounts(0), gross_total: 0 }, true, ''],
])('the money of %s %j', (source, details, voided, expected) => {
  const order = hubOrder(source, 'Placed', details, points);
  // These add up to 7, which only the `app` case shows. The other sources must ignore them and
  // derive the item discount from the order's details.
  order.order.items = [{ total_discount: 3 }, { total_discount: '4' }] as HubItem[];
  // Joins label, value and look in the sequence in which the rules write those keys, so reordering
  // them there breaks the expectations. An undefined look joins as nothing, and `trim` removes the
  // space it leaves.
  const rows = totalValueBreakUp(order, { voided }).map((row) => Object.values(row).join(' ').trim());
  expect(rows.join(', ')).toBe(expected);
});

// Only a null or missing `delivery_address` falls back to the separate parts; an empty one is
// kept, even when a city is known.
test.each([
  [{ address_line_1: '8 Quay', city: 'Cove', pincode: '402' }, '8 Quay, Cove - 402'],
  [{ delivery_address: null, city: 'Cove' }, 'Cove'],
  [{ delivery_address: '', city: 'Cove' }, ''],
])('the address of %j', (customer, line) =>
  expect(addressOf(hubOrder('call', '', {}, { customer }))).toBe(line),
);

test('a complaint about a variant marks the item, not an option', () => {
  // The first can be matched by its variant only; the second has a numeric id that must still
  // match the text "6".
  const complaints = [{ external_id: '', external_variant_id: '5' }, { external_id: 6 }];
  const about = (ref_id: string, isOption: boolean) =>
    complaintAbout({ ref_id } as HubItem, complaints, isOption);
  expect([about('5', false), about('6', true)]).toEqual(complaints);
  // An option ignores the variant id, and an item without a reference matches nothing, not even
  // the complaint whose `external_id` is empty too.
  expect([about('5', true), about('', true)]).toEqual([undefined, undefined]);
});
