import type { Locator, Page } from '@playwright/test';
import { button, DEMO_PASSWORD, field } from '../e2e/steps.ts';
import { SERVER_AWAY } from '../e2e/till-steps.ts';
import { CLOSER } from './staff.ts';
import type { Waiter } from './waiter.ts';

/** Something else may come on top. */
const QUICKLY = { timeout: 3000 };

const CASH_BACK = 'Give this back in cash';

/** What may be asked or told at any time, with the waiter's answer. */
const ASKED: [question: string | RegExp, reply: string][] = [
  // A part payment whose dialog was cut off.
  [/(Cash|Card|Harbour Law|Brindlecove Hotel) [\d.]+:/, 'OK'],
  ['Changed since the ticket was printed', 'OK'],
  [CASH_BACK, 'OK'],
  ['Nothing is due', 'Yes'],
  // A card or an account, which no till pays back.
  ['More has been paid than this order costs', 'Yes'],
  ['Pay with dishes on hold?', 'Pay'],
  ['merged elsewhere before the changes on this device', 'OK'],
  ['others had added to them', 'OK'],
  ['still has to be billed: ', 'OK'],
  ['performed the day close', 'OK'],
  ['still on an earlier working date', 'Log out'],
  ['Your shift has ended', 'OK'],
  ['Go on working offline?', 'Work offline'],
  ["Go back to the outlet's order numbers?", 'Yes'],
  [SERVER_AWAY, 'OK'],
  // A hotel hears of it later.
  [/\S+: No connection to the server/, 'OK'],
  // It has gone since it was asked.
  ['The printing terminal is not available', 'OK'],
];

/** What can't be put right at a hotel or the tax office from here, each with the order's number. */
const TOLD = [
  /\S+: .*(hotel|room charge)/i,
  /The hotel system did not answer/,
  /must be taken back at the hotel:/,
  /The room is no longer charged/,
  /The tax office still holds a sale/,
];

/** Of two, the one beneath can't be answered yet. */
export const alertOn = (page: Page): Locator => page.locator('ion-modal:not(.covered) alert-modal');

/** One that belongs to what the waiter is doing. */
export const objectionOn = (page: Page): Locator =>
  [...ASKED.map(([question]) => question), ...TOLD].reduce(
    (alert, hasNotText) => alert.filter({ hasNotText }),
    alertOn(page),
  );

// The terminal may be killed at any moment.
const isShown = (notice: Locator): Promise<boolean> => notice.isVisible().catch(() => false);

const isGone = (notice: Locator): Promise<unknown> =>
  notice.waitFor({ ...QUICKLY, state: 'hidden' }).catch(() => undefined);

/** Gives what it has said, once it has gone: a tap may fail though it has hit. */
async function read(notice: Locator, reply: string): Promise<string> {
  const shown = await notice.elementHandle(QUICKLY);
  const message = await shown.innerText();
  await button(notice, reply)
    .tap(QUICKLY)
    .catch(() => undefined);
  await shown.waitForElementState('hidden', QUICKLY);
  return message;
}

/** Has all that may come up at any time answered, in whatever job. */
export async function answerNotices(waiter: Waiter): Promise<void> {
  const { page, evening } = waiter;
  const { office, books } = evening;
  // The tap may miss, or the next one may follow in the same words.
  const whenever = (notice: Locator, answer: () => Promise<unknown>) =>
    page.addLocatorHandler(
      notice,
      async () => {
        while (await isShown(notice)) {
          await answer().catch(() => undefined);
          await isGone(notice);
        }
      },
      // Else it would wait for the next one to go by itself.
      { noWaitAfter: true },
    );

  for (const [question, reply] of ASKED) {
    const asked = alertOn(page).filter({ hasText: question });
    await whenever(asked, async () => {
      const message = await read(asked, reply);
      if (question === CASH_BACK) books.drawers.giveBack(message);
      books.payments.tell(message);
    });
  }
  for (const word of TOLD) {
    const told = alertOn(page).filter({ hasText: word });
    await whenever(told, async () => {
      const message = await read(told, 'OK');
      for (const book of [books.outsiders, books.rooms]) book.tell(message);
      waiter.noticesRead++;
    });
  }

  // He goes and looks.
  const unheard = page
    .locator('ion-app:not(:has(ion-modal)) ion-toast')
    .filter({ hasText: 'Has its receipt come out?' });
  await whenever(unheard, async () => {
    const message = await unheard.locator('.toast-message').innerText(QUICKLY);
    const hasComeOut = await books.outsiders.hasComeOut(message, office);
    await button(unheard, hasComeOut ? 'Yes' : 'No').tap(QUICKLY);
  });

  // For an order that is begun after the day's hour. Without a line, it takes no manager.
  const approval = page.locator('ion-modal:not(.covered) manager-credential');
  await whenever(approval, async () => {
    if (!evening.online) return button(approval, 'Close').tap(QUICKLY);
    await field(approval, 'Username').fill(CLOSER, QUICKLY);
    await field(approval, 'Password').tap(QUICKLY);
    await field(approval, 'Password').fill(DEMO_PASSWORD, QUICKLY);
    await button(approval, 'Proceed').tap(QUICKLY);
    evening.count('approvals');
  });
}
