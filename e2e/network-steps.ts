import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';
import { press } from './order-steps.ts';

const BACK_OFFICE = /index\.php|torv/;

/** By the cloud in the header. There may still be something that has to go up. */
const expectOnline = (page: Page, online: boolean, timeout = 30_000): Promise<void> =>
  expect(page.locator('.headbar .sync').last()).toHaveAccessibleName(online ? /Online/ : /Offline/, {
    timeout,
  });

/** The terminal's whole network goes or comes: without it, not even a printer can be reached. */
export async function setNetwork(page: Page, online: boolean): Promise<void> {
  await page.context().setOffline(!online);
  await expectOnline(page, online);
}

/** The line to the back office is cut; printers and the other terminals are on the local network. */
export async function cutLine(page: Page): Promise<void> {
  await page.context().route(BACK_OFFICE, (route) => route.abort());
  await expect(async () => {
    // Nobody listens in the first seconds after a start.
    await page.evaluate(() => dispatchEvent(new Event('offline')));
    await expectOnline(page, false, 1000);
  }).toPass();
}

export async function mendLine(page: Page): Promise<void> {
  await page.context().unroute(BACK_OFFICE);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expectOnline(page, true);
}

/** As soon as the order has left the screen: its prints start a moment later, and one that is cut off comes out twice. */
export async function reloadOnceSaved(page: Page): Promise<void> {
  await page.waitForFunction(() => !document.querySelector('order-detail .order-line'));
  await page.reload();
}

export const isSave = (body: string): boolean => /order\\?\/save/.test(body);

/** Saves, lets the request arrive, and reloads before the application has its answer. */
export async function killDuring(
  page: Page,
  office: BackOffice,
  isIt: (body: string, url: string) => boolean,
  start = () => press(page, 'Save'),
): Promise<void> {
  let arrived = false;
  await page.route('**/*', async (route) => {
    if (arrived || !isIt(route.request().postData() ?? '', route.request().url())) return route.fallback();
    await route.fetch({ headers: { ...route.request().headers(), origin: office.url } });
    arrived = true;
  });
  await start();
  await expect.poll(() => arrived).toBe(true);
  await page.reload();
}
