import { memberOf } from '../../core/api/http.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import type { HubOrder } from '../../services/online-orders/hub-order.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import { paidInAdvance } from '../../services/online-orders/paid-in-advance.ts';
import { type OrderAlert, type SummaryType, summaryType } from './alerts.rules.ts';

/** What a card says; all of it is plain text. */
export interface AlertCard {
  icon: string;
  /** The marketplace's picture, in place of the icon. */
  logo?: string;
  title: string;
  line: string;
  body?: string;
}

type Caption = TextKey extends infer Key
  ? Key extends `morvelnotification.${infer Name}`
    ? Name
    : never
  : never;
const caption = (name?: Caption) => (name ? text(`morvelnotification.${name}`) : '');

/** By order type code: icon, new order, addition. */
const GUEST_CARDS: Record<number, [string, Caption, Caption] | undefined> = {
  1: ['restaurant-outline', 'new_table_order', 'update_table_order'],
  2: ['bag-handle-outline', 'new_takeaway_order', 'update_takeaway'],
  3: ['bed-outline', 'new_order_room', 'update_room_order'],
  4: ['bicycle-outline', 'new_delivery_order', 'update_delivery_order'],
};
const SUMMARIES: Partial<Record<SummaryType, Caption>> = {
  dinein: 'new_dinein_orders',
  takeaway: 'new_takeaway_orders',
  roomservice: 'new_room_service_orders',
  delivery: 'new_delivery_orders',
  mixed: 'new_contactless_orders',
};
const NOTICES: Record<string, Caption | undefined> = {
  socket_connection_closed: 'poor_conn_online_order',
  ask_system_reload: 'lost_conn_online_order',
  pg_socket_connection_closed: 'poor_conn_online_payment',
  ask_pg_system_reload: 'lost_conn_online_payment',
  new_orders: 'new_online_orders',
};
const RIDER_NEWS: Record<string, Caption | undefined> = {
  rider_assigned: 'order_on_the_way',
  rider_arrived: 'waiting_to_pick_up',
};

const textOf = (owner: unknown, name: string): string => {
  const value = memberOf(owner, name);
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
};

const marketplace = (source: string) => ({
  icon: 'storefront-outline',
  logo: `assets/imgs/online-order/${encodeURIComponent(source.toLowerCase())}.png`,
});

export function cardOf({ type, data, order, entry, paid, waiting = [] }: OrderAlert): AlertCard {
  if (order) return hubCard(type, order);
  const guests = entry ?? paid;
  if (guests) return guestCard(type, guests);
  if (type !== 'outlet_status_update')
    return {
      icon: 'warning-outline',
      title: caption('alert'),
      line: caption(NOTICES[type] ?? SUMMARIES[summaryType(waiting)]),
    };
  const source = textOf(data, 'source');
  const line = `${source} outlet is ${textOf(data, 'status')}.`;
  return { ...marketplace(source), title: 'Outlet Service Availability', line, body: textOf(data, 'reason') };
}

function hubCard(type: string, { order: { details }, customer }: HubOrder): AlertCard {
  const news = RIDER_NEWS[type] && `${textOf(details.rider_data, 'rider_name')} ${caption(RIDER_NEWS[type])}`;
  return {
    ...marketplace(textOf(details, 'source')),
    title: `#${details.ref_id}`,
    line: textOf(customer, 'customer_name'),
    body: type === 'status_update' ? details.status : news,
  };
}

function guestCard(type: string, entry: QueueEntry): AlertCard {
  const { guestdata, orderdata, neworderdata } = entry.orderInfo;
  const [icon = 'qr-code-outline', placed, added] = GUEST_CARDS[guestdata.type] ?? [];
  const isAddition = type === 'updated_order';
  const what = type === 'order_settlement' ? 'new_settlement_table' : isAddition ? added : placed;
  const place = textOf(guestdata, guestdata.type === 3 ? 'room_no' : 'table_name');
  const lines = isAddition ? (neworderdata ?? []) : orderdata;
  const title = `${caption(what)} ${place}`.trim();
  const line = `${lines.length} ${caption('items')}`;
  const payments = paidInAdvance(entry);
  const paid = payments && `${text('common.lbl_paid')}: ${payments}`;
  // Others may have paid at this table before.
  const body = type === 'order_settlement' ? textOf(guestdata, 'display_order_no') : paid;
  return { icon, title, line, body };
}
