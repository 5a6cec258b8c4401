/*
 * Tests the bar at the top and the strip of open orders: how many unsaved orders there can be, how
 * the status follows the connection and the orders still to be sent, and what is left after a
 * failed change of outlet. A lost connection is made in the browser with setOffline, a refusal in
 * the office with a fault, and using both tells being connected from having the orders through.
 * Results are read from the screen, from what the device has stored and from the office's folios.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { foliosWith, lines, NO_HISTORY, openOrderScreen, save, strip, tapItem } from './order-steps.ts';
import { button, dismissAlert, keptOffline, restart, signIn, stored } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const DISH = 'Garlic bread';
const bar = (page: Page) => page.getByRole('banner');
/**
 * Matches the start of the name only, as the rest changes with the state, for example "Status:
 * Offline, 2 waiting to be sent".
 */
const status = (page: Page) => bar(page).getByRole('button', { name: /^Status/ });
const outletName = async (page: Page) =>
  (await stored<{ outletname: string }>(page, 'selectedTerminal')).outletname;

/**
 * Makes the choice and does not wait for its outcome, so callers must check for the alert or the
 * new name themselves. The button is found by the present outlet's name, which is why it has to be
 * passed in.
 */
async function changeOutlet(page: Page, from: string, to: string): Promise<void> {
  await button(bar(page), from).tap();
  await page.getByRole('option', { name: to }).tap();
}

test('the strip shows every open order, and five unsaved ones are the most @phone', async ({ page }) => {
  await openOrderScreen(page);
  const unsaved = strip(page).getByRole('button', { name: /unsaved/ });
  const active = strip(page).locator('[aria-current]');
  await tapItem(page, DISH);
  await expect(unsaved).toHaveCount(1);
  // The strip is counted before the dish is tapped, so a new order counts as unsaved while it is
  // still empty. One order with a dish and one tap on New order make 2, and so on up to 5, where
  // the button goes away.
  for (const count of [2, 3, 4, 5]) {
    await button(bar(page), 'New order').tap();
    await expect(unsaved).toHaveCount(count);
    // The strip grows with each round, so it has to scroll along to keep the current order in
    // view.
    await expect(active).toBeInViewport({ ratio: 0.9 });
    await tapItem(page, DISH);
  }
  await expect(button(bar(page), 'New order')).toHaveCount(0);

  // This dish goes to the fifth order. The first one, opened next, must still show its own single
  // line.
  await tapItem(page, DISH);
  await unsaved.first().tap();
  await expect(unsaved.first()).toHaveAttribute('aria-current', 'true');
  await expect(active).toHaveCount(1);
  await expect(lines(page)).toHaveCount(1);

  // Nothing in the header leads away from unsaved orders.
  await expect(button(bar(page), 'Menu')).toBeDisabled();
  // An ordinary click would wait for the button to become enabled. Forced, it gets through, and
  // the reason has to be shown even so.
  await button(bar(page), 'Menu').click({ force: true });
  await expect(page.getByText('Close the order first.')).toBeVisible();
  await button(bar(page), 'Brindlecove Kitchen').tap();
  await dismissAlert(page, 'You cannot change the outlet while on this screen!');
  for (const entry of ['Log out', 'Download the app']) {
    await button(bar(page), 'Maya Lindqvist').tap();
    await button(page, entry).tap();
    await dismissAlert(page, 'Close the order first.');
  }
  await expect(unsaved).toHaveCount(5);
});

test('orders saved offline show as waiting, and the number falls as they go up @phone', async ({
  page,
  context,
  office,
}) => {
  // Starts without any folios, so that the entries in the strip and the folios at the end can be
  // counted exactly.
  await office.demo('table/folio', undefined, 'DELETE');
  await openOrderScreen(page);
  await expect(status(page)).toHaveAccessibleName('Status: Online');
  await context.setOffline(true);
  await expect(status(page).getByText('Offline')).toBeInViewport({ ratio: 1 });
  for (const count of [1, 2]) {
    await tapItem(page, DISH);
    await save(page);
    await expect(status(page)).toHaveAccessibleName(`Status: Offline, ${count} waiting to be sent`);
  }

  // Connected again, but the orders don't get through yet.
  await office.demo('faults', { path: 'order/saveall', kind: 'http', status: 500, times: 100 });
  await context.setOffline(false);
  await expect(status(page)).toHaveAccessibleName('Status: Online, 2 waiting to be sent');
  // Listening starts before the reload so that the reply can't be missed. Only after the office
  // has sent its list does the check mean something: that list knows nothing of the two waiting
  // orders and must not push them out.
  const listed = page.waitForResponse((reply) => !!reply.request().postData()?.includes('order/list'));
  await page.reload();
  await listed;
  await expect(status(page)).toHaveAccessibleName('Status: Online, 2 waiting to be sent');
  await expect(strip(page).getByRole('button')).toHaveText([/-1/, /-2/, /New Order/]);

  await status(page).tap();
  await expect(page.locator('sync-status')).toContainText('2 still to be sent');
  await office.demo('faults', undefined, 'DELETE');
  // Nobody has to do anything.
  await expect(page.locator('sync-status')).toContainText('All orders are sent', { timeout: 30_000 });
  await page.keyboard.press('Escape');
  await expect(status(page)).toHaveAccessibleName('Status: Online');
  // Two orders after many failed attempts: no attempt may have left a second copy. The strip, too,
  // keeps two orders and the new one, although the office now lists them itself.
  expect(await foliosWith(office, DISH)).toHaveLength(2);
  await expect(strip(page).getByRole('button')).toHaveCount(3);
});

test.describe(() => {
  // Holds for the whole describe block, so the block confines it to the one test inside.
  test.use({ serviceWorkers: 'allow' });

  test('a device that went on with its own numbers says so, and goes back at a tap', async ({
    page,
    context,
  }) => {
    await signIn(page, 'auditor', { outlet: 'Garden Bar' });
    await keptOffline(page);
    await context.setOffline(true);
    await button(page, 'Work offline').tap();
    await context.setOffline(false);
    await button(page, 'Ask me later').tap();
    await page.getByRole('option').first().tap();
    // The connection has been back for a while, yet the device keeps its own numbers until Go
    // online is tapped.
    await expect(status(page)).toHaveAccessibleName('Status: Own numbers');
    await status(page).tap();
    await button(page, 'Go online').tap();
    await expect(button(page, 'Go online')).toHaveCount(0);
    await page.keyboard.press('Escape');
    await expect(status(page)).toHaveAccessibleName('Status: Online');
  });
});

// The second value is the heading expected once the Garden Bar is reached, which differs by
// platform.
for (const [platform, landing] of [
  ['electron', 'Order summary'],
  ['web', 'Privilege Access'],
] as const) {
  test.describe(platform, () => {
    test.use({ platform });

    test('an outlet change that fails half-way leaves the old outlet working', async ({ page, office }) => {
      // A first page that is not the order screen.
      await office.demo('table/user', {
        where: { username: 'manager' },
        set: { multiMode: { op: '1' } },
      });
      await office.demo('table/outlet', { set: { outletconfiglist: { dinein: { isactivated: '0' } } } });
      await signIn(page, 'manager', { outlet: 'Kitchen' });
      // The old outlet's value is the yardstick: equal after the failed changes, different after
      // the one that succeeds.
      const asked = await stored(page, 'takeAwayMode');
      const path = 'frontservice/getFrontData';
      // One round has the office answer with an error, the other fails at the HTTP level; both
      // must end in the same alert. Each round clears its faults so that the next starts fresh.
      for (const fault of [
        { kind: 'reply', reply: { status: 'error' } },
        { kind: 'http', status: 500 },
      ]) {
        await office.demo('faults', { path, times: 100, ...fault });
        await changeOutlet(page, 'Brindlecove Kitchen', 'Garden Bar');
        await dismissAlert(page, 'Some error occurred while retrieving user data.');
        await office.demo('faults', undefined, 'DELETE');
      }
      expect(await stored(page, 'takeAwayMode')).toEqual(asked);
      expect(await outletName(page)).toBe('Brindlecove Kitchen');

      // Starting again makes the app rely on what it has stored, so a half-changed outlet would
      // come to light here. An order that reaches the office then proves that the old one still
      // works.
      await restart(page);
      await openFromMenu(page, 'Take away');
      const before = (await foliosWith(office, DISH)).length;
      await tapItem(page, DISH);
      await save(page);
      await expect.poll(() => foliosWith(office, DISH)).toHaveLength(before + 1);

      await restart(page);
      await changeOutlet(page, 'Brindlecove Kitchen', 'Garden Bar');
      await expect(button(bar(page), 'Garden Bar').last()).toBeVisible();
      // The Garden Bar has no tables to begin with.
      await expect(bar(page).getByRole('heading')).toHaveText([landing]);
      expect(await stored(page, 'takeAwayMode')).not.toEqual(asked);
      await openFromMenu(page, 'Take away');
      await expect(page.locator('.tile').first()).toBeVisible();
      expect(await outletName(page)).toBe('Garden Bar');
    });
  });
}
