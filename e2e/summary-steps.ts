/*
 * Steps for reaching a page and finding its parts: landOn goes in by the first page after sign-in,
 * openFromMenu by the side menu of an open page.
 */
import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';
import { button, setFirstPage, signIn } from './steps.ts';

export const summary = (page: Page): Locator => page.locator('page-ordersummary');
export const summaryRows = (page: Page): Locator => summary(page).locator('tbody tr');

export async function landOn(
  page: Page,
  office: BackOffice,
  op: string,
  username = 'manager',
): Promise<void> {
  // Set before signing in, which is what leads to it.
  await setFirstPage(office, username, op);
  await signIn(page, username, { outlet: 'Kitchen' });
}

/** Through the side menu, from any page that has one. */
export async function openFromMenu(page: Page, entry: string): Promise<void> {
  const opener = page.getByRole('button', { name: 'Menu', exact: true, disabled: false });
  // The page that is being left has one too.
  await expect(opener).toHaveCount(1);
  await opener.click();
  const menu = page.getByRole('navigation', { name: 'Menu' });
  await button(menu, entry).click();
  // A menu still sliding away could catch the next click.
  await expect(menu).toBeHidden();
}
