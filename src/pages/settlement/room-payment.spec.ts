import { TestBed } from '@angular/core/testing';
import { cutOffNote } from '../../core/sync/push-notes.ts';
import { isNews } from '../../order/engine/kitchen.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { answer } from '../../order/items/taking-order.fixture.ts';
import { AccountCharges } from '../../order/roads/hotel/account-charges.ts';
import { shownTime } from '../../services/settlement/shown-time.ts';
import { demo } from '../../testing/back-office.ts';
import { closeTill, fault, foliosOf, refuseOnce, Till } from '../../testing/till.ts';
import { OpenSettlement } from './open-settlement.ts';
import { RoomPayment } from './room-payment.ts';
import { chosenRoom } from './settlement.rules.ts';

let till: Till;
beforeEach(async () => {
  till = await Till.open('manager', [RoomPayment, OpenSettlement]);
});
afterEach(closeTill);

const charges = () => demo<{ room: string; voided: boolean }[]>('table/hotel_charge');

/** What "Pay" does with a chosen room, after all that was paid before has been voided. */
async function postTo(order: OrderRecord, hotel: string, room: string): Promise<OrderRecord | undefined> {
  const open = TestBed.inject(OpenSettlement);
  const [currency] = Object.values(till.storage.read('APP_currency')!).filter((row) =>
    Number(row.isbasecurrency),
  );
  open.start(order, currency);
  for (const line of open.order.paymentdata) open.settlement.voidPayment(line, '1', shownTime());
  const folio = hotel === 'LODGE' ? `PL-9${room}` : `F-7${room}`;
  open.roomData = chosenRoom({
    room,
    masterfolio: folio,
    roomtype: room,
    ratetype: folio,
    guestname: 'Imogen Hale',
  });
  const { line } = open.settlement.paymentOf({ ...till.tender(hotel) }, shownTime());
  const posting = TestBed.inject(RoomPayment).post(line);
  await answer('save room information', 'No');
  return (await posting)?.data;
}

const reread = (order: OrderRecord) => till.orderOp.getOrderOnlineData(order.guestdata.foliounkid ?? '');

it.each(['1', '2'])(
  'a bill that is moved to another room of hotel system %s is on that one only',
  async (pms_code) => {
    const lodge = { ...till.tender('LODGE'), jsondata: JSON.stringify({ pms_code, Parameters_values: {} }) };
    const types = till.storage.read('APP_paymenttype')!;
    till.storage.add('APP_paymenttype', { ...types, [lodge.paymenttypeunkid]: lodge });
    const posted = await postTo(await till.save(await till.take()), 'LODGE', '12');
    await postTo(await reread(posted!), 'LODGE', '14');
    expect(await charges()).toMatchObject([
      { room: '12', voided: true },
      { room: '14', voided: false },
    ]);
  },
);

it("says so where only the hotel can take the first room's charge back", async () => {
  const posted = await postTo(await till.save(await till.take()), 'ROOM', '101');
  await postTo(await reread(posted!), 'ROOM', '102');
  await answer(`must be taken back at the hotel: ${posted!.guestdata.display_order_no}`, 'OK');
});

it('finds a new order that was posted although no answer came, with news for the kitchen', async () => {
  const order = await till.take();
  await fault('pms:chargepost', 'lose-reply', { times: 9 });
  const posted = await postTo(order, 'ROOM', '101');
  expect(posted).toMatchObject({ guestdata: { isNewOrder: 1 }, paymentdata: [{ void: 0 }] });
  expect(posted!.orderdata.filter(isNews)).toHaveLength(order.orderdata.length);
  expect(await foliosOf(order)).toMatchObject([{ state: 'settled' }]);
});

it('takes back what an account was charged for an order that a room has paid', async () => {
  const jsondata = '{"pms_code":2,"Parameters_values":{"OutsideGuestCode":"W"}}';
  const lodge = { ...till.tender('LODGE'), jsondata };
  const types = till.storage.read('APP_paymenttype')!;
  till.storage.add('APP_paymenttype', { ...types, [lodge.paymenttypeunkid]: lodge });
  const order = await till.take();
  await fault('pms:chargepost', 'lose-reply', { times: 9 });
  await fault('order/list', 'http', { status: 500, times: 99 });
  const posted = postTo(order, 'ROOM', '101');
  await answer('may have been charged', 'OK');
  expect(await posted).toBeUndefined();
  await demo('faults', undefined, 'DELETE');

  // As the order screen notes it of a save that was cut off.
  order.pushed = cutOffNote(structuredClone(order.orderdata));
  await refuseOnce('order/save', '', { reply: { status: 'orderchanged' } });
  till.pay(order, 'ACCT', { account_code: 'H1' });
  await TestBed.inject(AccountCharges).claim(order);
  await expect(till.save(order)).rejects.toThrow('orderchanged');
  expect((await charges()).filter(({ voided }) => !voided)).toMatchObject([{ room: '101' }]);
});
