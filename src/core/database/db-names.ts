/** The five local databases with their tables. */
export const TABLES = {
  log: ['log', 'audit'],
  order: ['orders'],
  configuration: ['configuration'],
  notification: ['notification'],
  inventory: ['inventory'],
} as const;
export type DatabaseKind = keyof typeof TABLES;
/** The databases that hold values under keys, in one table each. */
export type KeyedKind = Exclude<DatabaseKind, 'log'>;

export const LogTable = { LOG: 'log', AUDIT: 'audit' } as const;
export type LogTable = (typeof LogTable)[keyof typeof LogTable];

/** The databases' names on the device. The log keeps the date of the start, also after midnight. */
export class DbNames {
  private version = '';
  private readonly cipherkey: string;

  constructor(cipherkey = '') {
    this.cipherkey = cipherkey;
    this.setversion();
  }

  setversion(): void {
    const today = new Date();
    const parts = [today.getFullYear(), today.getMonth() + 1, today.getDate()];
    this.version = parts.map((part) => String(part).padStart(2, '0')).join('_');
  }

  getversion(): string {
    return this.version;
  }

  getDBName(kind: DatabaseKind, withSuffix = false): string {
    return `${kind}${kind === 'log' ? this.getversion() : ''}${withSuffix ? '.db' : ''}`;
  }

  getSecretKey(): string {
    return this.cipherkey;
  }
}
