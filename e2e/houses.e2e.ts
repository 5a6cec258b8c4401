// Whole houses that are set up otherwise than the demo's.
import { addDays, dateText } from '../back-office/core/clock.ts';
import { expect, test } from './fixtures.ts';
import {
  answer,
  dialog,
  foliosWith,
  lines,
  NO_HISTORY,
  openOrderScreen,
  press,
  quickPay,
  recall,
  save,
  tapItem,
} from './order-steps.ts';
import { drawerOpenings, expectTickets } from './print-steps.ts';
import { settlement } from './settlement-steps.ts';
import { button, setFirstPage, signIn } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

const KITCHEN = { outlet_name: 'Brindlecove Kitchen' };

test.use({ officeOptions: NO_HISTORY });

test('a bar sells on after midnight: on its own day, at its happy hour, and without a manager', async ({
  page,
  openBrowser,
  office,
}) => {
  const desk = await openBrowser({ platform: 'electron' });
  const evening = new Date();
  // Half past one on the following day: a test run on the 5th sells on the 6th at 01:30, and the
  // folio must carry the 5th.
  const night = addDays(1, evening);
  night.setHours(1, 30);
  // Both browsers and the office get the same time, and before anyone signs in, so that no part
  // goes by the real clock.
  await Promise.all([page, desk].map((one) => one.clock.install({ time: night })));
  await office.demo('clock', { now: night });
  const [{ priceunkid: rate }] = await office.demo<{ priceunkid: string }[]>('table/rate_plan');
  const [{ seasonunkid: season }] = await office.demo<{ seasonunkid: string }[]>('table/season');
  // The season runs over midnight, so 01:30 lies within it although it is earlier than the
  // starting time of 20:00.
  await office.demo('table/season', { set: { starttime: '20:00', endtime: '02:00', activedays: '0' } });
  // 01:30 is also before the 04:00 set here, and the counter user gets to sell with no closing of
  // the day in between.
  await office.demo('table/outlet', {
    where: KITCHEN,
    set: {
      rateplanconfig: { takeaway: [{ rate, season }] },
      outletconfiglist: { general: { notifydayclose: '1', notifyafterhours: '04:00' } },
    },
  });

  await signIn(page, 'counter');
  await tapItem(page, 'Bar', 'Pale ale');
  await quickPay(page);
  await expect
    .poll(() => foliosWith(office, 'Pale ale'))
    .toMatchObject([{ day: dateText(evening), state: 'settled', orderdata: [{ price: 4.55 }] }]);

  await setFirstPage(office, 'manager', '0');
  await signIn(desk, 'manager', { outlet: 'Kitchen' });
  await openFromMenu(desk, 'Cashier report');
  // The report sits in a frame of its own, which locators of the page don't reach into.
  const report = desk.locator('page-cashier-report iframe').contentFrame().locator('body');
  await expect(report).toContainText(/Paid\s*5\.05/);
});

test('a shop that takes cards only offers nothing else, and its one receipt is no copy', async ({
  page,
  office,
}) => {
  // The ids are looked up so that the outlet's settings point to a payment type that exists.
  const [card] = await office.demo<{ paymenttypeunkid: string; linkmasterunkid: string }[]>(
    'table/payment_type?shortcode=CARD',
  );
  const takeaway = {
    paymentmethod: card.linkmasterunkid,
    ...{ paymenttype: '5', credit: '0', paymenttypeunkid: JSON.stringify({ Bank: card.paymenttypeunkid }) },
  };
  await office.demo('table/outlet', { where: KITCHEN, set: { outletconfiglist: { takeaway } } });
  // With this a receipt is printed on saving already, before anything is paid.
  const printSettings = { printonsave_takeaway: true, printguestcheck_takeaway: false };
  await office.demo('table/terminal', { set: { printSettings } });

  await openOrderScreen(page);
  await tapItem(page, 'Mains', 'Barbecue ribs');
  await save(page);
  await expectTickets(office, 'Receipt', 'Barbecue ribs');
  const [{ guestdata }] = await foliosWith(office, 'Barbecue ribs');
  await recall(page, guestdata.display_order_no);
  await press(page, 'Settle');
  // The list must match in full and in order, so any further way to pay would fail here.
  await expect(settlement(page).locator('.choices button')).toHaveText(['Tip', 'Bank']);
  // Closed without paying: the order is settled by Quick pay instead, which asks for the card's
  // details first.
  await button(settlement(page), 'Close').click();
  await page.getByRole('button', { name: /^Quick pay/ }).tap();
  await expect(dialog(page)).toContainText('Payment details');
  await answer(page, 'Save');
  await expect(lines(page)).toHaveCount(0);
  // The first ticket came out on saving, so the second is the one from the payment. It carries the
  // receipt number and must not be marked as a copy.
  const [, receipt] = await expectTickets(office, 'Receipt', 'Barbecue ribs', /Receipt 1\n/);
  expect(receipt).not.toContain('COPY');
  // No cash changes hands, so the drawer stays shut.
  expect(await drawerOpenings(office)).toBe(0);
});
