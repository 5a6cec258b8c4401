import type { Page } from '@playwright/test';
import type { PageName } from '../src/shell/pages.ts';
import { expect, test } from './fixtures.ts';
import { seat } from './floor-steps.ts';
import { alertRow, alerts, openAlerts } from './online-steps.ts';
import { answer, dialog, lines, NO_HISTORY, tapItem } from './order-steps.ts';
import { KITCHEN, press, type Road, STORE } from './page-roads.ts';
import { chooseTender, openSettlement, payButton, settlement, tender } from './settlement-steps.ts';
import { button, dismissAlert, expectFirstPage, logOut, openUserMenu, signIn } from './steps.ts';
import { landOn, openFromMenu } from './summary-steps.ts';

// What becomes of typed work at a new build, when an alert is tapped, at the browser's "Back", and when the session
// ends in another tab. A page asks; a dialog can't be left by a tap, so only the browser asks; an order comes back.

test.use({ platform: 'web', officeOptions: [...NO_HISTORY, '--guest-orders'] });

const { OrderInformationComponent, ChangePasswordComponent, GuestDatabasePage } = KITCHEN;
const PAGES: Partial<Record<PageName, Road>> = {
  NewPoFormPage: STORE.NewPoFormPage,
  NewGrnFormPage: STORE.NewGrnFormPage,
  NewGoodsReturnFormPage: STORE.NewGoodsReturnFormPage,
  NewIndentFormPage: STORE.NewIndentFormPage,
  NewStockTransferFormPage: STORE.NewStockTransferFormPage,
  NewPhysicalStockFormPage: STORE.NewPhysicalStockFormPage,
  NewStockAdjustmentFormPage: STORE.NewStockAdjustmentFormPage,
  NewManufactureFormPage: STORE.NewManufactureFormPage,
  NewMarketListFormPage: STORE.NewMarketListFormPage,
};
const DIALOGS: Partial<Record<PageName, Road>> = {
  OrderInformationComponent,
  ChangePasswordComponent,
  GuestDatabasePage: ['guest-form', ...GuestDatabasePage.slice(1), 'page-guest-database [title=Add]'],
};

async function tapAlert(page: Page): Promise<void> {
  await openAlerts(page);
  await alerts(page).getByRole('group').first().getByRole('button').first().click();
}

/** As the cache worker announces it, and then nobody touches the screen. */
async function deployBuild(page: Page): Promise<void> {
  await page.evaluate(`new BroadcastChannel('sw-messages').postMessage({ reload: true })`);
  await page.clock.fastForward(10_000);
}

/** The user stays. */
async function goBack(page: Page): Promise<void> {
  const question = page.waitForEvent('dialog');
  await page.evaluate('void setTimeout(() => history.back())');
  await (await question).dismiss();
}

for (const [kind, roads] of Object.entries({ page: PAGES, dialog: DIALOGS })) {
  test(`what is typed on a ${kind} goes only with its user's consent, or with the session`, async ({
    page,
    office,
  }) => {
    await page.clock.install();
    await landOn(page, office, '0');
    const second = await page.context().newPage();
    await second.goto('/logo.svg');
    await page.bringToFront();

    for (const [name, [element, ...presses]] of Object.entries(roads)) {
      await test.step(name, async () => {
        await expect(alertRow(page)).toBeVisible();
        await press(page, name, ...presses);
        const typed = page
          .locator(element)
          .locator(':is(form-field, entry-field) :is(input, textarea)')
          .first();
        await typed.click();
        await typed.fill('Fresh');
        // A remark on a production may concern other days.
        if (name === 'NewManufactureFormPage') await typed.blur().then(() => answer(page, 'OK'));

        await deployBuild(page);
        if (kind === 'page') {
          await tapAlert(page);
          await expect(dialog(page)).toContainText('Close without saving your changes?');
          await answer(page, 'Cancel');
        } else {
          await expect(alertRow(page).click({ timeout: 500 })).rejects.toThrow();
        }
        await goBack(page);
        await expect(typed).toHaveValue('Fresh');

        const reloaded = page.waitForEvent('load');
        await second.evaluate(`localStorage.setItem('logout-event', Math.random())`);
        await reloaded;
        await expectFirstPage(page);
      });
    }
  });
}

test('an order comes back, and a payment that was cut off is told', async ({ page, office }) => {
  await page.clock.install();
  await landOn(page, office, '0');
  const takeUp = async () => {
    await openFromMenu(page, 'Take away');
    await expect(lines(page)).toHaveCount(1);
  };
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Salads', 'Greek salad');
  await expect(lines(page)).toHaveCount(1);
  await deployBuild(page);
  await tapAlert(page);
  await expect(page.locator('page-dinein')).toBeVisible();
  await takeUp();

  await page.goBack();
  await page.goForward();
  await expectFirstPage(page);
  await button(page.locator('ion-toast').filter({ hasText: 'Not saved' }), 'Recall').click();
  await expect(lines(page)).toHaveCount(1);

  await openSettlement(page);
  await chooseTender(page, 'Cash');
  await tender(page, '1');
  await payButton(page).click();
  await expect(payButton(page)).toContainText('9.60');
  await deployBuild(page);
  await goBack(page);
  await expect(settlement(page)).toBeVisible();

  const second = await page.context().newPage();
  await second.goto('/');
  await logOut(second);
  await signIn(page);
  await dismissAlert(page, 'Cash 1.00: This payment was not recorded.');
  await takeUp();
});

test('a take-away user is offered what he had begun at a table, and told of it before he logs out', async ({
  page,
  office,
}) => {
  await landOn(page, office, '2');
  await button(page, 'Close').click();
  await openFromMenu(page, 'Dine-in');
  await seat(page, '5');
  await tapItem(page, 'Salads', 'Greek salad');
  await expect(lines(page)).toHaveCount(1);
  await page.reload();
  await expect(lines(page)).toHaveCount(0);
  await button(page.locator('ion-toast').filter({ hasText: 'New Order-1 (5)' }), 'Recall').click();
  await expect(lines(page)).toHaveCount(1);

  await page.reload();
  await expect(lines(page)).toHaveCount(0);
  await button(page, 'Close').click();
  await expect(page.locator('page-orderscreen')).toHaveCount(0);
  await openUserMenu(page);
  await button(page.locator('user-action'), 'Log out').click();
  await expect(dialog(page)).toContainText('Not saved: New Order-1 (5)');
});
