import { deleteDB, openDB } from 'idb';

async function startAnew(name: string): Promise<void> {
  const database = await openDB(name);
  // A page of an earlier test may still be there, and would move its orders into the next database.
  for (const table of database.objectStoreNames) await database.clear(table);
  database.close();
  await deleteDB(name);
}

/** The browser's databases outlive the tests. */
export async function emptyDatabases(): Promise<void> {
  await Promise.all((await indexedDB.databases()).map(({ name }) => startAnew(name!)));
}
