import { TestBed } from '@angular/core/testing';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { PlainOffice } from '../../core/sync/plain-office.fixture.ts';
import { closeTill, Till } from '../../testing/till.ts';
import type { OrderRecord } from '../engine/order-record.ts';

let till: Till;
let office: PlainOffice;

beforeEach(async () => {
  till = await Till.open();
  office = new PlainOffice();
});
afterEach(closeTill);

type Mishap = [path: string, kind: 'lose-request' | 'lose-reply'];
const MISHAPS: Mishap[] = [
  ['order/saveall', 'lose-reply'],
  ['order/saveall', 'lose-request'],
  ['order/get', 'lose-request'],
  ['order/save', 'lose-reply'],
  ['order/save', 'lose-request'],
];

/** Two lines, of which the last meets the mishap on its way up. Gives the order as its screen has it. */
async function sendWith([path, kind]: Mishap, wasSaved: boolean, paid = false) {
  const first = await till.take();
  const order = till.addLine(wasSaved ? await till.save(first) : first);
  office.received = 0;
  office.faults.set(path, kind);
  till.setOnline(path === 'order/save');
  const saved = await till.save(paid ? till.pay(order) : order);
  // An unanswered save pings, which must be over before the test takes the network away.
  await (path === 'order/save'
    ? TestBed.inject(NetworkStatusService).pingServer()
    : till.synchronise('error'));
  return saved;
}

async function expectOnce(lines: number, payments: number): Promise<void> {
  await till.synchronise();
  const once = ({ orderdata, paymentdata, extrachargedata, roundoff }: OrderRecord) =>
    [orderdata, paymentdata, extrachargedata, roundoff].map((parts) => parts.length);
  expect(office.orders.map(once)).toEqual([[lines, payments, 1, 1]]);
  expect(await till.database.countWaitingOrders()).toBe(0);
}

describe.each([
  ['a new order', false],
  ['a change of a saved order', true],
])('at a back office that only stores, %s', (_, wasSaved) => {
  it.each(MISHAPS)('arrives once with its payment after %s, %s', async (...mishap) => {
    await sendWith(mishap, wasSaved, true);
    await expectOnce(2, 1);
    if (mishap[0] !== 'order/save') expect(office.received).toBe(1);
    expect(await till.database.getAllOrders()).toEqual([]);
  });

  describe.each(['offline', 'online'])('that goes on %s', (where) => {
    it.each(MISHAPS)('brings only what is new after %s, %s', async (...mishap) => {
      const order = await sendWith(mishap, wasSaved);
      till.setOnline(where === 'online');
      await till.save(till.pay(till.addLine(order)));
      await expectOnce(3, 1);
    });
  });
});

it.each([false, true])(
  'doubles nothing of an order that went up under its screen (online: %s)',
  async (online) => {
    till.setOnline(false);
    const onScreen = await till.save(await till.take());
    await till.synchronise();
    till.setOnline(online);
    await till.save(till.addLine(onScreen));
    await expectOnce(2, 0);
  },
);

it('doubles nothing of an online save that could not be read back', async () => {
  office.faults.set('order/get', 'lose-request');
  const order = await till.save(await till.take());
  till.setOnline(false);
  await till.save(till.addLine(order));
  await expectOnce(2, 0);
});

it.each([
  [1, true],
  [2, false],
])('holds a quantity of %d, with 1 sent and 2 here by now, for its own: %s', async (stored, isOwn) => {
  office.faults.set('order/save', 'lose-reply');
  const order = await till.save(await till.take());
  await TestBed.inject(NetworkStatusService).pingServer();
  const [copy] = office.orders;
  copy.orderdata[0].quantity = stored;
  copy.guestdata.hash_code = 99;

  till.setOnline(false);
  order.orderdata[0].quantity = 2;
  await till.save(order);
  await till.synchronise();
  // By this mark a back office knows whether the terminal has seen the others' changes, or merges.
  expect(office.orders[0].guestdata.hash_code === 99).toBe(isOwn);
});

it('opens the drawer once for a payment, which comes back from there as it was sent', async () => {
  const order = await till.save(till.pay(await till.take(2), 'CASH', { amount: 1 }));
  await till.save(till.addLine(order));
  expect(till.printed.filter((what) => what === 'drawer')).toHaveLength(1);
});
