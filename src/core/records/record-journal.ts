import { type IDBPDatabase, openDB } from 'idb';

/** Of the table in each database. */
const TABLE = 'records';
/** No record has the empty key. */
const HEAD = '';

export interface JournalHead {
  /** The key-value storage's count of writes when this copy was made. */
  revision: number;
  /** The records for which that storage had no room. */
  overflowing: string[];
}

/** The record store's copy in IndexedDB, where a write is on the disk when it is done. */
export class RecordJournal {
  /** Whether it copies the record with this key. */
  readonly holds: (key: string) => boolean;
  private readonly name: string;
  private connection?: Promise<IDBPDatabase>;

  /** One that holds other records needs another name. */
  constructor(name: string, holds: (key: string) => boolean) {
    this.name = name;
    this.holds = holds;
  }

  async head(): Promise<JournalHead> {
    const head = (await (await this.connect()).get(TABLE, HEAD)) as JournalHead | undefined;
    return Array.isArray(head?.overflowing) ? head : { revision: 0, overflowing: [] };
  }

  /** The texts under these keys, or all. */
  async read(wanted?: string[]): Promise<Map<string, string>> {
    if (wanted?.length === 0) return new Map();
    const { store, done } = (await this.connect()).transaction(TABLE);
    // The requests tell of a failure, too.
    done.catch(() => undefined);
    const keys = wanted ?? ((await store.getAllKeys()) as string[]);
    const texts: unknown[] = await Promise.all(keys.map((key) => store.get(key)));
    return new Map(texts.flatMap((text, i) => (typeof text === 'string' ? [[keys[i], text] as const] : [])));
  }

  /** All or nothing; null removes. With `whole`, nothing else stays. */
  async write(head: JournalHead, texts: [key: string, text: string | null][], whole: boolean): Promise<void> {
    try {
      const transaction = (await this.connect()).transaction(TABLE, 'readwrite', { durability: 'strict' });
      const { store, done } = transaction;
      const changes = [
        whole && store.clear(),
        ...texts.map(([key, text]) => (text === null ? store.delete(key) : store.put(text, key))),
        store.put(head, HEAD),
      ];
      // Safari keeps an open one together with a page that is left, and the next page would wait for it without end.
      transaction.commit();
      await Promise.all([...changes, done]);
    } catch (error) {
      void this.connection?.then((database) => database.close()).catch(() => undefined);
      this.connection = undefined;
      throw error;
    }
  }

  private connect(): Promise<IDBPDatabase> {
    return (this.connection ??= openDB(this.name, undefined, {
      upgrade: (database) => void database.createObjectStore(TABLE),
      blocking: (_current, _wanted, { target }) => (target as IDBDatabase).close(),
    }));
  }
}
