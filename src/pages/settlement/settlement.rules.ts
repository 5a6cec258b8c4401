/*
 * Turns a stay picked for a posting into the forms that the settlement needs. A raw stay is first
 * normalised by chosenRoom; the result then feeds the joined posting text and the guest fields of
 * the order header. The joined texts are positional, so the order of their fields must not change.
 */
import { phoneNumber } from '../../core/phone-number.ts';
import type { OrderHeader, PaymentLine } from '../../order/engine/order-record.ts';
import type { RoomInfo } from '../../order/roads/hotel/posting-forms.ts';

export const POSTING_ONLY = 'The contactless room service order can only be settled using posting method';

/** The room that a posting goes to. */
export interface ChosenRoom extends RoomInfo {
  linkmasterunkid: string;
  mobile: string;
  email: string;
}

/**
 * These names are the same in the raw stay and in the chosen room. The other three are spelled
 * differently there, as roomtype, guestmobile and guestemail.
 */
type StayFields = Exclude<keyof ChosenRoom, 'roomType' | 'mobile' | 'email'>;
type Stay = Partial<Record<StayFields | 'roomtype' | 'guestmobile' | 'guestemail', string | number | null>>;

/**
 * Missing and null values become empty text, while 0 becomes "0". A guest name "Lee|Kim" comes out
 * as "Lee/Kim".
 */
export function chosenRoom(stay: Stay): ChosenRoom {
  // A bar would shift the fields of the texts that these are joined into.
  const field = (name: keyof Stay) => String(stay[name] ?? '').replaceAll('|', '/');
  return {
    masterfolio: field('masterfolio'),
    room: field('room'),
    guestname: field('guestname'),
    arrival: field('arrival'),
    departure: field('departure'),
    roomType: field('roomtype'),
    ratetype: field('ratetype'),
    resno: field('resno'),
    linkmasterunkid: field('linkmasterunkid'),
    mobile: phoneNumber(field('guestmobile')),
    email: field('guestemail'),
  };
}

export function postingDescription(stay: RoomInfo, { description }: PaymentLine): string {
  const { room, masterfolio, roomType, ratetype, resno, guestname } = stay;
  return [room, masterfolio, roomType, ratetype, resno, guestname, description].join('|');
}

/** Makes the room's guest the order's. */
export function updateGuestInfo(header: OrderHeader, stay: ChosenRoom): void {
  const { masterfolio, room, guestname, arrival, departure, roomType, ratetype, resno } = stay;
  const { linkmasterunkid, mobile, email } = stay;
  Object.assign(header, { fname: guestname, updated: 1 });
  // Contact data is replaced only on an order that hangs on a contract, and the link to that
  // contract goes with it.
  if (header.contractunkid) {
    Object.assign(header, { mobile, email, contractunkid: '', phone: '', address: '', gstin_number: '' });
  }
  // Other order types get the guest's name but no room fields.
  if (header.ordertype !== 'ROOMSERVICE') return;
  const roominfo = [masterfolio, room, guestname, arrival, departure, roomType, ratetype, resno].join('|');
  Object.assign(header, { roominfo, masterfolio, linkmasterunkid });
}
