/*
 * Checks what the kitchen's tickets ask for when two terminals work on one order and one of them
 * is cut off. Each test breaks the first terminal's save or connection, lets a second one change
 * the same order, and then brings the first one back. The tickets are compared with the order in
 * the back office, so a dish that is missed or asked for twice shows up as a wrong sum.
 */
import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { actOn, onFloor, openFloor, seat, table } from './floor-steps.ts';
import { cutLine, isSave, killDuring, mendLine, setNetwork } from './network-steps.ts';
import {
  answer,
  dialogsClosed,
  foliosWith,
  line,
  lines,
  NO_HISTORY,
  openOrderScreen,
  pick,
  press,
  recall,
  save,
  stripOrder,
  tapItem,
} from './order-steps.ts';
import { expectTickets, ticketsOf } from './print-steps.ts';
import { button } from './steps.ts';
import { notPrinted } from './till-steps.ts';

// The kitchen hears of everything that it may still be cooking, whoever has worked on the order meanwhile.

test.use({ officeOptions: NO_HISTORY });

const RIBS = 'Barbecue ribs';
const CAKE = 'Tiramisu';

/** How many ribs the tickets ask for in all. */
async function madeIn(office: BackOffice): Promise<number> {
  // Adds up the ribs lines across all kitchen tickets: one ticket with 1 and another with 2 give
  // 3, and no such line gives 0.
  const tickets = (await ticketsOf(office, 'Kitchen')).join('\n');
  return [...tickets.matchAll(/^(\d+) Barbecue ribs$/gm)].reduce((sum, [, count]) => sum + Number(count), 0);
}

/**
 * Takes the first order with ribs, so one must have reached the back office by now.
 */
const numberOf = async (office: BackOffice) => (await foliosWith(office, RIBS))[0].guestdata.display_order_no;
const oneMore = (page: Page) => button(line(page, RIBS), 'One more').tap();

async function holdOrFire(page: Page, action: 'Hold' | 'Fire'): Promise<void> {
  await button(line(page, RIBS), RIBS).tap();
  await answer(page, action);
  // The first tap on the action opens a confirmation with a button of the same name, which needs
  // its own tap.
  await button(page.getByRole('alertdialog'), action).tap();
  await answer(page, 'Done');
  await dialogsClosed(page);
}

/** On another terminal, which finds the order in its strip. */
async function meanwhile(page: Page, number: string, change: () => Promise<void>): Promise<void> {
  // An order saved elsewhere may take a moment to appear in the strip. The change passed in must
  // not save, as that is done here at the end.
  await expect(stripOrder(page, number)).toBeVisible();
  await recall(page, number);
  await change();
  await save(page);
}

for (const platform of ['electron', 'web'] as const) {
  test.describe(`on ${platform}`, () => {
    test.use({ platform });
    test('a save that was cut off is told in the kitchen, though a colleague has ordered more since', async ({
      page,
      openBrowser,
      office,
    }) => {
      await openOrderScreen(page);
      await tapItem(page, 'Mains', RIBS);
      await oneMore(page);
      // The order does reach the back office, where its number is read below, but its terminal is
      // stopped before the two ribs are printed.
      await killDuring(page, office, isSave);
      await expect(lines(page)).toHaveCount(1);

      // Runs on electron in both rounds, so that its ticket is printed even when the first page is
      // the web build.
      const other = await openBrowser({ platform: 'electron' });
      await openOrderScreen(other, 'admin');
      await meanwhile(other, await numberOf(office), () => oneMore(other));
      // The colleague's ticket asks for the one that was added there. The two from the broken save
      // are left to the first terminal, which brings the sum to 3.
      await expect.poll(() => madeIn(office)).toBe(1);
      await save(page);
      // Where the web build prints is up to its browser.
      if (platform === 'electron') await expect.poll(() => madeIn(office)).toBe(3);
      expect(await foliosWith(office, RIBS)).toMatchObject([{ orderdata: [{ quantity: 3 }] }]);
    });
  });
}

test('held dishes are all made that one terminal orders without a line, and another one fires', async ({
  page,
  openBrowser,
  office,
}) => {
  await openOrderScreen(page);
  await tapItem(page, 'Mains', RIBS);
  await oneMore(page);
  await holdOrFire(page, 'Hold');
  await save(page);
  const number = await numberOf(office);
  const other = await openBrowser({ platform: 'electron' });
  await openOrderScreen(other, 'admin');

  // Without a line the first terminal raises the ribs from 2 to 3, while the other knows of 2 and
  // fires those. The third is printed once the line is back.
  await cutLine(page);
  await meanwhile(page, number, () => oneMore(page));
  await meanwhile(other, number, () => holdOrFire(other, 'Fire'));
  await expect.poll(() => madeIn(office)).toBe(2);
  await mendLine(page);
  await expect.poll(() => madeIn(office), { timeout: 20_000 }).toBe(3);
  expect(await foliosWith(office, RIBS)).toMatchObject([{ orderdata: [{ quantity: 3, hold: 0 }] }]);
});

test('a ticket that prints late names the table to which its guests have moved', async ({
  page,
  openBrowser,
  office,
}) => {
  await openFloor(page, office, 'manager');
  await seat(page, '5');
  await tapItem(page, 'Mains', RIBS);
  await press(page, 'Save');
  await onFloor(page);
  await expectTickets(office, 'Kitchen', 'Table 5');
  const other = await openBrowser({ platform: 'electron' });
  await openFloor(other, office, 'admin');

  await setNetwork(page, false);
  await actOn(page, '5', 'Recall');
  await tapItem(page, 'Desserts', CAKE);
  await press(page, 'Save');
  // A locator is looked up anew at each use, so the same notice can be seen to change from (5) to
  // (6).
  const notice = notPrinted(page);
  await expect(notice).toContainText('(5)', { timeout: 20_000 });
  // The guests move while the first terminal is offline, so it can learn of table 6 only after
  // reconnecting.
  await actOn(other, '5', 'Transfer');
  await pick(other, 'Transfer order');
  await pick(other, '6');
  await expect(table(other, '6')).toContainText('1 Running');

  await setNetwork(page, true);
  await expect(notice).toContainText('(6)', { timeout: 20_000 });
  await button(notice, 'Print').tap();
  // The cake's ticket has to name table 6 although it was ordered at table 5. The pattern's [^]*
  // also runs across line breaks.
  await expectTickets(office, 'Kitchen', 'Table 5', 'Table moved from 5', /Table 6\n[^]*1 Tiramisu/);
});
