import { TestBed } from '@angular/core/testing';
import { OrderApiService } from '../../order/api/order-api.service.ts';
import { findOrderTotal } from '../../order/engine/find-order-total.ts';
import type {
  OrderHeader,
  OrderItemLine,
  OrderRecord,
  PaymentLine,
} from '../../order/engine/order-record.ts';
import { demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { ApiService } from '../api/api.service.ts';
import { DatabaseService } from '../database/database.service.ts';
import { versionOf } from '../database/local-orders.ts';
import { EventBus } from '../event-bus.ts';
import { StorageService } from '../records/storage.service.ts';
import { FiscalPrinterService } from '../../services/settlement/fiscal-printer.service.ts';
import { OrderSyncService } from './order-sync.service.ts';

interface Logged {
  path: string;
  body: Record<string, unknown>;
}

const FIRST_KEY = 1_900_000_000;
let service: OrderSyncService;
let database: DatabaseService;
let storage: StorageService;
/** The device's copy of a running order of the demo data. */
let running: OrderRecord;
let runningCount: number;

function sync(): Promise<string> {
  const bus = TestBed.inject(EventBus);
  return new Promise((resolve) => {
    bus.subscribe('app:callFromSyncService', ({ action, value }) => value === 'manual' && resolve(action));
    bus.subscribe('app:block', ({ action }) => resolve(action));
    service.startSyncProcess('manual');
  });
}

const requests = (path = '') => demo<Logged[]>(`requests?path=${path}`);
const fault = (path: string, kind: string, more = {}) => demo('faults', { path, kind, ...more });
const refuse = (path: string) => fault(path, 'reply', { reply: { status: 'error', statusCode: 400 } });
const waiting = async () => (await service.getSyncOrderInfo()).orderCount;
const local = async (order: OrderRecord) => (await database.recallOrder(order.guestdata.guestunkid)).at(0);
const store = (order: OrderRecord) => database.saveOrder(order.guestdata.guestunkid, order);
const onServer = async () =>
  (await demo<OrderRecord[]>(`table/folio?day=${running.guestdata.time.slice(0, 10)}`)).filter(
    ({ guestdata }) => guestdata.display_order_no.startsWith('OFF'),
  );
const serverCopy = async ({ guestdata }: OrderRecord) =>
  (await demo<OrderRecord[]>(`table/folio?guestunkid=${guestdata.guestunkid}`))[0];

function offlineOrder(n: number, header: Partial<OrderHeader> = {}): OrderRecord {
  const ownParts = (name: string, value: unknown) => {
    if (name.startsWith('folio')) return undefined;
    return name === 'hash_code' ? Number(value) + n + 1 : value;
  };
  const order = JSON.parse(JSON.stringify(running, ownParts)) as OrderRecord;
  const own = {
    guestunkid: String(FIRST_KEY + n),
    hash_code: n + 1,
    display_order_no: `OFF-${n}`,
    manageordno: '0',
  };
  return { ...order, guestdata: { ...order.guestdata, ...own, ...header } };
}

function paid(order: OrderRecord, line: Partial<PaymentLine> = {}): OrderRecord {
  const amount = findOrderTotal(order).baldue;
  return {
    ...order,
    paymentdata: [{ amount, void: 0, hash_code: 1, baldue: '0.0000', ...line } as PaymentLine],
  };
}

const remarked = (order: OrderRecord, remarks: string, header = {}): OrderRecord => ({
  ...order,
  guestdata: { ...order.guestdata, remarks, updated: 1, ...header },
});

/** The first is settled. */
async function takeOffline(count: number): Promise<void> {
  await Promise.all(
    Array.from({ length: count }, (_, n) => store(n ? offlineOrder(n) : paid(offlineOrder(n)))),
  );
}

async function whilePushing(act: () => unknown): Promise<string> {
  await fault('order/saveall', 'hold');
  const outcome = sync();
  await expect.poll(() => demo('faults')).toEqual([]);
  await act();
  await demo('faults', undefined, 'DELETE');
  return outcome;
}

beforeEach(async () => {
  await demo('reset', {});
  await signIn('manager');
  [service, database, storage] = [
    TestBed.inject(OrderSyncService),
    TestBed.inject(DatabaseService),
    TestBed.inject(StorageService),
  ];
  await database.truncateOrder();
  expect(await sync()).toBe('completed');
  const orders = await database.getAllOrders();
  [running, runningCount] = [orders[0], orders.length];
  await demo('requests', undefined, 'DELETE');
});
afterEach(async () => {
  await database.truncateOrder();
  await demo('reset', {});
});

describe('waiting orders', () => {
  it('go up as 20, 20 and 5, and after that cause no traffic', async () => {
    await takeOffline(45);
    expect(await waiting()).toBe(45);
    expect(await sync()).toBe('completed');
    const batches = (await requests('order/saveall')).map(({ body }) => body);
    expect(
      batches.map((b) => [b['orders_in_batch'], b['processing_count'], b['total_batch']].join()),
    ).toEqual(['20,20,3', '20,40,3', '5,45,3']);
    expect(await onServer()).toHaveLength(45);
    expect([await waiting(), (await database.getAllOrders()).length]).toEqual([0, runningCount + 44]);

    await demo('requests', undefined, 'DELETE');
    expect(await sync()).toBe('no-records-to-sync');
    expect((await requests()).map(({ path }) => path).filter((p) => p.startsWith('order'))).toEqual([
      'order/sync_list',
    ]);
  });

  it.each([
    ['the answer to a batch is lost', 'order/saveall', 'lose-reply', 1],
    ['a batch is lost', 'order/saveall', 'lose-request', 2],
    ['a batch arrives twice', 'order/saveall', 'twice', 0],
    ['the saved copies cannot be read', 'order/get', 'http', 0],
  ])('arrive once when %s', async (_, path, kind, skip) => {
    await takeOffline(45);
    // The browser itself sends a request again whose kept connection was cut.
    await fault(path, kind, { skip, times: 9 });
    expect(await sync()).toBe(kind === 'twice' ? 'completed' : 'error');
    await demo('faults', undefined, 'DELETE');
    await sync();
    const arrived = await onServer();
    expect(arrived.map((order) => order.orderdata.length)).toEqual(Array(45).fill(running.orderdata.length));
    expect(arrived.flatMap((order) => order.paymentdata)).toHaveLength(1);
    expect([await waiting(), (await database.getAllOrders()).length]).toEqual([0, runningCount + 44]);
  });

  it('arrive once when the run is killed while a batch is on its way', async () => {
    await takeOffline(45);
    expect(await whilePushing(() => service.setSyncingStatus(false))).toBe('error');
    await expect.poll(onServer).toHaveLength(20);
    await demo('requests', undefined, 'DELETE');
    expect(await sync()).toBe('completed');
    expect((await requests('order/saveall'))[0].body['total_orders']).toBe(25);
    expect([(await onServer()).length, await waiting()]).toEqual([45, 0]);
  });

  it('are read back during a long run, which keeps what it achieved when it breaks off', async () => {
    await takeOffline(130);
    await fault('order/saveall', 'delay', { skip: 5, ms: 60_000 });
    const outcome = sync();
    await expect.poll(waiting, { timeout: 40_000, interval: 50 }).toBe(30);
    service.setSyncingStatus(false);
    expect([await outcome, await waiting()]).toEqual(['error', 30]);
    expect([await sync(), await waiting(), (await onServer()).length]).toEqual(['completed', 0, 130]);
  });

  it('stay waiting after a refused push, also when the cancel reasons went up', async () => {
    await takeOffline(3);
    const reason = { description: 'Guest left', operation: 'Cancel Order', datetime: '2024-03-04 12:00:00' };
    storage.add('offline-audit-trail', { cancelOrder: [reason] });
    storage.add('synced-utc', reason.datetime);
    storage.add('last-synced', 1);
    await refuse('order/saveall');
    expect([await sync(), await waiting()]).toEqual(['error', 3]);
    expect([storage.read('synced-utc'), storage.read('last-synced')]).toEqual([reason.datetime, 1]);
    expect(storage.read('offline-audit-trail')).toEqual({ cancelOrder: [] });
    expect(await demo('table/audit?operation=Cancel Order')).toMatchObject([{ description: 'Guest left' }]);
  });

  it('keep a change made while they are on their way', async () => {
    const [first, second] = [paid(offlineOrder(0)), offlineOrder(1)];
    await Promise.all([store(first), store(second)]);
    await whilePushing(() => Promise.all([store(remarked(first, 'new')), store(remarked(second, 'new'))]));
    expect(await waiting()).toBe(2);
    await sync();
    expect((await onServer()).map((order) => order.guestdata.remarks)).toEqual(['new', 'new']);
    expect([await waiting(), await local(first)]).toEqual([0, undefined]);
  });

  it.each([
    ['in the second of the last synchronisation', () => ({})],
    ['on a device whose clock is behind', () => ({ updated_at: '2001-01-01 00:00:00' })],
    ['on a device whose clock is ahead', () => ({ updated_at: '2099-01-01 00:00:00' })],
  ])('go up when changed %s, while the back office has a later stamp too', async (_, header) => {
    await store(remarked(running, 'No nuts', header()));
    const data = JSON.stringify({
      foliounkid: running.guestdata.foliounkid,
      countertype: 'RECEIPT',
      counter: 4,
    });
    await TestBed.inject(ApiService).doPost({ url: 'order/updatePrintCount', data });
    expect([await waiting(), await sync(), await sync()]).toEqual([1, 'completed', 'no-records-to-sync']);
    expect((await local(running))?.guestdata).toMatchObject({ remarks: 'No nuts', receipt_print_counter: 4 });
  });

  it('stay on the device when their only payment is void', async () => {
    const order = paid(offlineOrder(0), { void: 1 });
    await store(order);
    await sync();
    expect((await local(order))?.guestdata.foliounkid).toBeTruthy();
  });

  it('move to a new key when theirs belongs to another order', async () => {
    await store(offlineOrder(0, { guestunkid: running.guestdata.guestunkid }));
    await sync();
    const [arrived] = await onServer();
    expect((await local(arrived))?.guestdata.display_order_no).toBe('OFF-0');
    expect(await local(running)).toEqual(running);
  });
});

type Change = Partial<OrderItemLine>;

/** By another terminal; gives the order as it is then. */
async function saveElsewhere(order: OrderRecord): Promise<OrderRecord> {
  const office = TestBed.inject(OrderApiService);
  const { foliounkid = '', guestunkid } = order.guestdata;
  const here = storage.read('appSetting');
  storage.add('appSetting', { ...here!, appdeviceunkid: 'another' });
  expect(await office.syncOrder({ [guestunkid]: order })).toMatchObject({ status: 'success' });
  storage.add('appSetting', here!);
  return office.getOrderData(foliounkid);
}

function changed(order: OrderRecord, change: Change): OrderRecord {
  const copy = structuredClone(remarked(order, ''));
  Object.assign(copy.orderdata[0], change, { updated: 1 });
  return copy;
}

const ONE_MORE = { difference: 1 };
it.each<[string, ...Change[]]>([
  ['ordered more of it, and another terminal has fired it', { quantity: 3 }, { hold: 0 }, ONE_MORE],
  ['fired it, and another terminal has ordered more of it', { hold: 0 }, { quantity: 3 }, ONE_MORE],
  [
    'ordered more of it, and another terminal too before it fired it',
    { quantity: 3 },
    { quantity: 4, hold: 0 },
    ONE_MORE,
  ],
  [
    'taken one off, and another terminal has fired it',
    { quantity: 1 },
    { hold: 0 },
    { void: 1, quantity: 1 },
  ],
  ['voided it, and another terminal has fired it', { void: 1 }, { hold: 0 }, { void: 1, quantity: 2 }],
  ['fired it, and another terminal has voided it', { hold: 0 }, { void: 1 }, { void: 1, quantity: 2 }],
])('has the kitchen hear the rest of a held dish when this terminal has %s', async (_, own, theirs, news) => {
  const unheard = vi.fn();
  TestBed.inject(EventBus).subscribe('app:dishesUnheard', unheard);
  const held = await saveElsewhere(changed(running, { quantity: 2, hold: 1 }));
  await saveElsewhere(changed(held, theirs));
  await store(changed(held, own));

  // Once it has arrived, nobody knows who has told the kitchen of a void.
  await fault('order/saveall', news.void ? 'lose-request' : 'lose-reply', { times: 9 });
  expect(await sync()).toBe('error');
  await demo('faults', undefined, 'DELETE');
  expect([await sync(), await sync()]).toEqual(['completed', 'no-records-to-sync']);
  expect(unheard.mock.calls).toMatchObject([[{ orderdata: [news] }]]);
});

it.each<[string, Change, Change, Change, string]>([
  ['one more of a dish, ordered here and voided elsewhere', { hold: 0 }, { quantity: 3 }, { void: 1 }, '1 '],
  ['a held dish, fired here and voided elsewhere', { hold: 1 }, { hold: 0 }, { void: 1 }, '2 '],
  ['one more of a dish, ordered elsewhere and voided here', { hold: 0 }, { void: 1 }, { quantity: 3 }, '1 '],
  ['nothing that stands on the order', { hold: 0 }, { quantity: 3 }, { quantity: 4 }, ''],
])('names %s, as nobody would bill it', async (_, first, own, theirs, lost) => {
  const told = vi.fn();
  for (const event of ['app:ordersClosedElsewhere', 'app:dishesUnbilled'] as const)
    TestBed.inject(EventBus).subscribe(event, told);
  const saved = await saveElsewhere(changed(running, { quantity: 2, ...first }));
  await saveElsewhere(changed(saved, theirs));
  await store(changed(saved, own));
  expect(await sync()).toBe('completed');
  const names = expect.stringMatching(`: ${lost}${saved.orderdata[0].product_name}$`) as string;
  expect(told.mock.calls).toEqual(lost ? [[[names]]] : []);
});

it('takes no part of a dish that was voided here earlier for an order of others', async () => {
  const told = vi.fn();
  TestBed.inject(EventBus).subscribe('app:dishesUnbilled', told);
  const saved = await saveElsewhere(changed(running, { quantity: 2, hold: 0 }));
  const own = changed(saved, { quantity: 1, void: 1 });
  own.orderdata.push({ ...structuredClone(own.orderdata[0]), foliodetailunkid: '', hash_code: 1 });
  await store(own);
  expect(await sync()).toBe('completed');
  expect(told).not.toHaveBeenCalled();
});

it('says what is due on an order that was paid here, and had grown elsewhere', async () => {
  const told = vi.fn();
  TestBed.inject(EventBus).subscribe('app:ordersGrownElsewhere', told);
  await saveElsewhere(changed(running, { quantity: running.orderdata[0].quantity + 2 }));
  await store(paid(remarked(running, 'late'), { paymentmethod: 'Cash' }));
  await sync();
  const due = findOrderTotal(await serverCopy(running)).baldue;
  expect(due).toBeGreaterThan(0);
  expect(told.mock.calls).toEqual([[[expect.stringMatching(`: ${due.toFixed(2)}$`)]]]);
});

type Correction = (order: OrderRecord, user: number) => OrderRecord;
const CASH = { paymentmethod: 'Cash', paymenttype: 'cash', description: 'Cash||', extracharge: [] };
const cashOf = ({ paymentdata }: OrderRecord) =>
  paymentdata.reduce((sum, line) => sum + (line.void ? 0 : line.amount), 0);

const givenBack: Correction = (order, user) => {
  const copy = structuredClone(remarked(order, `${user}`));
  const voided = { void: 1, updated: -1, voiduserunkid: `${user}`, currentvoidpayment: true } as const;
  for (const line of copy.paymentdata) if (!line.void) Object.assign(line, voided);
  return copy;
};
const takenAnew: Correction = (order, user) => {
  const copy = givenBack(order, user);
  const { paymentdata } = paid(copy, { ...CASH, hash_code: user * 10 + copy.paymentdata.length });
  return { ...copy, paymentdata: [...copy.paymentdata, ...paymentdata] };
};
/** As `CashCorrection` does it. */
const without =
  (dish: number): Correction =>
  (order, user) => {
    const copy = structuredClone(order);
    Object.assign(copy.orderdata[dish], { void: 1, updated: -1, voiduserunkid: `${user}` });
    return takenAnew(copy, user);
  };
const withOneMore: Correction = (order, user) => {
  const line = { ...structuredClone(order.orderdata[0]), foliodetailunkid: undefined, hash_code: 2 };
  return takenAnew({ ...order, orderdata: [...order.orderdata, line] }, user);
};

it.each<[string, Correction, Correction, Correction?]>([
  ['for the same dish', without(0), without(0)],
  ['for two dishes', without(0), without(1)],
  ['and goes on after a lost answer', without(0), without(1), without(2)],
  ['after the other has given back all of it', givenBack, without(1)],
  ['after the other has given back all of it, and takes more', givenBack, withOneMore],
])('books what two terminals have left of the same cash when this one gives back, %s', async (...row) => {
  const [, there, here, later] = row;
  const bill = structuredClone(running);
  bill.orderdata.push({ ...structuredClone(bill.orderdata[0]), foliodetailunkid: undefined, hash_code: 1 });
  const paidOrder = await saveElsewhere(paid(bill, CASH));
  const theirs = await saveElsewhere(there(paidOrder, 2));
  let own = here(paidOrder, 3);
  await store(own);
  await fault('order/saveall', 'lose-reply', { times: 9 });
  expect(await sync()).toBe('error');
  await demo('faults', undefined, 'DELETE');
  if (later) await store((own = later((await local(own))!, 3)));
  expect(await sync()).toBe('completed');
  const left = cashOf(theirs) + cashOf(own) - cashOf(paidOrder);
  expect(cashOf(await serverCopy(running))).toBeCloseTo(Math.max(left, 0));
});

describe('an order that is no longer running', () => {
  async function voidedElsewhere(hours: number): Promise<void> {
    const data = JSON.stringify({ foliounkid: running.guestdata.foliounkid, voidType: 2 });
    await TestBed.inject(ApiService).doPost({ url: 'order/void', data });
    const time = Date.parse(`${(await serverCopy(running)).guestdata.updated_at}Z`) + hours * 3_600_000;
    const updated_at = new Date(time).toISOString().slice(0, 19).replace('T', ' ');
    const order = remarked(running, 'late', { updated_at });
    await database.reconcileOrders([{ key: running.guestdata.guestunkid, seen: versionOf(running), order }]);
  }

  it.each([
    ['is pushed first when the local copy is later', 1, 'late'],
    ['is removed when it is not', 0, ''],
  ])('%s', async (_, hours, remarks) => {
    await voidedElsewhere(hours);
    expect([await sync(), await local(running)]).toEqual(['completed', undefined]);
    expect((await serverCopy(running)).guestdata).toMatchObject({ remarks, isvoid: 2 });
  });

  it('is named when it was paid here meanwhile, or paid twice', async () => {
    const told: string[][] = [];
    TestBed.inject(EventBus).subscribe('app:ordersClosedElsewhere', (orders) => told.push(orders));
    const paidAt = async (hash_code: number) => {
      await store(paid(remarked(running, 'late'), { hash_code, paymentmethod: 'Cash' }));
      await sync();
    };
    const { display_order_no, table_name } = running.guestdata;
    const name = `#${display_order_no}${table_name && ` (${table_name})`}`;
    const cash = `Cash ${findOrderTotal(running).baldue.toFixed(2)}`;
    await paidAt(1);
    expect(told).toEqual([]);
    await paidAt(2);
    expect(told).toEqual([[`${name}: ${cash}`]]);
    await voidedElsewhere(0);
    await paidAt(3);
    expect(told).toEqual([[`${name}: ${cash}`], [`${name}: ${cash}`]]);
  });

  it('is named without the cash that was taken anew here for a smaller bill', async () => {
    const told = vi.fn();
    TestBed.inject(EventBus).subscribe('app:ordersClosedElsewhere', told);
    const paidOrder = await saveElsewhere(paid(running, CASH));
    await voidedElsewhere(0);
    await store(without(0)(paidOrder, 2));
    await sync();
    expect(told.mock.calls).toEqual([[[expect.stringMatching(/^#[^:]+$/)]]]);
  });

  it.each([0, 1])('is named with the dishes that were added here, after %s lost answers', async (lost) => {
    const told = vi.fn();
    TestBed.inject(EventBus).subscribe('app:ordersClosedElsewhere', told);
    await voidedElsewhere(0);
    const order = structuredClone(running);
    const [line] = order.orderdata;
    const added = {
      ...line,
      foliodetailunkid: undefined,
      hash_code: 1,
      quantity: 3,
      product_name: 'Apple crumble',
    };
    Object.assign(line, { quantity: line.quantity + 2, updated: 1 });
    order.orderdata.push(added);
    await store(order);
    if (lost) {
      await fault('order/saveall', 'lose-reply', { times: 9 });
      await sync();
      await demo('faults', undefined, 'DELETE');
    }
    await sync();
    expect(told.mock.calls).toEqual([
      [[expect.stringMatching(`: 2 ${line.product_name}, 3 Apple crumble$`)]],
    ]);
  });

  it('stays when it cannot be read', async () => {
    await voidedElsewhere(0);
    await refuse('order/get');
    expect(await sync()).toBe('error');
    expect(await local(running)).toBeDefined();
  });
});

it('deletes a corrupted order only once it has been reported', async () => {
  const order = offlineOrder(0, { foliounkid: '', sync_attempt: undefined });
  await store(order);
  await refuse('frontservice/corruptedorderlog');
  await sync();
  expect(await local(order)).toBeDefined();
  await sync();
  expect([await local(order), await onServer()]).toEqual([undefined, []]);
  expect(await demo('table/audit?operation=Corrupted Orders')).toHaveLength(1);
});

it('gives an arrived order its voucher and its kept messages, once', async () => {
  TestBed.inject(StorageService).add('APP_terminalMapping', [{ devicetype: 'FISCALPRINTER' }]);
  const voucher = vi.spyOn(TestBed.inject(FiscalPrinterService), 'callingFun');
  await takeOffline(1);
  for (const eventname of ['ONORDERPLACEMENT', 'ONORDERSETTLEMENT']) {
    await database.saveNotification([
      { guestunkid: String(FIRST_KEY), eventname, messagebody: 'Order {orderno}' },
    ]);
  }
  await sync();
  await sync();
  expect(voucher).toHaveBeenCalledOnce();
  const sent = await requests('servicecontroller/sendNotification');
  expect(JSON.stringify(sent).match(/Order OFF-0/g)).toHaveLength(2);
  expect(await database.getAllNotification()).toEqual([]);
});

it('runs once at a time, and again after the device was blocked and allowed', async () => {
  await demo('play', { as: 'device', do: 'block' });
  const blocked = sync();
  const told = vi.fn();
  TestBed.inject(EventBus).subscribe('app:callFromSyncService', told);
  service.startSyncProcess('logout');
  expect(await blocked).toBe('block');
  expect(told.mock.calls).toEqual([[{ action: 'alreadyInProgress', value: 'logout' }]]);
  await demo('play', { as: 'device', do: 'allow' });
  expect(await sync()).toBe('no-records-to-sync');
});
