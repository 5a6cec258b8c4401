/*
 * Connects the hotel routes to the stays and to the charges booked on them. Room charges are
 * handled elsewhere, while account charges and account payments are booked here by `add`. All
 * three kinds share one table, so `voidOfKind` makes sure that a void reaches only its own kind.
 */
import { categories } from '../catalog/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asList, asText } from '../core/values.ts';
import { chargeOutsideRoom, chargeOwnRoom, voidCharge } from './room-charges.ts';
import { foliosOfSite, roomStatuses, setRoomStatus, staysOfHotel } from './rooms.ts';
import { hotelCharges, requestIdOf, type HotelCharge } from './tables.ts';

function add(kind: HotelCharge['kind'], amount: string, details: unknown): object {
  const charge = hotelCharges.add({
    kind,
    amount: Number(amount),
    time: dateTimeText(),
    voided: false,
    details,
  });
  // An account charge with the id 7 is answered as "accountcharge,7".
  return { requestid: requestIdOf(charge) };
}

const chargeOf = (id: unknown) => hotelCharges.get(asText(id)) ?? refuse('The hotel has no such charge.');

/**
 * Builds the void handler for one kind. A charge of another kind is passed on as undefined, so
 * `voidCharge` refuses it just like an unknown id.
 */
function voidOfKind(kind: HotelCharge['kind']) {
  return (call: Call) => {
    const charge = hotelCharges.get(call.text('chargeid'));
    // A missing charge fails the first comparison, so its folio is never read. A room charge must
    // also be named by the folio it was booked on.
    const isMeant = charge?.kind === kind && (kind !== 'room' || charge.folio === call.text('foliono'));
    return voidCharge(isMeant ? charge : undefined);
  };
}

paths({
  'pms:roomlist': { run: (call) => ({ data: staysOfHotel(call.text('authcode')) }) },
  '/pms_process': { open: true, bare: true, run: foliosOfSite },
  'frontservice/loadRoomGuestStatus': { bare: true, run: roomStatuses },
  'frontservice/updateRoomGuestStatus': { run: setRoomStatus },
  'pms:chargepost': { run: chargeOwnRoom },

  'posting:chargepost': { run: chargeOutsideRoom },
  'posting:chargevoid': { run: voidOfKind('room') },
  'posting:accountcharge': {
    run: (call) => add('accountcharge', call.text('totalamount'), call.args['itemdetail']),
  },
  'posting:accountchargevoid': { run: voidOfKind('accountcharge') },
  'posting:accountpayment': {
    run(call) {
      // Every charge is looked up before the payment is booked, so one unknown id refuses the
      // whole payment. The ids are kept as its details.
      const paid = asList(call.args['chargeid']).map((id) => chargeOf(id).id);
      return add('accountpayment', call.text('Amount'), paid);
    },
  },
  'posting:accountpaymentvoid': { run: voidOfKind('accountpayment') },
  'posting:orderinfo': {
    run(call) {
      const charge = hotelCharges.save({
        ...chargeOf(call.args['chargeid']),
        receiptno: call.text('receiptNo'),
      });
      return { requestid: requestIdOf(charge) };
    },
  },

  'integration_settings/getdata': {
    run() {
      // Each category becomes an object of its own, such as {"3":"STARTERS"}, and the whole list
      // is sent as JSON text inside the reply.
      const menuitemcategory = categories.all().map(({ id, name }) => ({ [id]: name.toUpperCase() }));
      return { data: JSON.stringify({ menuitemcategory }) };
    },
  },
});
