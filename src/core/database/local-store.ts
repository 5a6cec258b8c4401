import type { DatabaseKind, KeyedKind, LogTable } from './db-names.ts';

/**
 * What a kind of storage must be able to do; every rule is written once, on top of this.
 * A database opens on first use, and operations on one database take effect in the order of their calls.
 */
export interface LocalStore {
  open(kind: DatabaseKind): Promise<void>;
  log(table: LogTable, row: object): Promise<void>;
  /** The values under these keys, or all, in storage order. */
  read<Value>(kind: KeyedKind, keys?: readonly string[]): Promise<Value[]>;
  put(kind: KeyedKind, key: string, value: unknown): Promise<void>;
  /** Reads the keys, asks `decide` what to write and writes it, all or nothing, with nothing in between. */
  change<Value>(kind: KeyedKind, keys: readonly string[], decide: Decision<Value>): Promise<void>;
  clear(kind: KeyedKind): Promise<void>;
}

/** A configuration value with one long text, which a store may keep apart from the rest. */
export interface Bulky {
  bulk: string;
}

/** New values by key; `undefined` removes. Only keys that were asked for may be written. */
export type Writes<Value> = Iterable<readonly [key: string, value: Value | undefined]>;
export type Decision<Value> = (stored: ReadonlyMap<string, Value>) => Writes<Value>;
