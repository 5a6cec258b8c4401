import type { Page } from '@playwright/test';
import writeExcelFile from 'write-excel-file/node';
import { dayAfter } from '../src/services/inventory/engine/days.ts';
import type { BackOffice } from './back-office.ts';
import { expect, PHONE, test } from './fixtures.ts';
import * as inv from './inventory-steps.ts';
import { button, dismissAlert, field } from './steps.ts';

test.use({ platform: 'web', officeOptions: ['--history', '0'] });

const WINE = 'Table wine, bottle';
const COUNTED = 'Physical Stock';
const ORDERS = 'inv_purchaseorder/save_ml_po';
const OTHER_DAYS = '**';

const failOnce = (office: BackOffice, path: string) =>
  office.demo('faults', { path, kind: 'http', times: 1 });

async function start(page: Page, register: string): Promise<void> {
  await inv.openInventory(page);
  await inv.openRegister(page, register);
  await inv.newDocument(page);
}

async function changeUnit(page: Page, name: string, unit: string): Promise<void> {
  await inv.cell(page, name, 'Unit').getByRole('button').click();
  await inv.choose(page, unit);
}

/** With the focus on the form's day. */
async function openCalendar(page: Page): Promise<void> {
  await inv.form(page).locator('date-field button').click();
  await expect(page.locator('.calendar-day:focus')).toBeVisible();
}

async function pickDayBefore(page: Page): Promise<void> {
  await openCalendar(page);
  await page.keyboard.press('ArrowLeft');
  await expect(page.locator('.calendar-day:focus:not(.calendar-day-active)')).toBeVisible();
  await page.keyboard.press('Enter');
}

async function importSheet(page: Page, rows: (string | number | null)[][]): Promise<void> {
  const buffer = await writeExcelFile([['ItemName', 'Quantity', 'Unit', 'Price'], ...rows]).toBuffer();
  await button(inv.form(page), 'Import').click();
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'count.xlsx', mimeType: 'application/zip', buffer });
  await expect(page.locator('import table')).toBeVisible();
  for (const step of ['Next', 'Finish']) await inv.answer(page, step);
}

test('a count is typed, imported, approved and processed @phone', async ({ page, office }) => {
  const [{ itemmasterunkid: item }] = await office.demo<{ itemmasterunkid: string }[]>(
    `table/item?name=${WINE}`,
  );
  await office.demo(`table/stock_move?item=${item}`, undefined, 'DELETE');
  const [{ outletunkid: outlet }] = await office.demo<{ outletunkid: string }[]>(
    'table/outlet?outlettype=STORE',
  );
  await office.demo('table/stock_move', {
    add: { document: '1', day: '2020-01-01', outlet, item, quantity: 24 },
  });
  await start(page, 'Physical stock');
  await inv.addLines(page, [WINE, 'Candles']);
  await changeUnit(page, WINE, 'box');
  await inv.type(page, WINE, { [COUNTED]: '10', Price: '5' });
  await inv.expectCell(page, WINE, 'Opening Stock', '2.00 box');
  await inv.expectCell(page, WINE, 'Difference', '8.00 box');
  await expect(inv.line(page, WINE)).toContainText('40.00');

  // The candles found this morning are in the closing stock only.
  await inv.pick(page, 'Stock type', 'Closing Stock');
  await inv.expectCell(page, 'Candles', 'Closing Stock', '224.00 piece');
  const today = await inv.form(page).locator('date-field').innerText();
  await failOnce(office, 'inv_voucher/get_stock');
  await pickDayBefore(page);
  await dismissAlert(page, 'went wrong');
  await expect(inv.form(page).locator('date-field')).toHaveText(today, { useInnerText: true });

  await importSheet(page, [
    ['Candles', 220, 'piece', 0.4],
    ['Salt', 3, 'box', 1],
    ['Rice', 2, 'sack', null],
    ['Butter', null, 'kg', 9],
  ]);
  await inv.answer(page, 'Replace');
  await expect(page.locator('.item_list')).toHaveText('Salt');
  await expect(page.getByRole('alertdialog')).toContainText('1 without a quantity: Butter');
  await dismissAlert(page, 'Not imported:');
  await expect(inv.line(page, '')).toHaveCount(3);
  await expect(field(inv.line(page, 'Rice'), 'Price')).toHaveValue('38.00');
  await inv.expectCell(page, 'Candles', 'Difference', '-4.00 piece');
  await inv.save(page);

  // What has left the store since the first count isn't missing from the second.
  const [{ itemmasterunkid: candles }] =
    await office.demo<{ itemmasterunkid: string }[]>('table/item?name=Candles');
  const issue = (of: string, quantity: number) =>
    office.demo('table/stock_move', {
      add: { document: '1', day: '2020-01-01', outlet, item: of, quantity },
    });
  await Promise.all([issue(candles, -30), issue(item, -1)]);
  await inv.show(page, 'PS-0004');
  await inv.act(page, 'Recall');
  await inv.type(page, 'Candles', { [COUNTED]: '193' });
  await inv.expectCell(page, 'Candles', 'Difference', '-1.00 piece');
  await inv.expectCell(page, WINE, 'Closing Stock', '2.00 box');
  await issue(item, 1);

  await pickDayBefore(page);
  await dismissAlert(page, OTHER_DAYS);
  await inv.expectCell(page, 'Candles', 'Difference', '23.00 piece');
  await expect(field(inv.line(page, WINE), COUNTED)).toHaveValue('10');
  await inv.save(page);

  // The register has gone to that day with it.
  await inv.show(page, 'PS-0004');
  await expect(button(page, 'Process')).toHaveCount(0);
  await inv.act(page, 'Approve');
  await inv.show(page, /PS-0004.*Approved/s);
  expect(await inv.stockOnHand(office, WINE)).toBe(24);
  await inv.act(page, 'Process');
  // The candles that were found this morning had lain there.
  await inv.answer(page, 'No, only papers came late or were corrected');
  await inv.show(page, /PS-0004.*Processed/s);
  expect(await inv.stockOnHand(office, WINE)).toBe(120);
  expect(await inv.printed(page)).toMatch(/box\s+10\s+2\s+8\s+5.00\s+40.00/);
});

test('a count says what lies on the shelf, whatever has moved since the morning', async ({
  page,
  office,
}) => {
  const [{ workingdate: day, outletunkid: outlet }] = await office.demo<Record<string, string>[]>(
    'table/outlet?outlettype=STORE',
  );
  /** Goods that come or go on this day, in base units. */
  const move = async (name: string, quantity: number) => {
    const [{ itemmasterunkid: item }] = await office.demo<{ itemmasterunkid: string }[]>(
      `table/item?name=${name}`,
    );
    await office.demo('table/stock_move', { add: { document: '1', day, outlet, item, quantity } });
  };
  const process = async (number: string) => {
    await inv.show(page, number);
    await inv.act(page, 'Approve');
    await inv.show(page, new RegExp(`${number}.*Approved`, 's'));
    await inv.act(page, 'Process');
  };
  const question = page.getByRole('alertdialog');
  const rice = await inv.stockOnHand(office, 'Rice');

  await start(page, 'Physical stock');
  await inv.addLines(page, ['Rice']);
  await inv.type(page, 'Rice', { [COUNTED]: String(rice - 2) });
  await office.demo('faults', { path: 'inv_voucher/saveps', kind: 'lose-request', times: 1 });
  await button(page, 'Save').click();
  await dismissAlert(page, 'may have been saved');
  await inv.save(page);

  // Thirty leave, and a sheet brings eggs of which thirty have been booked as broken.
  const eggs = await inv.stockOnHand(office, 'Eggs');
  await Promise.all([move('Rice', -30), move('Eggs', -30)]);
  await inv.show(page, 'PS-0004');
  await inv.act(page, 'Recall');
  await inv.type(page, 'Rice', { [COUNTED]: String(rice - 33) });
  await importSheet(page, [['Eggs', eggs - 30, 'piece', null]]);
  await expect(inv.line(page, 'Eggs')).toBeVisible();
  await button(page, 'Save').click();
  const then = (name: string, stock: number, now: number, unit: string) =>
    `${name}: ${stock} ${unit} then, ${now} ${unit} now`;
  await expect(question.getByRole('listitem')).toHaveText([
    then('Rice', rice, rice - 30, 'kg'),
    then('Eggs', eggs + 30, eggs - 30, 'piece'),
  ]);
  await inv.answer(page, 'After these goods had come or gone');
  await inv.backInRegister(page);
  await inv.show(page, 'PS-0004');
  await expect(inv.cell(page, 'Rice', 'Difference')).toHaveText('-3.00 kg');
  await expect(inv.cell(page, 'Eggs', 'Difference')).toHaveText('0.00 piece');

  // Somebody books what had left without a note, and the shelf is found as it was.
  await move('Rice', -3);
  await inv.act(page, 'Recall');
  await inv.type(page, 'Rice', { [COUNTED]: String(rice - 33) });
  await expect(inv.cell(page, 'Rice', 'Difference')).toHaveText('0.00 kg');
  await inv.save(page);
  await process('PS-0004');
  await inv.show(page, /PS-0004.*Processed/s);
  expect(await inv.stockOnHand(office, 'Rice')).toBe(rice - 33);
  expect(await inv.stockOnHand(office, 'Eggs')).toBe(eggs - 30);

  // Two people count flour, each in one of its two rooms.
  for (const counted of ['14', '6']) {
    await inv.newDocument(page);
    await inv.addLines(page, ['Flour', 'Spaghetti']);
    await inv.type(page, 'Flour', { [COUNTED]: counted });
    await button(page, 'Save').click();
    await expect(page.getByText('Not counted: Spaghetti: 1 kg')).toBeVisible();
    await inv.answer(page, 'Leave out');
    await inv.backInRegister(page);
  }
  await process('PS-0005');
  await inv.show(page, /PS-0005.*Processed/s);
  await process('PS-0006');
  await expect(question.getByRole('listitem')).toHaveText('Flour: 14 kg (PS-0005), here 6 kg');
  await inv.answer(page, 'Cancel');
  expect(await inv.stockOnHand(office, 'Flour')).toBe(14);
});

test("yesterday's count, corrected this morning, leaves this morning's goods alone", async ({
  page,
  office,
}) => {
  const [{ workingdate: day, outletunkid: outlet }] = await office.demo<Record<string, string>[]>(
    'table/outlet?outlettype=STORE',
  );
  const [{ itemmasterunkid: item }] =
    await office.demo<{ itemmasterunkid: string }[]>('table/item?name=Rice');
  const rice = await inv.stockOnHand(office, 'Rice');
  await start(page, 'Physical stock');
  await inv.addLines(page, ['Rice']);
  await pickDayBefore(page);
  await dismissAlert(page, OTHER_DAYS);
  await inv.type(page, 'Rice', { [COUNTED]: String(rice - 2) });
  await inv.save(page);

  await office.demo('table/stock_move', { add: { document: '1', day, outlet, item, quantity: -30 } });
  await inv.show(page, 'PS-');
  await inv.act(page, 'Recall');
  await inv.type(page, 'Rice', { [COUNTED]: String(rice - 33) });
  await button(page, 'Save').click();
  await expect(page.getByRole('alertdialog')).toContainText(`Rice: ${rice} kg then, ${rice - 30} kg now`);
  await inv.answer(page, 'After these goods had come or gone');
  await inv.backInRegister(page);
  await inv.show(page, 'PS-');
  await inv.act(page, 'Approve');
  await inv.show(page, /PS-.*Approved/s);
  await inv.act(page, 'Process');
  await inv.show(page, /PS-.*Processed/s);
  expect(await inv.stockOnHand(office, 'Rice')).toBe(rice - 33);
});

test('what was mended on paper, or found by a newer count, is not booked again', async ({ page, office }) => {
  const [{ workingdate: day, outletunkid: outlet }] = await office.demo<Record<string, string>[]>(
    'table/outlet?outlettype=STORE',
  );
  const move = async (on: string, quantity: number, name = 'Rice') => {
    const [{ itemmasterunkid: item }] = await office.demo<{ itemmasterunkid: string }[]>(
      `table/item?name=${name}`,
    );
    await office.demo('table/stock_move', { add: { document: '1', day: on, outlet, item, quantity } });
  };
  const [rice, flour] = await Promise.all(['Rice', 'Flour'].map((name) => inv.stockOnHand(office, name)));
  const count = async (found: number, hasMovedToday = true, name = 'Rice') => {
    await inv.newDocument(page);
    await inv.addLines(page, [name]);
    await inv.type(page, name, { [COUNTED]: String(found) });
    await button(page, 'Save').click();
    if (hasMovedToday) await inv.answer(page, 'After these goods had come or gone');
    await inv.backInRegister(page);
  };
  const process = async (number: string) => {
    await inv.show(page, number);
    await inv.act(page, 'Approve');
    await inv.show(page, new RegExp(`${number}.*Approved`, 's'));
    await inv.act(page, 'Process');
  };
  const question = page.getByRole('alertdialog');
  const processed = (number: string) => expect(inv.rows(page, number)).toContainText('Processed');
  await inv.openInventory(page);
  await inv.openRegister(page, 'Physical stock');

  // A receipt of the day before had said 25 too many; 5 are sold after the count.
  await count(rice - 25, false);
  await Promise.all([move('2020-01-01', -25), move(day, -5)]);
  await process('PS-0004');
  await expect(question.getByRole('listitem')).toHaveText(`Rice: ${rice} kg then, ${rice - 25} kg now`);
  await inv.answer(page, 'Yes');
  await processed('PS-0004');
  expect(await inv.stockOnHand(office, 'Rice')).toBe(rice - 30);

  // The note for goods that had left is written after the count.
  await count(rice - 40);
  await move(day, -10);
  await process('PS-0005');
  await expect(question).toContainText(`Rice: ${rice - 30} kg then, ${rice - 40} kg now`);
  await inv.answer(page, 'Cancel');
  await inv.act(page, 'Process');
  await inv.answer(page, 'No, only papers came late or were corrected');
  await processed('PS-0005');
  expect(await inv.stockOnHand(office, 'Rice')).toBe(rice - 40);

  // A pallet was overlooked, and found by the next count.
  await count(rice - 60);
  await count(rice - 40);
  await process('PS-0007');
  await processed('PS-0007');
  await process('PS-0006');
  await expect(question.getByRole('listitem')).toHaveText(
    `Rice: ${rice - 40} kg (PS-0007), here ${rice - 60} kg`,
  );
  await inv.answer(page, 'The other count');
  await processed('PS-0006');
  expect(await inv.stockOnHand(office, 'Rice')).toBe(rice - 40);

  // Recalled, a count shows what has been put right since, and is saved so.
  await count(flour - 10, false, 'Flour');
  await move('2020-01-01', -10, 'Flour');
  await inv.show(page, 'PS-0008');
  await inv.act(page, 'Recall');
  await expect(inv.register(page)).toHaveCount(0);
  await inv.expectCell(page, 'Flour', 'Difference', '0.00 kg');
  await inv.save(page);
  await process('PS-0008');
  await processed('PS-0008');
  expect(await inv.stockOnHand(office, 'Flour')).toBe(flour - 10);

  // The note is written on the next day, and bears its date.
  await count(flour - 17, false, 'Flour');
  await move(dayAfter(day), -7, 'Flour');
  await process('PS-0009');
  await inv.answer(page, 'No, only papers came late or were corrected');
  await processed('PS-0009');
  expect(await inv.stockOnHand(office, 'Flour')).toBe(flour - 17);
});

test('wastage keeps its sign, and a void takes production back', async ({ page, office }) => {
  const [ribeye, patties] = await Promise.all(
    ['Ribeye', 'Burger patty'].map((name) => inv.stockOnHand(office, name)),
  );
  await start(page, 'Stock adjustment');
  await openCalendar(page);
  await page.keyboard.press('Enter');
  await inv.pick(page, 'Type', 'Wastage');
  await inv.addLines(page, ['Ribeye', 'Salt']);
  await inv.type(page, 'Ribeye', { Quantity: '2.5' });
  await inv.line(page, 'Salt').getByTitle('Add or subtract').click();
  await failOnce(office, 'inv_voucher/saveps');
  await button(page, 'Save').click();
  await dismissAlert(page, 'ZQ_N_SA_01');

  // Neither the menu nor a reload takes the form away unasked.
  await button(page.getByRole('banner'), 'Menu').click();
  await button(page.locator('ion-menu'), 'Indent').click();
  await inv.answer(page, 'Cancel');
  const asked = page.waitForEvent('dialog');
  await page.evaluate(() => setTimeout(() => location.reload()));
  await (await asked).dismiss();
  await inv.save(page);
  await inv.show(page, '-76.90');
  await inv.act(page, 'Recall');
  await expect(field(inv.line(page, 'Ribeye'), 'Quantity')).toHaveValue('2.5');
  await button(inv.line(page, 'Salt'), 'Remove').click();
  await inv.choose(page, 'No longer needed');
  await inv.save(page);
  await inv.show(page, /Wastage.*-77.50/s);
  await expect(inv.line(page, '')).toHaveText([/Ribeye\s*-2.50 kg/]);
  expect(await inv.stockOnHand(office, 'Ribeye')).toBe(ribeye - 2.5);
  expect(await inv.printed(page)).toContain('Wastage');

  await inv.openRegister(page, 'Manufacturing');
  await inv.newDocument(page);
  await inv.addLines(page, ['Burger patty']);
  await changeUnit(page, 'Burger patty', 'box');
  await expect(field(inv.line(page, 'Burger patty'), 'Price')).toHaveValue('16.00');
  await button(inv.line(page, 'Burger patty'), '1.60 / piece').click();
  await inv.type(page, 'Burger patty', { Quantity: '5' });
  await field(page, 'Remark').fill('Lunch');
  await page.keyboard.press('Tab');
  await dismissAlert(page, OTHER_DAYS);
  await inv.save(page);
  expect(await inv.stockOnHand(office, 'Burger patty')).toBe(patties + 5);
  await inv.show(page, '8.00');
  await inv.voidTicked(page);
  expect(await inv.stockOnHand(office, 'Burger patty')).toBe(patties);
});

test('a market list is ordered once', async ({ page, openBrowser, office }) => {
  const orders = () => office.demo<object[]>('table/document?type=8');
  const before = (await orders()).length;
  await start(page, 'Market list');
  await inv.addLines(page, ['Lager', 'Pizza dough', 'Salt', WINE]);
  await expect(field(inv.line(page, WINE), 'Price')).toHaveValue('5.00');
  await inv.type(page, 'Salt', { Quantity: '10' });
  await expect(inv.grandTotal(page)).toHaveText('32.90');
  await inv.save(page);
  await inv.show(page, 'ML-0003');
  await inv.act(page, 'Purchase');
  await dismissAlert(page, 'configure vendors');
  await inv.act(page, 'Recall');
  await button(inv.line(page, 'Pizza dough'), 'Remove').click();
  await inv.choose(page, 'No longer needed');
  expect(await inv.printed(page, () => button(page, 'Save & Print').click())).toContain('31.70');
  await inv.backInRegister(page);

  await office.demo('faults', { path: ORDERS, kind: 'lose-request', times: 1 });
  await inv.show(page, 'ML-0003');
  await inv.act(page, 'Purchase');
  await dismissAlert(page, 'were not created');

  const phone = await openBrowser(PHONE);
  await inv.openInventory(phone, 'manager', { outlet: 'Central Store' });
  await inv.openRegister(phone, 'Market list');
  await Promise.all([page, phone].map((terminal) => inv.show(terminal, /ML-0003.*Pending/s)));
  await Promise.all([page, phone].map((terminal) => inv.act(terminal, 'Purchase')));
  for (const terminal of [page, phone])
    await expect(inv.rows(terminal, 'ML-0003')).toContainText('Completed');
  expect((await orders()).slice(before)).toMatchObject([{ total: 6.3 }, { total: 25.4 }]);
});

test('a copied list gets one vendor; neither a lost reply nor an open form undoes a purchase', async ({
  page,
  office,
}) => {
  await inv.openInventory(page);
  await inv.openRegister(page, 'Market list');
  await inv.show(page, 'ML-0001');
  await inv.act(page, 'Duplicate');
  await failOnce(office, 'combolist/vendoritems');
  await button(page, 'Assign vendor').click();
  await inv.choose(page, 'Millstone');
  await expect(inv.cell(page, 'Onions', 'Vendor')).toContainText('Millstone');
  await expect(inv.grandTotal(page)).toHaveText('102.40');
  await inv.cell(page, 'Tomatoes', 'Vendor').getByRole('button').click();
  await inv.choose(page, 'Green Valley');
  await expect(field(inv.line(page, 'Tomatoes'), 'Price')).toHaveValue('2.20');
  await inv.save(page);

  for (const path of ['inv_marketlist/saveMarketlist', ORDERS])
    await office.demo('faults', { path, kind: 'lose-reply', times: 1 });
  await inv.show(page, /ML-0003.*Pending/s);
  const orders = await office.demo<object[]>('table/document?type=8');
  await inv.act(page, 'Purchase');
  await expect(inv.rows(page, 'ML-0003')).toContainText('Completed');
  expect(await office.demo('table/document?type=8')).toHaveLength(orders.length + 2);

  await inv.show(page, /ML-0002.*Pending/s);
  await inv.act(page, 'Recall');
  await expect(inv.form(page)).toBeVisible();
  const purchased = { status: 'COMPLETED', body: { marketlist_detail: { status: 'COMPLETED' } } };
  await office.demo('table/document', { where: { number: 'ML-0002' }, set: purchased });
  await button(page, 'Save').click();
  await dismissAlert(page, 'changed on another terminal');
  expect(await office.demo('table/lock')).toHaveLength(1);
  await page.reload();
  await expect.poll(() => office.demo('table/lock')).toEqual([]);
});
