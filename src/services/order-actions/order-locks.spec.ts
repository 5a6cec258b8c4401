import { TestBed } from '@angular/core/testing';
import { EventBus } from '../../core/event-bus.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { demo } from '../../testing/back-office.ts';
import { closeTill, requestsTo, Till } from '../../testing/till.ts';
import { OrderLocks } from './order-locks.service.ts';

const screen = {};
let till: Till;
let order: OrderRecord;
const holds = (...orders: OrderRecord[]) => TestBed.inject(OrderLocks).hold(screen, orders);
const lockCount = () => demo<unknown[]>('table/lock').then((locks) => locks.length);
const expectLocked = (count: 0 | 1) => expect.poll(lockCount).toBe(count);

function setNetwork(on: boolean): void {
  const network = TestBed.inject(NetworkStatusService);
  if (on) network.onNetworkConnect();
  else network.onNetworkDisconnect();
}

beforeEach(async () => {
  till = await Till.open();
  order = await till.save(await till.take());
});
afterEach(closeTill);

it.each<[string, () => unknown]>([
  ['it has been saved', () => till.save(till.addLine(order))],
  [
    'a new login',
    async () => {
      await demo('table/lock', undefined, 'DELETE');
      TestBed.inject(EventBus).publish('user:loggedin');
    },
  ],
])('an order that stays open is locked again after %s', async (_, happens) => {
  holds(order);
  await expectLocked(1);
  await happens();
  await expectLocked(1);
});

it('what is opened or left without the network is locked or freed when that returns, with no list to see to it', async () => {
  setNetwork(false);
  holds(order);
  setNetwork(true);
  await expectLocked(1);
  setNetwork(false);
  holds();
  expect(await lockCount()).toBe(1);
  setNetwork(true);
  await expectLocked(0);
});

it("leaves an order locked for another tab that has it open, until that tab's end", async () => {
  holds(order);
  await expectLocked(1);
  const notes = till.storage.read('lockedOrders')!;
  till.storage.add('lockedOrders', [...notes, `${order.guestdata.foliounkid} other-tab`]);
  let close!: () => void;
  const life = new Promise<void>((end) => (close = end));
  const closed = navigator.locks.request('unsaved-orders other-tab', () => life);
  holds();
  await expect.poll(() => till.storage.read('lockedOrders')).toHaveLength(1);
  expect(await requestsTo('frontservice/updatelockGuest')).toHaveLength(1);

  close();
  await closed;
  holds();
  await expectLocked(0);
});
