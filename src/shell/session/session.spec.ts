import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { AppEnvironment } from '../../core/app-environment.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';
import { OrderPrinter } from '../../order/ports.ts';
import type { ShellBridge } from '../../platform/native-bridges.ts';
import { SocketService } from '../../services/sockets/socket.service.ts';
import { demo } from '../../testing/back-office.ts';
import { otherTerminal } from '../../testing/other-terminal.ts';
import { signIn } from '../../testing/sign-in.ts';
import { button, pause } from '../../testing/dialog-gestures.ts';
import { Till } from '../../testing/till.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { AppComponent } from '../app.component.ts';
import { MANAGER_MENU, MenuGroup } from '../menu/menu-entries.ts';
import { MenuNavigationService } from '../menu/menu-navigation.service.ts';
import { NoSaleService } from '../menu/no-sale.service.ts';
import { ShiftTimeService } from '../menu/shift-time.service.ts';
import { NavigatorService } from '../navigator.service.ts';
import { AutoSyncService } from './auto-sync.service.ts';
import { DayCloseReminder } from './day-close-reminder.ts';
import { DesktopDevices } from './desktop-devices.ts';
import { LogoutService } from './logout.service.ts';
import { SessionService } from './session.service.ts';
import { SessionWork } from './session-work.ts';

const storage = new StorageService();
const activePage = () => expect.poll(() => TestBed.inject(NavigatorService).active);
const says = (words: string) => expect.element(page.getByText(words, { exact: false })).toBeVisible();

/** Starts the application and lists the session events that it publishes. */
function start(): string[] {
  const published: string[] = [];
  for (const topic of ['user:loggedin', 'user:loggedout'] as const) {
    TestBed.inject(EventBus).subscribe(topic, () => published.push(topic));
  }
  TestBed.createComponent(AppComponent).autoDetectChanges();
  return published;
}

/** A desktop shell that answers one channel; gives what was sent to it. */
function shellThatAnswers(channel: string, replyChannel: string, reply: object): Map<string, unknown> {
  const sent = new Map<string, unknown>();
  const listeners = new Map<string, (payload: unknown) => void>();
  vi.stubGlobal('desktopShell', {
    send: (name, payload) =>
      sent.set(name, payload) && name === channel && listeners.get(replyChannel)?.(reply),
    on: (name, listener) => listeners.set(name, listener) && (() => listeners.delete(name)),
  } satisfies ShellBridge);
  return sent;
}

beforeEach(() => demo('reset', {}));
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('a start with a session', () => {
  it('logs a single-mode user out whose order type is off, and never in', async () => {
    await signIn('counter');
    storage.add('activeOrderType', { ...storage.read('activeOrderType')!, takeaway: false });
    const published = start();

    await says("You don't have privileges to access this page!");
    await expect.poll(() => storage.read('islogin')).toBe(false);
    await activePage().toBe('LoginPage');
    expect(published).toEqual(['user:loggedout']);
  });

  it('logs out after a closed shift', async () => {
    await signIn('phones');
    storage.add('ShiftClosed', true);
    const published = start();

    await expect.poll(() => storage.read('islogin')).toBe(false);
    expect(published).toEqual(['user:loggedout']);
  });

  it('shows the order summary to whoever would land on an order and may take none', async () => {
    await signIn('counter');
    const privilege = JSON.stringify({ privileges: ['152', '154'] });
    storage.add('userSetting', { ...storage.read('userSetting')!, privilege });
    start();
    await activePage().toBe('OrderSummaryPage');
  });

  it('goes by the rights that the office has given since the sign-in', async () => {
    await signIn('auditor');
    const rights = { privileges: ['154'] };
    await demo('table/user', { where: { username: 'auditor' }, set: { rights } });
    start();
    await expect.poll(() => storage.read('userSetting')?.privilege).toContain('"privileges":["154"]');
  });

  it('moves the menu of an earlier version into its database', async () => {
    await signIn('auditor');
    storage.add('APP_menuconfig', {});
    const published = start();

    await expect.poll(() => published).toEqual(['user:loggedin']);
    expect(await TestBed.inject(DatabaseService).getConfiguration('APP_menuconfig')).toEqual({});
    expect([storage.getRaw('APP_menuconfig'), storage.read('isMenuActive')]).toEqual([null, false]);
  });
});

it("asks the outlet's print server for an answer before anything is to be printed", async () => {
  await signIn('auditor');
  storage.addAll({
    peripheralEnable: 1,
    selectedTerminal: { ...storage.read('selectedTerminal')!, cloudserver_terminalunkid: '99' },
    appSetting: { ...storage.read('appSetting')!, print_via_cloudserver: 1 },
  });
  const events = TestBed.inject(EventBus);
  const sent: object[] = [];
  events.subscribe('cloudprint:cloudprint-data', (job) => sent.push(job));
  TestBed.inject(SessionWork);
  events.publish('cloudprint:update-cloudprint-name', { status: 'active' });
  await expect.poll(() => sent).toMatchObject([{ type: 'greeting' }]);
});

describe('the logout', () => {
  beforeEach(async () => {
    await signIn('auditor');
    // On a slow start, its first run would come between those of a test.
    TestBed.inject(AutoSyncService).timing.firstTick = 60_000;
    start();
    await activePage().toBeDefined();
  });

  it('goes on when the menu cannot be emptied, and keeps the support session', async () => {
    const support = { isSupportSessionActive: true, SupportSessionUUID: 'abc' };
    storage.add('SupportSessionActive', support);
    vi.spyOn(IDBObjectStore.prototype, 'clear').mockImplementation(() => {
      throw new DOMException('The disk is gone');
    });
    TestBed.inject(EventBus).publish('user:loggedout');

    await activePage().toBe('LoginPage');
    expect([storage.read('islogin'), storage.getRaw('acid')]).toEqual([false, null]);
    expect(storage.read('SupportSessionActive')).toEqual(support);
  });

  it('puts up one login page, though the token ends on the way', async () => {
    const setRoot = vi.spyOn(TestBed.inject(NavigatorService), 'setRoot');
    const logout = TestBed.inject(LogoutService);
    await Promise.all([logout.request(), logout.expire(), logout.expire()]);
    await expect.element(page.getByRole('heading', { name: 'Login' })).toBeVisible();
    expect(setRoot.mock.calls).toEqual([['LoginPage']]);
  });

  it.each(['user:loggedout', 'user:sessionLogout'] as const)(
    'waits at %s until what the user is told has been read',
    async (topic) => {
      void TestBed.inject(AlertService).showAlertMessage('Change due', '$ 9.40');
      TestBed.inject(EventBus).publish(topic);
      await pause(2500);
      expect(TestBed.inject(NavigatorService).active).not.toBe('LoginPage');
      await button('OK').click();
      await activePage().toBe('LoginPage');
    },
  );

  it('is refused on a line that is up but dead', async () => {
    await demo('faults', { path: '*', kind: 'lose-request', times: 100 });
    await demo('faults', { path: '/torv', kind: 'lose-request', times: 100 });
    TestBed.inject(EventBus).publish('user:loggedout');

    await says('You need an internet connection');
    expect(storage.read('islogin')).toBe(true);
  });

  it('lets a synchronisation that is under way end first', async () => {
    const endings: string[] = [];
    TestBed.inject(EventBus).subscribe('app:callFromSyncService', ({ action, value }) => {
      if (action !== 'alreadyInProgress')
        endings.push(`${value} ${action === 'error'} ${storage.read('islogin')}`);
    });
    TestBed.inject(OrderSyncService).startSyncProcess('manual');
    TestBed.inject(EventBus).publish('user:loggedout');

    await activePage().toBe('LoginPage');
    expect(endings).toEqual(['manual false true', 'logout false true']);
  });
});

it('orders that the back office refused go up as soon as it takes them', async () => {
  const till = await Till.open('cashier');
  till.setOnline(false);
  await till.save(await till.take());
  till.setOnline(true);
  await demo('faults', { path: 'order/saveall', kind: 'http', times: 2 });
  const autoSync = TestBed.inject(AutoSyncService);
  Object.assign(autoSync.timing, { firstTick: 0, retry: 50 });
  autoSync.startSyncService();
  await expect.poll(() => till.database.countWaitingOrders(), { timeout: 10_000 }).toBe(0);
});

it("a colleague's order is on the device as soon as he has saved it", async () => {
  const till = await Till.open('cashier');
  const [socketService, autoSync] = [TestBed.inject(SocketService), TestBed.inject(AutoSyncService)];
  // Its first regular run would bring the order, too.
  autoSync.timing.firstTick = 60_000;
  await socketService.connect();
  autoSync.startSyncService();
  const { guestdata } = await till.save(await till.take());
  await till.database.truncateOrder();
  await expect.poll(() => socketService.userlist).toContain(new Common().getUserID());

  const colleague = await otherTerminal(AppEnvironment.urls.daycloseNotificationSocket);
  colleague.emit('adduser', { id: '1', room: `company_${new Common().getCompanyunkid()}` });
  colleague.emit('DineInRefreshList', { outletUnkID: guestdata.outletunkid });
  await expect.poll(() => till.database.recallOrder(guestdata.guestunkid)).toHaveLength(1);
});

it("colleagues' changes cost nothing in a pocket, and one run without a registration on the way back", async () => {
  await Till.open('cashier');
  const [socketService, autoSync] = [TestBed.inject(SocketService), TestBed.inject(AutoSyncService)];
  Object.assign(autoSync.timing, { firstTick: 60_000, fetch: 0 });
  await socketService.connect();
  autoSync.startSyncService();
  await expect.poll(() => socketService.userlist).toContain(new Common().getUserID());
  const colleague = await otherTerminal(AppEnvironment.urls.daycloseNotificationSocket);
  colleague.emit('adduser', { id: '1', room: `company_${new Common().getCompanyunkid()}` });
  const outletunkid = new Common().getOutletID();
  const turn = (isAway: boolean) => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(isAway);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  const requests = async () => (await demo<{ path: string }[]>('requests')).map(({ path }) => path);

  turn(true);
  await demo('requests', undefined, 'DELETE');
  for (const tableUnkID of ['1', '2'])
    colleague.emit('DineInRefreshList', { outletUnkID: outletunkid, tableUnkID });
  const data = [{ productunkid: 'after them' }];
  colleague.emit('itemMenustock', { outletunkid, data });
  await expect.poll(() => storage.read('APP_stockitem')).toEqual(data);
  await pause(0);
  expect(await requests()).toEqual([]);
  turn(false);
  await expect.poll(requests).toContain('order/sync_list');
  await expect.poll(() => TestBed.inject(OrderSyncService).getSyncingStatus()).toBe(false);
  const made = await requests();
  expect(made.filter((path) => path === 'order/sync_list')).toHaveLength(1);
  expect(made.join()).not.toContain('getdeviceinfo');
});

it('counted dishes are counted without a line, and read again once the orders have gone up', async () => {
  const till = await Till.open('cashier');
  TestBed.inject(SessionService).start();
  const order = await till.take(2);
  const { productunkid } = order.orderdata[0];
  const left = () => Number(new Common().getMenuStock(productunkid));
  till.setOnline(false);
  await till.save(order);
  expect(left()).toBe(1);

  // Meanwhile somebody else has sold the last.
  await demo('table/menu_stock', { where: { productunkid }, set: { product_stock: 2 } });
  await till.synchronise();
  await expect.poll(left).toBe(0);

  // A guest's order has been accepted here.
  await demo('table/menu_stock', { where: { productunkid }, set: { product_stock: 7 } });
  const [queueunkid, device_id, outletunkid] = ['1', 'phone', new Common().getOutletID()];
  TestBed.inject(EventBus).publish('contactless:status-update', {
    ...{ queueunkid, device_id, outletunkid },
    status: 'ACCEPTED',
  });
  await expect.poll(left).toBe(7);
});

it('no shift is over while nobody could end it', async () => {
  await signIn('cashier');
  storage.add('shiftData', {
    ...storage.read('shiftData'),
    startdbtime: '2024-01-01 10:00:00',
    maxshifttime: 8,
  });
  const isOver = () => TestBed.inject(ShiftTimeService).checkShiftend();
  expect(await isOver()).toBe(true);
  TestBed.inject(NetworkStatusService).updateNoInternetAccess(true);
  expect(await isOver()).toBe(false);
});

it('the day-close reminder, once ignored, only asks to confirm the date', async () => {
  await signIn('waiter');
  const reminder = TestBed.inject(DayCloseReminder);
  const first = reminder.presentDaycloseMsg();
  await button('Ignore').click();
  await button('Confirm').click();
  await first;

  void reminder.presentDaycloseMsg();
  await says('earlier working day');
});

it('a menu entry that needs the network opens once "Retry" has found it', async () => {
  await signIn('cashier');
  const askReason = vi.spyOn(TestBed.inject(NoSaleService), 'askReason').mockResolvedValue();
  const noSale = MANAGER_MENU.find(({ opens }) => opens === 'action')!;
  TestBed.inject(NetworkStatusService).onNetworkDisconnect();

  const opened = TestBed.inject(MenuNavigationService).openPage({
    ...noSale,
    pagetitle: '',
    group: MenuGroup.Manager,
  });
  await button('Retry').click();
  await opened;

  expect(askReason).toHaveBeenCalledOnce();
});

it('a till that started offline connects its sockets when the line returns', async () => {
  await signIn('waiter');
  const internetService = TestBed.inject(NetworkStatusService);
  internetService.updateNoInternetAccess(true);
  TestBed.inject(SessionWork).begin();
  await internetService.pingServer();
  await expect.poll(() => TestBed.inject(SocketService).cloudPrintId, { timeout: 10_000 }).toBeTruthy();
});

it('the pole display is connected with its settings and shows its idle text', async () => {
  const sent = shellThatAnswers('connect-device', 'connection-status', { type: 'success' });
  const device = { port: 'COM3', baudRate: '9600', dataBit: '8', parity: 'none', stopBit: '1' };
  storage.add('APP_terminalMapping', [{ devicetype: 'PRINTER' }, { devicetype: 'POLEDISPLAY', ...device }]);

  await TestBed.inject(DesktopDevices).connectPoleDisplay();

  expect(Object.fromEntries(sent)).toEqual({
    'connect-device': { port: 'COM3', config: { baudRate: 9600, dataBits: 8, parity: 'none', stopBits: 1 } },
    'display-on-pole': { firstRow: 'Tavlo Veltra', secondRow: '' },
  });
  expect(storage.read('pole-display-connection')).toBe('connected');
});

it("a device that is its own terminal reports the shell's logo file", async () => {
  await signIn('waiter');
  storage.add('peripheralEnable', '1');
  shellThatAnswers('update-logo-path', 'update-logo-path-reply', { logo: 'logos/till.png' });

  TestBed.inject(DesktopDevices).keepLogoPath();

  await expect.poll(() => storage.read('terminalCommonSetting') ?? '').toContain('logos/till.png');
});

it.each([
  ['recorded', 1],
  ['lost', 0],
  ['refused', 0],
])('no sale: a reason that is %s opens the drawer %i times', async (fate, times) => {
  const openCashDrawer = vi.fn();
  TestBed.overrideProvider(OrderPrinter, { useValue: { openCashDrawer } });
  await signIn('cashier');
  storage.add('APP_terminalMapping', [{ devicetype: 'CASHDRAWER' }]);
  const path = 'frontservice/syncaudittrail';
  if (fate === 'lost') await demo('faults', { path, kind: 'http', status: 500 });
  if (fate === 'refused') await demo('faults', { path, kind: 'reply', reply: { status: 'error' } });

  const asked = TestBed.inject(NoSaleService).askReason();
  await page.getByRole('textbox').fill('Change for the bar');
  await button('Save').click();
  await asked;

  expect(openCashDrawer).toHaveBeenCalledTimes(times);
  if (!times) await says('the drawer stays closed');
});
