import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';

/** Fields that a row must have; values are compared as text. */
export type Where<Row> = Partial<Record<keyof Row & string, string | number>>;

const FIRST_ID = 1000;
const tables = new Map<string, Table<object, never>>();
const statements = new Map<string, StatementSync>();
/** Tables written since `remember`, and in the running transaction. */
const changed = new Set<Table<object, never>>();
const touched = new Set<Table<object, never>>();
let database = new DatabaseSync(':memory:');
let lastId = FIRST_ID;
let rememberedId = FIRST_ID;

function prepared(sql: string): StatementSync {
  let statement = statements.get(sql);
  if (!statement) statements.set(sql, (statement = database.prepare(sql)));
  return statement;
}

/** One entity: rows of JSON under an id. Every read gives fresh copies; a change counts once it is saved. */
export class Table<Row extends object, Id extends keyof Row & string = keyof Row & string> {
  readonly name: string;
  readonly idField: string;
  /** Rises with every change, so that what is derived from the table knows when it is stale. */
  version = 0;
  private readonly indexed: readonly string[];

  constructor(name: string, idField: Id, indexed: readonly string[]) {
    this.name = name;
    this.idField = idField;
    this.indexed = indexed;
  }

  get(id: string | number | null | undefined): Row | undefined {
    return this.rows('id = ?', String(id ?? ''))[0];
  }

  find(where: Where<Row>): Row | undefined {
    return this.all(where)[0];
  }

  /** Oldest first. */
  all(where: Where<Row> = {}): Row[] {
    const terms = Object.entries(where).map(([field, value]) =>
      this.indexed.includes(field)
        ? { sql: `"${field}" = ?`, values: [String(value)] }
        : { sql: 'CAST(json_extract(body, ?) AS TEXT) = ?', values: [`$."${field}"`, String(value)] },
    );
    return this.rows(terms.map((t) => t.sql).join(' AND ') || '1', ...terms.flatMap((t) => t.values));
  }

  /** Rows by an SQL condition over the indexed columns, which hold text. Values go in as parameters. */
  rows(condition: string, ...values: SQLInputValue[]): Row[] {
    return prepared(`SELECT body FROM "${this.name}" WHERE ${condition} ORDER BY id`)
      .all(...values)
      .map((row) => JSON.parse(row['body'] as string) as Row);
  }

  /** Stores a new row under the next id. */
  add(row: Omit<Row, Id>): Row {
    return this.save({ ...row, [this.idField]: nextId() } as Row);
  }

  /** Stores a row under the id it carries, replacing what was there. */
  save(row: Row): Row {
    const id = Number((row as Record<string, unknown>)[this.idField]);
    if (!Number.isInteger(id) || id <= 0) throw new Error(`A row of ${this.name} needs its ${this.idField}.`);
    prepared(`INSERT OR REPLACE INTO "${this.name}" (id, body) VALUES (?, ?)`).run(id, JSON.stringify(row));
    this.touch();
    return row;
  }

  remove(id: string | number): void {
    prepared(`DELETE FROM "${this.name}" WHERE id = ?`).run(String(id));
    this.touch();
  }

  /** For `openStore` only. */
  create(): void {
    const columns = this.indexed.map((field) => `, "${field}" TEXT AS (json_extract(body, '$.${field}'))`);
    database.exec(
      `CREATE TABLE IF NOT EXISTS "${this.name}" (id INTEGER PRIMARY KEY, body TEXT${columns.join('')})`,
    );
    for (const field of this.indexed) {
      database.exec(`CREATE INDEX IF NOT EXISTS "${this.name}_${field}" ON "${this.name}" ("${field}")`);
    }
    this.version++;
  }

  private touch(): void {
    this.version++;
    changed.add(this);
    touched.add(this);
  }
}

/**
 * Declares a table: `table<Folio, 'foliounkid'>('folio', 'foliounkid', ['outlet', 'day'])`.
 * Naming the id field as a type too lets `add` take rows without it.
 */
export function table<Row extends object, Id extends keyof Row & string = keyof Row & string>(
  name: string,
  idField: Id,
  indexed: readonly (keyof Row & string)[] = [],
): Table<Row, Id> {
  if (tables.has(name)) throw new Error(`The table ${name} is declared twice.`);
  const declared = new Table<Row, Id>(name, idField, indexed);
  tables.set(name, declared);
  declared.create();
  return declared;
}

/** A table by its name, for the seed and the control paths, which know no row types. */
export function tableNamed(name: string): Table<Record<string, unknown>> | undefined {
  return tables.get(name) as Table<Record<string, unknown>> | undefined;
}

export const tableNames = (): string[] => [...tables.keys()].sort();

/** The one sequence that all ids come from. */
export function nextId(): string {
  return String(++lastId);
}

/** Reads across tables. A table has the columns `id`, `body` (JSON) and its indexed fields. */
export function query<Result>(sql: string, ...values: SQLInputValue[]): Result[] {
  return prepared(sql).all(...values) as Result[];
}

const views = new Map<string, string>();

/** Declares a view that `query` can read. */
export function view(name: string, select: string): void {
  const sql = `CREATE TEMP VIEW "${name}" AS ${select}`;
  views.set(name, sql);
  database.exec(sql);
}

/** All of `work` or nothing of it. Inside another transaction it undoes only its own part. */
export function transaction<Result>(work: () => Result): Result {
  const outermost = !database.isTransaction;
  database.exec('SAVEPOINT work');
  try {
    return work();
  } catch (error) {
    database.exec('ROLLBACK TO work');
    for (const written of touched) written.version++;
    throw error;
  } finally {
    if (outermost && touched.size) database.exec(`PRAGMA user_version = ${lastId}`);
    database.exec('RELEASE work');
    if (outermost) touched.clear();
  }
}

/** Keeps the result of `make` until one of the tables changes. */
export function derived<Result>(sources: readonly { version: number }[], make: () => Result): () => Result {
  let kept: { stamp: string; result: Result } | undefined;
  return () => {
    const stamp = sources.map((source) => source.version).join();
    if (kept?.stamp !== stamp) kept = { stamp, result: make() };
    return kept.result;
  };
}

/** Moves to another database, by default an empty one in memory. Tells whether it holds data already. */
export function openStore(file = ':memory:'): boolean {
  database.close();
  statements.clear();
  database = new DatabaseSync(file);
  for (const declared of tables.values()) declared.create();
  for (const sql of views.values()) database.exec(sql);
  const storedId = Number(database.prepare('PRAGMA user_version').get()?.['user_version']);
  lastId = storedId || FIRST_ID;
  return storedId > 0;
}

/** Takes the copy that `restore` goes back to. Once for each opened store. */
export function remember(): void {
  database.exec("ATTACH ':memory:' AS start");
  for (const name of tables.keys())
    database.exec(`CREATE TABLE start."${name}" AS SELECT id, body FROM main."${name}"`);
  rememberedId = lastId;
  changed.clear();
}

export function restore(): void {
  transaction(() => {
    for (const written of changed) {
      database.exec(`DELETE FROM main."${written.name}"`);
      database.exec(
        `INSERT INTO main."${written.name}" (id, body) SELECT id, body FROM start."${written.name}"`,
      );
      written.version++;
    }
  });
  lastId = rememberedId;
  changed.clear();
}
