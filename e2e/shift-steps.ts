import type { Locator, Page } from '@playwright/test';
import { addDays, dateText } from '../back-office/core/clock.ts';
import type { Shift } from '../back-office/shifts/tables.ts';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';
import { answer, dialog, dialogsClosed, pick } from './order-steps.ts';
import { button, dismissAlert, expectFirstPage, field, submitLogin } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

export type Movement = 'Pay in' | 'Pay out' | 'Safe drop';

export const shiftPage = (page: Page): Locator => page.locator('page-shift-management');
export const closing = (page: Page): Locator => page.locator('close-shift');
export const shiftSummary = (page: Page): Locator => page.locator('shift-summary');
export const dayCloseSteps = (page: Page): Locator => page.locator('page-dayclose-orders-listing');
export const currentStep = (page: Page): Locator => dayCloseSteps(page).locator('[aria-current=step]');

/** The date in so many days. */
export const day = (offset: number): string => dateText(addDays(offset));

/** A figure of the shift's page or summary, by its caption. */
export const figure = (scope: Locator, caption: string): Locator =>
  scope.locator('.total').filter({ hasText: caption }).locator('span');

/** Signs in a user who works by shift and has one terminal, with so many dollars in the drawer. */
export async function startShift(page: Page, opening: string, user = 'cashier'): Promise<void> {
  await submitLogin(page, user);
  await field(page, '$').fill(opening, { timeout: 30_000 });
  await button(page, 'Start new shift').click();
  await expectFirstPage(page);
}

export async function openShift(page: Page): Promise<void> {
  await openFromMenu(page, 'Shift management');
  await expect(button(shiftPage(page), 'End shift')).toBeVisible();
}

export async function fillMovement(page: Page, kind: Movement, amount: string, remark = ''): Promise<void> {
  await button(shiftPage(page), kind).click();
  await field(page, 'Amount').fill(amount);
  await field(page, 'Remark').fill(remark);
}

/** On the shift's page, as far as the tap on Save. */
export async function typeMovement(page: Page, kind: Movement, amount: string, remark = ''): Promise<void> {
  await fillMovement(page, kind, amount, remark);
  await answer(page, 'Save');
}

export async function moveCash(page: Page, kind: Movement, amount: string, remark = ''): Promise<void> {
  await typeMovement(page, kind, amount, remark);
  await dialogsClosed(page);
}

/** In the open count: how many of each dollar note. */
export async function countNotes(page: Page, notes: Record<number, number>): Promise<void> {
  await button(closing(page), 'Count notes $').click();
  for (const [note, count] of Object.entries(notes))
    await field(closing(page), `$ ${note}`).fill(String(count));
  await button(closing(page), 'Save').click();
}

export async function confirmCount(page: Page): Promise<void> {
  await button(closing(page), 'End shift').click();
  await button(page, 'End').click();
}

/** From the shift's page to the login page. */
export async function endShift(page: Page, counted: string): Promise<void> {
  await button(shiftPage(page), 'End shift').click();
  await field(closing(page), '$').fill(counted);
  await confirmCount(page);
  await button(shiftSummary(page), 'Log out').click();
  await onLoginPage(page);
}

export async function lastShift(office: BackOffice): Promise<Shift> {
  return (await office.demo<Shift[]>('table/shift')).at(-1)!;
}

export const outletRow = (page: Page, outlet: string): Locator =>
  page.locator('page-dayclose tbody tr').filter({ hasText: outlet });

/** Opens the steps, which pass what is empty. */
export async function beginDayClose(page: Page, outlet = 'Kitchen'): Promise<void> {
  await openFromMenu(page, 'Day close');
  await button(outletRow(page, outlet), 'Audit').click();
  await expect(currentStep(page)).toBeVisible();
}

/** In an order step. `held` is what the page says of the dishes that the kitchen doesn't know of yet. */
export async function settleAllInCash(page: Page, held: string): Promise<void> {
  await dayCloseSteps(page).getByRole('checkbox', { name: 'Select all' }).click();
  await button(dayCloseSteps(page).locator('.bar'), 'Settle').click();
  await expect(dialog(page)).toContainText(held);
  await answer(page, 'Pay');
  await answer(page, 'Cash');
  await pick(page, 'Cash');
  await page.locator('ion-modal ion-button.pay').click();
}

export const toldOfDayClose = (page: Page): Promise<void> => dismissAlert(page, 'has initiated Day close');

const loginPage = (page: Page): Locator => page.locator('page-login').last();

export const onLoginPage = (page: Page): Promise<void> => expect(loginPage(page)).toBeVisible();

/** From the summary of the terminal's own outlet to the login page. */
export async function finishDayClose(page: Page): Promise<void> {
  await button(dayCloseSteps(page), 'Finish').click();
  // The next working date is tomorrow, which it asks about; but not in a story that midnight has overtaken.
  const goOn = button(page, 'Continue');
  await expect(goOn.or(loginPage(page))).toBeVisible();
  if (await goOn.isVisible()) await goOn.click();
  await onLoginPage(page);
}

/** Both outlets are still on a day that is long over, and have no orders. */
export async function fallBehind(office: BackOffice): Promise<void> {
  const general = { activatedayclose: '1', workingtrandate: '1', notifydayclose: '1' };
  for (const outlet_name of ['Brindlecove Kitchen', 'Garden Bar'])
    await office.demo('table/outlet', {
      where: { outlet_name },
      set: { workingdate: day(-2), outletconfiglist: { general } },
    });
  await office.demo('table/folio', {}, 'DELETE');
}
