/*
 * Acts for the food marketplaces: places their orders with an outlet, moves them on, cancels them
 * and raises complaints, all offered as named scenes at the end. An order lives in two records: a
 * folio with its lines and money, and a market order that points to it by `foliounkid`. The folio
 * is saved first, because the form sent to terminals is built from it. Later steps change the
 * market order through `changeMarketOrder`, which saves and then notifies; a complaint stores its
 * details itself and sends an event of its own.
 */
import type { HubOrder } from '../../src/services/online-orders/hub-order.ts';
import { paymentTypes } from '../catalog/tables.ts';
import { notices, outlets, type Outlet } from '../company/tables.ts';
import { dateTimeText, now } from '../core/clock.ts';
import { refuse } from '../core/refusal.ts';
import { nextId } from '../core/store.ts';
import { asText, type Fields } from '../core/values.ts';
import { saveOrder } from '../orders/save-order.ts';
import { folios, type Folio } from '../orders/tables.ts';
import { voidOrder } from '../orders/void-order.ts';
import { hubForm } from './hub-form.ts';
import { notifyOutlet } from './hub-socket.ts';
import { addItems, openOrder } from './outside-orders.ts';
import { type MarketOrder, marketOrders, portals } from './tables.ts';

/**
 * Keys are in lower case because `placeOrder` stores `source` that way. A source without a number
 * here cannot complain.
 */
const COMPLAINT_TYPES: Record<string, number | undefined> = { zomato: 2, swiggy: 3 };
/**
 * The order of the properties matters: the rider scene joins the values with ` || `, so
 * `drivername` carries name, phone and code in that order.
 */
const RIDER = { name: 'Ravi Menon', phone: '2025550177', code: '4821' };

const folioOf = (order: MarketOrder): Folio =>
  folios.get(order.foliounkid) ?? refuse('This order is not known.');
export const formOf = (order: MarketOrder): HubOrder => hubForm(folioOf(order));

/** Stores a change of a marketplace's order and tells the outlet's terminals. */
export function changeMarketOrder(
  order: MarketOrder,
  { status = order.status, details = {} }: Partial<Pick<MarketOrder, 'status' | 'details'>>,
  event = 'status_update',
): HubOrder {
  // New details are laid over the stored ones, so a cancel that gives only `reason_name` keeps a
  // `drivername` set earlier. The form is built from the saved row, so terminals get the new
  // state.
  const form = formOf(marketOrders.save({ ...order, status, details: { ...order.details, ...details } }));
  notifyOutlet(order.outlet, event, form);
  return form;
}

/**
 * The folio is voided before the market order changes, because the form that goes out is read from
 * the folio. Without a `user`, as in the cancel scene, the void is put down to the user in the
 * folio's header.
 */
export function cancelMarketOrder(order: MarketOrder, reason_name: string, user = ''): HubOrder {
  const folio = folioOf(order);
  const voided = { kind: 'voided', user: user || folio.guestdata.userunkid, time: dateTimeText() } as const;
  // A folio that is already voided keeps its first void; the market order still becomes
  // `Cancelled`.
  if (!folio.voided) voidOrder(folio, { ...voided, reasonunkid: '' });
  return changeMarketOrder(order, { status: 'Cancelled', details: { reason_name } });
}

/** Paid in advance, unless `cash` is given. */
export function placeOrder(outlet: Outlet, args: Fields): HubOrder {
  const source = (asText(args['source']) || 'zomato').toLowerCase();
  const portal = portals
    .all({ outlet: outlet.outletunkid })
    .find((row) => row.food_portal.toLowerCase() === source);
  // Refuses both an outlet without a row for this portal and a row whose delivery status is 0.
  // From here on `portal` is known to exist.
  if (!portal?.outlet_delivery_status) refuse(`The outlet takes no orders from ${source} now.`);
  const ref_id = nextId();
  // Pads short ids to six digits: `123` gives `77000123`. A longer id is kept whole.
  const platform_ref_id = `77${ref_id.padStart(6, '0')}`;
  const header = {
    fname: asText(args['name']) || 'Hannah Brooks',
    remarks: asText(args['remark']),
    mobile: '2025550164',
    address: '18 Lighthouse Road',
    city: 'Brindlecove',
    orderSource: portal.food_portal,
    morvel_ref_id: ref_id,
    ref_no: platform_ref_id,
    business_name: portal.food_portal,
    online_platform_ref_id: platform_ref_id,
  };
  const composer = addItems(openOrder(outlet, 'DELIVERY', header), outlet, args['items']);
  const tender = paymentTypes.all().find(({ paymenttype }) => paymenttype === 'Bank');
  // Must follow the items, since `pay` takes the balance due at that moment. If no payment type is
  // called `Bank`, the order stays unpaid, as with `cash`.
  if (tender && !args['cash']) composer.pay(tender);
  const { userunkid } = composer.order.guestdata;
  const { foliounkid } = saveOrder(composer.order, { userunkid, source: 'guest' });
  const order = { ref_id, foliounkid, outlet: outlet.outletunkid, source, platform_ref_id, status: 'Placed' };
  const details = { is_bulk_order: args['bulk'] ? 1 : 0 };
  // The empty change leaves status and details as given here; the call serves to store the row and
  // announce it as a new order.
  return changeMarketOrder({ ...order, orderedAt: now().getTime(), details }, {}, 'new_order');
}

/** The order with that `ref_id`, else the newest. */
function orderOf(args: Fields): MarketOrder {
  // A `ref_id` that matches nothing is refused; it does not fall back to the newest order.
  const order = args['ref_id'] ? marketOrders.get(asText(args['ref_id'])) : marketOrders.all().at(-1);
  return order ?? refuse('There is no such marketplace order.');
}

/**
 * The source is checked first, so a marketplace without complaints is refused before anything is
 * stored or sent.
 */
function complain(order: MarketOrder): object {
  const notification_type = COMPLAINT_TYPES[order.source] ?? refuse(`${order.source} sends no complaints.`);
  const external_id = folioOf(order).orderdata[0].productunkid;
  const swiggy_complaint = [{ external_id, external_variant_id: '', outlier_disposition: 'Arrived cold' }];
  // Only this source keeps the complaint with the order. A second complaint replaces the first,
  // while the other details stay.
  if (order.source === 'swiggy')
    marketOrders.save({ ...order, details: { ...order.details, swiggy_complaint } });
  notices.add({ kind: 'user', content: { notification_type, outletunkid: order.outlet }, dismissedBy: [] });
  notifyOutlet(order.outlet, 'morvel_complaints', { notification_type });
  return { notification_type };
}

const hubOutlet = () =>
  outlets.all().find((outlet) => outlet.morvel_ref_id) ?? refuse('No outlet has a hub id.');

export const MARKETPLACE_SCENES: [string, (args: Fields) => unknown][] = [
  ['marketplace order', (args) => placeOrder(hubOutlet(), args)],
  [
    'marketplace rider',
    (args) => {
      const drivername = Object.values(RIDER).join(' || ');
      const details = { drivername, driver_contact: RIDER.phone, rider_data: { rider_name: RIDER.name } };
      return changeMarketOrder(orderOf(args), { details }, 'rider_assigned');
    },
  ],
  [
    'marketplace deliver',
    (args) =>
      changeMarketOrder(orderOf(args), {
        status: 'Completed',
        details: { actual_delivery_time: dateTimeText() },
      }),
  ],
  ['marketplace cancel', (args) => cancelMarketOrder(orderOf(args), 'Cancelled by the customer')],
  ['marketplace complaint', (args) => complain(orderOf(args))],
];
