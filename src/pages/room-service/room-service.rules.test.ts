import { expect, test } from 'vitest';
import type { HotelStay } from '../../order/api/pms.service.ts';
import { roomOfStay } from '../../services/rooms/rooms.rules.ts';
import { headerOfRoom } from './room-service.rules.ts';

const STAY = {
  room: '101',
  guestname: 'Ann',
  masterfolio: 'F',
  resno: 'R',
  roomtype: 'Twin',
  ratetype: 'BB',
};

test.each<[Partial<HotelStay>, object, object]>([
  [{ adult: '2' }, {}, { pax: 2, roominfo: 'F|101|Ann|||Twin|BB|R|1' }],
  [
    { adult: '2', pax: 3 },
    { mandatorypaxwise: '1' },
    { pax: undefined, roominfo: 'F|101|Ann|||Twin|BB|R|3' },
  ],
  [{ guestname: 'Ann | Bo' }, {}, { fname: 'Ann | Bo', roominfo: 'F|101|Ann / Bo|||Twin|BB|R|1' }],
  [{ guestmobile: '(555) 123-4567' }, { mobile: '1' }, { mobile: '(555)123-4567' }],
  [{ guestmobile: '+91 98765 43210' }, { mobile: '1' }, { mobile: '+919876543210' }],
  [{ guestmobile: '+1 (555) 123-4567' }, { mobile: '1' }, { mobile: '' }],
  [
    { guestmobile: '555.123.4567', guestemail: 'a@b.co' },
    { emailinfo: '1' },
    { mobile: '', email: 'a@b.co' },
  ],
])('a new order for %j with %j', (stay, settings, expected) => {
  expect(headerOfRoom(roomOfStay({ ...STAY, ...stay }), '5', settings, () => true)).toMatchObject(expected);
});
