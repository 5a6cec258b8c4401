/*
 * Types words into the product search of a large menu and measures the work for each letter and
 * the time until it is on the screen. While the words are typed, a list of flags grows in step
 * with the key presses. Afterwards these flags pick from the trace the letters that really started
 * a search.
 */
import { equal } from 'node:assert/strict';
import { menuSide, openOrderScreen } from '../e2e/order-steps.ts';
import { FRAME_MS, median, percentile } from './figures.ts';
import { traceInput } from './input-trace.ts';
import type { Row } from './row.ts';
import { LARGE_MENU, pause, Terminal } from './terminal.ts';

/** The search begins with the third letter, so only that and the later ones count. "no. " matches everything. */
const SHORTEST_SEARCH = 3;
const WORDS = [
  'garlic bre',
  'no. 4711',
  'chicken',
  'ice cream',
  'g1234',
  'salad no. 2',
  'soup',
  'lemon',
  'xyz',
];
const ROUNDS = 2;
const PAUSE_MS = 90;

export default (): Promise<Row[]> =>
  Terminal.use(LARGE_MENU, async ({ page }) => {
    await openOrderScreen(page);
    await menuSide(page).getByRole('searchbox').focus();
    // Lets the work of opening the screen die down before the trace begins.
    await pause(1500);

    const searches: boolean[] = [];
    const timings = await traceInput(page, async () => {
      for (const word of Array.from({ length: ROUNDS }, () => WORDS).flat()) {
        for (const [index, letter] of word.split('').entries()) {
          // One flag for each key press, in the order of typing: `soup` gives false, false, true,
          // true. The count starts anew with each word, which holds only if Escape has emptied the
          // field.
          searches.push(index + 1 >= SHORTEST_SEARCH);
          await page.keyboard.press(letter);
          await pause(PAUSE_MS);
        }
        await page.keyboard.press('Escape');
        await pause(PAUSE_MS);
      }
    });
    const letters = timings.filter(({ type }) => type === 'keypress');
    // Flags and trace are matched by position, so one press too many or too few would shift all
    // that follow.
    equal(letters.length, searches.length);

    const searching = letters.filter((_, index) => searches[index]);
    const [busy, shown] = (['busy', 'shown'] as const).map((figure) =>
      searching.map((letter) => letter[figure]),
    );
    const p95 = percentile(busy, 0.95);
    const beside = { unit: 'ms', beside: 'one frame', besideValue: FRAME_MS };
    return [
      {
        measured: `Work for a letter in the search, median of ${busy.length}`,
        value: median(busy),
        ...beside,
      },
      { measured: 'Work for a letter, 95 %', value: p95, ...beside, goal: 'within it', met: p95 <= FRAME_MS },
      { measured: 'Letter until on the screen, 95 %', value: percentile(shown, 0.95), unit: 'ms' },
    ];
  });
