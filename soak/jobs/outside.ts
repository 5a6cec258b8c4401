import type { Page } from '@playwright/test';
import type { BackOffice } from '../../e2e/back-office.ts';
import { alerts, play, strangerSays } from '../../e2e/online-steps.ts';
import { panel } from '../../e2e/floor-steps.ts';
import { dialogsClosed, foliosWith } from '../../e2e/order-steps.ts';
import { button } from '../../e2e/steps.ts';
import { hasCome } from '../expect.ts';
import type { Job } from '../job.ts';
import { noteOf, PAID } from '../ledger.ts';
import { paid, type PaidFolio } from '../payments.ts';
import { readSheet } from '../sheet.ts';
import type { Waiter } from '../waiter.ts';

/** Whoever accepts it, the order is the guest's. */
const GUEST = 'guest';
/** No waiter serves these. */
const TABLES = ['3', '4'];

const detail = (page: Page) => page.locator('delivery-order-detail');
/** Several cards are a row that opens. */
const opener = (page: Page) => alerts(page).locator('[aria-expanded=false]:has(.go)');
const view = (page: Page) => button(alerts(page), 'View').first();

/** Before the waiters sign in: the Kitchen is on the marketplaces and takes orders from guests' phones. */
export async function openToOutside(office: BackOffice): Promise<void> {
  const where = { outlet_name: 'Brindlecove Kitchen' };
  const delivery = { online_printkotonconfirm: '1' };
  await office.demo('table/outlet', {
    where,
    set: { morvel_ref_id: 'kitchen', outletconfiglist: { delivery } },
  });
  const [{ outletunkid }] = await office.demo<{ outletunkid: string }[]>(
    `table/outlet?outlet_name=${where.outlet_name}`,
  );
  await office.demo('table/portal', { set: { outlet: outletunkid } });
  await office.demo('table/queue', undefined, 'DELETE');
  await play(office, 'guest', 'enable');
}

async function orderAtMarketplace({ evening: { office, books } }: Waiter): Promise<void> {
  const { name } = books.orders.newDish(GUEST);
  await play(office, 'marketplace', 'order', { items: [{ name }] });
  const [{ paymentdata, sums }] = (await foliosWith(office, name)) as PaidFolio[];
  for (const { paymentmethod, amount } of paymentdata)
    books.payments.take(GUEST, paid(paymentmethod, amount))();
  const sheet = { items: { [name]: 1 }, notes: { [name]: noteOf(0, false, '') } };
  const items = { ...sheet.items, [PAID]: sums.totalPaid };
  books.orders.attempt(GUEST, sheet, { ...sheet, items }).told();
}

async function orderByPhone({ dice, evening }: Waiter): Promise<void> {
  const { office, books } = evening;
  const { name } = books.orders.newDish(GUEST);
  const order = { place: `Table ${dice.pick(TABLES)}`, device: name, items: [{ name }] };
  const { event, data } = (await play(office, 'guest', 'order', order)) as { event: string; data: object };
  await strangerSays(office, data, event);
}

async function orderFromOutside(waiter: Waiter): Promise<void> {
  const { page, dice } = waiter;
  await (dice.oneIn(2) ? orderAtMarketplace(waiter) : orderByPhone(waiter));
  if (await hasCome(opener(page).or(view(page)).first())) await acceptOnCard(waiter);
}

/** Both waiters have the card, and may be at it at once: whatever it is about may go by itself. */
async function acceptOnCard(waiter: Waiter): Promise<void> {
  const { page, evening } = waiter;
  await waiter.tapIfThere(opener(page));
  if (!(await hasCome(view(page)))) return;
  await waiter.tapIfThere(view(page));
  // An order that waits for long is shown among the others.
  const board = page.locator('page-delivery-manager');
  await hasCome(detail(page).or(waiter.alert).or(board).first(), 20_000);
  if (await board.isVisible()) return waiter.goToFloor();
  if (await waiter.alert.isVisible()) return void waiter.done.push(await waiter.acknowledge());
  const items = detail(page).locator('order-items');
  const [dish] = /[^\t\n]+ No\. \d+/.exec(await items.innerText({ timeout: 3000 }).catch(() => '')) ?? [];
  const accepting = button(detail(page), 'Accept');
  if (dish && (await accepting.isVisible())) {
    const isPaid = evening.books.orders.mayBePaid({ [dish]: 1 });
    await waiter.spoil(isPaid ? 'hub:status_update' : 'contactless/updatestatus');
    const told = isPaid ? () => undefined : attemptAsGuest(waiter, dish);
    waiter.takeRisk();
    const isTapped = await waiter.tapIfThere(accepting);
    // News of another order closes this one, too, while its request is on its way.
    const hasGone = async () => !(await detail(page).isVisible()) && waiter.isIdle();
    const isOver = async () => (await waiter.alert.isVisible()) || hasGone();
    // A notice may come on top of it at any moment.
    const timings = button(page.locator('ion-modal'), 'Continue');
    if (isPaid) await waiter.until(async () => (await timings.isVisible()) || isOver());
    await waiter.tapIfThere(timings);
    await waiter.until(isOver);
    if (await waiter.alert.isVisible()) waiter.done.push(await waiter.acknowledge());
    else if (isTapped) told();
    waiter.count(isPaid ? 'marketplace orders' : "guests' orders");
  }
  await waiter.tapIfThere(button(detail(page), 'Close'));
  await dialogsClosed(page);
}

function attemptAsGuest({ evening }: Waiter, dish: string): () => void {
  const sheet = { items: { [dish]: 1 }, notes: { [dish]: noteOf(1, false, '') } };
  return evening.books.orders.attempt(GUEST, sheet).told;
}

/** Where its card is gone, such as after a restart. */
async function acceptAtTable(waiter: Waiter): Promise<void> {
  const { page } = waiter;
  const name = pendingTable(page).getAttribute('aria-label', { timeout: 1000 });
  const table = await name.catch(() => null);
  if (!table) return;
  await waiter.openTable(table);
  const accepting = button(panel(page), 'Accept');
  const card = panel(page).locator('pending-orders order-card').first();
  const [dish] = (await hasCome(accepting)) ? Object.keys((await readSheet(card)).items) : [];
  if (dish) {
    await waiter.spoil('contactless/updatestatus');
    const told = attemptAsGuest(waiter, dish);
    waiter.takeRisk();
    const isTapped = await waiter.tapIfThere(accepting);
    const hasGone = async () => !(await accepting.isVisible()) && !(await page.locator('.loader').count());
    await waiter.until(async () => (await waiter.alert.isVisible()) || hasGone());
    if (await waiter.alert.isVisible()) waiter.done.push(await waiter.acknowledge());
    else if (isTapped) told();
    waiter.count("guests' orders at their table");
  }
  await waiter.closePanel();
  await dialogsClosed(page);
}

const pendingTable = (page: Page) =>
  page.locator('floor-tiles').getByRole('group').filter({ hasText: 'Pending' }).first();

const isWaiting = async ({ page }: Waiter) =>
  (await opener(page).isVisible()) || (await view(page).isVisible());

export const outside: Job[] = [
  {
    name: 'an order from outside',
    at: 'floor',
    weight: 2,
    fits: ({ evening }) => evening.online,
    do: orderFromOutside,
  },
  { name: 'accept an order', at: 'floor', weight: 3, fits: isWaiting, do: acceptOnCard },
  {
    name: 'accept an order at its table',
    at: 'floor',
    weight: 3,
    fits: async ({ page, evening }) => evening.online && pendingTable(page).isVisible(),
    do: acceptAtTable,
  },
];
