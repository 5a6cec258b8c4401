import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { answer, NO_HISTORY } from './order-steps.ts';
import { onLoginPage } from './shift-steps.ts';
import { button, expectFirstPage, openUserMenu, signIn, submitLogin } from './steps.ts';

const loginPage = (page: Page) => page.locator('page-login').last();

async function openAnew(page: Page, address: string): Promise<void> {
  await page.goto('about:blank');
  await page.goto(address);
}

test.use({ officeOptions: NO_HISTORY });

test('after a logout the hand-over link signs nobody in', async ({ page, office }) => {
  await signIn(page, 'auditor');
  await openUserMenu(page);
  await button(page.locator('user-action'), 'Log out').click();
  await answer(page, 'Log out');
  await expect(loginPage(page)).toBeVisible();
  // The terminal then starts from its journal.
  await page.evaluate(() => localStorage.clear());

  await openAnew(page, '/#/login/switchToFront');
  await expect(button(page, 'Sign in by name')).toBeVisible();
  await expect(page.locator('.loader')).toHaveCount(0);
  expect(await office.demo('requests?path=authentication/switch')).toEqual([]);
  await signIn(page, 'auditor');
});

test('"Back To Login" after a cancelled guest form ends the session', async ({ page, office }) => {
  await office.demo('table/user', { where: { username: 'waiter' }, set: { multiMode: { op: '2' } } });
  const takeaway = { guestname: '1', guestinfoonsettlement: '0' };
  await office.demo('table/outlet', { set: { outletconfiglist: { takeaway } } });
  await submitLogin(page, 'waiter');
  await button(page.getByRole('dialog'), 'Close').click({ timeout: 30_000 });
  await button(page, 'Back To Login').click();
  await expect(loginPage(page)).toBeVisible();

  await page.reload();
  await onLoginPage(page);
});

test('a token that has expired by the next start brings the login page and no alert', async ({
  page,
  office,
}) => {
  await office.demo('table/user', { where: { username: 'waiter' }, set: { multiMode: { op: '2' } } });
  await signIn(page, 'waiter');
  const address = page.url();
  await page.goto('about:blank');
  await office.demo('play', { as: 'token', do: 'end' });
  await page.goto(address);
  await expect(page.getByText('Your session has ended.')).toBeVisible({ timeout: 30_000 });
  await expect(page.locator('ion-modal')).toHaveCount(0);
});

test.describe('in the browser build', () => {
  test.use({ platform: 'web' });

  test('the way back from the web back office keeps the session', async ({ page }) => {
    await signIn(page, 'admin');
    await openUserMenu(page);
    await page
      .locator('user-action')
      .getByRole('button', { name: /back ?office/i })
      .click();
    await page.getByRole('link', { name: 'Back to the point of sale' }).click();
    await expectFirstPage(page);
  });
});
