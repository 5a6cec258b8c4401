import { once } from 'node:events';
import {
  appendFileSync,
  cpSync,
  globSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { fileUnder } from '../back-office/core/files.ts';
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
  for (const file of Object.keys(files)) expect(await reachable(page, file), file).toBe(true);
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
  // As on a busy terminal: calls go out all the time, and the application registers its worker late.
  await page.addInitScript(async () => {
    setInterval(() => void fetch('/v53/static/torv/', { method: 'POST' }).catch(() => undefined), 50);
    await (await navigator.serviceWorker.ready).update();
  });
  await page.reload();
  await page.waitForEvent('load', INSTALL);
  expect(await staying.evaluate('import("/old-dialog.js").then((module) => module.default)')).toBe('old');

  // Had it been starting when the build took over, it would have missed the notice.
  const reloadedAgain = page.waitForEvent('load', INSTALL);
  await staying.evaluate(
    () =>
      new Promise<void>((resolve) => {
        new BroadcastChannel('sw-messages').onmessage = () => resolve();
        navigator.serviceWorker.controller!.postMessage('page-started');
      }),
  );
  await staying.close();
  await reloadedAgain;
  await expect.poll(() => page.evaluate(() => caches.keys())).toEqual([`veltra-web-${id}`]);
});

/** Like many servers, this one answers with the start page for what it doesn't have. */
async function servePlainly(site: string): Promise<string> {
  const server = createServer((request, response) => {
    const { type, bytes } = fileUnder(site, request.url!) ?? fileUnder(site, '/')!;
    response.writeHead(200, { 'content-type': type, 'cache-control': 'no-cache' }).end(bytes);
  });
  await once(server.listen(0, '127.0.0.1').unref(), 'listening');
  return `http://localhost:${(server.address() as AddressInfo).port}`;
}

test('a terminal stays on its build until the new one has been uploaded whole', async ({
  page,
  context,
  site,
}) => {
  stampCacheWorker(site);
  await page.clock.install();
  await page.goto(await servePlainly(site));
  await keptOffline(page);
  appendFileSync(join(site, 'logo.svg'), '<!-- new -->');
  const { id } = stampCacheWorker(site);

  const [mainScript] = globSync('main-*.js', { cwd: site });
  for (const missing of [mainScript, 'environment.js']) {
    const [there, away] = [join(site, missing), join(site, 'away')];
    renameSync(there, away);
    await page.reload();
    await page.waitForTimeout(3000);
    await page.reload();
    await expect(page.locator('page-login'), missing).toBeVisible();
    renameSync(away, there);
  }

  const isWhole = () =>
    page.evaluate(async () => {
      const { waiting, installing } = await navigator.serviceWorker.ready;
      return !installing && (!!waiting || (await caches.keys()).length === 1);
    });
  await expect(async () => {
    await page.clock.fastForward('01:00');
    await expect.poll(isWhole, { timeout: 10_000 }).toBe(true);
    expect(await page.evaluate(() => caches.keys())).toContain(`veltra-web-${id}`);
  }).toPass(INSTALL);

  // At the latest, the new build takes over when the terminal is started again.
  const address = page.url();
  await page.close();
  const restarted = await context.newPage();
  await restarted.goto(address);
  await expect(restarted.locator('page-login')).toBeVisible();
  await expect.poll(() => restarted.evaluate(() => caches.keys()), INSTALL).toEqual([`veltra-web-${id}`]);
});

test('a first visit keeps the application as soon as its server has all of it', async ({ page, site }) => {
  rmSync(join(site, 'cache-worker.js'));
  await page.clock.install();
  await page.goto(await servePlainly(site));
  await expect(page.locator('page-login')).toBeVisible();

  const [startScript] = globSync('start-*.js', { cwd: site });
  const startPage = fileUnder(site, '/')!.bytes.toString();
  renameSync(join(site, startScript), join(site, 'start-new.js'));
  writeFileSync(join(site, 'index.html'), startPage.replace(startScript, 'start-new.js'));
  stampCacheWorker(site);
  const reloaded = page.waitForEvent('load', INSTALL);
  await page.clock.fastForward('01:00');
  await keptOffline(page);
  await page.clock.fastForward('00:10');
  await reloaded;
  await expect(page.locator('script[src^="start-new"]')).toBeAttached();
});

test('settings that were edited on the server hold from the next start on', async ({ page, site }) => {
  stampCacheWorker(site);
  await firstVisit(page);
  appendFileSync(join(site, 'environment.js'), "globalThis.v = 'v54';");
  await page.reload();
  await expect.poll(() => page.evaluate('v').catch(() => ''), INSTALL).toBe('v54');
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
  // Others are being fetched ahead at the same time.
  const isWanted = (file: string) =>
    readFileSync(join(APP_DIR, file), 'utf8').includes('page-forgot-password');
  const script = globSync('chunk-*.js', { cwd: APP_DIR }).find(isWanted)!;
  await page.route(`**/${script}`, (route) => route.abort());
  await Promise.all([page.waitForEvent('requestfailed'), forgot.click()]);
  await page.unrouteAll();

  await forgot.click();
  await expect(page.locator('page-forgot-password')).toBeVisible();
  await page.close();
});
