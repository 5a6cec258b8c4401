/*
 * Answers what the order lists ask: the wanted rows with the count of all matches, and the number
 * of orders under each tab. filtered narrows the orders of one day and outlet, orderRow flattens
 * each folio into a row, and orderList then searches, sorts and pages those rows. Search and sort
 * therefore see the values as the list shows them. orderCounts uses the same filter without a
 * status.
 */
import { isOn, roundTo } from '../../src/order/engine/amounts.ts';
import { isLive } from '../../src/order/engine/line-facts.ts';
import type { Call } from '../core/paths.ts';
import { asFields, asText } from '../core/values.ts';
import { stays } from '../hotel/tables.ts';
import { currencyDigits, userName } from './master.ts';
import { folios, type Folio } from './tables.ts';

/**
 * Indexed by the header's type, where 0 stands for an unknown order type and gives the blank
 * label.
 */
export const TYPE_LABELS = ['', 'Dine In', 'Takeaway', 'Room Service', 'Delivery', 'No Charge'];
/**
 * Runs of digits compare as numbers, so BK-9 comes before BK-10.
 */
const naturally = new Intl.Collator('en', { numeric: true }).compare;

export type OrderRow = ReturnType<typeof orderRow>;

/** An order as the lists show it. */
export function orderRow(folio: Folio) {
  const header = folio.guestdata;
  const payments = folio.paymentdata.filter(isLive);
  const digits = currencyDigits();
  // Rounded first, because toFixed works on the binary value and would turn 1.005 into '1.00'.
  const amount = (value: number) => roundTo(value, digits).toFixed(digits);
  // A settled order shows 0 as due whatever its sums say. order_time drops the first 11
  // characters, the date and a space. payment_method names each method of the live payments once,
  // while paymenttype is that of the last live payment.
  return {
    foliounkid: folio.foliounkid,
    guestunkid: folio.guestunkid,
    order_timestamp: folio.guestunkid,
    display_order_no: header.display_order_no,
    order_no: header.display_order_no,
    receipt_no: header.receiptno ?? '',
    order_status: folio.state,
    order_type: TYPE_LABELS[header.type] ?? '',
    order_type_code: header.type,
    order_datetime: header.time,
    order_time: header.time.slice(11),
    updated_at: header.updated_at,
    due: amount(folio.state === 'settled' ? 0 : folio.sums.baldue),
    total: amount(folio.sums.finalTotal),
    isvoid: header.isvoid,
    issplited: header.issplited,
    userunkid: header.userunkid,
    user_name: userName(header.userunkid),
    tableunkid: header.tableunkid,
    table_name: header.table_name || header.room_no || '-N/A-',
    room_no: header.room_no,
    roomno: header.room_no,
    contractunkid: header.contractunkid,
    guest_name: header.fname,
    mobile: header.mobile,
    phone: header.phone,
    email: header.email,
    address: header.address,
    regno: header.gstin_number,
    pax: header.pax,
    remark: header.remarks,
    source: asText(asFields(header)['businesssource_name']),
    drivername: asText(asFields(header)['drivername']),
    waitername: header.servername,
    payment_method: [...new Set(payments.map((payment) => payment.paymentmethod))].join(', '),
    paymenttype: payments.at(-1)?.paymenttype ?? '',
    morvel_ref_id: header.morvel_ref_id ?? '',
    linkmasterunkid: header.linkmasterunkid,
    room_status: header.linkmasterunkid ? (stays.get(header.linkmasterunkid)?.order_status ?? '') : '',
    linkpaymentmaster: header.linkpaymentmasterid,
    ms_orderdatetime: header.time,
    receipt_print_counter: header.receipt_print_counter,
    guestcheck_print_counter: header.guestcheck_print_counter,
  };
}

/** The tab under which an order stands: wastage counts as voided. */
const tabOf = ({ state }: Folio) => (state === 'wastage' ? 'voided' : state);

/** The orders that a list filter means. */
export function filtered(call: Call, status = call.text('order_status')): Folio[] {
  // An empty text becomes 0, which switches the type filter off.
  const type = Number(call.text('order_type'));
  const place = call.text('roomtableinfo');
  const links = call
    .text('roomlinkmasterunkid')
    .split(',')
    .map((link) => link.trim())
    .filter(Boolean);
  const owner = isOn(call.args['current_user_list_only'] as boolean) && call.user.userunkid;
  const hideAbsorbed = isOn(call.text('exclude_voided_by_splitormerge'));
  // Only 'running' can be narrowed in the query, since it is the same as its tab; 'voided' also
  // covers wastage and is left to tabOf below. In SQLite the unary plus keeps a column from
  // steering the choice of index.
  const ofDay = folios.rows(
    `day = ? AND +outlet = ? ${status === 'running' ? "AND +state = 'running'" : ''}`,
    call.text('date') || call.day,
    call.outlet.outletunkid,
  );
  // Each condition passes by itself when its filter is empty. A place matches either the id of a
  // table or the number of a room.
  return ofDay.filter((folio) => {
    const header = folio.guestdata;
    return (
      (!status || tabOf(folio) === status) &&
      (!type || header.type === type) &&
      (!place || header.tableunkid === place || header.room_no === place) &&
      (!links.length || links.includes(header.linkmasterunkid)) &&
      (!owner || header.userunkid === owner) &&
      !(hideAbsorbed && folio.voided?.absorbedBy)
    );
  });
}

/** `page_no` is the position of the first row wanted, counted from 1. */
export function page<Row>(rows: Row[], call: Call): Row[] {
  // page_no 9 with page_size 3 slices from 8 to 11, which is rows 9 to 11. An empty page_no starts
  // at the first row, and without a page_size all the rest follows.
  const first = Math.max(Number(call.text('page_no')) - 1, 0);
  return rows.slice(first, first + (Number(call.text('page_size')) || rows.length));
}

export function orderList(call: Call): { list: OrderRow[]; count: number } {
  const cell = (row: OrderRow, field: string) => asText(asFields(row)[field]);
  const search = call.text('searchText').trim().toLowerCase();
  const fields = ['display_order_no', ...call.text('searchField').split(',')];
  const rows = filtered(call)
    .map(orderRow)
    .filter((row) => !search || fields.some((field) => cell(row, field).toLowerCase().includes(search)));
  // Without a key the rows keep the order that filtered gave them; anything but 'asc' sorts
  // downwards.
  const key = call.text('sort_key');
  const direction = call.text('sort_order') === 'asc' ? 1 : -1;
  if (key) rows.sort((a, b) => direction * naturally(cell(a, key), cell(b, key)));
  // The count is that of all matches, not of the page.
  return { list: isOn(call.args['selectall'] as boolean) ? rows : page(rows, call), count: rows.length };
}

export function orderCounts(call: Call): Record<'running' | 'settled' | 'voided', number> {
  const counts = { running: 0, settled: 0, voided: 0 };
  // The empty status replaces the default, so an order_status in the call does not leave the other
  // tabs at 0.
  for (const folio of filtered(call, '')) counts[tabOf(folio)]++;
  return counts;
}
