/*
 * Types six search words, twice over, into the item lookup of a large menu and holds the page's
 * work per letter against one frame. The figure is `busy` from the browser's trace: the work up to
 * the finished frame, without the wait for the screen.
 */
import { landOn, openFromMenu } from '../e2e/summary-steps.ts';
import { FRAME_MS, percentile } from './figures.ts';
import { traceInput } from './input-trace.ts';
import type { Row } from './row.ts';
import { LARGE_MENU, pause, Terminal } from './terminal.ts';

const WORDS = ['no. 99', 'chicken', 'salad no. 2', 'soup', 'lemon', 'xyz'];

export default (): Promise<Row[]> =>
  Terminal.use(LARGE_MENU, async ({ page, office }) => {
    await landOn(page, office, '0');
    await openFromMenu(page, 'Item lookup');
    await page.locator('.groups .group').last().tap();
    const search = page.getByRole('searchbox');
    await search.focus();
    await pause(1500);

    const timings = await traceInput(page, async () => {
      for (const word of [...WORDS, ...WORDS]) {
        for (const letter of word) {
          await page.keyboard.press(letter);
          await pause(90);
        }
        // `fill` sets the text without a keypress, so clearing the field adds no sample.
        await search.fill('');
        await pause(200);
      }
    });
    const letters = timings.filter(({ type }) => type === 'keypress').map(({ busy }) => busy);
    // The words have 36 characters, typed twice: of 72 samples the 69th smallest counts, and three
    // may be slower.
    const value = percentile(letters, 0.95);
    const measured = 'Work for a letter in the item lookup, 95 %';
    return [
      {
        measured,
        value,
        unit: 'ms',
        beside: 'one frame',
        besideValue: FRAME_MS,
        goal: 'within it',
        met: value <= FRAME_MS,
      },
    ];
  });
