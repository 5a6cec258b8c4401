import { answer } from '../../e2e/order-steps.ts';
import {
  closing,
  confirmCount,
  fillMovement,
  onLoginPage,
  openShift,
  shiftPage,
  shiftSummary,
} from '../../e2e/shift-steps.ts';
import { button, field } from '../../e2e/steps.ts';
import { expect } from '../expect.ts';
import type { Job } from '../job.ts';
import type { Waiter } from '../waiter.ts';

const MOVEMENTS = [
  ['Pay in', 'PAYIN'],
  ['Pay out', 'PAYOUT'],
  ['Safe drop', 'BANK'],
] as const;

/** What was typed stays until it is stored, so it is sent as often as it takes. */
async function persist(waiter: Waiter, isDone: () => Promise<boolean>, again: () => Promise<void>) {
  waiter.takeRisk();
  await again();
  await waiter.until(async () => {
    if (await isDone()) return true;
    if ((await waiter.alert.isVisible()) && (await waiter.acknowledge())) {
      waiter.count('sent again');
      await again();
    }
    return false;
  });
}

async function moveCash(waiter: Waiter): Promise<void> {
  const { page, dice, login, evening } = waiter;
  const { drawers } = evening.books;
  const [kind, code] = dice.pick(MOVEMENTS);
  const amount = drawers.newAmount();
  await openShift(page);
  await fillMovement(page, kind, amount);
  await waiter.spoil('shiftmanagement/insertshiftdetail');
  const told = drawers.note(login, `${code} ${amount}`);
  const isStored = async () => (await page.locator('ion-modal').count()) === 0;
  await persist(waiter, isStored, () => answer(page, 'Save'));
  told();
  waiter.count('cash moved');
  await waiter.goToFloor();
}

/** He goes, and comes back for another shift. */
async function changeShift(waiter: Waiter): Promise<void> {
  const { page, login, evening } = waiter;
  await openShift(page);
  await button(shiftPage(page), 'End shift').tap();
  await expect(closing(page).or(waiter.alert).first()).toBeVisible();
  if (await waiter.alert.isVisible()) {
    // The payments of orders that are still here would be missing.
    await waiter.acknowledge('Cancel');
    return waiter.goToFloor();
  }
  // More may have been paid out than there was, but nobody counts less than nothing.
  const cash = Math.max(0, Number(await closing(page).locator('tfoot td').nth(3).innerText()));
  await field(closing(page), '$').fill(String(cash));
  await waiter.spoil('shiftmanagement/endShift');
  const told = evening.books.drawers.note(login, `END ${cash}`);
  evening.mayBeOut = true;
  await persist(
    waiter,
    () => shiftSummary(page).isVisible(),
    () => confirmCount(page),
  );
  told();
  waiter.count('shifts');
  await button(shiftSummary(page), 'Log out').tap();
  await onLoginPage(page);
  await waiter.signIn();
  evening.mayBeOut = false;
}

/** The terminal needs a moment to notice that the line has gone or come, and to send what waits. */
export const isConnected = async ({ page, evening, isWeb }: Waiter) =>
  isWeb ||
  (evening.online && page.getByRole('button', { name: /^Status: (Online|Own numbers)$/ }).isVisible());

export const shifts: Job[] = [
  { name: 'move cash', at: 'floor', weight: 1, fits: isConnected, do: moveCash },
  { name: 'change the shift', at: 'floor', weight: 1, fits: isConnected, do: changeShift },
];
