/*
 * Runs the store and the service against real IndexedDB databases, emptied before each test. The
 * shared store cases get a store plus hooks that disturb its connection from outside; a further
 * test deletes databases under two open stores. The service tests then go through the injected
 * service, and read back through it or past it, straight from the databases.
 */
import { TestBed } from '@angular/core/testing';
import { deleteDB, openDB } from 'idb';
import { emptyDatabases } from '../../testing/empty-databases.ts';
import { signIn } from '../../testing/sign-in.ts';
import { EventBus } from '../event-bus.ts';
import { DatabaseService } from './database.service.ts';
import { DbNames } from './db-names.ts';
import { IndexedDbStore } from './indexed-db-store.ts';
import { orderOf, storeCases } from './store-cases.fixture.ts';

/**
 * Opening at a higher version makes the store's own connection give way and close, so its next
 * operation has to reconnect. With `dropTable` the store also finds `orders` missing and raises
 * the version once more: from 1, this makes 2 and the store 3. The database must exist already, or
 * `find` gives undefined.
 */
async function upgradeOrders(dropTable: boolean): Promise<void> {
  const { version } = (await indexedDB.databases()).find(({ name }) => name === 'order')!;
  const upgraded = await openDB('order', version! + 1, {
    upgrade: (database) => dropTable && database.deleteObjectStore('orders'),
  });
  // Left open, this connection would block the store's own upgrade, as it has no handler that
  // gives way.
  upgraded.close();
}

async function logRows(date: string): Promise<unknown[]> {
  const log = await openDB(`log${date}`);
  return log.getAll('log').finally(() => log.close());
}

beforeEach(emptyDatabases);

describe('the indexed object store', () => {
  storeCases({
    start: () => new IndexedDbStore(),
    closeConnections: () => upgradeOrders(false),
    dropOrdersTable: () => upgradeOrders(true),
    logRows,
  });

  it('moves the orders into a new database when somebody deletes theirs, past a second tab', async () => {
    const lost = vi.fn();
    const [store, tab] = [new IndexedDbStore(lost), new IndexedDbStore(lost)];
    await store.put('order', '1', orderOf('1'));
    await tab.put('inventory', '1', 'kept by the back office, too');
    expect(await tab.read('order')).toHaveLength(1);
    // Both stores hold `order`, so both move its rows; whichever comes second skips keys that are
    // already there. Only `tab` has opened `inventory`, which is merely closed, so its next read
    // finds a new, empty database and reports one loss.
    await Promise.all([deleteDB('order'), deleteDB('inventory')]);
    await store.put('order', '2', orderOf('2'));
    expect(await tab.read('order')).toEqual([orderOf('1'), orderOf('2')]);
    expect(await tab.read('inventory')).toEqual([]);
    expect(lost.mock.calls).toEqual([['inventory']]);
  });
});

describe('DatabaseService', () => {
  it('keeps settings on the web, but no orders', async () => {
    Object.assign(globalThis, { PLATFORM: 'web' });
    const database = TestBed.inject(DatabaseService);
    const told = vi.fn();
    TestBed.inject(EventBus).subscribe('app:databaseOperation', told);
    await database.saveOrder('1', orderOf('1'));
    await database.saveConfiguration('APP_outletLogo', 'abc');
    expect(await database.getConfiguration('APP_outletLogo')).toBe('abc');
    // A store of its own reads past the service, whose order lists are empty on the web whatever
    // is stored.
    expect(await new IndexedDbStore().read('order')).toEqual([]);
    expect(told).not.toHaveBeenCalled();
  });

  it('makes list rows and the cards of a waiter, who may edit only own orders', async () => {
    const { userunkid, name } = await signIn('waiter');
    const database = TestBed.inject(DatabaseService);
    const time = '2024-03-04 13:05:09';
    for (const order of [
      orderOf('1', {
        time,
        ordertype: 'DINEIN',
        tableunkid: '5',
        table_name: 'T5',
        userunkid,
        remarks: 'Nuts',
      }),
      orderOf('2', { time, ordertype: 'DINEIN', tableunkid: '5', table_name: 'T5', userunkid: '1' }),
      orderOf('3', { time, ordertype: 'ROOMSERVICE', room_no: '12' }),
      orderOf('4', { time, ordertype: 'NOCHARGE' }, 0),
    ]) {
      await database.saveOrder(order.guestdata.guestunkid, order);
    }
    expect(await database.getOrderList()).toMatchObject([
      { order_type: 'Dine In', user_name: name, remark: 'Nuts', due: 5, foliounkid: '' },
      { table_name: 'T5' },
      { table_name: '12', room_no: '12', roomno: '12' },
      { table_name: '-N/A-', order_type: 'No Charge', order_status: 'settled' },
    ]);
    const cards = await database.getAllDineinOrders();
    expect(Object.keys(cards)).toEqual(['5']);
    // Order 1 carries the waiter's own `userunkid`, order 2 carries '1'.
    expect(cards['5'].map((card) => card.canedit)).toEqual([1, 0]);
    expect(await database.recallMultipleOrder('4,2')).toHaveLength(2);
  });

  it('logs what an error says, and values that refer to themselves', async () => {
    const database = TestBed.inject(DatabaseService);
    const circle: unknown[] = [];
    database.logIt('ERROR', new Error('Out of paper'), 'PRINTING');
    // JSON.stringify throws on the circle, so the row holds "[object Object]" instead.
    database.logIt('ERROR', { circle: (circle[0] = circle) }, 'PRINTING');
    // `logIt` returns before its row is written, hence the polling.
    await expect
      .poll(async () => JSON.stringify(await logRows(new DbNames().getversion())))
      .toMatch(/Out of paper.*Object/);
  });
});
