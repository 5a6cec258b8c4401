/*
 * Decides, without any state or requests, how the delivery board treats an order: its key, its
 * tab, its place in the list, its waiting times and its permitted actions. The current time and
 * the user's rights are passed in, so the same input gives the same answer. Telephone orders are
 * first put through `processSingleOrder`, since the later rules expect them to be prepared instead
 * of confirmed. `conditionsOf` draws most of the rules together, and its keys also define the type
 * of the actions.
 */
import { OrderTypeCode } from '../../core/enumerations.ts';
import { isEmpty, isNonZero, sameId } from '../../core/records/values.ts';
import { searchable } from '../../core/search-text.ts';
import { num } from '../../order/engine/amounts.ts';
import { dueOf, folioOf, isLocal } from '../../services/delivery/delivery-order.ts';
import { type HubOrder, sourceOf, statusOf } from '../../services/online-orders/hub-order.ts';
import { hasExtraRider, isOwnDelivery } from '../shared/online-order/order-facts.rules.ts';
import {
  createdAt,
  getTimeDiff,
  isClosed,
  spanOnBoard,
  timeOf,
  timingAt,
} from '../shared/online-order/timing.rules.ts';

export const DELIVERY_TABS = ['ALL', 'NEW', 'PREPARING', 'DISPATCHED', 'COMPLETED'] as const;
export type DeliveryTab = (typeof DELIVERY_TABS)[number];

/**
 * Derived from the conditions, so a new key there is a new action and has to be added to the other
 * records that are typed by it.
 */
export type BoardAction = keyof ReturnType<typeof conditionsOf>;
export type BoardRights = Record<
  | 'canRecallRunning'
  | 'canRecallCompleted'
  | 'canSettleOrder'
  | 'canPrintReciept'
  | 'canPrintGuestCheck'
  | 'CanreprintGuestCheckReceipt'
  | 'canReprintKOT',
  boolean
>;

const RIDER_REQUEST_WAIT_MS = 5 * 60_000;
const HAND_OVER_WAIT_MS = 3 * 60_000;
/** Nobody waits for his dinner any longer: the order was only never marked as completed. */
const FORGOTTEN_AFTER_MS = 6 * 3600_000;

/**
 * The prefixes keep the two kinds of number apart: folio 12 and hub order 12 become 'folio 12' and
 * 'hub 12'.
 */
export const keyOf = (order: HubOrder): string =>
  isLocal(order) ? `folio ${folioOf(order)}` : `hub ${order.order.details.ref_id}`;

/**
 * An empty display number falls back to the platform's reference, and a missing reference gives an
 * empty text.
 */
export const orderNumberOf = ({ order: { details } }: HubOrder): string =>
  String(details.display_order_no || (details.platform_ref_id ?? ''));

/** Ready orders are listed with those in preparation; "All" also holds what no tab names. */
export function tabCounts(counts: Partial<Record<string, string | number>>): Record<DeliveryTab, number> {
  return {
    ALL: Object.values(counts).reduce<number>((sum, count) => sum + num(count), 0),
    NEW: num(counts['placed']),
    PREPARING: num(counts['preparing']) + num(counts['ready']),
    DISPATCHED: num(counts['dispatched']),
    COMPLETED: num(counts['completed']),
  };
}

/** Where an order that isn't over is listed. */
export function tabOf(order: HubOrder): DeliveryTab {
  if (statusOf(order) === 'placed') return 'NEW';
  // Returned orders stay with the dispatched ones. Any further status, for example 'onhold', is
  // listed under 'PREPARING'.
  return ['dispatched', 'returned'].includes(statusOf(order)) ? 'DISPATCHED' : 'PREPARING';
}

/** Of the day before: what the kitchen, a rider or a guest still has to do with, after midnight. */
export function isUnderWay(order: HubOrder, now: number): boolean {
  // Without a deadline the time of creation is used. An order due at 23:30 is thus under way until
  // 05:30, unless it is closed before.
  const expected = spanOnBoard(order).deadline || createdAt(order);
  return !isClosed(order) && now < expected + FORGOTTEN_AFTER_MS;
}

/** The outlet's own orders have no step between taking them and sending them out. */
export function processSingleOrder(order: HubOrder): HubOrder {
  // Other orders are returned as the same object, while a changed one is a copy down to its
  // details, leaving the original untouched. Running it twice does no harm, as the status is no
  // longer 'confirmed' the second time.
  if (!isLocal(order) || statusOf(order) !== 'confirmed') return order;
  return { ...order, order: { ...order.order, details: { ...order.order.details, status: 'Prepared' } } };
}

/** The most urgent first, completed ones last. */
export function sortOrders(orders: HubOrder[], now: number): HubOrder[] {
  const isDone = (order: HubOrder) => Number(statusOf(order) === 'completed');
  const share = (order: HubOrder) => timingAt(spanOnBoard(order), now).timeLeftInPercentage;
  // The share of time left decides just between orders that are both completed or both not,
  // because the first difference is 0 then. A copy is sorted, so the caller's array keeps its
  // order.
  return [...orders].sort((a, b) => isDone(a) - isDone(b) || share(a) - share(b));
}

export function cancelOrderSort(orders: HubOrder[]): HubOrder[] {
  const isCancelled = (order: HubOrder) => Number(statusOf(order) === 'cancelled');
  // Array sorting is stable, so within the cancelled and within the others the previous order,
  // usually that of `sortOrders`, is kept.
  return [...orders].sort((a, b) => isCancelled(b) - isCancelled(a));
}

export function matchesSearch(order: HubOrder, searchText: string): boolean {
  const { payment_status, status, drivername, gross_total, ref_no } = order.order.details;
  const { customer: guest } = order;
  // The text has to be found within a single field; one that spans two of them, such as a name
  // followed by a city, doesn't match. Both sides go through `searchable` to be compared in the
  // same form.
  return [
    ...[orderNumberOf(order), payment_status, status, drivername, gross_total, ref_no],
    ...[guest.customer_name, guest.phone, guest.gstin_number, guest.delivery_address],
    ...[guest.address_line_1, guest.address_line_2, guest.sub_locality, guest.city, guest.pincode],
  ].some((value) => searchable(value).includes(searchable(searchText)));
}

/**
 * Measures three spans: from creation to the expected delivery, from creation to the actual one,
 * and from the expected to the actual.
 */
export function completionOf(order: HubOrder) {
  const expected = timeOf(order.order.details.expected_delivery_time1);
  const actual = timeOf(order.order.details.actual_delivery_time);
  return {
    estimatedTime: getTimeDiff(createdAt(order), expected),
    completedInTime: getTimeDiff(createdAt(order), actual),
    delayedBy: getTimeDiff(expected, actual),
  };
}

/** Of a prepared Swiggy order: the seconds until a rider may be requested, or, once one is there, for the hand-over. */
export function riderWaitAt(order: HubOrder, now: number) {
  // The card shows no wait for other sources and statuses, and `conditionsOf` offers no rider
  // request without one.
  if (sourceOf(order) !== 'swiggy' || statusOf(order) !== 'prepared') return undefined;
  const { food_ready_at, driver_arrival_time } = order.order.details;
  const hasArrived = !isEmpty(driver_arrival_time);
  const end = hasArrived
    ? timeOf(driver_arrival_time) + HAND_OVER_WAIT_MS
    : timeOf(food_ready_at) + RIDER_REQUEST_WAIT_MS;
  // Rounded up, so that 0 isn't reached before the time is fully over. `|| 0` turns the NaN of an
  // unreadable time into 0, and a time in the past is cut to 0.
  const seconds = Math.max(Math.ceil((end - now) / 1000) || 0, 0);
  // With a rider there, 180 seconds or less are pressing. More than that occurs when the recorded
  // arrival is still ahead of `now`, as with 181 seconds.
  return { hasArrived, seconds, isPressing: hasArrived && seconds * 1000 <= HAND_OVER_WAIT_MS };
}

/** The counter that printing the bill raises. */
export const printCounterOf = (order: HubOrder) =>
  dueOf(order) ? 'guestcheck_print_counter' : 'receipt_print_counter';

/**
 * The sequence of the keys is the sequence of the buttons on the card, so moving one moves its
 * button.
 */
function conditionsOf(order: HubOrder, rights: BoardRights, now: number) {
  const { details } = order.order;
  const source = sourceOf(order);
  const is = (...statuses: string[]) => statuses.includes(statusOf(order));
  const due = dueOf(order);
  // A cancelled order counts as not saved even if it has a folio, which takes away recalling,
  // settling, voiding and printing together.
  const isSaved = !!folioOf(order) && !is('cancelled');
  const goesOut = isSaved && isOwnDelivery(order);
  const wait = riderWaitAt(order, now);
  // The same split by amount due as in `printCounterOf`, so that the right and the counter checked
  // below belong to the same kind of bill.
  const mayPrintOnce = due ? rights.canPrintGuestCheck : rights.canPrintReciept;
  // A placed Swiggy order can't be declined unless it has entries in `time_to_penalty_map`.
  // `riderRequest` asks for `food_ready_at` separately, because a wait of 0 seconds can also come
  // from an unreadable time. Printing is allowed once: with the counter at '1' it takes the right
  // to reprint.
  return {
    view: !isLocal(order),
    recall: isLocal(order) && isSaved && (due > 0 ? rights.canRecallRunning : rights.canRecallCompleted),
    accept: is('placed'),
    decline:
      !is('completed') && ((is('placed') && source !== 'swiggy') || !!order.time_to_penalty_map?.length),
    foodReady: !isLocal(order) && is('confirmed'),
    additionalRider:
      source === 'zomato' &&
      !is('placed', 'completed', 'cancelled') &&
      isNonZero(details.is_bulk_order) &&
      !hasExtraRider(order),
    riderRequest: !!details.food_ready_at && wait?.seconds === 0 && !wait.hasArrived && !hasExtraRider(order),
    assignDriver: goesOut && is('prepared'),
    dispatch: goesOut && is('prepared'),
    callBack: source === 'swiggy' && !is('dispatched', 'completed', 'onhold', 'cancelled'),
    complete: goesOut && is('dispatched'),
    acceptReturn: is('returned'),
    undo:
      isLocal(order) && sameId(details.order_type, OrderTypeCode.Delivery) && is('dispatched', 'completed'),
    settle: isSaved && due > 0 && rights.canSettleOrder,
    void: isLocal(order) && isSaved,
    print:
      isSaved &&
      (rights.CanreprintGuestCheckReceipt || (mayPrintOnce && !num(details[printCounterOf(order)]))),
    reprintKot: isSaved && rights.canReprintKOT,
  };
}

export function allowedActions(order: HubOrder, rights: BoardRights, now: number): BoardAction[] {
  const conditions = conditionsOf(order, rights, now);
  // `Object.keys` gives these names in the order they are written in `conditionsOf`, and the
  // filter keeps it.
  return (Object.keys(conditions) as BoardAction[]).filter((action) => conditions[action]);
}
