/*
 * Measures how long a tap on a menu tile takes to show its line and total, on a large menu with an
 * order that is already long. A page with nothing but a button is tapped in turn with the order
 * page, so both sets of times come from the same stretch of the same run. One input trace covers
 * both pages and is split by frame id afterwards. The line count is checked in each round and the
 * answered taps at the end, before the rows are built.
 */
import { equal } from 'node:assert/strict';
import type { Page } from '@playwright/test';
import { menuSide, openOrderScreen } from '../e2e/order-steps.ts';
import { median, percentile } from './figures.ts';
import { countAnswers, frameOf, traceInput } from './input-trace.ts';
import { enterLines } from './orders.ts';
import type { Row } from './row.ts';
import { inputOf, LARGE_MENU, middleOf, pause, SCREEN, Terminal, touch } from './terminal.ts';

const LINES = 50;
const TILES = 10;
const ROUNDS = 6;
/**
 * Six rounds of ten tiles, each tapped twice, make 120 taps on each page.
 */
const TAPS = ROUNDS * TILES * 2;
/** With the finger's own time and the other page's turn, three to four taps a second on each page. */
const PAUSE_MS = 70;

const BARE_PAGE = `<meta name="viewport" content="width=device-width">
  <button style="width: 160px; height: 96px" onclick="this.textContent++">0</button>`;

async function fillOrder(page: Page): Promise<void> {
  await enterLines(page, LINES);
  // A generated group: a full page of plain items, each of which gets its tick with its line.
  await menuSide(page).getByRole('button', { name: 'Starters 1', exact: true }).click();
}

/**
 * Puts the order back to its first 50 lines, so that the first tap of the next round adds a line
 * again.
 */
async function removeAddedLines(page: Page): Promise<void> {
  await page.evaluate(async (kept) => {
    for (const line of [...document.querySelectorAll('.order-line')].slice(kept)) {
      line.querySelector('button')?.click();
      await new Promise(requestAnimationFrame);
    }
  }, LINES);
  await pause(300);
}

export default (): Promise<Row[]> =>
  Terminal.use(LARGE_MENU, async ({ page, browser }) => {
    await openOrderScreen(page);
    await fillOrder(page);
    // Measured once, before the trace starts, so the tiles must keep their places while lines come
    // and go.
    const tiles = await Promise.all(
      Array.from({ length: TILES }, (_, index) => middleOf(menuSide(page).locator('.tile').nth(index))),
    );
    // In a window of its own: a tab in the background draws no frames.
    const bare = await browser.browser()!.newPage(SCREEN);
    await bare.setContent(BARE_PAGE);
    const button = await middleOf(bare.getByRole('button'));
    const [onPage, onBare] = await Promise.all([page, bare].map(inputOf));
    const answers = await countAnswers(page, 'click', '.total.grand');

    await pause(1500);
    const timings = await traceInput(page, async () => {
      for (let round = 0; round < ROUNDS; round++) {
        // The first tap on each tile adds a line, the second raises its quantity.
        for (const tile of [...tiles, ...tiles]) {
          await touch(onPage, tile);
          await pause(PAUSE_MS);
          await touch(onBare, button);
          await pause(PAUSE_MS);
        }
        // The second tap must not add a line, so 20 taps leave 50 + 10 = 60 lines.
        equal(await page.evaluate(() => document.querySelectorAll('.order-line').length), LINES + TILES);
        await removeAddedLines(page);
      }
    });
    equal(await answers(), TAPS, 'Not every tap had its total in the very next frame.');

    const [own, peer] = (await Promise.all([page, bare].map(frameOf))).map((id) =>
      timings.filter(({ type, frame }) => type === 'click' && frame === id).map(({ shown }) => shown),
    );
    equal(own.length, TAPS);
    const beside = { unit: 'ms', beside: 'a bare button' };
    // With 20 ms for the bare button, the order page may take up to 25 ms.
    const [p95, peer95] = [percentile(own, 0.95), percentile(peer, 0.95)];
    return [
      {
        measured: `Tap to line and total, median of ${TAPS}`,
        value: median(own),
        besideValue: median(peer),
        ...beside,
      },
      {
        measured: 'Tap to line and total, 95 %',
        value: p95,
        besideValue: peer95,
        ...beside,
        goal: 'within 1.25 x',
        met: p95 <= 1.25 * peer95,
      },
      {
        measured: 'Tap to line and total, slowest',
        value: Math.max(...own),
        besideValue: Math.max(...peer),
        ...beside,
        goal: 'within 50 ms',
        met: Math.max(...own) <= 50,
      },
    ];
  });
