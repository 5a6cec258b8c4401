/*
 * Settles what is stored as the header of a sent order and fills in what the tables know about it.
 * mergeHeader decides which side supplies each field and hands the result to withNames, which
 * looks up the readable names anew on each merge. giveNumbers takes the requests for numbers from
 * the sent header, because merging sets such marks to 0. linkGuest and noteInHeader add to a
 * header what belongs to it besides.
 */
import { isOn, num } from '../../src/order/engine/amounts.ts';
import { ORDER_TYPE_NAMES, type OrderHeader } from '../../src/order/engine/order-record.ts';
import { businessSources, notificationTypes } from '../catalog/tables.ts';
import type { Outlet } from '../company/tables.ts';
import { refuse } from '../core/refusal.ts';
import { terminals } from '../devices/tables.ts';
import { findTable, waiters } from '../floor/tables.ts';
import { BLANK_GUEST, guests } from '../guests/tables.ts';
import type { Overlay } from './merge.ts';
import { changeFolio } from './store-folio.ts';
import { folios, nextNumber } from './tables.ts';

/** What the sent form leaves out or a sender may omit. */
const BLANK_HEADER = {
  fname: '',
  email: '',
  phone: '',
  mobile: '',
  remarks: '',
  tableunkid: null,
  waiterunkid: '',
  contractunkid: '',
  roominfo: '',
  nochargeaccount: '',
  pax: 1,
  isvoid: 0,
  lock: false,
  orderSource: '',
} satisfies Partial<OrderHeader>;

/** Marks that speak of one save only. */
const SAVED = {
  updated: 0,
  isNewOrder: 0,
  generateReceiptNo: 0,
  contactupdated: 0,
  ordertypechanged: 0,
  sync_attempt: 0,
} as const;

export function mergeHeader(
  stored: OrderHeader | undefined,
  sent: OrderHeader,
  overlay: Overlay,
): OrderHeader {
  const { operation_name, ...fields } = sent;
  if (!stored) return withNames({ ...BLANK_HEADER, ...fields, ...SAVED });

  // The sent fields win when nobody changed the header after the copy was made. Otherwise they
  // need updated = 1 and a time not earlier than the stored one, so equal times favour the sent
  // header.
  const sentWins =
    !overlay.changedSince('header') || (num(sent.updated) === 1 && sent.updated_at >= stored.updated_at);
  // These stay as stored even when the sent side wins, because they are spread after its fields.
  const { foliounkid, guestunkid, outletunkid, userunkid, time, isvoid, hash_code, updated_at, manageordno } =
    stored;
  // An old copy cannot lower a counter: stored 2 and sent 0 give 2.
  const higher = (counter: 'receipt_print_counter' | 'guestcheck_print_counter') =>
    Math.max(num(stored[counter]), num(sent[counter]));
  return withNames({
    ...stored,
    ...(sentWins && fields),
    ...{ foliounkid, guestunkid, outletunkid, userunkid, time, isvoid, hash_code, updated_at, manageordno },
    ...SAVED,
    display_order_no: stored.display_order_no,
    receiptno: stored.receiptno || sent.receiptno,
    receipt_print_counter: higher('receipt_print_counter'),
    guestcheck_print_counter: higher('guestcheck_print_counter'),
  });
}

function withNames(header: OrderHeader): OrderHeader {
  const waiter = header.waiterunkid ? waiters.get(header.waiterunkid) : undefined;
  const notification = header.notificationtypeunkid
    ? notificationTypes.get(header.notificationtypeunkid)
    : undefined;
  const source = header.businesssourceunkid ? businessSources.get(header.businesssourceunkid) : undefined;
  // The type is the position among the names plus 1, so an unknown name gives 0. A roominfo of
  // 'a|12' gives room '12'; without a '|' the present room_no stays.
  return Object.assign(header, {
    type: Object.values(ORDER_TYPE_NAMES).indexOf(header.ordertype) + 1,
    table_name: findTable(header.tableunkid)?.table_name ?? '',
    room_no: header.roominfo?.split('|')[1] ?? header.room_no ?? '',
    servername: waiter?.waiter_name ?? '',
    servercode: waiter?.waiter_code ?? '',
    notification_icon: notification?.notification_icon ?? '',
    businesssource_name: source?.business_name ?? '',
  });
}

/** Each number is given once. A terminal can change to another outlet, whose tax number then holds. */
export function giveNumbers(header: OrderHeader, sent: OrderHeader, outlet: Outlet, isNew: boolean): void {
  if (isNew) {
    // One filled number is enough to take all three from the outlet; the two sources are never
    // mixed.
    const isRegistered = outlet.regno1 || outlet.regno2 || outlet.regno3;
    const {
      regno1 = '',
      regno2 = '',
      regno3 = '',
    } = (isRegistered ? outlet : terminals.get(header.terminalunkid)) ?? {};
    Object.assign(header, { regno1, regno2, regno3 });
  }
  // With manageordno off, a number that was sent stands. Prefix BK and number 9 give BK-9.
  if (isNew && (isOn(sent.manageordno) || !sent.display_order_no)) {
    const number = String(nextNumber(outlet.outletunkid, 'order'));
    header.display_order_no = outlet.order_prefix ? `${outlet.order_prefix}-${number}` : number;
  }
  // nextNumber runs only while the receipt number is empty, so asking again uses up no further
  // number.
  header.receiptno ||= isOn(sent.generateReceiptNo) ? String(nextNumber(outlet.outletunkid, 'receipt')) : '';
}

/** What comes once the order has been stored, such as the tax office's answer. */
export function noteInHeader(foliounkid: string, fields: Partial<OrderHeader> & { AckNo?: string }): void {
  const folio = folios.get(foliounkid) ?? refuse('The back office does not know this order.');
  changeFolio(folio, ({ guestdata }) => Object.assign(guestdata, fields));
}

/** A guest who leaves a mobile number gets a guest card, so that the next order finds them. */
export function linkGuest(header: OrderHeader): void {
  if (header.contractunkid || !header.mobile) return;
  const { fname: name, mobile, phone, email, address = '', zipcode = '', city = '' } = header;
  // A guest found by mobile is reused as it is; the name and address in the order do not change
  // the card.
  const guest =
    guests.find({ mobile }) ??
    guests.add({ ...BLANK_GUEST, name, mobile, phone, email, address, zipcode, city });
  header.contractunkid = guest.contractunkid;
}
