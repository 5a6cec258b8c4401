/*
 * Serves the delivery and take-away orders of an outlet: counts and lists them, changes their
 * status, gives them drivers and looks up guests. Lists and counts both start from `ordersOfDay`
 * and ask `statusOf` for the status, so they agree on it. An own order keeps its status in
 * `deliveries`, while a marketplace's order has it in `marketOrders`, so an update has to find out
 * first which kind it has.
 */
import { dateTimeText } from '../core/clock.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { asFields, asText } from '../core/values.ts';
import { type Guest, guests } from '../guests/tables.ts';
import { changeMarketOrder } from '../online/marketplace.ts';
import { marketOrders } from '../online/tables.ts';
import { type Folio, folios } from '../orders/tables.ts';
import { boardForm, giveDriver, statusOf } from './board.ts';
import { deliveries, type Delivery, drivers } from './tables.ts';

/** By the status codes that terminals send. */
const STATUSES: Delivery['status'][] = ['Confirmed', 'Prepared', 'Dispatched', 'Completed'];
/**
 * Each status stands in one group, so an order is counted once at most.
 */
const COUNTED: Record<string, string[]> = {
  placed: ['Placed'],
  preparing: ['Confirmed', 'OnHold'],
  ready: ['Prepared'],
  dispatched: ['Dispatched', 'Returned'],
  completed: ['Completed'],
  cancelled: ['Cancelled'],
};
const IN_PROGRESS = [...COUNTED['preparing'], ...COUNTED['ready']];
/**
 * The later `preparing` replaces the one spread in from `COUNTED`. A prepared order is therefore
 * listed under both `preparing` and `ready`, but counted only as `ready`.
 */
const LISTED: Partial<Record<string, string[]>> = {
  ...COUNTED,
  new: COUNTED['placed'],
  preparing: IN_PROGRESS,
  inprogress: IN_PROGRESS,
};

/**
 * An empty search text is contained in every text, so without one all rows pass.
 */
function holds(values: unknown[], call: Call): boolean {
  const wanted = call.text('searchtext').trim().toLowerCase();
  return values.some((value) => asText(value).toLowerCase().includes(wanted));
}

/** `pageno` is the number of the first row. */
function page<Row>(rows: Row[], call: Call): Row[] {
  // A `pageno` of 21 with a `pagesize` of 20 gives rows 21 to 40. Without them, the page starts at
  // the first row and holds all.
  const first = Math.max(Number(call.text('pageno')) || 1, 1) - 1;
  return rows.slice(first, first + (Number(call.text('pagesize')) || rows.length));
}

/** A marketplace's order belongs to no user, so everybody sees it. */
function ordersOfDay(call: Call): Folio[] {
  const onlyOwn = call.text('current_user_list_only') === 'true';
  return folios
    .all({ outlet: call.outlet.outletunkid, day: call.text('filterdate') || call.day })
    .filter(
      ({ guestdata: header, voided }) =>
        ['DELIVERY', 'TAKEAWAY'].includes(header.ordertype) && !voided?.absorbedBy,
    )
    .filter(
      ({ guestdata: header }) => !onlyOwn || header.morvel_ref_id || header.userunkid === call.user.userunkid,
    );
}

function listed(call: Call): Folio[] {
  const status = call.text('status');
  const found = ordersOfDay(call).filter((folio) => {
    const { display_order_no, fname, mobile, address, city, ref_no, drivername } = asFields(folio.guestdata);
    // A status without an entry, such as `all`, lists every order.
    const isListed = LISTED[status]?.includes(statusOf(folio)) ?? true;
    return isListed && holds([display_order_no, fname, mobile, address, city, ref_no, drivername], call);
  });
  // What waits is listed oldest first, what is over newest first.
  return page(['all', 'completed'].includes(status) ? found.reverse() : found, call);
}

/**
 * Without an id this is the list. A hub's id is first turned into the key of the order. An unknown
 * order and one of another outlet both give an empty list instead of a refusal.
 */
function orderDetail(call: Call): object {
  const hubId = call.text('merchant_ref_id');
  if (!hubId && !call.text('foliounkid')) return { data: listed(call).map(boardForm) };
  const folio = folios.get(hubId ? marketOrders.get(hubId)?.foliounkid : call.text('foliounkid'));
  return { data: folio?.outlet === call.outlet.outletunkid ? [boardForm(folio)] : [] };
}

function liveOrder(call: Call): Folio {
  const folio = folios.get(call.text('foliounkid')) ?? refuse('This order is not known.');
  return folio.voided ? refuse('This order has been voided.') : folio;
}

function updateOrderStatus(call: Call): object {
  const { foliounkid, guestdata: header } = liveOrder(call);
  const market = marketOrders.get(header.morvel_ref_id);
  // For a marketplace's order only a rider can be requested here. It returns before anything is
  // saved to `deliveries`.
  if (market) {
    if (!call.args['swiggy_rider_request']) refuse("A marketplace's order is changed at the hub.");
    changeMarketOrder(market, { details: { rider_request: 1 } });
    return { message: 'A rider is requested.' };
  }
  // The code is a position in `STATUSES`: 2 gives Dispatched, while 4 or a word finds nothing and
  // is refused.
  const status = STATUSES[Number(call.text('status'))] ?? refuse('There is no such status.');
  if (status === 'Dispatched' && header.ordertype !== 'DELIVERY') refuse('Only a delivery is sent out.');
  deliveries.save({
    foliounkid,
    status,
    ...(status === 'Completed' && { actual_delivery_time: dateTimeText() }),
  });
  return {
    message: `Order ${header.display_order_no} is ${status === 'Confirmed' ? 'back in preparation' : status.toLowerCase()}.`,
  };
}

/**
 * Renames the fields for the caller and leaves out `isactive`. A birthdate of 1990-05-17 becomes
 * 17/05/1990, and a missing one stays undefined.
 */
function guestRow({ name, isactive, ...guest }: Guest): object {
  const formatted_birthdate = guest.birthdate?.split('-').reverse().join('/');
  return { ...guest, guestunkid: guest.contractunkid, fname: name, formatted_birthdate };
}

paths({
  'delivery/getordercount': {
    run(call) {
      // Statuses are worked out once and then counted per group. A group without orders still
      // appears, with 0.
      const statuses = ordersOfDay(call).map(statusOf);
      const countOf = (words: string[]) => statuses.filter((status) => words.includes(status)).length;
      return {
        data: Object.fromEntries(Object.entries(COUNTED).map(([name, words]) => [name, countOf(words)])),
      };
    },
  },
  'delivery/deliveryorderdetail': { run: orderDetail },
  'delivery/updateorderstatus': { run: updateOrderStatus },
  'delivery/getdriver': { run: () => ({ data: drivers.all() }) },
  'delivery/updatedriver': {
    // Both lookups happen before `giveDriver` runs, so a voided order or an unknown driver changes
    // nothing.
    run: (call) =>
      giveDriver(
        liveOrder(call),
        drivers.get(call.text('driverunkid')) ?? refuse('This driver is not known.'),
      ),
  },
  'delivery/updateriderrequest': {
    run(call) {
      const order =
        marketOrders.find({ platform_ref_id: call.text('orderId') }) ?? refuse('This order is not known.');
      // The other details are spread in first, so that the request does not wipe them.
      marketOrders.save({ ...order, details: { ...order.details, rider_request: 1 } });
      return { message: 'An additional rider is requested.' };
    },
  },
  'customerlookup/getlistfordeliverymanager': {
    run(call) {
      const found = guests
        .all({ isactive: '1' })
        .filter(({ mobile, phone, name }) => holds([mobile, phone, name], call));
      // Cuts the page first, so only the guests on it are reshaped.
      return { data: page(found, call).map(guestRow) };
    },
  },
});
