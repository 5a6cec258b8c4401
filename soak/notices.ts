import type { Locator, Page } from '@playwright/test';
import { button, DEMO_PASSWORD, field } from '../e2e/steps.ts';
import { SERVER_AWAY } from '../e2e/till-steps.ts';
import { PATIENCE_MS } from './expect.ts';
import { CLOSER } from './staff.ts';
import type { Waiter } from './waiter.ts';

/** Something else may come on top. */
const QUICKLY = { timeout: 3000 };

const CASH_BACK = /Give this back in cash/;

/** What may be asked or told at any time, with the waiter's answer. */
const ASKED: [question: RegExp, reply: string][] = [
  // A part payment whose dialog was cut off.
  [/(Cash|Card|Harbour Law|Brindlecove Hotel) [\d.]+:/, 'OK'],
  [/Changed since the ticket was printed/, 'OK'],
  [CASH_BACK, 'OK'],
  [/Nothing is due/, 'Yes'],
  // A card or an account, which no till pays back.
  [/More has been paid than this order costs/, 'Yes'],
  [/Pay with dishes on hold\?/, 'Pay'],
  // Dishes that come onto an order with other discounts or charges.
  [/cost more there/, 'Yes'],
  [/merged elsewhere before the changes on this device/, 'OK'],
  [/others had added to them/, 'OK'],
  [/still has to be billed:/, 'OK'],
  [/performed the day close/, 'OK'],
  [/still on an earlier working date/, 'Log out'],
  [/Your shift has ended/, 'OK'],
  [/Go on working offline\?/, 'Work offline'],
  [/Go back to the outlet's order numbers\?/, 'Yes'],
  [new RegExp(SERVER_AWAY), 'OK'],
  [/It reached the back office at once/, 'OK'],
  // A hotel hears of it later.
  [/\S+: No connection to the server/, 'OK'],
  // It has gone since it was asked, or fallen asleep over it.
  [/The printing terminal is not available/, 'OK'],
  [/unable to connect to the printer/, 'OK'],
];

/** What can't be put right at a hotel or the tax office from here, each with the order's number. */
const TOLD = [
  /\S+: .*(hotel|room charge)/i,
  /The hotel system did not answer/,
  /must be taken back at the hotel:/,
  /The room is no longer charged/,
  /The tax office still holds a sale/,
];

/** In one, since the page is searched for it before each tap. */
const ANY = new RegExp(
  [...ASKED.map(([question]) => question), ...TOLD].map(({ source }) => source).join('|'),
  'i',
);

/** Of two, the one beneath can't be answered yet. For a moment, it may not know that there is another. */
export const alertOn = (page: Page): Locator => page.locator('ion-modal:not(.covered) alert-modal');

/** One that belongs to what the waiter is doing. It is there, too, while a notice lies on it. */
export const objectionOn = (page: Page): Locator =>
  page.locator('ion-modal alert-modal').filter({ hasNotText: ANY }).last();

// The terminal may be killed at any moment.
const isShown = (notice: Locator): Promise<boolean> => notice.isVisible().catch(() => false);

const isGone = (notice: Locator): Promise<unknown> =>
  notice.waitFor({ ...QUICKLY, state: 'hidden' }).catch(() => undefined);

/**
 * Presses a button of just this alert until it has gone, and gives what it has said: a tap may fail though it has hit, and
 * on a busy machine anything takes its time. Nothing if it had gone by itself, or while another one lies on top.
 */
export async function readAlert(alert: Locator, replyTo: (message: string) => string): Promise<string> {
  const shown = await alert.elementHandle(QUICKLY).catch(() => null);
  if (!shown) return '';
  await shown.waitForElementState('visible', QUICKLY).catch(() => undefined);
  const message = await shown.innerText();
  const reply = replyTo(message);
  let isTapped = false;
  // A terminal that dies under his finger knows that he has read it.
  const isThere = () =>
    shown.isVisible().catch((failure: unknown) => {
      if (isTapped) return false;
      throw failure;
    });
  for (const end = Date.now() + PATIENCE_MS; await isThere();) {
    if (await shown.evaluate((one) => !!one.closest('.covered')).catch(() => false)) return '';
    if (Date.now() > end) throw new Error(`"${reply}" doesn't answer "${message}".`);
    const key = await shown.$(`role=button[name="${reply}"]`).catch(() => null);
    isTapped ||= !!key;
    await key?.tap(QUICKLY).catch(() => undefined);
    await shown.waitForElementState('hidden', QUICKLY).catch(() => undefined);
  }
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
          const isAnswered = answer().then(
            () => true,
            () => false,
          );
          // Under something else, it waits until that has gone.
          if (!(await isAnswered)) return;
          await isGone(notice);
        }
      },
      // Else it would wait for the next one to go by itself.
      { noWaitAfter: true },
    );

  const notice = alertOn(page).filter({ hasText: ANY }).last();
  await whenever(notice, async () => {
    const askedIn = (message: string) => ASKED.find(([question]) => question.test(message));
    const message = await readAlert(notice, (words) => askedIn(words)?.[1] ?? 'OK');
    if (!message) return;
    waiter.done.push(`"${message.replaceAll(/\s+/g, ' ')}"`);
    if (askedIn(message)) {
      if (CASH_BACK.test(message)) books.drawers.giveBack(message);
      books.payments.tell(message);
    } else {
      for (const book of [books.outsiders, books.rooms]) book.tell(message);
      waiter.noticesRead++;
    }
  });

  // He goes and looks.
  const unheard = page
    .locator('ion-app:not(:has(ion-modal, ion-menu.show-menu)) ion-toast')
    .filter({ hasText: 'Has its receipt come out?' })
    .last();
  await whenever(unheard, async () => {
    const message = await unheard.locator('.toast-message').innerText(QUICKLY);
    const hasComeOut = await books.outsiders.hasComeOut(message, office);
    await button(unheard, hasComeOut ? 'Yes' : 'No').tap(QUICKLY);
  });

  // For an order that is begun after the day's hour. Without a line, it takes no manager.
  const approval = page.locator('ion-modal:not(.covered) manager-credential').last();
  await whenever(approval, async () => {
    if (!evening.online) return button(approval, 'Close').tap(QUICKLY);
    await field(approval, 'Username').fill(CLOSER, QUICKLY);
    await field(approval, 'Password').tap(QUICKLY);
    await field(approval, 'Password').fill(DEMO_PASSWORD, QUICKLY);
    await button(approval, 'Proceed').tap(QUICKLY);
    evening.count('approvals');
  });
}
