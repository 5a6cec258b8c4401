import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { cutLine } from './network-steps.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  type Folio,
  NO_HISTORY,
  orderSide,
  pick,
  press,
  save,
  tapItem,
} from './order-steps.ts';
import { expectTickets } from './print-steps.ts';
import { button, dismissAlert, restart, stored } from './steps.ts';
import { landOn, openFromMenu, summary, summaryRows } from './summary-steps.ts';

const tab = (page: Page, name: string) => page.getByRole('tab', { name: new RegExp(`^${name}`) });
const tick = (page: Page, name: string) => page.getByRole('checkbox', { name, exact: true });
const action = (page: Page, name: string) => button(summary(page).locator('.actions'), name);
const headers = (page: Page) => summary(page).locator('thead .sort');
const running = (office: BackOffice) => office.demo<Folio[]>('table/folio?state=running');

async function addRunning(office: BackOffice, count: number): Promise<void> {
  const [sample] = await running(office);
  for (let copy = 1; copy <= count; copy++) {
    const guestdata = { ...sample.guestdata, display_order_no: `X-${copy}`, fname: `<b>Guest ${copy}` };
    await office.demo('table/folio', { add: { ...sample, guestdata, foliounkid: undefined } });
  }
}

test.describe('with past days', () => {
  test.use({ officeOptions: ['--history', '1'] });

  test('75 running orders page, tick and search; an order gives the list back as it was @phone', async ({
    page,
    office,
  }) => {
    await addRunning(office, 68);
    await landOn(page, office, '0');
    await expect(tab(page, 'Running')).toHaveText('Running 75');
    await expect(summaryRows(page)).toHaveCount(30);
    await summary(page).locator('list-state').scrollIntoViewIfNeeded();
    await expect(summaryRows(page)).toHaveCount(60);
    await tick(page, 'Select all').tap();
    await expect(summary(page).locator('.card-head b')).toHaveText('75 selected');
    await expect(action(page, 'Recall')).toBeDisabled();

    await office.demo('faults', { path: 'order/list', kind: 'delay', ms: 1500, times: 1 });
    const slow = page.waitForResponse((reply) => !!reply.request().postData()?.includes('guest 1'));
    for (const text of ['guest 1', 'guest 42']) {
      const asked = page.waitForRequest((request) => !!request.postData()?.includes(text));
      await summary(page).getByRole('searchbox').fill(text);
      await asked;
    }
    await slow;
    await expect(summaryRows(page)).toHaveText([/X-42.*<b>Guest 42/]);
    await button(page, 'Clear search').tap();

    await summary(page).locator('date-field button').tap();
    await expect(page.locator('.calendar-day-active:focus')).toBeVisible();
    await page.keyboard.press('ArrowRight');
    await expect(page.locator('.calendar-day-active:focus')).toBeVisible();
    const yesterday = new Date(Date.now() - 24 * 3600_000);
    if (new Date().getDate() === 1) await button(page, 'Previous month').tap();
    await page.locator(`[data-month="${yesterday.getMonth() + 1}"][data-day="${yesterday.getDate()}"]`).tap();
    // Nothing runs any more on that day.
    await expect(tab(page, 'All')).toHaveAttribute('aria-selected', 'true');
    await tab(page, 'Settled').tap();
    await button(page.locator('.strip'), 'Dine-in orders').tap();
    await button(summary(page), 'Order').tap();
    await expect(summary(page).locator('[aria-sort=ascending]')).toHaveText('Order');
    await expect(summaryRows(page).first()).toContainText('Settled');
    // The counts come after the rows.
    const settled = await office.demo<{ guestdata: { ordertype: string } }[]>('table/folio?state=settled');
    const dinners = settled.filter(({ guestdata }) => guestdata.ordertype === 'DINEIN');
    await expect(tab(page, 'Settled')).toHaveText(`Settled ${dinners.length}`);
    const before = await summary(page).locator('.filters, tbody').allInnerTexts();

    const order = summaryRows(page).nth(14);
    await expect(order).not.toBeInViewport();
    await order.locator('.link').dblclick();
    await expect(orderSide(page)).toBeAttached();
    await press(page, 'Close');
    await expect.poll(() => summary(page).locator('.filters, tbody').allInnerTexts()).toEqual(before);
    await expect(order).toBeInViewport();
    await expect(button(page.locator('.strip'), 'Dine-in orders')).toHaveAttribute('aria-pressed', 'true');
    expect(await stored(page, 'lastOrderSummaryFilter')).toBeNull();
    await expect.poll(() => office.demo('table/lock')).toEqual([]);
  });
});

test.describe('today', () => {
  test.use({ officeOptions: NO_HISTORY });

  test('on a low screen, the buttons for ticked orders come along, and an order gives the place back', async ({
    page,
    office,
  }) => {
    await addRunning(office, 20);
    await landOn(page, office, '0');
    await page.setViewportSize({ width: 667, height: 375 });
    const order = summaryRows(page).nth(14);
    await order.getByRole('checkbox').tap();
    await expect(action(page, 'Void')).toBeInViewport({ ratio: 1 });
    await expect(order).toBeInViewport();
    await order.locator('.link').dblclick();
    await expect(orderSide(page)).toBeAttached();
    await press(page, 'Close');
    await expect(order).toBeInViewport();
  });

  test('columns are chosen and kept; orders are voided and settled from the list', async ({
    page,
    office,
  }) => {
    await landOn(page, office, '0');
    await button(page, 'Settings').tap();
    for (const name of ['Due', 'Pax']) await tick(page, name).tap();
    await expect(dialog(page)).toContainText('At most 8 columns');
    await expect(button(dialog(page), 'Save')).toBeDisabled();
    await answer(page, 'Close');
    await button(page, 'Settings').tap();
    for (const name of ['Due', 'Receipt no']) await tick(page, name).tap();
    await tab(page, 'Arrangement').tap();
    const handle = (name: string) => dialog(page).getByRole('group', { name }).locator('ion-reorder');
    await handle('Due').hover();
    await page.mouse.down();
    const { x, y } = (await handle('Time').boundingBox())!;
    await page.mouse.move(x + 10, y + 5, { steps: 12 });
    await page.mouse.up();
    await answer(page, 'Save');
    const chosen = ['Order', 'Due', 'Time', 'Room / table', 'Order type', 'Guest name', 'User', 'Status'];
    await expect(headers(page)).toHaveText(chosen);
    expect(JSON.stringify(await office.demo('table/user?username=manager'))).toContain('"id":"due"');
    await restart(page);
    await expect(headers(page)).toHaveText(chosen);

    await action(page, 'Void').tap();
    await dismissAlert(page, 'Please select at least one order to continue!');
    await summaryRows(page).last().getByRole('checkbox').tap();
    await action(page, 'Create PDF').tap();
    await expect(dialog(page).getByRole('document')).toContainText('Total');
    await page.keyboard.press('Escape');
    await dialogsClosed(page);
    // Any sooner, and this would be the second half of a double tap.
    await page.waitForTimeout(700);
    await action(page, 'Void').tap();
    await answer(page, 'Void');
    await pick(page, 'Guest left');
    await expect(tab(page, 'Voided')).toHaveText('Voided 1');
    await expectTickets(office, 'Kitchen', 'Voided KOT');

    await summaryRows(page).first().getByRole('button', { name: /^Pay/ }).tap();
    await expect.poll(() => office.demo('table/lock')).toHaveLength(1);
    await answer(page, 'Close');
    await expect.poll(() => office.demo('table/lock')).toEqual([]);

    for (const row of [0, 1]) await summaryRows(page).nth(row).getByRole('checkbox').tap();
    await action(page, 'Settle').tap();
    await dialog(page)
      .getByRole('button', { name: /^(Pay|Settle)/ })
      .tap();
    await expect(tab(page, 'Settled')).toHaveText('Settled 2');
    await expect(summaryRows(page)).toHaveCount(4);
  });

  test('a refused list can be tried again; offline the terminal lists what it has saved', async ({
    page,
    office,
  }) => {
    const reply = { status: 'error', message: 'The day is being closed.' };
    await landOn(page, office, '0', 'waiter');
    await expect.poll(() => stored(page, 'synced-utc')).toBeTruthy();
    await expect(summaryRows(page)).toHaveCount(3);
    await office.demo('faults', { path: 'order/list', kind: 'reply', reply, times: 1 });
    await tab(page, 'All').tap();
    await dismissAlert(page, reply.message);
    await button(summary(page), 'Try again').tap();
    await expect(summaryRows(page)).toHaveCount(3);
    await expect(summary(page).getByRole('button', { name: /^Pay/ })).toHaveCount(0);
    await summary(page).locator('date-field button').tap();
    await dismissAlert(page, 'orders of other days');

    await openFromMenu(page, 'Take away');
    await tapItem(page, 'Garlic bread');
    await cutLine(page);
    await save(page);
    await press(page, 'Close');
    await summary(page).getByRole('searchbox').fill('takeaway');
    await expect(summaryRows(page)).toHaveCount(1);
    await summaryRows(page).locator('.link').tap();
    await expect(orderSide(page)).toContainText('Garlic bread');
  });
});
