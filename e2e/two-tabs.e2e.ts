import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { setNetwork } from './network-steps.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  foliosWith,
  line,
  lines,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  pick,
  press,
  quickPay,
  recall,
  save,
  stripOrder,
  tapItem,
} from './order-steps.ts';
import { button } from './steps.ts';

test.use({ officeOptions: NO_HISTORY });

const SALAD = 'Greek salad';
const RIBS = 'Barbecue ribs';
const CHANGED = 'changed on another terminal';

/** The seed has some with this salad too. */
const ours = async (office: BackOffice) => (await foliosWith(office, SALAD)).at(-1)!;
const addRibs = (page: Page) => tapItem(page, 'Mains', RIBS);

async function anotherTab(page: Page): Promise<Page> {
  const tab = await page.context().newPage();
  await tab.goto('/');
  await expect(menuSide(tab).locator('.tile').first()).toBeVisible({ timeout: 30_000 });
  return tab;
}

test("two tabs neither double nor overwrite each other's work", async ({ page, office }) => {
  await openOrderScreen(page);
  for (const count of ['1', '2', '3']) {
    await (count === '1' ? tapItem(page, 'Salads', SALAD) : button(line(page, SALAD), 'One more').tap());
    await expect(line(page, SALAD).locator('.value')).toHaveText(count);
  }
  const stored = () => page.evaluate(() => localStorage.getItem('unsavedDirtyOrders'));
  await expect.poll(stored).toContain('"quantity":3');
  const second = await anotherTab(page);
  await expect(lines(second)).toHaveCount(0);
  await page.reload();
  await expect(lines(page)).toHaveCount(1, { timeout: 30_000 });
  await save(page);
  const number = (await ours(office)).guestdata.display_order_no;

  await test.step('a reload in the line dialog keeps the voided part', async () => {
    await recall(page, number);
    await button(line(page, SALAD), SALAD).tap();
    await answer(page, 'One less');
    await expect(dialog(page)).toContainText('Void or wastage');
    await answer(page, 'Void');
    await pick(page, 'Guest changed their mind');
    await expect(dialog(page).locator('.value')).toHaveText('2');
    await answer(page, 'One less');
    await expect(dialog(page).locator('.value')).toHaveText('1');
    await page.reload();
    await expect(line(page, SALAD).locator('.value')).toHaveText('1', { timeout: 30_000 });
    await press(page, 'Save');
    await expect
      .poll(async () => (await ours(office)).orderdata)
      .toMatchObject([
        { quantity: 1, void: 0 },
        { quantity: 2, void: 1, reason: expect.stringMatching(/\d/) },
      ]);
    await dialogsClosed(page);
  });

  await test.step("offline, the second tab can't save over the first one's payment", async () => {
    await second.reload();
    await recall(second, number);
    await setNetwork(page, false);
    await recall(page, number);
    await addRibs(page);
    await quickPay(page);
    await addRibs(second);
    await press(second, 'Save');
    await expect(dialog(second)).toContainText(CHANGED);
    await setNetwork(page, true);
    await expect
      .poll(() => ours(office), { timeout: 20_000 })
      .toMatchObject({ state: 'settled', orderdata: [{}, {}, { product_name: RIBS, quantity: 1 }] });
  });
});

test('an order that another terminal has paid is not paid again', async ({ page, openBrowser, office }) => {
  await openOrderScreen(page);
  await tapItem(page, 'Salads', SALAD);
  await save(page);
  const number = (await ours(office)).guestdata.display_order_no;
  await setNetwork(page, false);
  await recall(page, number);
  await addRibs(page);
  await save(page);
  await recall(page, number);
  await setNetwork(page, true);
  await expect.poll(async () => (await ours(office)).orderdata, { timeout: 20_000 }).toHaveLength(2);

  const other = await openBrowser({ platform: 'electron' });
  await openOrderScreen(other, 'admin');
  await stripOrder(other, number).tap();
  await answer(other, 'Unlock');
  await expect(lines(other)).toHaveCount(2);
  await quickPay(other);

  await page.getByRole('button', { name: /^Quick pay/ }).tap();
  await expect(dialog(page)).toContainText(CHANGED);
  const { sums } = await ours(office);
  expect(sums.totalPaid).toBe(sums.finalTotal);
});
