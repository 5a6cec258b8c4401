/*
 * Lets a phone without printers print through a till, and disturbs the way between them: the till
 * sleeps, logs out or restarts, or the line goes down. In each test openHouse comes before the
 * first order; it makes the till print for all and waits until the phone has heard of it. From
 * then on `order` saves a dish, and what can't go out shows up in the phone's notice, from which
 * printListed sends it once the till is back. Ticket lists are cumulative, so a check names the
 * earlier tickets as well, unless they were torn off.
 */
import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { registeredAt } from './online-steps.ts';
import { foliosWith, line, menuSide, NO_HISTORY, press, recall, save, tapItem } from './order-steps.ts';
import { expectTickets, tearOff, ticketsOf } from './print-steps.ts';
import { button, expectFirstPage, logOut, setFirstPage, signIn, stored, submitLogin } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';
import { notPrinted, openTill, printForAll, putToSleep, SERVER_AWAY } from './till-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const RIBS = 'Barbecue ribs';
const NEW = /New Order[^]*\n1 Barbecue ribs\n/;

/** The house has one till with printers, and the phone none. */
async function openHouse(till: Page, phone: Page, office: BackOffice, user: string): Promise<void> {
  await setFirstPage(office, 'admin', '0');
  await setFirstPage(office, 'manager', '2');
  await openTill(till, office, 'admin', 'Counter');
  // Started before the sign-in and awaited after it, so that a registration during the sign-in
  // isn't missed.
  const listens = registeredAt(phone, 'presence');
  await signIn(phone, user, { outlet: 'Kitchen', newTerminal: 'Handheld' });
  await listens;
  await printForAll(till, 'Counter');
  // `/./` asks for at least one character, so an empty id keeps the poll waiting.
  await expect
    .poll(() => stored(phone, 'selectedTerminal'))
    .toHaveProperty('cloudserver_terminalunkid', expect.stringMatching(/./));
  // It is told for each print, at any time.
  const told = phone.locator('alert-modal').filter({ hasText: SERVER_AWAY });
  await phone.addLocatorHandler(told, () => button(told, 'OK').tap());
}

async function order(phone: Page): Promise<void> {
  await tapItem(phone, 'Mains', RIBS);
  await save(phone);
}

const expectListed = (phone: Page): Promise<void> =>
  expect(notPrinted(phone)).toBeVisible({ timeout: 30_000 });

/** The till is back, but it takes a moment until everybody knows. */
async function printListed(phone: Page, office: BackOffice, ...tickets: RegExp[]): Promise<void> {
  // The whole block is repeated until it passes. Print is tapped just while the notice shows, and
  // for a second at most, as it may vanish between the look and the tap. `tickets` is the full
  // list, so a ticket printed twice can't pass.
  await expect(async () => {
    if (await notPrinted(phone).isVisible()) await button(notPrinted(phone), 'Print').tap({ timeout: 1000 });
    await expectTickets(office, 'Kitchen', ...tickets);
    await expect(notPrinted(phone)).toHaveCount(0);
  }).toPass();
}

test('what a phone prints through the till outlives its sleep, its restart and its logout', async ({
  page,
  openBrowser,
  office,
}) => {
  const till = await openBrowser({ platform: 'electron' });
  await openHouse(till, page, office, 'manager');
  // Grows with the test; expectPrinted reads it at the time of the call, so a new ticket has to be
  // pushed before.
  const printed = [NEW];
  const expectPrinted = async () => {
    await expectTickets(office, 'Kitchen', ...printed);
    await expect(notPrinted(page)).toHaveCount(0);
  };
  await order(page);
  await expectPrinted();

  // Once it wakes up it prints the ticket, which it was sent twice, and says so.
  const wakeUp = await putToSleep(till);
  await order(page);
  await expectListed(page);
  await button(notPrinted(page), 'Print').tap();
  await expectListed(page);
  await wakeUp();
  printed.push(NEW);
  await expectPrinted();

  await logOut(till);
  await order(page);
  await expectListed(page);
  await signIn(till, 'admin');
  // Checked before the push: with the till just signed in the list stands at two, and the phone's
  // Print makes it three.
  await expectTickets(office, 'Kitchen', ...printed);
  printed.push(NEW);
  await printListed(page, office, ...printed);

  // Restarted while it has the ticket and its printer doesn't.
  let isPrinting = false;
  // Were the route taken away again, its request would go on.
  await till.route('**/dev/tcp?name=Kitchen&*', (route) =>
    isPrinting ? route.fallback() : void (isPrinting = true),
  );
  await order(page);
  // The first print request after the route was set is left without an answer, so the reload hits
  // the till in mid-print. Later requests fall back to the normal way, which lets the fourth
  // ticket, index 3, come out after the restart.
  await expect.poll(() => isPrinting, { timeout: 20_000 }).toBe(true);
  await till.reload();
  await expectFirstPage(till);
  await expect.poll(() => ticketsOf(office, 'Kitchen'), { timeout: 20_000 }).toHaveLength(4);
  expect((await ticketsOf(office, 'Kitchen'))[3]).toContain(`1 ${RIBS}`);
});

test('a till that wakes up prints the bill with one more dish, too, and not only the one before', async ({
  page,
  openBrowser,
  office,
}) => {
  const till = await openBrowser({ platform: 'electron' });
  await openHouse(till, page, office, 'manager');
  await order(page);
  await expectTickets(office, 'Receipt', `1 ${RIBS}`);
  const wakeUp = await putToSleep(till);
  const [{ guestdata }] = await foliosWith(office, RIBS);
  const print = async () => {
    await press(page, 'Print');
    // The notice of the print before has to go first, or expectListed would be content with the
    // old one.
    await expect(notPrinted(page)).toHaveCount(0);
    await expectListed(page);
  };
  await recall(page, guestdata.display_order_no);
  await print();
  await recall(page, guestdata.display_order_no);
  await button(line(page, RIBS), 'One more').tap();
  await print();
  await wakeUp();
  // One bill came with the order, the next is the recalled one with 1, and the third has the added
  // dish: 1 + 1 = 2.
  await expectTickets(office, 'Receipt', `1 ${RIBS}`, `1 ${RIBS}`, `2 ${RIBS}`);
  await expect(notPrinted(page)).toHaveCount(0);
});

test('a phone gets its tickets out though it signs out after each order, and after an outage', async ({
  page,
  openBrowser,
  office,
}) => {
  const till = await openBrowser({ platform: 'electron' });
  await openHouse(till, page, office, 'counter');
  const loginPage = page.locator('page-login').last();
  const orderAndLeave = async () => {
    await expect(menuSide(page).locator('.tile').first()).toBeVisible({ timeout: 30_000 });
    await tapItem(page, 'Mains', RIBS);
    await press(page, 'Save');
    await expect(loginPage).toBeVisible({ timeout: 20_000 });
  };
  await orderAndLeave();
  await expectTickets(office, 'Kitchen', NEW);

  // Where it prints is decided long after the order.
  const path = 'terminalapp/getLinkedOutletCloudPrintCount';
  await office.demo('faults', { path, kind: 'delay', ms: 9000, times: 9 });
  await submitLogin(page, 'counter');
  await orderAndLeave();
  await expectTickets(office, 'Kitchen', NEW, NEW);
  await office.demo('faults', undefined, 'DELETE');

  await signIn(page, 'manager', { outlet: 'Kitchen' });
  await office.demo('line', undefined, 'DELETE');
  await order(page);
  await expectListed(page);
  await office.demo('line', {});
  await printListed(page, office, NEW, NEW, NEW);

  // A report finds its way, too, when nobody says which.
  await office.demo('faults', { path, kind: 'http', times: 9 });
  await press(page, 'Close');
  await expect(button(page, 'Status: Online')).toBeVisible({ timeout: 40_000 });
  await openFromMenu(page, 'Cashier report');
  // Takes away what the orders left on the receipt printer, so that the report is alone on the
  // list.
  await tearOff(office);
  await button(page.locator('page-cashier-report'), 'Print').tap();
  await expectTickets(office, 'Receipt', 'Cashier');
});
