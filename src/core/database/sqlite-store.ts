import type { OpenSqlite, SqlConnection, SqlStatement, SqlValue } from '../../platform/sqlite.ts';
import { parseJson } from '../records/values.ts';
import { type DatabaseKind, DbNames, type KeyedKind, type LogTable, TABLES } from './db-names.ts';
import type { Decision, LocalStore } from './local-store.ts';

const ID = 'id INTEGER PRIMARY KEY AUTOINCREMENT';
const COLUMNS = {
  log: `${ID}, value TEXT`,
  order: `${ID}, guestunkid VARCHAR(20), updatedtime VARCHAR(20), value TEXT`,
  configuration: `${ID}, configType VARCHAR(100), value TEXT`,
  inventory: `${ID}, configType VARCHAR(100), value TEXT`,
  notification: 'guestunkid VARCHAR, value TEXT',
};
const KEY_COLUMN = {
  order: 'guestunkid',
  configuration: 'configType',
  inventory: 'configType',
  notification: 'guestunkid',
};
/** Older engines take 999 parameters at most. */
const KEYS_PER_QUERY = 500;

interface Row {
  position: number;
  name: string;
  value: string;
}

const sql = (statement: string, ...values: SqlValue[]): SqlStatement => ({ statement, values });

/** The store of phones and tablets: one JSON text a row. A list of notifications has one row for each entry. */
export class SqliteStore implements LocalStore {
  private readonly openFile: OpenSqlite;
  private readonly names: DbNames;
  private readonly connections = new Map<DatabaseKind, SqlConnection>();
  private readonly queues = new Map<DatabaseKind, Promise<unknown>>();

  constructor(openFile: OpenSqlite, ordersKey: string) {
    this.openFile = openFile;
    this.names = new DbNames(ordersKey);
  }

  open(kind: DatabaseKind): Promise<void> {
    return this.inTurn(kind, () => Promise.resolve());
  }

  log(table: LogTable, row: object): Promise<void> {
    return this.inTurn('log', (file) =>
      file.run([sql(`INSERT INTO ${table}(value) VALUES(?)`, JSON.stringify(row))]),
    );
  }

  read<Value>(kind: KeyedKind, keys?: readonly string[]): Promise<Value[]> {
    return this.inTurn(kind, async (file) => {
      const found = await rowsByKey(file, kind, keys);
      return [...found.values()].map((rows) => valueOf(kind, rows) as Value);
    });
  }

  put(kind: KeyedKind, key: string, value: unknown): Promise<void> {
    const removal = sql(`DELETE FROM ${TABLES[kind][0]} WHERE ${KEY_COLUMN[kind]} = ?`, key);
    return this.inTurn(kind, (file) => file.run([removal, ...replacement(kind, key, [], value)]));
  }

  change<Value>(kind: KeyedKind, keys: readonly string[], decide: Decision<Value>): Promise<void> {
    return this.inTurn(kind, async (file) => {
      const found = await rowsByKey(file, kind, keys);
      const stored = new Map([...found].map(([key, rows]) => [key, valueOf(kind, rows) as Value]));
      const writes = [...new Map(decide(stored))];
      const statements = writes.flatMap(([key, value]) =>
        replacement(kind, key, found.get(key) ?? [], value),
      );
      if (statements.length) await file.run(statements);
    });
  }

  clear(kind: KeyedKind): Promise<void> {
    return this.inTurn(kind, (file) => file.run([sql(`DELETE FROM ${TABLES[kind][0]}`)]));
  }

  private inTurn<Result>(
    kind: DatabaseKind,
    work: (file: SqlConnection) => Promise<Result>,
  ): Promise<Result> {
    const attempt = () => this.attempt(kind, work);
    const result = (this.queues.get(kind) ?? Promise.resolve()).then(attempt, attempt);
    this.queues.set(kind, result);
    return result;
  }

  /** A failure on a kept connection gets one more try on a new one: it may be closed, or a table may be gone. */
  private async attempt<Result>(
    kind: DatabaseKind,
    work: (file: SqlConnection) => Promise<Result>,
  ): Promise<Result> {
    const kept = this.connections.get(kind);
    if (kept) {
      try {
        return await work(kept);
      } catch {
        this.connections.delete(kind);
      }
    }
    const name = this.names.getDBName(kind, kind !== 'inventory');
    const file = await this.openFile(name, kind === 'order' ? this.names.getSecretKey() : undefined);
    await file.run(TABLES[kind].map((table) => sql(`CREATE TABLE IF NOT EXISTS ${table}(${COLUMNS[kind]})`)));
    this.connections.set(kind, file);
    return work(file);
  }
}

async function rowsByKey(
  file: SqlConnection,
  kind: KeyedKind,
  keys?: readonly string[],
): Promise<Map<string, Row[]>> {
  const select = `SELECT rowid AS position, ${KEY_COLUMN[kind]} AS name, value FROM ${TABLES[kind][0]}`;
  let rows = keys ? [] : await file.query(select, []);
  const wanted = [...new Set(keys)];
  for (let start = 0; start < wanted.length; start += KEYS_PER_QUERY) {
    const some = wanted.slice(start, start + KEYS_PER_QUERY);
    const marks = some.map(() => '?').join();
    rows = rows.concat(await file.query(`${select} WHERE ${KEY_COLUMN[kind]} IN (${marks})`, some));
  }
  const found = new Map<string, Row[]>();
  for (const row of (rows as unknown as Row[]).sort((a, b) => a.position - b.position)) {
    found.set(row.name, [...(found.get(row.name) ?? []), row]);
  }
  return found;
}

/** Files of earlier versions may hold several rows of one order or setting: the last one counts. */
function valueOf(kind: KeyedKind, rows: Row[]): unknown {
  // A garbled message is lost, but mustn't take the others with it.
  if (kind === 'notification') return rows.flatMap((row) => parseJson(row.value) ?? []);
  const { value } = rows[rows.length - 1];
  try {
    return JSON.parse(value);
  } catch (error) {
    // Handed on as it is, a garbled order is passed over like any row that is no order.
    if (kind === 'order') return value;
    throw error;
  }
}

/** Reuses the rows that the key has, so that a replaced order keeps its place. */
function replacement(kind: KeyedKind, key: string, rows: Row[], value: unknown): SqlStatement[] {
  const table = TABLES[kind][0];
  const entries = value === undefined ? [] : kind === 'notification' ? (value as unknown[]) : [value];
  return [
    ...entries.map((entry, i) =>
      i < rows.length
        ? sql(`UPDATE ${table} SET value = ? WHERE rowid = ?`, JSON.stringify(entry), rows[i].position)
        : sql(`INSERT INTO ${table}(${KEY_COLUMN[kind]},value) VALUES(?,?)`, key, JSON.stringify(entry)),
    ),
    ...rows.slice(entries.length).map((row) => sql(`DELETE FROM ${table} WHERE rowid = ?`, row.position)),
  ];
}
