import { button } from '../../e2e/steps.ts';
import { openFromMenu, summary, summaryRows } from '../../e2e/summary-steps.ts';
import { expect, hasCome } from '../expect.ts';
import type { Job } from '../job.ts';
import { itemsIn, liveLines } from '../ledger.ts';
import { type PaidFolio, signsIn, takenOn } from '../payments.ts';
import type { Waiter } from '../waiter.ts';
import { isConnected } from './shifts.ts';

/** Others have been told of it. With a payment taken back, it is as open as any. */
async function recallPaid(waiter: Waiter): Promise<void> {
  const { page, dice, evening } = waiter;
  evening.atSummary = true;
  await openFromMenu(page, 'Order summary');
  await summary(page)
    .getByRole('tab', { name: /^Settled/ })
    .tap();
  const rows = summaryRows(page).filter({ hasText: 'Settled' });
  await hasCome(rows.first(), 3000);
  const settled = await evening.office.demo<PaidFolio[]>('table/folio?state=settled');
  // A marketplace's order opens in a view of its own.
  const orders = settled
    .filter(({ guestdata }) => guestdata.morvel_ref_id)
    .map(({ guestdata }) => page.getByText(guestdata.display_order_no, { exact: true }))
    .reduce((others, hasNot) => others.filter({ hasNot }), rows)
    .getByRole('button');
  const count = await orders.count();
  if (count) {
    await orders.nth(dice.below(1000) % count).tap();
    // A colleague may just have voided it.
    const voided = page.locator('void-order-detail');
    await expect(page.locator('order-detail .order-line').or(waiter.alert).or(voided).first()).toBeVisible();
    if (!(await voided.isVisible())) {
      await waiter.carryOn();
      waiter.count('paid orders recalled');
    }
  }
  await waiter.goToFloor();
}

/** Settled orders that nobody else has a hand in, with what was taken for them. */
async function ownPaid({ login, evening }: Waiter): Promise<{ folio: PaidFolio; taken: string[] }[]> {
  const { office, books } = evening;
  const signs = await signsIn(office);
  return (await office.demo<PaidFolio[]>('table/folio?state=settled'))
    .filter(
      (folio) =>
        !books.night.isOver(folio) &&
        liveLines(folio).every((line) => books.orders.isOwn(login, line.product_name)) &&
        books.payments.areOwn(login, folio, signs),
    )
    .map((folio) => ({ folio, taken: takenOn(folio, signs) }));
}

/** Of the order on the screen: whether something may come off it, though it is paid. */
export async function isOwnPaid(waiter: Waiter, dishes: string[]): Promise<boolean> {
  return (await ownPaid(waiter)).some(({ folio }) => dishes.some((dish) => dish in itemsIn(folio)));
}

/** Elsewhere, somebody without a line may be paying the same order. */
async function voidable(waiter: Waiter): ReturnType<typeof ownPaid> {
  const { ownTables, ownRooms } = waiter.evening;
  const places = [...ownTables, ...ownRooms];
  return (await ownPaid(waiter)).filter(({ folio: { guestdata } }) =>
    places.includes(guestdata.table_name || guestdata.room_no),
  );
}

const hasPaidOnes = async (waiter: Waiter) => {
  const { rooms, invoices } = waiter.evening.books;
  return (
    (rooms.isOpen || invoices.isOpen) && (await isConnected(waiter)) && !!(await voidable(waiter)).length
  );
};

/** The guest has complained. Whoever was told of the sale must hear of this. */
async function voidPaid(waiter: Waiter): Promise<void> {
  const { page, dice, login, evening } = waiter;
  const { orders, payments } = evening.books;
  const { folio, taken } = dice.pick(await voidable(waiter));
  await openFromMenu(page, 'Order summary');
  await summary(page)
    .getByRole('tab', { name: /^Settled/ })
    .tap();
  const number = folio.guestdata.display_order_no;
  // The list of a long evening comes in pages.
  await summary(page).getByRole('searchbox').fill(number);
  await summary(page).getByRole('searchbox').press('Enter');
  const row = summaryRows(page).filter({ has: page.getByText(number, { exact: true }) });
  await row.getByRole('checkbox').tap();
  await button(summary(page).locator('.actions'), 'Void').tap();
  const confirming = button(page.getByRole('alertdialog'), 'Void');
  await expect(confirming.or(waiter.alert).first()).toBeVisible();
  if (await confirming.isVisible()) {
    await confirming.tap();
    const card = { items: itemsIn(folio), notes: {} };
    orders.recalled(login, card, true);
    const { told } = orders.attempt(login, card, { items: {}, notes: {} });
    for (const what of taken) payments.takeBack(what);
    await waiter.spoil('order/void');
    if (dice.oneIn(2)) await waiter.disturb();
    waiter.takeRisk();
    await page.getByRole('option', { name: 'Guest left' }).tap();
    await waiter.until(async () => !(await row.count()) || (await waiter.alert.isVisible()));
    if (!(await row.count())) {
      told();
      waiter.count('paid orders voided');
    }
  }
  if (await waiter.alert.isVisible()) waiter.done.push(await waiter.acknowledge());
  await waiter.goToFloor();
}

export const paidOrders: Job[] = [
  { name: 'recall a paid order', at: 'floor', weight: 4, fits: isConnected, do: recallPaid },
  { name: 'void a paid order', at: 'floor', weight: 2, fits: hasPaidOnes, do: voidPaid },
];
