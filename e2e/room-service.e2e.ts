import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { panel } from './floor-steps.ts';
import { cutLine, mendLine } from './network-steps.ts';
import {
  answer,
  foliosWith,
  lines,
  NO_HISTORY,
  pick,
  press,
  showPane,
  stripOrder,
  tapItem,
} from './order-steps.ts';
import { expectTickets } from './print-steps.ts';
import { button, dismissAlert, endFaults, restart, stored } from './steps.ts';
import { landOn } from './summary-steps.ts';

const room = (page: Page, name: string) => page.locator('page-room-service').getByRole('group', { name });

async function orderFor(page: Page, number: string, item: string): Promise<void> {
  await room(page, number).locator('.body').dblclick();
  await answer(page, 'Save');
  await tapItem(page, item);
  await expect(stripOrder(page, number)).toBeVisible();
}

async function postFromPanel(page: Page, number: string): Promise<void> {
  // So soon after the last one, a tap on the same room may count as a double tap.
  await expect(async () => {
    if (!(await panel(page).count())) await room(page, number).locator('.body').tap();
    await expect(panel(page)).toBeVisible({ timeout: 2000 });
  }).toPass();
  await answer(page, 'Post to room');
  await answer(page, 'Post');
}

/** They arrive, but their answers don't. */
const holdBackCharges = (page: Page): Promise<unknown> =>
  page.route(/pms_request/, (route) =>
    route.request().postData()?.includes('chargepost') ? route.fetch() : route.fallback(),
  );

test.use({ officeOptions: NO_HISTORY });

test('a room order is posted once the hotel answers, and marks the room @phone', async ({ page, office }) => {
  await office.demo('faults', { path: 'pms:roomlist', kind: 'lose-request', times: 99 });
  await landOn(page, office, '3');
  await expect.poll(() => stored(page, 'synced-utc')).toBeTruthy();
  await expect(page.getByRole('alert')).toContainText('Error While Fetching Rooms.');
  await endFaults(page, office);

  await orderFor(page, '101', 'Garlic bread');
  await expect.poll(() => stored(page, 'unsavedDirtyOrders')).toHaveLength(1);
  await restart(page);
  await expect(room(page, '101')).toContainText('Not saved');
  await room(page, '101').locator('.body').tap();
  await expect(lines(page)).toHaveCount(1);
  await press(page, 'Save');
  await expect(room(page, '101').locator('.count')).toHaveText('1');
  await room(page, '101').locator('.body').tap();
  await button(panel(page).locator('.actions'), 'Recall').tap();
  await expect.poll(() => office.demo('table/lock')).toHaveLength(1);
  await tapItem(page, 'Tomato bruschetta');
  await expect.poll(() => stored(page, 'unsavedDirtyOrders')).toHaveLength(1);
  await restart(page);
  await expect(room(page, '101')).toContainText('Not saved');
  await room(page, '101').locator('.body').tap();
  await expect(lines(page)).toHaveCount(2);
  await press(page, 'Close');
  await answer(page, 'Yes');
  await expect.poll(() => office.demo('table/lock')).toEqual([]);

  await office.demo('faults', { path: 'pms:chargepost', kind: 'lose-request', times: 1 });
  await postFromPanel(page, '101');
  await dismissAlert(page, 'The hotel did not answer');
  await expect(room(page, '101').locator('.count')).toHaveText('1');
  await expect(button(room(page, '101'), 'Clean Room')).toHaveCount(0);

  await office.demo('faults', { path: 'pms:chargepost', kind: 'lose-reply', times: 1 });
  await postFromPanel(page, '101');
  await expect(room(page, '101').locator('.count')).toHaveCount(0);
  await expectTickets(office, 'Receipt', 'Garlic bread');
  const folio = (await foliosWith(office, 'Garlic bread')).at(-1);
  expect(folio).toMatchObject({ state: 'settled', guestdata: { fname: 'Nora Whitlock', room_no: '101' } });
  expect(await office.demo('table/hotel_charge')).toMatchObject([
    { room: '101', amount: folio?.sums.finalTotal },
  ]);

  await button(room(page, '101'), 'Clean Room').tap();
  await expect(button(room(page, '101'), 'Clean Room')).toHaveCount(0);
  expect(await office.demo('table/stay?room=101')).toMatchObject([{ order_status: 'CLEAN' }]);
});

test('an outside hotel is charged from the order screen: a refusal keeps the order, and a reload tells of it', async ({
  page,
  office,
}) => {
  await landOn(page, office, '3');
  await button(page, 'Brindlecove Hotel').tap();
  await pick(page, 'Pier Lodge');
  await orderFor(page, '14', 'Garlic bread');
  await showPane(page, 'order');

  const reply = { status: 'error', statusCode: 400, message: 'The folio is closed to charges.' };
  await office.demo('faults', { path: 'posting:chargepost', kind: 'reply', reply, times: 1 });
  const post = page.getByRole('button', { name: /^Post and finish/ });
  await post.tap();
  await dismissAlert(page, reply.message);
  await expect(lines(page)).toHaveCount(1);

  const charges = () => office.demo('table/hotel_charge');
  // The charge arrives, and its answer is held back.
  await page.route(/commonposing/, (route) => route.fetch());
  await post.tap();
  await expect.poll(charges).toHaveLength(1);
  await restart(page);
  await page.unrouteAll();
  await dismissAlert(page, 'This payment is recorded');
  expect(await charges()).toMatchObject([{ kind: 'room', voided: false }]);
  await expectTickets(office, 'Receipt', 'Garlic bread');
  await expectTickets(office, 'Kitchen', 'Garlic bread');
  await expect.poll(() => stored(page, 'unsavedDirtyOrders')).toEqual([]);
});

for (const lost of ['page', 'line']) {
  test(`a room whose ${lost} dies while it is charged from the panel gets one receipt, and is to be cleaned`, async ({
    page,
    office,
  }) => {
    await landOn(page, office, '3');
    await orderFor(page, '101', 'Garlic bread');
    await press(page, 'Save');
    await expect(room(page, '101').locator('.count')).toHaveText('1');
    await holdBackCharges(page);
    await postFromPanel(page, '101');
    await expect.poll(() => office.demo('table/hotel_charge')).toHaveLength(1);
    if (lost === 'page') await restart(page);
    else {
      await cutLine(page);
      await dismissAlert(page, 'The hotel did not answer');
      await mendLine(page);
    }
    await page.unrouteAll();
    await dismissAlert(page, 'This payment is recorded');
    await expectTickets(office, 'Receipt', 'Garlic bread');
    await expect(button(room(page, '101'), 'Clean Room')).toBeVisible();
  });
}

test('an order that was posted on a dying line is finished once that is back, though another one is open by then', async ({
  page,
  office,
}) => {
  await landOn(page, office, '3');
  await orderFor(page, '102', 'Chicken wings');
  await press(page, 'Save');
  await orderFor(page, '101', 'Garlic bread');
  await showPane(page, 'order');
  await holdBackCharges(page);
  await page.getByRole('button', { name: /^Post and finish/ }).tap();
  await expect.poll(() => office.demo('table/hotel_charge')).toHaveLength(1);
  await cutLine(page);
  await dismissAlert(page, 'The hotel did not answer');
  await stripOrder(page, '102').tap();
  await expect(lines(page)).toContainText('Chicken wings');
  await mendLine(page);
  await page.unrouteAll();
  await dismissAlert(page, 'This payment is recorded');
  await expectTickets(office, 'Receipt', 'Garlic bread');
  await expectTickets(office, 'Kitchen', 'Chicken wings', 'Garlic bread');
  await expect(stripOrder(page, '101')).toHaveCount(0);
  await expect(lines(page)).toContainText('Chicken wings');
});

test("a guest's order is at hand, though something is unsaved on his room", async ({ page, office }) => {
  await office.demo('play', { as: 'guest', do: 'enable' });
  await landOn(page, office, '3');
  await orderFor(page, '101', 'Garlic bread');
  await expect.poll(() => stored(page, 'unsavedDirtyOrders')).toHaveLength(1);
  await office.demo('play', { as: 'guest', do: 'order', place: 'Room 101' });
  await restart(page);
  await expect(room(page, '101')).toContainText(/Pending.*Not saved/);
  await room(page, '101').locator('.body').tap();
  await expect(button(panel(page).locator('.actions'), 'Accept')).toBeVisible();
});

test('the order of a guest who has left can be declined, and no new one is offered', async ({
  page,
  office,
}) => {
  await office.demo('play', { as: 'guest', do: 'enable' });
  await office.demo('play', { as: 'guest', do: 'order', place: 'Room 105' });
  await office.demo('table/stay', { where: { room: '105' }, set: { room: '999' } });
  await landOn(page, office, '3');
  await expect(room(page, '105')).toContainText('Checked Out');
  await expect(room(page, '105').getByRole('button')).toHaveCount(1);
  await room(page, '105').locator('.body').tap();
  await expect(panel(page).locator('.actions')).toHaveText(/^\s*Block\s*Decline\s*View\s*$/);
  await panel(page).getByRole('tab', { name: 'Running' }).tap();
  await expect(panel(page).locator('.actions')).toHaveText(/^\s*$/);
});

test('a room that another terminal has served gets no second order by mistake, nor after a failed read', async ({
  page,
  other,
  office,
}) => {
  await Promise.all([landOn(page, office, '3'), landOn(other, office, '3', 'admin')]);
  await expect(room(other, '102')).toBeVisible();
  await orderFor(page, '102', 'Garlic bread');
  await press(page, 'Save');
  await expect(room(page, '102').locator('.count')).toHaveText('1');
  await room(other, '102').locator('.body').tap();
  await expect(panel(other)).toContainText('Garlic bread');

  await office.demo('faults', { path: 'order/list', kind: 'http', status: 500, times: 99 });
  await restart(page);
  await expect(page.getByRole('alert')).toContainText('could not be loaded');
  await expect(room(page, '102')).toHaveCount(0);
  await endFaults(page, office);
  await expect(room(page, '102').locator('.count')).toHaveText('1');
});
