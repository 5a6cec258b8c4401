import type { NgZone } from '@angular/core';
import type { DatabaseKind, KeyedKind, LogTable } from './db-names.ts';
import type { Decision, LocalStore } from './local-store.ts';

/**
 * Has another store work outside Angular's zone. Inside, the whole screen would be looked through for changes after
 * each of its requests, which are hundreds in a synchronisation, and not only once the caller goes on.
 */
export class QuietStore implements LocalStore {
  private readonly store: LocalStore;
  private readonly zone: NgZone;

  constructor(store: LocalStore, zone: NgZone) {
    this.store = store;
    this.zone = zone;
  }

  open(kind: DatabaseKind): Promise<void> {
    return this.zone.runOutsideAngular(() => this.store.open(kind));
  }

  log(table: LogTable, row: object): Promise<void> {
    return this.zone.runOutsideAngular(() => this.store.log(table, row));
  }

  read<Value>(kind: KeyedKind, keys?: readonly string[]): Promise<Value[]> {
    return this.zone.runOutsideAngular(() => this.store.read<Value>(kind, keys));
  }

  put(kind: KeyedKind, key: string, value: unknown): Promise<void> {
    return this.zone.runOutsideAngular(() => this.store.put(kind, key, value));
  }

  change<Value>(kind: KeyedKind, keys: readonly string[], decide: Decision<Value>): Promise<void> {
    return this.zone.runOutsideAngular(() => this.store.change(kind, keys, decide));
  }

  clear(kind: KeyedKind): Promise<void> {
    return this.zone.runOutsideAngular(() => this.store.clear(kind));
  }
}
