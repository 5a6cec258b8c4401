import type { OrderHeader, OrderRecord } from '../../order/engine/order-record.ts';
import { HeldNotifications } from './held-notifications.ts';
import { isWaiting, LocalOrders, versionOf } from './local-orders.ts';
import type { LocalStore } from './local-store.ts';
import { countOrders } from './order-rows.ts';

export interface StoreUnderTest {
  /** A store on this test's databases, as after a start of the application. */
  start(): LocalStore;
  closeConnections(): Promise<void> | void;
  dropOrdersTable(): Promise<void> | void;
  /** The rows of the log database of that date, YYYY_MM_DD. */
  logRows(date: string): Promise<unknown[]> | unknown[];
}

const NOON = '2024-03-04 12:00:00';

export function orderOf(key: string, header: Partial<OrderHeader> = {}, due = 5): OrderRecord {
  return {
    guestdata: { guestunkid: key, updated_at: NOON, hash_code: 1, isvoid: 0, ...header },
    orderdata: [{ void: 0, quantity: 1, baseprice: 5, totalprice: 5 }],
    paymentdata: [{ void: 0, amount: 5 - due }],
  } as OrderRecord;
}

const saved = (key: string, header: Partial<OrderHeader> = {}) =>
  orderOf(key, { foliounkid: '7', ...header });

/** What every store must do, with the rules on top of it. */
export function storeCases(subject: StoreUnderTest): void {
  let store: LocalStore;
  let orders: LocalOrders;
  const names = async (keys?: string[]) =>
    (await orders.read(keys)).map(({ guestdata }) => `${guestdata.guestunkid}${guestdata.fname ?? ''}`);

  beforeEach(() => {
    store = subject.start();
    orders = new LocalOrders(store);
  });
  afterEach(() => vi.useRealTimers());

  it('keeps one order under a key, the last, in its place and over a restart', async () => {
    await Promise.all([
      orders.save('1', orderOf('1', { fname: 'a' })),
      orders.save("2'", orderOf("2'")),
      orders.save('1', orderOf('1', { fname: "b'); DROP TABLE orders; --" })),
      orders.update('3', orderOf('3')),
    ]);
    orders = new LocalOrders(subject.start());
    expect(await names()).toEqual(["1b'); DROP TABLE orders; --", "2'"]);
    await orders.remove('1');
    expect(await names(['9', "2'", '1', "2'"])).toEqual(["2'"]);
    await orders.clear();
    expect(await names()).toEqual([]);
  });

  it('counts a voided order as voided whatever is due, and one with nothing due as settled', async () => {
    for (const order of [
      orderOf('1', { isvoid: 1 }),
      orderOf('2', {}, 0),
      orderOf('3'),
      orderOf('4', {}, 0.01),
    ]) {
      await orders.save(order.guestdata.guestunkid, order);
    }
    expect(countOrders(await orders.read())).toEqual({ voided: 1, settled: 1, running: 2 });
  });

  it.each([
    [true, false],
    [false, true],
  ])('sets one print counter (confirmed: %s, then waiting: %s)', async (confirmed, waiting) => {
    await orders.keepSaved(saved('1'), saved('1', { guestcheck_print_counter: 1 }));
    await orders.setPrintCount('1', 'RECEIPT', 3, {}, confirmed);
    await orders.setPrintCount('2', 'RECEIPT', 3, {}, confirmed);
    const [order, ...others] = await orders.read();
    expect(order.guestdata).toMatchObject({
      receipt_print_counter: 3,
      guestcheck_print_counter: 1,
      updated: 2,
    });
    expect([isWaiting(order), others]).toEqual([waiting, []]);
  });

  it('lets the synchronisation replace, move, remove and add only what has not changed since it looked', async () => {
    for (const key of ['1', '2', '3', '4', '5']) await orders.save(key, orderOf(key));
    const seen = versionOf((await orders.read())[0]);
    // Within the same second.
    await Promise.all([orders.save('1', orderOf('1')), orders.save('2', orderOf('2')), orders.remove('5')]);
    const theirs = { fname: '*' };
    await orders.reconcile([
      { key: '1', seen, order: saved('1', theirs) },
      { key: '2', seen },
      { key: '2', order: saved('2', theirs) },
      { key: '3', seen },
      { key: '4', seen, order: saved('8', theirs) },
      { key: '5', seen, order: saved('5', theirs) },
      { key: '9', order: saved('9', theirs) },
    ]);
    expect(await orders.countWaiting()).toBe(2);
    const removed = orders.remove('2');
    expect(await Promise.all([orders.countWaiting(), removed])).toEqual([1, undefined]);
    expect(await names()).toEqual(['1', '8*', '9*']);
  });

  it('keeps waiting changes that an online save did not carry', async () => {
    await orders.save('1', saved('1', { fname: 'offline' }));
    await orders.keepSaved(saved('1'), undefined);
    const [waiting] = await orders.read();
    expect(waiting.guestdata.fname).toBe('offline');
    await orders.keepSaved(waiting, saved('2'));
    expect((await orders.read()).map((order) => [order.guestdata.guestunkid, isWaiting(order)])).toEqual([
      ['2', false],
    ]);
  });

  it('writes nothing of a change that fails half way', async () => {
    const failing = store.change<object>('order', ['1', '2'], () => [
      ['1', orderOf('1')],
      ['2', { unstorable: [Symbol(), 1n] }],
    ]);
    await expect(failing).rejects.toThrow();
    expect(await names()).toEqual([]);
  });

  it.each(['configuration', 'inventory'] as const)('replaces a value of the %s', async (kind) => {
    await Promise.all([
      store.put(kind, 'logo', 'old'),
      store.put(kind, 'logo', { a: [1] }),
      store.put(kind, 'x', 0),
    ]);
    expect([await store.read(kind, ['logo']), await store.read(kind, ['none'])]).toEqual([[{ a: [1] }], []]);
    await store.clear(kind);
    expect(await store.read(kind)).toEqual([]);
  });

  it('appends notifications under one key and removes them together', async () => {
    const held = new HeldNotifications(store);
    const entry = (messagebody: string, eventname = 'ONORDERPLACEMENT') => ({
      guestunkid: '1',
      eventname,
      messagebody,
    });
    await Promise.all([held.add([entry('a'), entry('b')]), held.add([entry('c')]), held.add([])]);
    await held.add([entry('d', 'ONORDERSETTLEMENT')]);
    expect((await held.all()).map((kept) => kept.messagebody)).toEqual(['a', 'b', 'c', 'd']);
    await held.remove('1_1');
    expect(await held.all()).toEqual([entry('d', 'ONORDERSETTLEMENT')]);
  });

  it('goes on with the log of its start after midnight', async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2024, 2, 4, 23, 59) });
    store = subject.start();
    await store.log('log', { n: 1 });
    vi.setSystemTime(new Date(2024, 2, 5, 0, 1));
    await store.log('log', { n: 2 });
    expect(await subject.logRows('2024_03_04')).toEqual([{ n: 1 }, { n: 2 }]);
  });

  it.each([
    ['closeConnections', ['1', '2']],
    ['dropOrdersTable', ['2']],
  ] as const)('recovers after %s', async (mishap, left) => {
    await orders.save('1', orderOf('1'));
    await subject[mishap]();
    await orders.save('2', orderOf('2'));
    expect(await names()).toEqual(left);
  });
}
