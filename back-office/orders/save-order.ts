import { isOn, num, roundTo } from '../../src/order/engine/amounts.ts';
import { findOrderTotal } from '../../src/order/engine/find-order-total.ts';
import { isLive } from '../../src/order/engine/line-facts.ts';
import type { SentOrder } from '../../src/order/engine/order-data-filter.ts';
import { OrderItemModel } from '../../src/order/engine/order-item-model.ts';
import { ABSORBED, type OrderRecord, VoidKind } from '../../src/order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../src/order/engine/order-totals.ts';
import { readOrder } from '../../src/order/engine/read-order.ts';
import { outlets, users, type Outlet } from '../company/tables.ts';
import { dateText, dateTimeText, workingDate } from '../core/clock.ts';
import { digest } from '../core/login.ts';
import { refuse } from '../core/refusal.ts';
import { nextId } from '../core/store.ts';
import { refundVoidedCards } from '../gateway/refunds.ts';
import { runningShift } from '../shifts/running-shift.ts';
import { shifts } from '../shifts/tables.ts';
import {
  auditOrder,
  auditOutcome,
  dropSecondDiscounts,
  headerLosses,
  mergeLineFields,
  noteLineFields,
} from './conflicts.ts';
import { giveNumbers, linkGuest, mergeHeader } from './header.ts';
import { currencyDigits, serverMaster } from './master.ts';
import { WHOLE, type Overlay } from './merge.ts';
import { addUpQuantities, isSameLine, noteQuantities } from './quantities.ts';
import { rebuildParts } from './rebuild.ts';
import { storeFolio } from './store-folio.ts';
import { folios, type Folio } from './tables.ts';

export interface Saver {
  userunkid: string;
  /** Whose a new order is, if not the saver's own. */
  owner?: string;
  /** Counts when the order names none. */
  outletunkid?: string;
  /**
   * "terminal" (the default) is a user who can be told no. Copies from "sync" and "guest" are never refused
   * for being stale or late. "seed" writes history.
   */
  source?: 'terminal' | 'sync' | 'guest' | 'seed';
  /** Tells one sender from another. */
  device?: string;
}

const REMEMBERED_COPIES = 8;

/** A refusal whose sentence the order screen shows. */
function refuseSave(message: string, status = 'error'): never {
  return refuse(message, { status, data: { message } });
}

/**
 * The one way in for orders. Takes the sent form, the full form, a header with one payment (bulk
 * settlement) or the header of an order that a split or merge absorbed. The rules are in the README.
 */
export function saveOrder(received: SentOrder | OrderRecord, saver: Saver): Folio {
  if (!received?.guestdata?.guestunkid) refuseSave('This order has no key.');
  const sent = readOrder(JSON.parse(JSON.stringify(received)) as OrderRecord);
  const online = (saver.source ?? 'terminal') === 'terminal';
  const stored = findFolio(sent, online);
  const repeat = fingerprintOf(sent);
  if (repeat && stored?.taken.includes(repeat)) return stored;

  const outlet =
    outlets.get(stored?.outlet ?? (sent.guestdata.outletunkid || saver.outletunkid)) ??
    refuseSave('This outlet is not known.');
  const folio = stored ? changed(stored, sent, saver, online) : created(sent, outlet, saver);
  if (isClosed(folio.day, outlet)) {
    // A running order that came late must still be settled.
    if (online && stored?.state !== 'running') refuseSave('The day of this order is already closed.');
    if (saver.source === 'sync') folio.syncedLate = true;
  }
  giveNumbers(folio.guestdata, sent.guestdata, outlet, !stored);
  linkGuest(folio.guestdata);
  for (const payment of saver.source === 'seed' ? [] : folio.paymentdata.slice(stored?.paymentdata.length)) {
    payment.shift = runningShift(payment.userunkid || saver.userunkid)?.shiftunkid ?? correctedShift(folio);
  }
  refundVoidedCards(folio, saver.userunkid);
  if (repeat) folio.taken = [repeat, ...folio.taken].slice(0, REMEMBERED_COPIES);
  if (saver.source === 'seed') return storeFolio(folio, stored, new Date(folio.guestdata.time));
  const saved = storeFolio(folio, stored);
  auditOutcome(saved, stored, saver.userunkid, !online);
  return saved;
}

/** Who works without a shift puts what is paid instead of a voided payment where that was. */
function correctedShift({ paymentdata }: Folio): string | undefined {
  const voided = paymentdata.findLast((payment) => payment.shift && payment.void === VoidKind.voidItem);
  const taker = shifts.get(voided?.shift ?? '');
  return taker && !taker.closed_time ? taker.shiftunkid : undefined;
}

const bornOf = ({ guestdata }: OrderRecord) => `${guestdata.guestunkid} ${guestdata.hash_code}`;

/** After an early close orders bear tomorrow's date, or still today's where they are dated by the calendar. */
function isClosed(day: string, outlet: Outlet): boolean {
  const { activatedayclose, workingtrandate } = outlet.outletconfiglist.general ?? {};
  return isOn(activatedayclose) && day < workingDate(outlet) && (isOn(workingtrandate) || day < dateText());
}

function findFolio(sent: OrderRecord, online: boolean): Folio | undefined {
  const { foliounkid, guestunkid } = sent.guestdata;
  const folio = foliounkid ? folios.get(foliounkid) : undefined;
  if (foliounkid && online) return folio ?? refuseSave('The back office does not know this order.');
  // A device may hold an id from before the demo data were reset, which now names another order.
  if (folio?.guestunkid === guestunkid || folio?.born.startsWith(`${guestunkid} `)) return folio;
  return folios.find({ born: bornOf(sent) });
}

/** Equal for a copy without an id that is sent again. Any other is known to be behind by its version. */
function fingerprintOf(sent: OrderRecord): string | undefined {
  const { sync_attempt, manageordno, modified_datetime, ...guestdata } = sent.guestdata;
  return guestdata.foliounkid ? undefined : digest(JSON.stringify({ ...sent, guestdata })).slice(0, 20);
}

/** Keys are the seconds in which orders were begun, and floors show them as such: a taken one gives way to the next. */
const freeKey = (key: string): string =>
  folios.find({ guestunkid: key }) ? freeKey(String(Number(key) + 1)) : key;

function created(sent: OrderRecord, outlet: Outlet, saver: Saver): Folio {
  const foliounkid = nextId();
  const guestunkid = freeKey(sent.guestdata.guestunkid);
  // The sent form names no owner, and whoever synchronises may not be who took the order.
  const opener = saver.source === 'sync' ? users.get(sent.roundoff[0]?.userunkid)?.userunkid : undefined;
  const userunkid = opener ?? saver.owner ?? saver.userunkid;
  const guestdata = Object.assign(mergeHeader(undefined, sent.guestdata, WHOLE), {
    foliounkid,
    guestunkid,
    userunkid,
    outletunkid: outlet.outletunkid,
    time: sent.guestdata.time || `${workingDate(outlet)}${dateTimeText().slice(10)}`,
    hash_code: num(sent.guestdata.hash_code) || serverMaster(userunkid).hashCode(),
  });
  const order = { guestdata, ...rebuildParts(undefined, sent, { ...WHOLE, foliounkid, userunkid }) };
  if (!order.roundoff.length) recalculate(order, userunkid);
  return {
    foliounkid,
    guestunkid,
    outlet: outlet.outletunkid,
    day: guestdata.time.slice(0, 10),
    state: 'running',
    born: bornOf(sent),
    sums: findOrderTotal({}),
    taken: [],
    changedIn: {},
    lastSender: senderOf(sent, saver),
    ...order,
  };
}

function changed(stored: Folio, sent: OrderRecord, saver: Saver, online: boolean): Folio {
  const absorbed = sent.guestdata.updated === ABSORBED;
  const paymentOnly = !absorbed && !sent.orderdata.length && stored.orderdata.length > 0;
  const overlay = paymentOnly ? WHOLE : overlayOf(stored, sent, saver);
  // A copy without an id has never been given a version that it could be behind.
  if (overlay.stale && online && sent.guestdata.foliounkid) {
    refuseSave('This order was changed on another terminal. Open it again.', 'orderchanged');
  }
  if (stored.voided && online) refuseSave('This order has been voided.');

  const folio: Folio = { ...structuredClone(stored), lastSender: undefined };
  if (absorbed) return absorb(folio, sent, saver);
  if (paymentOnly) return settle(folio, sent, saver);

  const context = { ...overlay, foliounkid: folio.foliounkid, userunkid: saver.userunkid };
  Object.assign(folio, rebuildParts(folio, sent, context));
  folio.guestdata = mergeHeader(folio.guestdata, sent.guestdata, overlay);
  if (overlay.stale) reconcile(folio, stored, sent, overlay, saver);
  else folio.lastSender = senderOf(sent, saver);
  noteQuantities(folio, stored, saver.device);
  noteLineFields(folio, stored, saver.device);
  return folio;
}

/** Makes one order of what two sides have changed, and tells the audit table what it couldn't keep. */
function reconcile(folio: Folio, stored: Folio, sent: OrderRecord, overlay: Overlay, saver: Saver): void {
  const { device, userunkid } = saver;
  if (device) addUpQuantities(folio, sent, device);
  const losses = [
    ...mergeLineFields(folio, stored, sent, device),
    ...dropSecondDiscounts(folio),
    ...headerLosses(folio, stored, sent, overlay),
  ];
  const model = new OrderItemModel(serverMaster(userunkid));
  for (const line of folio.orderdata.filter(isLive)) {
    if (!overlay.changedSince(line.foliodetailunkid ?? '')) continue;
    model.recalculateLine(line, true);
    for (const tax of [line, ...line.modifier].flatMap((sold) => sold.tax)) tax.updated = 0;
  }
  recalculate(folio, userunkid);
  if (!losses.length) return;
  const description = `Two terminals changed order ${folio.guestdata.display_order_no}. Not kept: ${losses.join('; ')}.`;
  auditOrder(folio, userunkid, 'Lost Change', description);
}

function senderOf({ guestdata }: OrderRecord, { source = 'terminal', device }: Saver): Folio['lastSender'] {
  const sender = `${source} ${device}`;
  return device ? { sender, base: guestdata.hash_code, stamp: guestdata.updated_at ?? '' } : undefined;
}

function overlayOf(stored: Folio, sent: OrderRecord, saver: Saver): Overlay {
  const base = sent.guestdata.hash_code;
  if (base === stored.guestdata.hash_code) return WHOLE;
  const [last, own] = [stored.lastSender, senderOf(sent, saver)];
  // The device went on from its own last copy, and nobody else has touched the order.
  if (last && own?.sender === last.sender && own.base === last.base && own.stamp >= last.stamp) {
    // Another tab of that device went on from the same version, but lacks the lines of this one.
    const hasAllLines = stored.orderdata.every((line) => sent.orderdata.some((own) => isSameLine(own, line)));
    if (!sent.guestdata.foliounkid || (saver.source === 'sync' && hasAllLines)) return WHOLE;
  }
  return { stale: true, changedSince: (id) => stored.changedIn[id] > base };
}

/** Charges, order discounts and round-off of lines that no terminal has totalled together. */
function recalculate(order: OrderRecord, userunkid: string): void {
  new OrderTotalsCalculator(serverMaster(userunkid)).calculateOrderAmount(order);
  const parts = [...order.extrachargedata, ...order.discountdata, ...order.roundoff];
  for (const part of [...parts, ...order.extrachargedata.flatMap((charge) => charge.tax)]) {
    part.foliodetailunkid ??= nextId();
    part.updated = 0;
  }
}

function absorb(folio: Folio, sent: OrderRecord, { userunkid }: Saver): Folio {
  const absorbedBy = sent.guestdata.operation_name ?? 'OTHER';
  folio.voided = { kind: 'voided', user: userunkid, time: dateTimeText(), reasonunkid: '', absorbedBy };
  folio.guestdata.isvoid = 1;
  return folio;
}

function settle(folio: Folio, sent: OrderRecord, { userunkid }: Saver): Folio {
  const context = { stale: true, changedSince: () => false, foliounkid: folio.foliounkid, userunkid };
  folio.paymentdata = rebuildParts(folio, sent, context).paymentdata;
  if (roundTo(findOrderTotal(folio).baldue, currencyDigits()) !== 0) {
    refuseSave(
      `The amount due of order ${folio.guestdata.display_order_no} has changed. Load the list again.`,
    );
  }
  return folio;
}
