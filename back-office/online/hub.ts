/*
 * Plays the hub between marketplaces and an outlet's terminals: it lists waiting orders, moves
 * them along, switches portals and passes on notices. The `hub:` calls find their outlet by
 * `authcode`, and orders are looked up within that outlet, so one outlet does not reach another's.
 * `updateStatus` decides whether a step is allowed and leaves the writing to `cancelMarketOrder`
 * and `changeMarketOrder`; notices for terminals go out through `notifyOutlet`.
 */
import { OnlineOrderStatus } from '../../src/core/enumerations.ts';
import type { HubOrderDetails } from '../../src/services/online-orders/hub-order.ts';
import { outlets, type Outlet } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { asFields, asText, parsed } from '../core/values.ts';
import { notifyOutlet } from './hub-socket.ts';
import { cancelMarketOrder, changeMarketOrder, formOf } from './marketplace.ts';
import { type MarketOrder, marketOrders, portals } from './tables.ts';

/**
 * Orders in these states are listed as waiting, and `updateStatus` still lets them be cancelled.
 */
const WAITING: string[] = [OnlineOrderStatus.placed, OnlineOrderStatus.onhold];
/** The road of an accepted order, each step with the time that it notes. */
const STEPS = new Map<string, keyof HubOrderDetails | undefined>([
  [OnlineOrderStatus.acknowledged, undefined],
  [OnlineOrderStatus.foodready, 'food_ready_at'],
  [OnlineOrderStatus.dispatched, 'driver_arrival_time'],
  [OnlineOrderStatus.completed, 'actual_delivery_time'],
]);
const MASKED = { number: '2025550190', pin: '7731' };

/**
 * An objection that the caller gets as an ordinary answer, unlike `refuse`, which ends the call.
 */
const warning = (message: string) => ({ message, resultValue: { error: 'warning' } });

export function outletOf(call: Call): Outlet {
  const morvel_ref_id = call.text('authcode');
  return (morvel_ref_id && outlets.find({ morvel_ref_id })) || refuse('The hub does not know this outlet.');
}

/**
 * An unknown order and one of another outlet get the same answer. Callers whose order number is
 * not in `order_id` pass `ref_id` themselves.
 */
function orderOf(call: Call, ref_id = call.text('order_id')): MarketOrder {
  const order = marketOrders.get(ref_id);
  return order?.outlet === outletOf(call).outletunkid ? order : refuse('The hub does not know this order.');
}

/**
 * A cancelled order takes no further change. Cancelling and holding are handled next, because they
 * are no steps of the road; what is left must be a later step in `STEPS`.
 */
function updateStatus(call: Call): object {
  const [order, status] = [orderOf(call), call.text('status')];
  const present = formOf(order).order.details.status;
  const done = { message: `The order is now ${status}.`, resultValue: 'OK' };
  const late = (resultValue: string) => ({ message: `The order is ${present} already.`, resultValue });
  if (present === OnlineOrderStatus.cancelled) return late('OrderAlreadyProcessed');
  if (status === OnlineOrderStatus.cancelled) {
    if (!WAITING.includes(present)) return late('OrderStatusUpdated');
    cancelMarketOrder(order, call.text('vendor_rejection_message'), call.user.userunkid);
    return done;
  }
  if (status === OnlineOrderStatus.onhold) {
    changeMarketOrder(order, { status, details: { reason_name: call.text('rejection_message') } });
    return done;
  }
  if (!STEPS.has(status)) return warning(`There is no status ${status}.`);
  const road = [...STEPS.keys()];
  // A status outside the road has index -1, so any step is later than a waiting one. From
  // `foodready` (1), `acknowledged` (0) and `foodready` itself are late, while `dispatched` (2)
  // passes.
  if (road.indexOf(status) <= road.indexOf(present)) return late('OrderStatusUpdated');
  // Later steps may be skipped, but a placed order must first be acknowledged.
  if (present === OnlineOrderStatus.placed && status !== road[0]) return warning('Accept the order first.');
  // Only `acknowledged` has no time of its own to note, and so takes the timings sent with the
  // request.
  const noted = STEPS.get(status);
  changeMarketOrder(order, { status, details: noted ? { [noted]: dateTimeText() } : timingsOf(call) });
  return done;
}

/**
 * `expected_delivery_time` comes as milliseconds in text. An empty one stays empty, because
 * `Number('')` is 0 and would give the start of the epoch.
 */
function timingsOf(call: Call): Partial<HubOrderDetails> {
  const expected_delivery_time = call.text('expected_delivery_time');
  return {
    prep_time: call.text('prep_time'),
    delivery_time: call.text('delivery_time'),
    expected_delivery_time,
    expected_delivery_time1: expected_delivery_time && dateTimeText(new Date(Number(expected_delivery_time))),
  };
}

function switchPortal(call: Call): void {
  const { outletunkid: outlet } = outletOf(call);
  const sent = asFields(call.args['status']);
  const portal =
    portals.find({ outlet, food_portal: asText(sent['food_portal']) }) ?? refuse('There is no such portal.');
  // A missing or unreadable value counts as 0, offline.
  const outlet_delivery_status = Number(sent['outlet_delivery_status']) ? 1 : 0;
  // Going online clears the reason.
  const reason = outlet_delivery_status ? '' : asText(sent['reason']);
  portals.save({ ...portal, outlet_delivery_status, reason, username: asText(sent['username']) });
  const status = outlet_delivery_status ? 'online' : 'offline';
  notifyOutlet(outlet, 'outlet_status_update', { source: portal.food_portal, status, reason });
}

/**
 * The caller names the order by the platform's id, so `orderOf`, which goes by `ref_id`, cannot
 * serve here.
 */
function addRider(call: Call): object {
  const order = marketOrders.find({
    outlet: outletOf(call).outletunkid,
    platform_ref_id: call.text('orderId'),
  });
  if (!order) refuse('The hub does not know this order.');
  const details = { ...order.details, rider_request: 1, additional_rider_data: 'Lena Fischer || 2025550178' };
  marketOrders.save({ ...order, details });
  return { code: 200 };
}

const waitingOrders = (call: Call) =>
  marketOrders
    .all({ outlet: outletOf(call).outletunkid })
    .filter(({ status }) => WAITING.includes(status))
    .map(formOf);

/** Answers for any order that the hub knows. */
const ofOrder = (resultValue: object) => ({ run: (call: Call) => orderOf(call) && { resultValue } });

paths({
  'hub:listorder': { run: (call) => ({ resultValue: waitingOrders(call) }) },
  'hub:status_update': { once: true, run: updateStatus },
  'hub:outlet_delivery_status': {
    run: (call) => ({ resultValue: portals.all({ outlet: outletOf(call).outletunkid }) }),
  },
  'hub:update_outlet_delivery_status': { run: switchPortal },
  'hub:send_socket_data': {
    run: (call) =>
      notifyOutlet(outletOf(call).outletunkid, call.text('event'), {
        notification_type: call.args['notification_type'],
      }),
  },
  'hub:update_item_stock': { run: (call) => notifyOutlet(outletOf(call).outletunkid, 'update_stock', {}) },
  'hub:zomatoMaskContactDetail': ofOrder({ code: 200, masked_number: MASKED.number }),
  'hub:swiggyMaskContactDetail': ofOrder({ statusCode: 0, data: MASKED }),
  'hub:additional_driver': { once: true, run: addRider },
  'hub:track_driver': { run: (call) => ({ resultValue: orderOf(call).details.rider_data ?? {} }) },
  'hub:autoCancelOrder': {
    // The order number is inside the JSON of `statusdata`, hence the second argument to `orderOf`.
    run: (call) => {
      const { order_id, reason } = asFields(parsed(call.args['statusdata']));
      cancelMarketOrder(orderOf(call, asText(order_id)), asText(reason));
    },
  },
  // The portal's row has noted the change already.
  'morvel/portalstatus': { run: () => undefined },
});
