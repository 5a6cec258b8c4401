/*
 * Measures a start without a network, from the navigation until the tiles are painted and a first
 * tap is handled, beside an empty frame. Both pages are loaded while their servers run, until they
 * are kept offline. Then the servers stop, so each measured start lives on what the browser has
 * stored. Every start gets a restarted browser, first at full speed and then with the processor
 * slowed down.
 */
import type { Page } from '@playwright/test';
import { BackOffice } from '../e2e/back-office.ts';
import { lines, openOrderScreen } from '../e2e/order-steps.ts';
import { keptOffline } from '../e2e/steps.ts';
import { emptyFrame } from './builds.ts';
import { median } from './figures.ts';
import { paintedAt, TILE, watchFor } from './first-paint.ts';
import type { Row } from './row.ts';
import { inputOf, LARGE_MENU, middleOf, pause, type Point, Terminal } from './terminal.ts';

const ROUNDS = 5;
/** For the browser's own start to be over. */
const SETTLE_MS = 400;

/** In a browser that has just been started, from the navigation until `selector` is painted. */
async function start(
  terminal: Terminal,
  address: string,
  selector: string,
  slowdown: number,
): Promise<number> {
  await terminal.restart();
  const { page } = terminal;
  // Must come before `goto`, so that the watcher is in place before the page's own scripts run.
  await page.addInitScript(watchFor, selector);
  await (await inputOf(page)).send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  await pause(SETTLE_MS);
  // Does not wait for the page to load, since the end of the measurement comes from `paintedAt`.
  await page.goto(address, { waitUntil: 'commit' });
  return paintedAt(page);
}

/** Taps a tile at once and takes the line off again; gives the time for which the tap had to wait for the page. */
async function firstTap(page: Page, tile: Point): Promise<number> {
  // The promise is wrapped in an object because `evaluateHandle` would otherwise wait for it, and
  // the tap that resolves it comes only afterwards.
  const asked = await page.evaluateHandle(() => ({
    wait: new Promise<number>((resolve) =>
      addEventListener('click', ({ timeStamp }) => resolve(performance.now() - timeStamp), { capture: true }),
    ),
  }));
  await page.touchscreen.tap(tile.x, tile.y);
  const wait = await asked.evaluate(({ wait }) => wait);
  await lines(page).getByRole('button').first().dispatchEvent('click');
  await lines(page).waitFor({ state: 'detached' });
  return wait;
}

export default function offlineStart(): Promise<Row[]> {
  // Made outside the callback, so that the `finally` at the end can stop it even when a step
  // fails.
  const frameServer = new BackOffice(['--seed', 'empty'], emptyFrame());
  return Terminal.use(LARGE_MENU, async (terminal) => {
    await frameServer.start();
    await openOrderScreen(terminal.page);
    // Found once in advance, so that in a measured start no search for the tile delays the tap.
    const tile = await middleOf(terminal.page.locator(TILE).first());
    await keptOffline(terminal.page);
    await terminal.page.goto(frameServer.url);
    await keptOffline(terminal.page);
    await Promise.all([terminal.office.stop(), frameServer.stop()]);

    const rows: Row[] = [];
    for (const slowdown of [1, 4]) {
      const [own, peer]: number[][] = [[], []];
      for (let round = 0; round < ROUNDS; round++) {
        peer.push(await start(terminal, frameServer.url, '#frame', slowdown));
        // Tiles that are painted before the page can react gain nothing: 600 ms to the paint and
        // 150 ms of waiting count as 750.
        own.push((await start(terminal, '/', TILE, slowdown)) + (await firstTap(terminal.page, tile)));
      }
      rows.push({
        measured: `Start without network${slowdown > 1 ? `, processor ${slowdown} x slower` : ''}`,
        value: median(own),
        beside: 'the empty frame',
        besideValue: median(peer),
        unit: 'ms',
        goal: 'within 2 x',
        met: median(own) <= 2 * median(peer),
      });
    }
    return rows;
  }).finally(() => frameServer.stop());
}
