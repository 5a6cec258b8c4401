/*
 * Puts an unsaved order, or a purchase order, in the way of something that happens to the session:
 * an outlet change, a bad login link, an emptied storage, a device lock, an expired session, a
 * logout. Tabs from openTab share the browser context of the first page, so tabs of one origin
 * have the same localStorage and what happens in one can reach the others. The tests then look at
 * what the tabs show, at what is left under 'unsavedDirtyOrders', and at what the back office has
 * received.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { addLines, newDocument, openInventory } from './inventory-steps.ts';
import {
  foliosWith,
  lines,
  NO_HISTORY,
  openOrderScreen,
  pick,
  press,
  quickPay,
  tapItem,
} from './order-steps.ts';
import { openSettlement, payCash } from './settlement-steps.ts';
import { button, expectFirstPage, field, firstSync, logOut, signIn, stored, SYNC_PERIOD } from './steps.ts';
import { landOn, openFromMenu } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const SALAD = 'Greek salad';
/**
 * Playwright refuses to act on several matches; last() takes the one that comes latest in the
 * document.
 */
const loginPage = (page: Page) => page.locator('page-login').last();
const outletShown = (page: Page) => page.locator('.headbar').last();

/**
 * Taken from the page's own context on purpose: a new context would have a storage of its own, and
 * nothing would pass between the tabs.
 */
async function openTab(page: Page, address = '/'): Promise<Page> {
  const tab = await page.context().newPage();
  await tab.goto(address);
  return tab;
}

for (const platform of ['electron', 'web'] as const) {
  test.describe(`as ${platform}`, () => {
    test.use({ platform });

    test('an outlet change takes the other tab along, whose order waits for its own outlet', async ({
      page,
      office,
    }) => {
      await landOn(page, office, '0');
      const second = await openTab(page);
      await expectFirstPage(second);
      await openFromMenu(second, 'Take away');
      await tapItem(second, 'Salads', SALAD);
      await expect(lines(second)).toHaveCount(1);

      await page.bringToFront();
      await button(page.getByRole('banner'), 'Brindlecove Kitchen').click();
      await pick(page, 'Garden Bar');
      await expect(outletShown(page)).toContainText('Garden Bar');
      await expect(second.locator('page-ordersummary')).toBeVisible();
      await expect(outletShown(second)).toContainText('Garden Bar');
      // Leaving the order screen must not drop the order: the summary is on view, and the salad's
      // order is still stored, once.
      expect(await stored<object[]>(second, 'unsavedDirtyOrders')).toHaveLength(1);
    });

    test('a link with a bad key leaves the session and its order alone', async ({ page }) => {
      await openOrderScreen(page);
      await tapItem(page, 'Salads', SALAD);
      const visitor = await openTab(page, '/#/login/x');
      await expect(visitor.getByText('Invalid credentials')).toBeVisible({ timeout: 30_000 });
      await button(visitor, 'OK').click();
      await expectFirstPage(visitor);
      await page.bringToFront();
      await expect(lines(page)).toHaveCount(1);
      await quickPay(page);
    });
  });
}

test.describe('beside the back office', () => {
  test.use({ platform: 'web' });

  test('an order outlives a storage that its page has emptied', async ({ page }) => {
    await openOrderScreen(page);
    await tapItem(page, 'Salads', SALAD);
    // The order has to be in the storage before it is emptied, or the test would clear nothing.
    await expect.poll(() => stored<object[]>(page, 'unsavedDirtyOrders')).toHaveLength(1);
    const backOffice = await openTab(page, '/demo/table/folio');
    // The browser sends the storage event to the other documents of the origin, not to the one
    // that clears, so the terminal's tab learns of it from outside.
    await backOffice.evaluate(() => localStorage.clear());
    await expect(loginPage(page)).toBeVisible();
    await openOrderScreen(page);
    await expect(lines(page)).toHaveCount(1);
  });
});

test('a device that is released under an open settlement takes the money once', async ({ page, office }) => {
  // Installed before the application starts, so that its timers run on the clock that is moved
  // forward below.
  await page.clock.install();
  await openOrderScreen(page);
  await tapItem(page, 'Salads', SALAD);
  await openSettlement(page);
  await firstSync(page);
  await expect.poll(() => office.demo('play', { as: 'device', do: 'block' })).toHaveLength(1);
  const lock = page.locator('lock-screen');
  await page.clock.fastForward(SYNC_PERIOD);
  await expect(lock).toBeVisible();

  await office.demo('play', { as: 'device', do: 'allow' });
  await field(lock, 'Username').fill('manager');
  await field(lock, 'Password').fill('demo-pass');
  await button(lock, 'Login').click();
  await expect(lock).toHaveCount(0);
  // The settlement was opened before the lock came, and is paid without being opened again.
  await payCash(page);
  await expect(lines(page)).toHaveCount(0);
  const paid = async () => (await foliosWith(office, SALAD)).filter(({ state }) => state === 'settled');
  await expect.poll(paid).toHaveLength(1);
  // Nothing may stay behind that could be sent a second time.
  expect(await stored<object[]>(page, 'unsavedDirtyOrders')).toEqual([]);
});

test('a save in a session that has ended says where the order is, and nothing else', async ({
  page,
  office,
}) => {
  await openOrderScreen(page);
  await tapItem(page, 'Salads', SALAD);
  await office.demo('faults', { path: 'order/save', kind: 'reply', reply: 'no session' });
  await press(page, 'Save');
  await expect(page.getByText('Sign in again: the order is kept on this device.')).toBeVisible();
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await openOrderScreen(page);
  await expect(lines(page)).toHaveCount(1);
});

test.describe('with a purchase order typed in another tab', () => {
  test.use({ platform: 'web' });

  test('the end of the session asks nobody, and the next user has a tab of his own', async ({
    page,
    office,
  }) => {
    await openInventory(page, 'manager', { outlet: 'Central Store' });
    const second = await openTab(page);
    // The browser would ask in its own words, and the page would wait for the answer.
    const asked: string[] = [];
    // With a listener, Playwright no longer dismisses dialogs by itself, so it has to be there
    // before the logout to catch a question.
    second.on('dialog', (question) => asked.push(question.type()));
    await expect(second.locator('document-register')).toBeVisible();
    await newDocument(second);
    await addLines(second, ['Olive oil']);

    await page.bringToFront();
    await logOut(page);
    await expect(loginPage(second)).toBeVisible();
    await signIn(page, 'admin', { outlet: 'Garden Bar' });
    await expectFirstPage(second);
    await expect(outletShown(second)).toContainText('Garden Bar');
    expect(asked).toEqual([]);
    // The unsaved purchase order isn't sent on its owner's behalf either.
    expect(await office.demo('requests?path=purchaseorder/save')).toEqual([]);
  });
});
