/** The one form of an online order: the hub and the delivery paths send it, and a guest's order is turned into it. */
import type { Flag, Numeric } from '../../core/records/values.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';

export interface HubOrder {
  customer: HubCustomer;
  order: { details: HubOrderDetails; items: HubItem[] };
  payments: { amount: Numeric; description: string }[];
  store: { ref_id: Numeric; store_name: string };
  /** The record that a form of our own was built from. */
  veltraFormat?: GuestOrder;
  /** What declining costs, by the seconds since the order was placed. */
  time_to_penalty_map?: PenaltyBand[];
  /** Timed notices for a placed order; `message_exp_time` is in unix seconds. */
  order_messages?: { message: string; message_exp_time: Numeric; color?: string; message_order: Numeric }[];
}

/** An order from a guest's phone. Room service marks it when that guest has left the hotel. */
export type GuestOrder = OrderRecord & { checkedoutGuest?: string };

export interface PenaltyBand {
  start_duration: Numeric;
  end_duration: Numeric;
  penalty_amount: Numeric;
  message: { penalty_amount_message: string; penalty_time_message: string };
}

export interface HubCustomer {
  address_instructions: string;
  address_line_1: string;
  address_line_2: string;
  city: string;
  country: string;
  customer_name: string;
  email: string;
  latitude: Numeric;
  longitude: Numeric;
  phone: string;
  pincode: string;
  sub_locality: string;
  /** Where the order was placed. */
  device_name?: string;
  table_name?: string;
  order_type?: Numeric;
  room_no?: string;
  paymentMethod?: string;
  /** One line, shown in place of the address parts. */
  delivery_address?: string;
  gstin_number?: string;
}

export interface HubAmount {
  title: string;
  value: Numeric;
}

export interface HubDiscount extends HubAmount {
  is_merchant_discount?: Flag | boolean;
  voucher_code?: string;
  discount_category?: string;
}

export interface HubComplaint {
  /** Either is the `ref_id` of the item complained of. */
  external_id?: Numeric;
  external_variant_id?: Numeric;
  outlier_disposition?: string;
}

export interface HubOrderDetails {
  /** The hub's id of the order; empty for the outlet's own. */
  ref_id: Numeric;
  /** The marketplace's own order number. */
  platform_ref_id: Numeric;
  /** A marketplace, "call", "contactless" or "app". Compare in lower case. */
  source: string;
  /** An `OnlineOrderStatus` word. Compare in lower case. */
  status: string;
  /** Milliseconds; of a placed hub order, a local date-time text. */
  ordered_time: Numeric;
  time: Numeric;
  /** Milliseconds. */
  expected_delivery_time: Numeric;
  delivery_type: string;
  order_remarks: string;
  payment_status: string;
  next_states: string[];
  charges: HubAmount[];
  discounts: HubDiscount[];
  taxes: HubAmount[];
  gross_total: Numeric;
  net_total: Numeric;
  round_off: Numeric;
  total_discount: Numeric;
  total_item_charge: Numeric;
  total_item_tax: Numeric;
  total_order_charge: Numeric;
  total_order_tax: Numeric;
  total_payment: Numeric;
  total_tax: Numeric;

  // Only in forms of our own.
  cldqueueunkid?: string;
  cld_device_id?: string;
  total_tip?: Numeric;

  // From the hub and the back office.
  foliounkid?: string;
  display_order_no?: string;
  guestunkid?: string;
  formatted_time?: string;
  receiptno?: string;
  ref_no?: string;
  /** "4" delivery, "2" take-away. */
  order_type?: Numeric;
  isvoid?: Numeric;
  reason_name?: string;
  paymenttype?: string;
  is_bulk_order?: Flag | boolean;
  /** 0 or empty until an extra rider was asked for. */
  rider_request?: Flag;
  expected_delivery_time1?: string;
  /** Minutes, given at the acceptance. */
  prep_time?: Numeric;
  delivery_time?: Numeric;
  food_ready_at?: string;
  driver_arrival_time?: string;
  actual_delivery_time?: string;
  /** Of a marketplace's rider: name, phone and one-time code, joined by " || ". */
  drivername?: string;
  driver_contact?: string;
  rider_data?: { rider_name?: string };
  additional_rider_data?: string;
  total_foodportal_tax?: Numeric;
  tip?: Numeric;
  due_amount?: Numeric;
  return_details?: { return_stage?: string; return_comment?: string; opt?: Numeric };
  swiggy_complaint?: HubComplaint[];
  receipt_print_counter?: Numeric;
  guestcheck_print_counter?: Numeric;
}

/** An item, or one of its options. */
export interface HubItem {
  ref_id: Numeric;
  title: string;
  description: string;
  quantity: Numeric;
  baseprice: Numeric;
  price: Numeric;
  net_amount: Numeric;
  gross_amount: Numeric;
  food_type?: Numeric | null;
  item_category?: Numeric;
  options: HubItem[];
  charges: HubAmount[];
  discounts: HubDiscount[];
  taxes: HubAmount[];
  total_charge: Numeric;
  total_discount: Numeric;
  total_tax: Numeric;
}

/** Whether the outlet is open on a marketplace. */
export interface PortalSwitch {
  food_portal: string;
  outlet_delivery_status: Flag | boolean;
  reason?: string;
  help_url?: string;
  username?: string;
}

export const sourceOf = ({ order }: HubOrder): string => String(order.details.source ?? '').toLowerCase();
export const statusOf = ({ order }: HubOrder): string => String(order.details.status ?? '').toLowerCase();

/** For a question about it: the guest, and the order's numbers here and at the hub. */
export const nameOf = ({ order: { details }, customer }: HubOrder): string =>
  [customer.customer_name, details.display_order_no, details.ref_id && `#${details.ref_id}`]
    .filter(Boolean)
    .join(', ');

/** A moment in ms, from the milliseconds or the local date-time text that the hub sends. */
export function momentOf(time: Numeric): number {
  return Number.isNaN(Number(time)) ? new Date(String(time).replaceAll('-', '/')).getTime() : Number(time);
}
