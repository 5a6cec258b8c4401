/*
 * Measures how long a tick takes to show in a summary of 2,000 orders. The office's own reply is
 * fetched and stretched to that length, so the rows keep their real shape. Ten rows are ticked one
 * after another, and the earlier ticks stay.
 */
import { landOn, summaryRows } from '../e2e/summary-steps.ts';
import { percentile } from './figures.ts';
import { timeTap } from './first-paint.ts';
import type { Row } from './row.ts';
import { pause, Terminal } from './terminal.ts';

const ROWS = 2000;
const TICKS = 10;
const TICK_MS = 50;

export default (): Promise<Row[]> =>
  Terminal.use([], async ({ page, office }) => {
    // Matches the slash as it is or percent-encoded.
    await page.route(/order(\/|%2F)list/, async (route) => {
      const { list } = (await (await route.fetch()).json()) as { list: object[] };
      const rows = Array.from({ length: ROWS }, (_, row) => ({
        ...list[row % list.length],
        foliounkid: `${row}`,
        display_order_no: `B-${row}`,
      }));
      await route.fulfill({ json: { status: 'success', statusCode: 200, list: rows, count: ROWS } });
    });
    await landOn(page, office, '0');

    const ticks: number[] = [];
    for (let row = 0; row < TICKS; row++) {
      await pause(400);
      const box = summaryRows(page).nth(row).getByRole('checkbox');
      // `nth` counts from 0 but `nth-child` from 1, so row 0 waits for child 1.
      ticks.push(await timeTap(box, `tbody tr.selected:nth-child(${row + 1})`));
    }
    const value = percentile(ticks, 0.95);
    const measured = 'A tick among 2,000 orders, 95 %';
    return [{ measured, value, unit: 'ms', goal: `within ${TICK_MS} ms`, met: value <= TICK_MS }];
  });
