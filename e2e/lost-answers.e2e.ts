/*
 * Checks that work whose answers get lost is still done only once. One order is saved, paid and
 * voided, and before each of these steps the back office is told to swallow answers while it does
 * the work. The folios with the dish are then read from the back office itself, where a repeated
 * request could have left a second one.
 */
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import {
  answer,
  dialogsClosed,
  foliosWith,
  NO_HISTORY,
  openOrderScreen,
  pick,
  press,
  save,
  tapItem,
} from './order-steps.ts';
import { expectTickets } from './print-steps.ts';
import { payCash } from './settlement-steps.ts';
import { button } from './steps.ts';
import { openFromMenu, summary, summaryRows } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const DISH = 'Barbecue ribs';

/** The work is done, but nobody hears of it. */
const loseAnswers = (office: BackOffice, path: string, times: number) =>
  office.demo('faults', { path, kind: 'lose-reply', times });

for (const platform of ['electron', 'web'] as const) {
  test.describe(`on ${platform}`, () => {
    test.use({ platform });
    // One lost answer asks for a single repeat, three for several in a row.
    for (const times of [1, 3]) {
      test(`a save, a payment and a void happen once, with ${times} answers lost to each`, async ({
        page,
        office,
      }) => {
        const orders = () => foliosWith(office, DISH);
        await openOrderScreen(page);
        await tapItem(page, 'Mains', DISH);
        await loseAnswers(office, 'order/save', times);
        await save(page);
        await expect.poll(orders).toHaveLength(1);
        // Clears what is left of the fault, which could otherwise swallow an answer of the next
        // step.
        await office.demo('faults', undefined, 'DELETE');
        await press(page, 'Close');

        await openFromMenu(page, 'Order summary');
        const [{ guestdata, sums }] = await orders();
        // A locator is looked up anew at each use, so the same one finds the order again under the
        // Settled tab.
        const row = summaryRows(page).filter({ hasText: guestdata.display_order_no });
        await loseAnswers(office, 'order/save', times);
        await row.getByRole('button', { name: /^Pay/ }).tap();
        await payCash(page);
        await dialogsClosed(page);
        await expect.poll(orders).toMatchObject([{ state: 'settled', sums: { totalPaid: sums.finalTotal } }]);
        await office.demo('faults', undefined, 'DELETE');

        if (platform === 'electron') await expect(button(page, 'Status: Online')).toBeVisible();
        await page.getByRole('tab', { name: /^Settled/ }).tap();
        await row.getByRole('checkbox').tap();
        await loseAnswers(office, 'order/void', times);
        await button(summary(page).locator('.actions'), 'Void').tap();
        await answer(page, 'Void');
        await pick(page, 'Guest left');
        await expect(row).toHaveCount(0);
        expect(await orders()).toMatchObject([{ state: 'voided' }]);
        // One ticket for the dish and one for its void: a repeated request must not print either
        // again.
        if (platform === 'electron') await expectTickets(office, 'Kitchen', DISH, `${DISH}\nVOID Guest left`);
      });
    }
  });
}
