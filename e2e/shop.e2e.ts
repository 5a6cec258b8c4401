import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import {
  answer,
  dialogsClosed,
  type Folio,
  line,
  lines,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  press,
  quickPay,
  scan,
} from './order-steps.ts';
import { openSettlement, payButton, settlement } from './settlement-steps.ts';
import { button, dismissAlert, expectFirstPage } from './steps.ts';

test.use({ officeOptions: NO_HISTORY });

/** Item codes as they are printed on goods, or on the shop's own labels, by those of the demo. */
const GOODS = {
  833: { name: 'Cola', code: '5000112637922' },
  951: { name: 'Coffee beans, 250 g', code: 'CB-0250' },
  953: { name: 'Tote bag', code: '9780201379624' },
  WEIGHT: { name: 'Salad bar, by the kilo', code: '2000000000015' },
  LAST3: { name: 'Braised short rib', code: '2000000000022' },
};
const { 833: COLA, 951: BEANS, 953: BAG, WEIGHT: SALAD, LAST3: RIB } = GOODS;

async function openShop(page: Page, office: BackOffice, user: string): Promise<void> {
  for (const [SKU, { code }] of Object.entries(GOODS))
    await office.demo('table/product', { where: { SKU }, set: { SKU: code } });
  await office.demo('table/menu_stock', { set: { product_stock: 0 } });
  await openOrderScreen(page, user);
}

async function scanAll(page: Page, ...goods: { code: string }[]): Promise<void> {
  for (const { code } of goods) await scan(page, code);
}

const missed = (page: Page, name = '') =>
  page.getByText(new RegExp(`Not added, scan it again.*${name}`)).last();

/** It is on nobody's bill, and whoever has scanned it knows. */
async function expectMissed(page: Page, { name, code }: { name: string; code: string }): Promise<void> {
  await scan(page, code);
  await expect(missed(page, name)).toBeVisible();
}

/** What has been paid for, bill by bill. */
async function expectBills(office: BackOffice, ...bills: string[][]): Promise<void> {
  const namesOf = ({ orderdata }: Folio) => orderdata.map(({ product_name }) => product_name);
  const paid = async () =>
    (await office.demo<Folio[]>('table/folio')).filter(({ state }) => state === 'settled');
  await expect.poll(async () => (await paid()).map(namesOf).slice(-bills.length)).toEqual(bills);
}

test("a reader's keys press nothing in a shop, and each item is on its customer's bill or is named", async ({
  page,
  office,
}) => {
  await openShop(page, office, 'manager');
  await menuSide(page).getByRole('searchbox').focus();
  await scanAll(page, BEANS, COLA);
  await expect(lines(page)).toHaveCount(2);
  await expect(menuSide(page).getByRole('searchbox')).toHaveValue('');

  // "Oh, and this bag": the note was tapped last.
  await openSettlement(page);
  await button(settlement(page), '+20').click();
  await expectMissed(page, BAG);
  await payButton(page).click();
  const change = page.getByRole('alertdialog').filter({ hasText: 'Change due' });
  await expect(change).toContainText('Money tendered$ 20.00Change due$ 6.30');
  // The next customer's. The notice of the saved bill may hide that it is missing, but not for long.
  await scanAll(page, COLA);
  await dismissAlert(page, 'Change due');
  await expect(missed(page, COLA.name)).toBeVisible();
  await dialogsClosed(page);
  await expect(lines(page)).toHaveCount(0);
  await scanAll(page, COLA);

  const payAndScan = async (...goods: (typeof COLA)[]) => {
    await office.demo('faults', { path: 'order/save', kind: 'delay', ms: 1500 });
    await page.getByRole('button', { name: /^Quick pay/ }).tap();
    await expect(page.locator('.loader')).toBeVisible();
    await scanAll(page, ...goods);
  };
  // The next one's goods lie there before this one's bill is stored.
  await payAndScan(BAG, BEANS);
  await expect(line(page, BEANS.name)).toBeVisible();
  await expect(lines(page)).toHaveCount(2);
  await quickPay(page);

  // A question isn't answered, and a scale is no reader.
  await scanAll(page, RIB);
  await expectMissed(page, COLA);
  await answer(page, 'Yes');
  await scanAll(page, SALAD);
  await expect(page.locator('keypad')).toBeVisible();
  await expectMissed(page, COLA);
  await scan(page, '0.45');
  await expect(line(page, SALAD.name)).toContainText('0.45');
  await press(page, 'Discount');
  await expectMissed(page, COLA);
  await answer(page, 'Close');
  await expect(lines(page)).toHaveCount(2);
  await quickPay(page);

  // One that was set aside is somebody else's.
  await scanAll(page, BAG);
  await button(page, 'New order').tap();
  await expect(lines(page)).toHaveCount(0);
  await scanAll(page, COLA);
  await payAndScan(BEANS);
  await expect(missed(page, BEANS.name)).toBeVisible();
  await expect(lines(page)).toHaveText([new RegExp(BAG.name)]);
  await expectBills(
    office,
    [BEANS.name, COLA.name],
    [COLA.name],
    [BAG.name, BEANS.name],
    [RIB.name, SALAD.name],
    [COLA.name],
  );
});

test('codes on the PIN page lock nobody out, where users are signed out after each order', async ({
  page,
  office,
}) => {
  await openShop(page, office, 'counter');
  for (let customer = 0; customer < 6; customer++) {
    await scanAll(page, COLA);
    await expect(orderSide(page)).toContainText(COLA.name);
    await page.getByRole('button', { name: /^Quick pay/ }).tap();
    await scanAll(page, BAG);
    await expect(page.getByRole('group', { name: 'PIN' })).toBeVisible();
    await expect(missed(page, BAG.name)).toBeVisible();
    await scanAll(page, BAG, BEANS, COLA);
    await expect(missed(page)).toBeVisible();
    await page.keyboard.type(customer % 2 ? '5005' : '5005\n');
    await expectFirstPage(page);
    await expect(lines(page)).toHaveCount(0);
  }
  await expectBills(office, ...Array.from({ length: 6 }, () => [COLA.name]));
});
