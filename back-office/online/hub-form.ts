/*
 * Turns a stored order into the form in which the hub describes orders. `hubFormOf` makes the
 * base, `hubForm` adds what the folio knows, and `withMarket` lays the marketplace's data over
 * that when the order came through one. An order that still waits for acceptance may also get a
 * deadline and penalties.
 */
import { OrderTotalsCalculator } from '../../src/order/engine/order-totals.ts';
import { hubFormOf } from '../../src/services/online-orders/engine/hub-form.ts';
import type { HubOrder, PenaltyBand } from '../../src/services/online-orders/hub-order.ts';
import { outlets } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { serverMaster } from '../orders/master.ts';
import { deviceCopy, type Folio } from '../orders/tables.ts';
import { type MarketOrder, marketOrders } from './tables.ts';

/**
 * In seconds; it sets both the end of the last penalty band and the deadline in the notice.
 */
const ACCEPT_WITHIN_S = 300;

const band = (
  start_duration: number,
  end_duration: number,
  penalty_amount: number,
  when: string,
): PenaltyBand => ({
  start_duration,
  end_duration,
  penalty_amount,
  message: {
    penalty_time_message: `Declined ${when}`,
    penalty_amount_message: `Penalty: ${penalty_amount}.00`,
  },
});
/**
 * The bands meet without overlap, at 120 and 121 seconds: declining after 90 costs 2, after 200
 * costs 5.
 */
const PENALTIES = [
  band(0, 120, 2, 'within 2 minutes'),
  band(121, ACCEPT_WITHIN_S, 5, 'after more than 2 minutes'),
];

/** Any order in the hub's form: the outlet's own as a confirmed "call", a marketplace's with what the hub knows. */
export function hubForm(folio: Folio): HubOrder {
  const { guestdata: header, sums } = folio;
  const calculator = new OrderTotalsCalculator(serverMaster(header.userunkid));
  const form = hubFormOf(deviceCopy(folio), {
    totalsOf: (order) => calculator.calculateOrderAmount(order),
    storeName: outlets.get(folio.outlet)?.outlet_name,
  });
  // Empty parts are dropped first, so no stray commas appear.
  form.customer.delivery_address = [header.address, header.city, header.zipcode].filter(Boolean).join(', ');
  form.customer.gstin_number = header.gstin_number;
  Object.assign(form.order.details, {
    ref_id: '',
    source: 'call',
    foliounkid: folio.foliounkid,
    guestunkid: folio.guestunkid,
    display_order_no: header.display_order_no,
    receiptno: header.receiptno,
    ref_no: header.ref_no,
    order_type: String(header.type),
    delivery_type: header.ordertype === 'TAKEAWAY' ? 'Takeaway' : 'Delivery',
    time: header.time,
    payment_status: folio.state === 'settled' ? 'PAID' : 'PENDING',
    paymenttype: folio.paymentdata.at(-1)?.paymenttype ?? '',
    due_amount: sums.baldue,
    tip: sums.totalTip,
    isvoid: folio.voided?.kind ?? '',
    receipt_print_counter: header.receipt_print_counter,
    guestcheck_print_counter: header.guestcheck_print_counter,
  });
  // An order without a hub id, or without a market row for it, keeps the plain form.
  const market = header.morvel_ref_id ? marketOrders.get(header.morvel_ref_id) : undefined;
  return market ? withMarket(form, market) : form;
}

function withMarket(
  form: HubOrder,
  { ref_id, source, platform_ref_id, orderedAt, ...market }: MarketOrder,
): HubOrder {
  // A void in the folio outranks the status in the market row.
  const status = form.order.details.isvoid ? 'Cancelled' : market.status;
  const isPlaced = status === 'Placed';
  const ordered_time = isPlaced ? dateTimeText(new Date(orderedAt)) : orderedAt;
  // Later sources win: `market.details` can replace even the fields set just before it.
  Object.assign(
    form.order.details,
    { ref_id, source, platform_ref_id, status, ordered_time },
    market.details,
  );
  if (!isPlaced || source !== 'zomato') return form;
  // Milliseconds become whole seconds: 1,000,500 gives 1000, and with 300 added the deadline is
  // 1300.
  const message_exp_time = Math.floor(orderedAt / 1000) + ACCEPT_WITHIN_S;
  const notice = {
    message: 'Accept within 5 minutes to avoid a penalty.',
    message_exp_time,
    message_order: 1,
  };
  return { ...form, time_to_penalty_map: PENALTIES, order_messages: [notice] };
}
