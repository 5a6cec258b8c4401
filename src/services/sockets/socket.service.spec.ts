import { TestBed } from '@angular/core/testing';
import { AppEnvironment } from '../../core/app-environment.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { demo } from '../../testing/back-office.ts';
import { heard, otherTerminal } from '../../testing/other-terminal.ts';
import { signIn } from '../../testing/sign-in.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { CloudPrintNotices } from './cloud-print-notices.ts';
import { SocketService } from './socket.service.ts';

const common = new Common();
const storage = new StorageService();
let socketService: SocketService;

async function colleague(fields: object = {}) {
  const socket = await otherTerminal(AppEnvironment.urls.daycloseNotificationSocket);
  const room = `company_${common.getCompanyunkid()}`;
  socket.emit('adduser', {
    socketname: '<i>Ann',
    outletunkid: common.getOutletID(),
    room,
    id: '7',
    ...fields,
  });
  await heard(socket, 'iamingroup');
  return socket;
}

beforeEach(async () => {
  await demo('reset', {});
  await signIn('manager');
  socketService = TestBed.inject(SocketService);
});

it('acts on what is meant for its outlet and user, also after the line was lost', async () => {
  const alert = vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage').mockResolvedValue(true);
  const signedIn = vi.fn();
  TestBed.inject(EventBus).subscribe('socket:connected', signedIn);
  await socketService.connect();
  await expect.poll(() => socketService.userlist).toEqual([common.getUserID()]);
  await demo('sockets', undefined, 'DELETE');
  await expect.poll(() => signedIn).toHaveBeenCalledTimes(2);

  const outletunkid = common.getOutletID();
  const other = await colleague();
  const tables: unknown[] = [];
  socketService.isEventOccuredDineIn().subscribe(({ data }) => tables.push(data));
  other.emit('itemMenustock', { outletunkid, data: [{ productunkid: '1' }] });
  other.emit('itemMenustock', { outletunkid: '0', data: [] });
  other.emit('initdayclose', { outletunkid: '0' });
  other.emit('notifyEndShift', '0').emit('notifyEndShift', common.getUserID());
  other.emit('DineInRefreshList', { outletUnkID: outletunkid });

  await expect.poll(() => tables).toEqual([{ outletUnkID: outletunkid }]);
  expect(storage.read('APP_stockitem')).toEqual([{ productunkid: '1' }]);
  expect(alert.mock.calls).toEqual([['Shift', expect.stringMatching(/^<b>&lt;i&gt;Ann<\/b> wants to end/)]]);
});

it('sends what was said before it was connected, once it has signed in', async () => {
  const other = await colleague();
  socketService.emitEvent('DineInRefreshList', { tableUnkID: '5' });
  void socketService.connect();
  expect(await heard(other, 'DineInRefreshList')).toEqual({ tableUnkID: '5' });
});

it('names the browsers of an outlet, and nobody without an answer', async () => {
  expect(await socketService.getOutletUsers(common.getOutletID())).toEqual([]);
  await colleague({ id: '1', login_from: 'BROWSER' });
  await colleague({ id: '2' });
  await colleague({ id: '3', login_from: 'A phone' });
  await socketService.connect();
  await expect
    .poll(() => socketService.getOutletUsers(common.getOutletID()))
    .toMatchObject([{ id: '1' }, { id: '2', login_from: 'Browser' }]);
});

it('asks over a new connection who is there when the old one has died in a sleep', async () => {
  await colleague({ login_from: 'BROWSER' });
  await socketService.connect();
  const outlet = common.getOutletID();
  const names = async () => (await socketService.getOutletUsers(outlet)).map(({ socketname }) => socketname);
  await expect.poll(names).toContain('<i>Ann');
  const { value: send } = Object.getOwnPropertyDescriptor(WebSocket.prototype, 'send')! as {
    value: WebSocket['send'];
  };
  const dead = new Set<WebSocket>();
  vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (this: WebSocket, data) {
    if (!dead.size && typeof data === 'string' && data.includes('getoutletusers')) dead.add(this);
    if (!dead.has(this)) send.call(this, data);
  });
  // The first questions may still go another way.
  await expect.poll(async () => [await names(), dead.size]).toEqual([expect.arrayContaining(['<i>Ann']), 1]);
});

it('passes on a payment notice only when it names a transaction', () => {
  const notices: unknown[] = [];
  const eventListener = TestBed.inject(EventBus);
  vi.spyOn(eventListener, 'publish').mockImplementation((_, ...payload) => void notices.push(...payload));
  for (const text of ['{', '{"cmnpgtransactionid":""}', '{"cmnpgtransactionid":"T1"}'])
    TestBed.inject(CloudPrintNotices).paymentEnded(text);
  expect(notices).toEqual([{ cmnpgtransactionid: 'T1' }]);
});
