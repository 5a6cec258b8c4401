/*
 * Checks that pages whose reads are slow or fail never claim to be empty, since a zero or "nothing
 * found" would then be untrue. For each outlet one test signs in and takes its pages in turn. Each
 * page is opened with its requests held back, then with failures, and at last with the back office
 * reachable again, when Try again has to go away.
 */
import type { Page, Route } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { BAR, KITCHEN, press, pressing, type Road, STORE } from './page-roads.ts';
import { setFirstPage, signIn } from './steps.ts';

const BACK_OFFICE = '**/index.php/**';

/** Runs in the page: whatever in the element says that there is nothing, or none. */
const saysNothing = (element: string): string => `(() => {
  const shown = [...document.querySelector('${element}').querySelectorAll('.note, .count, .stats b, .legend, [role=status]')]
    .filter((one) => one.checkVisibility())
    .map((one) => one.innerText.trim());
  return shown.filter((text) => /nothing|no .*found|no report|^\\W*0(\\.00)?$|\\(0\\)|\\b0 of 0\\b/i.test(text));
})()`;

/** Nobody answers while the page opens, then only failures come, then all is well again. */
async function openUnread(page: Page, name: string, [element, ...presses]: Road): Promise<void> {
  await page.goto('/');
  // All presses but the last are made with the network intact, and the wait for it to go idle
  // keeps earlier reads out of the held ones.
  await press(page, name, ...presses.slice(0, -1));
  await page.waitForLoadState('networkidle');
  const waiting: Route[] = [];
  let fails = false;
  const fail = (route: Route) => route.fulfill({ status: 500 });
  // A route that is only stored stays unanswered, so its request hangs until it is failed below.
  await page.route(BACK_OFFICE, (route) => (fails ? fail(route) : void waiting.push(route)));
  await press(page, name, ...presses.slice(-1));
  await expect(page.locator(element), name).toBeVisible();
  // Without at least one held request, the next check would prove nothing about slow reads.
  await expect.poll(() => waiting.length, name).toBeGreaterThan(0);
  // A lone zero counts as saying nothing, also behind a sign: "€ 0.00" is caught, "10" is not.
  expect(await page.evaluate(saysNothing(element)), `${name}, slow`).toEqual([]);

  // Set before the held requests are answered, so that whatever the page asks next fails at once
  // and is not held in turn.
  fails = true;
  await Promise.all(waiting.map(fail));
  const again = page.locator(element).getByRole('button', { name: 'Try again' }).first();
  await expect(again, name).toBeAttached();
  expect(await page.evaluate(saysNothing(element)), `${name}, failed`).toEqual([]);

  await page.unroute(BACK_OFFICE);
  await expect(async () => {
    // Some pages say it in an alert, too, and some have read again by themselves.
    for (const step of ['OK', 'Try again']) await page.evaluate(pressing(step));
    // The short timeout ends a round quickly, so that both buttons are pressed again if new ones
    // have come up.
    await expect(again, name).toHaveCount(0, { timeout: 1000 });
  }).toPass();
}

test.use({ platform: 'web' });

/**
 * Each name labels the failures of its page. A road is the selector of the element to check,
 * followed by the presses that lead to it.
 */
const LISTS = {
  Kitchen: [
    ['OrderSummaryPage', KITCHEN.OrderSummaryPage],
    ['DineInPage', KITCHEN.DineInPage],
    ['RoomServicePage', KITCHEN.RoomServicePage],
    ['DashboardPage', KITCHEN.DashboardPage],
    ['AccountLookupPage', KITCHEN.AccountLookupPage],
    ['CashieringPage', KITCHEN.CashieringPage],
    ['TransactionLockModal', KITCHEN.TransactionLockModal],
    ['ShiftManagerPage', KITCHEN.ShiftManagerPage],
    ['DayClosePage', KITCHEN.DayClosePage],
    ['DayCloseStepsPage', KITCHEN.DayCloseStepsPage],
    ['GuestDatabasePage', KITCHEN.GuestDatabasePage],
  ],
  'Garden Bar': [
    ['DeliveryManagerPage', BAR.DeliveryManagerPage],
    ['ContactlessOrdersPage', BAR.ContactlessOrdersPage],
    ['BlockedDeviceListModal', BAR.BlockedDeviceListModal],
  ],
  'Central Store': [
    ['ReportPage', STORE.ReportPage],
    ['PurchaseOrderPage', STORE.PurchaseOrderPage],
  ],
} satisfies Record<string, [string, Road][]>;

for (const [outlet, pages] of Object.entries(LISTS))
  test(`what is slow or fails to load in the ${outlet} doesn't look empty`, async ({ page, office }) => {
    await setFirstPage(office, 'manager', '0');
    await signIn(page, 'manager', { outlet });
    for (const [name, road] of pages as [string, Road][]) await openUnread(page, name, road);
  });
