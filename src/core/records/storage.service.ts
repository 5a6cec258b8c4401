import { Injectable, isDevMode } from '@angular/core';
import type { ProductModifiers } from './menu-records.ts';
import { isPacked, pack, unpack } from './packed-rules.ts';
import { RecordJournal } from './record-journal.ts';
import { recordTexts } from './record-texts.ts';
import type { KeptRecords, RecordKey, StoredRecords } from './stored-records.ts';

/**
 * The keys of `KeptRecords`, whose types are gone at run time: the compiler asks for each. On the web, the back office's
 * pages have the same storage, and may change what is "shared".
 */
const KEPT_KEYS: Record<keyof KeptRecords, 'own' | 'shared'> = {
  lastConfig: 'shared',
  'app-version': 'shared',
  userSetting: 'shared',
  companySetting: 'shared',
  currencySetting: 'shared',
  appSetting: 'shared',
  orderNumberUpdated: 'own',
  token: 'shared',
  swipeToken: 'shared',
  islogin: 'shared',
  platform: 'shared',
  wrongPinAttempt: 'shared',
  appUpdateInfo: 'shared',
  'manage-centralize-order': 'shared',
  'centralize-order-snooze-time': 'shared',
  'synced-utc': 'shared',
  'get-system-info': 'shared',
  'offline-audit-trail': 'own',
  'last-order-key': 'own',
  'reversed-payments': 'own',
  unsavedDirtyOrders: 'own',
  setAsideOrders: 'own',
  lockedOrders: 'own',
  knownFloor: 'own',
  printJournal: 'own',
  printedChecks: 'own',
  printCounts: 'own',
  answeringPrintServer: 'own',
  givenUpOrders: 'own',
  guestAnswers: 'own',
  hubAnswers: 'own',
  printedHubTickets: 'own',
  owedReceipts: 'own',
  unheardOrders: 'own',
  owedNotices: 'own',
  toldGuestDishes: 'own',
  toldSales: 'own',
  unansweredVouchers: 'own',
  pendingVoids: 'own',
  keptPayments: 'own',
  halfVoids: 'own',
  'payment-under-way': 'own',
};

/** They sign their user in without a password, so a logout must not leave them behind. */
const HAND_OVER_KEYS = new Set(['encUsn', 'encPass']);

/** The one record that would outgrow the storage with a large menu. */
const PACKED_KEY = 'APP_productsmodifier';

// Outside the class, because plain helpers make instances of their own.
const parsed = new Map<string, unknown>();
addEventListener('storage', ({ key }) => (key === null ? parsed.clear() : parsed.delete(key)));

/**
 * Settings, master data and session records, as JSON in the web view's key-value storage.
 * Nothing else touches that storage, or `read` would answer with old values. Injected as `storage`.
 */
@Injectable({ providedIn: 'root' })
export class StorageService {
  /**
   * Once, at the start. What is read before this has resolved is no more than a guess. `isShared`: with the back office's
   * pages, and what they remove must stay removed.
   */
  async open(isShared: boolean): Promise<void> {
    const isOwn = (key: string) => KEPT_KEYS[key as keyof KeptRecords] === 'own';
    await recordTexts.open(
      isShared ? new RecordJournal('own-records', isOwn) : new RecordJournal('records', () => true),
    );
    parsed.clear();
  }

  add<K extends RecordKey>(key: K, value: StoredRecords[K]): void {
    this.addRaw(
      key,
      JSON.stringify(key === PACKED_KEY && value ? pack(value as ProductModifiers) : value) ?? '',
    );
  }

  /** Stores each member under its name; one that is undefined empties its key. */
  addAll(records: Partial<StoredRecords>): void {
    for (const key of Object.keys(records) as RecordKey[]) this.add(key, records[key]!);
  }

  /** Stores a text as it is, not as JSON. */
  addRaw(key: RecordKey, text: string): void {
    recordTexts.set(key, text);
    parsed.delete(key);
  }

  getRaw(key: RecordKey): string | null {
    return recordTexts.get(key);
  }

  /** A copy of the value that the caller may change; the empty text when there is none. */
  get<K extends RecordKey>(key: K): StoredRecords[K] | '' {
    return (parse(key, this.getRaw(key)) ?? '') as StoredRecords[K] | '';
  }

  /** The value, parsed once and shared by all readers: cheap on every tap, but never to be changed. */
  read<K extends RecordKey>(key: K): StoredRecords[K] | undefined {
    if (!parsed.has(key)) {
      const value = parse(key, this.getRaw(key));
      parsed.set(key, isDevMode() ? freeze(value) : value);
    }
    return parsed.get(key) as StoredRecords[K] | undefined;
  }

  /** A member of a record, or a member of that member; the empty text when there is none. */
  getChild<K extends RecordKey, C extends keyof StoredRecords[K]>(
    key: K,
    child: C,
  ): NonNullable<StoredRecords[K][C]> | '';
  getChild<K extends RecordKey, C extends keyof StoredRecords[K], G extends keyof StoredRecords[K][C]>(
    key: K,
    child: C,
    grandchild: G,
  ): NonNullable<StoredRecords[K][C][G]> | '';
  getChild(key: RecordKey, ...path: PropertyKey[]): unknown {
    let value: unknown = this.get(key);
    for (const name of path) value = (value as Record<PropertyKey, unknown>)[name] ?? '';
    return value;
  }

  truncate(key: RecordKey): void {
    this.addRaw(key, '');
  }

  remove(key: RecordKey): void {
    recordTexts.remove(key);
    parsed.delete(key);
  }

  /** Await this before a step that must not outlive what has been stored so far. Never rejects. */
  flush(): Promise<void> {
    return recordTexts.flush();
  }

  /** Forgets the session. After a logout the terminal stays chosen for the next user. */
  empty(mode?: 'logout'): void {
    for (const key of recordTexts.keys()) {
      const kept =
        key in KEPT_KEYS || (mode === 'logout' ? key === 'selectedTerminal' : HAND_OVER_KEYS.has(key));
      if (!kept) recordTexts.remove(key);
    }
    parsed.clear();
  }
}

function parse(key: RecordKey, text: string | null): unknown {
  if (!text || text === '""') return undefined;
  try {
    const value = (JSON.parse(text) as unknown) ?? undefined;
    return key === PACKED_KEY && isPacked(value) ? unpack(value) : value;
  } catch {
    // Written with `addRaw`.
    return text;
  }
}

/** Makes a change to a shared value fail where it is made. */
function freeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null) Object.values(Object.freeze(value)).forEach(freeze);
  return value;
}
