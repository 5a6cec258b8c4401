import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';
import { answer, pick, press } from './order-steps.ts';
import { button, dismissAlert } from './steps.ts';

/** What the stories look at of a payment in the back office. */
export interface Payment {
  paymentmethod: string;
  amount: number;
  exchangeamount: string;
  void: number;
  description: string;
}

export const settlement = (page: Page): Locator => page.locator('settlement');
export const payButton = (page: Page): Locator => settlement(page).locator('ion-button.pay');
export const verdict = (page: Page): Locator => page.locator('onlinepayment .verdict');

/** From the order screen. Lists and the floor have buttons of their own. */
export async function openSettlement(page: Page): Promise<void> {
  await press(page, 'Settle');
  await expect(settlement(page)).toBeVisible();
}

/** In the selected currency. */
export async function tendered(page: Page): Promise<number> {
  return Number(await settlement(page).locator('output').innerText());
}

export async function tender(page: Page, amount: string): Promise<void> {
  const keys = ['C', ...[...amount].map((key) => (key === '.' ? 'Decimal point' : key))];
  for (const key of keys) await button(settlement(page).locator('.keypad'), key).click();
}

/** `name` is the method or the account; the demo has only one kind of cash. */
export async function chooseTender(page: Page, kind: 'Cash' | 'Bank' | 'Credit' | 'Posting', name?: string) {
  await button(settlement(page), kind).click();
  if (name) await pick(page, name);
}

export async function chooseCurrency(page: Page, sign: string): Promise<void> {
  const chosen = settlement(page).getByTitle('Select currency');
  await chosen.click();
  await pick(page, sign);
  await expect(chosen).toHaveText(sign);
}

export async function addTip(page: Page, amount: string): Promise<void> {
  await button(settlement(page), 'Tip').click();
  for (const key of amount) await button(page.locator('keypad'), key === '.' ? 'Decimal point' : key).click();
  await button(page.locator('keypad'), 'Enter').click();
  await expect(page.locator('keypad')).toHaveCount(0);
}

// Each of these pays the whole balance in the open settlement, and waits until that has closed.

/** With `amount` there is change; with `sign` both are in that currency. */
export async function payCash(page: Page, { amount = '', sign = '' } = {}): Promise<void> {
  await chooseTender(page, 'Cash');
  if (sign) await chooseCurrency(page, sign);
  if (amount) await tender(page, amount);
  await payButton(page).click();
  if (amount) await dismissAlert(page, 'Change due');
  await expect(settlement(page)).toHaveCount(0);
}

export async function payByGateway(page: Page): Promise<void> {
  await (await openGateway(page)).click();
  await expect(verdict(page)).toContainText('Payment successful');
  await answer(page, 'OK');
  await expect(verdict(page)).toHaveCount(0);
}

export async function payOnAccount(page: Page, account = 'Harbour Law'): Promise<void> {
  await chooseTender(page, 'Credit', account);
  await payButton(page).click();
  await page.getByRole('button', { name: 'Only pay' }).click();
  await expect(settlement(page)).toHaveCount(0);
}

export async function payToRoom(page: Page, guest = 'Nora Whitlock'): Promise<void> {
  await postToRoom(page, guest);
  await expect(settlement(page)).toHaveCount(0);
}

/** As far as the request; not for room service, which asks another question. */
export async function postToRoom(page: Page, guest = 'Nora Whitlock'): Promise<void> {
  await chooseTender(page, 'Posting', 'Brindlecove Hotel');
  await page.getByRole('dialog').getByText(guest).click();
  await payButton(page).click();
  await answer(page, 'Yes');
}

/** Starts a card sale, and gives that button of the gateway's page. */
export async function openGateway(page: Page, name: 'Pay' | 'Fail' = 'Pay'): Promise<Locator> {
  await chooseTender(page, 'Bank', 'Pay online');
  await payButton(page).click();
  const key = page.frameLocator('onlinepayment iframe').getByRole('button', { name });
  await expect(key).toBeEnabled();
  return key;
}

export async function paymentsOf(office: BackOffice, foliounkid: string): Promise<Payment[]> {
  const [folio] = await office.demo<{ paymentdata: Payment[] }[]>(`table/folio?foliounkid=${foliounkid}`);
  return folio.paymentdata;
}
