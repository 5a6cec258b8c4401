import { expect, test } from 'vitest';
import type { PaymentTypeRecord } from '../../core/records/master-data.ts';
import { postingMethods } from '../../order/api/pms.rules.ts';
import { byGuestName, matchesRoom, roomOfFolio } from './rooms.rules.ts';

test.each([
  [undefined, '9 12 100'],
  ['{"Posting":"","ExternalPosting":""}', '9 12 100'],
  ['{"Posting":"100,3","ExternalPosting":"9"}', '9 100'],
  ['no JSON', '9 12 100'],
])('the hotels of an outlet whose list is %s', (allowed, ids) => {
  const methods = Object.entries({ 100: 'POSTING', 3: 'Cash', 12: 'Posting', 9: 'externalPosting' })
    .map(([paymenttypeunkid, paymenttype]) => ({ paymenttypeunkid, paymenttype }) as PaymentTypeRecord)
    .reverse();
  expect(postingMethods(methods, allowed).map(({ paymenttypeunkid }) => paymenttypeunkid)).toEqual(
    ids.split(' '),
  );
});

test.each([
  [true, [], { room: '7', masterfolio: '7', linkmasterunkid: '7' }],
  [false, 'Loft', { room: 'Loft', masterfolio: 'F-1', linkmasterunkid: 'F-1' }],
])("an outside system's folio, charged by room: %s", (byRoom, room, expected) => {
  const folio = { room, room_id: 7, foliono: 'F-1', AccountID: 'A-2', arrival: '2024-12-01', departure: [] };
  expect(roomOfFolio(folio, byRoom)).toMatchObject({
    ...expected,
    ...{ roomtype: '7', ratetype: 'F-1', resno: 'A-2' },
    ...{ arrival_date: '01', arrival_month: 'Dec', departure_date: '', departure_month: '' },
  });
});

test('rooms stand by name, capitals first, and are found by their remark but not by the booking comment', () => {
  const rooms = [
    { guestname: 'adam', remark: 'Sea view' },
    { guestname: 'Zed', foliono: 'SEASON' },
    { guestname: 'Bea', BookingComment: 'sea' },
  ].map((folio) => roomOfFolio(folio, true));
  const found = (search: string) =>
    rooms.toSorted(byGuestName).flatMap((room) => (matchesRoom(room, search) ? room.guestname : []));
  expect([found(''), found('sea')]).toEqual([
    ['Bea', 'Zed', 'adam'],
    ['Zed', 'adam'],
  ]);
});
