/*
 * Drives the item lookup screen in the browser, first with a manager and a waiter side by side,
 * then with a manager alone on a marketplace's menu. The first test makes its changes on the
 * manager's page and looks for them in the waiter's storage and open order. Its steps build on one
 * another: the bread's stock goes from 2.5 to 41, 40 and 7, so none can be moved or dropped alone.
 * Faults queued at the back office decide how the next matching requests end.
 */
import type { Page } from '@playwright/test';
import { readSheet } from 'read-excel-file/node';
import writeExcelFile from 'write-excel-file/node';
import { expect, test } from './fixtures.ts';
import { idle } from './inventory-steps.ts';
import { answer, dialog, line, NO_HISTORY, openOrderScreen, press, tapItem } from './order-steps.ts';
import { button, dismissAlert, field, setFirstPage, signIn, stored } from './steps.ts';
import { landOn, openFromMenu } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const BREAD = 'Garlic bread';
/**
 * The name has to match in full, so an item whose longer name contains this one is not taken for
 * it.
 */
const item = (page: Page, name: string) =>
  page.locator('item-table tbody tr', { has: page.getByText(name, { exact: true }) });

/**
 * Expects the dialog to be open, and doesn't wait for an outcome: the caller checks for the toast
 * or the alert. After a refused empty reason the same dialog is filled again.
 */
async function freeze(page: Page, reason: string): Promise<void> {
  await field(page, 'Reason for freezing').fill(reason);
  await answer(page, 'Freeze');
}

/**
 * Ends after the first Next, not at the end of the import. A sheet whose stock column has to be
 * chosen is then at that choice, an exported one already at its result. The rows must include the
 * bread, which is what shows that the file has been read.
 */
async function importStock(page: Page, rows: (string | number)[][]): Promise<void> {
  const buffer = await writeExcelFile(rows).toBuffer();
  await button(page, 'Import').click();
  await dialog(page).locator('[type=file]').setInputFiles({ name: 'stock.xlsx', mimeType: '', buffer });
  await expect(dialog(page)).toContainText(BREAD);
  await answer(page, 'Next');
  await idle(page);
}

test('what a manager freezes and counts holds at once on a waiter’s open order', async ({
  page,
  other: waiter,
  office,
}) => {
  await setFirstPage(office, 'waiter', '2');
  await Promise.all([openOrderScreen(waiter, 'waiter'), landOn(page, office, '0')]);
  await openFromMenu(page, 'Item lookup');
  // Reads the waiter's storage, not the manager's, so a match proves that the change has reached
  // the other browser.
  const frozen = async () => JSON.stringify(await stored(waiter, 'APP_freezeitem'));

  // The one refusal is still there for the reason "Oven", which shows that the empty reason before
  // it was stopped on the page and sent no request.
  await office.demo('faults', {
    path: 'itemlookup/freeze',
    kind: 'reply',
    reply: { status: 'error', message: 'Not now' },
    times: 1,
  });
  await button(item(page, BREAD), 'On sale').click();
  await freeze(page, '');
  await expect(page.locator('ion-toast')).toHaveText('Please enter a reason.');
  await freeze(page, 'Oven');
  await dismissAlert(page, 'Not now');

  await button(item(page, BREAD), 'On sale').click();
  // The reason contains markup, and the waiter's alert has to show it as the characters typed.
  await freeze(page, '<i>Oven</i> down');
  await dismissAlert(page, 'Stock update successfully.');
  // Without this wait the tap could come before the news, and would put the bread on the order.
  await expect.poll(frozen).toContain('Oven');
  await tapItem(waiter, BREAD);
  await dismissAlert(waiter, '<i>Oven</i> down');

  // The waiter can't read the list now, and goes by what the notice says.
  await office.demo('faults', {
    path: 'itemlookup/getfreezeitem',
    kind: 'reply',
    reply: { status: 'error' },
    user: 'waiter',
    times: 9,
  });
  await item(page, BREAD).getByRole('checkbox').click();
  await button(page, 'Release').click();
  await answer(page, 'Release');
  await dismissAlert(page, 'Stock update successfully.');
  await expect.poll(frozen).not.toContain('Oven');
  await tapItem(waiter, BREAD);
  await expect(line(waiter, BREAD)).toBeVisible();

  // Finds the stock button by the dash it shows while nothing has been counted, so this works
  // until the first count succeeds. The lost request leaves the dash in place for the second call.
  const count = async (stock: string) => {
    await button(item(page, BREAD), '–').click();
    await page.getByRole('textbox', { name: 'Stock' }).fill(stock);
    await answer(page, 'Save');
  };
  await office.demo('faults', { path: 'itemlookup/itemstockupdate', kind: 'lose-request', times: 1 });
  await count('9');
  await dismissAlert(page, 'enter it again');
  await count('2.5');
  await dismissAlert(page, 'The stock has been updated.');
  await expect(button(item(page, BREAD), '2.50')).toBeVisible();

  await importStock(page, [
    ['ItemName', 'Stock', 'Counted'],
    [BREAD, 3, 41],
  ]);
  // The sheet offers 3 under Stock and 41 under Counted. Switching the column has to bring 41 into
  // the preview.
  await dialog(page).getByRole('button', { name: 'Stock' }).click();
  await page.getByRole('option', { name: 'Counted' }).click();
  await answer(page, 'Next');
  await idle(page);
  await expect(dialog(page).locator('td:not(.wrong)')).toHaveText([BREAD, '41']);
  await answer(page, 'Finish');
  await dismissAlert(page, 'The stock has been updated.');
  await expect(button(item(page, BREAD), '41.00')).toBeVisible();
  await expect
    .poll(() => stored(waiter, 'APP_stockitem'))
    .toContainEqual(expect.objectContaining({ product_stock: 41 }));

  // The bread tapped after the release has been on the unsaved order all along. Saving sells it
  // now: 41 - 1 = 40.
  await press(waiter, 'Save');
  await expect(button(item(page, BREAD), '40.00')).toBeVisible();

  // An exported sheet that comes back with one change takes back nothing that was sold meanwhile.
  const [download] = await Promise.all([page.waitForEvent('download'), button(page, 'Export').click()]);
  expect(download.suggestedFilename()).toMatch(/^MenuItemStock/);
  const rows = await readSheet(await download.path());
  // The third column keeps the stock as it was at the export. Comparing it with the second tells a
  // row that was edited from one that was not.
  const changed = rows.map(([name, stock, was]) => [name, name === BREAD ? 7 : stock, was]) as string[][];
  // Sets the whole table to -2 after the export, so every figure in the sheet is out of date by
  // the time it returns.
  await office.demo('table/menu_stock', { set: { product_stock: -2 } });
  await importStock(page, changed);
  // Takes off the heading and the bread. With 10 rows, 8 others remain: 7 without a stock and 1
  // whose stock was not edited.
  const others = rows.length - 2;
  await expect(dialog(page).getByRole('status')).toHaveText([
    `${others - 1} left out, not filled in`,
    '1 left out, unchanged',
  ]);
  await answer(page, 'Finish');
  await dismissAlert(page, 'The stock has been updated.');
  await expect(button(item(page, BREAD), '7.00')).toBeVisible();
  const stock = await stored<{ product_stock: number }[]>(page, 'APP_stockitem');
  // A row written back from the old sheet would differ from -2 and turn up here beside the bread's
  // 7.
  expect(stock.map(({ product_stock }) => Number(product_stock)).filter((left) => left !== -2)).toEqual([7]);
});

test('items go out of stock on a marketplace and come back @phone', async ({ page, office }) => {
  await setFirstPage(office, 'manager', '0');
  await signIn(page, 'manager', { outlet: 'Garden Bar' });
  // Who is quicker than the list of portals waits for it.
  await office.demo('faults', { path: 'hub:getmenudropdownlist', kind: 'delay', ms: 3000 });
  await openFromMenu(page, 'Item lookup');
  const first = page.locator('item-table tbody tr:not(.caption)').first();
  await first.getByRole('checkbox').click();
  await button(page, 'Freeze').click();
  await page.getByRole('option', { name: 'swiggy' }).click();
  await expect(page.getByRole('option', { name: 'quenby' })).toHaveCount(0);
  await answer(page, 'Save');
  await dismissAlert(page, 'Stock update successfully.');
  // Freezing for the portal leaves the item on sale in the default menu.
  await expect(button(first, 'On sale')).toBeVisible();

  await button(page, 'Default').click();
  await page.getByRole('option', { name: /^Swiggy/ }).click();
  // On a row these words are the present state, and a click asks to reverse it. In the toolbar
  // below they are the action itself.
  await button(first, 'Out of stock').click();
  await answer(page, 'Yes');
  await dismissAlert(page, 'The portal has the new stock.');
  await expect(button(first, 'In stock')).toBeVisible();

  await first.getByRole('checkbox').click();
  await button(page.getByRole('toolbar'), 'Out of stock').click();
  await answer(page, 'Yes');
  await dismissAlert(page, 'The portal has the new stock.');
  await expect(button(first, 'Out of stock')).toBeVisible();

  // The hub announces a change: the item is back, in two places of the portal's menu.
  const [{ pos_ref_id }] = await office.demo<{ pos_ref_id: string }[]>('table/hub_stock');
  await office.demo('faults', {
    path: 'hub:fetchallstockitem',
    kind: 'reply',
    reply: { status: 'success', resultValue: [{ pos_ref_id, count: 2, item_in_stock: 1 }] },
    times: 1,
  });
  const { morvel_ref_id: authcode } = await stored<{ morvel_ref_id: string }>(page, 'selectedTerminal');
  // Posts the notice with the page's own token. The inner data is a JSON string inside the JSON
  // body.
  await page.request.post('/v53/sl/service/index.php/morvel/exec_2', {
    headers: { acid: `Bearer ${await page.evaluate(() => localStorage.getItem('acid'))}` },
    data: { url: 'update_item_stock', data: JSON.stringify({ authcode }) },
  });
  // The click waits until the notice has turned the row to "In stock". The count of 2 in the reply
  // is why the dialog then speaks of all occurrences.
  await button(first, 'In stock').click();
  await answer(page, 'All occurrences in this menu');
  await dismissAlert(page, 'The portal has the new stock.');
  const edits = await office.demo<{ args: object }[]>('requests?path=hub:editstockitem');
  // The portal was told in stock, out, and out again. The flags fit that order read from the last
  // edit back to the first, with 1 for in stock.
  expect(edits.map(({ args }) => args)).toMatchObject(
    [0, 0, 1].map((item_update_flag) => ({ Menu: { items: [{ item_update_flag }] } })),
  );
});
