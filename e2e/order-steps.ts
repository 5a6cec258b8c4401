import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';
import { button, signIn } from './steps.ts';

/** What the stories look at of an order in the back office. */
export interface Folio {
  foliounkid: string;
  state: string;
  guestdata: { display_order_no: string; receiptno?: string };
  orderdata: {
    product_name: string;
    quantity: number;
    void: number;
    hold: number;
    remark: string;
    reason?: string;
  }[];
  sums: { finalTotal: number; totalPaid: number };
}

/** A back office without past orders: quick to start, and every order in it is the story's. */
export const NO_HISTORY = ['--history', '0'];

export const menuSide = (page: Page): Locator => page.locator('order-area');
export const orderSide = (page: Page): Locator => page.locator('order-detail');
export const dialog = (page: Page): Locator => page.locator('ion-modal:not(.covered)').last();
export const line = (page: Page, name: string): Locator =>
  orderSide(page).getByRole('group', { name, exact: true });
export const lines = (page: Page): Locator => orderSide(page).locator('.order-line');
export const strip = (page: Page): Locator => page.locator('.strip');
export const stripOrder = (page: Page, label: string): Locator =>
  strip(page)
    .locator('button')
    .filter({ has: page.getByText(label, { exact: true }) });

export async function openOrderScreen(page: Page, user = 'manager'): Promise<void> {
  await signIn(page, user, { outlet: 'Kitchen' });
  await expect(menuSide(page).locator('.tile').first()).toBeVisible();
}

/** On a phone, turns to the pane by its own button; on a wider screen both are in sight. */
export async function showPane(page: Page, pane: 'menu' | 'order'): Promise<void> {
  const wanted = pane === 'menu' ? menuSide(page) : orderSide(page);
  const box = await wanted.boundingBox();
  if (box && box.x > -1 && box.x < page.viewportSize()!.width - 1) return;
  await (
    pane === 'menu' ? button(page, 'Back to the menu') : page.getByRole('button', { name: /^Order \(/ })
  ).tap();
  await expect(wanted).toBeInViewport({ ratio: 0.9 });
}

/** Group and sub-group as far as they have to be changed, then the tile. */
export async function tapItem(page: Page, ...path: string[]): Promise<void> {
  await showPane(page, 'menu');
  for (const name of path) await menuSide(page).getByText(name, { exact: true }).last().tap();
}

/** Types as a barcode reader does, wherever the focus is: all keys at once, and Shift before each capital. */
export async function scan(page: Page, code: string): Promise<void> {
  const reader = await page.context().newCDPSession(page);
  const timestamp = Date.now() / 1000;
  for (const key of [...code.split(''), 'Enter']) {
    const text = key === 'Enter' ? '\r' : key;
    if (/^[A-Z]$/.test(key))
      await reader.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Shift', timestamp });
    await reader.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text, timestamp });
  }
  await reader.detach();
}

export async function press(page: Page, name: string): Promise<void> {
  await showPane(page, 'menu');
  await button(page.locator('order-action-buttons'), name).tap();
}

export async function answer(page: Page, name: string): Promise<void> {
  await button(dialog(page), name).tap();
}

/** Waits until its list has gone: only then has it set anything. Another list may come at once. */
export async function pick(page: Page, name: string): Promise<void> {
  const option = page.getByRole('option', { name });
  const list = await page.getByRole('listbox').filter({ has: option }).elementHandle();
  await option.tap();
  await list.waitForElementState('hidden');
}

export async function typeOnKeypad(page: Page, value: string): Promise<void> {
  const keypad = page.locator('.keypad');
  for (const key of value) await button(keypad, key === '.' ? 'Decimal point' : key).tap();
  await button(keypad, 'Enter').tap();
  await expect(keypad).toHaveCount(0);
}

export async function dialogsClosed(page: Page): Promise<void> {
  await expect(page.locator('ion-modal, .screen-shield')).toHaveCount(0);
}

export async function shownTotal(page: Page): Promise<number> {
  return Number(await orderSide(page).locator('.total.grand span').innerText());
}

/** Saves, and waits until the screen has left the order. */
export async function save(page: Page): Promise<void> {
  await press(page, 'Save');
  await expect(lines(page)).toHaveCount(0);
  await dialogsClosed(page);
}

export async function recall(page: Page, label: string): Promise<void> {
  // Taps miss a strip that has just moved.
  await expect(async () => {
    await stripOrder(page, label).tap();
    await expect(orderSide(page).locator('.order-head')).toContainText(label, { timeout: 3_000 });
  }).toPass();
  await dialogsClosed(page);
}

/** `held` is the dish that the kitchen doesn't know of yet, for which the page asks. */
export async function quickPay(page: Page, held?: string): Promise<void> {
  await showPane(page, 'order');
  await page.getByRole('button', { name: /^Quick pay/ }).tap();
  if (held) {
    await expect(dialog(page)).toContainText(held);
    await answer(page, 'Pay');
  }
  await expect(lines(page)).toHaveCount(0);
}

/** The orders in the back office that have a line of this name. */
export async function foliosWith(office: BackOffice, item: string): Promise<Folio[]> {
  const folios = await office.demo<Folio[]>('table/folio');
  return folios.filter(({ orderdata }) => orderdata.some(({ product_name }) => product_name === item));
}
