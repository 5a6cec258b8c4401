import { gzipSync } from 'node:zlib';
import { expect, test } from './fixtures.ts';
import { field } from './steps.ts';

const BUDGET = 350_000;
const COUNTED = ['document', 'script', 'stylesheet', 'font'];

test('the login page can be used after less than 350 KB', async ({ page }, testInfo) => {
  // Long timers are the preloads; without them, all that is fetched is what the page needs.
  await page.addInitScript(() => {
    const schedule = window.setTimeout.bind(window);
    Object.assign(window, {
      setTimeout: (work: () => void, ms = 0, ...values: unknown[]) =>
        ms < 1000 ? schedule(work, ms, ...values) : 0,
    });
  });
  const sizes = new Map<string, Promise<number>>();
  page.on('response', (response) => {
    if (!COUNTED.includes(response.request().resourceType())) return;
    sizes.set(
      response.url(),
      response.body().then((body) => gzipSync(body).length),
    );
  });

  await page.goto('/');
  await expect(field(page, 'User Name')).toBeEditable();
  await page.evaluate(() => document.fonts.ready);

  const files = [...sizes.keys()];
  const total = (await Promise.all(sizes.values())).reduce((sum, size) => sum + size);
  testInfo.annotations.push({ type: 'size', description: `${total} bytes in ${files.length} files` });
  expect(files.join(' ')).toMatch(/main-.*\.js/);
  expect(total).toBeLessThan(BUDGET);
});
