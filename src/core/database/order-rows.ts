import { findOrderTotal } from '../../order/engine/find-order-total.ts';
import { isLive } from '../../order/engine/line-facts.ts';
import type { OrderHeader, OrderRecord, StoredTotals } from '../../order/engine/order-record.ts';
import { isOn } from '../records/values.ts';

export type OrderStatus = 'running' | 'settled' | 'voided';
export type OrderCounts = Record<OrderStatus, number>;
export type LocalOrderRow = ReturnType<typeof orderListRow>;
export type DineInCard = ReturnType<typeof dineInCard>;

/** What only the back office's copies carry, and the names that some of them use. */
type ListedHeader = OrderHeader &
  Partial<
    Record<
      | 'businesssource_name'
      | 'delivery_address'
      | 'delivery_status'
      | 'deliveryunkid'
      | 'drivername'
      | 'driverunkid'
      | 'linkpaymentmaster'
      | 'loginusername'
      | 'orderno'
      | 'remark'
      | 'totaltime',
      string
    >
  >;

const TYPE_LABELS: Record<string, string | undefined> = {
  DINEIN: 'Dine In',
  TAKEAWAY: 'Takeaway',
  ROOMSERVICE: 'Room Service',
  DELIVERY: 'Delivery',
  NOCHARGE: 'No Charge',
};

function orderStatus({ guestdata }: OrderRecord, { baldue }: StoredTotals): OrderStatus {
  if (Number(guestdata.isvoid) > 0) return 'voided';
  return baldue <= 0 ? 'settled' : 'running';
}

export function countOrders(orders: OrderRecord[]): OrderCounts {
  const counts = { running: 0, settled: 0, voided: 0 };
  for (const order of orders) counts[orderStatus(order, findOrderTotal(order))]++;
  return counts;
}

/** What a row shows by the device's own records. */
interface Shown {
  time: string;
  userName?: string;
  waiterName?: string;
}

/** A row of the order lists, with all that the back office's rows have for the columns. */
export function orderListRow(order: OrderRecord, shown: Shown) {
  const header: ListedHeader = order.guestdata;
  const totals = findOrderTotal(order);
  const payments = order.paymentdata.filter(isLive);
  return {
    address: header.address,
    contractunkid: header.contractunkid,
    delivery_address: header.delivery_address,
    delivery_status: header.delivery_status,
    deliveryunkid: header.deliveryunkid,
    display_order_no: header.display_order_no,
    drivername: header.drivername,
    driverunkid: header.driverunkid,
    due: totals.baldue,
    email: header.email,
    foliounkid: header.foliounkid ?? '',
    guest_name: header.fname,
    guestcheck_print_counter: header.guestcheck_print_counter,
    guestunkid: header.guestunkid,
    issplited: header.issplited,
    isvoid: header.isvoid,
    linkmasterunkid: header.linkmasterunkid,
    linkpaymentmaster: header.linkpaymentmaster ?? header.linkpaymentmasterid,
    loginusername: header.loginusername,
    mobile: header.mobile,
    morvel_ref_id: header.morvel_ref_id,
    ms_orderdatetime: header.time,
    order_datetime: header.time,
    order_no: header.orderno ?? header.display_order_no,
    order_status: orderStatus(order, totals),
    order_time: shown.time,
    order_timestamp: header.guestunkid,
    order_type: TYPE_LABELS[header.ordertype] ?? '',
    order_type_code: header.type,
    outletunkid: header.outletunkid,
    pax: header.pax,
    payment_method: [...new Set(payments.map(({ paymentmethod }) => paymentmethod))].join(', '),
    paymenttype: payments.at(-1)?.paymenttype ?? '',
    phone: header.phone,
    receipt_no: header.receiptno,
    receipt_print_counter: header.receipt_print_counter,
    regno: header.gstin_number,
    remark: header.remark ?? header.remarks,
    room_no: header.room_no,
    roomno: header.room_no,
    source: header.businesssource_name,
    table_name: header.table_name || header.room_no || '-N/A-',
    tableunkid: header.tableunkid,
    total: totals.finalTotal,
    totaltime: header.totaltime,
    updated: header.updated,
    updated_at: header.updated_at,
    user_name: shown.userName,
    userunkid: header.userunkid,
    waitername: shown.waiterName ?? header.servername,
  };
}

/** The dine-in orders as cards, by table. */
export function dineInCards(
  orders: OrderRecord[],
  mayEdit: (owner: string) => boolean,
): Record<string, DineInCard[]> {
  const tables: Record<string, DineInCard[]> = {};
  for (const order of orders) {
    const { ordertype, tableunkid, userunkid } = order.guestdata;
    if (ordertype === 'DINEIN')
      (tables[String(tableunkid)] ??= []).push(dineInCard(order, mayEdit(userunkid)));
  }
  return tables;
}

function dineInCard(order: OrderRecord, editable: boolean) {
  const header = order.guestdata;
  const lines = order.orderdata.filter(isLive);
  return {
    balancedue: findOrderTotal(order).baldue,
    businesssourceunkid: header.businesssourceunkid,
    canedit: editable ? 1 : 0,
    display_order_no: header.display_order_no,
    email: header.email,
    foliounkid: header.foliounkid ?? '',
    guestunkid: header.guestunkid,
    hold: lines.filter((line) => isOn(line.hold)).length,
    holdcourse: lines.filter((line) => isOn(line.holdcourse)).length,
    issplited: header.issplited,
    mobile: header.mobile,
    name: header.fname,
    notification_icon: header.notification_icon,
    notificationtypeunkid: header.notificationtypeunkid,
    pax: header.pax,
    ref_no: header.ref_no,
    saluation: '',
    tableunkid: header.tableunkid,
    userunkid: header.userunkid,
    waiterunkid: header.waiterunkid,
  };
}
