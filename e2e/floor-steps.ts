import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';
import { answer, dialogsClosed, menuSide } from './order-steps.ts';
import { button, setFirstPage, signIn } from './steps.ts';

export const table = (page: Page, name: string): Locator =>
  page.locator('floor-tiles').getByRole('group', { name, exact: true });
export const panel = (page: Page): Locator => page.locator('table-action[role=dialog]');

export async function onFloor(page: Page): Promise<void> {
  await expect(page.locator('page-dinein .table-tile').first()).toBeVisible();
  await dialogsClosed(page);
}

/** Signs in as a user who lands on the floor. */
export async function openFloor(page: Page, office: BackOffice, username: string): Promise<void> {
  await setFirstPage(office, username, '1');
  await signIn(page, username, { outlet: 'Kitchen' });
  await onFloor(page);
}

export const tapTable = (page: Page, name: string): Promise<void> => table(page, name).locator('.body').tap();

/** Before the sign-in: each dish then belongs to a seat, which the wizard asks for. */
export async function askForSeats(office: BackOffice): Promise<void> {
  await office.demo('table/outlet', { set: { outletconfiglist: { dinein: { paxlist: '1' } } } });
}

/** Starts an order on a free table, with the guest form as it comes. */
export async function seat(page: Page, name: string): Promise<void> {
  await tapTable(page, name);
  await answer(page, 'Save');
  await expect(menuSide(page).locator('.tile').first()).toBeVisible();
  await dialogsClosed(page);
}

/** Opens the panel of a busy table and presses a button of its bar. */
export async function actOn(page: Page, name: string, action: string): Promise<void> {
  await tapTable(page, name);
  await button(panel(page).locator('.actions'), action).tap();
}
