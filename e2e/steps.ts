import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';

export const DEMO_COMPANY = '10001';
export const DEMO_PASSWORD = 'demo-pass';

export interface SignInOptions {
  password?: string;
  /** For users who have a choice, by a part of the name; when left out, the last one used or else the first. */
  outlet?: string;
  terminal?: string;
  /** In a house with peripherals, a new device becomes a terminal of this name, without any printer. */
  newTerminal?: string;
}

const ENTRY_PAGES = 'page-login, page-shift-start, page-terminal-outlet';

export const button = (scope: Page | Locator, name: string): Locator =>
  scope.getByRole('button', { name, exact: true });

export const field = (scope: Page | Locator, name: string): Locator =>
  scope.getByRole('textbox', { name, exact: true });

/** Fills the name form of the login page; opens the application first if the page is still blank. */
export async function fillLogin(page: Page, user: string, password = DEMO_PASSWORD): Promise<void> {
  if (page.url() === 'about:blank') await page.goto('/');
  const byName = button(page, 'Sign in by name');
  await expect(byName.or(field(page, 'User Name')).first()).toBeVisible();
  if (await byName.isVisible()) await byName.click();
  await field(page, 'User Name').fill(user);
  await field(page, 'Password').fill(password);
  await field(page, 'Restaurant code').fill(DEMO_COMPANY);
}

export async function submitLogin(page: Page, user: string, password?: string): Promise<void> {
  await fillLogin(page, user, password);
  await field(page, 'Restaurant code').press('Enter');
}

/** Through the real screens, shift and outlet choice included, until the first page stands. */
export async function signIn(page: Page, user = 'manager', options: SignInOptions = {}): Promise<void> {
  await submitLogin(page, user, options.password);
  const shift = page.getByRole('button', { name: /^(Start\S* new\S* shift|Continue)\S*$/i });
  const enter = page.getByRole('button', { name: /^Get\S* me\S* in\S*$/ });
  const name = field(page, 'Terminal name');
  const next = enter.or(name).or(firstPage(page));
  await expect(shift.or(next).first()).toBeVisible();
  if (await shift.isVisible()) {
    await shift.click();
    await expect(next.first()).toBeVisible();
  }
  if (await enter.isVisible()) {
    await choose(page, 'Outlet', options.outlet);
    await choose(page, 'Terminal', options.terminal);
    await enter.click();
  }
  if (options.newTerminal) {
    await expect(name.or(firstPage(page)).first()).toBeVisible();
    if (await name.isVisible()) {
      await name.fill(options.newTerminal);
      await button(page, 'Save').click();
    }
  }
  await expectFirstPage(page);
  // Offline, a new device numbers its orders only if it has been registered, which follows the first page.
  const isRegistered = "globalThis.PLATFORM !== 'electron' || 'appSetting' in localStorage";
  await expect.poll(() => page.evaluate(isRegistered)).toBe(true);
}

export async function expectFirstPage(page: Page): Promise<void> {
  await expect(firstPage(page)).toBeVisible();
  await expect(page.locator(ENTRY_PAGES)).toHaveCount(0);
  await expect(page.locator('.loader')).toHaveCount(0);
}

/** Reloads, and waits until the first page stands again: a start takes longer than the step that follows it may. */
export async function restart(page: Page): Promise<void> {
  await page.reload();
  await expectFirstPage(page);
}

/** What failed to load is there now. "Try again" may have gone: the page reads by itself when it hears of a change. */
export async function endFaults(page: Page, office: BackOffice): Promise<void> {
  await office.demo('faults', undefined, 'DELETE');
  const again = button(page, 'Try again');
  await expect(async () => {
    if (await again.isVisible()) await again.tap({ timeout: 1000 });
    await expect(again).toHaveCount(0, { timeout: 1000 });
  }).toPass();
}

/** Under the user's name. */
export const openUserMenu = (page: Page): Promise<void> => page.locator('header .who').last().click();

export async function logOut(page: Page): Promise<void> {
  await openUserMenu(page);
  await button(page.locator('user-action'), 'Log out').click();
  await button(page.getByRole('alertdialog'), 'Log out').click();
  await expect(page.locator('page-login').last()).toBeVisible();
}

function firstPage(page: Page): Locator {
  return page.locator(`ion-nav > .ion-page:not(${ENTRY_PAGES}, .ion-page-invisible)`);
}

async function choose(page: Page, label: string, wanted?: string): Promise<void> {
  const picker = page.getByRole('button', { name: new RegExp(`^${label}`) });
  if (!(await picker.isVisible())) return;
  const shown = await picker.innerText();
  if (wanted ? shown.includes(wanted) : !new RegExp(`Select\\S* ${label}`).test(shown)) return;
  await picker.click();
  await page.getByRole('option', { name: wanted }).first().click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

/** Expects an alert with this in its text, and presses "OK". */
export async function dismissAlert(page: Page, message: string): Promise<void> {
  const alert = page.getByRole('alertdialog').or(page.getByRole('dialog')).filter({ hasText: message });
  await button(alert, 'OK').click();
  await expect(alert).toHaveCount(0);
}

/** Does what a notice with these words answers, which may have gone again before a busy machine looks twice. */
export async function expectNotice(
  page: Page,
  words: string,
  act: () => Promise<unknown>,
  patience = {},
): Promise<void> {
  const isShown = (sought: string) =>
    [...document.querySelectorAll('ion-toast')].some(
      ({ message }) => typeof message === 'string' && message.includes(sought),
    );
  await Promise.all([page.waitForFunction(isShown, words, patience), act()]);
}

/** A record of the device's record store. */
export function stored<T = unknown>(page: Page, key: string): Promise<T> {
  return page.evaluate((name) => JSON.parse(localStorage.getItem(name) ?? 'null') as T, key);
}

/** For `page.clock.fastForward`, once the first synchronisation is over: the next one passes over while one runs. */
export const SYNC_PERIOD = '04:01';

/** With the clock in the story's hand, from the first page on. */
export async function firstSync(page: Page): Promise<void> {
  await page.clock.fastForward(5000);
  await expect.poll(() => stored(page, 'synced-utc')).toBeTruthy();
  await expect(page.locator('header .syncing')).toHaveCount(0);
}

/** The browser stores and compiles a whole build, which takes a busy machine a while. */
export const INSTALL = { timeout: 60_000 };

/** Waits until the application can start without a network. */
export async function keptOffline(page: Page, patience = INSTALL): Promise<void> {
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated', null, patience);
}

/** Before the sign-in: "0" is the order summary, "1" the floor, "2" a take-away order, "3" room service. */
export async function setFirstPage(office: BackOffice, username: string, op: string): Promise<void> {
  await office.demo('table/user', { where: { username }, set: { multiMode: { op, st: '0' } } });
}

/** In the page's date field, or in one of several. */
export async function pickDay(
  page: Page,
  daysAgo: number,
  dateField = page.locator('date-field'),
): Promise<void> {
  const day = new Date();
  day.setDate(day.getDate() - daysAgo);
  await dateField.getByRole('button').click();
  const calendar = page.locator('ion-datetime');
  await calendar
    .locator(`[data-month="${day.getMonth() + 1}"][data-day="${day.getDate()}"]:enabled`)
    .first()
    .dispatchEvent('click');
  await expect(calendar).toHaveCount(0);
}
