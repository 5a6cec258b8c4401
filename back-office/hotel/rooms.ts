/*
 * Answers which guests stay in which rooms, and reads and sets the status of a room's order. The
 * same `stays` table serves our own hotel and outside systems, told apart by `authcode`. Both
 * status calls find their stay through `stayOf`, so a link means the same to either.
 */
import { paymentTypes } from '../catalog/tables.ts';
import { refuse, type Call } from '../core/paths.ts';
import { asFields, asList, asText, parsed } from '../core/values.ts';
import { stays, type Stay } from './tables.ts';

const GUESTLINE = '1';

export function staysOfHotel(authcode: string): Stay[] {
  // Only an empty code is refused; one without stays gives an empty list.
  return authcode ? stays.all({ authcode }) : refuse('This hotel is not known.');
}

/** The outside hotel system. The `site` among the connection parameters names the hotel. */
export function foliosOfSite({ body }: Call): object {
  const site = asList(body['auth'])
    .map(asFields)
    .find(({ name }) => name === 'site');
  // The reply has its own code and status, so the error is told in them instead of through
  // `refuse`.
  if (body['operation'] !== 'getfoliolist' || !site) {
    return { code: '401', status: 'error', message: 'The hotel system does not know this site.' };
  }
  // For this system `room` is sent as an empty list, and the room appears in `room_id` alone.
  const byRoom = asText(body['pms_code']) === GUESTLINE;
  const folios = stays.all({ authcode: asText(site['value']) }).map((stay) => ({
    room: byRoom ? [] : stay.room,
    room_id: stay.room,
    foliono: stay.masterfolio,
    guestname: stay.guestname,
    arrival: stay.arrival,
    departure: stay.departure,
    remark: stay.remarks,
    AccountID: stay.resno,
    BookingComment: '',
  }));
  return { code: '200', status: 'ok', message: '', data: [folios] };
}

/** Our own hotel's stays are linked by their id, an outside system's by folio or room. */
function stayOf(call: Call, link: string): Stay | undefined {
  const { Parameters_values } = asFields(parsed(paymentTypes.get(call.text('property'))?.jsondata));
  const authcode = asText(asFields(Parameters_values)['site']);
  if (!authcode) return stays.get(link);
  // The folio goes first: the link "204" means the stay with folio 204, even if another guest is
  // in room 204.
  return stays.find({ authcode, masterfolio: link }) ?? stays.find({ authcode, room: link });
}

export function roomStatuses(call: Call): object[] {
  return call
    .text('linkmasterunkid')
    .split(',')
    .flatMap((linkmasterunkid) => {
      const order_status = stayOf(call, linkmasterunkid)?.order_status;
      // A link without a stay or status is dropped, so the answer can be shorter than the request.
      // Each entry therefore repeats its link.
      return order_status ? { linkmasterunkid, order_status } : [];
    });
}

export function setRoomStatus(call: Call): void {
  const stay = stayOf(call, call.text('linkmasterunkid')) ?? refuse('This guest has left.');
  stays.save({ ...stay, order_status: call.text('status') });
}
