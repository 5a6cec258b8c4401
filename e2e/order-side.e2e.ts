import type { Page } from '@playwright/test';
import type { OrderRecord } from '../src/order/engine/order-record.ts';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { cutLine, mendLine } from './network-steps.ts';
import {
  answer,
  dialog,
  shownTotal,
  tapItem,
  typeOnKeypad,
  line,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  save,
  strip,
} from './order-steps.ts';
import { button, field } from './steps.ts';

const tile = (page: Page, name: string) => button(menuSide(page), name);
const quickPay = (page: Page) => page.getByRole('button', { name: /^Quick pay/ });
const folios = (office: BackOffice) => office.demo<(OrderRecord & { state: string })[]>('table/folio');

async function recallFirst(page: Page): Promise<void> {
  await strip(page).locator('button:not([aria-current])').first().click();
  await expect(orderSide(page).getByRole('group').first()).toBeVisible();
}

test.use({ officeOptions: NO_HISTORY });

test.beforeEach(async ({ page, office }) => {
  await office.demo('table/folio', undefined, 'DELETE');
  await openOrderScreen(page);
});

test('lines are changed, held, saved, recalled, voided and paid', async ({ page, office }) => {
  // The packing charge is due already, and nobody pays for that alone.
  await expect(orderSide(page).locator('.total.grand')).toContainText('0.50');
  await expect(quickPay(page)).toBeDisabled();
  for (const name of ['Garlic bread', 'Scotch egg', 'Garlic prawns', 'Patatas bravas', 'Lamb meatballs']) {
    await tile(page, name).click();
  }
  const bread = line(page, 'Garlic bread');
  await button(bread, 'One less').click();
  await button(bread, 'One more').click({ clickCount: 2 });
  await expect(bread).toContainText('3');
  await button(line(page, 'Patatas bravas'), 'Remove').dblclick();
  await expect(orderSide(page).locator('.total.grand')).toContainText('Total (6)');

  await button(page, 'More options').click();
  await expect(quickPay(page)).toBeHidden();
  await page.getByRole('checkbox', { name: 'Select all' }).click();
  await button(bread, 'Garlic bread').click();
  await page.getByRole('checkbox', { name: 'Lamb meatballs' }).click();
  await expect(page.getByRole('checkbox', { name: 'Select all' })).not.toBeChecked();
  await expect(button(orderSide(page), 'Fire')).toBeDisabled();
  await button(orderSide(page), 'Hold').click();
  await answer(page, 'Hold');
  await expect(orderSide(page).locator('.order-line.hold .name')).toHaveText(['Scotch egg', 'Garlic prawns']);
  await save(page);

  await recallFirst(page);
  await button(page, 'More options').click();
  await page.getByRole('checkbox', { name: 'Scotch egg' }).click();
  await expect(button(orderSide(page), 'Hold')).toBeDisabled();
  await button(orderSide(page), 'Fire').click();
  await answer(page, 'Fire');
  await button(orderSide(page), 'Close').click();
  for (const [name, action] of [
    ['Garlic bread', 'One less'],
    ['Lamb meatballs', 'Remove'],
  ]) {
    await button(line(page, name), action).click();
    await answer(page, 'Void');
    await page.getByRole('option').first().click();
  }
  await button(bread, 'One less').click();
  await expect(orderSide(page).locator('.total.grand')).toContainText('Total (3)');
  const total = await orderSide(page).locator('.total.grand span').innerText();
  await quickPay(page).dblclick();
  await expect(dialog(page)).toContainText('Garlic prawns');
  await answer(page, 'Pay');

  await expect.poll(() => folios(office)).toMatchObject([{ state: 'settled' }]);
  const [{ orderdata, paymentdata }] = await folios(office);
  expect(orderdata.map((sold) => [sold.product_name, sold.quantity, sold.hold, sold.void])).toEqual([
    ['Garlic bread', 1, 0, 0],
    ['Scotch egg', 1, 0, 0],
    ['Garlic prawns', 1, 1, 0],
    ['Lamb meatballs', 1, 0, 1],
    ['Garlic bread', 2, 0, 1],
  ]);
  expect(paymentdata).toMatchObject([{ amount: Number(total), paymentremarks: `0|$ ${total}|0` }]);
});

test('the dialogs of the card change the order', async ({ page }) => {
  await tapItem(page, 'Garlic bread');
  await tapItem(page, 'Scotch egg');
  await button(line(page, 'Scotch egg'), 'Quantity 1').click();
  await typeOnKeypad(page, '12');
  await expect(button(line(page, 'Scotch egg'), 'Quantity 12')).toBeVisible();

  await button(line(page, 'Garlic bread'), 'Garlic bread').click();
  await dialog(page).getByRole('button', { name: /^Void/ }).click();
  await expect(orderSide(page).locator('.order-line .name')).toHaveText(['Scotch egg']);

  const withPacking = await shownTotal(page);
  const packing = orderSide(page).getByRole('button', { name: /^Extra charge/ });
  await packing.click();
  await dialog(page).getByRole('button', { name: /^Void/ }).click();
  await answer(page, 'Delete');
  await expect(packing).toHaveCount(0);
  expect(await shownTotal(page)).toBeLessThan(withPacking);
});

test('without the line an order is saved, recalled from the strip and paid', async ({ page, office }) => {
  // Not the whole network: what the printers' failure says would take the place of the notice below.
  await cutLine(page);
  await tile(page, 'Garlic bread').click();
  await save(page);
  await recallFirst(page);
  await button(line(page, 'Garlic bread'), 'One more').click();
  await expect(orderSide(page).getByRole('status')).toHaveText('2 items');
  await quickPay(page).click();
  const saved = /Order \S+-1 · Paid.*kept on this device/;
  await expect(page.locator('ion-toast').filter({ hasText: saved })).toBeAttached();
  await expect(orderSide(page).getByRole('status')).toHaveText('0 items');
  await expect(strip(page).locator('button')).toHaveCount(1);
  await expect(button(page, 'Show all orders')).toHaveCount(0);

  await mendLine(page);
  await expect.poll(() => folios(office)).toMatchObject([{ state: 'settled', orderdata: [{ quantity: 2 }] }]);
});

test('the list follows the line that was added, and rows keep their size @phone', async ({ page }) => {
  const list = orderSide(page).locator('.scroll');
  const isInList = async (name: string) => {
    const [inner, outer] = await Promise.all([line(page, name).boundingBox(), list.boundingBox()]);
    return (
      !!inner && !!outer && inner.y >= outer.y - 1 && inner.y + inner.height <= outer.y + outer.height + 1
    );
  };
  for (const code of [101, 102, 103, 106, 107, 108, 111, 112, 121, 122, 124, 132, 133, 134, 205, 212]) {
    await field(page, 'Item code').fill(String(code));
    await field(page, 'Item code').press('Enter');
  }
  await expect.poll(() => isInList('Grilled sea bream')).toBe(true);
  await tile(page, 'Garlic bread').click();
  await expect.poll(() => isInList('Garlic bread')).toBe(true);
  await expect(tile(page, 'Garlic bread')).toBeInViewport();

  const sizes = (selector: string) =>
    orderSide(page)
      .locator(selector)
      .evaluateAll((parts) => parts.map((part) => [part.clientWidth, part.clientHeight]));
  expect(Math.min(...(await sizes('button:visible')).flat())).toBeGreaterThanOrEqual(48);
  const before = await sizes('.order-line');
  await button(page, 'More options').click();
  await expect(orderSide(page).getByRole('checkbox').first()).toBeVisible();
  expect(await sizes('.order-line')).toEqual(before);
});
