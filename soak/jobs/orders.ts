import { expect } from '@playwright/test';
import { panel, tapTable } from '../../e2e/floor-steps.ts';
import { answer, menuSide, press, strip } from '../../e2e/order-steps.ts';
import { button } from '../../e2e/steps.ts';
import { openFromMenu, summary, summaryRows } from '../../e2e/summary-steps.ts';
import { notPrinted } from '../../e2e/till-steps.ts';
import type { Job } from '../job.ts';
import { itemsIn, liveLines } from '../ledger.ts';
import { type PaidFolio, signsIn, takenOn } from '../payments.ts';
import type { Waiter } from '../waiter.ts';
import { orderDish } from './lines.ts';
import { isConnected } from './shifts.ts';

async function serveTable(waiter: Waiter): Promise<void> {
  const { dice, page, evening } = waiter;
  const guestForm = page.locator('order-information');
  waiter.table = dice.pick(dice.oneIn(3) ? evening.sharedTables : evening.ownTables);
  // Most of what is done at a table needs the back office.
  if (!evening.online && dice.oneIn(2)) await waiter.setOnline(true);
  // A dialog may come up right under the finger.
  await expect(async () => {
    await tapTable(page, waiter.table);
    await expect(panel(page).or(guestForm).first()).toBeVisible({ timeout: 3000 });
  }).toPass({ timeout: 15_000 });
  if (await guestForm.isVisible()) {
    await answer(page, 'Save');
    await expect(menuSide(page).locator('.tile').first()).toBeVisible();
    return takeOrder(waiter);
  }
  waiter.cards = await waiter.readCards();
  if (waiter.cards.length) await waiter.do('table');
  if (await panel(page).isVisible()) await answer(page, 'Close');
}

async function takeOrder(waiter: Waiter): Promise<void> {
  await orderDish(waiter);
  await waiter.finishOrder();
}

async function recall(waiter: Waiter): Promise<void> {
  const cards = panel(waiter.page).locator('order-card');
  await button(cards.nth(waiter.dice.below(1000) % (await cards.count())), 'Recall').tap();
  await waiter.carryOn();
}

async function recallTakeAway(waiter: Waiter): Promise<void> {
  const { dice, page } = waiter;
  const choice = dice.below(1000);
  const labels = (await strip(page).locator('button:not([aria-current])').allInnerTexts()).sort();
  if (!labels.length) return;
  // A synchronisation may take a paid order out of the strip at any moment.
  const chip = strip(page).getByTitle(labels[choice % labels.length].trim(), { exact: true });
  const isThere = await chip
    .first()
    .tap({ timeout: 2000 })
    .then(
      () => true,
      () => false,
    );
  if (isThere) await waiter.carryOn();
}

/** Others have been told of it. With a payment taken back, it is as open as any. */
async function recallPaid(waiter: Waiter): Promise<void> {
  const { page, dice, evening } = waiter;
  const settled = await evening.office.demo<PaidFolio[]>('table/folio?state=settled');
  await openFromMenu(page, 'Order summary');
  await summary(page)
    .getByRole('tab', { name: /^Settled/ })
    .tap();
  // A marketplace's order opens in a view of its own.
  const orders = settled
    .filter(({ guestdata }) => guestdata.morvel_ref_id)
    .map(({ guestdata }) => page.getByText(guestdata.display_order_no, { exact: true }))
    .reduce((rows, hasNot) => rows.filter({ hasNot }), summaryRows(page).filter({ hasText: 'Settled' }))
    .getByRole('button');
  const hasAny = await orders
    .first()
    .waitFor({ timeout: 3000 })
    .then(
      () => true,
      () => false,
    );
  if (hasAny) {
    await orders.nth(dice.below(1000) % (await orders.count())).tap();
    await waiter.carryOn();
    waiter.count('paid orders recalled');
  }
  await waiter.goToFloor();
}

/** Settled orders that nobody else has a hand in, with what was taken for them. */
async function ownPaid({ login, evening }: Waiter): Promise<{ folio: PaidFolio; taken: string[] }[]> {
  const { office, books } = evening;
  const signs = await signsIn(office);
  return (await office.demo<PaidFolio[]>('table/folio?state=settled'))
    .map((folio) => ({ folio, taken: takenOn(folio, signs) }))
    .filter(
      ({ folio, taken }) =>
        liveLines(folio).every((line) => books.orders.isOwn(login, line.product_name)) &&
        taken.every((what) => books.payments.isOwn(login, what)),
    );
}

const hasPaidOnes = async (waiter: Waiter) => {
  const { rooms, invoices } = waiter.evening.books;
  return (rooms.isOpen || invoices.isOpen) && (await isConnected(waiter)) && !!(await ownPaid(waiter)).length;
};

/** The guest has complained. Whoever was told of the sale must hear of this. */
async function voidPaid(waiter: Waiter): Promise<void> {
  const { page, dice, login, evening } = waiter;
  const { orders, payments } = evening.books;
  const { folio, taken } = dice.pick(await ownPaid(waiter));
  await openFromMenu(page, 'Order summary');
  await summary(page)
    .getByRole('tab', { name: /^Settled/ })
    .tap();
  const row = summaryRows(page).filter({
    has: page.getByText(folio.guestdata.display_order_no, { exact: true }),
  });
  await row.getByRole('checkbox').tap();
  await button(summary(page).locator('.actions'), 'Void').tap();
  const confirming = button(page.getByRole('alertdialog'), 'Void');
  await expect(confirming.or(waiter.objection).first()).toBeVisible();
  if (await confirming.isVisible()) {
    await confirming.tap();
    const card = { items: itemsIn(folio), notes: {} };
    orders.recalled(login, card, true);
    const { told } = orders.attempt(login, card, { items: {}, notes: {} });
    for (const what of taken) payments.takeBack(what);
    await waiter.spoil('order/void');
    waiter.takeRisk();
    await page.getByRole('option', { name: 'Guest left' }).tap();
    await waiter.until(async () => !(await row.count()) || (await waiter.objection.isVisible()));
    if (!(await row.count())) {
      told();
      waiter.count('paid orders voided');
    }
  }
  if (await waiter.objection.isVisible()) waiter.done.push(await waiter.acknowledge());
  await waiter.goToFloor();
}

async function save(waiter: Waiter): Promise<void> {
  const { items } = await waiter.read();
  if (await waiter.leaveOrder(items, () => press(waiter.page, 'Save'))) waiter.count('saves');
}

export const orders: Job[] = [
  { name: 'serve a table', at: 'floor', weight: 12, do: serveTable },
  { name: 'recall a paid order', at: 'floor', weight: 2, fits: isConnected, do: recallPaid },
  { name: 'void a paid order', at: 'floor', weight: 2, fits: hasPaidOnes, do: voidPaid },
  { name: 'go to the counter', at: 'floor', weight: 1, do: (waiter) => waiter.goToCounter() },
  {
    name: 'print what is missing',
    at: 'floor',
    weight: 6,
    fits: ({ page, evening }) => !!evening.printTill && notPrinted(page).isVisible(),
    do: (waiter) => waiter.printMissing(),
  },
  { name: 'take an order', at: 'counter', weight: 3, do: takeOrder },
  { name: 'recall an order to take away', at: 'counter', weight: 2, do: recallTakeAway },
  { name: 'leave the counter', at: 'counter', weight: 1, do: (waiter) => waiter.goToFloor() },
  { name: 'recall an order', at: 'table', weight: 5, do: recall },
  { name: 'save', at: 'leaving', weight: 4, do: save },
];
