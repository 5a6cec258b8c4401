/*
 * Measures how long the dashboard's Overview tab takes to be painted once its last report reply is
 * in, as the median of five rounds. Each round goes to Revenue first, so that Overview has to be
 * opened anew, and sets up the watcher before the tap that it is to time.
 */
import { button } from '../e2e/steps.ts';
import { landOn, openFromMenu } from '../e2e/summary-steps.ts';
import { median } from './figures.ts';
import { paintedAt, watchFor } from './first-paint.ts';
import type { Row } from './row.ts';
import { pause, Terminal } from './terminal.ts';

const ROUNDS = 5;
const STANDS_MS = 300;

export default (): Promise<Row[]> =>
  Terminal.use(['--history', '400'], async ({ page, office }) => {
    await landOn(page, office, '0');
    await openFromMenu(page, 'Dashboard');

    const samples: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await page.getByRole('tab', { name: 'Revenue' }).tap();
      await button(page, 'Yearly').tap();
      await page.locator('revenue .selected', { hasText: /^\s*[A-Z][a-z]{2} / }).waitFor();
      await pause(400);
      // Drops the replies to the Revenue tab, so that the filter below finds later ones only.
      await page.evaluate(() => performance.clearResourceTimings());
      await page.evaluate(watchFor, 'overview .share-rows small');
      await page.getByRole('tab', { name: 'Overview' }).tap();
      const painted = await paintedAt(page);
      const answered = await page.evaluate(() =>
        (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
          .filter(({ name }) => name.includes('report/'))
          .map(({ responseEnd }) => responseEnd),
      );
      // Both times are by the page's clock: replies that end at 1000 and 1100 and a paint at 1250
      // give 150.
      samples.push(painted - Math.max(...answered));
    }
    const value = median(samples);
    const measured = 'The dashboard, after its last reply';
    return [{ measured, value, unit: 'ms', goal: `within ${STANDS_MS} ms`, met: value <= STANDS_MS }];
  });
