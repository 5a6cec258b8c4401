import { TestBed } from '@angular/core/testing';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { text } from '../../core/texts/text.ts';
import { type OrderRecord, VoidKind } from '../../order/engine/order-record.ts';
import { Regrouper } from '../../order/engine/regroup/regrouper.ts';
import { answer } from '../../order/items/taking-order.fixture.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { demo } from '../../testing/back-office.ts';
import { outcome } from '../../testing/dialog-gestures.ts';
import { closeTill, fault, guestMessages, refuseOnce, Till } from '../../testing/till.ts';
import { NotificationSystemService } from '../online-orders/notification-system.service.ts';
import { SocketService } from '../sockets/socket.service.ts';
import { AfterVerdict } from './after-verdict.ts';

const ROOM = 'F-7101|101|Nora Whitlock|2024-05-01|2024-05-03|Double|With breakfast|R-3301';

afterEach(closeTill);

type Road = (till: Till, order: OrderRecord) => Promise<unknown>;

const save: Road = (till, order) => till.save(till.pay(order, 'CARD'));

const payAtGateway: Road = async (till, order) => {
  const { paymentdata, guestdata } = await till.save(
    till.pay(order, 'GATE', { void: VoidKind.failOnlinePayment }),
  );
  const confirmed = paymentdata.map((line) =>
    line.void === VoidKind.failOnlinePayment ? { ...line, void: VoidKind.normal } : line,
  );
  const where = { foliounkid: guestdata.foliounkid };
  await demo('table/folio', { where, set: { paymentdata: confirmed } });
  await TestBed.inject(AfterVerdict).paid({ folioUnkId: guestdata.foliounkid });
};

const postToRoom: Road = (till, order) => {
  const linkpaymentmasterid = till.tender('ROOM').paymenttypeunkid;
  Object.assign(order.guestdata, { roominfo: ROOM, linkpaymentmasterid });
  return till.orderOp.postChargesToRoom(order, 'room-service');
};

const postUnheard: Road = async (till, order) => {
  await fault('pms:chargepost', 'lose-reply', { times: 99 });
  return postToRoom(till, order);
};

const payWithOthers: Road = async (till, order) => {
  const { guestdata, paymentdata } = till.pay(await till.save(order));
  const payment = paymentdata.filter((line) => !line.foliodetailunkid);
  const bare = {
    ...order,
    guestdata,
    paymentdata: payment,
    orderdata: [],
    extrachargedata: [],
    roundoff: [],
  };
  const orders = { [guestdata.guestunkid]: bare };
  return till.orderOp.settleMultipleOrders(orders, guestdata.foliounkid!, till.tender('CASH'));
};

/** What a guest has ordered by phone, past all terminals. */
async function orderedByPhone(till: Till): Promise<OrderRecord> {
  const order = await till.take(1, OrderTypeCode.RoomService);
  Object.assign(order.guestdata, { contactless: { iscontactless: 1 } });
  const saved = await till.save(order);
  till.storage.add('toldGuestDishes', {});
  return saved;
}

/** The ids of the guest's dishes that the kitchen has been told of. */
function watchKitchen(): () => (string | undefined)[] {
  const print = vi.spyOn(TestBed.inject(OrderPrinter), 'printKot');
  return () =>
    print.mock.calls.flatMap(([{ orderdata }, isReprint]) =>
      isReprint ? orderdata.map(({ foliodetailunkid }) => foliodetailunkid) : [],
    );
}

it.each<[string, Road]>([
  ['a save', save],
  ['a gateway', payAtGateway],
  ['a hotel', postToRoom],
  ['a hotel whose answer is lost', postUnheard],
  ['a settlement of several orders', payWithOthers],
])('all who must hear of a corrected bill do, once, when it is paid anew by %s', async (_, pay) => {
  const till = await Till.open();
  const ordered = await orderedByPhone(till);
  const kitchen = watchKitchen();
  const { foliounkid = '' } = (await till.save(till.pay(ordered))).guestdata;
  await demo('table/folio', { where: { foliounkid }, set: { guestdata: { receipt_print_counter: 1 } } });
  const order = await till.orderOp.getOrderOnlineData(foliounkid);
  Object.assign(order.paymentdata[0], { void: VoidKind.voidItem, updated: -1, currentvoidpayment: true });

  const phone = vi
    .spyOn(TestBed.inject(NotificationSystemService), 'sendNotificationToCLD')
    .mockReturnValue();
  const floors = vi.spyOn(TestBed.inject(SocketService), 'emitEvent');
  const messages = async () => (await guestMessages()).filter((event) => event === 'ONORDERSETTLEMENT');
  await expect.poll(messages).toHaveLength(1);
  till.addLine(order);
  await pay(till, order);

  await answer(text('order.lbl_give_cash_back'), 'OK');
  await expect.poll(messages).toHaveLength(2);
  await expect
    .poll(() => phone)
    .toHaveBeenCalledWith('order_status_update', expect.objectContaining({ status: 'SETTLED' }));
  await expect.poll(() => floors).toHaveBeenCalledWith('DineInRefreshList', expect.anything());
  const stored = await till.orderOp.getOrderOnlineData(foliounkid);
  expect(stored.guestdata).toMatchObject({ receipt_print_counter: 0 });
  expect(stored.guestdata.receiptno).toBeTruthy();
  expect(kitchen()).toEqual([ordered.orderdata[0].foliodetailunkid]);

  const { guestdata } = stored;
  await till.save({ ...stored, guestdata: { ...guestdata, remarks: 'Birthday' } });
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await messages()).toHaveLength(2);
});

it.each<[string, (own: OrderRecord, guests: OrderRecord) => [OrderRecord[], OrderRecord[]]]>([
  [
    'a split',
    (_, guests) => [Object.values(new Regrouper(storedMaster).splitOrderEqually(guests, 2)), [guests]],
  ],
  [
    "a merge into a waiter's order",
    (own, guests) => [Object.values(new Regrouper(storedMaster).merge(own, [guests], 0)), [own, guests]],
  ],
  [
    "a transfer to a waiter's order",
    (own, guests) => {
      const moved = new Regrouper(storedMaster).transfer(guests, own, [guests.orderdata[0]]);
      return [moved as OrderRecord[], [guests]];
    },
  ],
])("the kitchen hears once of a guest's dishes in %s", async (_, regroup) => {
  const till = await Till.open();
  const own = await till.save(await till.take());
  const guests = await till.save(till.addLine(await orderedByPhone(till)));
  till.storage.add('toldGuestDishes', {});
  const kitchen = watchKitchen();
  const [orders, before] = regroup(own, guests);
  const set = Object.fromEntries(orders.map((order) => [order.guestdata.guestunkid, order]));
  const { saved_orders } = await till.orderOp.saveSpliteMergeTransfer(set, 'OTHER', before);
  const dishes = guests.orderdata.map(({ foliodetailunkid }) => foliodetailunkid);
  expect(kitchen()).toEqual(dishes);

  await expect.poll(async () => (await till.database.getAllOrders()).length).toBeGreaterThan(0);
  for (const { foliounkid } of saved_orders ?? []) {
    const order = await till.orderOp.getOrderOnlineData(String(foliounkid));
    if (!order.guestdata.isvoid) await till.save(till.addLine(order));
  }
  expect(kitchen()).toEqual(dishes);
});

it.each([
  ['order/save', save],
  ['pms:chargepost', postToRoom],
  ['order/saveall', payWithOthers],
])(
  'whoever is refused at %s, since the day was closed elsewhere, is told to sign in again',
  async (path, pay) => {
    const till = await Till.open();
    const order = await till.save(await till.take(1, OrderTypeCode.RoomService));
    const terminal = structuredClone(till.storage.read('selectedTerminal')!);
    terminal.outletconfig.general!.workingdate = '2024-05-01';
    till.storage.add('selectedTerminal', terminal);
    await refuseOnce(path, 'The day of this order is already closed.', { times: 9 });
    const paying = outcome(pay(till, order));
    await answer('Log out and sign in again', 'Log out');
    expect(await paying).toHaveProperty('rejected');
  },
);
