/*
 * Measures how fast a picker of 5,000 rows opens and how much work each letter in its search
 * takes. The reply with the rate plans is replaced by generated rows before the order screen
 * opens, so the real screen works on a long list. One pass over the search texts yields both
 * figures: each opening is timed by itself, while the trace around the whole loop supplies the key
 * presses.
 */
import { dialog, openOrderScreen } from '../e2e/order-steps.ts';
import { button } from '../e2e/steps.ts';
import { FRAME_MS, median, percentile } from './figures.ts';
import { timeTap } from './first-paint.ts';
import { traceInput } from './input-trace.ts';
import type { Row } from './row.ts';
import { pause, Terminal } from './terminal.ts';

const ROWS = 5000;
const SEARCHES = ['plan 4999', 'plan 12', 'an 3721', 'plan 250', 'n 777'];
const OPENING_MS = 100;

/** The rate plans stand in for any long list: their picker is the one that every screen uses. */
export default (): Promise<Row[]> =>
  Terminal.use([], async ({ page }) => {
    const data = Array.from({ length: ROWS }, (_, row) => ({
      priceunkid: `${row + 1}`,
      pricename: `Plan ${row + 1}`,
    }));
    // Has to stand before the order screen opens, or a request made while it loads would get the
    // office's own plans.
    await page.route(/getRatePlan/, (route) =>
      route.fulfill({ json: { status: 'success', statusCode: 200, data } }),
    );
    await openOrderScreen(page);
    await button(page, 'Change rate plan').tap();

    const openings: number[] = [];
    const timings = await traceInput(page, async () => {
      for (const search of SEARCHES) {
        await pause(500);
        openings.push(await timeTap(page.getByRole('button', { name: /^Active rate/ }), '[role=option]'));
        await dialog(page).locator('input').focus();
        await page.keyboard.type(search, { delay: 80 });
        await page.getByRole('option').first().tap();
      }
    });
    // The traced stretch also holds the taps that open the list and choose a row, so only key
    // presses are kept.
    const letters = timings.filter(({ type }) => type === 'keypress').map(({ busy }) => busy);
    const [opening, letter] = [median(openings), percentile(letters, 0.95)];
    return [
      {
        measured: 'Opening a list of 5,000 rows',
        value: opening,
        unit: 'ms',
        goal: `within ${OPENING_MS} ms`,
        met: opening <= OPENING_MS,
      },
      {
        measured: 'Work for a letter in its search, 95 %',
        value: letter,
        beside: 'one frame',
        besideValue: FRAME_MS,
        unit: 'ms',
        goal: 'within it',
        met: letter <= FRAME_MS,
      },
    ];
  });
