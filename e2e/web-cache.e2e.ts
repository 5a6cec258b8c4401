import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { stampCacheWorker } from '../scripts/cache-worker.js';
import { APP_DIR } from './back-office.ts';
import { expect, test as base } from './fixtures.ts';
import { press, save, tapItem } from './order-steps.ts';
import { button, INSTALL, keptOffline } from './steps.ts';
import { landOn, openFromMenu } from './summary-steps.ts';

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
test.slow();

async function firstVisit(page: Page): Promise<void> {
  await page.goto('/');
  await keptOffline(page);
}

const lookForNewBuild = (page: Page) =>
  page.evaluate(async () => {
    await (await navigator.serviceWorker.ready).update();
  });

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
  await lookForNewBuild(page);
  await reloaded;
  expect(await staying.evaluate('import("/old-dialog.js").then((module) => module.default)')).toBe('old');

  await staying.close();
  await page.reload();
  await expect.poll(() => page.evaluate(() => caches.keys())).toEqual([`veltra-web-${id}`]);
});

test('a new build waits until a typed order is saved, and leaves its user on the page that he is on', async ({
  page,
  office,
  site,
}) => {
  await landOn(page, office, '0');
  await keptOffline(page);
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Salads', 'Greek salad');
  let loads = 0;
  page.on('load', () => loads++);
  writeFileSync(join(site, 'new-dialog.js'), 'export default "new"');
  const { id } = stampCacheWorker(site);
  await lookForNewBuild(page);
  await expect.poll(() => page.evaluate(() => caches.keys()), INSTALL).toContain(`veltra-web-${id}`);
  await page.waitForTimeout(6000);
  expect(loads).toBe(0);

  await save(page);
  await press(page, 'Close');
  await openFromMenu(page, 'Item lookup');
  await expect.poll(() => loads, INSTALL).toBe(1);
  await expect(page.locator('page-item-lookup')).toBeVisible(INSTALL);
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
