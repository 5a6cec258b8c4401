import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { dateText } from '../../core/dates/date-forms.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { DeliveryStatusService } from '../../services/delivery/delivery-status.service.ts';
import type { HubOrder } from '../../services/online-orders/hub-order.ts';
import {
  DeliveryStatus,
  OnlineOrderHubService,
} from '../../services/online-orders/online-order-hub.service.ts';
import { demo } from '../../testing/back-office.ts';
import { button, pause, textsOf } from '../../testing/dialog-gestures.ts';
import { closeTill, type StoredFolio, Till } from '../../testing/till.ts';
import { hubOrder } from '../shared/online-order/hub-order.fixture.ts';
import { BoardOrders } from './board-orders.ts';
import { type DeliveryTab, keyOf } from './board.rules.ts';
import type { CallOrderGuest } from './call-order.rules.ts';
import { DeliveryGuestLookupComponent } from './delivery-guest-lookup.component.ts';

afterEach(closeTill);

async function takeDelivery(till: Till, fname: string, mobile: string) {
  const order = await till.take(1, OrderTypeCode.Delivery);
  Object.assign(order.guestdata, { fname, mobile });
  const { foliounkid = '' } = (await till.save(order)).guestdata;
  return async () => (await TestBed.inject(OnlineOrderHubService)._getOrder({ foliounkid })).data[0];
}

test("the detail moves the outlet's own order on at the back office, undo back, each with its message", async () => {
  const till = await Till.open();
  const read = await takeDelivery(till, 'Noor', '555001');
  const template = (eventname: string, messagebody: string) => ({
    eventname,
    messagebody,
    notificationthrough: 'SMS',
    outletunkid: '',
  });
  till.storage.add('notificationList', [
    template('ONDISPATCH', 'On its way, {guestname}'),
    template('ONORDERPLACEMENT', 'Being cooked, {guestname}'),
  ]);
  const terminal = structuredClone(till.storage.read('selectedTerminal')!);
  Object.assign(terminal.outletconfig.delivery!, { notifyforundoaction: '1' });
  till.storage.add('selectedTerminal', terminal);
  const messages = async () =>
    (await demo<{ text: string }[]>('outbox'))
      .map(({ text }) => text)
      .filter((text) => text.includes('Noor'));

  void TestBed.inject(OnlineOrderHubService)._viewOrderDetail({
    foliounkid: (await read()).order.details.foliounkid!,
  });
  for (const step of ['Food ready', 'Dispatch', 'Complete']) await button(step).click();
  await expect.element(button('Completed')).toBeDisabled();
  await expect.poll(messages).toEqual(['On its way, Noor']);
  TestBed.inject(EventBus).publish('morvel:status-update', { ref_id: 'another', status: 'Cancelled' });
  await expect.element(button('Completed')).not.toBeInTheDocument();

  for (const status of ['Dispatched', 'Confirmed']) {
    await TestBed.inject(DeliveryStatusService).undoAction(await read());
    expect((await read()).order.details.status).toBe(status);
  }
  await expect.poll(messages).toEqual(['On its way, Noor', 'On its way, Noor', 'Being cooked, Noor']);
  expect(await demo('requests?path=hub:status_update')).toEqual([]);
});

test('the board pages by rows, and keeps its cards when a reload fails', async () => {
  const till = await Till.open();
  const sample = (await demo<StoredFolio[]>('table/folio?state=running')).find(
    ({ guestdata }) => guestdata.ordertype === 'DELIVERY',
  );
  for (let copy = 0; copy < 20; copy++)
    await demo('table/folio', { add: { ...sample, foliounkid: undefined } });
  const orders = TestBed.runInInjectionContext(() => new BoardOrders());
  await orders.fetchOrders();
  expect([orders.tab, orders.shown.length]).toEqual(['PREPARING', 15]);
  await orders.list.more();
  expect([orders.shown.length, orders.list.hasMore]).toEqual([orders.counts?.PREPARING, false]);
  till.setOnline(false);
  await orders.fetchOrders();
  expect([orders.shown.length, orders.list.state]).toEqual([orders.counts?.PREPARING, 'failed']);
});

test('after midnight the board keeps what the evening has left under way', async () => {
  const till = await Till.open();
  for (const [fname, status] of [
    ['Noor', DeliveryStatus.preparing],
    ['Iris', DeliveryStatus.dispatched],
    ['Otto', DeliveryStatus.completed],
  ] as const) {
    const { order } = await (await takeDelivery(till, fname, '555001'))();
    await TestBed.inject(OnlineOrderHubService)._zQUpdateOrderStatus(order.details.foliounkid!, status);
  }
  const board = async (tab: DeliveryTab) => {
    const orders = TestBed.runInInjectionContext(() => new BoardOrders());
    orders.list.filter = { tab, searchText: '' };
    await orders.fetchOrders();
    return [orders.counts?.[tab], ...orders.shown.map(keyOf).sort()];
  };
  const tabs = ['PREPARING', 'DISPATCHED'] as const;
  const evening = await Promise.all(tabs.map(board));
  const terminal = structuredClone(till.storage.read('selectedTerminal')!);
  const tomorrow = new Date(Date.now() + 24 * 60 * 60_000);
  const dates = { activatedayclose: '1', workingtrandate: '1', workingdate: dateText(tomorrow) };
  Object.assign(terminal.outletconfig.general!, dates);
  till.storage.add('selectedTerminal', terminal);
  expect(await Promise.all(tabs.map(board))).toEqual(evening);
  expect(evening.map((shown) => shown.length)).not.toContain(1);
  expect(await board('COMPLETED')).toEqual([0]);
});

test('a tab is counted when it is opened, since another terminal may have merged orders away', async () => {
  await Till.open();
  const orders = TestBed.runInInjectionContext(() => new BoardOrders());
  await orders.fetchOrders();
  const { foliounkid } = orders.shown[0].order.details;
  await demo(`table/folio?foliounkid=${foliounkid}`, undefined, 'DELETE');
  const before = orders.counts!.ALL;
  await orders.open('ALL');
  expect([orders.shown.length, orders.counts?.ALL]).toEqual([before - 1, before - 1]);
});

test('a new order counts, also when the counts on their way are older', async () => {
  await Till.open();
  const orders = TestBed.runInInjectionContext(() => new BoardOrders());
  await orders.fetchOrders();
  const reply = (placed: number) => ({
    status: 'success',
    statusCode: 200,
    message: '',
    data: { placed, preparing: 0, ready: 0, dispatched: 0, completed: 0 },
  });
  const older = Promise.withResolvers<ReturnType<typeof reply>>();
  vi.spyOn(TestBed.inject(OnlineOrderHubService), '_getSavedOrdersCount')
    .mockReturnValueOnce(older.promise)
    .mockResolvedValue(reply(2));
  const loading = orders.fetchOrders();
  await expect.poll(() => orders.list.state).toBe('loaded');
  orders.morvelOnNewOrder({ order: { details: { ref_id: '77' } } } as HubOrder);
  older.resolve(reply(1));
  await loading;
  await expect.poll(() => orders.counts?.NEW).toBe(2);

  // The marketplace edits an order by sending it again.
  await expect.poll(() => orders.list.state).toBe('loaded');
  const [old, edited] = ['Placed', 'Edited'].map((status) => hubOrder('zomato', status, { ref_id: '77' }));
  orders.list.rows = [old];
  orders.morvelOnNewOrder(edited);
  expect(orders.list.rows).toEqual([edited]);
  await new Promise((resolve) => setTimeout(resolve));
  orders.list.filter = { ...orders.list.filter, tab: 'PREPARING' };
  orders.list.rows = [];
  orders.morvelOnNewOrder(edited);
  expect(orders.counts?.NEW).toBe(2);
});

test("the look-up shows no earlier guest's orders, however late they come", async () => {
  const till = await Till.open();
  await takeDelivery(till, 'Amelia Hart', '2025550104');
  const guests = await demo<(CallOrderGuest & { name: string })[]>('table/guest');
  const fixture = TestBed.createComponent(DeliveryGuestLookupComponent);
  fixture.componentInstance.guestList = guests.map((guest) => ({ ...guest, fname: guest.name }));
  fixture.autoDetectChanges();
  const choose = async (digits: string) => {
    await page.getByRole('searchbox').fill(digits);
    await page.getByRole('row', { name: new RegExp(digits) }).click();
  };
  const pastOrders = () => textsOf('tbody tr');

  await choose('0104');
  await expect.poll(pastOrders).not.toEqual([]);
  await expect.element(page.getByRole('textbox', { name: /^Mobile/ })).toHaveValue('2025550104');
  await demo('faults', { path: 'order/getguestpastordersnew', kind: 'delay', ms: 800, times: 1 });
  await choose('0104');
  await page.getByRole('searchbox').fill('555');
  await button('Add new guest').click();
  await pause(1200);
  expect(pastOrders()).toEqual([]);
  expect(textsOf('.insights p')).toEqual(['Date of birth --', 'Age --']);
});
