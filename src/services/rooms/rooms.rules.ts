import { searchable } from '../../core/search-text.ts';
import { dayAndMonth, type DayAndMonth } from '../../order/api/pms.rules.ts';
import type { ExternalFolioRow, HotelStay } from '../../order/api/pms.service.ts';

/** A guest's stay in a room. `linkmasterunkid` names it within its hotel, and travels with its orders. */
export type InHouseRoomRow = HotelStay & DayAndMonth<'arrival' | 'departure'> & { linkmasterunkid: string };

const SEARCHED = ['guestname', 'room', 'roomtype', 'masterfolio', 'resno', 'ratetype', 'remarks'] as const;

export function roomOfStay(stay: HotelStay, link = stay.hcy_foliounkid): InHouseRoomRow {
  return {
    ...stay,
    ...dayAndMonth('arrival', stay.arrival),
    ...dayAndMonth('departure', stay.departure),
    linkmasterunkid: String(link ?? ''),
  };
}

/** `byRoom`: the system takes its charges by the room's id, not by the folio's number. */
export function roomOfFolio(folio: ExternalFolioRow, byRoom: boolean): InHouseRoomRow {
  const field = (name: keyof ExternalFolioRow) => {
    const value = folio[name];
    return typeof value === 'object' ? '' : String(value ?? '');
  };
  const masterfolio = field(byRoom ? 'room_id' : 'foliono');
  const stay = {
    guestname: field('guestname'),
    room: field('room') || field('room_id'),
    roomtype: field('room_id'),
    ratetype: field('foliono'),
    masterfolio,
    resno: field('AccountID'),
    remarks: field('remark'),
    BookingComment: field('BookingComment'),
    arrival: field('arrival'),
    departure: field('departure'),
  };
  return roomOfStay(stay, masterfolio);
}

/** By character code, so capitals come first. */
export const byGuestName = ({ guestname: a }: HotelStay, { guestname: b }: HotelStay): number =>
  a < b ? -1 : Number(a > b);

export function matchesRoom(room: HotelStay, searchText: string): boolean {
  const search = searchable(searchText);
  return SEARCHED.some((field) => room[field] && searchable(room[field]).includes(search));
}
