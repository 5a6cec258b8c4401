/*
 * Times two things on the table floor: how soon a full house is painted after the reply, and how
 * soon an order saved on one terminal shows on another. Each has a terminal of its own and returns
 * five samples, whose median is held against the goal. The first puts made-up orders in place of
 * the real reply; the second has two pages work with the same office.
 */
import { onFloor, openFloor, seat } from '../e2e/floor-steps.ts';
import { press, tapItem } from '../e2e/order-steps.ts';
import { button } from '../e2e/steps.ts';
import { median } from './figures.ts';
import { paintedAt, repliedAt, watchFor } from './first-paint.ts';
import { type Row, within } from './row.ts';
import { pause, SCREEN, Terminal } from './terminal.ts';

const [TABLES, BUSY_TABLES, ROUNDS] = [200, 150, 5];
const [DRAWING_MS, SPREADING_MS] = [100, 500];
const ORDERS_PATH = /gettableguestlist/;

/** Two orders on each busy table. */
function fullHouse(): object {
  // Half an hour before now, in whole seconds since 1970.
  const guestunkid = String(Math.floor(Date.now() / 1000) - 1800);
  const card = { foliounkid: '1', guestunkid, pax: 4, hold: 1, due: '50.00' };
  const entries = Array.from(
    { length: BUSY_TABLES },
    (_, id) => [`t${id}`, { guestdata: [card, card] }] as const,
  );
  return Object.fromEntries(entries);
}

/** From the reply's last byte until the tiles are painted; each time all were free before. */
async function drawing({ page, office }: Terminal): Promise<number[]> {
  const tablelist = Array.from({ length: TABLES }, (_, id) => ({
    tableunkid: `t${id}`,
    table_name: `${id + 1}`,
  }));
  await office.demo('table/floor', { where: { floor_name: 'Dining room' }, set: { tablelist } });
  // The route below reads this variable at each request, so `reload` can switch between a full
  // floor and an empty one.
  let data = {};
  await page.route(ORDERS_PATH, (route) => route.fulfill({ json: { status: 'Success', data } }));
  await openFloor(page, office, 'manager');
  // The data is set before the tap, so that the request which follows is answered with it.
  const reload = async (orders: object) => {
    data = orders;
    await pause(500);
    await button(page, 'Dining room').tap();
  };

  const samples = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.evaluate(watchFor, '.table-tile.busy');
    await page.evaluate(() => performance.clearResourceTimings());
    await reload(fullHouse());
    // `repliedAt` looks for plain text in the address; the pattern has no special characters, so
    // its source will do.
    samples.push((await paintedAt(page)) - (await repliedAt(page, ORDERS_PATH.source)));
    await reload({});
    // Busy tiles left over would satisfy the next round's watcher at the first change in the page,
    // before the new reply.
    await page.locator('.table-tile.busy').first().waitFor({ state: 'detached' });
  }
  return samples;
}

/** From the tap on "Save" until the other terminal has painted the table as busy. */
async function spreading({ page, office, browser }: Terminal): Promise<number[]> {
  // A page opened from the browser itself gets its own context, so this terminal shares no cookies
  // or storage with the first.
  const other = await browser.browser()!.newPage({ ...SCREEN, baseURL: office.url });
  await openFloor(page, office, 'waiter');
  await openFloor(other, office, 'manager');

  const samples = [];
  // A new table for each round: one saved earlier could already match the busy selector.
  for (let table = 1; table <= ROUNDS; table++) {
    await seat(page, `${table}`);
    await tapItem(page, 'Garlic bread');
    await pause(500);
    await other.evaluate(watchFor, `.table-tile.busy[aria-label="${table}"]`);
    // The promise is wrapped in an object so that `evaluateHandle` returns at once; waiting for it
    // here would hold up the very tap that resolves it.
    const tap = await page.evaluateHandle(() => ({
      at: new Promise<number>((resolve) => addEventListener('click', () => resolve(Date.now()), true)),
    }));
    await press(page, 'Save');
    // Each page's clock starts at its own `timeOrigin`. Adding that gives wall-clock time, which
    // can be compared with `Date.now()` from the other page.
    const painted = await other.evaluate(async () => performance.timeOrigin + (await globalThis.paintedAt));
    samples.push(painted - (await tap.evaluate(({ at }) => at)));
    await onFloor(page);
  }
  return samples;
}

export default async (): Promise<Row[]> => [
  within('200 tables with 300 orders, after the reply', median(await Terminal.use([], drawing)), DRAWING_MS),
  within('A save, until another floor shows it', median(await Terminal.use([], spreading)), SPREADING_MS),
];
