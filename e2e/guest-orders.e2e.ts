/*
 * Plays guests who order by phone, a marketplace, and the staff at their terminals, and checks
 * that an order reaches alert cards, tables and kitchen once and that the guest hears the answer.
 * Orders enter through a guest's phone page or are placed by the demo; the terminal learns of them
 * by socket messages and by lists that it loads. Several tests break in at awkward moments, when
 * sockets are not connected yet, have been cut, or a reload interrupts an acceptance. Waits for a
 * registration or a response are set up before the action that sets it off, since they would miss
 * it otherwise.
 */
import type { Page } from '@playwright/test';
import type { QueueRow } from '../back-office/online/tables.ts';
import { expect, test } from './fixtures.ts';
import { actOn, onFloor, openFloor, panel, table, tapTable } from './floor-steps.ts';
import {
  alertCard as card,
  alertRow,
  alerts,
  expectHeard,
  openAlerts,
  orderByPhone,
  play,
  registeredAt,
  strangerSays,
  takePhone,
} from './online-steps.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  foliosWith,
  lines,
  NO_HISTORY,
  pick,
  press,
  tapItem,
} from './order-steps.ts';
import { expectTickets } from './print-steps.ts';
import { button, dismissAlert, setFirstPage, signIn } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

test.use({ officeOptions: [...NO_HISTORY, '--guest-orders'] });

/**
 * Goes along with the dishes ordered by phone. It can be found as text on cards, panels and
 * tickets only if it is not interpreted as markup on the way.
 */
const MARKUP = '<b>hot</b>';
const order = (phone: Page, place: string, dish = 'Garlic bread') => orderByPhone(phone, place, dish, MARKUP);

/** Keeps hold of the tone, which is in no document. */
const HEAR = `{ const play = Audio.prototype.play; Audio.prototype.play = function () { globalThis.tone = this; return play.call(this); }; }`;
/**
 * Passed as a string because `tone` exists only in the page. It is true while a looping sound
 * plays, and false when none has been played yet or it has been paused.
 */
const rings = (page: Page) => page.evaluate<boolean>('!!globalThis.tone && tone.loop && !tone.paused');

test('a guest orders, adds, is blocked and unblocked', async ({ page, other, office }) => {
  // Has to be in place before the app loads, so that the first tone already passes through the
  // wrapper.
  for (const terminal of [page, other]) await terminal.addInitScript(HEAR);
  // The waits begin before the floors open and are awaited together with them; a registration that
  // happens during opening is then not overlooked.
  const joined = [page, other].map((terminal) => registeredAt(terminal, 'relay'));
  await Promise.all([openFloor(page, office, 'manager'), openFloor(other, office, 'waiter'), ...joined]);
  const phone = await takePhone(page);
  await expect(table(page, '3')).toContainText('1 Pending');

  await order(phone, 'Table 1');
  for (const terminal of [page, other]) {
    await expect(alerts(terminal)).toContainText('New order at table 1 · 1 item(s)');
    await expect.poll(() => rings(terminal)).toBe(true);
  }
  // The stranger's messages below use the real id of this waiting order, so they cannot be
  // dismissed merely for naming an unknown one.
  const [{ cldorderqueueunkid: queueunkid, outletunkid, order: sent }] = await office.demo<QueueRow[]>(
    'table/queue?device_UUID=Guest phone&status=PENDING',
  );
  // The same order with its dishes doubled: if a terminal believed the message, the card would no
  // longer say 1 item.
  const forged = { ...sent, orderdata: [...sent.orderdata, ...sent.orderdata] };
  const said = { queueunkid, outletunkid, device_id: 'other', orderInfo: forged };
  await strangerSays(office, said, 'new_order', 'order_settlement', 'order_manipulated');
  // An id that cannot be turned into text: its toString is a number and not a function, so
  // converting it throws. The terminals must get over that and still show the orders that follow.
  await strangerSays(office, { ...said, queueunkid: { toString: 1 } }, 'new_order');
  await order(phone, 'Take away');
  await openAlerts(page);
  await expect(alerts(page).getByRole('group')).toHaveCount(2);
  await expect(card(page, 'New order at table 1')).toContainText('1 item(s)');
  await button(card(page, 'New take-away order'), 'Decline').tap();
  await button(card(page, 'New order at table 1'), 'Accept').tap();
  // One terminal has answered for both: the card goes, the table is occupied and the tone stops on
  // the other one as well.
  for (const terminal of [page, other]) {
    await expect(alerts(terminal)).not.toContainText('table 1');
    await expect(table(terminal, '1')).toContainText('1 Running');
    expect(await rings(terminal)).toBe(false);
  }
  await expectHeard(phone, 'accepted');
  await expectTickets(office, 'Kitchen', MARKUP);
  await other.context().close();

  // With an order number that the back office hasn't heard of yet, as after working offline.
  await Promise.all([registeredAt(page, 'relay'), page.reload()]);
  await onFloor(page);
  await tapTable(page, '1');
  // Sent while the panel of the table is open, so the pending tab has to appear without the table
  // being tapped again.
  await order(phone, 'Table 1', 'Garlic prawns');
  await panel(page).getByRole('tab', { name: 'Pending 1' }).tap();
  await expect(panel(page)).toContainText(MARKUP);
  await button(panel(page), 'Accept').tap();
  await expect(panel(page).getByRole('tab', { name: 'Running 1', selected: true })).toBeVisible();
  // The addition joined the running order: still one order, now with two lines.
  await expect(panel(page).locator('.order-line')).toHaveCount(2);
  const [, addition] = await expectTickets(office, 'Kitchen', 'Garlic bread', 'Garlic prawns');
  // The kitchen is sent only what is new, not the bread that it already has.
  expect(addition).not.toContain('Garlic bread');
  await page.keyboard.press('Escape');
  await onFloor(page);

  await order(phone, 'Table 2');
  await openAlerts(page);
  await button(card(page, 'table 2'), 'Block').tap();
  await expectHeard(phone, 'now blocked');
  await order(phone, 'Table 2');
  // The blocked phone is turned away with a different message from the one it received when it was
  // blocked.
  await expectHeard(phone, 'ask the staff');
  await openFromMenu(page, 'Blocked devices');
  await button(dialog(page).getByRole('group', { name: 'Guest phone' }), 'Unblock').tap();
  await button(page.getByRole('alertdialog'), 'Unblock').tap();
  await expect(dialog(page)).toContainText('No records found');
  await page.keyboard.press('Escape');

  // An accepted order from the same phone shows that the unblocking took effect.
  await order(phone, 'Room 101');
  await openFromMenu(page, 'Room service');
  const room = page.getByRole('group', { name: '101', exact: true });
  await expect(room).toContainText('Pending');
  await room.locator('.body').tap();
  await button(panel(page), 'Accept').tap();
  await expectHeard(phone, 'accepted');
});

test('where no terminal confirms them, the first save sends the dishes to the kitchen', async ({
  page,
  office,
}) => {
  // Switched off before the floor opens. The guest's order then occupies its table without waiting
  // for a terminal to accept it.
  await office.demo('table/outlet', {
    set: { outletconfiglist: { other: { orderconfirmusingterminal: '0' } } },
  });
  await openFloor(page, office, 'manager');
  await play(office, 'guest', 'order', { place: 'Table 1', items: [{ name: 'Garlic prawns' }] });
  await expect(table(page, '1')).not.toHaveClass(/free/);
  const addDish = async (dish: string) => {
    await actOn(page, '1', 'Recall');
    await tapItem(page, dish);
    await press(page, 'Save');
    await onFloor(page);
  };
  await addDish('Garlic bread');
  // Both dishes begin with Garlic, so the shared word leaves open which of the two tickets comes
  // first.
  const tickets = await expectTickets(office, 'Kitchen', 'Garlic', 'Garlic');
  // The guest's dish is on exactly one ticket, and that one is marked as a reprint, while the dish
  // just added prints as usual.
  expect(tickets.filter((ticket) => ticket.includes('Garlic prawns'))).toEqual([
    expect.stringMatching(/re-?print/i),
  ]);
  await addDish('Tomato bruschetta');
  await addDish('Padrón peppers');
  // The later saves send their own dish alone: two more tickets, and the prawns are not sent
  // again.
  await expectTickets(office, 'Kitchen', 'Garlic', 'Garlic', 'Tomato', 'Padrón');
});

test('an order that comes while the terminal still connects gets its card', async ({ page, office }) => {
  // Recognises a request by words in its body and gives the response to it. The timeout of 0 sets
  // no limit, as signing in may take its time.
  const loginRead = (words: string) =>
    page.waitForResponse((response) => !!response.request().postData()?.includes(words), { timeout: 0 });
  const read = Promise.all([loginRead('listorder'), loginRead('contactless/getallorders')]);
  let placed: Promise<unknown> | undefined;
  const place = async () => {
    // Placing the orders after both lists have been read keeps them out of what the terminal
    // loaded, and the sockets are still held back. The orders thus fall into the gap between
    // loading and listening.
    await read;
    await play(office, 'marketplace', 'order', { name: 'Early Bird' });
    await play(office, 'guest', 'order', { outlet: 'Garden Bar', place: 'Delivery', device: 'other' });
  };
  await page.routeWebSocket(/^(?!.*socket\.io)/, async (socket) => {
    // There may be more than one socket, and all of them wait for the same promise, so the orders
    // are placed once. Only then is a socket connected through to the server.
    await (placed ??= place());
    socket.connectToServer();
  });
  await signIn(page, 'manager', { outlet: 'Garden Bar' });
  await openAlerts(page);
  await expect(card(page, 'Early Bird')).toHaveCount(1);
  await expect(card(page, 'New delivery order')).toHaveCount(1);
  await expect(card(page, 'Online orders are waiting.')).toHaveCount(1);
  // One card for each of the two early orders and one for those that were waiting before; an order
  // found in two ways would make a fourth.
  await expect(alerts(page).getByRole('group')).toHaveCount(3);

  // They would cover the next page.
  await button(card(page, 'Online orders are waiting.'), 'View').tap();
  await expect(page.locator('page-delivery-manager')).toBeVisible();
  // Opening the page that lists the orders puts all the cards away.
  await expect(alerts(page).getByRole('group')).toHaveCount(0);
});

test('after a lost line nothing that waits is missed, and the guest hears the answer', async ({
  page,
  office,
}) => {
  await setFirstPage(office, 'manager', '0');
  await signIn(page, 'manager', { outlet: 'Garden Bar' });
  await openAlerts(page);
  await button(card(page, 'Online orders are waiting.'), 'Put away').tap();
  const phone = await takePhone(page);
  await phone.getByLabel('Outlet').selectOption('Garden Bar');
  await order(phone, 'Take away', 'Fries');
  await expect(alerts(page)).toContainText('New take-away order');
  await page.locator('contactless-button button').tap();
  const row = page.locator('contactless').getByRole('group');
  await expect(row).toContainText(MARKUP);

  // Cuts the connections on the side of the back office, while ordinary requests still work. The
  // two orders that follow therefore have to be found without their messages.
  await office.demo('sockets', undefined, 'DELETE');
  await openAlerts(page);
  await expect(card(page, 'interrupted')).toHaveCount(2);
  await play(office, 'marketplace', 'order', { name: MARKUP });
  await play(office, 'guest', 'order', { outlet: 'Garden Bar', place: 'Delivery', device: 'other' });
  await button(row, 'Accept').first().press('Enter');
  // The guest's answer must arrive even though the terminal's connection was broken shortly
  // before.
  await expectHeard(phone, 'accepted');
  await expect(card(page, 'interrupted')).toHaveCount(0);

  // The page lists them itself.
  await expect(alerts(page)).not.toContainText(/New (take-away|delivery) order/);
  // No `first()` any more: the tap needs a single match, so the accepted order must have left the
  // list and only the delivery remains.
  await button(row, 'Accept').tap();
  await answer(page, 'Save');
  await expect(page.getByRole('tab', { name: 'Accepted 2' })).toBeVisible();

  await openAlerts(page);
  await button(card(page, MARKUP), 'Decline').tap();
  await expect(dialog(page)).toContainText('Penalty: 2.00');
  await answer(page, 'Continue');
  await pick(page, 'Kitchen is full');
  await dialogsClosed(page);
  // The cards close when the declined one has gone before the marketplace says so.
  await expect(alerts(page)).toContainText('Cancelled');
  await openAlerts(page);
  await expect(card(page, MARKUP)).toContainText('Cancelled');
  await card(page, MARKUP).getByRole('button').first().tap();
  // The cancelled order keeps its card until someone puts it away, so that the outcome can be
  // read.
  await expect(card(page, MARKUP)).toHaveCount(0);
  await expect(page.locator('contactless')).toBeHidden();

  await expect(page.getByRole('tab', { name: 'Preparing 5' })).toBeVisible();
  await order(phone, 'Take away', 'Fries');
  await openAlerts(page);
  await button(card(page, 'New take-away order'), 'Accept').tap();
  // The count goes from 5 to 6 without a reload, so accepting from a card also updates the page
  // behind it.
  await expect(page.getByRole('tab', { name: 'Preparing 6' })).toBeVisible();
});

test('acceptances that a reload cuts off are printed once, and the guest hears of his', async ({
  page,
  office,
}) => {
  /** The page dies while its request is on the way. */
  const cutOff = async (path: string, accept: () => Promise<void>) => {
    // The fault is used up when a request meets it, so an empty list of faults tells that the
    // request has arrived and is being delayed. The reload then falls within the 1500 ms before
    // the answer. The callback has to include every tap up to the one that sends the request.
    await office.demo('faults', { path, kind: 'delay', ms: 1500 });
    await accept();
    await expect.poll(() => office.demo('faults')).toEqual([]);
    await page.reload();
  };
  await setFirstPage(office, 'manager', '0');
  await signIn(page, 'manager', { outlet: 'Garden Bar' });
  await openAlerts(page);
  await button(card(page, 'Online orders are waiting.'), 'Put away').tap();
  const phone = await takePhone(page);
  await phone.getByLabel('Outlet').selectOption('Garden Bar');
  await order(phone, 'Take away', 'Fries');
  await openAlerts(page);
  await cutOff('contactless/updatestatus', () => button(card(page, 'New take-away order'), 'Accept').tap());
  await expectHeard(phone, 'accepted');
  // The reload cut off the answer to the acceptance, and still the kitchen has its ticket, just
  // one.
  await expectTickets(office, 'Kitchen', 'Fries');

  await play(office, 'marketplace', 'order', { name: 'Hannah', items: [{ name: 'Cheeseburger' }] });
  await openAlerts(page);
  await cutOff('hub:status_update', async () => {
    await button(card(page, 'Hannah'), 'Accept').tap();
    // The marketplace order asks a further question before its acceptance is sent, so the answer
    // belongs inside the callback.
    await answer(page, 'Continue');
  });
  await expect(alerts(page)).toContainText('Online orders are waiting.');
  await expectTickets(office, 'Kitchen', 'Fries', 'Cheeseburger');
});

test("a guest's addition joins the order that the waiter is changing, unless both have changed one line", async ({
  page,
  office,
}) => {
  await Promise.all([openFloor(page, office, 'manager'), registeredAt(page, 'relay')]);
  const phone = await takePhone(page);
  const accept = async () => {
    await openAlerts(page);
    await button(card(page, 'table 1'), 'Accept').tap();
  };
  await order(phone, 'Table 1');
  await accept();
  await expect(table(page, '1')).toContainText('1 Running');
  await actOn(page, '1', 'Recall');
  await tapItem(page, 'Salads', 'Greek salad');
  // The waiter's salad is on the screen but not saved when the guest orders more; this is the
  // state that the addition has to join.
  await expect(lines(page)).toHaveCount(2);
  await order(phone, 'Table 1', 'Garlic prawns');
  await accept();
  // The prawns appear beside the unsaved salad, so accepting has not replaced the order on the
  // screen with the stored one.
  await expect(lines(page)).toHaveCount(3);
  // With the last card its row closes, and the next card has to be opened again.
  await expect(alertRow(page)).toHaveCount(0);
  // The same dish once more concerns the line that has just joined the open order. It cannot be
  // merged, so the waiter is told to save or close first.
  await order(phone, 'Table 1', 'Garlic prawns');
  await accept();
  await dismissAlert(page, 'save or close it first');

  await press(page, 'Save');
  await onFloor(page);
  // Takes the last order with a salad, as the demo may hold earlier ones.
  const [folio] = await foliosWith(office, 'Greek salad').then((folios) => folios.slice(-1));
  // Sorted, because only the contents matter and not their order. The prawns are there once: the
  // refused addition has left no second line.
  expect(folio.orderdata.map((line) => line.product_name).sort()).toEqual([
    'Garlic bread',
    'Garlic prawns',
    'Greek salad',
  ]);
});
