/*
 * Measures how long the application takes to store a saved order without a network, beside a bare
 * IndexedDB write of the same value. `watchWrites` wraps the database methods inside the page and
 * returns an object that stays there. After each save the loop asks it for one raw write, and at
 * the end it reads all times from it. As saves and raw writes alternate, both meet the disk in
 * much the same state.
 */
import { equal } from 'node:assert/strict';
import { lines, openOrderScreen } from '../e2e/order-steps.ts';
import { button } from '../e2e/steps.ts';
import { median } from './figures.ts';
import { enterLines, goOffline, SMALL_MENU } from './orders.ts';
import type { Row } from './row.ts';
import { inputOf, middleOf, pause, Terminal, touch } from './terminal.ts';

const LINES = 20;
const SAVES = 21;

/** Runs in the page. Follows the application's writes to its orders, and repeats the last one raw when asked. */
async function watchWrites() {
  // A database of its own, so that the raw writes leave the application's orders alone.
  const opening = indexedDB.open('raw-writes');
  opening.onupgradeneeded = () => opening.result.createObjectStore('values');
  await new Promise((resolve) => (opening.onsuccess = resolve));

  const times = { fromTap: [] as number[], write: [] as number[], raw: [] as number[] };
  let tappedAt = 0;
  let openedAt = 0;
  let written: unknown;
  // `timeStamp` is when the tap arose, on the same clock as `performance.now()`, so a delay before
  // the page handles it counts too.
  addEventListener('click', ({ timeStamp }) => (tappedAt = timeStamp), true);
  const [database, store] = [IDBDatabase.prototype, IDBObjectStore.prototype];
  // Replaced on the prototype, so that it also catches connections which the application opened
  // earlier.
  database.transaction = new Proxy(Reflect.get(database, 'transaction'), {
    apply(begin, self, [table, mode, options]: Parameters<IDBDatabase['transaction']>) {
      const at = performance.now();
      const transaction = begin.call(self, table, mode, options);
      // Only a strict write to `orders` alone, named as a plain string, is timed; a list of tables
      // in an array passes through unmeasured.
      if (table !== 'orders' || mode !== 'readwrite' || options?.durability !== 'strict') return transaction;
      openedAt = at;
      transaction.addEventListener('complete', () => {
        times.write.push(performance.now() - openedAt);
        times.fromTap.push(performance.now() - tappedAt);
      });
      return transaction;
    },
  });
  store.put = new Proxy(Reflect.get(store, 'put'), {
    apply(put, self: IDBObjectStore, [value, key]: Parameters<IDBObjectStore['put']>) {
      // Keeps the last order put, so that the raw write carries the same data as the save before
      // it.
      if (self.name === 'orders') written = value;
      return put.call(self, value, key);
    },
  });

  async function writeRaw(): Promise<void> {
    const at = performance.now();
    const transaction = opening.result.transaction('values', 'readwrite', { durability: 'strict' });
    // The store has no key path, so a key must be given; the start time makes each write a new
    // record.
    transaction.objectStore('values').put(written, at);
    // The success of `put` would be too early: only `complete` tells that a strict transaction has
    // reached the disk.
    await new Promise((resolve) => (transaction.oncomplete = resolve));
    times.raw.push(performance.now() - at);
  }
  return { times, writeRaw };
}

export default (): Promise<Row[]> =>
  Terminal.use(SMALL_MENU, async ({ page }) => {
    await openOrderScreen(page);
    await goOffline(page);
    const input = await inputOf(page);
    // Looked up once, so that no search for the button comes between the rounds and their touches.
    const save = await middleOf(button(page.locator('order-action-buttons'), 'Save'));
    const watch = await page.evaluateHandle(watchWrites);

    for (let round = 0; round < SAVES; round++) {
      await enterLines(page, LINES);
      await pause(200);
      await touch(input, save);
      await pause(200);
      await lines(page).first().waitFor({ state: 'detached' });
      // Comes after the save, which has set `written`; before the first one there would be nothing
      // to repeat.
      await watch.evaluate(({ writeRaw }) => writeRaw());
    }
    const { fromTap, write, raw } = await watch.evaluate(({ times }) => times);
    // With a save split in two, or one that takes another path, the median would describe
    // something else.
    equal(write.length, SAVES, 'Each save must be one strict transaction.');
    return [
      {
        measured: `Durable save of ${LINES} lines on the device`,
        value: median(write),
        beside: 'a raw strict write',
        besideValue: median(raw),
        unit: 'ms',
        goal: 'within 1.5 x',
        met: median(write) <= 1.5 * median(raw),
      },
      { measured: 'From the tap on "Save" to the disk', value: median(fromTap), unit: 'ms' },
    ];
  });
