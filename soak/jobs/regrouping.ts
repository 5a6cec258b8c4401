import type { Locator } from '@playwright/test';
import { panel } from '../../e2e/floor-steps.ts';
import { foliosWith } from '../../e2e/order-steps.ts';
import { button } from '../../e2e/steps.ts';
import { expect } from '../expect.ts';
import type { Job } from '../job.ts';
import { HELD, isLive, type Sheet } from '../ledger.ts';
import type { Shown } from '../sheet.ts';
import type { Waiter } from '../waiter.ts';

const action = ({ page }: Waiter, name: string) => button(panel(page).locator('.actions'), name);
const option = ({ page }: Waiter, name: string | RegExp) => page.getByRole('option', { name }).first();
const tableOption = (waiter: Waiter, name: string) => option(waiter, new RegExp(`^${name}( Guests|$)`));
const editor = ({ page }: Waiter, name: string) => button(page.locator('division-editor > .actions'), name);
const moveFirst = ({ page }: Waiter) =>
  button(page.locator('division-editor .left').getByRole('group').first(), 'Move right');

const heldDishes = ({ notes }: Shown) => Object.keys(notes).filter((dish) => notes[dish]?.includes(HELD));
const isHeld = (card: Shown) => heldDishes(card).length > 0;
const hasSeveral = ({ items }: Shown) => Object.keys(items).length > 1;
const isAny = () => true;

/** Ticks one of the table's orders, and none of the others: the panel opens with one that is ticked. */
async function chooseOrder(waiter: Waiter, fits: (card: Shown) => boolean = isAny): Promise<Shown> {
  const { page, cards, dice } = waiter;
  const card = dice.pick(cards.filter(fits));
  const boxes = await panel(page).locator('order-card').getByRole('checkbox').all();
  for (const [index, box] of boxes.entries()) {
    const isTicked = (await box.getAttribute('aria-checked')) === 'true';
    if (isTicked !== (cards[index] === card)) await box.tap();
  }
  return card;
}

/** One tap after the other, the last of which stores something. True if it did, and nothing was refused. */
async function follow(waiter: Waiter, taps: Locator[], noteLast: () => void): Promise<boolean> {
  const { page, alert } = waiter;
  // Or a killed terminal holds the order.
  const refusal = button(alert, 'OK').or(button(alert, 'Unlock'));
  for (const target of taps) {
    await expect(target.or(refusal).first()).toBeVisible();
    if (await refusal.isVisible()) break;
    if (target === taps.at(-1)) {
      noteLast();
      waiter.takeRisk();
    }
    await target.tap();
  }
  await waiter.until(async () => (await refusal.isVisible()) || !(await panel(page).isVisible()));
  if (!(await refusal.isVisible())) return true;
  waiter.done.push(await waiter.acknowledge());
  const question = button(alert, 'Yes');
  const cancel = editor(waiter, 'Cancel');
  if (await cancel.isVisible()) {
    await cancel.tap();
    await waiter.until(async () => (await question.isVisible()) || !(await cancel.isVisible()));
    if (await question.isVisible()) await waiter.acknowledge('Yes');
  }
  return false;
}

/** Whether it happens or not, and however often, nothing gets lost between the orders. */
async function regroup(
  waiter: Waiter,
  name: string,
  taps: Locator[],
  what = name.toLowerCase(),
  look?: () => void,
): Promise<boolean> {
  const items = waiter.cards.map((card) => card.items);
  const note = () => {
    waiter.evening.books.orders.regroup(items);
    look?.();
  };
  const isDone = await follow(waiter, [action(waiter, name), ...taps], note);
  if (isDone) waiter.count(what);
  return isDone;
}

async function split(waiter: Waiter, way: string, ...taps: Locator[]): Promise<void> {
  await chooseOrder(waiter, hasSeveral);
  await regroup(waiter, 'Split', [option(waiter, way), ...taps], way);
}

const confirmed = (waiter: Waiter) => button(waiter.alert, 'Split');

const splitEqually = (waiter: Waiter) =>
  split(
    waiter,
    'Split equally',
    option(waiter, `Split equally in ${2 + waiter.dice.below(2)}`),
    confirmed(waiter),
  );

const splitBySeat = (waiter: Waiter) =>
  split(waiter, 'Split by seat', confirmed(waiter), editor(waiter, 'Save'));

const splitByQuantity = (waiter: Waiter) =>
  split(waiter, 'Split by quantity', confirmed(waiter), moveFirst(waiter), editor(waiter, 'Save'));

async function merge(waiter: Waiter): Promise<void> {
  const { cards, evening } = waiter;
  await panel(waiter.page).getByRole('checkbox', { name: 'Select all' }).tap();
  await evening.books.payments.giveUpTips(cards, evening.office);
  await regroup(waiter, 'Merge', [button(waiter.alert, 'Merge'), option(waiter, /./)]);
}

const otherTable = ({ evening, table }: Waiter) => evening.ownTables.find((name) => name !== table)!;

async function moveOrder(waiter: Waiter): Promise<void> {
  await chooseOrder(waiter);
  const taps = [option(waiter, 'Transfer order'), tableOption(waiter, otherTable(waiter))];
  await regroup(waiter, 'Transfer', taps, 'moved orders');
}

/** To a new order at the other table, or to another one at this table. */
async function moveItems(waiter: Waiter): Promise<void> {
  const { cards, dice, table } = waiter;
  await chooseOrder(waiter, hasSeveral);
  const stays = cards.length > 1 && dice.oneIn(2);
  const taps = [
    option(waiter, 'Transfer items'),
    moveFirst(waiter),
    editor(waiter, 'Continue'),
    tableOption(waiter, stays ? table : otherTable(waiter)),
    option(waiter, stays ? /^(?!New Order)/ : 'New Order'),
  ];
  let shown: Promise<[dish: string | null, total: string]> | undefined;
  const look = () => {
    const pane = waiter.page.locator('division-editor .right');
    const dish = pane.getByRole('group').first().getAttribute('aria-label');
    shown = Promise.all([dish, pane.locator('.total.grand span').innerText()]);
    shown.catch(() => undefined);
  };
  if ((await regroup(waiter, 'Transfer', taps, 'moved items', look)) && !stays)
    await checkMoved(waiter, ...(await shown!));
}

/** The new order costs what the editor has said, also where the guests have a discount. */
async function checkMoved(
  { evening: { office } }: Waiter,
  dish: string | null,
  total: string,
): Promise<void> {
  // Orders that were split or merged before still list it, too.
  const moved = (await foliosWith(office, dish!)).findLast(
    (folio) => isLive(folio) && folio.orderdata.some((line) => line.product_name === dish && !line.void),
  );
  if (moved?.sums.finalTotal.toFixed(2) !== total)
    throw new Error(`${dish} was to cost ${total}, and costs ${moved?.sums.finalTotal}.`);
}

/** For what ends or changes an order straight from the panel. `after` is how it is then stored. */
async function change(
  waiter: Waiter,
  card: Shown,
  after: Sheet,
  what: string,
  taps: Locator[],
): Promise<void> {
  const { orders } = waiter.evening.books;
  let told: (() => void) | undefined;
  const note = () => {
    orders.recalled(waiter.login, card, true);
    ({ told } = orders.attempt(waiter.login, card, after));
  };
  if (!(await follow(waiter, taps, note))) return;
  told!();
  waiter.count(what);
}

async function voidOrder(waiter: Waiter): Promise<void> {
  const card = await chooseOrder(waiter);
  const { office, books } = waiter.evening;
  if (books.orders.mayBePaid(card.items)) return;
  await books.payments.giveUpTips([card], office);
  await change(waiter, card, { items: {}, notes: {} }, 'voided orders', [
    action(waiter, 'Void'),
    // Where portions are counted, it also offers to write them off.
    button(waiter.page.getByRole('alertdialog'), 'Void'),
    option(waiter, 'Guest left'),
  ]);
}

async function fire(waiter: Waiter): Promise<void> {
  const { page, dice } = waiter;
  const card = await chooseOrder(waiter, isHeld);
  const dish = dice.pick(heldDishes(card));
  const notes = { ...card.notes, [dish]: card.notes[dish]!.replace(HELD, '') };
  await change(waiter, card, { ...card, notes }, 'fired from the floor', [
    action(waiter, 'Reprint KOT'),
    page.getByRole('checkbox', { name: dish }),
    button(page.locator('reprint-modal'), 'Print'),
  ]);
}

/** Only at tables that no other terminal serves: two can't end an order at the same time. */
const own =
  (fits: (card: Shown) => boolean = isAny, least = 1): Job['fits'] =>
  ({ evening, table, cards }) =>
    evening.ownTables.includes(table) && cards.filter(fits).length >= least;

export const regrouping: Job[] = [
  { name: 'split equally', at: 'table', weight: 2, fits: own(hasSeveral), do: splitEqually },
  { name: 'split by seat', at: 'table', weight: 2, fits: own(hasSeveral), do: splitBySeat },
  { name: 'split by quantity', at: 'table', weight: 2, fits: own(hasSeveral), do: splitByQuantity },
  { name: 'merge', at: 'table', weight: 6, fits: own(isAny, 2), do: merge },
  { name: 'move an order', at: 'table', weight: 1, fits: own(), do: moveOrder },
  { name: 'move items', at: 'table', weight: 2, fits: own(hasSeveral), do: moveItems },
  { name: 'fire a dish', at: 'table', weight: 3, fits: own(isHeld), do: fire },
  { name: 'void an order', at: 'table', weight: 1, fits: own(), do: voidOrder },
];
