/*
 * Registers, as soon as it is imported, the answers to order, lock and audit trail requests. Saves
 * run from sentOrders through save to saveOrder, which judges each order; the callers differ in
 * what a refusal does to the rest of a batch and in who owns a new order. Locks are held under
 * ORDER_LOCK: lock requests take and free them, and a save that doesn't come from the worker frees
 * the one on its order. Audit entries go through note, which fills in user, outlet and time.
 */
import { isLive } from '../../src/order/engine/line-facts.ts';
import type { SentOrder } from '../../src/order/engine/order-data-filter.ts';
import { stockOf } from '../catalog/look-ups.ts';
import { audit, outlets, users, type AuditEntry, type User } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import '../core/facts.ts';
import { logins } from '../core/login.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { Refusal } from '../core/refusal.ts';
import { transaction } from '../core/store.ts';
import { asFields, asText, parsed } from '../core/values.ts';
import { filtered, orderCounts, orderList, orderRow, page } from './lists.ts';
import { freeLock, heldLocks, isLockedByOther, ORDER_LOCK, takeLock } from './locks.ts';
import { userName } from './master.ts';
import { saveOrder } from './save-order.ts';
import { changeFolio } from './store-folio.ts';
import { deviceCopy, folios, foliosOf } from './tables.ts';
import { voidOrders, voidRights } from './void-order.ts';

const PAST_ORDERS = 20;

const sentOrders = (call: Call) => Object.values(call.data as Record<string, SentOrder>);
const orderIds = (call: Call) =>
  call
    .text('foliounkid')
    .split(',')
    .map((id) => id.trim());

/**
 * The owner matters only for an order that is new, and the outlet only when neither the stored nor
 * the sent order names one; saveOrder makes both choices.
 */
function save(order: SentOrder, call: Call, owner?: string) {
  // The worker's copies go in as "sync", which saveOrder doesn't refuse for being stale or late.
  // The device id lets it recognise a sender that goes on from its own last copy.
  const { foliounkid, guestunkid, outlet } = saveOrder(order, {
    userunkid: call.user.userunkid,
    owner,
    outletunkid: asText(call.body['outletunkid']) || call.login?.outlet,
    source: call.fromWorker ? 'sync' : 'terminal',
    device: asText(call.body['appdeviceunkid']) || call.login?.id,
  });
  if (!call.fromWorker) freeLock(ORDER_LOCK, foliounkid);
  // A new order gets another key when the sent one is taken, say 1001 for 1000. Both are returned
  // so that they can be matched. saveOrder works on a JSON copy, so the order here still holds the
  // key as sent.
  return { foliounkid, guestunkid, oldguestunkid: order.guestdata.guestunkid, outletunkid: outlet };
}

/** An order that can't be taken must not hold up the others of its batch; the device keeps it. */
function saveEach(call: Call) {
  // A refused order adds an empty list, which flatMap drops: if the second of three is refused,
  // the answer holds two.
  return sentOrders(call).flatMap((order) => {
    try {
      return [transaction(() => save(order, call))];
    } catch (error) {
      // Only a Refusal is passed over. Another error goes on to the caller and ends the batch.
      if (!(error instanceof Refusal)) throw error;
      return [];
    }
  });
}

/**
 * Unlike in saveEach, the first refusal goes to the caller and the orders after it aren't tried.
 */
const saveAll = (call: Call) => sentOrders(call).map((order) => save(order, call));

/** What a manager makes of a waiter's orders stays the waiter's, who couldn't go on serving it otherwise. */
function saveRegrouped(call: Call) {
  const sources = sentOrders(call).flatMap(({ guestdata }) => folios.get(guestdata.foliounkid) ?? []);
  const owners = new Set(sources.map(({ guestdata }) => guestdata.userunkid));
  // If all stored sources belong to user 5, new orders go to 5. With sources of 5 and 7 the owner
  // stays undefined and saveOrder falls back to the saver.
  const [owner] = owners.size === 1 ? owners : [];
  return sentOrders(call).map((order) => save(order, call, owner));
}

function note(call: Call, entry: Omit<AuditEntry, 'id' | 'time'> & { time?: string }): void {
  // The entry is spread last, so that its own time replaces the present one. syncAuditTrail needs
  // this, because it recognises a repeated entry by the time that was sent.
  audit.add({ time: dateTimeText(), user: call.user.userunkid, outlet: call.login?.outlet, ...entry });
}

function syncAuditTrail(call: Call): void {
  for (const sent of Object.values(call.data as object).map(asFields)) {
    const [operation, description, time] = ['operation', 'description', 'datetime'].map((name) =>
      asText(sent[name]),
    );
    // The list comes again when its answer was lost.
    if (!audit.find({ operation, description, time })) note(call, { operation, description, time });
  }
}

function updatePrintCount(call: Call): void {
  const stored = folios.get(call.text('foliounkid')) ?? refuse('The back office does not know this order.');
  const counter =
    call.text('countertype') === 'RECEIPT' ? 'receipt_print_counter' : 'guestcheck_print_counter';
  // The sent number replaces the stored one and isn't added to it, so a repeated request does no
  // harm. Text that is no number counts as 0.
  changeFolio(stored, ({ guestdata }) => (guestdata[counter] = Number(call.text('counter')) || 0));
}

function updateLock(call: Call): void {
  // The status is read only when islock is empty: an islock of "0" is non-empty text and so
  // decides by itself.
  const wanted = (call.text('islock') || call.text('status')) === '1';
  const byAdministrator = call.text('guesttype') === 'GUESTLOCK';
  for (const id of orderIds(call).filter(Boolean)) {
    if (wanted && call.login) takeLock(ORDER_LOCK, id, call.login);
    else if (byAdministrator || !isLockedByOther(ORDER_LOCK, id, call.login)) freeLock(ORDER_LOCK, id);
  }
}

function lockList(call: Call): object {
  const rows = heldLocks(ORDER_LOCK).flatMap((lock) => {
    const folio = folios.get(lock.record);
    // This also drops a lock whose order isn't stored, since it has no outlet to compare.
    if (folio?.outlet !== call.outlet.outletunkid) return [];
    const { foliounkid, display_order_no, table_name, order_type } = orderRow(folio);
    const user_name = userName(logins.get(lock.login)?.user);
    return { foliounkid, display_order_no, Table_Name: table_name, Order_Type: order_type, user_name };
  });
  // The count is taken before paging. Only the boolean true gives all rows; the text "true" still
  // gives a page.
  return { cnt: rows.length, data: call.args['selectedAll'] === true ? rows : page(rows, call) };
}

function pastOrders(call: Call): object {
  const guest = call.text('guestunkid');
  const orders = guest ? folios.rows("body ->> '$.guestdata.contractunkid' = ?", guest) : [];
  // Voided orders go before the cut, so that they don't use up the 20 places. The slice takes the
  // end of the list, and reverse puts its last row first.
  const latest = orders
    .filter((folio) => !folio.voided)
    .slice(-PAST_ORDERS)
    .reverse();
  const data = latest.map((folio) => {
    const row = orderRow(folio);
    const outlet_name = outlets.get(folio.outlet)?.outlet_name;
    return { ...row, outlet_name, driver_waiter_info: row.drivername || row.waitername };
  });
  return { data };
}

paths({
  'order/save': {
    once: true,
    run(call) {
      // Every sent order is saved, but the answer describes the first. Stock is looked up after
      // the save, for the outlet that saveOrder settled on.
      const saved = saveAll(call)[0] ?? refuse('No order was sent.');
      return { ...saved, stockitem: stockOf(saved.outletunkid) };
    },
  },
  'order/saveall': {
    once: true,
    run: (call) => ({ saved_orders: call.fromWorker ? saveEach(call) : saveAll(call) }),
  },
  'order/save_splite_merge_transfer': { once: true, run: (call) => ({ saved_orders: saveRegrouped(call) }) },
  'order/get': { run: (call) => ({ data: foliosOf(call.text('foliounkid')).map(deviceCopy) }) },
  'order/sync_list': {
    run: (call) => ({
      list: page(filtered(call), call).map(({ foliounkid, guestunkid, guestdata }) => {
        const { display_order_no, updated_at } = guestdata;
        return { foliounkid, guestunkid, display_order_no, updated_at };
      }),
    }),
  },
  'order/list': { run: orderList },
  'user/setCustomColumn': {
    run(call) {
      const { customColumn } = asFields(parsed(call.args['data']));
      if (!Array.isArray(customColumn)) refuse('These are no column layouts.');
      users.save({ ...call.user, customcol: customColumn as User['customcol'] });
    },
  },
  'order/getordercount': { run: (call) => ({ cnt: orderCounts(call) }) },
  'order/void': { right: voidRights, approval: 'VoidOrder', once: true, run: voidOrders },
  'order/getpostedpayment': {
    run: (call) => ({
      data: foliosOf(call.text('foliounkids'))
        .filter((folio) => folio.paymentdata.some(isLive))
        .map((folio) => folio.foliounkid),
    }),
  },
  'order/updatePrintCount': { run: updatePrintCount },
  'order/getguestpastordersnew': { run: pastOrders },

  'order/getindexdbdata': {
    run(call) {
      const details = parsed(call.args['orderdata']);
      note(call, { operation: 'Order Upload', description: call.text('outletname'), details });
    },
  },
  'frontservice/corruptedorderlog': {
    run: (call) => note(call, { operation: 'Corrupted Orders', description: '', details: call.data }),
  },
  'frontservice/frontaudittrail': {
    run(call) {
      const [operation, description] = [call.text('operation'), call.text('description')];
      note(call, { operation, description, foliounkid: call.text('foliounkid') });
    },
  },
  'frontservice/syncaudittrail': { run: syncAuditTrail },

  'frontservice/checkisguestlock': {
    ok: 'Success',
    // One order locked by another login is enough. The answer is the text "true" or "false", not a
    // boolean.
    run: (call) => ({
      data: { islock: String(orderIds(call).some((id) => isLockedByOther(ORDER_LOCK, id, call.login))) },
    }),
  },
  'frontservice/updatelockGuest': { ok: 'Success', run: updateLock },
  'frontservice/updatelockGuestSelected': {
    ok: 'Success',
    run: (call) => orderIds(call).forEach((id) => freeLock(ORDER_LOCK, id)),
  },
  'frontservice/lockGuestlist': { ok: 'Success', run: lockList },
});
