import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { stampCacheWorker } from '../scripts/cache-worker.js';
import { APP_DIR } from './back-office.ts';
import { expect, test as base } from './fixtures.ts';
import { button, INSTALL, keptOffline } from './steps.ts';

/** The back office serves a copy of the application, which a story may replace with a new build. */
const test = base.extend<{ site: string }>({
  site: async ({ platform }, use) => {
    const site = mkdtempSync(join(tmpdir(), `pos-${platform}-`));
    cpSync(APP_DIR, site, { recursive: true });
    await use(site);
    rmSync(site, { recursive: true });
  },
  officeOptions: ({ site }, use) => use(['--app', site]),
});

test.use({ serviceWorkers: 'allow' });

async function firstVisit(page: Page): Promise<void> {
  await page.goto('/');
  await keptOffline(page);
}

const reachable = (page: Page, file: string) =>
  page.evaluate(
    (address) =>
      fetch(address).then(
        ({ ok }) => ok,
        () => false,
      ),
    file,
  );

test('after one visit the whole application is there without the server', async ({ page, office, site }) => {
  const { files } = stampCacheWorker(site);
  let loads = 0;
  page.on('load', () => loads++);
  await firstVisit(page);
  expect(await reachable(page, '/demo/requests')).toBe(true);

  await office.stop();
  await page.goto('/?from=bookmark');

  await expect(page.locator('page-login')).toBeVisible();
  for (const file of files) expect(await reachable(page, file), file).toBe(true);
  expect(await reachable(page, '/demo/requests')).toBe(false);
  expect(loads).toBe(2);
});

test('a new build reloads the page; one that stays keeps its own files', async ({ page, context, site }) => {
  writeFileSync(join(site, 'old-dialog.js'), 'export default "old"');
  stampCacheWorker(site);
  await firstVisit(page);
  const staying = await context.newPage();
  await staying.goto('/logo.svg');

  rmSync(join(site, 'old-dialog.js'));
  const { id } = stampCacheWorker(site);
  const reloaded = page.waitForEvent('load', INSTALL);
  await page.evaluate(async () => void (await navigator.serviceWorker.ready).update());
  await reloaded;
  expect(await staying.evaluate('import("/old-dialog.js").then((module) => module.default)')).toBe('old');

  await staying.close();
  await page.reload();
  await expect.poll(() => page.evaluate(() => caches.keys())).toEqual([`veltra-web-${id}`]);
});

test('a script that the network has lost is fetched again when it is next wanted', async ({
  browser,
  office,
}) => {
  const page = await browser.newPage({ serviceWorkers: 'block' });
  await page.goto(office.url);
  const forgot = button(page, 'Forgot Password ?');
  await expect(forgot).toBeVisible();
  await page.route('**/chunk-*.js', (route) => route.abort());
  await Promise.all([page.waitForEvent('requestfailed'), forgot.click()]);
  await page.unrouteAll();

  await forgot.click();
  await expect(page.locator('page-forgot-password')).toBeVisible();
  await page.close();
});
