import type { Page } from '@playwright/test';
import { unzipSync } from 'fflate';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { answer, choose, idle, line, printed, register } from './inventory-steps.ts';
import { printedOn } from './print-steps.ts';
import { type Cell, hasOpenpyxl, readWorkbook, writeWorkbook } from './readers/spreadsheet.ts';
import {
  COUNT_COLUMNS,
  downloaded,
  openCountImport,
  openReport,
  quickDates,
  upload,
} from './report-steps.ts';
import { button, dismissAlert, field, pickDay, setFirstPage, signIn, stored } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

test.use({ officeOptions: ['--history', '3'] });

const answerOnce = (office: BackOffice, path: string, reply: unknown, skip = 0) =>
  office.demo('faults', { path, kind: 'reply', reply, times: 1, skip });
const sent = async (office: BackOffice, path: string) =>
  (await office.demo<{ args: Record<string, unknown> }[]>(`requests?path=${path}`)).map(({ args }) => args);
const show = (page: Page) => printed(page, () => button(page, 'Show report').click());
const filter = (page: Page, label: string) =>
  page.locator('report-filters').getByRole('button', { name: new RegExp(`^${label}`) });

async function openReports(page: Page): Promise<void> {
  await signIn(page, 'auditor');
  await openFromMenu(page, 'Reports');
  await expect(button(page, 'Sales by order')).toBeVisible();
}

test('a terminal shows and prints its cashier reports, and opens the web build for the rest @phone', async ({
  page,
  office,
  context,
}) => {
  await setFirstPage(office, 'manager', '0');
  await signIn(page);
  await openFromMenu(page, 'Cashier report');
  const frame = page.locator('page-cashier-report iframe');
  const result = frame.contentFrame().locator('body');
  await expect(result).toContainText(/Cashier sales[^]*Categories/);
  await button(page, 'Print').click();
  await expect.poll(async () => (await printedOn(office, 'Receipt')).length, { timeout: 30_000 }).toBe(1);

  await pickDay(page, 1, page.locator('page-cashier-report date-field').last());
  await button(page, 'View').click();
  await dismissAlert(page, 'before the start date');

  await answerOnce(office, 'report/cashiersales', { status: 'Error', message: 'Too <b>much</b>' });
  await quickDates(page, 'Yesterday');
  await button(page, 'View').click();
  await dismissAlert(page, 'Too <b>much</b>');
  await expect(frame).toBeHidden();

  // Who is quicker than a list waits for it. A shift that is no longer on offer isn't sent.
  await office.demo('faults', { path: 'combolist/shift', kind: 'delay', ms: 1500 });
  await button(page, 'Shifts of the day').click();
  await filter(page, 'Shifts').click();
  await page.getByRole('option', { name: 'Priya' }).click();
  await page.keyboard.press('Escape');
  await filter(page, 'User').click();
  await choose(page, 'Audrey');
  await expect(page.locator('report-filters .chip')).toHaveCount(0);
  await answerOnce(office, 'servicecontroller/getHtmlData', {
    status: 'Success',
    response: '<p>Drawn<script>top.document.title = "ran"</script>',
  });
  await button(page, 'View').click();
  await expect(result).toHaveText('Drawn', { useInnerText: true });
  await expect(page).not.toHaveTitle('ran');
  expect(await sent(office, 'report/shiftsofday')).toMatchObject([{ shiftunkid: '' }]);

  const token = await page.evaluate(() => localStorage.getItem('acid'));
  const [reports] = await Promise.all([context.waitForEvent('page'), openFromMenu(page, 'Reports')]);
  await expect(button(reports, 'Sales by order')).toBeVisible({ timeout: 30_000 });
  await reports.close();
  const [inventory] = await Promise.all([context.waitForEvent('page'), openFromMenu(page, 'Inventory')]);
  await expect(register(inventory)).toBeVisible({ timeout: 30_000 });
  await inventory.close();
  await button(page, 'Cashier sales').click();
  await button(page, 'View').click();
  await expect(result).toContainText('Subtotal');
  expect(await page.evaluate(() => localStorage.getItem('acid'))).toBe(token);
});

test.describe('in the web build', () => {
  test.use({ platform: 'web', timezoneId: 'America/Los_Angeles' });

  test('reports are found, filtered, refused, and shown under templates', async ({
    page,
    office,
    context,
  }) => {
    await openReports(page);
    await button(page, 'Favourites: Sales by day').click();
    await expect.poll(() => stored(page, 'frontSetting')).toMatchObject({ favouriteids: { 107: '1' } });
    await button(page, 'Favourites').click();
    await expect(page.locator('.item.group')).toHaveText(['Sales']);
    await button(page, 'Favourites').click();

    await openReport(page, 'Sales by order');
    await filter(page, 'Outlet').click();
    await choose(page, '--Select--');
    await button(page, 'Show report').click();
    await expect(filter(page, 'Outlet')).toHaveAttribute('aria-invalid', 'true');
    await button(page, 'Reset').click();
    await quickDates(page, 'Yesterday');
    await filter(page, 'Order type').click();
    await choose(page, 'Takeaway');
    await expect(page.getByRole('checkbox')).toHaveCount(0);
    expect(await show(page)).toMatch(
      /^(?![^]*Dine In)[^]*Order type: Takeaway[^]*Total[^]*Printed by Audrey Chen/,
    );
    await answerOnce(office, 'report/salesbyorder', { status: 'error', message: 'Not now' });
    await button(page, 'Show report').click();
    await dismissAlert(page, 'Not now');

    await button(page, 'Add template').click();
    const editor = page.locator('custom-report-template');
    const column = (name: string) => editor.getByRole('group', { name, exact: true });
    await field(editor, 'Template name').fill('<i>Mine</i>');
    await field(column('Order'), 'Heading').fill('<b>No.</b>');
    await column('Order')
      .locator('ion-reorder')
      .dragTo(column('Date'), { targetPosition: { x: 20, y: 5 }, steps: 8 });
    await expect(editor.locator('.column b').first()).toHaveText('Order');
    await button(column('Receipt'), 'Move column').press('ArrowUp');
    await office.demo('faults', { path: 'report/save', kind: 'lose-reply', times: 1 });
    await answer(page, 'Add');
    await expect(page.locator('.template')).toContainText('<i>Mine</i>');
    expect(await office.demo('table/report_template')).toHaveLength(1);
    expect(await show(page)).toMatch(/<b>No.<\/b>\s+Receipt\s+Date/);

    await button(page, 'Edit template').click();
    const mark = editor.getByRole('checkbox', { name: 'Mark as default' });
    await answerOnce(office, 'report/updatemarkasdefault', { status: 'error', message: 'Not now' });
    await mark.click();
    await expect(page.getByText('Not now')).toBeVisible();
    await expect(mark).not.toBeChecked();
    await mark.click();
    await idle(page);
    const download = new Promise<string>((resolve) => {
      page.once('download', (file) => resolve(file.path()));
      context.once('page', (popup) => popup.once('download', (file) => resolve(file.path())));
    });
    await button(editor, 'Export template').click();
    const file = await download;
    await field(column('Order'), 'Heading').fill('Changed');
    await button(editor, 'Import template').click();
    await page.locator('input[type=file]').setInputFiles(file);
    await answer(page, 'Upload');
    await expect(field(column('Order'), 'Heading')).toHaveValue('<b>No.</b>');
    await button(editor, 'Close').click();
    await expect(editor).toHaveCount(0);
    await button(page, 'Reset').click();
    await expect(page.locator('.template')).toContainText('Mine');

    await button(page, 'Custom reports').click();
    await button(page, 'Sales by order - <i>Mine</i>').click();
    await button(page, 'Edit template').click();
    await expect(mark).toBeChecked();
    await button(editor, 'Delete template').click();
    await answer(page, 'Delete');
    await expect(button(page, 'Custom reports')).toHaveCount(0);
    await expect(page.locator('.template')).toContainText('Default');

    // A browser blocks a window that comes long after the tap.
    await page.evaluate(() => {
      const open = window.open.bind(window);
      window.open = () => {
        window.open = open;
        return null;
      };
    });
    const showLate = () =>
      button(page, 'Show report')
        .click()
        .then(() => answer(page, 'Show'));
    expect(await printed(page, showLate)).toContain('Sales by order');
  });

  test('another program reads the exports, and a closed day is posted', async ({ page, office }) => {
    test.skip(!hasOpenpyxl(), 'openpyxl is not installed');
    await office.demo('table/folio', { set: { guestdata: { fname: '=1+1' } } });
    await openReports(page);
    await openReport(page, 'Orders as a spreadsheet');
    await quickDates(page, 'Yesterday');
    const [head, first] = readWorkbook((await downloaded(page, 'Export')).buffer);
    const [{ startDate }] = await sent(office, 'report/orderexport');
    const order = Object.fromEntries(head.map((caption, at) => [caption as string, first[at]]));
    expect(order).toMatchObject({
      Date: { date: `${startDate as string}T00:00:00` },
      Guest: '=1+1',
      Total: expect.any(Number),
    });

    await office.demo('faults', { path: 'servicecontroller/xlsexport', kind: 'http', status: 502 });
    await button(page, 'Export').click();
    await expect(page.getByText('The file could not be made.')).toBeVisible();

    await openReport(page, 'Items of a month');
    await answerOnce(office, 'report/itemexport', { status: 'error' });
    expect(readWorkbook((await downloaded(page, 'Export')).buffer)[0]).toEqual([
      'The report could not be made',
    ]);
    expect(readWorkbook((await downloaded(page, 'Export')).buffer)[0]).toContain('Menu item');

    await openReport(page, 'Tax return archive');
    await answerOnce(office, 'servicecontroller/exportgst', { status: 'error' });
    await button(page, 'Export').click();
    await dismissAlert(page, 'went wrong');
    const archive = await downloaded(page, 'Export');
    expect(archive.name).toMatch(/^GSTR1_[A-Z][a-z]+\d{4}\.zip$/);
    expect(Object.keys(unzipSync(archive.buffer))).toEqual(['Taxes.xlsx']);

    await openReport(page, 'Post a day to accounting');
    await answerOnce(office, 'dayclose/getCurrentWorkingDate', {
      status: 'Success',
      currentDate: '2020-01-01',
    });
    await button(page, 'Show report').click();
    await dismissAlert(page, 'does not have a day close performed');
    await answerOnce(office, 'dayclose/getCurrentWorkingDate', {
      status: 'Success',
      currentDate: '2999-01-01',
    });
    await button(page, 'Show report').click();
    await dismissAlert(page, 'has been accepted');
    expect(await sent(office, 'report/accountingposting')).toHaveLength(1);
  });

  test("another program's sheet imports, and nothing unseen does @phone", async ({ page, office }) => {
    test.skip(!hasOpenpyxl(), 'openpyxl is not installed');
    const path = 'inv_voucher/import_validate';
    const wizard = page.locator('import');
    const rows = (bad = -1): Cell[][] =>
      Array.from({ length: 250 }, (_, at) => ['Candles', at === bad ? 'many' : 7, 'piece', 0.4]);
    const validate = async (lines: Cell[][]) => {
      await upload(page, writeWorkbook([COUNT_COLUMNS, ...lines]));
      await expect(wizard.locator('table')).toBeVisible();
      await button(wizard, 'Next').click();
    };
    await openCountImport(page);
    expect(readWorkbook((await downloaded(page, 'Empty file to fill in')).buffer)[0]).toEqual(COUNT_COLUMNS);
    await upload(page, Buffer.from('ItemName,Quantity'));
    await dismissAlert(page, 'no spreadsheet');

    await validate(rows(180));
    await wizard.getByRole('checkbox').click();
    await expect(wizard.locator('tbody tr')).toHaveText([/many.*must be a number/]);
    expect((await sent(office, path)).map((args) => (args['import_data'] as unknown[]).length)).toEqual([
      100, 100, 50,
    ]);
    await button(wizard, 'Finish').click();
    await dismissAlert(page, 'Some rows are invalid');
    await wizard.getByRole('checkbox').click();
    await button(wizard, 'Start again').click();

    await office.demo('faults', { path, kind: 'lose-request', skip: 1, times: 3 });
    await validate(rows());
    await dismissAlert(page, 'ZQ-IMPORT01');
    await answerOnce(office, path, { status: 'error', message: 'Not today' }, 1);
    await validate(rows());
    await dismissAlert(page, 'Not today');

    await upload(
      page,
      writeWorkbook([
        ['Counted on', 'Article', 'Quantity', 'Unit', 'Price'],
        [],
        [{ date: '2026-03-01' }, 'Rice', 2, 'sack', 38],
      ]),
    );
    await expect(wizard.locator('tbody tr')).toHaveText([/2026-03-01\s*Rice/]);
    for (const step of ['Next', 'Next']) await button(wizard, step).click();
    await dismissAlert(page, 'every field');
    await wizard.getByRole('button', { name: 'ItemName' }).click();
    await choose(page, 'Article');
    for (const step of ['Next', 'Finish']) await button(wizard, step).click();
    await expect(line(page, 'Rice')).toBeVisible();
    await expect(line(page, 'Candles')).toHaveCount(0);

    // The network goes while the first hundred are on their way back.
    await button(page, 'Import').click();
    await page.route(/import_validate/, async (route) => {
      const response = await route.fetch();
      await page.context().setOffline(true);
      await expect(page.getByText('You need an internet connection')).toBeVisible();
      await route.fulfill({ response });
    });
    await validate(rows());
    await dismissAlert(page, 'needs an internet connection');
    await expect(wizard.locator('input[type=file]')).toBeAttached();
  });
});
