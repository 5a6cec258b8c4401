/*
 * Replaces passwords in two ways, by a mailed link and by the forced change of an expired one, and
 * then proves the result by logging in. Requests are lost on purpose in between, so the same form
 * has to work on a second try. The mail is read from the demo outbox, and the saved address from
 * the user table.
 */
import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import {
  button,
  DEMO_COMPANY,
  DEMO_PASSWORD,
  dismissAlert,
  expectFirstPage,
  expectNotice,
  field,
  signIn,
  submitLogin,
} from './steps.ts';

const NEW_PASSWORD = 'harbour-walk';

/**
 * Enter in the second field submits the form. Both fields get the same text unless a third
 * argument makes them differ.
 */
async function choosePassword(page: Page, password: string, repeated = password): Promise<void> {
  await field(page, 'New Password').fill(password);
  await field(page, 'Confirm Password').fill(repeated);
  await field(page, 'Confirm Password').press('Enter');
}

/**
 * The fault holds for a single request, so the first attempt fails and an equal second one goes
 * through.
 */
const loseOnce = (office: BackOffice, path: string) =>
  office.demo('faults', { path, kind: 'lose-request', times: 1 });

test('a forgotten password is replaced through a link that works once @phone', async ({ page, office }) => {
  await page.goto('/');
  await button(page, 'Forgot Password ?').click();
  await field(page, 'Username').fill('waiter');
  await field(page, 'Restaurant Code').fill(DEMO_COMPANY);
  await button(page, 'VERIFY').click();
  await expect(page.getByText('w*****@b*****.example')).toBeVisible();
  await field(page, 'Restaurant Email').fill('wren@brindlecove.example');
  await expectNotice(page, 'Entered email address is not matching..', () =>
    button(page, 'Send Password Reset Link').click(),
  );
  await field(page, 'Restaurant Email').fill('wren.okafor@brindlecove.example');
  await page.keyboard.press('Enter');
  await expect(page.getByText('has been successfully submitted')).toBeVisible();

  const [{ link }] = await office.demo<{ link: string }[]>('outbox');
  // The blank page in between makes each visit a fresh load, even where the new address would
  // differ from the current one in its hash alone.
  const openLink = async () => {
    await page.goto('about:blank');
    await page.goto(link);
  };
  await openLink();
  // The two entries differ in the case of their first letter only, which must be enough to be
  // refused.
  await choosePassword(page, NEW_PASSWORD, 'Harbour-walk');
  await expect(page.getByText('do not match')).toBeVisible();
  await loseOnce(office, 'authentication/resetpassword');
  await choosePassword(page, NEW_PASSWORD);
  await dismissAlert(page, 'may have been changed');
  await choosePassword(page, NEW_PASSWORD);
  await expect(page.getByText('Your password reset successfully')).toBeVisible();

  await openLink();
  await expect(page.getByText('Sorry, Your password reset link has expired')).toBeVisible();
  await button(page, 'Back To Login').click();
  // No password is given, so the helper sends its default; the refusal shows that the reset has
  // really replaced the old one.
  await submitLogin(page, 'waiter');
  expect(page.url()).not.toContain('reset-password');
  await dismissAlert(page, 'Invalid credentials, Try again');
  await signIn(page, 'waiter', { password: NEW_PASSWORD });

  // The running session outlives the dead link.
  await openLink();
  await button(page, 'Back To Login').click();
  await expectFirstPage(page);
});

test('a new hire changes the expired password and leaves a recovery address', async ({ page, office }) => {
  await submitLogin(page, 'newhire');
  await expect(field(page, 'Username')).toHaveValue('newhire');
  await expectNotice(page, 'New password can not be same as old password.', () =>
    choosePassword(page, DEMO_PASSWORD),
  );
  await loseOnce(office, 'user/expiredpasswordChange');
  await choosePassword(page, NEW_PASSWORD);
  await dismissAlert(page, 'may have been changed');
  await expectNotice(page, 'has been changed', () => choosePassword(page, NEW_PASSWORD));

  await submitLogin(page, 'newhire', NEW_PASSWORD);
  await button(page, 'Save').click();
  await expect(page.getByText("Please enter your email i'd.")).toBeVisible();
  await field(page, 'Recovery email').fill('noor@brindlecove.example');
  await office.demo('faults', { path: 'user/emailupdate', kind: 'http' });
  await button(page, 'Save').click();
  await dismissAlert(page, 'Please try again');
  // The address is not typed again, so it must have survived the failed attempt; the user table
  // below shows that it arrived.
  await button(page, 'Save').click();
  await expectFirstPage(page);
  expect(await office.demo('table/user?username=newhire')).toMatchObject([
    { email: 'noor@brindlecove.example' },
  ]);
});
