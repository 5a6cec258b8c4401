import { TestBed } from '@angular/core/testing';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { type OrderRecord, VoidKind } from '../../order/engine/order-record.ts';
import { demo } from '../../testing/back-office.ts';
import { closeTill, guestMessages, Till } from '../../testing/till.ts';
import { NotificationSystemService } from '../online-orders/notification-system.service.ts';
import { AfterVerdict } from './after-verdict.ts';

const ROOM = 'F-7101|101|Nora Whitlock|2024-05-01|2024-05-03|Double|With breakfast|R-3301';

afterEach(closeTill);

const save = (till: Till, order: OrderRecord) => till.save(till.pay(order));

async function payAtGateway(till: Till, order: OrderRecord): Promise<void> {
  const { paymentdata, guestdata } = await till.save(
    till.pay(order, 'GATE', { void: VoidKind.failOnlinePayment }),
  );
  const confirmed = paymentdata.map((line) => ({ ...line, void: VoidKind.normal }));
  const where = { foliounkid: guestdata.foliounkid };
  await demo('table/folio', { where, set: { paymentdata: confirmed } });
  await TestBed.inject(AfterVerdict).paid({ folioUnkId: guestdata.foliounkid });
}

async function postToRoom(till: Till, order: OrderRecord): Promise<void> {
  const linkpaymentmasterid = till.tender('ROOM').paymenttypeunkid;
  Object.assign(order.guestdata, { roominfo: ROOM, linkpaymentmasterid });
  await till.orderOp.postChargesToRoom(await till.save(order), 'room-service');
}

async function payWithOthers(till: Till, order: OrderRecord): Promise<void> {
  const { guestdata, paymentdata } = till.pay(await till.save(order));
  const bare = { ...order, guestdata, paymentdata, orderdata: [], extrachargedata: [], roundoff: [] };
  const orders = { [guestdata.guestunkid]: bare };
  await till.orderOp.settleMultipleOrders(orders, guestdata.foliounkid!, till.tender('CASH'));
}

it.each([
  ['a save', save],
  ['a gateway', payAtGateway],
  ['a hotel', postToRoom],
  ['a settlement of several orders', payWithOthers],
])('through %s, a guest hears of his payment once, on his phone too', async (_, pay) => {
  const till = await Till.open();
  const phone = vi
    .spyOn(TestBed.inject(NotificationSystemService), 'sendNotificationToCLD')
    .mockReturnValue();
  const messages = async () => (await guestMessages()).filter((event) => event === 'ONORDERSETTLEMENT');
  const order = await till.take(1, OrderTypeCode.RoomService);
  Object.assign(order.guestdata, { contactless: { iscontactless: 1 } });
  await pay(till, order);
  await expect.poll(messages).toHaveLength(1);
  await expect
    .poll(() => phone)
    .toHaveBeenCalledWith('order_status_update', expect.objectContaining({ status: 'SETTLED' }));

  const [stored] = await demo<OrderRecord[]>(`table/folio?guestunkid=${order.guestdata.guestunkid}`);
  const { foliounkid } = stored.guestdata;
  const again = await till.orderOp.getOrderOnlineData(foliounkid!);
  await till.save({ ...again, guestdata: { ...again.guestdata, remarks: 'Birthday' } });
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await messages()).toHaveLength(1);
});
