/*
 * Checks that the sales figures agree wherever they are shown: dashboard, chart details, revenue
 * tab, order summary and cashier report. The tests read amounts from the screen as text, turn them
 * into numbers and compare them with each other rather than with fixed sums, so they hold for
 * whatever the demo data contains. The first test also makes reports fail or lag, to see that no
 * figure is shown for a day it doesn't belong to.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { dialog, openOrderScreen, press, tapItem } from './order-steps.ts';
import { addTip, openSettlement, payCash, tendered } from './settlement-steps.ts';
import { button, pickDay, setFirstPage } from './steps.ts';
import { landOn, openFromMenu, summaryRows } from './summary-steps.ts';

/**
 * Used as a category name. Treated as markup, it would become a broken image and not the text that
 * is looked for.
 */
const MARKUP = '<img src=x onerror=alert(1)>';
/**
 * The amount at the very end of a text: "Paid 3 x 12.50" gives 12.5. Without one the result is
 * NaN, which fails the comparisons and doesn't pass for a zero.
 */
const amountIn = (text: string | null) => Number(/-?\d+\.\d\d(?=\s*$)/.exec(text ?? '')?.[0]);
const totalSales = (page: Page) => page.getByRole('button', { name: /^Total sales/ });
const card = (page: Page, name: string) => page.getByRole('group', { name });

/** What a screen reader gets of the chart on top, added up by series. */
async function charted(page: Page, name: string | RegExp, series = 0): Promise<number> {
  // Series 0 is the first cell after the row header. `allTextContents` doesn't wait, so a table
  // that isn't drawn yet adds up to 0; callers wait for it first or poll.
  const cells = page
    .getByRole('table', { name })
    .locator(`tr:has([scope=row]) td:nth-of-type(${series + 1})`);
  return (await cells.allTextContents()).reduce((sum, cell) => sum + amountIn(cell), 0);
}

test('the owner reads a day, its details and the revenue, and never an old day under a new date @phone', async ({
  page,
  office,
}) => {
  await office.demo('table/category', { set: { name: MARKUP } });
  await landOn(page, office, '0');
  await openFromMenu(page, 'Dashboard');
  await expect(card(page, 'Top selling items').locator('.share-rows')).toBeVisible();
  const today = amountIn(await totalSales(page).textContent());
  // Without sales, the comparisons below would only match zeros.
  expect(today).toBeGreaterThan(0);
  // One decimal of precision allows a difference below 0.05, for rounding in the single bars.
  expect(await charted(page, 'Sales')).toBeCloseTo(today, 1);
  // The tab must not scroll sideways, even with the long category name.
  expect(await page.locator('overview').evaluate((tab) => tab.scrollWidth - tab.clientWidth)).toBe(0);

  await button(page, 'Categories').click();
  await expect(dialog(page)).toContainText(MARKUP);
  await expect(dialog(page)).toBeVisible();
  await page.keyboard.press('Escape');

  await button(page, 'Weekly').click();
  // A header and seven days.
  await expect(page.getByRole('table', { name: 'Sales' }).getByRole('row')).toHaveCount(8);
  const week = await charted(page, 'Sales');
  await button(page, 'Sales').click();
  await expect.poll(() => charted(page, /^Weekly Sales/, 1)).toBeCloseTo(week, 1);
  await expect(page.locator('page-chart-detail main')).toContainText(/^\s*\d\d\/\d\d\/\d{4}/);
  await button(page, 'Show as a table').click();
  // The last row of the week is today.
  expect(amountIn(await page.locator('page-chart-detail .figure-row').last().textContent())).toBe(today);
  await button(page, 'Back').click();

  await page.getByRole('tab', { name: 'Revenue' }).click();
  await expect
    .poll(async () => amountIn(await page.locator('revenue .data-value').textContent()))
    .toBeCloseTo(week, 1);
  await button(page, 'Monthly').click();
  await expect(page.locator('revenue .selected')).toContainText(today.toFixed(2));
  await page.getByRole('tab', { name: 'Overview' }).click();
  // Neither the week nor the month chosen elsewhere may linger in the day's total.
  await expect(totalSales(page)).toContainText(today.toFixed(2));

  // Each of the two reports fails once, in a different way: one answers with an error status, the
  // other with an HTTP error.
  await office.demo('faults', {
    path: 'report/dailyflash',
    kind: 'reply',
    reply: { status: 'error' },
    times: 1,
  });
  await office.demo('faults', { path: 'report/paymentsummary', kind: 'http', status: 500, times: 1 });
  await pickDay(page, 1);
  await expect(page.locator('ion-toast')).toHaveText(/Something went wrong/);
  // A dash, neither a zero nor the figure of the day shown before.
  await expect(totalSales(page)).toContainText('–');
  await expect(page.locator('ion-toast')).toHaveCount(0);
  // Slow figures are no zeros either.
  await office.demo('faults', { path: 'report/dailyflash', kind: 'delay', ms: 2000, times: 1 });
  await button(card(page, 'Payment summary'), 'Try again').click();
  // The button is gone while the delayed report is still on its way, so the next check sees the
  // dash during loading and not the one from the failure.
  await expect(button(page, 'Try again')).toHaveCount(0);
  await expect(totalSales(page)).toContainText('–');
  await expect(totalSales(page)).toContainText(/[1-9]\.\d\d/);
  await expect(card(page, 'Payment summary').locator('.share-rows')).toBeVisible();
  await pickDay(page, 0);
  await expect(totalSales(page)).toContainText(today.toFixed(2));
});

test('a day just worked is the same in the order summary, the dashboard and the cashier report', async ({
  page,
  office,
}) => {
  await setFirstPage(office, 'manager', '2');
  await openOrderScreen(page);
  await tapItem(page, 'Garlic bread');
  await openSettlement(page);
  await addTip(page, '2');
  // Read before paying, while the settlement still shows it.
  const paid = await tendered(page);
  const settled = async () => (await office.demo<unknown[]>('table/folio?state=settled')).length;
  const before = await settled();
  await payCash(page, { amount: '20' });
  // The reports are opened only after the back office counts the order as settled.
  await expect.poll(settled, { timeout: 30_000 }).toBe(before + 1);

  await press(page, 'Close');
  await openFromMenu(page, 'Order summary');
  const running = summaryRows(page).getByRole('button', { name: /^Pay/ });
  await expect(running.first()).toBeVisible();
  // What the running orders still owe, added up from the captions of their Pay buttons.
  const due = (await running.allTextContents()).reduce((sum, caption) => sum + amountIn(caption), 0);

  await openFromMenu(page, 'Dashboard');
  // Sales count running orders as well as paid ones, so the total is the sum of both.
  await expect(totalSales(page)).toContainText((paid + due).toFixed(2));
  await expect(card(page, 'Payment summary')).toContainText(paid.toFixed(2));

  await openFromMenu(page, 'Cashier report');
  const rows = page.frameLocator('page-cashier-report iframe').getByRole('row');
  // Several rows can start with the same word, and the first one is taken.
  for (const [name, amount] of Object.entries({ Total: paid + due, Paid: paid, Due: due, Tips: 2 }))
    await expect(rows.filter({ hasText: new RegExp(`^${name}`) }).first()).toContainText(amount.toFixed(2));
});
