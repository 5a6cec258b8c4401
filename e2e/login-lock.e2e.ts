/*
 * Plays the ways in which a device that may not work gets free again. Each test signs in, puts the
 * lock in place through the demo back office or localStorage, and reloads so that the app starts
 * locked. The dialog then has to go away by its own controls, and what follows shows who may come
 * in.
 */
import { expect, test } from './fixtures.ts';
import { button, DEMO_PASSWORD, dismissAlert, field, signIn } from './steps.ts';

test('a deactivated device opens only after its release, and only to a good password', async ({
  page,
  office,
}) => {
  await signIn(page, 'manager');
  // The block is sent again until its answer holds one entry, so the reload never comes before a
  // device is blocked.
  await expect.poll(() => office.demo('play', { as: 'device', do: 'block' })).toHaveLength(1);
  await page.reload();
  const lock = page.getByRole('dialog', { name: 'Device is Lock' });
  const unlock = async (password: string) => {
    await field(lock, 'Username').fill('manager');
    await field(lock, 'Password').fill(password);
    await button(lock, 'Login').click();
  };
  await unlock(DEMO_PASSWORD);
  await dismissAlert(page, 'Your device is not authorized yet');
  // Escape must leave the lock standing: the next unlock fills the fields inside this same dialog.
  await page.keyboard.press('Escape');

  await office.demo('play', { as: 'device', do: 'allow' });
  await unlock('not-the-password');
  await dismissAlert(page, 'Invalid credentials, Try again');
  await unlock(DEMO_PASSWORD);
  await expect(lock).toHaveCount(0);
});

test('who frees a device from under a colleague signs in himself', async ({ page, office }) => {
  await signIn(page, 'manager');
  await expect.poll(() => office.demo('play', { as: 'device', do: 'block' })).toHaveLength(1);
  await page.reload();
  const lock = page.getByRole('dialog', { name: 'Device is Lock' });
  await expect(lock).toBeVisible();
  await office.demo('play', { as: 'device', do: 'allow' });
  await field(lock, 'Username').fill('waiter');
  await field(lock, 'Password').fill(DEMO_PASSWORD);
  await button(lock, 'Login').click();
  // The login inside the lock only frees the device; the waiter still signs in afterwards.
  await expect(lock).toHaveCount(0);
  await signIn(page, 'waiter');
});

test('a device that was offline for too long is freed by a logout', async ({ page }) => {
  await signIn(page, 'waiter');
  await page.evaluate(() => localStorage.setItem('isOfflineRestricted', 'true'));
  await page.reload();
  await button(page.getByRole('dialog', { name: 'Offline Usage Limit' }), 'Check Internet').click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await signIn(page, 'waiter');
});
