/*
 * Runs the delivery board through a browser against a demo back office that also plays the
 * marketplace. The three stories cover marketplace orders, orders taken by phone, and a manager's
 * work with portals, complaints and voids. Each drives the page, then compares what the board
 * shows with what reached the back office: kitchen tickets, folios, locks and messages. Orders
 * move from tab to tab, so the steps depend on their sequence, and the counts in the tab labels
 * show that a move has arrived.
 */
import type { Page } from '@playwright/test';
import type { HubOrder } from '../src/services/online-orders/hub-order.ts';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { answer, dialog, foliosWith, NO_HISTORY, pick, save, tapItem } from './order-steps.ts';
import { expectTickets, ticketsOf } from './print-steps.ts';
import { payCash } from './settlement-steps.ts';
import { alerts, registeredAt } from './online-steps.ts';
import { button, dismissAlert, expectNotice, field, setFirstPage, signIn } from './steps.ts';
import { openFromMenu, summaryRows } from './summary-steps.ts';

/**
 * A guest name that is also HTML. Comparing the heading's text with the whole string succeeds only
 * if the name is shown literally; rendered as markup, just "Bo" would be left as text.
 */
const MARKUP = '<img src=x onerror=alert(1)>Bo';

const board = (page: Page) => page.locator('page-delivery-manager');
/**
 * Only the start of the name is matched, because the label goes on with a count: "New" finds "New
 * 1" as well as "New 2".
 */
const tab = (page: Page, name: string) => page.getByRole('tab', { name: new RegExp(`^${name}`) });
const card = (page: Page, guest: string) => page.getByRole('article').filter({ hasText: guest });
const detail = (page: Page) => page.locator('delivery-order-detail');
/**
 * The extra arguments are spread last, so they add to the scene and would also override "as" or
 * "do".
 */
const marketplace = (office: BackOffice, scene: string, args = {}) =>
  office.demo<HubOrder>('play', { as: 'marketplace', do: scene, ...args });

/** Signs in, and waits until the hub knows the terminal. */
async function signInAtHub(page: Page, user: string): Promise<void> {
  // The wait is started before the sign-in, so that a registration made while signing in is not
  // missed.
  await Promise.all([registeredAt(page, 'hub'), signIn(page, user, { outlet: 'Garden Bar' })]);
}

test.use({ officeOptions: NO_HISTORY });

test('a marketplace order goes from new to completed; a late accept prints nothing @phone', async ({
  page,
  office,
}) => {
  await signInAtHub(page, 'phones');
  // One order is there from the start, so the count goes from 1 to 2 with the new order and back
  // to 1 once that is accepted.
  await expect(tab(page, 'New')).toHaveText('New 1');
  await marketplace(office, 'order', { source: 'quenby', name: MARKUP, remark: '<b>Hot</b>' });
  const order = card(page, MARKUP);
  await expect(order.getByRole('timer')).toHaveText(/Times out in 14m \d+s/);
  await expect(tab(page, 'New')).toHaveText('New 2');

  await button(order, 'View').click();
  await expect(detail(page).getByRole('heading', { level: 2 })).toHaveText(MARKUP);
  await expect(detail(page)).toContainText('<b>Hot</b>');
  await button(detail(page), 'Accept').click();
  await answer(page, 'Continue');
  await expect(detail(page)).toHaveCount(0);
  await expect(tab(page, 'New')).toHaveText('New 1');
  await expectTickets(office, 'Kitchen', '<b>Hot</b>');

  await tab(page, 'Preparing').click();
  await expect(order.getByRole('timer')).toHaveText(/19m \d+s left/);
  await button(order, 'Food ready').click();
  await button(order, 'Assign driver').click();
  await pick(page, 'Jess Kowalski');
  // The open tab is still Preparing, and assigning a driver takes the card out of it. The same
  // locator finds the card again under Dispatched.
  await expect(order).toHaveCount(0);
  await tab(page, 'Dispatched').click();
  await expect(order).toContainText('Jess Kowalski');
  await button(order, 'Complete').click();
  await expect(tab(page, 'Completed')).toHaveText('Completed 1');
  await tab(page, 'Completed').click();
  await button(order, 'Completed in time').click();
  await expect(order).toContainText(/Estimated time\s*(19|20)m/);

  await tab(page, 'New').click();
  // Read before the accept, while the order is still Placed: the cancellation needs its ref_id.
  const [{ ref_id }] = await office.demo<{ ref_id: string }[]>('table/market_order?status=Placed');
  await button(card(page, 'Hannah Brooks'), 'Accept').click();
  // The cancellation comes between the press on Accept and its confirmation, so Continue confirms
  // an order that is already gone.
  await marketplace(office, 'cancel', { ref_id });
  await expectNotice(page, 'Order already cancelled due to timeout.', () => answer(page, 'Continue'));
  await tab(page, 'All').click();
  await expect(page.getByRole('article').first()).toContainText('Cancelled by the customer');
  // The one ticket is that of the first order. The list is read once, without retrying, so this
  // has to stay after the notice and the cancelled card have appeared.
  expect(await ticketsOf(office, 'Kitchen')).toHaveLength(1);

  for (const name of ['One', 'Two', 'Three', 'Newest']) await marketplace(office, 'order', { name });
  await tab(page, 'New').click();
  // Newest is sent last. Without waiting for its card, the check for absent alerts could pass
  // before the orders had arrived.
  await expect(card(page, 'Newest')).toBeVisible();
  // The board lists them itself.
  await expect(alerts(page)).not.toContainText(/New orders|are waiting/);
});

test('a call order for a known guest is taken, given a driver and settled @phone', async ({
  page,
  office,
}) => {
  await signIn(page, 'phones');
  await button(page, 'New call order').click();
  const search = board(page).getByRole('searchbox');
  // The digits are typed at the keyboard and not into a locator, so they reach the search only if
  // it has the focus.
  await expect(search).toBeFocused();
  // A slow hand's first digits are looked up, too.
  await office.demo('faults', { path: 'customerlookup/getlistfordeliverymanager', kind: 'http', times: 99 });
  // The lookup for "202" fails and says so. Once the faults are cleared, "555" is added to the
  // same field, and the search for "202555" must recover by itself.
  await page.keyboard.type('202');
  await expect(board(page)).toContainText('This could not be loaded');
  await office.demo('faults', undefined, 'DELETE');
  await page.keyboard.type('555');
  await page.getByRole('button', { name: /Seán O'Brien/ }).click();
  await expect(board(page).locator('tbody tr')).toHaveCount(1);

  await search.fill('555000');
  await button(page, 'Add new guest').click();
  // An unknown number is carried into the form for a new guest, while the city is empty and the
  // table row of the guest chosen before is gone.
  await expect(field(page, 'Mobile')).toHaveValue('555000');
  await expect(field(page, 'City')).toHaveValue('');
  await expect(board(page).locator('tbody tr')).toHaveCount(0);

  // The last digits are enough: the guest's number, as the message at the end shows, is
  // 2025550104.
  await search.fill('0104');
  await page.getByRole('button', { name: /Amelia Hart/ }).click();
  await button(page, 'Place order').click();
  await tapItem(page, 'Sides', 'Mashed potatoes');
  await save(page);
  await tab(page, 'Preparing').click();
  const order = card(page, 'Amelia Hart');
  await expect(order.getByRole('timer')).toHaveText(/2\dm \d+s left/);

  await office.demo('faults', { path: 'delivery/updateorderstatus', kind: 'lose-reply', times: 1 });
  // A double click together with a lost reply gives two chances to dispatch twice. The single
  // ONDISPATCH message expected at the end rules that out.
  await button(order, 'Assign driver').dblclick();
  await pick(page, 'Omar Haddad');
  await expect(tab(page, 'Dispatched')).toHaveText('Dispatched 2');
  await tab(page, 'Dispatched').click();
  await button(order, 'Recall').click();
  await tapItem(page, 'Sides', 'Mashed potatoes');
  await save(page);
  // Saving a recalled order must lead back to the tab it was recalled from, with its driver kept.
  await expect(tab(page, 'Dispatched')).toHaveAttribute('aria-selected', 'true');
  await expect(order).toContainText('Omar Haddad');

  await button(order, 'Settle').click();
  await payCash(page);
  await expect(order).toContainText('PAID');
  await button(order, 'Complete').click();
  await expect(tab(page, 'Completed')).toHaveText('Completed 1');
  expect((await foliosWith(office, 'Mashed potatoes')).at(-1)).toMatchObject({
    state: 'settled',
    guestdata: { fname: 'Amelia Hart', drivername: 'Omar Haddad' },
  });
  // Polled, because the lock may be released a moment after the page shows the order as completed.
  await expect.poll(() => office.demo('table/lock')).toEqual([]);
  await expectTickets(office, 'Receipt', 'Mashed potatoes');
  const messages = await office.demo<{ subject: string }[]>('outbox');
  // Matching against an array also compares its length, so a second dispatch message would fail
  // here, even one caused by the recall.
  expect(messages.filter(({ subject }) => subject === 'ONDISPATCH')).toMatchObject([
    { to: '2025550104', text: expect.stringContaining('Amelia Hart, your order') },
  ]);
});

test('a manager switches a portal, follows a complaint, voids an order and looks at it @phone', async ({
  page,
  context,
  office,
}) => {
  // Routed on the context and not on the page, so that the address is also answered in a window
  // that the page opens.
  await context.route('https://partners.example/**', (route) => route.fulfill({ body: '' }));
  await setFirstPage(office, 'manager', '0');
  await signInAtHub(page, 'manager');
  await openFromMenu(page, 'Delivery manager');
  await marketplace(office, 'order', { source: 'swiggy', name: 'Kit Lowe' });
  await expect(card(page, 'Kit Lowe')).toBeVisible();
  await marketplace(office, 'rider');
  await marketplace(office, 'complaint');
  const portals = page.getByRole('banner').getByTitle('Online orders');
  await expect(portals.locator('.dot')).toBeVisible();

  await portals.click();
  const zomato = page.getByRole('switch', { name: 'Zomato' });
  await zomato.click();
  await answer(page, 'OK');
  // Confirming with no reason is refused, and the dialog must still be there to take one.
  await dismissAlert(page, 'Please enter a reason.');
  await dialog(page).getByRole('textbox').fill('<b>Oven</b> is down');
  await answer(page, 'OK');
  await expect(zomato).not.toBeChecked();
  await expect(dialog(page)).toContainText('<b>Oven</b> is down');
  // The complaint link is pressed three times. With no address set yet, the dot stays; with an
  // address but a refused delete, it stays too; only when the delete goes through does it vanish.
  await button(page, 'Swiggy Complaints').click();
  await expect(portals.locator('.dot')).toHaveCount(1);
  await page.evaluate("complaintLinks.Swiggy = 'https://partners.example/complaints'");
  // Each fault set from this is used up by one call, so the next attempt gets a real answer.
  const refusal = { kind: 'reply', times: 1, reply: { status: 'error', message: 'Not now.' } };
  await office.demo('faults', { path: 'usernotification/delete', ...refusal });
  await button(page, 'Swiggy Complaints').click();
  await dismissAlert(page, 'Not now.');
  await expect(portals.locator('.dot')).toHaveCount(1);
  await button(page, 'Swiggy Complaints').click();
  await expect(portals.locator('.dot')).toHaveCount(0);
  await office.demo('faults', { path: 'hub:update_outlet_delivery_status', ...refusal });
  await zomato.click();
  await answer(page, 'Yes');
  await dismissAlert(page, 'Not now.');
  await expect(zomato).toHaveCount(0);

  await tab(page, 'Preparing').click();
  await button(card(page, "O'Brien"), 'Void').click();
  await answer(page, 'Void');
  await pick(page, 'Guest left');
  await expect(tab(page, 'Preparing')).toHaveText('Preparing 2');

  await openFromMenu(page, 'Order summary');
  // Both pages have a tab called All. Until the board is gone, the next step could press the wrong
  // one.
  await expect(board(page)).toHaveCount(0);
  await tab(page, 'All').click();
  await summaryRows(page).filter({ hasText: 'Kit Lowe' }).locator('.link').click();
  await expect(detail(page)).toContainText('Arrived cold');
  await expect(detail(page)).toContainText('OTP : 4821');
  await button(detail(page), 'Customer contact').click();
  await dismissAlert(page, 'Pin No : 7731');
  await button(detail(page), 'Close').click();
  const voided = summaryRows(page).filter({ hasText: 'Voided' }).locator('.link');
  // Read before the click, to compare it with the number in the detail that opens.
  const number = (await voided.innerText()).trim();
  await voided.click();
  // The s flag lets the dots run across line breaks, so the parts are checked in their order over
  // several lines.
  await expect(page.locator('void-order-detail')).toContainText(/O'Brien.*Voided.*Sub Total.*Total/s);
  await expect(page.locator('void-order-detail')).toContainText(`#${number}`);
});
