import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';
import { type OpenBrowser, PHONE } from './fixtures.ts';
import { button, field, signIn, type SignInOptions } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

// The inventory is part of the web build: `test.use({ platform: 'web' })`.

export const register = (page: Page): Locator => page.locator('document-register');
export const form = (page: Page): Locator => page.locator('document-form');
export const detail = (page: Page): Locator => register(page).locator('.sheet');

/** The register's rows that have this in their text, newest first. */
export const rows = (page: Page, hasText: string | RegExp = ''): Locator =>
  register(page).locator('.two tbody tr').filter({ hasText });

/** A line of the form or of the register's pane. */
export const line = (page: Page, name: string): Locator =>
  page.locator('line-grid tbody tr').filter({ hasText: name });

export const cell = (page: Page, name: string, column: string): Locator =>
  line(page, name).locator(`[data-label="${column}"]`);

/** Shows all of a line's cells: where there is little room, some are behind its arrow. */
export async function unfold(page: Page, name: string): Promise<void> {
  const more = line(page, name).locator('[aria-expanded=false]');
  if (await more.isVisible()) await more.click();
}

export async function expectCell(page: Page, name: string, column: string, text: string): Promise<void> {
  await unfold(page, name);
  await expect(cell(page, name, column)).toHaveText(text);
}

export const grandTotal = (page: Page): Locator => page.locator('total-rows .grand span');

export const idle = (page: Page): Promise<void> => expect(page.locator('.loader')).toHaveCount(0);

/** Signs in, and waits for the register that a store's user lands on. */
export async function openInventory(page: Page, user = 'storeman', options?: SignInOptions): Promise<void> {
  await signIn(page, user, options);
  await expect(register(page)).toBeVisible();
  await idle(page);
}

/** The storeman on this page, and the manager in the same store on a phone of its own. */
export async function openBoth(page: Page, openBrowser: OpenBrowser): Promise<Page> {
  const phone = await openBrowser(PHONE);
  await Promise.all([openInventory(page), openInventory(phone, 'manager', { outlet: 'Central Store' })]);
  return phone;
}

/** Another register, by its entry in the side menu. */
export async function openRegister(page: Page, name: string): Promise<void> {
  await openFromMenu(page, name);
  // The last register stays, and takes taps, until the next has been loaded.
  await expect(register(page).locator('h1')).toHaveText([new RegExp(name.replace(/s$/, ''), 'i')]);
  await idle(page);
}

export async function newDocument(page: Page): Promise<void> {
  await button(page.getByRole('banner'), 'Add').click();
  await expect(form(page)).toBeVisible();
  await idle(page);
}

/** Shows the newest document with this text in the pane. */
export async function show(page: Page, hasText: string | RegExp = ''): Promise<void> {
  await rows(page, hasText).first().locator('th button').click();
  await expect(detail(page).locator('.actions')).toBeVisible();
  await idle(page);
}

/** A button of the bar under the pane. */
export const act = (page: Page, name: string): Promise<void> =>
  button(detail(page).locator('.actions'), name).click();

/** A button of the dialog on top. */
export const answer = (page: Page, name: string): Promise<void> =>
  button(page.getByRole('alertdialog').or(page.getByRole('dialog')).last(), name).click();

/** An entry of the open dropdown or picker. */
export async function choose(page: Page, name: string): Promise<void> {
  await page.getByRole('option', { name }).first().click();
  await expect(page.getByRole('listbox')).toHaveCount(0);
}

/** Fills a picker field of the form's header, such as "Vendor". */
export async function pick(page: Page, label: string, name: string): Promise<void> {
  await form(page).locator('form-pick').filter({ hasText: label }).getByRole('button').click();
  await choose(page, name);
}

export async function addLines(page: Page, names: string[], addButton = 'Add item'): Promise<void> {
  await button(form(page), addButton).click();
  const search = page.getByRole('dialog').locator('search-field input');
  await expect(page.getByRole('option').first()).toBeVisible();
  for (const name of names) {
    if (await search.isVisible()) await search.fill(name);
    await page.getByRole('option', { name }).first().click();
  }
  await answer(page, 'Save');
  for (const name of names) await expect(line(page, name)).toBeVisible();
  await idle(page);
}

/** Types into a line's cells, by column, and leaves each. */
export async function type(page: Page, name: string, cells: Record<string, string>): Promise<void> {
  for (const [column, value] of Object.entries(cells)) {
    const typed = field(line(page, name), column);
    // A form shows its lines while it still reads their items, and takes no Enter until then.
    await expect(typed).toBeVisible();
    await idle(page);
    await typed.fill(value);
    await typed.press('Enter');
  }
}

/** Saves a form that asks nothing, and waits for its register. */
export async function save(page: Page): Promise<void> {
  await button(form(page), 'Save').click();
  await backInRegister(page);
}

export async function backInRegister(page: Page): Promise<void> {
  await expect(form(page)).toHaveCount(0);
  await expect(register(page)).toBeVisible();
  await idle(page);
}

/** Voids what is ticked. `warned`: the kind first warns about the stock. */
export async function voidTicked(page: Page, warned = true): Promise<void> {
  await act(page, 'Void');
  if (warned) await answer(page, 'OK');
  await answer(page, 'Yes');
  await choose(page, 'Entered twice');
  await expect(detail(page).locator('.actions')).toHaveCount(0);
  await idle(page);
}

/** The text of the viewer's window that `start` opens. */
export async function printed(page: Page, start = () => act(page, 'Print')): Promise<string> {
  const [viewer] = await Promise.all([page.context().waitForEvent('page'), start()]);
  // What stands below the heading may come a moment after it.
  await viewer.locator('h1').waitFor();
  await viewer.waitForLoadState();
  const text = await viewer.locator('body').innerText();
  await viewer.close();
  return text;
}

/** By the back office's ledger, in base units. */
export async function stockOnHand(
  office: BackOffice,
  name: string,
  outlet_name = 'Central Store',
): Promise<number> {
  const find = <Row>(table: string, where: Record<string, string>) =>
    office.demo<Row[]>(`table/${table}?${new URLSearchParams(where).toString()}`);
  const [{ itemmasterunkid: item }] = await find<{ itemmasterunkid: string }>('item', { name });
  const [{ outletunkid: outlet }] = await find<{ outletunkid: string }>('outlet', { outlet_name });
  const moves = await find<{ quantity: number }>('stock_move', { item, outlet });
  return Number(moves.reduce((sum, move) => sum + move.quantity, 0).toFixed(4));
}
