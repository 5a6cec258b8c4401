/*
 * Handles orders that guests send from their phones and that wait for staff: listing, counting,
 * accepting and rejecting them. A queue row carries its own copy of the order. Accepting prices
 * that order anew, saves it as a folio and stores the folio's id in the row; from then on lists
 * take content and status from the folio. `updateStatus` leads to both `accept` and `reject`, and
 * lets through only pending rows of the caller's outlet.
 */
import { Privilege } from '../../src/core/privileges.ts';
import type { OrderRecord } from '../../src/order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../src/order/engine/order-totals.ts';
import { readOrder } from '../../src/order/engine/read-order.ts';
import { products } from '../catalog/tables.ts';
import { type Outlet, sendMessage } from '../company/tables.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { asFields } from '../core/values.ts';
import { floors } from '../floor/tables.ts';
import { OrderComposer } from '../orders/compose.ts';
import { serverMaster } from '../orders/master.ts';
import { saveOrder } from '../orders/save-order.ts';
import { deviceCopy, type Folio, folios } from '../orders/tables.ts';
import { notifyTerminals } from '../sockets/presence.ts';
import { blockedDevices, queue, type QueueRow } from './tables.ts';

/**
 * Keyed by the folio's state. Voided and wasted orders both show as rejected, though the row
 * itself still says `ACCEPTED`.
 */
const STATUS_OF_FOLIO = { running: 'ACCEPTED', settled: 'SETTLED', voided: 'REJECTED', wastage: 'REJECTED' };

/** Oldest first. An accepted entry shows its order as that is now. */
function rowsOf(call: Call, status = call.text('status')) {
  // `order` is taken out of the row because the answer carries it as JSON text in `order_info`.
  // Table and room come from the queued order, not from the folio.
  return queue
    .all({ outletunkid: call.outlet.outletunkid })
    .map(({ order, ...row }) => {
      const folio = folios.get(row.foliounkid);
      const { tableunkid, room_no } = order.guestdata;
      const order_info = JSON.stringify(folio ? deviceCopy(folio) : order);
      return {
        ...row,
        tableunkid,
        room_no,
        order_info,
        status: folio ? STATUS_OF_FOLIO[folio.state] : row.status,
      };
    })
    .filter((row) => ['', 'ALL', row.status].includes(status.toUpperCase()));
}

function countOrders(call: Call): object {
  // Needs a key for each status that `rowsOf` can give, in lower case; counting up a missing key
  // would give NaN.
  const data: Record<string, number> = { pending: 0, accepted: 0, rejected: 0, settled: 0 };
  for (const { status } of rowsOf(call, '')) data[status.toLowerCase()]++;
  return { data };
}

/** Whatever a phone claims, what is not stored yet costs what the menu says. */
function pricedFromMenu(order: OrderRecord, outlet: Outlet, userunkid: string): OrderRecord {
  order.orderdata = order.orderdata.map((line) => {
    if (line.foliodetailunkid) return line;
    const product = products.get(line.productunkid) ?? refuse(`${line.product_name} is not on the menu.`);
    const modifiers = line.modifier.map((modifier) => String(modifier.modifieritemtranunkid));
    // A new composer for each line holds just that line, so the first element is the priced one.
    // Of what the phone sent, the product, quantity and modifier ids go in, and the remark, pax
    // and hash code are put back afterwards.
    const [priced] = new OrderComposer(outlet, order.guestdata).add(product, line.quantity, modifiers).order
      .orderdata;
    return { ...priced, remark: line.remark, pax: line.pax, hash_code: line.hash_code };
  });
  // The lines may have new prices now, so the sums that came with the order no longer hold.
  new OrderTotalsCalculator(serverMaster(userunkid)).calculateOrderAmount(order);
  return order;
}

function announce({ outlet, guestdata: { tableunkid } }: Folio): void {
  const floor = floors
    .all()
    .find(({ tablelist }) => tablelist.some((seat) => seat.tableunkid === tableunkid));
  // An order whose table is on no floor, such as one for a room, sends no refresh.
  if (floor)
    notifyTerminals('DineInRefreshList', {
      outletUnkID: outlet,
      floorUnkID: floor.floorunkid,
      tableUnkID: tableunkid,
    });
}

/** Makes an order of it, or adds to the one that the phone has running. */
export function accept(row: QueueRow, sent: OrderRecord, outlet: Outlet, userunkid: string) {
  // Looks up the folio named in the queued order. None means a new order; one that is settled,
  // voided or wasted refuses the addition before anything is saved.
  const running = folios.get(row.order.guestdata.foliounkid);
  if (running && running.state !== 'running') refuse('The order that the guest adds to is closed.');
  const order = pricedFromMenu(sent, outlet, userunkid);
  const device = `queue ${row.cldorderqueueunkid}`;
  const folio = saveOrder(order, { userunkid, source: 'guest', device });
  const { foliounkid, guestdata } = folio;
  // Comes after `saveOrder`, which gives the folio's id. If saving throws, this line is not
  // reached and the row stays pending.
  queue.save({ ...row, status: 'ACCEPTED', foliounkid });
  announce(folio);
  return { foliounkid, order_no: guestdata.display_order_no, display_order_no: guestdata.display_order_no };
}

/** A block takes the phone's other waiting orders along. */
function reject(row: QueueRow, block: boolean): object {
  const { outletunkid, device_UUID } = row;
  // With a block the query finds this row too, because `updateStatus` has checked that it is
  // pending. A phone with three waiting orders gets all three rejected; without a block only this
  // one.
  for (const rejected of block ? queue.all({ outletunkid, device_UUID, status: 'PENDING' }) : [row])
    queue.save({ ...rejected, status: 'REJECTED' });
  // Quotes are stored as HTML entities: `{"platform":"x"}` becomes
  // `{&#34;platform&#34;:&#34;x&#34;}`.
  const device_info = JSON.stringify({ platform: device_UUID }).replaceAll('"', '&#34;');
  if (block) blockedDevices.add({ outletunkid, device_UUID, device_info });
  return block ? { fcm_reg_id: 'block' } : {};
}

function updateStatus(call: Call): object {
  const row = queue.get(call.text('queueunkid'));
  // Accepting or rejecting ends the pending state, so a second answer to the same row is refused
  // and cannot make a second order.
  if (row?.status !== 'PENDING' || row.outletunkid !== call.outlet.outletunkid) refuse('');
  const outcome =
    call.text('status') === 'ACCEPTED'
      ? accept(row, readOrder(asFields(call.args['data'])), call.outlet, call.user.userunkid)
      : reject(row, call.text('block') === '1');
  // The outcome is spread last, so a block returns `block` in place of the device id.
  return { fcm_reg_id: row.device_UUID, ...outcome };
}

/** The rows whose `field` is set, and is the one asked for if any is. */
const ofPlace = (field: 'tableunkid' | 'room_no') => ({
  run: (call: Call) => ({
    data: rowsOf(call).filter((row) => row[field] && ['', row[field]].includes(call.text(field))),
  }),
});

paths({
  'contactless/tableorders': ofPlace('tableunkid'),
  'contactless/roomorders': ofPlace('room_no'),
  'contactless/getordercount': { run: countOrders },
  'contactless/getallorders': { run: (call) => ({ data: rowsOf(call) }) },
  'contactless/updatestatus': { once: true, right: Privilege.dineIn, run: updateStatus },
  'contactless/blockeddevicelist': {
    run: ({ outlet }) => ({ data: blockedDevices.all({ outletunkid: outlet.outletunkid }) }),
  },
  'contactless/unblockdevice': {
    right: Privilege.dineIn,
    run: (call) => blockedDevices.remove(call.text('clddeviceunkid')),
  },
  'contactless/sendfcmnotification': {
    once: true,
    run: (call) =>
      sendMessage({
        channel: 'PUSH',
        to: call.text('fcm_reg_id'),
        subject: call.text('title'),
        text: call.text('body'),
      }),
  },
});
