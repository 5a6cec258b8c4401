import { expect, type Page } from '@playwright/test';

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
