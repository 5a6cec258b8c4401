import { panel, tapTable } from '../../e2e/floor-steps.ts';
import { answer, menuSide, press, strip } from '../../e2e/order-steps.ts';
import { button } from '../../e2e/steps.ts';
import { notPrinted } from '../../e2e/till-steps.ts';
import { expect } from '../expect.ts';
import type { Job } from '../job.ts';
import type { Waiter } from '../waiter.ts';
import { orderDish } from './lines.ts';

async function serveTable(waiter: Waiter): Promise<void> {
  const { dice, page, evening, guestForm } = waiter;
  waiter.table = dice.pick(dice.oneIn(3) ? evening.sharedTables : evening.ownTables);
  // Most of what is done at a table needs the back office.
  if (!evening.online && dice.oneIn(2)) await waiter.setOnline(true);
  await waiter.open(panel(page).or(guestForm).or(waiter.alert).first(), () => tapTable(page, waiter.table));
  if (await waiter.alert.isVisible())
    throw new Error(`Table ${waiter.table}: ${await waiter.alert.innerText()}`);
  if (await guestForm.isVisible()) {
    await answer(page, 'Save');
    await expect(menuSide(page).locator('.tile').first()).toBeVisible();
    return takeOrder(waiter);
  }
  waiter.cards = await waiter.readCards();
  if (waiter.cards.length) await waiter.do('table');
  if (await panel(page).isVisible()) await waiter.closePanel();
}

async function takeOrder(waiter: Waiter): Promise<void> {
  await orderDish(waiter);
  await waiter.finishOrder();
}

async function recall(waiter: Waiter): Promise<void> {
  const { dice, cards, page } = waiter;
  const card = panel(page)
    .locator('order-card')
    .nth(dice.below(1000) % cards.length);
  // A colleague may have it paid right now.
  if (await waiter.tapIfThere(button(card, 'Recall'))) await waiter.carryOn();
}

async function recallTakeAway(waiter: Waiter): Promise<void> {
  const { dice, page } = waiter;
  const choice = dice.below(1000);
  const labels = (await strip(page).locator('button:not([aria-current])').allInnerTexts()).sort();
  if (!labels.length) return;
  // A synchronisation may take a paid order out of the strip at any moment.
  const chip = strip(page).getByTitle(labels[choice % labels.length].trim(), { exact: true });
  if (await waiter.tapIfThere(chip.first())) await waiter.carryOn();
}

async function save(waiter: Waiter): Promise<void> {
  const { items } = await waiter.read();
  if (await waiter.leaveOrder(items, () => press(waiter.page, 'Save'))) waiter.count('saves');
}

export const orders: Job[] = [
  { name: 'serve a table', at: 'floor', weight: 12, do: serveTable },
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
