import { type IDBPDatabase, type IDBPObjectStore, type IDBPTransaction, openDB } from 'idb';
import { type DatabaseKind, DbNames, type KeyedKind, type LogTable, TABLES } from './db-names.ts';
import type { Bulky, Decision, LocalStore } from './local-store.ts';

const ROWS_PER_READ = 20;
/** The back office has everything else, too. */
const ONLY_HERE: readonly DatabaseKind[] = ['order', 'notification'];

/** The store of the desktop shell and the browser. */
export class IndexedDbStore implements LocalStore {
  private readonly names = new DbNames();
  private readonly connections = new Map<DatabaseKind, Promise<IDBPDatabase>>();
  private readonly opened = new Set<DatabaseKind>();
  private readonly onLoss: (kind: DatabaseKind) => void;

  /** `onLoss` hears of a database that was emptied while this page used it: somebody has cleared the site's data. */
  constructor(onLoss: (kind: DatabaseKind) => void = () => undefined) {
    this.onLoss = onLoss;
  }

  async open(kind: DatabaseKind): Promise<void> {
    await this.connection(kind);
  }

  async log(table: LogTable, row: object): Promise<void> {
    await this.within('log', 'readwrite', ({ store, done }) => Promise.all([store.add(row), done]), table);
  }

  async read<Value>(kind: KeyedKind, keys?: readonly string[]): Promise<Value[]> {
    const rows: unknown[] = await this.within(kind, 'readonly', ({ store }) =>
      keys ? Promise.all([...new Set(keys)].sort().map((key) => store.get(key))) : readAll(store),
    );
    const found = rows.filter((row) => row !== undefined);
    return (kind === 'configuration' ? await Promise.all(found.map(configurationOf)) : found) as Value[];
  }

  async put(kind: KeyedKind, key: string, value: unknown): Promise<void> {
    const write = (row: unknown) =>
      this.within(kind, 'readwrite', ({ store, done }) => Promise.all([store.put(row, key), done]));
    if (kind !== 'configuration') return void (await write(value));
    const row = configurationRow(value);
    // WebKit stores no blob in a private session.
    await (row.bulk ? write(row).catch(() => write({ jsonText: JSON.stringify(value) })) : write(row));
  }

  async change<Value>(kind: KeyedKind, keys: readonly string[], decide: Decision<Value>): Promise<void> {
    await this.within(kind, 'readwrite', (transaction) => {
      const { store, done } = transaction;
      const work = async () => {
        const values = (await Promise.all(keys.map((key) => store.get(key)))) as (Value | undefined)[];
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
      return Promise.all([work(), done]);
    });
  }

  async clear(kind: KeyedKind): Promise<void> {
    await this.within(kind, 'readwrite', ({ store, done }) => Promise.all([store.clear(), done]));
  }

  /** Does the work in a transaction; once more in another, if the connection is closed before or during the first. */
  private async within<Mode extends 'readonly' | 'readwrite', Result>(
    kind: DatabaseKind,
    mode: Mode,
    work: (transaction: IDBPTransaction<unknown, [string], Mode>) => Promise<Result>,
    table: string = TABLES[kind][0],
  ): Promise<Result> {
    // An order counts as saved only once it is on the disk.
    const durability = kind === 'order' ? 'strict' : 'default';
    const attempt = async () => {
      const connection = this.connection(kind);
      const database = await connection;
      try {
        const transaction = database.transaction(table, mode, { durability });
        // Who only reads doesn't wait for its end, and hears of a failure from the request.
        transaction.done.catch(() => undefined);
        return await work(transaction);
      } catch (error) {
        if (isClosing(error) && this.connections.get(kind) === connection) this.connections.delete(kind);
        throw error;
      }
    };
    return attempt().catch((error: unknown) => {
      if (!isClosing(error)) throw error;
      return attempt();
    });
  }

  private connection(kind: DatabaseKind): Promise<IDBPDatabase> {
    let connection = this.connections.get(kind);
    if (!connection) {
      connection = this.connect(kind);
      this.keep(kind, connection);
    }
    return connection;
  }

  private keep(kind: DatabaseKind, connection: Promise<IDBPDatabase>): void {
    this.connections.set(kind, connection);
    connection.catch(() => this.connections.delete(kind));
  }

  private async connect(kind: DatabaseKind, isMoving = false): Promise<IDBPDatabase> {
    const { database, isNew } = await open(this.names.getDBName(kind), TABLES[kind], (held, isDeleted) => {
      if (isDeleted && ONLY_HERE.includes(kind)) this.keep(kind, this.move(kind, held));
      else held.close();
    });
    if (isNew && this.opened.has(kind) && !isMoving) this.onLoss(kind);
    this.opened.add(kind);
    return database;
  }

  /** Somebody deletes the database by hand. It waits for our connection, so its rows can go into the next one. */
  private async move(kind: DatabaseKind, deleted: IDBPDatabase): Promise<IDBPDatabase> {
    const table = TABLES[kind][0];
    const from = deleted.transaction(table).store;
    const [keys, rows] = await Promise.all([from.getAllKeys(), from.getAll()]).finally(() => deleted.close());
    const database = await this.connect(kind, true);
    const { store, done } = database.transaction(table, 'readwrite', { durability: 'strict' });
    // Another tab may have been here first.
    const there = new Set(await store.getAllKeys());
    await Promise.all([...keys.map((key, i) => there.has(key) || store.put(rows[i], key)), done]);
    return database;
  }
}

/** By another window, by the browser to free memory, or because somebody clears the site's data. */
const isClosing = (error: unknown): boolean =>
  error instanceof DOMException && ['InvalidStateError', 'UnknownError', 'AbortError'].includes(error.name);

/** In small portions, which the browser fetches and hands over side by side: three times as fast as all at once. */
async function readAll(store: IDBPObjectStore<unknown, [string]>): Promise<unknown[]> {
  const firstKeys = (await store.getAllKeys()).filter((_, at) => at % ROWS_PER_READ === 0);
  const portions = firstKeys.map((key) => store.getAll(IDBKeyRange.lowerBound(key), ROWS_PER_READ));
  return (await Promise.all<unknown[]>(portions)).flat();
}

/** JSON text is written and read in half the time of the value itself, and a blob is read beside the page's work. */
interface ConfigurationRow {
  jsonText?: string;
  bulk?: Blob;
}

function configurationRow(value: unknown): ConfigurationRow {
  if (!(value as Partial<Bulky> | undefined)?.bulk) return { jsonText: JSON.stringify(value) };
  const { bulk, ...rest } = value as Bulky;
  return { jsonText: JSON.stringify(rest), bulk: new Blob([bulk]) };
}

/** Earlier versions stored the values themselves. */
async function configurationOf(row: unknown): Promise<unknown> {
  const { jsonText, bulk } = (row ?? {}) as ConfigurationRow;
  if (jsonText === undefined) return row;
  const value: unknown = JSON.parse(jsonText);
  return bulk ? Object.assign(value as object, { bulk: await bulk.text() }) : value;
}

/** Opens a database at the version it has; only a missing object store raises it. */
async function open(
  name: string,
  tables: readonly string[],
  giveWay: (database: IDBPDatabase, isDeleted: boolean) => void,
  version?: number,
): Promise<{ database: IDBPDatabase; isNew: boolean }> {
  let isNew = false;
  const missing = (database: IDBPDatabase) =>
    tables.filter((table) => !database.objectStoreNames.contains(table));
  const database: IDBPDatabase = await openDB(name, version, {
    upgrade(created, oldVersion) {
      isNew = !oldVersion;
      for (const table of missing(created)) {
        const store = created.createObjectStore(table, { autoIncrement: true });
        if (table === 'orders')
          for (const field of ['guestunkid', 'updatedtime']) store.createIndex(field, field);
      }
    },
    blocking: (_current, wanted) => giveWay(database, wanted === null),
  });
  if (!missing(database).length) return { database, isNew };
  database.close();
  return open(name, tables, giveWay, database.version + 1);
}
