import type { Browser, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import {
  answer,
  dialog,
  foliosWith,
  line,
  lines,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  press,
  recall,
  save,
  stripOrder,
  tapItem,
} from './order-steps.ts';
import { button, dismissAlert } from './steps.ts';

test.use({ officeOptions: NO_HISTORY });

const SALAD = ['Starters', 'Salads', 'Greek salad'];
const RIBS = ['Mains', 'Barbecue ribs'];

async function saveSalad(page: Page, office: BackOffice): Promise<string> {
  await tapItem(page, ...SALAD);
  await save(page);
  return (await foliosWith(office, 'Greek salad')).at(-1)!.guestdata.display_order_no;
}

async function secondTerminal(browser: Browser, office: BackOffice, user: string): Promise<Page> {
  const page = await browser.newPage({ baseURL: office.url, hasTouch: true });
  await page.addInitScript(`globalThis.PLATFORM = 'web'`);
  await openOrderScreen(page, user);
  return page;
}

test('two changed orders survive switching and a reload, and a double tap on Save saves once', async ({
  page,
  office,
}) => {
  await openOrderScreen(page);
  await tapItem(page, ...SALAD);
  await button(page, 'New order').tap();
  await expect(lines(page)).toHaveCount(0);
  await tapItem(page, ...RIBS);
  await recall(page, 'New Order-1');
  await tapItem(page, 'Starters', 'Salads', 'Tuna niçoise');
  await expect(lines(page)).toHaveCount(2);

  await page.reload();
  await expect(lines(page)).toHaveText([/Greek salad/, /Tuna niçoise/]);
  await recall(page, 'New Order-2');
  await expect(lines(page)).toHaveText([/Barbecue ribs/]);

  await office.demo('requests', undefined, 'DELETE');
  await button(page, 'Save').dblclick({ delay: 40 });
  await expect(lines(page)).toHaveText([/Greek salad/, /Tuna niçoise/]);
  await press(page, 'Close');
  await answer(page, 'Yes');
  await expect(lines(page)).toHaveCount(0);
  expect(await office.demo('requests?path=order/save')).toHaveLength(1);

  await page.reload();
  await expect(stripOrder(page, 'New Order-1')).toBeVisible();
  await expect(lines(page)).toHaveCount(0);
});

test('a second terminal is told of the lock, and the first of the change that was made over it', async ({
  page,
  office,
  browser,
}) => {
  await openOrderScreen(page);
  const number = await saveSalad(page, office);
  await recall(page, number);
  await tapItem(page, ...RIBS);
  await expect(stripOrder(page, number).getByRole('img')).toBeVisible();

  const other = await secondTerminal(browser, office, 'admin');
  await stripOrder(other, number).tap();
  await expect(dialog(other)).toContainText('This transaction is in use by another user.');
  await answer(other, 'Unlock');
  await button(line(other, 'Greek salad'), 'One more').tap();
  await save(other);

  await press(page, 'Save');
  await dismissAlert(page, 'changed on another terminal. Remember what you have added');
  await expect(line(page, 'Barbecue ribs')).toBeVisible();
  await press(page, 'Close');
  await answer(page, 'Yes');
  await expect(lines(page)).toHaveCount(0);
  await recall(page, number);
  await expect(button(line(page, 'Greek salad'), 'Quantity 2')).toBeVisible();

  await press(page, 'Close');
  await expect.poll(() => office.demo('table/lock')).toEqual([]);
  await other.close();
});

test('names from outside never act as markup', async ({ page, office }) => {
  const markup = (name: string) => `<img src=x onerror="throw 1">${name}`;
  await office.demo('table/product', { where: { SKU: '132' }, set: { product_name: markup('Salad') } });
  await office.demo('table/extra_charge', {
    where: { shortcode: 'PACK' },
    set: { chargename: markup('Bag') },
  });
  await openOrderScreen(page);
  await tapItem(page, 'Salads', markup('Salad'));
  await save(page);
  const [{ guestdata }] = await foliosWith(office, markup('Salad'));
  await recall(page, guestdata.display_order_no);

  await button(line(page, markup('Salad')), 'Remove').tap();
  await expect(dialog(page)).toContainText(markup('Salad'));
  await answer(page, 'Cancel');
  await orderSide(page)
    .getByRole('button', { name: /^Extra charge/ })
    .tap();
  await expect(dialog(page)).toContainText(markup('Bag'));
  await expect(page.locator('img[src=x]')).toHaveCount(0);
});
