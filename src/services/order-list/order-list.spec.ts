import { TestBed } from '@angular/core/testing';
import { dateText } from '../../core/dates/date-forms.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { PmsService } from '../../order/api/pms.service.ts';
import { demo } from '../../testing/back-office.ts';
import { defaultColumns } from '../../pages/order-summary/order-columns.rules.ts';
import { closeTill, fault, refuseOnce, Till } from '../../testing/till.ts';
import { fieldOf } from './device-list.rules.ts';
import { OrderListService } from './order-list.service.ts';
import type { OrderListFilter } from './order-list.types.ts';

afterEach(closeTill);

async function listed(change: Partial<OrderListFilter> = {}): Promise<string[]> {
  const service = TestBed.inject(OrderListService);
  const { list } = await service.getList({ ...service.runningFilter(), ...change });
  return list.map((row) => row.order_timestamp);
}

it('lists an order as the device has it, offline and until it has gone up', async () => {
  const till = await Till.open();
  const order = await till.save(await till.take());
  const key = order.guestdata.guestunkid;
  till.setOnline(false);
  await till.save(till.pay(order));

  const settled = { order_status: 'settled', searchField: 'order_type' } as const;
  expect(await listed({ ...settled, searchText: 'TAKEAW' })).toEqual([key]);
  expect(await listed({ ...settled, searchText: 'dine' })).toEqual([]);
  expect(await listed({ ...settled, date: '2020-01-01' })).toEqual([]);

  till.setOnline(true);
  expect(await listed()).not.toContain(key);
  expect(await listed(settled)).toEqual([key]);
});

it('shows an order on the device in all columns as the back office will, and finds a caller by his number', async () => {
  const till = await Till.open();
  const order = till.pay(till.pay(await till.take(2), 'CASH', { amount: 1 }), 'CARD', { amount: 2 });
  const guest = { fname: 'Nora', mobile: '5550142', phone: '5550199', email: 'nora@example.com' };
  const [{ waiterunkid }] = till.storage.read('APP_waiter')!;
  const more = { address: '3 Quay', gstin_number: 'TAX-9', remarks: 'Ring twice', pax: 3, waiterunkid };
  Object.assign(order.guestdata, guest, more, { generateReceiptNo: 0 });
  till.setOnline(false);
  await till.save(order);

  const columns = defaultColumns('').map(({ id }) => id);
  const cells = async () => {
    const service = TestBed.inject(OrderListService);
    const search = { searchText: '555014', searchField: columns.join() };
    const [row] = (await service.getList({ ...service.runningFilter(), ...search })).list;
    // The time of the last change moves on as the order goes up.
    const cellOf = (id: string) => fieldOf(row, id).replace(/^\d{4}-.*/, 'a time');
    return columns.map((id) => `${id}: ${id in row ? cellOf(id) : 'lacking'}`);
  };
  const ofDevice = await cells();
  await till.synchronise();
  expect(ofDevice).toEqual(await cells());
  expect(ofDevice.join()).not.toContain('lacking');
});

it("lists a stay's order while that waits on the device, and no other stay's", async () => {
  const till = await Till.open();
  const order = await till.take(1, OrderTypeCode.RoomService);
  order.guestdata.linkmasterunkid = 'stay 1';
  till.setOnline(false);
  await till.save(order);
  till.setOnline(true);
  const staysOf = async (links: string) => {
    const service = TestBed.inject(OrderListService);
    const { list } = await service.getRunningOrders(OrderTypeCode.RoomService, '', links, true);
    return list.map((row) => row.linkmasterunkid);
  };
  expect([await staysOf('stay 0,stay 1'), await staysOf('stay 2')]).toEqual([['stay 1'], []]);
});

it.each(['0', '1'])(
  'lists a running order of the day before, with day close "%s"',
  async (activatedayclose) => {
    const till = await Till.open();
    const { guestdata } = await till.save(await till.take());
    const terminal = till.storage.read('selectedTerminal')!;
    const general = { ...terminal.outletconfig?.general, activatedayclose };
    till.storage.add('selectedTerminal', {
      ...terminal,
      outletconfig: { ...terminal.outletconfig, general },
    });
    const service = TestBed.inject(OrderListService);
    const today = service.runningFilter();
    const count = async () => Number((await service.getOrderCount(today)).cnt?.['running']);
    const all = await count();

    const day = new Date(`${today.date}T12:00`);
    day.setDate(day.getDate() - 1);
    const { foliounkid, guestunkid } = guestdata;
    await demo('table/folio', { where: { foliounkid }, set: { day: dateText(day) } });
    expect((await listed()).filter((key) => key === guestunkid)).toHaveLength(1);
    expect(await count()).toBe(all);
  },
);

it("gives no counts of the device for the back office's list, of which it holds little", async () => {
  await Till.open();
  const service = TestBed.inject(OrderListService);
  await fault('order/getordercount', 'http', { status: 503, times: 9 });
  const { list, isOfDevice } = await service.getList(service.runningFilter());
  expect(list).not.toHaveLength(0);
  await expect(service.getOrderCount(service.runningFilter(), isOfDevice)).rejects.toThrow();
});

it('reads one order for one id, and the list for several', async () => {
  await Till.open();
  const { list } = await TestBed.inject(OrderListService).getRunningOrders('');
  const [first, second] = list.map((row) => row.foliounkid);
  const api = TestBed.inject(OrderApiService);
  expect(await api.getOrderData(first)).toMatchObject({ guestdata: { foliounkid: first } });
  expect(await api.getOrderData(`${first},${second}`)).toHaveLength(2);
});

it("finds a room among the hotel's, and takes a refused list for no answer", async () => {
  await Till.open();
  const pms = TestBed.inject(PmsService);
  const { authcode = '' } = pms.getAuthCode(pms.getPostingMethods()[0]);
  expect([await pms.getIndexForRoom(authcode, 102), await pms.getIndexForRoom(authcode, 9)]).toEqual([1, -1]);
  await refuseOnce('pms:roomlist', 'Night audit is running.');
  await expect(pms.getIndexForRoom(authcode, 102)).rejects.toThrow('Night audit is running.');
});
