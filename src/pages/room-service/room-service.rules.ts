import { phoneNumber } from '../../core/phone-number.ts';
import { type Flag, isOn, sameId } from '../../core/records/values.ts';
import type { OrderHeader } from '../../order/engine/order-record.ts';
import type { TableOrderCard } from '../../services/dine-in/table-orders.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';
import type { OrderListRow } from '../../services/order-list/order-list.types.ts';
import { type InHouseRoomRow, roomOfStay } from '../../services/rooms/rooms.rules.ts';

const PHONE = /^\+?\(?(\d ?){3}\)?[-\s.]?(\d ?){3}[-\s.]?(\d ?){4,9}$/;

/** The outlet's switches for room service. */
type RoomSettings = Partial<Record<'mandatorypaxwise' | 'emailinfo' | 'mobile', Flag>>;

/** What a new order takes over from the stay. */
export function headerOfRoom(
  room: InHouseRoomRow,
  property: string,
  settings: RoomSettings,
  isEmail: (address: string) => boolean,
): Partial<OrderHeader> {
  const { masterfolio, guestname, arrival, departure, roomtype, ratetype, resno } = room;
  const [email, mobile] = [room.guestemail ?? '', room.guestmobile ?? ''];
  const info = [masterfolio, room.room, guestname, arrival, departure, roomtype, ratetype, resno];
  return {
    pax: isOn(settings.mandatorypaxwise) ? undefined : Number(room.adult) || undefined,
    fname: guestname,
    // The posting reads these back by their position.
    roominfo: [...info, Number(room.pax) || 1]
      .map((field) => String(field ?? '').replaceAll('|', '/'))
      .join('|'),
    linkpaymentmasterid: property,
    masterfolio,
    linkmasterunkid: room.linkmasterunkid,
    room_no: room.room,
    email: isOn(settings.emailinfo) && isEmail(email) ? email : '',
    mobile: isOn(settings.mobile) && PHONE.test(mobile) ? phoneNumber(mobile) : '',
  };
}

type StayWithPending = InHouseRoomRow & { cldOrders: QueueEntry[]; checkedoutGuest?: string };

/** The stays with their guests' waiting orders, followed by the rooms whose guest has ordered and left. */
export function withPending(
  stays: InHouseRoomRow[],
  pending: QueueEntry[],
  property: string,
  takesGuestOrders: boolean,
): StayWithPending[] {
  const rooms: StayWithPending[] = stays.map((stay) => ({ ...stay, cldOrders: [] }));
  for (const entry of pending) {
    const header = entry.orderInfo.guestdata;
    if (!sameId(header.linkpaymentmasterid, property)) continue;
    let room = rooms.find((listed) => sameId(listed.room, header.room_no));
    if (!room) rooms.push((room = departedGuest(header)));
    const { checkedoutGuest } = room;
    if (checkedoutGuest || takesGuestOrders)
      room.cldOrders.push({ ...entry, orderInfo: { ...entry.orderInfo, checkedoutGuest } });
  }
  return rooms;
}

function departedGuest(header: OrderHeader): StayWithPending {
  const [, , , arrival = '', departure = '', roomtype = '', ratetype = '', resno = ''] = (
    header.roominfo ?? ''
  ).split('|');
  const { room_no: room, fname: guestname, masterfolio, remarks } = header;
  const stay = { room, guestname, masterfolio, remarks, arrival, departure, roomtype, ratetype, resno };
  return { ...roomOfStay(stay), cldOrders: [], checkedoutGuest: 'Checked Out' };
}

/** The running orders by stay, each once. */
export function cardsByStay(rows: OrderListRow[]): Map<string, TableOrderCard[]> {
  const stays = new Map<string, TableOrderCard[]>();
  for (const row of new Map(rows.map((row) => [`${row.order_timestamp} ${row.foliounkid}`, row])).values()) {
    const { foliounkid, display_order_no, due, paymenttype, userunkid, linkmasterunkid } = row;
    if (!linkmasterunkid) continue;
    const card = { foliounkid, display_order_no, due, paymenttype, userunkid };
    stays.set(String(linkmasterunkid), [
      ...(stays.get(String(linkmasterunkid)) ?? []),
      { ...card, guestunkid: row.order_timestamp, order_datetime: row.ms_orderdatetime },
    ]);
  }
  return stays;
}
