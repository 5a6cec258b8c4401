import { type IDBPDatabase, openDB } from 'idb';
import { type DatabaseKind, DbNames, type KeyedKind, type LogTable, TABLES } from './db-names.ts';
import type { Decision, LocalStore } from './local-store.ts';

/** The store of the desktop shell and the browser. */
export class IndexedDbStore implements LocalStore {
  private readonly names = new DbNames();
  private readonly connections = new Map<DatabaseKind, Promise<IDBPDatabase>>();

  async open(kind: DatabaseKind): Promise<void> {
    await this.connection(kind);
  }

  async log(table: LogTable, row: object): Promise<void> {
    const { store, done } = await this.begin('log', 'readwrite', table);
    await Promise.all([store.add(row), done]);
  }

  async read<Value>(kind: KeyedKind, keys?: readonly string[]): Promise<Value[]> {
    const { store } = await this.begin(kind, 'readonly');
    const rows: unknown[] = await (keys
      ? Promise.all([...new Set(keys)].sort().map((key) => store.get(key)))
      : store.getAll());
    return rows.filter((row) => row !== undefined).map(valueOf) as Value[];
  }

  async put(kind: KeyedKind, key: string, value: unknown): Promise<void> {
    const { store, done } = await this.begin(kind, 'readwrite');
    await Promise.all([store.put(rowOf(kind, value), key), done]);
  }

  async change<Value>(kind: KeyedKind, keys: readonly string[], decide: Decision<Value>): Promise<void> {
    const transaction = await this.begin(kind, 'readwrite');
    const { store, done } = transaction;
    const work = async () => {
      const values = (await Promise.all(keys.map((key) => store.get(key)))).map(valueOf) as (
        Value | undefined
      )[];
      const stored = new Map<string, Value>();
      values.forEach((value, i) => value === undefined || stored.set(keys[i], value));
      try {
        for (const [key, value] of decide(stored)) {
          // A write that fails aborts the transaction, and `done` tells.
          (value === undefined ? store.delete(key) : store.put(value, key)).catch(() => undefined);
        }
      } catch (error) {
        transaction.abort();
        throw error;
      }
      // Left to itself, the browser would first wait for the page to take each write's answer.
      transaction.commit();
    };
    await Promise.all([work(), done]);
  }

  async clear(kind: KeyedKind): Promise<void> {
    const { store, done } = await this.begin(kind, 'readwrite');
    await Promise.all([store.clear(), done]);
  }

  private async begin<Mode extends 'readonly' | 'readwrite'>(
    kind: DatabaseKind,
    mode: Mode,
    table: string = TABLES[kind][0],
  ) {
    // An order counts as saved only once it is on the disk.
    const durability = kind === 'order' ? 'strict' : 'default';
    const connection = this.connection(kind);
    const database = await connection;
    try {
      return database.transaction(table, mode, { durability });
    } catch (error) {
      // The connection was closed: by another window, or by the browser to free memory.
      if (!(error instanceof DOMException && error.name === 'InvalidStateError')) throw error;
      if (this.connections.get(kind) === connection) this.connections.delete(kind);
      return (await this.connection(kind)).transaction(table, mode, { durability });
    }
  }

  private connection(kind: DatabaseKind): Promise<IDBPDatabase> {
    let connection = this.connections.get(kind);
    if (!connection) {
      connection = connect(this.names.getDBName(kind), TABLES[kind]);
      this.connections.set(kind, connection);
      connection.catch(() => this.connections.delete(kind));
    }
    return connection;
  }
}

/** A large menu is written and read in half the time as one JSON text. Earlier versions stored the values themselves. */
const rowOf = (kind: KeyedKind, value: unknown) =>
  kind === 'configuration' ? { jsonText: JSON.stringify(value) } : value;

function valueOf(row: unknown): unknown {
  const text = (row as { jsonText?: string } | undefined)?.jsonText;
  return text === undefined ? row : JSON.parse(text);
}

/** Opens a database at the version it has; only a missing object store raises it. */
async function connect(name: string, tables: readonly string[], version?: number): Promise<IDBPDatabase> {
  const missing = (database: IDBPDatabase) =>
    tables.filter((table) => !database.objectStoreNames.contains(table));
  const database: IDBPDatabase = await openDB(name, version, {
    upgrade(created) {
      for (const table of missing(created)) {
        const store = created.createObjectStore(table, { autoIncrement: true });
        if (table === 'orders')
          for (const field of ['guestunkid', 'updatedtime']) store.createIndex(field, field);
      }
    },
    blocking: () => database.close(),
  });
  if (!missing(database).length) return database;
  database.close();
  return connect(name, tables, database.version + 1);
}
