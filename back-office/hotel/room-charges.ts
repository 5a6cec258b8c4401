import type { OrderRecord } from '../../src/order/engine/order-record.ts';
import { stockOf } from '../catalog/look-ups.ts';
import { dateTimeText } from '../core/clock.ts';
import { refuse, type Call } from '../core/paths.ts';
import { asFields, asText, parsed } from '../core/values.ts';
import { freeLock, ORDER_LOCK } from '../orders/locks.ts';
import { saveOrder } from '../orders/save-order.ts';
import { changeFolio } from '../orders/store-folio.ts';
import { folios } from '../orders/tables.ts';
import { hotelCharges, requestIdOf, stays, type HotelCharge } from './tables.ts';

type Booking = Pick<HotelCharge, 'room' | 'folio' | 'amount' | 'details'>;

const VIEWPOINT = '2';

/** A room of the hotel that the back office knows by its auth code. */
export function chargeOwnRoom(call: Call): object {
  const posting = asFields(parsed(call.args['json']));
  const room = asText(posting['room']);
  const folio = asText(posting['folio']);
  if (!stays.find({ authcode: call.text('authcode'), room, masterfolio: folio })) {
    refuse(`Room ${room} has no guest with this folio.`);
  }
  const booking = { room, folio, amount: Number(posting['amount']), details: posting['tax'] };
  return replyOf(book(call, posting['order'] as OrderRecord, booking));
}

/**
 * A room of an outside hotel system, which knows no orders. Without `operationtype` it is the negated charge that stands
 * for a void, and takes back one of that amount.
 */
export function chargeOutsideRoom(call: Call): object {
  const [room, folio, amount] = [call.text('roomno'), call.text('foliono'), Number(call.text('totalamount'))];
  if (!call.text('operationtype')) {
    const charges = hotelCharges.all({ kind: 'room', room, folio });
    return voidCharge(charges.find((charge) => !charge.voided && charge.amount === amount));
  }
  const order = call.args['order'] as OrderRecord;
  const charge = book(call, order, { room, folio, amount, details: call.args['itemdetail'] });
  if (call.text('pms_code') === VIEWPOINT) noteChargeId(charge);
  return replyOf(charge);
}

export function voidCharge(charge: HotelCharge | undefined): object {
  if (!charge || charge.voided) refuse('The hotel has no such open charge.');
  return { requestid: requestIdOf(hotelCharges.save({ ...charge, voided: true })) };
}

/** Books the charge and saves its order, both or neither. A copy whose answer was lost isn't booked again. */
function book(call: Call, order: OrderRecord, booking: Booking): HotelCharge {
  const copy = `${order.guestdata.guestunkid} ${order.guestdata.hash_code}`;
  const earlier = hotelCharges.all({ copy }).find((charge) => !charge.voided);
  if (earlier) {
    const same = earlier.amount === booking.amount && earlier.room === booking.room;
    return same ? earlier : refuse(`This order has already been posted to room ${earlier.room}.`);
  }
  const { foliounkid, guestdata } = saveOrder(withFolioNoted(order), {
    userunkid: call.user.userunkid,
    outletunkid: call.login?.outlet,
    device: asText(call.body['appdeviceunkid']) || call.login?.id,
  });
  freeLock(ORDER_LOCK, foliounkid);
  const { receiptno } = guestdata;
  return hotelCharges.add({
    ...booking,
    kind: 'room',
    time: dateTimeText(),
    voided: false,
    foliounkid,
    copy,
    receiptno,
  });
}

/** A terminal writes room and master folio first, and reads back master folio, room and folio. */
function withFolioNoted(order: OrderRecord): OrderRecord {
  const paymentdata = order.paymentdata.map((payment) => {
    if (payment.foliodetailunkid || !payment.paymenttype.endsWith('Posting')) return payment;
    const [room, folio, ...rest] = payment.description.split('|');
    return { ...payment, description: [folio, room, folio, ...rest].join('|') };
  });
  return { ...order, paymentdata };
}

/** A later void reads the charge's id from the first field of the order's room text. */
function noteChargeId(charge: HotelCharge): void {
  const stored = folios.get(charge.foliounkid);
  if (!stored) return;
  changeFolio(stored, ({ guestdata }) => {
    guestdata.roominfo = [requestIdOf(charge), ...guestdata.roominfo.split('|').slice(1)].join('|');
  });
}

function replyOf(charge: HotelCharge): object {
  const { foliounkid, receiptno } = charge;
  const stockitem = stockOf(folios.get(foliounkid)?.outlet ?? '');
  return { foliounkid, voucher_no: receiptno, requestid: requestIdOf(charge), stockitem };
}
