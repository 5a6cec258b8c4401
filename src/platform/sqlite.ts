export type SqlValue = string | number | null;

export interface SqlStatement {
  statement: string;
  values: SqlValue[];
}

export interface SqlConnection {
  query(statement: string, values: SqlValue[]): Promise<Record<string, SqlValue>[]>;
  /** Runs the statements in one transaction. */
  run(statements: SqlStatement[]): Promise<void>;
}

/** Opens a database file, an encrypted one when a key is given. */
export type OpenSqlite = (name: string, key?: string) => Promise<SqlConnection>;

/** The phone's SQLite plugin. */
export const openPhoneSqlite: OpenSqlite = async (database, key) => {
  const { CapacitorSQLite: sqlite } = await import('@capacitor-community/sqlite');
  if (key && !(await sqlite.isSecretStored()).result) await sqlite.setEncryptionSecret({ passphrase: key });
  // The native side keeps its connections when the page reloads, and refuses a second one. Usually there is none.
  await sqlite.closeConnection({ database }).catch(() => undefined);
  await sqlite.createConnection({
    database,
    encrypted: !!key,
    mode: key ? 'secret' : 'no-encryption',
    version: 1,
  });
  await sqlite.open({ database });
  return {
    async query(statement, values) {
      const rows = ((await sqlite.query({ database, statement, values })).values ?? []) as Record<
        string,
        SqlValue
      >[];
      // iOS puts a row with the column names in front.
      return rows.filter((row) => !('ios_columns' in row));
    },
    async run(set) {
      await sqlite.executeSet({ database, set, transaction: true });
    },
  };
};
