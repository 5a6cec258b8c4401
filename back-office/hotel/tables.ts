import { table } from '../core/store.ts';

/** A guest in a room, as the room list gives it. */
export interface Stay {
  hcy_foliounkid: string;
  /** Names the hotel: its auth code, or the `site` among an outside system's parameters. */
  authcode: string;
  room: string;
  masterfolio: string;
  resno: string;
  guestname: string;
  guestemail: string;
  guestmobile: string;
  arrival: string;
  departure: string;
  roomtype: string;
  ratetype: string;
  adult: string;
  child: string;
  remarks: string;
  /** "DIRTY" while dishes wait to be fetched from the room. */
  order_status?: string;
}

/** What a hotel system has booked. */
export interface HotelCharge {
  id: string;
  kind: 'room' | 'accountcharge' | 'accountpayment';
  amount: number;
  time: string;
  voided: boolean;
  room?: string;
  /** The folio that was charged: a void must name it, too. */
  folio?: string;
  /** The tax columns, or the itemised lines. */
  details?: unknown;
  foliounkid?: string;
  /** Client key and change code of the posted copy, by which a repeat is known. */
  copy?: string;
  receiptno?: string;
}

export const stays = table<Stay, 'hcy_foliounkid'>('stay', 'hcy_foliounkid', ['authcode']);
export const hotelCharges = table<HotelCharge, 'id'>('hotel_charge', 'id', ['copy', 'foliounkid']);

export const requestIdOf = (charge: HotelCharge): string => `${charge.kind},${charge.id}`;
