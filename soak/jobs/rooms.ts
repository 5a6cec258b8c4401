import type { Locator, Page } from '@playwright/test';
import { panel } from '../../e2e/floor-steps.ts';
import { answer, menuSide, press } from '../../e2e/order-steps.ts';
import { chooseTender, openSettlement, payButton, settlement } from '../../e2e/settlement-steps.ts';
import { button } from '../../e2e/steps.ts';
import { expect } from '../expect.ts';
import type { Job } from '../job.ts';
import { PAID } from '../ledger.ts';
import { cashOn, paid } from '../payments.ts';
import { HOTEL } from '../rooms.ts';
import type { Waiter } from '../waiter.ts';
import { orderDish } from './lines.ts';
import { isPaidInPart, takeBack } from './payments.ts';
import { isConnected } from './shifts.ts';

const POSTING = 'pms:chargepost';
const finishing = (page: Page) => page.locator('ion-button.pay', { hasText: 'Post and finish' });

/** A room is charged the whole bill. Nobody knows whether that has happened when the hotel doesn't answer. */
async function post(waiter: Waiter, due: string, tap: () => Promise<unknown>): Promise<void> {
  const { page, login, evening } = waiter;
  const order = await waiter.read();
  const { items, total } = order;
  await waiter.spoil(POSTING);
  const told = evening.books.payments.take(login, paid(HOTEL, due));
  evening.books.rooms.post(items);
  const cash = await cashOn(order, evening.office);
  const saveInstead = async () => {
    if (await settlement(page).isVisible()) await button(settlement(page), 'Close').tap();
    await expect(settlement(page)).toHaveCount(0);
    waiter.count('postings in doubt');
    await waiter.leaveOrder(items, () => press(page, 'Save'));
  };
  if (!(await waiter.leaveOrder({ ...items, [PAID]: total }, tap, saveInstead))) return;
  told();
  waiter.count('posted to a room');
  if (!cash) return;
  // The guest has paid it twice until he has it back.
  await waiter.until(() => Promise.resolve(evening.books.drawers.hasGivenBack(cash)));
  waiter.count('posted in place of cash');
}

async function postInSettlement(waiter: Waiter): Promise<void> {
  const { page, dice } = waiter;
  await openSettlement(page);
  const [, due] = (await settlement(page).getByRole('heading').innerText()).split(' · ');
  await chooseTender(page, 'Posting', HOTEL);
  const guests = page.locator('room-list .item');
  await expect(guests.first()).toBeVisible();
  await guests.nth(dice.below(1000) % (await guests.count())).tap();
  await payButton(page).tap();
  await expect(waiter.alert).toContainText('save room information');
  const reply = dice.pick(['Yes', 'No']);
  await post(waiter, due, () => waiter.acknowledge(reply));
}

async function postAndFinish(waiter: Waiter): Promise<void> {
  const [due] = /[\d.]+/.exec(await finishing(waiter.page).innerText())!;
  await post(waiter, due, () => finishing(waiter.page).tap());
}

/** Of an order that somebody else has paid, too, not all can be taken back. */
async function postInstead(waiter: Waiter): Promise<void> {
  await takeBack(waiter);
  if (!(await waiter.hasOrder())) return;
  if (!(await isBare(waiter))) return waiter.do('leaving');
  await ((await finishing(waiter.page).isVisible()) ? postAndFinish(waiter) : postInSettlement(waiter));
}

async function serveRoom(waiter: Waiter): Promise<void> {
  const { page, dice, evening } = waiter;
  await waiter.goToRooms();
  const { guestForm } = waiter;
  const room = waiter.room(dice.pick(evening.ownRooms));
  await waiter.open(panel(page).or(guestForm).first(), () => room.locator('.body').tap());
  if (await guestForm.isVisible()) {
    await answer(page, 'Save');
    await expect(menuSide(page).locator('.tile').first()).toBeVisible();
    await orderDish(waiter);
    await waiter.finishOrder();
  } else {
    waiter.cards = await waiter.readCards();
    if (waiter.cards.length === 1 && dice.oneIn(2)) await postFromPanel(waiter, room);
    else if (waiter.cards.length) {
      await button(panel(page).locator('order-card').first(), 'Recall').tap();
      await waiter.carryOn();
    }
  }
  await waiter.goToFloor();
}

async function postFromPanel(waiter: Waiter, room: Locator): Promise<void> {
  const { page, login, evening, alert } = waiter;
  const { orders, payments, rooms } = evening.books;
  const [card] = waiter.cards;
  const [due] = /[\d.]+$/.exec(await panel(page).locator('order-card .number').innerText())!;
  await button(panel(page).locator('.actions'), 'Post to room').tap();
  await expect(alert).toContainText('post the charges');
  await waiter.spoil(POSTING);
  rooms.post(card.items);
  orders.recalled(login, card, true);
  const after = { ...card, items: { ...card.items, [PAID]: Number(due) } };
  const told = [payments.take(login, paid(HOTEL, due)), orders.attempt(login, card, after).told];
  waiter.takeRisk();
  await waiter.acknowledge('Post');
  const isFree = async () => (await room.isVisible()) && !(await room.locator('.count').count());
  await waiter.until(async () => (await alert.isVisible()) || isFree());
  if (await alert.isVisible()) {
    waiter.done.push(await waiter.acknowledge());
    return waiter.count('postings in doubt');
  }
  for (const tell of told) tell();
  waiter.count('posted to their room');
}

/** A colleague may add to it without a line. Whoever closes the day couldn't settle that: no other payment follows a room's. */
function mayGrowElsewhere({ evening, table }: Waiter): boolean {
  const { atCounter, atSummary, atRooms, ownTables, books } = evening;
  return books.night.isOpen && (atCounter || atSummary || !(atRooms || ownTables.includes(table)));
}

const isBare = async (waiter: Waiter) => {
  const { items, isPaid } = await waiter.read();
  const isFree = waiter.evening.books.rooms.isOpen && !isPaid && !(PAID in items);
  return isFree && !mayGrowElsewhere(waiter) && isConnected(waiter);
};

export const rooms: Job[] = [
  {
    name: 'serve a room',
    at: 'floor',
    weight: 6,
    fits: async (waiter) => waiter.evening.books.rooms.isOpen && isConnected(waiter),
    do: serveRoom,
  },
  {
    name: 'post to a room',
    at: 'leaving',
    weight: 4,
    fits: async (waiter) => !(await finishing(waiter.page).isVisible()) && isBare(waiter),
    do: postInSettlement,
  },
  {
    name: 'post and finish',
    at: 'leaving',
    weight: 6,
    fits: async (waiter) => (await finishing(waiter.page).isVisible()) && isBare(waiter),
    do: postAndFinish,
  },
  {
    name: 'let a room pay instead',
    at: 'leaving',
    weight: 8,
    fits: async (waiter) =>
      waiter.evening.books.rooms.isOpen && (await isPaidInPart(waiter)) && isConnected(waiter),
    do: postInstead,
  },
];
