import { menuSide, press } from '../e2e/order-steps.ts';
import { button } from '../e2e/steps.ts';
import { expect, hasCome } from './expect.ts';
import type { Waiter } from './waiter.ts';

/** The page has gone in the middle of a job. */
export class Reloaded extends Error {}

/** A table's order that was left so. */
const unsaved = ({ page }: Waiter) => page.locator('.chip.unsaved').first();

/** After a start: the application must still know its user, and brings back what a kill or a reload has cut off. */
export async function saveWhatIsLeft(waiter: Waiter): Promise<void> {
  const { page, evening } = waiter;
  const login = page.locator('page-login');
  await expect(waiter.floor.or(login).first()).toBeVisible();
  let isOut = evening.isOnOldDay;
  if (isOut) {
    // The application says so by itself.
    if (!evening.online) await waiter.setOnline(true);
    await expect(login).toBeVisible();
    evening.mayBeOut = true;
    evening.isOnOldDay = false;
  } else if (evening.mayBeOut) {
    // The floor is there before the application has asked after his shift.
    if (!evening.online) await waiter.setOnline(true);
    await hasCome(login, 20_000);
  }
  isOut ||= await login.isVisible();
  if (isOut) {
    // A browser's session ends with it.
    if (!evening.mayBeOut && !waiter.isWeb) throw new Error('The session was lost.');
    await waiter.signIn();
  }
  evening.mayBeOut = false;
  await expect(button(page, evening.user.name)).toBeVisible();
  await waiter.onFloor();
  while (await unsaved(waiter).isVisible()) {
    await waiter.tapIfThere(unsaved(waiter));
    await saveRestored(waiter);
    await waiter.onFloor();
  }
  if (evening.atRooms) await saveInRooms(waiter);
  if (evening.atSummary) await saveNamed(waiter);
  if (evening.atCounter) await waiter.goToCounter();
}

/** The floor has no place for them, but a notice. */
async function saveNamed(waiter: Waiter): Promise<void> {
  const { page, evening } = waiter;
  if (!evening.online) await waiter.setOnline(true);
  const recall = button(page.locator('ion-toast').filter({ hasText: 'Not saved' }).last(), 'Recall');
  while (await hasCome(recall)) {
    await waiter.tapIfThere(recall);
    await saveRestored(waiter);
    await page.goto('/');
    await waiter.onFloor();
  }
  // It has not just been killed.
  await waiter.lookUp();
  evening.atSummary = false;
}

async function saveInRooms(waiter: Waiter): Promise<void> {
  const { page, evening } = waiter;
  if (!evening.online) await waiter.setOnline(true);
  await waiter.goToRooms();
  for (const room of evening.ownRooms) {
    if (!(await waiter.room(room).innerText()).includes('Not saved')) continue;
    await waiter.room(room).locator('.body').tap();
    const order = menuSide(page).locator('.tile').first();
    await expect(order.or(waiter.alert).or(waiter.guestForm).first()).toBeVisible();
    // Its room has paid it right under his finger.
    if (await waiter.guestForm.isVisible()) await waiter.closePanel();
    else await saveRestored(waiter);
    await expect(waiter.room(room)).toBeVisible();
  }
  await waiter.goToFloor();
}

/** One order after the other comes onto the screen. It goes by itself if its room has paid it meanwhile. */
export async function saveRestored(waiter: Waiter): Promise<void> {
  const { page, evening } = waiter;
  const tile = menuSide(page).locator('.tile').first();
  const unlock = button(waiter.alert, 'Unlock');
  const isOpen = () => tile.or(unlock).first().isVisible();
  const hasGone = async () =>
    (await hasLeftOrder(waiter)) && !(await unsaved(waiter).isVisible()) && waiter.isIdle();
  await waiter.until(async () => (await isOpen()) || hasGone());
  if (!(await isOpen())) return;
  if (await unlock.isVisible()) {
    // The other terminal has opened the order since the kill.
    await waiter.acknowledge('Unlock');
    await expect(tile).toBeVisible();
  }
  for (let sheet = await waiter.read(); Object.keys(sheet.items).length; sheet = await waiter.read()) {
    waiter.count('restored');
    const { orders, rooms } = evening.books;
    orders.restored(waiter.login, sheet);
    const mayGo = rooms.mayPay(sheet.items);
    // A payment that may not be stored yet would have to be taken anew.
    if (waiter.dice.oneIn(3) && !sheet.isPaid && !mayGo) await waiter.do('order');
    const { items } = await waiter.read();
    await waiter
      .leaveOrder(items, () => press(page, 'Save'))
      .catch(async (failure: unknown) => {
        // Right under his finger.
        if (failure instanceof Reloaded || !mayGo || (await waiter.hasOrder())) throw failure;
      });
  }
  if (evening.atCounter || evening.atSummary) return;
  // A table that was seated without an order. What is paid leaves by itself, and may still be on its way.
  const close = button(page.locator('order-action-buttons'), 'Close');
  await waiter.until(async () => {
    if (!(await hasLeftOrder(waiter))) await waiter.tapIfThere(close);
    return hasLeftOrder(waiter);
  });
}

async function hasLeftOrder(waiter: Waiter): Promise<boolean> {
  return (await waiter.floor.isVisible()) || (await waiter.room(waiter.evening.ownRooms[0]).isVisible());
}
