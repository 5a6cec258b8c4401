import type { Page } from '@playwright/test';
import { lines } from '../e2e/order-steps.ts';
import { field, keptOffline } from '../e2e/steps.ts';

/** Enough generated products for `enterLines`. */
export const SMALL_MENU = ['--products', '200'];
const FIRST_CODE = 101;

/** Puts so many different generated products on an empty order, by their item codes. */
export async function enterLines(page: Page, count: number): Promise<void> {
  const codes = Array.from({ length: count }, (_, index) => `G${FIRST_CODE + index}`);
  await field(page, 'Item code').evaluate(async (input: HTMLInputElement, codes) => {
    for (const code of codes) {
      input.value = code;
      input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
      await new Promise((resolve) => setTimeout(resolve));
    }
  }, codes);
  await lines(page)
    .nth(count - 1)
    .waitFor();
}

/** Cuts the network, and waits until the header says so. */
export async function goOffline(page: Page): Promise<void> {
  await keptOffline(page);
  await page.context().setOffline(true);
  await page.locator('header .sync', { hasText: 'Offline' }).waitFor();
}
