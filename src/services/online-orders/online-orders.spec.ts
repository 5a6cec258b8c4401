import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { EventBus } from '../../core/event-bus.ts';
import { provideLater } from '../../core/later.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { GuestNotificationService } from '../../order/api/guest-notification.service.ts';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { VoidKind } from '../../order/engine/order-record.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { paymentFactory } from '../../order/order-arithmetic.ts';
import { OutsideBooks } from '../../order/roads/outside-books.ts';
import { PushRegistration } from '../../platform/push-registration.ts';
import { PrintService } from '../../print/print.service.ts';
import { demo } from '../../testing/back-office.ts';
import { button, pause } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { closeTill, fault, requestsTo, type StoredFolio, Till } from '../../testing/till.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { ContactlessOrderService } from './contactless-order.service.ts';
import type { HubOrder } from './hub-order.ts';
import { NoticeSocket } from './notice-socket.ts';
import { NotificationSystemService } from './notification-system.service.ts';
import { OnlineOrderHubService } from './online-order-hub.service.ts';
import type { ChannelNotice, QueueEntry } from './online-topics.ts';
import { pendingOrders } from './pending-orders.ts';

afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  await closeTill();
});

async function guestOrders(place: string): Promise<QueueEntry> {
  await demo('play', { as: 'guest', do: 'enable' });
  return (await demo<{ data: QueueEntry }>('play', { as: 'guest', do: 'order', place })).data;
}

const watchAlerts = () => vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage').mockResolvedValue(true);

it("makes one order at the menu's prices of two acceptances, a lost reply and a forged price", async () => {
  const till = await Till.open();
  const [cld, alert] = [TestBed.inject(ContactlessOrderService), watchAlerts()];
  const entry = await guestOrders('Table 1');
  const [{ totalprice }] = entry.orderInfo.orderdata;
  Object.assign(entry.orderInfo.orderdata[0], {
    price: 0.01,
    apply_rate: 0.01,
    baseprice: 0.01,
    totalprice: 0.02,
  });
  // It has waited while its day was closed.
  entry.orderInfo.guestdata.time = '2020-02-29 23:00:00';

  await fault('contactless/updatestatus', 'lose-reply');
  expect([await cld._acceptOrder(entry), await cld._acceptOrder(entry)]).toEqual([true, false]);
  expect(alert.mock.calls).toEqual([['Warning', 'This order has already been handled.']]);
  await expect.poll(() => till.printed).toEqual(['kot', 'checker', 'labels', 'saveOrder']);

  const orders = async () =>
    (await demo<StoredFolio[]>('table/folio')).filter(({ guestdata }) => guestdata.contactless);
  const [first] = await orders();
  expect(first.orderdata[0].totalprice).toBe(totalprice);
  expect(first.guestdata.time).not.toContain('2020');

  // Both additions were made to the same version of the order.
  for (const added of [await guestOrders('Table 1'), await guestOrders('Table 1')])
    await cld._acceptOrder(added);
  expect(await orders()).toMatchObject([
    {
      guestdata: { display_order_no: first.guestdata.display_order_no },
      orderdata: [{ quantity: 6 }, { quantity: 3 }],
    },
  ]);
  expect(till.storage.read('CLDNotificationQueue')).toHaveLength(3);
});

it('prints an acceptance that nobody has heard of once the back office can be asked, and tells the guest', async () => {
  const till = await Till.open();
  const [cld, alert] = [TestBed.inject(ContactlessOrderService), watchAlerts()];
  const entry = await guestOrders('Table 1');
  await fault('contactless/updatestatus', 'lose-reply');
  await fault('contactless/getallorders', 'lose-request', { times: 3 });
  expect(await cld._acceptOrder(entry)).toBe(false);
  expect(alert.mock.calls).toEqual([['Warning', expect.stringContaining('No answer came')]]);
  expect(till.printed).toEqual([]);

  // Twice, as after a start at which both lines come up.
  for (const topic of ['contactless:connected', 'morvel:connected'] as const)
    TestBed.inject(EventBus).publish(topic, true);
  await expect.poll(() => till.printed).toEqual(['kot', 'checker', 'labels', 'saveOrder']);
  expect(await cld._acceptOrder(entry)).toBe(false);
  expect(till.printed).toHaveLength(4);
  expect(till.storage.read('CLDNotificationQueue')).toHaveLength(1);
});

it('tells a guest of his acceptance under the next user, who may not see such orders', async () => {
  const till = await Till.open();
  watchAlerts();
  const entry = await guestOrders('Table 1');
  await signIn('manager', { outlet: 'Kitchen' });
  await TestBed.inject(ContactlessOrderService)._acceptOrder(entry);
  await expect.poll(() => till.storage.read('CLDNotificationQueue')).toHaveLength(1);
  const user = till.storage.read('userSetting')!;
  till.storage.add('userSetting', { ...user, sysdefined: 0, privilege: '{"privileges":[]}' });
  const relay: Partial<WebSocket>[] = [];
  const sent: string[] = [];
  class Relay {
    static readonly OPEN = 1;
    readonly readyState = 1;
    constructor() {
      relay.push(this);
    }
    send = (message: string) => void sent.push(message);
    close = () => undefined;
  }
  vi.stubGlobal('WebSocket', Relay);
  TestBed.inject(NotificationSystemService).initNotificationSystem();
  expect(relay).toHaveLength(1);
  relay[0].onopen!.call(relay[0] as WebSocket, new Event('open'));
  expect(sent.join()).toContain(`"queueunkid":"${entry.queueunkid}"`);
  const shown = vi.fn();
  TestBed.inject(EventBus).subscribe('contactless:new-notification', shown);
  const data = JSON.stringify({ event: 'new_order' });
  relay[0].onmessage!.call(relay[0] as WebSocket, new MessageEvent('message', { data }));
  expect(shown).not.toHaveBeenCalled();
});

it('notes an acceptance until the printer is there: a page that dies before would lose its ticket', async () => {
  const noted: unknown[] = [];
  const load = async () => {
    await pause(500);
    noted.push(TestBed.inject(StorageService).read('guestAnswers'));
    return PrintService;
  };
  await Till.open('manager', [provideLater(OrderPrinter, load)]);
  const kot = vi.spyOn(TestBed.inject(PrintService), 'printKot').mockResolvedValue();
  watchAlerts();
  const entry = await guestOrders('Table 1');
  await fault('contactless/updatestatus', 'lose-reply');
  await fault('contactless/getallorders', 'lose-request', { times: 3 });
  await TestBed.inject(ContactlessOrderService)._acceptOrder(entry);
  TestBed.inject(EventBus).publish('contactless:connected', true);
  await expect.poll(() => kot.mock.calls).toHaveLength(1);
  expect(noted).toMatchObject([[{ id: String(entry.queueunkid) }]]);
});

it('takes no order from a room whose guest has left, nor any without a network', async () => {
  const till = await Till.open();
  const [cld, alert] = [TestBed.inject(ContactlessOrderService), watchAlerts()];
  const entry = await guestOrders('Room 101');
  await demo('table/stay?room=101', undefined, 'DELETE');
  expect(await cld._acceptOrder(entry)).toBe(false);
  till.setOnline(false);
  expect(await cld._declineOrder(entry)).toBe(false);
  expect(alert.mock.calls.map(([, message]) => message)).toEqual([
    'This guest has already checked out.',
    'Please check your internet connection and try again!',
  ]);
  expect(await requestsTo('contactless/updatestatus')).toEqual([]);
});

it("prints a marketplace's order when it is accepted in time, and takes its ticket back when it is cancelled", async () => {
  await demo('reset', {});
  await signIn('manager', { outlet: 'Garden Bar' });
  const morvel = TestBed.inject(OnlineOrderHubService);
  const kot = vi.spyOn(TestBed.inject(PrintService), 'printKot').mockResolvedValue();
  const notice = vi.spyOn(TestBed.inject(AlertService), 'showNotification').mockReturnValue();
  const accept = async (order: HubOrder) => {
    const accepted = morvel._acceptOrder(order);
    await button('Continue').click();
    await accepted;
  };
  const late = await demo<HubOrder>('play', { as: 'marketplace', do: 'order' });
  await demo('play', { as: 'marketplace', do: 'cancel' });
  await accept(late);
  const inTime = await demo<HubOrder>('play', { as: 'marketplace', do: 'order' });
  delete inTime.order.details.foliounkid;
  await fault('hub:status_update', 'lose-reply');
  await accept(inTime);

  expect(notice.mock.calls.flat()).toEqual([
    'Order already cancelled due to timeout.',
    'Successfully accepted the order!',
  ]);
  await expect
    .poll(() => kot.mock.calls)
    .toMatchObject([[{ orderdata: [{ difference: 2 }, { difference: 1 }] }, false, true]]);
  expect(await requestsTo('order/get')).toHaveLength(1);

  // Its customer cancels under a user who may not see such orders, and at first it can't be read.
  TestBed.inject(StorageService).empty('logout');
  await signIn('auditor', { outlet: 'Garden Bar' });
  const events = TestBed.inject(EventBus);
  const connected = new Promise((resolve) => events.subscribe('morvel:connected', resolve));
  const shown = vi.fn();
  events.subscribe('morvel:new-notification', shown);
  TestBed.inject(NotificationSystemService).initNotificationSystem();
  await connected;
  const { ref_id } = inTime.order.details;
  // Meanwhile it has been paid at the till.
  const cash = Object.values(TestBed.inject(StorageService).read('APP_paymenttype')!).find(
    ({ shortcode }) => shortcode === 'CASH',
  )!;
  const payment = paymentFactory.initPaymentObj({ ...cash, amount: 5, baldue: '0.0000' });
  const { foliounkid: paid } = (await demo<StoredFolio[]>('table/folio')).find(
    ({ guestdata }) => guestdata.morvel_ref_id === String(ref_id),
  )!;
  await demo('table/folio', { where: { foliounkid: paid }, set: { paymentdata: [payment] } });
  const told = watchAlerts();
  await fault('delivery/deliveryorderdetail', 'http', { status: 500 });
  await demo('play', { as: 'marketplace', do: 'cancel', ref_id });
  const off = { canPrintVoidKOT: true };
  await expect
    .poll(() => kot.mock.calls[1], { timeout: 20_000 })
    .toMatchObject([{ orderdata: [off, off] }, false, true]);
  expect(told.mock.calls).toEqual([['Give this back in cash', expect.stringContaining('5.00')]]);
  for (const changed of ['another', ref_id]) events.publish('morvel:order-changed', changed);
  events.publish('morvel:connected', true);
  expect(shown).not.toHaveBeenCalled();

  // Whoever voids an order here tells the kitchen himself.
  await signIn('manager', { outlet: 'Garden Bar' });
  const ours = await demo<HubOrder>('play', { as: 'marketplace', do: 'order' });
  const { foliounkid } = ours.order.details;
  await accept(ours);
  await expect.poll(() => kot.mock.calls).toHaveLength(3);
  await TestBed.inject(OrderApiService).voidOrder(String(foliounkid), '1', '1', VoidKind.voidOrder);
  events.publish('morvel:connected', true);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(kot).toHaveBeenCalledTimes(3);

  // After an hour, the kitchen has long cooked. The tax office still hears.
  const storage = TestBed.inject(StorageService);
  storage.add('companySetting', { ...storage.read('companySetting')!, IsEinvoicePortal: 1 });
  const served = await demo<HubOrder>('play', { as: 'marketplace', do: 'order' });
  await accept(served);
  await expect.poll(() => kot.mock.calls).toHaveLength(4);
  const tickets = storage.read('printedHubTickets')!;
  storage.add(
    'printedHubTickets',
    tickets.map((ticket) => ({ ...ticket, at: ticket.at - 2 * 60 * 60_000 })),
  );
  const taxOffice = vi.spyOn(TestBed.inject(OutsideBooks), 'afterVoiding').mockResolvedValue();
  await demo('play', { as: 'marketplace', do: 'cancel', ref_id: served.order.details.ref_id });
  await expect.poll(() => taxOffice.mock.calls).toHaveLength(1);
  expect(kot).toHaveBeenCalledTimes(4);
});

it('tells who works in another outlet by now that an order was cancelled whose ticket this terminal has printed', async () => {
  const till = await Till.open();
  till.storage.add('companySetting', { ...till.storage.read('companySetting')!, IsEinvoicePortal: 1 });
  const told = watchAlerts();
  const { order, customer } = await demo<HubOrder>('play', { as: 'marketplace', do: 'order' });
  const { ref_id } = order.details;
  const [{ outletunkid }] = await demo<{ outletunkid: string }[]>('table/outlet?outlet_name=Garden Bar');
  till.storage.add('printedHubTickets', [{ ref_id, outletunkid, tab: 'gone', at: Date.now() }]);
  await demo('play', { as: 'marketplace', do: 'cancel', ref_id });
  TestBed.inject(OnlineOrderHubService);
  await expect
    .poll(() => told.mock.calls)
    .toEqual([['Tell the kitchen', expect.stringContaining(customer.customer_name)]]);

  // Back there, it has its sale taken back, too.
  const taxOffice = vi.spyOn(TestBed.inject(OutsideBooks), 'afterVoiding').mockResolvedValue();
  till.storage.add('selectedTerminal', { ...till.storage.read('selectedTerminal')!, outletunkid });
  TestBed.inject(EventBus).publish('morvel:connected', true);
  await expect.poll(() => taxOffice).toHaveBeenCalledOnce();
  expect(told).toHaveBeenCalledOnce();
  expect(till.storage.read('printedHubTickets')).toEqual([]);
});

it("keeps the tables' waiting orders for a page that is opened again without a line", async () => {
  await Till.open();
  const entry = await guestOrders('Table 1');
  await guestOrders('Table 2');
  await signIn('manager', { outlet: 'Kitchen' });
  const openPage = async () => {
    const read = TestBed.runInInjectionContext(() => pendingOrders('_getOrders'));
    return (await read()).map(({ queueunkid }) => String(queueunkid));
  };
  expect(await openPage()).toContain(String(entry.queueunkid));
  const before = await openPage();
  await fault('contactless/tableorders', 'http', { status: 500, times: 9 });
  expect(await openPage()).toEqual(before);

  // Answered meanwhile, through its alert.
  await TestBed.inject(ContactlessOrderService)._declineOrder(entry);
  const left = before.filter((id) => id !== String(entry.queueunkid));
  expect(await openPage()).toEqual(left);
  // As each start does.
  TestBed.inject(EventBus).publish('user:loggedin');
  expect(await openPage()).toEqual(left);

  const storage = TestBed.inject(StorageService);
  const terminal = storage.read('selectedTerminal')!;
  storage.add('selectedTerminal', { ...terminal, outletunkid: '0' });
  expect(await openPage()).toEqual([]);
  storage.add('selectedTerminal', terminal);
  expect(await openPage()).toEqual(left);
  storage.remove('waitingGuests');
  expect(await openPage()).toEqual([]);
});

it.each([
  ['nobody has allowed it notices', () => Promise.resolve(undefined)],
  ['it has no service for notices', () => Promise.reject(new Error('SERVICE_NOT_AVAILABLE'))],
])(
  'has a phone catch up when it comes out of a pocket, and listen by itself where %s',
  async (_, requestId) => {
    await demo('reset', {});
    await signIn('manager', { outlet: 'Garden Bar' });
    const [push, storage] = [TestBed.inject(PushRegistration), TestBed.inject(StorageService)];
    storage.add('islogin', true);
    vi.spyOn(push, 'available', 'get').mockReturnValue(true);
    vi.spyOn(push, 'listen').mockResolvedValue();
    vi.spyOn(push, 'requestId').mockImplementation(requestId);
    const begun = vi.spyOn(NoticeSocket.prototype, 'start').mockReturnValue();
    onTestFinished(() => begun.mockRestore());
    TestBed.inject(NotificationSystemService).initNotificationSystem();
    await expect.poll(() => begun).toHaveBeenCalled();

    const asked = vi.fn();
    TestBed.inject(EventBus).subscribe('morvel:connected', asked);
    const comeBack = () => document.dispatchEvent(new Event('visibilitychange'));
    comeBack();
    expect(asked.mock.calls).toEqual([[true]]);
    storage.add('islogin', false);
    comeBack();
    expect(asked).toHaveBeenCalledTimes(1);
  },
);

it('links the messages that are not about an order record, and sends none without a text', async () => {
  await Till.open();
  const service = TestBed.inject(GuestNotificationService);
  const send: typeof service.sendNotification = (data, eventname) =>
    service.sendNotification(data, eventname, [
      { eventname, notificationthrough: 'SMS', outletunkid: '', messagebody: '{totalorders}{driver_name}' },
      { eventname, notificationthrough: 'EMAIL', outletunkid: '', messagebody: null },
    ]);
  send([[]], 'PROMOTIONALNOTIFICATION');
  send({ total: 9, dinein: 9, takeaway: 0, roomservice: 0, delivery: 0, void: 0 }, 'ONDAYCLOSE');
  send({ order: { details: { foliounkid: '5', drivername: 'Ravi' } }, customer: {} }, 'ONDISPATCH');
  const sent = async () =>
    (await demo<{ subject: string; details: object }[]>('outbox')).sort((a, b) =>
      a.subject.localeCompare(b.subject),
    );
  await expect
    .poll(sent)
    .toMatchObject([
      { details: { linkmastertype: 'DAYCLOSE', request: '9{driver_name}' } },
      { details: { linkmastertype: 'FOLIO', linkmasterunkid: '5', request: '{totalorders}Ravi' } },
    ]);
});

it('tries a socket again, however it was closed, after 10, 20, 30 and then every 30 seconds', () => {
  const sockets: WebSocket[] = [];
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', function () {
    sockets.push({ close: () => undefined } as WebSocket);
    return sockets.at(-1);
  });
  const notices: ChannelNotice[] = [];
  const listener = {
    opened: vi.fn(),
    received: vi.fn(),
    lost: (notice: ChannelNotice) => notices.push(notice),
  };
  const line = TestBed.runInInjectionContext(() => new NoticeSocket(() => '', listener));
  const lose = (code: number) => {
    sockets.at(-1)?.onclose?.({ code } as CloseEvent);
    vi.advanceTimersByTime(30_000);
  };
  line.start();
  lose(1006);
  sockets[1].onopen?.(new Event('open'));
  for (const code of [1001, 1012, 1000, 1011, 1009, 1006]) lose(code);
  expect(notices.map(({ data }) => data)).toEqual([
    ...[10, 10, 20, 30].map((retryingIn) => ({ retryingIn })),
    {},
  ]);
  expect(sockets).toHaveLength(8);
  line.revive();
  expect(sockets).toHaveLength(9);
});
