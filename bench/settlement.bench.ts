/*
 * Measures how long the settlement takes to open on an order of 50 lines. The same order is opened
 * and closed eleven times, and each tap waits until the dialogs before it are gone and the screen
 * has come to rest. The first opening stays in the median, which it hardly moves, and is also
 * shown by itself.
 */
import { answer, dialogsClosed, openOrderScreen } from '../e2e/order-steps.ts';
import { button } from '../e2e/steps.ts';
import { median } from './figures.ts';
import { timeTap } from './first-paint.ts';
import { enterLines, SMALL_MENU } from './orders.ts';
import type { Row } from './row.ts';
import { pause, Terminal } from './terminal.ts';

const LINES = 50;
const OPENINGS = 11;
const OPENING_MS = 100;

export default (): Promise<Row[]> =>
  Terminal.use(SMALL_MENU, async ({ page }) => {
    await openOrderScreen(page);
    await enterLines(page, LINES);
    const settle = button(page.locator('order-action-buttons'), 'Settle');
    const times: number[] = [];
    while (times.length < OPENINGS) {
      await pause(500);
      times.push(await timeTap(settle, 'settlement .keypad button'));
      await answer(page, 'Close');
      await dialogsClosed(page);
    }
    return [
      {
        measured: `Opening the settlement on ${LINES} lines`,
        value: median(times),
        unit: 'ms',
        goal: `within ${OPENING_MS} ms`,
        met: median(times) <= OPENING_MS,
      },
      { measured: 'The first time after a start', value: times[0], unit: 'ms' },
    ];
  });
