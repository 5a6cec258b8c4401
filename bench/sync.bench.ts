/*
 * Measures how long 2,000 orders saved offline take to reach the back office once the network
 * returns, beside plain requests. In each round one real order is saved and multiplied in the
 * page's database, and the application sends them all. The batches recorded on the way are then
 * sent again by a bare loop to a restarted office. Both sides thus send the same bodies, and what
 * differs is the work around them.
 */
import { equal } from 'node:assert/strict';
import type { Page, Request } from '@playwright/test';
import { openOrderScreen, save } from '../e2e/order-steps.ts';
import { TestTerminal } from '../back-office/core/test-terminal.ts';
import type { OrderRecord } from '../src/order/engine/order-record.ts';
import { median } from './figures.ts';
import { enterLines, goOffline, SMALL_MENU } from './orders.ts';
import type { Row } from './row.ts';
import { pause, Terminal } from './terminal.ts';

const ORDERS = 2000;
const LINES = 4;
const ROUNDS = 3;

/** Runs in the page. Makes `count` waiting orders of the one that is there, each with its own key, number and codes. */
async function multiplyOrder(count: number): Promise<void> {
  const result = <Value>(request: IDBRequest<Value>) =>
    new Promise<Value>((resolve) => (request.onsuccess = () => resolve(request.result)));
  // Opened without a version, which leaves the application's schema as it is. From here on only
  // requests of this transaction may be awaited: it commits by itself once it is idle, and a later
  // `put` would throw.
  const transaction = (await result(indexedDB.open('order'))).transaction('orders', 'readwrite');
  const store = transaction.objectStore('orders');
  const waiting = ((await result(store.getAll())) as OrderRecord[]).find((order) => order.unsynced);
  const text = JSON.stringify(waiting);
  // Runs on through all copies, so that no two share a code, and stays well below 2^53, up to
  // which whole numbers are exact.
  let code = 1e15;
  // Starts at 1 because the saved order is one of the `count`: 2,000 orders take 1,999 copies.
  for (let copy = 1; copy < count; copy++) {
    const order = JSON.parse(text, (key, value: unknown) =>
      key === 'hash_code' ? ++code : value,
    ) as OrderRecord;
    // Counts down from the saved key: `-7` would give `-8`, then `-9`.
    order.guestdata.guestunkid = String(Number(order.guestdata.guestunkid) - copy);
    order.guestdata.display_order_no += `-${copy}`;
    store.put(order, order.guestdata.guestunkid);
  }
  await new Promise((resolve) => (transaction.oncomplete = resolve));
}

const isPush = (request: Request) => request.url().endsWith('/sync/orders');
/**
 * `startTime` is wall-clock time and `responseEnd` counts from it, so the sum can be compared with
 * the `Date.now()` in `synchronise`.
 */
const endOf = (request: Request) => request.timing().startTime + request.timing().responseEnd;

/** Runs in the page: the batches one after the other, and nothing else. */
async function sendPlainly({ address, bodies, acid }: { address: string; bodies: string[]; acid: string }) {
  const start = performance.now();
  let acknowledged = 0;
  for (const body of bodies) {
    const reply = await fetch(address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', acid },
      body,
    });
    acknowledged += ((await reply.json()) as { saved_orders: unknown[] }).saved_orders.length;
  }
  return { acknowledged, time: performance.now() - start };
}

/** From the return of the network: until the last acknowledgement, and until the device has stored all results. */
async function synchronise(page: Page) {
  const pushes: Request[] = [];
  // Attached before the network returns, so that the first batch is not missed.
  page.context().on('requestfinished', (request) => isPush(request) && pushes.push(request));
  const start = Date.now();
  await page.context().setOffline(false);
  // The work must be seen to begin, or the next check might pass before the application has
  // started.
  await page.locator('header .sync .syncing').waitFor({ state: 'attached' });
  // Looks every 50 ms, so `stored` can be late by about as much.
  await page.waitForFunction(() => !document.querySelector('header .sync :is(.syncing, .count)'), null, {
    polling: 50,
    timeout: 120_000,
  });
  return {
    stored: Date.now() - start,
    acknowledged: Math.max(...pushes.map(endOf)) - start,
    batches: { address: pushes[0].url(), bodies: pushes.map((request) => request.postData() ?? '') },
  };
}

async function round({ page, office }: Terminal) {
  await openOrderScreen(page);
  await goOffline(page);
  await enterLines(page, LINES);
  await save(page);
  await page.evaluate(multiplyOrder, ORDERS);
  await pause(500);
  const { acknowledged, stored, batches } = await synchronise(page);

  // The peer too meets a back office that has just started, and sends from a page without the application.
  await page.goto('/logo.svg');
  await office.stop();
  await office.start();
  // Signs in only after the restart and outside the page, so the login is not part of the peer's
  // time.
  const peer = new TestTerminal();
  peer.url = office.url;
  await peer.login('manager');
  const plain = await page.evaluate(sendPlainly, { ...batches, acid: `Bearer ${peer.token}` });
  // If the office took fewer, the peer would have done less than the application and the
  // comparison would not hold.
  equal(plain.acknowledged, ORDERS);
  return { acknowledged, stored, plain: plain.time };
}

export default async function sync(): Promise<Row[]> {
  const rounds: Awaited<ReturnType<typeof round>>[] = [];
  while (rounds.length < ROUNDS) rounds.push(await Terminal.use(SMALL_MENU, round));
  const [acknowledged, stored, plain] = (['acknowledged', 'stored', 'plain'] as const).map((figure) =>
    median(rounds.map((one) => one[figure])),
  );
  // Speed is the inverse of time, so the application may take 1.25 times as long: 4,000 ms for the
  // plain requests and 5,000 ms for its own give exactly 0.8.
  return [
    {
      measured: '2,000 waiting orders until acknowledged',
      value: acknowledged,
      beside: 'plain requests',
      besideValue: plain,
      unit: 'ms',
      goal: '80 % of their speed',
      met: plain / acknowledged >= 0.8,
    },
    { measured: 'The same until read back and stored', value: stored, unit: 'ms' },
  ];
}
