/*
 * Drives one or two terminals through the dining-room floor against a demo back office, then
 * compares what the screens show with what the back office has stored. A test prepares outlet
 * settings and rights first, opens its floors, acts as waiter or manager, and checks the effect on
 * the acting terminal, on the second one, or in the folio and lock tables. The small helpers below
 * the imports read those tables, search the device's own database, or carry out a run of taps that
 * several tests share. Changes reach the other side with a delay, so many checks poll, and steps
 * that cut the line or reload first wait until the state they rely on exists.
 */
import type { Page } from '@playwright/test';
import type { OrderRecord } from '../src/order/engine/order-record.ts';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { actOn, askForSeats, onFloor, openFloor, panel, seat, table, tapTable } from './floor-steps.ts';
import { cutLine, mendLine } from './network-steps.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  line,
  lines,
  NO_HISTORY,
  orderSide,
  pick,
  press,
  showPane,
  stripOrder,
  tapItem,
  typeOnKeypad,
} from './order-steps.ts';
import { expectTickets } from './print-steps.ts';
import {
  openGateway,
  openSettlement,
  payButton,
  payCash,
  postToRoom,
  settlement,
  verdict,
} from './settlement-steps.ts';
import { button, dismissAlert, endFaults, field, restart, signIn, stored } from './steps.ts';
import { openFromMenu, summaryRows } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const [BREAD, RIBS, PRAWNS] = ['Garlic bread', 'Barbecue ribs', 'Garlic prawns'];

/**
 * Filters on the table name alone, whatever the state, so a voided or settled order is still
 * found. The comparison is exact: '5' does not bring back an order on '15'. An empty list means
 * that the back office holds nothing for the table.
 */
const ordersOn = async (office: BackOffice, name: string) =>
  (await office.demo<(OrderRecord & { state: string; sums: { baldue: number } })[]>('table/folio')).filter(
    ({ guestdata }) => guestdata.table_name === name,
  );
/**
 * Counts the locks of all terminals together, so a test that expects 1 or 0 must not leave another
 * order open elsewhere.
 */
const lockCount = async (office: BackOffice) => (await office.demo<unknown[]>('table/lock')).length;

/** Those whose order is locked. */
async function lockedTables(office: BackOffice): Promise<(string | undefined)[]> {
  // The two tables are read one after the other, so a lock may come or go in between; callers
  // therefore poll. The names come back in the order of the folios, not in the order in which the
  // locks were taken.
  const locks = await office.demo<{ record: string }[]>('table/lock');
  const folios = await office.demo<OrderRecord[]>('table/folio');
  const isLocked = ({ guestdata }: OrderRecord) =>
    locks.some(({ record }) => record === guestdata.foliounkid);
  return folios.filter(isLocked).map(({ guestdata }) => guestdata.table_name);
}

/** Whether the device holds an order with all these words. */
const isOnDevice = (page: Page, ...words: string[]) =>
  page.evaluate(
    (sought) =>
      new Promise<boolean>((resolve) => {
        // Opened without a version number, which accepts the version that the app has created; the
        // app must have set up the database before this runs.
        const opening = indexedDB.open('order');
        opening.onsuccess = () => {
          const reading = opening.result.transaction('orders').objectStore('orders').getAll();
          reading.onsuccess = () => {
            // An open connection would hold up a later upgrade or deletion of the database by the
            // app.
            opening.result.close();
            // Searching the JSON text lets a caller pin down a whole value: '"table_name":"6"'
            // matches table 6 but not table 16. All the words have to occur in one and the same
            // order.
            const orders = reading.result.map((order) => JSON.stringify(order));
            resolve(orders.some((order) => sought.every((word) => order.includes(word))));
          };
        };
      }),
    words,
  );

/** The wizard asks for the seat. */
async function order(page: Page, seatNumber: string, ...path: string[]): Promise<void> {
  await tapItem(page, ...path);
  // The Finish button shows that the wizard is up. Without this wait the seat number could be
  // typed before there is a keypad to take it.
  await expect(button(dialog(page), 'Finish')).toBeVisible();
  await typeOnKeypad(page, seatNumber);
  await dialogsClosed(page);
}

/**
 * Waits for the floor, so that the next step does not start on the order screen. It suits only a
 * way out that asks nothing; where a question or an alert follows, the tests press the button
 * directly.
 */
async function leave(page: Page, how: 'Save' | 'Close'): Promise<void> {
  await press(page, how);
  await onFloor(page);
}

/**
 * Expects an order to be open on the page and ends on the floor with it saved. Lines that are
 * already there stay, as when the offline test brings its prawns along. The hold is set through
 * the ribs but applies to their course, so the bread on seat 1 is not held.
 */
async function takeWithHeldMains(page: Page): Promise<void> {
  await order(page, '1', 'Starters', BREAD);
  await order(page, '2', 'Mains', RIBS);
  await showPane(page, 'order');
  await button(line(page, RIBS), RIBS).tap();
  await answer(page, 'Hold course');
  await button(page.getByRole('alertdialog'), 'Hold').tap();
  await answer(page, 'Done');
  await leave(page, 'Save');
}

/**
 * A held course is fired by way of a reprint: ticking the ribs alone sends them to the kitchen and
 * ends their hold. The table is fixed, so callers must have their order on table 5.
 */
async function fireMains(page: Page): Promise<void> {
  await actOn(page, '5', 'Reprint KOT');
  await page.getByRole('checkbox', { name: RIBS }).tap();
  await button(page.locator('reprint-modal'), 'Print').tap();
  await onFloor(page);
}

// The waiter's page takes, holds and fires; the manager's page is not reloaded in between and has
// to follow by itself. The manager then voids, and the waiter's floor has to follow in turn.
test('a table is seated, its mains are held and fired, and its order voided, on two floors @phone', async ({
  page,
  other,
  office,
}) => {
  // The `order` helper counts on the question for a seat, so it is switched on before either floor
  // opens.
  await askForSeats(office);
  await Promise.all([openFloor(page, office, 'waiter'), openFloor(other, office, 'manager')]);
  await seat(page, '5');
  await takeWithHeldMains(page);
  // The s flag lets the dot run across line breaks between the waiter's name and the count.
  await expect(table(other, '5')).toContainText(/Wren Okafor.*1 Running/s);
  await expect(table(other, '5').getByLabel('Hold')).toBeVisible();
  await expect(other.locator('.legend')).toContainText('Occupied (6)');

  await tapTable(other, '5');
  await expect(panel(other)).toContainText(
    /Starters\s*Seat - 1\s*Garlic bread.*Mains\s*Seat - 2\s*Barbecue ribs/s,
  );
  // One of the two courses is on hold, so exactly one mark is expected.
  await expect(panel(other).locator('.holdcourse')).toHaveCount(1);
  await fireMains(page);
  await expect(panel(other).locator('.holdcourse')).toHaveCount(0);
  await expect(table(page, '5').getByLabel('Hold')).toHaveCount(0);
  const tickets = await expectTickets(office, 'Kitchen', BREAD, RIBS);
  // Counts dishes over all tickets joined together. Two hits mean the bread once and the ribs
  // once; had firing the mains sent the bread again, there would be three.
  expect(tickets.join().match(/Garlic bread|Barbecue ribs/g)).toHaveLength(2);

  await button(panel(other), 'Void').tap();
  await button(other.getByRole('alertdialog'), 'Void').tap();
  await pick(other, 'Guest left');
  await onFloor(other);
  for (const floor of [page, other]) await expect(table(floor, '5')).toHaveClass(/free/);
  // The pax of a line is the seat number typed for it, here 1 and 2. An array in toMatchObject
  // must also agree in length, so this proves a single order with exactly two lines.
  expect(await ordersOn(office, '5')).toMatchObject([
    { state: 'voided', orderdata: [{ pax: 1 }, { pax: 2 }] },
  ]);
});

test('offline the floor works from the device, and a reload keeps the order of a table', async ({
  page,
  office,
}) => {
  await askForSeats(office);
  await openFloor(page, office, 'waiter');
  await seat(page, '5');
  await order(page, '3', PRAWNS);
  // The draft reaches local storage some time after the tap. Reloading before it is there would
  // lose the prawns.
  await expect
    .poll(() => page.evaluate(() => localStorage['unsavedDirtyOrders'] as string))
    .toContain(PRAWNS);
  await page.reload();
  await expect(table(page, '5')).toContainText('Not saved');
  // With a draft on the device, the button for a new order brings that draft back; a single line
  // shows that the prawns are neither lost nor doubled.
  await button(table(page, '5'), 'Start a new order').tap();
  await expect(lines(page)).toHaveCount(1);

  // From here to mendLine the page has only what is on the device. Saving, holding and firing must
  // work all the same, while voiding is refused.
  await cutLine(page);
  await takeWithHeldMains(page);
  await expect(table(page, '5')).toContainText('1 Running');
  await expect(table(page, '5')).not.toContainText('Not saved');
  await fireMains(page);
  await actOn(page, '5', 'Void');
  await dismissAlert(page, 'You need an internet connection');
  // Prawns, bread and ribs are all still there after the refused void, and the firing has cleared
  // the hold.
  await expect(panel(page).locator('.order-line')).toHaveCount(3);
  await expect(panel(page).locator('.holdcourse')).toHaveCount(0);
  await answer(page, 'Close');
  await openFromMenu(page, 'Order summary');
  // The title has to match exactly, or a longer name with a 5 in it would count too. The locator
  // is evaluated anew at each use, so the same constant serves again after the line is mended.
  const row = summaryRows(page).filter({ has: page.getByTitle('5', { exact: true }) });
  await expect(row).toHaveText([/Dine In.*Running/s]);
  // The back office does not know the order yet, although the kitchen already has its tickets:
  // printing does not wait for the connection.
  expect(await ordersOn(office, '5')).toEqual([]);
  await expectTickets(office, 'Kitchen', BREAD, RIBS);

  await mendLine(page);
  // Sending starts in the terminal's own time once the line is back, hence the long limit. The
  // lines must arrive in the order in which they were tapped, and a hold of 0 on the ribs shows
  // that the firing done offline was sent along.
  await expect
    .poll(() => ordersOn(office, '5'), { timeout: 30_000 })
    .toMatchObject([{ orderdata: [PRAWNS, BREAD, RIBS].map((product_name) => ({ product_name, hold: 0 })) }]);
  await expect(row).toHaveCount(1);
  await openFromMenu(page, 'Dine-in');
  await expect(table(page, '5')).toContainText('1 Running');
  const tickets = await expectTickets(office, 'Kitchen', BREAD, RIBS);
  // Three dishes, three hits: handing the order over to the back office has printed nothing a
  // second time.
  expect(tickets.join().match(/Garlic bread|Garlic prawns|Barbecue ribs/g)).toHaveLength(3);
});

test('in an outage a table has what colleagues had saved, or says that it may be out of date', async ({
  page,
  office,
  other,
}) => {
  const shown = panel(page).locator('.order-line');
  const warning = panel(page).getByRole('alert');
  // Recalls an order that must already run on table 6, adds one dish and saves, which leaves the
  // second terminal back on its floor.
  const addElsewhere = async (...path: string[]) => {
    await actOn(other, '6', 'Recall');
    await tapItem(other, ...path);
    await leave(other, 'Save');
  };
  await openFloor(page, office, 'manager');
  await openFloor(other, office, 'admin');
  await seat(other, '6');
  await tapItem(other, 'Starters', BREAD);
  await leave(other, 'Save');
  await addElsewhere('Mains', RIBS);
  // The page has to have fetched the ribs before the line is cut. Otherwise it would hold only the
  // first version of the order, and the check for no warning would test something else.
  await expect.poll(() => isOnDevice(page, '"table_name":"6"', RIBS)).toBe(true);

  await cutLine(page);
  await tapTable(page, '6');
  await expect(shown).toHaveCount(2);
  await expect(warning).toHaveCount(0);
  await answer(page, 'Close');
  await mendLine(page);

  // The line goes while the order is on its way.
  await office.demo('faults', { path: 'order/get', kind: 'http', status: 500, times: 99, user: 'manager' });
  // The fault hits the manager's reads of an order and leaves the admin's alone, and 99 times
  // outlasts any retries. So the manager's page can learn the new sum of table 6 but cannot fetch
  // the prawns that caused it.
  await addElsewhere('Starters', PRAWNS);
  const [{ sums }] = await ordersOn(office, '6');
  const due = sums.baldue.toFixed(2);
  // The floor data holds the new balance as text with two decimals. Once it shows up there, the
  // device knows that its copy of the order is behind.
  const isKnown = async () => JSON.stringify(await stored(page, 'knownFloor')).includes(due);
  await expect.poll(isKnown).toBe(true);
  await cutLine(page);
  await tapTable(page, '6');
  // The table has three dishes by now, yet the device can show only two. That is when the warning
  // has to appear, and it names the balance that the back office last reported.
  await expect(shown).toHaveCount(2);
  await expect(warning).toContainText(due);
});

test('an open order is locked for others, can be taken over, and is freed by every way out', async ({
  page,
  other,
  office,
}) => {
  // Compares the complete list, so naming one table also proves that no other is locked, and a
  // call without arguments waits until nothing is locked at all.
  const locked = (...tables: string[]) => expect.poll(() => lockedTables(office)).toEqual(tables);
  await Promise.all([openFloor(page, office, 'waiter'), openFloor(other, office, 'manager')]);
  await button(table(page, '7'), 'Start a new order').tap();
  await dismissAlert(page, 'further order on an occupied table');
  await actOn(other, '7', 'Recall');
  await locked('7');
  await actOn(page, '7', 'Recall');
  await dismissAlert(page, 'in use by another user');
  // A reload of the terminal that only looked at the order gives up its lock. The check after it
  // keeps the waiter's next recall from running into a lock that is about to go.
  await other.reload();
  await locked();

  await actOn(page, '9', 'Recall');
  await button(page, 'Tables').tap();
  await table(page, '13').locator('.body').tap();
  await dismissAlert(page, 'further order on an occupied table');
  await button(page, 'Tables').tap();
  await stripOrder(page, '7').tap();
  await expect(stripOrder(page, '7')).toHaveAttribute('aria-current', 'true');
  await tapItem(page, BREAD);
  // The waiter opened table 9 first and went on to 7 through the strip. With 7 as the sole entry,
  // moving on has released 9.
  await locked('7');
  await actOn(other, '7', 'Recall');
  // Taking over moves the lock to the manager while the waiter's screen still holds an unsaved
  // bread. The manager's save comes first, so the waiter's must be refused rather than overwrite
  // it.
  await answer(other, 'Unlock');
  await tapItem(other, PRAWNS);
  await leave(other, 'Save');
  await press(page, 'Save');
  await dismissAlert(page, 'changed on another terminal');
  // Pressed directly instead of through `leave`, because unsaved changes bring up a question
  // before the floor returns.
  await press(page, 'Close');
  await answer(page, 'Yes');
  await onFloor(page);

  await actOn(page, '13', 'Recall');
  await locked('13');
  await leave(page, 'Close');
  await locked();
  // The last line is the manager's prawns: the bread that the waiter gave up did not get in after
  // them.
  expect((await ordersOn(office, '7'))[0].orderdata.at(-1)?.product_name).toBe(PRAWNS);
});

test('an order that is moved or paid by card reaches the floor that it concerns, whichever was looked at', async ({
  page,
  other,
  office,
}) => {
  await Promise.all([openFloor(page, office, 'manager'), openFloor(other, office, 'admin')]);
  // The second terminal looks at the Terrace while the order still stands in the dining room, so
  // it has to hear about a table that the order was not on before.
  await button(other, 'Terrace').tap();
  await expect(table(other, 'T3')).toHaveClass(/free/);
  await actOn(page, '9', 'Transfer');
  await pick(page, 'Transfer order');
  await button(dialog(page), 'Dining room').tap();
  await page.getByRole('option', { name: 'Terrace' }).tap();
  await page.getByRole('option', { name: 'T3', exact: true }).tap();
  await expect(table(other, 'T3')).toContainText('1 Running');

  const [{ guestdata }] = await ordersOn(office, 'T3');
  await openFromMenu(page, 'Order summary');
  const row = summaryRows(page).filter({ hasText: guestdata.display_order_no });
  await row.getByRole('button', { name: 'Pay' }).tap();
  const key = await openGateway(page);
  // The save before the gateway has ended the lock, and the guest is still typing.
  await expect.poll(() => lockCount(office)).toBe(1);
  // Clicked only after the lock has been seen, because this completes the payment.
  await key.click();
  await expect(verdict(page)).toContainText('Payment successful');
  // Checked before the paying terminal answers its message: the table is freed by the payment, not
  // by the press on OK.
  await expect(table(other, 'T3')).toHaveClass(/free/);
  await answer(page, 'OK');
  await expect(row).toHaveCount(0);
});

test('the guest is asked for at payment, and the terminal itself frees what it has locked', async ({
  page,
  office,
}) => {
  // The demo also ends a lock with a save or a logout; a real back office need not.
  const expectFreed = async (name: string) => {
    // Reads the log of requests instead of the lock table, since only a request shows that the
    // terminal did the freeing. The last one must name this order with islock 0; while there is no
    // request yet, the value is undefined and the poll goes on.
    const [{ guestdata }] = await ordersOn(office, name);
    const requests = () => office.demo<{ args: object }[]>('requests?path=frontservice/updatelockGuest');
    await expect
      .poll(async () => (await requests()).at(-1)?.args)
      .toMatchObject({ foliounkid: guestdata.foliounkid, islock: 0 });
  };
  await office.demo('table/outlet', {
    set: { outletconfiglist: { dinein: { guestinfoonsettlement: '1' } } },
  });
  await office.demo('table/user', {
    where: { username: 'waiter' },
    set: { rights: { privileges: ['72', '75', '76', '78', '83', '84', '100', '151', '260'] } },
  });
  await openFloor(page, office, 'waiter');
  await actOn(page, '9', 'Settle');
  await payButton(page).tap();
  // The angle brackets must come through as plain characters; the settled order is checked for
  // exactly this name.
  await field(dialog(page), 'Guest name').fill('Ada <b>');
  await answer(page, 'Update');
  await onFloor(page);
  await expectFreed('9');
  expect(await ordersOn(office, '9')).toMatchObject([{ state: 'settled', guestdata: { fname: 'Ada <b>' } }]);

  await actOn(page, '13', 'Recall');
  await page.getByRole('button', { name: /^Quick pay/ }).tap();
  // Its steak is still on hold.
  await answer(page, 'Pay');
  // Two answers in a row: the first accepts paying despite the hold, the second closes the form
  // for the guest.
  await answer(page, 'Update');
  await onFloor(page);
  await expectFreed('13');

  await actOn(page, '7', 'Recall');
  await tapItem(page, BREAD);
  // Both the draft and the lock have to exist before the reload, or the checks after it would
  // prove nothing.
  await expect.poll(() => page.evaluate(() => localStorage['unsavedDirtyOrders'] as string)).toContain(BREAD);
  await expect.poll(() => lockCount(office)).toBe(1);
  await page.reload();
  await expect(table(page, '7')).toContainText('Not saved');
  // Unlike an order that was only looked at, one with unsaved changes keeps its lock through a
  // reload. Logging out is what has to end it.
  expect(await lockCount(office)).toBe(1);
  await button(page, 'Wren Okafor').tap();
  await button(page.locator('user-action'), 'Log out').tap();
  await answer(page, 'Log out');
  await expectFreed('7');
});

test('a table whose order a room pays behind a reload is free, and cooked for once', async ({
  page,
  office,
}) => {
  await openFloor(page, office, 'manager');
  await seat(page, '5');
  await tapItem(page, BREAD);
  await openSettlement(page);
  // The charge arrives, and its answer is held back.
  await page.route(/pms_request/, (route) =>
    route.request().postData()?.includes('chargepost') ? route.fetch() : route.fallback(),
  );
  // The handler fetches the charge request but passes no answer on to the page, so the back office
  // books the charge while the page goes on waiting. Other requests fall through untouched.
  await postToRoom(page);
  // Restarting before the charge is booked would leave an order that is simply unpaid.
  await expect.poll(() => office.demo('table/hotel_charge')).toHaveLength(1);
  await restart(page);
  await page.unrouteAll();
  await dismissAlert(page, 'This payment is recorded');
  await expectTickets(office, 'Kitchen', BREAD);
  await expect(table(page, '5')).not.toContainText('Not saved');
  await seat(page, '5');
  // The new order starts empty: the draft of the bread, which has been paid for, does not come
  // back.
  await expect(lines(page)).toHaveCount(0);
});

test('what an expired session has left locked is freed after the next login', async ({ page, office }) => {
  await openFloor(page, office, 'waiter');
  await actOn(page, '13', 'Recall');
  await expect.poll(() => lockCount(office)).toBe(1);
  // Ends the session on the side of the back office. The terminal lands on the login page without
  // a session to free the lock with, so the lock is still there and must go after the next login.
  await office.demo('play', { as: 'token', do: 'end' });
  await page.reload();
  await expect(page.locator('page-login')).toBeVisible();
  expect(await lockCount(office)).toBe(1);

  await signIn(page, 'waiter');
  await onFloor(page);
  await expect.poll(() => lockCount(office)).toBe(0);
});

test('who may not recall settles on the floor, and a cancelled settlement frees the order', async ({
  page,
  office,
}) => {
  await office.demo('table/user', {
    where: { username: 'manager' },
    set: { rights: { privileges: ['76', '151', '187'] } },
  });
  await openFloor(page, office, 'manager');
  await tapTable(page, '1');
  await dismissAlert(page, 'permission to take a new order');
  await actOn(page, '9', 'Settle');
  // Settling from the floor takes a lock although the order is not opened for changes; closing the
  // settlement has to give it back, and leaves the order payable at the second try.
  await expect.poll(() => lockCount(office)).toBe(1);
  await button(settlement(page), 'Close').tap();
  await expect.poll(() => lockCount(office)).toBe(0);

  await actOn(page, '9', 'Settle');
  await payCash(page, { amount: '500' });
  await expect(table(page, '9')).toHaveClass(/free/);
  expect(await ordersOn(office, '9')).toMatchObject([{ state: 'settled' }]);
});

test('waiters get their tables, orders their waiter, and a failed load frees no table', async ({
  page,
  office,
}) => {
  await openFloor(page, office, 'manager');
  await button(page, 'Assign waiters').tap();
  await tapTable(page, '7');
  await dismissAlert(page, 'has a running order');
  await tapTable(page, '2');
  await button(page, 'Gallery').tap();
  await tapTable(page, 'G1');
  // The selection spans two rooms, table 2 and G1, and has to survive both the change of room and
  // this refusal, since nothing is ticked again before the second Assign.
  await button(page, 'Assign').tap();
  await dismissAlert(page, 'Select a waiter');
  await page.getByRole('radio', { name: 'Tom Ashby' }).tap();
  await button(page, 'Assign').tap();
  await expect(page.locator('waiter-panel')).toContainText(/Unassigned\s*5.*Wren Okafor\s*8.*Tom Ashby\s*2/s);
  await button(page, 'Assign waiters').tap();
  await expect(table(page, '2')).toContainText('Tom Ashby');

  // However many: the load that ended the assignment may still be under way.
  const path = 'frontservice/gettableguestlist';
  await office.demo('faults', { path, kind: 'http', status: 500, times: 99 });
  await button(page, 'Dining room').tap();
  await expect(page.getByRole('alert')).toContainText('could not be loaded');
  // A failed load must keep the last known state. Showing table 7 as free would invite a second
  // order on an occupied table.
  await expect(table(page, '7')).toContainText('1 Running');
  await endFaults(page, office);
  await expect(page.locator('.legend')).toBeVisible();

  // A second table from the order screen; the screen is left when both orders are saved.
  await seat(page, '2');
  await tapItem(page, BREAD);
  await button(page, 'Tables').tap();
  await button(page, 'Terrace').tap();
  await seat(page, 'T3');
  await tapItem(page, PRAWNS);
  // The first save leaves the order screen open with the bread of table 2, so `leave`, which waits
  // for the floor, fits only the second.
  await press(page, 'Save');
  await expect(orderSide(page)).toContainText(BREAD);
  await leave(page, 'Save');
  // The manager took this order, yet it carries the waiter assigned to the table above.
  expect(await ordersOn(office, '2')).toMatchObject([{ guestdata: { servername: 'Tom Ashby', pax: 2 } }]);
  expect(await ordersOn(office, 'T3')).toMatchObject([{ guestdata: { servername: 'Lucia Romano', pax: 4 } }]);
});

test('who closes an order finds the floor where he left it', async ({ page, office }) => {
  // The low window puts table 13 below the visible part, which the next check confirms; otherwise
  // finding it in view at the end would prove nothing.
  await page.setViewportSize({ width: 390, height: 500 });
  await openFloor(page, office, 'waiter');
  await expect(table(page, '13')).not.toBeInViewport();
  await actOn(page, '13', 'Recall');
  await press(page, 'Close');
  await onFloor(page);
  await expect(table(page, '13')).toBeInViewport();
});
