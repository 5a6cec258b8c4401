/*
 * Closes the working day from the manager's page, often with a waiter signed in on a second page,
 * and rolls it back again. The tests cover what may hold a close up: signed-in users, running or
 * late orders, an order that has not left the terminal, and answers that fail or get lost. After
 * each close or rollback the working dates are read from the back office, since a message on the
 * screen doesn't prove that the date has moved. Dates are given relative to today through `day`,
 * with `day(0)` for today.
 */
import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { tapTable } from './floor-steps.ts';
import { cutLine, mendLine } from './network-steps.ts';
import { registeredAt } from './online-steps.ts';
import {
  answer,
  dialog,
  NO_HISTORY,
  openOrderScreen,
  pick,
  press,
  quickPay,
  save,
  tapItem,
} from './order-steps.ts';
import {
  beginDayClose,
  currentStep,
  day,
  dayCloseSteps,
  fallBehind,
  finishDayClose,
  onLoginPage,
  outletRow,
  settleAllInCash,
  toldOfDayClose,
} from './shift-steps.ts';
import { button, DEMO_PASSWORD, dismissAlert, field, setFirstPage, signIn, stored } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

const KITCHEN = { outlet: 'Kitchen' };
const steps = dayCloseSteps;

/**
 * The first two outlets in table order, Kitchen and then Garden Bar. The checks below rely on that
 * order.
 */
const workingDates = async (office: BackOffice) =>
  (await office.demo<{ workingdate: string }[]>('table/outlet'))
    .slice(0, 2)
    .map(({ workingdate }) => workingdate);

/**
 * The date the terminal itself keeps, which can differ from the one in the back office until the
 * next login.
 */
const storedDate = async (page: Page) =>
  (await stored<{ outletconfig: { general: { workingdate: string } } }>(page, 'selectedTerminal'))
    .outletconfig.general.workingdate;

/** Until the waiter's page listens for a day close, and the manager's can ask who is there. */
async function signInBoth(page: Page, other: Page): Promise<void> {
  // The watchers are set up before the logins, so that a registration that comes early isn't
  // missed.
  const present = [page, other].map((one) => registeredAt(one, 'presence'));
  await Promise.all([signIn(other, 'waiter'), signIn(page, 'manager', KITCHEN), ...present]);
}

test.use({ officeOptions: NO_HISTORY });
test.beforeEach(({ office }) => setFirstPage(office, 'manager', '0'));

test('the day closes only over cleared orders, and is rolled back @phone', async ({
  page,
  other,
  office,
}) => {
  const [late] = await office.demo<{ foliounkid: string }[]>('table/folio');
  // Marks the one order as synced late, which puts it into a step of its own that must be cleared
  // before the running orders.
  await office.demo('table/folio', { where: { foliounkid: late.foliounkid }, set: { syncedLate: true } });
  await signInBoth(page, other);
  // The first request for the closing figures fails. The user list still appears, but there is no
  // way on until a second try succeeds.
  await office.demo('faults', { path: 'dayclose/getDayCloseData', kind: 'http', status: 500 });
  await beginDayClose(page);
  await toldOfDayClose(other);
  await expect(other.getByText('1 Running').first()).toBeVisible();
  await dismissAlert(page, 'Something went wrong');
  await expect(steps(page).locator('tbody tr')).toHaveText([/Wren Okafor\s*Browser/]);
  await button(steps(page), 'Next').click();
  // Steps can't be passed on figures that have not been loaded.
  await expect(button(steps(page), 'Next')).toBeDisabled();
  await button(steps(page), 'Try again').click();

  await button(steps(page), 'Next').click();
  await expect(currentStep(page)).toContainText('Past Synced Orders');
  await button(steps(page).locator('tbody'), 'Void').click();
  await answer(page, 'Void');
  await pick(page, 'Guest left');
  // The void empties the step, and only then does it let the manager on.
  await expect(currentStep(page)).toContainText('0 orders(s)');
  await button(steps(page), 'Next').click();
  await expect(currentStep(page)).toContainText('Running Orders');
  // A running order blocks the close until it is settled.
  await expect(button(steps(page), 'Next')).toBeDisabled();
  await settleAllInCash(page, 'Sirloin steak');
  // The waiter's page follows without a reload.
  await expect(other.getByText('1 Running')).toHaveCount(0);
  // The late order voided above.
  await expect(steps(page).locator('.counts p').last()).toHaveText(/^1\s*Voided/);
  await finishDayClose(page);

  await signIn(page, 'manager', KITCHEN);
  // The close has moved the terminal from today to tomorrow.
  expect(await storedDate(page)).toBe(day(1));
  await openFromMenu(page, 'Account lookup');
  await button(page, 'Rowing Club').click();
  // Nothing has happened tomorrow, and what was owed is still owed.
  await expect(page.locator('page-cashering .total span')).toHaveText(/[1-9]/);
  // The ledger was asked for with the new working date, not the date of the device.
  expect(JSON.stringify(await office.demo('requests?path=cashiering/list'))).toContain(day(1));
  await button(page.locator('page-cashering'), 'Cancel').click();
  await expect(page.locator('page-cashering')).toHaveCount(0);
  await openFromMenu(page, 'Day close');
  await button(outletRow(page, 'Kitchen'), 'Rollback').click();
  // The rollback takes place but its answer is lost. The manager must still be logged out, and the
  // date must be back at today.
  await office.demo('faults', { path: 'dayclose/updateRollbackDayclose', kind: 'lose-reply' });
  await answer(page, 'Continue');
  await onLoginPage(page);
  expect((await workingDates(office))[0]).toBe(day(0));
});

test('the day closes over nothing that still waits on the closing terminal', async ({ page, office }) => {
  // Starts without orders, so that the last check can demand exactly one.
  await office.demo('table/folio', {}, 'DELETE');
  await signIn(page, 'manager', KITCHEN);
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Mains', 'Barbecue ribs');
  // The line is cut before the payment, so the order is paid on the terminal and unknown to the
  // back office.
  await cutLine(page);
  await quickPay(page);
  await press(page, 'Close');
  // Set before the line is mended, or the waiting order would go up at once. 99 failures outlast
  // the retries in the background.
  await office.demo('faults', { path: 'order/saveall', kind: 'http', status: 500, times: 99 });
  await mendLine(page);

  await beginDayClose(page);
  // The back office sees an empty day, so only the terminal can know that an order is missing.
  await expect(steps(page).locator('.counts')).toContainText(/0\s*Total orders/);
  await button(steps(page), 'Finish').click();
  await answer(page, 'Continue');
  // The close is refused, as the order would otherwise land on a day that is already closed.
  await expect(dialog(page)).toContainText(/would arrive on a closed day.*\d/s);
  await answer(page, 'Cancel');
  // Clears all faults, and the order can go up with the next try.
  await office.demo('faults', undefined, 'DELETE');
  await button(steps(page), 'Finish').click();
  await answer(page, 'Continue');
  // The order has gone up and is shown first, unless the next try in the background was quicker.
  const shown = steps(page)
    .locator('.counts')
    .filter({ hasText: /1\s*Total orders/ });
  await expect(shown.or(page.locator('page-login').last())).toBeVisible();
  // If the order had gone up before Finish was pressed, the day is closed by now and the login
  // page stands there.
  if (await shown.isVisible()) await finishDayClose(page);
  // The order counts for the day it was paid on, not for the new one.
  expect(await office.demo('table/folio')).toMatchObject([{ state: 'settled', day: day(0) }]);
});

test('another outlet is closed and rolled back without a logout; a manager lets a late order through', async ({
  page,
  other,
  office,
}) => {
  await fallBehind(office);
  // Brings Garden Bar back to today, while Kitchen stays two days behind.
  await office.demo('table/outlet', { where: { outlet_name: 'Garden Bar' }, set: { workingdate: day(0) } });
  const [{ outletunkid }] = await office.demo<{ outletunkid: string }[]>('table/outlet');
  const message = { eventname: 'ONDAYCLOSE', notificationthrough: 'SMS', messagebody: '{totalorders} sold' };
  await office.demo('table/message_template', { add: { outletunkid, ...message } });
  await office.demo('table/outlet', { set: { outletconfiglist: { general: { notifydayclose: '0' } } } });
  await Promise.all([signIn(other, 'waiter'), signIn(page, 'manager', KITCHEN)]);

  await beginDayClose(page, 'Garden Bar');
  // The date has moved although the answer is lost. Sending the request again must not move it a
  // second time.
  await office.demo('faults', { path: 'dayclose/updateSystemDate', kind: 'lose-reply' });
  await button(steps(page), 'Finish').click();
  await answer(page, 'Continue');
  await dismissAlert(page, 'completed successfully');
  // Garden Bar goes from today to tomorrow by one day, and Kitchen is left alone.
  expect(await workingDates(office)).toEqual([day(-2), day(1)]);
  // Exactly one message goes out, with its placeholder filled in.
  await expect.poll(() => office.demo('outbox')).toMatchObject([{ text: '0 sold' }]);
  await button(outletRow(page, 'Garden Bar'), 'Rollback').click();
  await answer(page, 'Continue');
  // The manager is signed in at Kitchen, so the rollback of another outlet ends with a notice and
  // not at the login page.
  await dismissAlert(page, 'Success');
  await expect(button(outletRow(page, 'Garden Bar'), 'Audit')).toBeEnabled();
  expect(await workingDates(office)).toEqual([day(-2), day(0)]);

  await tapTable(other, '1');
  await expect(dialog(other)).toContainText('after the day-close hours');
  // The manager's name and password are entered on the waiter's page, and the waiter stays signed
  // in.
  await field(other, 'Username').fill('manager');
  await field(other, 'Password').click();
  await field(other, 'Password').fill(DEMO_PASSWORD);
  await answer(other, 'Proceed');
  await expect(other.getByRole('heading', { name: 'Order information' })).toBeVisible();
});

test('a waiter who stays after an early close is told to sign in again, and keeps the order @phone', async ({
  page,
  office,
}) => {
  await setFirstPage(office, 'waiter', '2');
  await openOrderScreen(page, 'waiter');
  await tapItem(page, 'Mains', 'Barbecue ribs');
  // The next tick, which would end the session, is minutes away.
  await expect.poll(() => stored(page, 'synced-utc')).toBeTruthy();
  // Moves the date in the back office while the waiter's page still works with the old one.
  await office.demo('table/outlet', { set: { workingdate: day(1) } });
  await press(page, 'Save');
  await expect(page.getByRole('alertdialog').last()).toContainText('sign in again');
  await button(page, 'Log out').click();
  await onLoginPage(page);

  await signIn(page, 'waiter');
  // The order has outlived the logout, and it is saved without being entered again.
  await save(page);
  // It lands on the new working day.
  expect(await office.demo(`table/folio?day=${day(1)}`)).toMatchObject([{ state: 'running' }]);
});

test.describe('in a browser', () => {
  test.use({ platform: 'web' });

  test('from the reminder to the close of two outlets, which puts a late waiter back-dated @phone', async ({
    page,
    other,
    office,
  }) => {
    await fallBehind(office);
    // With this setting, signed-in users stop the close instead of only being listed.
    await office.demo('table/company', { set: { restrictDayClose: 'YES' } });
    await signInBoth(page, other);
    // The reminder reaches the waiter too, but the right is checked when the button is pressed.
    await button(other, 'Close the day').click();
    await dismissAlert(other, "You don't have the right to close the day");
    await button(page, 'Close the day').click();

    await expect(outletRow(page, 'Garden Bar')).toBeVisible();
    await page.getByRole('checkbox', { name: 'Select all' }).click();
    await button(page, 'Close several outlets').click();
    await toldOfDayClose(other);
    await expect(page.locator('bulkdayclose tbody th')).toHaveText(['Wren Okafor']);
    await expect(page.locator('bulkdayclose .warning')).toHaveText(/log out\.\s*$/);
    await button(page, 'Finish').click();
    await dismissAlert(page, 'They must log out');

    // Not knowing who is there is no way past the restriction.
    await office.demo('faults', { path: 'appdevice/loginuserslist', kind: 'http', status: 500 });
    await button(page, 'Refresh').click();
    await dismissAlert(page, 'Something went wrong');
    // The list of users could not be loaded, so Finish must not treat it as empty.
    await button(page, 'Finish').click();
    await expect(page.locator('bulkdayclose section')).toHaveCount(1);
    expect(await workingDates(office)).toEqual([day(-2), day(-2)]);

    // The waiter has only shut the page, and comes back to it after the close.
    await other.goto('about:blank');
    // Refreshes again and again until nobody is listed. The short timeout inside ends each try
    // after a second; otherwise one try could wait long on an old list.
    await expect(async () => {
      // It takes the server a moment to notice.
      await button(page, 'Refresh').click();
      await expect(page.locator('bulkdayclose h2')).toHaveText(/^0 /, { timeout: 1000 });
    }).toPass();
    // Refreshing has closed nothing by itself.
    expect(await workingDates(office)).toEqual([day(-2), day(-2)]);
    await button(page, 'Finish').click();
    await onLoginPage(page);
    // One close takes both outlets over the two days they were behind, up to today.
    expect(await workingDates(office)).toEqual([day(0), day(0)]);
    await other.goto('/');
    // Either wording will do, and the wait is long because the page first has to load and notice
    // the new date.
    await expect(other.getByText(/back date|still on an earlier working date/).first()).toBeVisible({
      timeout: 30_000,
    });
  });
});
