import type { Page } from '@playwright/test';
import { answer, dialog, dialogsClosed } from '../../e2e/order-steps.ts';
import {
  addTip,
  chooseCurrency,
  chooseTender,
  openSettlement,
  payButton,
  settlement,
  tender as type,
  tendered,
} from '../../e2e/settlement-steps.ts';
import { button } from '../../e2e/steps.ts';
import { expect } from '../expect.ts';
import type { Job } from '../job.ts';
import { PAID } from '../ledger.ts';
import { paid } from '../payments.ts';
import type { Waiter } from '../waiter.ts';

interface Tender {
  name: string;
  sign: string;
  /** What the smallest payments are multiplied by, so that they are worth about the same. */
  worth: number;
  choose: (page: Page) => Promise<void>;
}

const ACCOUNT = 'Harbour Law';
const MOST_IN_PART = 3;
const CENT = 0.01;

async function chooseCard(page: Page): Promise<void> {
  await chooseTender(page, 'Bank');
  await page.getByRole('option', { name: 'Card', exact: true }).tap();
  // The settlement beneath has a "Save" too.
  await expect(dialog(page)).toContainText('Payment details');
  await answer(page, 'Save');
  await expect(settlement(page).locator('.trail')).toContainText('Card');
}

const TENDERS: Tender[] = [
  { name: 'Cash', sign: '$', worth: 1, choose: (page) => chooseTender(page, 'Cash') },
  { name: 'Cash', sign: '₹', worth: 100, choose: chooseRupees },
  { name: 'Card', sign: '$', worth: 1, choose: chooseCard },
  { name: ACCOUNT, sign: '$', worth: 1, choose: (page) => chooseTender(page, 'Credit', ACCOUNT) },
];

async function chooseRupees(page: Page): Promise<void> {
  await chooseTender(page, 'Cash');
  await chooseCurrency(page, '₹');
}

/** In the outlet's own currency. Where nothing is due, none is shown. */
const balance = async (page: Page) =>
  Number((await settlement(page).getByRole('heading').innerText()).split(' · ')[1] ?? 0);

async function pay({ page }: Waiter, { name }: Tender): Promise<void> {
  await payButton(page).tap();
  if (name === ACCOUNT) await button(page, 'Only pay').tap();
}

async function quickPay(waiter: Waiter): Promise<void> {
  const { items, total } = await waiter.read();
  const quickPay = quickPayButton(waiter);
  // After a payment in another currency, that is not just the total less what is shown as paid.
  const [due] = /[\d.]+/.exec(await quickPay.innerText())!;
  const told = waiter.evening.books.payments.take(waiter.login, paid('Cash', due));
  if (waiter.dice.oneIn(2)) await waiter.disturb();
  if (!(await waiter.leaveOrder({ ...items, [PAID]: total }, () => quickPay.tap()))) return;
  told();
  waiter.count('quick pays');
}

/** All that is due, perhaps with a tip. */
async function settle(waiter: Waiter): Promise<void> {
  const { page, dice, login, evening } = waiter;
  const { payments } = evening.books;
  const { items, total } = await waiter.read();
  const tip = dice.oneIn(2) ? payments.newPart() : '';
  const tender = dice.pick(TENDERS);
  await openSettlement(page);
  const due = await balance(page);
  if (tip) await addTip(page, tip);
  // The tip, and what the order is rounded by anew.
  const more = (await balance(page)) - due;
  await tender.choose(page);
  const told = [payments.take(login, paid(tender.name, await tendered(page), tender.sign))];
  if (tip) told.push(payments.take(login, paid('Tip', tip)));
  const after = { ...items, [PAID]: total + more };
  if (dice.oneIn(2)) await waiter.disturb();
  if (!(await waiter.leaveOrder(after, () => pay(waiter, tender)))) return;
  for (const tell of told) tell();
  waiter.count(`settled: ${tender.name} ${tender.sign}`);
}

/** It waits on the order until that is saved or settled. */
async function payPart(waiter: Waiter): Promise<void> {
  const { page, dice, login, evening } = waiter;
  const { payments } = evening.books;
  const before = (await waiter.read()).items[PAID] ?? 0;
  const tender = dice.pick(TENDERS);
  const amount = String(Math.round(Number(payments.newPart()) * tender.worth * 100) / 100);
  await openSettlement(page);
  await tender.choose(page);
  await type(page, amount);
  payments.take(login, paid(tender.name, amount, tender.sign));
  await pay(waiter, tender);
  await closeSettlement(page, 'Save');
  await waiter.until(async () => ((await waiter.read()).items[PAID] ?? 0) > before);
  waiter.count('part payments');
}

/** Once it has been saved, there must be a reason. */
export async function takeBack(waiter: Waiter): Promise<void> {
  const { page, login, evening } = waiter;
  const { items, total } = await waiter.read();
  await openSettlement(page);
  await settlement(page)
    .getByRole('button', { name: /^Payment summary/ })
    .tap();
  const rows = settlement(page)
    .getByRole('listitem')
    .filter({ has: button(page, 'Void payment') });
  await expect(rows.first()).toBeVisible();
  const count = await rows.count();
  for (const row of await rows.all()) {
    const name = await row.locator('.name').innerText();
    const [, sign = '$', amount] = /(?:\((.)\s*([\d.]+)\))?/.exec(
      await row.locator('.amount small').innerText(),
    )!;
    const own = await row.locator('.amount b').innerText();
    const what = paid(name, amount || own, sign);
    if (!evening.books.payments.isOwn(login, what)) continue;
    evening.books.payments.takeBack(what);
    evening.books.orders.oneLess(login, items, PAID);
    await button(row, 'Void payment').tap();
    const reason = page.getByRole('option').first();
    const isGone = async () => (await rows.count()) < count;
    await waiter.until(async () => (await reason.isVisible()) || (await isGone()));
    if (await reason.isVisible()) await reason.tap();
    await waiter.until(isGone);
    waiter.count('payments taken back');
    const tooMuch = items[PAID]! - Number(own) - total;
    if ((await balance(page)) > 0 || tooMuch > CENT / 2) return closeSettlement(page, 'Save');
    // It was paid twice. What is left is enough, so that it is stored at once.
    await waiter.leaveOrder({ ...items, [PAID]: total }, () => button(settlement(page), 'Save').tap());
    return;
  }
  await closeSettlement(page, 'Close');
}

async function closeSettlement(page: Page, how: 'Save' | 'Close'): Promise<void> {
  await button(settlement(page), how).tap();
  await expect(settlement(page)).toHaveCount(0);
  await dialogsClosed(page);
}

/** An order that belongs to a room has "Post and finish" there. */
const quickPayButton = ({ page }: Waiter) => page.locator('ion-button.pay', { hasText: 'Quick pay' });
const isQuicklyPaid = async (waiter: Waiter) =>
  (await isUnpaid(waiter)) && (await quickPayButton(waiter).isVisible());

async function isUnpaid(waiter: Waiter): Promise<boolean> {
  const { items, isPaid } = await waiter.read();
  return !isPaid && !waiter.evening.books.rooms.isPosted(items);
}
/**
 * No part is more, and there are few: dishes may be taken off before one is saved, and then a save of more than the order
 * costs is refused.
 */
async function owesMuch(waiter: Waiter): Promise<boolean> {
  const { items, total } = await waiter.read();
  const paidBefore = items[PAID] ?? 0;
  const isLittlePaid = paidBefore <= 2 * MOST_IN_PART;
  return (await isUnpaid(waiter)) && isLittlePaid && total - paidBefore > MOST_IN_PART;
}

export const isPaidInPart = async (waiter: Waiter) => PAID in (await waiter.read()).items;

export const payments: Job[] = [
  { name: 'quick pay', at: 'leaving', weight: 2, fits: isQuicklyPaid, do: quickPay },
  { name: 'settle', at: 'leaving', weight: 3, fits: isUnpaid, do: settle },
  { name: 'pay a part', at: 'order', weight: 2, fits: owesMuch, do: payPart },
  { name: 'take a payment back', at: 'order', weight: 3, fits: isPaidInPart, do: takeBack },
];
