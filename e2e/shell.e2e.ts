import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { answer, type Folio, foliosWith, menuSide, NO_HISTORY, press, save, tapItem } from './order-steps.ts';
import {
  button,
  DEMO_PASSWORD,
  dismissAlert,
  expectFirstPage,
  field,
  firstSync,
  keptOffline,
  setFirstPage,
  signIn,
  submitLogin,
  SYNC_PERIOD,
} from './steps.ts';
import { openFromMenu, summary } from './summary-steps.ts';

const PING_PERIOD = 31_000;

const loginPage = (page: Page) => page.locator('page-login');
const lockScreen = (page: Page) => page.getByRole('dialog', { name: 'Device is Lock' });
const calls = async (office: BackOffice, path: string) =>
  (await office.demo<unknown[]>(`requests?path=${path}`)).length;
const sideMenu = (page: Page) => page.getByRole('navigation', { name: 'Menu' });
const menuEntries = (page: Page) => sideMenu(page).locator('.choices button');
const syncStatus = (page: Page) => page.locator('header .sync');

/** The order screen has neither menu nor logout. */
async function leaveOrderScreen(page: Page): Promise<void> {
  await press(page, 'Close');
  await expect(menuSide(page)).toHaveCount(0);
}

async function logOut(page: Page): Promise<void> {
  await leaveOrderScreen(page);
  await logOutAs(page, 'Wren Okafor');
}

async function logOutAs(page: Page, name: string): Promise<void> {
  await button(page, name).click();
  await button(page.locator('user-action'), 'Log out').click();
  await answer(page, 'Log out');
}

async function openMenu(page: Page): Promise<void> {
  await button(page, 'Menu').click();
  await expect(sideMenu(page).getByRole('searchbox')).toBeInViewport({ ratio: 1 });
}

async function takeOrder(page: Page, item: string): Promise<void> {
  await tapItem(page, item);
  await save(page);
}

/** Signs in with the timers in the story's hand. */
async function signInAndSettle(page: Page, user: string): Promise<void> {
  await page.clock.install();
  await signIn(page, user);
  await firstSync(page);
}

test.use({ officeOptions: NO_HISTORY });
test.beforeEach(({ office }) => setFirstPage(office, 'waiter', '2'));

test.describe('in the browser build', () => {
  test.use({ platform: 'web' });

  test('logging out in one tab takes the others to the login page', async ({ page, context }) => {
    await signIn(page, 'auditor');
    const other = await context.newPage();
    await other.goto('/');
    await expectFirstPage(other);

    await logOutAs(other, 'Audrey Chen');

    await expect(loginPage(other)).toBeVisible();
    await page.bringToFront();
    await expect(loginPage(page)).toBeVisible();
  });
});

test('the day closed on the server: a warning and the logout at the next tick', async ({ page, office }) => {
  await signInAndSettle(page, 'waiter');
  await office.demo('table/outlet', { set: { workingdate: '2099-01-01' } });

  await page.clock.fastForward(SYNC_PERIOD);

  await expect(loginPage(page)).toBeVisible();
  await dismissAlert(page, 'Your auditor have performed the day close process');
  expect(await calls(office, 'appdevice/logout')).toBe(1);
});

test('an expired token ends the session, and the next login synchronises again', async ({ page, office }) => {
  await signInAndSettle(page, 'waiter');
  await office.demo('play', { as: 'token', do: 'end' });
  await page.clock.fastForward(SYNC_PERIOD);
  await expect(loginPage(page)).toBeVisible();
  await expect(page.getByText('Your session has ended.')).toBeVisible();

  await office.demo('requests', undefined, 'DELETE');
  await signIn(page, 'waiter');
  await expect.poll(() => calls(office, 'order/sync_list')).toBe(1);
});

test.describe(() => {
  test.use({ serviceWorkers: 'allow' });

  test('a deactivated device is locked, also after a restart without network, until it is released', async ({
    page,
    context,
    office,
  }) => {
    await signInAndSettle(page, 'waiter');
    await keptOffline(page);
    await office.demo('play', { as: 'device', do: 'block' });
    await page.clock.fastForward(SYNC_PERIOD);
    await expect(lockScreen(page)).toBeVisible();

    await context.setOffline(true);
    await page.reload();
    await expect(lockScreen(page)).toBeVisible();
    await context.setOffline(false);

    await office.demo('play', { as: 'device', do: 'allow' });
    await office.demo('requests', undefined, 'DELETE');
    // Anybody else would end the session.
    await field(lockScreen(page), 'Username').fill('waiter');
    await field(lockScreen(page), 'Password').fill(DEMO_PASSWORD);
    await button(lockScreen(page), 'Login').click();
    await expect(lockScreen(page)).toHaveCount(0);
    await expectFirstPage(page);
    await expect.poll(() => calls(office, 'order/sync_list')).toBeGreaterThan(0);
  });
});

test('a device that turns out blocked during the logout is locked, not left waiting', async ({
  page,
  office,
}) => {
  await signInAndSettle(page, 'waiter');
  await office.demo('play', { as: 'device', do: 'block' });

  await logOut(page);

  await expect(lockScreen(page)).toBeVisible();
  await expect(page.locator('.loader')).toHaveCount(0);
});

test.describe(() => {
  test.use({ serviceWorkers: 'allow' });

  test('a restart without network keeps the session and the unsent orders', async ({
    page,
    context,
    office,
  }) => {
    await office.demo('table/folio', undefined, 'DELETE');
    await signInAndSettle(page, 'waiter');
    await keptOffline(page);
    await context.setOffline(true);
    await expect(syncStatus(page)).toHaveAccessibleName(/offline/i);
    await takeOrder(page, 'Garlic bread');

    await page.reload();
    await expect(syncStatus(page)).toHaveAccessibleName(/offline, 1 /i);
    await takeOrder(page, 'Scotch egg');
    await expect(syncStatus(page)).toHaveAccessibleName(/offline, 2 /i);

    await context.setOffline(false);
    await page.clock.fastForward(PING_PERIOD);
    await expect(syncStatus(page)).not.toHaveAccessibleName(/\d/);
    for (const item of ['Garlic bread', 'Scotch egg']) expect(await foliosWith(office, item)).toHaveLength(1);
  });
});

test('a logout that cannot send an order keeps it for the next login', async ({ page, context, office }) => {
  await office.demo('table/folio', undefined, 'DELETE');
  await signInAndSettle(page, 'waiter');
  await context.setOffline(true);
  await expect(syncStatus(page)).toHaveAccessibleName(/offline/i);
  await takeOrder(page, 'Garlic bread');
  await office.demo('faults', { path: 'order/saveall', kind: 'http', status: 500, times: 99 });
  await context.setOffline(false);
  await expect(syncStatus(page)).toHaveAccessibleName(/: (Online|Own numbers), 1 /);

  await logOut(page);
  await expect(loginPage(page)).toBeVisible();
  await expect(page.getByText('1 order is kept on this device')).toBeVisible();
  expect(await foliosWith(office, 'Garlic bread')).toHaveLength(0);

  await office.demo('faults', undefined, 'DELETE');
  await signIn(page, 'waiter');
  await takeOrder(page, 'Scotch egg');
  await expect.poll(() => foliosWith(office, 'Garlic bread')).toHaveLength(1);
  const numbers = (await office.demo<Folio[]>('table/folio')).map(
    (folio) => folio.guestdata.display_order_no,
  );
  expect(new Set(numbers).size).toBe(2);
});

test('the menu follows the rights, finds an entry by typing and starts orders @phone', async ({ page }) => {
  await signIn(page, 'waiter');
  await leaveOrderScreen(page);
  await openMenu(page);
  await expect(button(sideMenu(page), 'Take away')).toBeVisible();
  await expect(button(sideMenu(page), 'No charge')).toHaveCount(0);
  await button(sideMenu(page), 'Take away').dblclick();
  await expect(menuSide(page)).toBeVisible();
  await logOut(page);

  await signIn(page, 'manager', { outlet: 'Kitchen' });
  await leaveOrderScreen(page);
  await openMenu(page);
  const search = sideMenu(page).getByRole('searchbox');
  await search.fill('pizza');
  await expect(sideMenu(page).getByRole('status')).toHaveText('Nothing found');
  await search.fill('NO CH');
  await expect(menuEntries(page)).toHaveText(['No charge']);
  await expect(sideMenu(page).getByRole('heading')).toHaveText(['Ordering']);
  await menuEntries(page).click();
  await expect(page.locator('order-information')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.locator('order-information')).toHaveCount(0);

  await openMenu(page);
  await expect(search).toHaveValue('');
});

test("the menu starts orders, and fetches a take-away user's menu anew", async ({ page, office }) => {
  await signIn(page, 'waiter');
  await leaveOrderScreen(page);
  await expect(summary(page)).toBeVisible();
  expect(await calls(office, 'frontservice/getFrontData')).toBe(1);

  await openFromMenu(page, 'Take away');

  await expect(menuSide(page).locator('.tile').first()).toBeVisible();
  expect(await calls(office, 'frontservice/getFrontData')).toBe(2);
});

test('a start whose guest form is cancelled lands on the order summary', async ({ page, office }) => {
  await office.demo('table/outlet', { set: { outletconfiglist: { takeaway: { guestname: '1' } } } });
  await submitLogin(page, 'waiter');
  await answer(page, 'Save');
  await expect(menuSide(page)).toBeVisible();

  await page.reload();
  await answer(page, 'Close');
  await expect(summary(page)).toBeVisible();
});

test('a user without a first page still has the menu and the logout', async ({ page, office }) => {
  await setFirstPage(office, 'waiter', '3');
  await signIn(page, 'waiter');
  await expect(page.getByRole('alert').filter({ hasText: 'Room Service' })).toBeVisible();
  await openMenu(page);
  await button(sideMenu(page), 'Take away').click();
  await logOut(page);
  await expect(loginPage(page)).toBeVisible();
});
