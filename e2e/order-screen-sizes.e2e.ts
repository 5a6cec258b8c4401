import type { Locator, Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import {
  dialog,
  foliosWith,
  line,
  lines,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  press,
  save,
  showPane,
  tapItem,
} from './order-steps.ts';
import { alertCard, play, registeredAt } from './online-steps.ts';
import { switchPrinter } from './print-steps.ts';
import { button, field, setFirstPage, signIn } from './steps.ts';
import { openFromMenu, summaryRows } from './summary-steps.ts';

const quickPay = (page: Page) => page.getByRole('button', { name: /^Quick pay/ });

async function middleOf(target: Locator): Promise<[number, number]> {
  const { x, y, width, height } = (await target.boundingBox())!;
  return [x + width / 2, y + height / 2];
}

const takesTap = (target: Locator) => target.tap({ trial: true, timeout: 1500 });

test.use({ officeOptions: NO_HISTORY });

test('on a phone no second tap pays, and the card has Save', async ({ page, office }) => {
  await office.demo('table/folio', undefined, 'DELETE');
  await page.setViewportSize({ width: 390, height: 844 });
  await openOrderScreen(page);
  await tapItem(page, 'Garlic bread');
  const spot = await middleOf(page.getByRole('button', { name: /^Order \(/ }));
  await page.touchscreen.tap(...spot);
  await expect(quickPay(page)).toBeInViewport({ ratio: 1 });
  await page.touchscreen.tap(...spot);

  await button(line(page, 'Garlic bread'), 'Garlic bread').tap();
  await button(dialog(page), 'Done').tap();
  // Past the guard that every dialog has.
  await page.waitForTimeout(400);
  await page.touchscreen.tap(...spot);

  await button(orderSide(page), 'Save').tap();
  await expect(lines(page)).toHaveCount(0);
  expect(await foliosWith(office, 'Garlic bread')).toMatchObject([{ sums: { totalPaid: 0 } }]);

  await expect(page.locator('ion-toast')).toBeVisible();
  await expect(menuSide(page)).toBeInViewport({ ratio: 0.9 });
  await takesTap(field(page, 'Item code'));
});

for (const [width, height] of [
  [844, 390],
  [768, 1024],
]) {
  test(`at ${width}x${height} tiles, buttons and the card are whole`, async ({ page }) => {
    await page.setViewportSize({ width, height });
    await openOrderScreen(page);
    await expect(menuSide(page).locator('.tile').first()).toBeInViewport({ ratio: 1 });
    for (const action of await page.locator('order-action-buttons button').all())
      await expect(action).toBeInViewport({ ratio: 0.99 });
    await tapItem(page, 'Garlic bread');
    await showPane(page, 'order');
    await expect(line(page, 'Garlic bread')).toBeInViewport({ ratio: 0.99 });
    await expect(quickPay(page)).toBeInViewport({ ratio: 0.99 });
  });
}

test('online orders that wait leave "Quick pay" and every line in reach', async ({ page, office }) => {
  await setFirstPage(office, 'manager', '2');
  await page.setViewportSize({ width: 1366, height: 657 });
  await Promise.all([registeredAt(page, 'hub'), signIn(page, 'manager', { outlet: 'Garden Bar' })]);
  const dishes = [
    'Classic burger',
    'Cheeseburger',
    'Smoky bacon burger',
    'Black bean burger',
    'Club sandwich',
  ];
  for (const dish of [...dishes, 'Buttermilk chicken burger', 'Grilled cheese']) await tapItem(page, dish);
  for (const name of ['One', 'Two', 'Three']) await play(office, 'marketplace', 'order', { name });
  await expect(page.locator('morvel-notification-alert')).toContainText('Three');
  await expect(quickPay(page)).toBeInViewport({ ratio: 1 });
  for (const dish of ['Classic burger', 'Grilled cheese']) await takesTap(button(line(page, dish), dish));
});

test('on a phone notices that stay lie neither over each other nor over the last order', async ({
  page,
  office,
}) => {
  await setFirstPage(office, 'manager', '2');
  await page.setViewportSize({ width: 390, height: 844 });
  await signIn(page, 'manager', { outlet: 'Garden Bar' });
  await switchPrinter(office, 'Kitchen', 'off');
  await tapItem(page, 'Grilled cheese');
  await save(page);
  const notice = page.locator('ion-toast').filter({ hasText: 'Not printed' });
  await expect(notice).toBeVisible({ timeout: 20_000 });
  await press(page, 'Close');
  await openFromMenu(page, 'Order summary');
  await takesTap(summaryRows(page).last().getByRole('button', { name: /^Pay/ }));
  await takesTap(alertCard(page, 'Online orders are waiting.').getByRole('button').first());
  await takesTap(button(notice, 'Print'));
});
