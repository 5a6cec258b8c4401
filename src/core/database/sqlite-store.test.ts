import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { OpenSqlite, SqlValue } from '../../platform/sqlite.ts';
import { LocalOrders } from './local-orders.ts';
import { SqliteStore } from './sqlite-store.ts';
import { orderOf, storeCases } from './store-cases.fixture.ts';

let folder: string;
let opened: { name: string; key: string | undefined; file: DatabaseSync }[];

function openFile(name: string, key?: string): DatabaseSync {
  const file = new DatabaseSync(join(folder, name));
  opened.push({ name, key, file });
  return file;
}

const openSqlite: OpenSqlite = (name, key) => {
  const file = openFile(name, key);
  return Promise.resolve({
    query: (statement, values) =>
      Promise.resolve(file.prepare(statement).all(...values) as Record<string, SqlValue>[]),
    run(statements) {
      file.exec('BEGIN');
      try {
        for (const { statement, values } of statements) file.prepare(statement).run(...values);
        file.exec('COMMIT');
      } finally {
        if (file.isTransaction) file.exec('ROLLBACK');
      }
      return Promise.resolve();
    },
  });
};

const start = () => new SqliteStore(openSqlite, 'secret');
const closeConnections = () => opened.forEach(({ file }) => file.isOpen && file.close());

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'sqlite-store-'));
  opened = [];
  return () => {
    closeConnections();
    rmSync(folder, { recursive: true });
  };
});

storeCases({
  start,
  closeConnections,
  dropOrdersTable: () => openFile('order.db').exec('DROP TABLE orders'),
  logRows: (date) =>
    openFile(`log${date}.db`)
      .prepare('SELECT value FROM log')
      .all()
      .map((row) => JSON.parse(row['value'] as string) as unknown),
});

it('opens the files under their names, only the orders with the key', async () => {
  for (const kind of ['order', 'configuration', 'notification', 'inventory'] as const)
    await start().open(kind);
  expect(opened.map(({ name, key }) => [name, key])).toEqual([
    ['order.db', 'secret'],
    ['configuration.db', undefined],
    ['notification.db', undefined],
    ['inventory', undefined],
  ]);
});

it('passes over a garbled row and leaves it in place', async () => {
  const orders = new LocalOrders(start());
  await orders.save('1', orderOf('1'));
  const file = openFile('order.db');
  file.prepare('INSERT INTO orders(guestunkid,value) VALUES(?,?)').run('2', '{"guestdata":');
  expect(await orders.read()).toMatchObject([orderOf('1')]);
  expect(file.prepare('SELECT id FROM orders').all()).toHaveLength(2);
});

it('gives the other guest messages, when one is garbled', async () => {
  const store = start();
  await store.put('notification', '1', [{ text: 'Thank you' }]);
  openFile('notification.db')
    .prepare('INSERT INTO notification(guestunkid,value) VALUES(?,?)')
    .run('2', '{"text":');
  expect(await store.read('notification')).toEqual([[{ text: 'Thank you' }], []]);
});

it('reads the doubled rows of an earlier version as one order and mends them', async () => {
  const orders = new LocalOrders(start());
  await orders.read();
  const file = openFile('order.db');
  const insert = file.prepare('INSERT INTO orders(guestunkid,value) VALUES(?,?)');
  for (const pax of [1, 2]) insert.run('1', JSON.stringify(orderOf('1', { pax })));
  expect(await orders.read()).toMatchObject([orderOf('1', { pax: 2 })]);
  await orders.save('1', orderOf('1'));
  expect(file.prepare('SELECT id FROM orders').all()).toHaveLength(1);
});
