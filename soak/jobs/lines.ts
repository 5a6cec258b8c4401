import type { Locator } from '@playwright/test';
import {
  answer,
  dialog,
  dialogsClosed,
  line,
  orderSide,
  pick,
  press,
  typeOnKeypad,
} from '../../e2e/order-steps.ts';
import { button, field } from '../../e2e/steps.ts';
import { expect } from '../expect.ts';
import type { Job } from '../job.ts';
import { PAID } from '../ledger.ts';
import type { Waiter } from '../waiter.ts';
import { isOwnPaid } from './paid-orders.ts';

const SEATS = 4;

/** By its code. Of a table's order, the wizard asks for the seat: also at the counter, where one may be taken up after a kill. */
export async function orderDish(waiter: Waiter): Promise<void> {
  const { page, dice, evening } = waiter;
  const { code, name } = evening.books.orders.newDish(waiter.login);
  await field(page, 'Item code').fill(code);
  // An alert may cover it.
  const seatQuestion = button(page.locator('ion-modal'), 'Finish');
  await waiter.open(line(page, name).or(seatQuestion).first(), async () => {
    // It is taken out of the field with the dish.
    if ((await field(page, 'Item code').inputValue()) === code) await field(page, 'Item code').press('Enter');
  });
  if (await seatQuestion.isVisible()) {
    await typeOnKeypad(page, String(1 + dice.below(SEATS)));
    await dialogsClosed(page);
  }
  await expect(line(page, name)).toBeVisible();
}

/** Two terminals' changes add up, but not two that take off the same dish or give back the same money. */
async function ownDishes(waiter: Waiter): Promise<string[]> {
  const { items, isPaid, isShare } = await waiter.read();
  const isOwn = (dish: string) => dish !== PAID && waiter.evening.books.orders.isOwn(waiter.login, dish);
  const own = Object.keys(items).filter(isOwn);
  return isShare || (isPaid && !(await isOwnPaid(waiter, own))) ? [] : own;
}

/** One of them, unless the order has gone meanwhile. */
async function ownDish(waiter: Waiter): Promise<string | undefined> {
  const own = await ownDishes(waiter);
  return own.length ? waiter.dice.pick(own) : undefined;
}

/** They are numbered through the evening. */
const numberOf = (dish: string) => Number(/\d+$/.exec(dish));

const hasOwn = async (waiter: Waiter) => (await ownDishes(waiter)).length > 0;
const hasSeveral = async (waiter: Waiter) => (await ownDishes(waiter)).length > 1;
const isPaid = async (waiter: Waiter) => (await waiter.read()).isPaid;

/** A course is fired with everybody's dishes. */
async function isAllOwn(waiter: Waiter): Promise<boolean> {
  const dishes = Object.keys((await waiter.read()).items);
  return (await ownDishes(waiter)).length === dishes.length;
}

/** No other payment follows a room's, so whoever closes the day couldn't settle what comes later. */
async function isLeftToRoom(waiter: Waiter): Promise<boolean> {
  const { night, rooms } = waiter.evening.books;
  return night.isOpen && rooms.isPosted((await waiter.read()).items);
}

/** Somebody may also want a coffee after his bill. */
async function canGrow(waiter: Waiter): Promise<boolean> {
  if (await isLeftToRoom(waiter)) return false;
  const { items, isPaid, isShare } = await waiter.read();
  const isOwn = (dish: string) => dish === PAID || waiter.evening.books.orders.isOwn(waiter.login, dish);
  return !isShare && (!isPaid || Object.keys(items).every(isOwn));
}

async function countOf(waiter: Waiter, dish: string): Promise<number> {
  return (await waiter.read()).items[dish] ?? 0;
}

async function oneMore(waiter: Waiter): Promise<void> {
  const dish = await ownDish(waiter);
  if (!dish) return;
  const count = await countOf(waiter, dish);
  waiter.evening.books.orders.oneMore(dish);
  await button(line(waiter.page, dish), 'One more').tap();
  await waiter.until(async () => (await countOf(waiter, dish)) === count + 1);
}

/** What was saved is voided, for which there must be a reason. */
async function takeOff(waiter: Waiter, dish: string, action: 'One less' | 'Remove'): Promise<void> {
  const { page } = waiter;
  const { items } = await waiter.read();
  const count = items[dish] ?? 0;
  const isDone = async () => (await countOf(waiter, dish)) === (action === 'Remove' ? 0 : count - 1);
  // A notice may come on top of it at any moment.
  const kind = button(page.locator('ion-modal'), 'Void').first();
  waiter.evening.books.orders.oneLess(waiter.login, items, dish);
  await button(line(page, dish), action).tap();
  await waiter.until(async () => (await kind.isVisible()) || isDone());
  if (await kind.isVisible()) {
    await kind.tap();
    await page.getByRole('option').first().tap();
    waiter.count('voided lines');
  }
  await waiter.until(isDone);
  await dialogsClosed(page);
}

async function oneLess(waiter: Waiter): Promise<void> {
  const dish = await ownDish(waiter);
  if (dish && (await countOf(waiter, dish)) > 1) await takeOff(waiter, dish, 'One less');
}

/** The first one stays, or nothing would tell whose order it is: the back office may not know the others yet. */
async function remove(waiter: Waiter): Promise<void> {
  const [, ...later] = (await ownDishes(waiter)).sort((one, other) => numberOf(one) - numberOf(other));
  if (later.length) await takeOff(waiter, waiter.dice.pick(later), 'Remove');
}

/** In the dialog of one of his dishes, if that offers it. */
function inDetails(name: string, act: (waiter: Waiter, choice: Locator) => Promise<void>): Job['do'] {
  return async (waiter) => {
    const { page } = waiter;
    const dish = await ownDish(waiter);
    if (!dish) return;
    await button(line(page, dish), dish).tap();
    const details = page.locator('ordered-item-information[role=dialog]');
    await expect(details).toBeVisible();
    const choice = button(details, name);
    if (await choice.isVisible()) {
      await act(waiter, choice);
      waiter.count(name.toLowerCase());
    }
    await button(details, 'Done').tap();
    await dialogsClosed(page);
  };
}

const confirm = (deed: string) =>
  inDetails(deed, async (waiter, choice) => {
    await choice.tap();
    await waiter.acknowledge(deed.split(' ')[0]);
  });

const changeSeat = inDetails('Seat', async ({ page, dice }, choice) => {
  await choice.tap();
  await typeOnKeypad(page, String(1 + dice.below(SEATS)));
});

const changeRemark = inDetails('Remark', async ({ page, dice }, choice) => {
  await choice.tap();
  await dialog(page)
    .getByRole('textbox')
    .first()
    .fill(`Remark ${dice.below(1000)}`);
  await answer(page, 'Add');
});

const orderDiscount = ({ page }: Waiter) => orderSide(page).getByRole('button', { name: /^Order discount/ });

async function hasFullPrice(waiter: Waiter): Promise<boolean> {
  return (await hasOwn(waiter)) && !(await orderDiscount(waiter).count());
}

async function discount(waiter: Waiter): Promise<void> {
  const { page } = waiter;
  await press(page, 'Discount');
  await pick(page, 'Regular guest 10%');
  await expect(orderDiscount(waiter)).toBeAttached();
  await dialogsClosed(page);
  waiter.count('discounts');
}

export const lines: Job[] = [
  { name: 'order a dish', at: 'order', weight: 6, fits: canGrow, do: orderDish },
  {
    name: 'one more',
    at: 'order',
    weight: 2,
    fits: async (waiter) => (await hasOwn(waiter)) && !(await isLeftToRoom(waiter)),
    do: oneMore,
  },
  { name: 'one less', at: 'order', weight: 2, fits: hasOwn, do: oneLess },
  { name: 'remove a dish', at: 'order', weight: 2, fits: hasSeveral, do: remove },
  // Then the guest gets money back.
  {
    name: 'a paid dish goes back',
    at: 'order',
    weight: 10,
    fits: async (waiter) => (await isPaid(waiter)) && hasSeveral(waiter),
    do: remove,
  },
  {
    name: 'give a late discount',
    at: 'order',
    weight: 5,
    fits: async (waiter) => (await isPaid(waiter)) && hasFullPrice(waiter),
    do: discount,
  },
  { name: 'give a discount', at: 'order', weight: 1, fits: hasFullPrice, do: discount },
  { name: 'change a seat', at: 'order', weight: 3, fits: hasOwn, do: changeSeat },
  { name: 'change a remark', at: 'order', weight: 1, fits: hasOwn, do: changeRemark },
  { name: 'hold', at: 'order', weight: 2, fits: hasOwn, do: confirm('Hold') },
  { name: 'fire', at: 'order', weight: 2, fits: hasOwn, do: confirm('Fire') },
  { name: 'hold a course', at: 'order', weight: 1, fits: isAllOwn, do: confirm('Hold course') },
  { name: 'fire a course', at: 'order', weight: 1, fits: isAllOwn, do: confirm('Fire course') },
];
