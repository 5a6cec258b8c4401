/*
 * Measures the inventory forms with 10,000 stock items and 500 lines: opening the item picker,
 * changing quantities in a purchase order and changing counts in a stock voucher. Demo records are
 * enlarged by copying one item and one line, and must be in place before their form is opened
 * through "Recall". The picker is timed from tap to paint, the typing by the browser's own input
 * timings.
 */
import { expect, type Locator, type Page } from '@playwright/test';
import * as inv from '../e2e/inventory-steps.ts';
import { button, field } from '../e2e/steps.ts';
import type { InventoryItem } from '../src/core/records/master-data.ts';
import type { PurchaseOrderRecord, StockVoucher } from '../src/services/inventory/engine/records.ts';
import { median } from './figures.ts';
import { timeTap } from './first-paint.ts';
import { traceInput } from './input-trace.ts';
import { type Row, within } from './row.ts';
import { pause, Terminal } from './terminal.ts';

const ITEMS = 10_000;
const LINES = 500;
const ROUNDS = 7;
/**
 * Article 490 of 500. Seven rounds, each a line further down, change 490 to 496, so the typing
 * stays inside the form.
 */
const FIRST_CHANGED = `Article ${LINES - 10}`;

/** Types down a column near the end of the form; `result` must follow. */
async function timeChanges(page: Page, column: string, result: Locator): Promise<number> {
  await field(inv.line(page, FIRST_CHANGED), column).focus();
  const before = await result.innerText();
  await pause(500);
  // `insertText` sends no keydown, so each round has just one, from ArrowDown. That key leaves the
  // changed field, and its timing is the one kept below.
  const timings = await traceInput(page, async () => {
    for (let round = 0; round < ROUNDS; round++) {
      await page.keyboard.insertText('7');
      await pause(200);
      await page.keyboard.press('ArrowDown');
      await pause(200);
    }
  });
  // Makes sure that the typing had an effect; times of changes that the form ignored would mean
  // nothing.
  await expect(result).not.toHaveText(before);
  return median(timings.filter(({ type }) => type === 'keydown').map(({ shown }) => shown));
}

export default (): Promise<Row[]> =>
  Terminal.use([], async ({ page, browser, office }) => {
    // Init scripts run before a page's own scripts, so this must come before the application is
    // opened.
    await browser.addInitScript(`globalThis.PLATFORM = 'web'`);
    const [item] = await office.demo<InventoryItem[]>('table/item?name=Mussels');
    // Copies that differ only in id and name, from "1" and "Article 1" up to 10,000.
    const items = Array.from({ length: ITEMS }, (_, at) => ({
      ...item,
      itemmasterunkid: `${at + 1}`,
      name: `Article ${at + 1}`,
    }));
    const reply = {
      status: 'success',
      statusCode: 200,
      data: { items, units: await office.demo('table/unit') },
    };
    // Set before the inventory is opened, so that the request for its items already gets the large
    // reply.
    await office.demo('faults', { path: 'inv_item/getInventoryData', kind: 'reply', reply });
    const [{ body }] = await office.demo<{ body: PurchaseOrderRecord }[]>('table/document?number=PO-0008');
    // The third line of the order serves as the pattern; each copy is tied to its item by
    // `linkmappingunkid`.
    const item_detail = items.slice(0, LINES).map(({ itemmasterunkid, name }) => ({
      ...body.item_detail[2],
      linkmappingunkid: itemmasterunkid,
      name,
    }));
    await office.demo('table/document', { where: { number: 'PO-0008' }, set: { body: { item_detail } } });
    await inv.openInventory(page);
    await inv.show(page, 'PO-0008');
    await inv.act(page, 'Recall');
    await expect(inv.form(page)).toBeVisible();
    await inv.idle(page);

    const openings: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // Scrolls and rests first, so that the timed tap doesn't carry work left over from
      // scrolling.
      await button(page, 'Add item').scrollIntoViewIfNeeded();
      await pause(500);
      openings.push(await timeTap(button(page, 'Add item'), '[role=option]'));
      // Answers the picker, so that the next round can open it again.
      await inv.answer(page, 'Save');
    }
    const inOrder = await timeChanges(page, 'Quantity', inv.grandTotal(page));
    // The order is left without saving, and the register must be back before the next form can be
    // opened.
    await button(page, 'Cancel').click();
    await inv.answer(page, 'Yes');
    await inv.backInRegister(page);

    const [{ id, body: count }] = await office.demo<{ id: string; body: StockVoucher }[]>(
      'table/document?type=5&status=CREATED',
    );
    // Lines of a count name their item by `itemmasterunkid` and also take over its unit.
    const counted = items.slice(0, LINES).map(({ itemmasterunkid, name, unitunkid }) => ({
      ...count.item_detail[0],
      itemmasterunkid,
      name,
      unitunkid,
    }));
    await office.demo('table/document', { where: { id }, set: { body: { item_detail: counted } } });
    await inv.openRegister(page, 'Physical stock');
    await inv.show(page, 'Created');
    await inv.act(page, 'Recall');
    await button(page, 'Add item').scrollIntoViewIfNeeded();
    // Only the first changed line's difference is checked, whereas the order was checked by its
    // grand total.
    const inCount = await timeChanges(page, 'Physical Stock', inv.cell(page, FIRST_CHANGED, 'Difference'));
    return [
      within('Opening the picker of 10,000 stock items', median(openings), 100),
      within('A changed quantity until its totals, 500 lines', inOrder, 50),
      within('A changed count until its difference, 500 lines', inCount, 50),
    ];
  });
