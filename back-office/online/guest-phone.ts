/*
 * Plays a guest who orders from a phone, and gives the phone page its menus and places.
 * `queueOrder` turns a request into an order, puts it into the queue, and then either accepts it
 * at once or returns the event for the terminals. An order from a table or room where this phone
 * has an accepted, running one is treated as an addition to that one. `enableGuestOrders` sets the
 * switches on which this rests.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isOn } from '../../src/order/engine/amounts.ts';
import { OrderItemModel } from '../../src/order/engine/order-item-model.ts';
import type { OrderHeader, OrderRecord } from '../../src/order/engine/order-record.ts';
import { withAddedLines } from '../../src/services/online-orders/contactless.rules.ts';
import { paymentTypes } from '../catalog/tables.ts';
import { outlets, type Outlet } from '../company/tables.ts';
import { controls } from '../core/controls.ts';
import { html } from '../core/files.ts';
import { refuse } from '../core/refusal.ts';
import { nextId } from '../core/store.ts';
import { asFields, asText, type Fields, parsed } from '../core/values.ts';
import { floors } from '../floor/tables.ts';
import { stays } from '../hotel/tables.ts';
import { serverMaster } from '../orders/master.ts';
import { deviceCopy, folios } from '../orders/tables.ts';
import { addItems, dishesOf, openOrder } from './outside-orders.ts';
import { accept } from './queue.ts';
import { blockedDevices, queue } from './tables.ts';

type Place = Partial<OrderHeader> & Pick<OrderHeader, 'ordertype' | 'type'>;

const hotels = () => paymentTypes.all().filter(({ paymenttype }) => paymenttype === 'Posting');

/** Where a guest can scan a code, by name. */
function placesOf({ outletunkid }: Outlet): Map<string, Place> {
  // A later place with the same name replaces the earlier one, so if two floors have a "Table 7",
  // the last counts.
  const places = new Map<string, Place>();
  for (const { tableunkid, table_name } of floors.all({ outletunkid }).flatMap((floor) => floor.tablelist))
    places.set(`Table ${table_name}`, { ordertype: 'DINEIN', type: 1, tableunkid, table_name });
  // Rooms are offered only by an outlet that has tables.
  for (const hotel of places.size ? hotels() : []) {
    for (const stay of stays.all({ authcode: asText(asFields(parsed(hotel.jsondata))['authcode']) })) {
      const { masterfolio, room, guestname, arrival, departure, roomtype, ratetype, resno } = stay;
      // The position tells the fields apart: the room is second, and a missing value still leaves
      // its empty place.
      const roominfo = [masterfolio, room, guestname, arrival, departure, roomtype, ratetype, resno].join(
        '|',
      );
      const link = { linkpaymentmasterid: hotel.paymenttypeunkid, linkmasterunkid: stay.hcy_foliounkid };
      places.set(`Room ${room}`, {
        ordertype: 'ROOMSERVICE',
        type: 3,
        room_no: room,
        roominfo,
        masterfolio,
        ...link,
      });
    }
  }
  places.set('Take away', { ordertype: 'TAKEAWAY', type: 2 });
  return places.set('Delivery', { ordertype: 'DELIVERY', type: 4, address: '5 Quay Street' });
}

/**
 * Without a name the first outlet is taken; a wrong name is refused and does not fall back to it.
 */
const outletOf = (args: Fields): Outlet =>
  (args['outlet'] ? outlets.find({ outlet_name: asText(args['outlet']) }) : outlets.all().at(0)) ??
  refuse('There is no such outlet.');

/** The phone's accepted order at that place, for as long as it runs. */
function runningOrder(device_UUID: string, outletunkid: string, place: Place): OrderRecord | undefined {
  // Take away and delivery have neither, so each such order is new.
  if (!place.tableunkid && !place.room_no) return undefined;
  // The queue knows the phone and the folio knows the place, so both are needed. Rows without a
  // stored folio drop out, and of several matches the last is taken.
  const folio = queue
    .all({ outletunkid, device_UUID })
    .flatMap(({ foliounkid }) => folios.get(foliounkid) ?? [])
    .findLast(
      ({ state, guestdata }) =>
        state === 'running' &&
        (place.tableunkid ? guestdata.tableunkid === place.tableunkid : guestdata.room_no === place.room_no),
    );
  return folio && deviceCopy(folio);
}

/**
 * Puts a phone's order into the queue, and gives the message with which the phone announces it over the relay; or
 * stores it at once, where no terminal has to confirm it, and gives its number.
 */
export function queueOrder(outlet: Outlet, args: Fields): object {
  const { outletunkid } = outlet;
  // Phones that send no name share this one, and with it a block and a running order.
  const device_UUID = asText(args['device']) || 'Guest phone';
  if (blockedDevices.find({ outletunkid, device_UUID }))
    refuse('This phone is blocked. Please ask the staff.');
  const place = placesOf(outlet).get(asText(args['place'])) ?? refuse('Name a `place`, such as "Table 7".');
  // The id is drawn before the order is composed, because both the order and its queue row carry
  // it.
  const cldorderqueueunkid = nextId();
  const contactless = {
    iscontactless: 1,
    device_UUID,
    cldorderqueueunkid,
    contactless_url: '/demo/phone.html',
  };
  const guest = {
    fname: asText(args['name']),
    remarks: asText(args['remark']),
    orderSource: 'Guest phone',
    pax: 1,
  };
  const composer = openOrder(outlet, place.ordertype, { ...place, ...guest, contactless });
  const { order: taken } = addItems(composer, outlet, args['items']);
  const tender = paymentTypes.all().find(({ paymenttype }) => paymenttype === 'Bank');
  if (tender && args['paid']) composer.pay(tender);
  const running = runningOrder(device_UUID, outletunkid, place);
  // An addition is the running order with the new lines apart in `neworderdata`; a new order goes
  // as composed.
  const order = running ? { ...running, neworderdata: taken.orderdata } : taken;
  const row = queue.save({ cldorderqueueunkid, outletunkid, device_UUID, status: 'PENDING', order });
  const { activateguestorderingmode, orderconfirmusingterminal } = outlet.outletconfiglist.other ?? {};
  // The row is in the queue in either case, and `accept` takes it from there. Storing at once
  // needs guest ordering on and confirmation off.
  if (isOn(activateguestorderingmode) && !isOn(orderconfirmusingterminal)) {
    const { userunkid } = taken.guestdata;
    const merged = withAddedLines(order, new OrderItemModel(serverMaster(userunkid)));
    return accept(row, merged, outlet, userunkid);
  }
  const data = { queueunkid: cldorderqueueunkid, device_id: device_UUID, outletunkid, orderInfo: order };
  return { event: running ? 'updated_order' : 'new_order', data };
}

/** For all outlets and hotels; terminals notice it at their next sign-in. */
export function enableGuestOrders(): void {
  for (const outlet of outlets.all().filter(({ menuunkid }) => menuunkid)) {
    // Spreading the old settings first keeps the others and lets the two switches win.
    const other = {
      ...outlet.outletconfiglist.other,
      activateguestorderingmode: '1',
      orderconfirmusingterminal: '1',
    };
    outlets.save({ ...outlet, outletconfiglist: { ...outlet.outletconfiglist, other } });
  }
  for (const hotel of hotels()) {
    const jsondata = JSON.stringify({ ...asFields(parsed(hotel.jsondata)), activateContactless: 1 });
    paymentTypes.save({ ...hotel, jsondata });
  }
}

function order(args: Fields): object {
  const outlet = outletOf(args);
  // `queueOrder` uses this switch only to choose between storing and queueing, so the refusal has
  // to happen here.
  if (!isOn(outlet.outletconfiglist.other?.activateguestorderingmode))
    refuse('Guest ordering is switched off here.');
  return queueOrder(outlet, args);
}

export const GUEST_SCENES: [string, (args: Fields) => unknown][] = [
  ['guest enable', enableGuestOrders],
  ['guest order', order],
];

// The page is read at each request, so an edit shows without a restart.
controls({
  'GET phone.html': () => html(readFileSync(join(import.meta.dirname, 'phone.html'), 'utf8')),
  'GET menus': () =>
    outlets
      .all()
      .filter(({ menuunkid }) => menuunkid)
      .map((outlet) => ({
        id: outlet.outletunkid,
        name: outlet.outlet_name,
        places: [...placesOf(outlet).keys()],
        dishes: dishesOf(outlet).map(({ product_name }) => product_name),
      })),
});
