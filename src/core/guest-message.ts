import { num, toDecimals } from '../order/engine/amounts.ts';
import { findOrderTotal } from '../order/engine/find-order-total.ts';
import { isLive } from '../order/engine/line-facts.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';
import { DateFormatService } from './dates/date-format.service.ts';
import { StorageService } from './records/storage.service.ts';
import { isOn, type Numeric } from './records/values.ts';

export interface VoidedOrderNotice {
  username?: string;
  orderno?: Numeric;
  reason?: string;
  orderdate?: string;
  orderdata: OrderRecord;
}

export type DayCounts = Record<
  'total' | 'dinein' | 'takeaway' | 'roomservice' | 'delivery' | 'void',
  Numeric
>;

type DispatchDetail =
  | 'foliounkid'
  | 'display_order_no'
  | 'expected_delivery_time1'
  | 'gross_total'
  | 'due'
  | 'drivername'
  | 'driver_contact';

export interface DispatchedOrder {
  order: { details: Partial<Record<DispatchDetail, Numeric | null>> };
  customer: { customer_name?: string };
}

/** Which of them it is follows from the event. */
export type GuestMessageData =
  OrderRecord | VoidedOrderNotice | DayCounts | DispatchedOrder | readonly object[] | null | undefined;

type Placeholders = Record<string, Numeric | null | undefined>;

const storage = new StorageService();
const formatDate = new DateFormatService();

/** Fills the event's placeholders in one pass, so that nothing in a guest's name is taken for one. */
export function fillGuestMessage(
  data: GuestMessageData,
  event: string,
  template: string,
  digits: number,
): string {
  const now = formatDate.getWorkingdate();
  const values: Placeholders = {
    date: formatDate.getYMDDate(now),
    time: formatDate.currTime(now),
    ...placeholdersOf(event, data, digits),
  };
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name] ?? '') : placeholder,
  );
}

function placeholdersOf(event: string, data: GuestMessageData, digits: number): Placeholders {
  const order = data as OrderRecord;
  switch (event) {
    case 'ONORDERPLACEMENT':
      // The delivery board sends it again when a dispatch is taken back.
      if (data && 'order' in data)
        return { ...ofDispatch(data), order_amount: data.order.details.gross_total };
      return { ...ofOrder(order), order_amount: toDecimals(totalOf(order), digits) };
    case 'ONORDERSETTLEMENT':
      return { ...ofOrder(order), payment: withBaseSign(toDecimals(paidOn(order), digits)) };
    case 'ONNEWORDERGENERATION':
    case 'ONRECEIPTPRINTING':
      return ofOrder(order);
    case 'ONVOIDORDER':
      return ofVoid(data as VoidedOrderNotice, digits);
    case 'ONDAYCLOSE':
      return ofDay(data as DayCounts);
    case 'PROMOTIONALNOTIFICATION':
      return { companyname: storage.read('companySetting')?.companyname };
    case 'ONDISPATCH':
      return ofDispatch(data as DispatchedOrder);
    default:
      return {};
  }
}

function ofOrder({ guestdata: header }: OrderRecord): Placeholders {
  return {
    guestname: header.fname?.trim(),
    orderno: header.display_order_no,
    receiptno: header.receiptno,
    username: storage.read('APP_user')?.[header.userunkid ?? ''],
    companyname: storage.read('companySetting')?.companyname,
    waitername: header.servername,
    ordertype: header.ordertype?.toLowerCase(),
    outletname: storage.read('selectedTerminal')?.outletname,
  };
}

function ofVoid(
  { username, orderno, reason, orderdate, orderdata }: VoidedOrderNotice,
  digits: number,
): Placeholders {
  return {
    username,
    orderno,
    reason,
    orderdate,
    outletname: storage.read('selectedTerminal')?.outletname,
    receiptno: orderdata.guestdata.receiptno || orderno,
    order_amount: toDecimals(totalOf(orderdata), digits),
  };
}

function ofDay(counts: DayCounts): Placeholders {
  return {
    totalorders: counts.total,
    totaldinein: counts.dinein,
    totaltakeaway: counts.takeaway,
    totalroomservice: counts.roomservice,
    totaldelivery: counts.delivery,
    totalvoided: counts.void,
  };
}

function ofDispatch({ order: { details }, customer }: DispatchedOrder): Placeholders {
  return {
    orderno: details.display_order_no,
    expected_delivery_time: details.expected_delivery_time1,
    total_amt: details.gross_total,
    due_amt: details.due,
    driver_name: details.drivername,
    driver_contactno: details.driver_contact,
    guestname: customer.customer_name,
  };
}

const totalOf = (order: OrderRecord) => findOrderTotal(order).finalTotal;

function paidOn(order: OrderRecord): number {
  return order.paymentdata.filter(isLive).reduce((sum, payment) => sum + num(payment.amount), 0);
}

function withBaseSign(amount: string): string {
  const base = Object.values(storage.read('APP_currency') ?? {}).find((row) => isOn(row.isbasecurrency));
  if (!base) return amount;
  return Number(base.signplacement) === 1 ? `${base.sign} ${amount}` : `${amount} ${base.sign}`;
}
