/*
 * Plays the splitting, merging and moving of orders between tables on the floor, and compares the
 * result with what the back office has stored. `takeOrder` fills a table, the screen steps regroup
 * its orders, and `ordersOn` and `dishesOn` then read the stored orders of a table by its name.
 * Many steps run under a fault set just before them, so that a refused, lost or delayed answer is
 * shown neither to lose a line nor to carry out a move twice. The stored orders change from block
 * to block, so the order of the steps matters.
 */
import type { Locator, Page } from '@playwright/test';
import type { OrderRecord } from '../src/order/engine/order-record.ts';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { actOn, askForSeats, onFloor, openFloor, panel, seat, table, tapTable } from './floor-steps.ts';
import { dialog, dialogsClosed, NO_HISTORY, pick, press, tapItem, typeOnKeypad } from './order-steps.ts';
import { expectTickets, tearOff, ticketsOf } from './print-steps.ts';
import { addTip, payByGateway, payCash, payOnAccount, payToRoom, settlement } from './settlement-steps.ts';
import { button, dismissAlert } from './steps.ts';

test.use({ officeOptions: NO_HISTORY });
// `takeOrder` waits for a seat keypad after every dish, so seats have to be asked for before any
// test opens the floor.
test.beforeEach(({ office }) => askForSeats(office));

type Folio = OrderRecord & {
  foliounkid: string;
  state: string;
  sums: { finalTotal: number; totalPaid: number };
};

const SAVE = 'order/save_splite_merge_transfer';
const [BREAD, PRAWNS, RIBS] = ['Garlic bread', 'Garlic prawns', 'Barbecue ribs'];

/**
 * The back office selects by state and the table is picked out here. Settled orders are found only
 * when that state is passed.
 */
async function ordersOn(office: BackOffice, name: string, state = 'running'): Promise<Folio[]> {
  const folios = await office.demo<Folio[]>(`table/folio?state=${state}`);
  return folios.filter(({ guestdata }) => guestdata.table_name === name);
}

/** The live lines of each running order of the table. */
async function dishesOn(office: BackOffice, name: string): Promise<string[]> {
  // A line with a `devideBy` above 1 is written as a fraction: quantity 3 and `devideBy` 2 give
  // "3/2 Garlic bread". Each order becomes one string, so the length of the result is the number
  // of orders.
  return (await ordersOn(office, name)).map(({ orderdata }) =>
    orderdata
      .filter((line) => !line.void)
      .map(
        ({ quantity, devideBy, product_name }) =>
          `${quantity}${devideBy > 1 ? `/${devideBy}` : ''} ${product_name}`,
      )
      .join(', '),
  );
}

const pane = (page: Page, side: string): Locator => page.locator(`division-editor .${side}`);
const row = (page: Page, side: string, name: string) => pane(page, side).getByRole('group', { name });
const editorButton = (page: Page, name: string) => button(page.locator('division-editor > .actions'), name);

async function takeOrder(page: Page, name: string, seats: [seat: number, group: string, dish: string][]) {
  await seat(page, name);
  for (const [place, ...path] of seats) {
    await tapItem(page, ...path);
    // The Finish button shows that the keypad is there. Digits typed earlier could miss it.
    await expect(button(dialog(page), 'Finish')).toBeVisible();
    await typeOnKeypad(page, `${place}`);
    await dialogsClosed(page);
  }
  await press(page, 'Save');
  await onFloor(page);
}

const confirm = (page: Page, deed: string) => button(page.getByRole('alertdialog'), deed).tap();

async function split(page: Page, name: string, ...kinds: string[]): Promise<void> {
  await actOn(page, name, 'Split');
  for (const kind of kinds) await pick(page, kind);
  await confirm(page, 'Split');
}

test('a table of four splits by seat, and pays in four ways @phone', async ({ page, office }) => {
  await openFloor(page, office, 'manager');
  await takeOrder(page, '5', [
    [1, 'Starters', BREAD],
    [2, 'Starters', PRAWNS],
    [3, 'Starters', BREAD],
    [4, 'Mains', RIBS],
  ]);
  // Kept from before the split, so that the totals of the parts can be compared with it.
  const [whole] = await ordersOn(office, '5');
  await split(page, '5', 'Split by seat');
  await expect(pane(page, 'left').locator('.chip')).toHaveCount(4);
  await office.demo('faults', { path: SAVE, kind: 'reply', reply: { status: 'error' } });
  await editorButton(page, 'Save').tap();
  await dismissAlert(page, 'The order was not split.');
  // The refusal was used up by the first Save, and the editor still holds the division. A double
  // click must split the order once only, into four parts and no more.
  await editorButton(page, 'Save').dblclick();
  await expect(table(page, '5')).toContainText('4 Running');

  const parts = await ordersOn(office, '5');
  expect(await dishesOn(office, '5')).toEqual([BREAD, PRAWNS, BREAD, RIBS].map((dish) => `1 ${dish}`));
  // Totals that are rounded one by one need not add up exactly to the total of the whole, so a
  // difference of about two hundredths is accepted.
  const together = parts.reduce((sum, { sums }) => sum + sums.finalTotal, 0);
  expect(Math.abs(together - whole.sums.finalTotal)).toBeLessThan(0.021);

  const [, foreign] = (await office.demo<{ sign: string }[]>('table/currency')).map(({ sign }) => sign);
  // These are functions and not promises, so that each payment starts only in its own round of the
  // loop, once the settlement is on screen.
  const ways = [
    () => payCash(page, { sign: foreign }),
    () => addTip(page, '2').then(() => payByGateway(page)),
    () => payOnAccount(page),
    () => payToRoom(page),
  ];
  for (const pay of ways) {
    await actOn(page, '5', 'Settle');
    await expect(settlement(page)).toBeVisible();
    await pay();
    await onFloor(page);
  }

  const paid = await ordersOn(office, '5', 'settled');
  // Four zeros also prove that four orders were settled. The tip of 2 raises the final total as
  // well as the amount paid, so it leaves no difference here and shows up only in the sum checked
  // next.
  expect(paid.map(({ sums }) => sums.totalPaid - sums.finalTotal)).toEqual([0, 0, 0, 0]);
  expect(paid.reduce((sum, { sums }) => sum + sums.totalPaid, 0)).toBeGreaterThanOrEqual(
    together + 2 - 0.001,
  );
  const onRoom = paid.find(({ paymentdata }) => paymentdata[0].type === 'Posting')!;
  expect(await office.demo('table/hotel_charge')).toContainEqual(
    expect.objectContaining({ amount: onRoom.sums.finalTotal }),
  );
  // The order charged to the room is left out, and the other three must each have a receipt with
  // their number and, further down, their total. The `s` flag lets the pattern run across lines.
  for (const { guestdata, sums } of paid.filter((order) => order !== onRoom)) {
    const receipt = new RegExp(`${guestdata.receiptno}.*${sums.finalTotal.toFixed(2)}`, 's');
    await expect.poll(() => ticketsOf(office, 'Receipt')).toContainEqual(expect.stringMatching(receipt));
  }
});

test('an order is split, merged again and moved, and no refusal loses a line @phone', async ({
  page,
  office,
}) => {
  await openFloor(page, office, 'manager');
  const bread: [number, string, string] = [1, 'Starters', BREAD];
  // The same dish ordered three times for one seat becomes a single line with quantity 3.
  await takeOrder(page, '5', [bread, bread, bread, [1, 'Starters', PRAWNS]]);
  const ordered = [`3 ${BREAD}, 1 ${PRAWNS}`];
  const [{ sums, foliounkid }] = await ordersOn(office, '5');

  await office.demo('faults', { path: SAVE, kind: 'reply', reply: { status: 'error' } });
  await split(page, '5', 'Split equally', 'Split equally in 2');
  await dismissAlert(page, 'The order was not split.');
  expect(await dishesOn(office, '5')).toEqual(ordered);

  // Another terminal changes the order while the question stands, and the back office would let that pass.
  await button(panel(page), 'Split').tap();
  await pick(page, 'Split equally');
  const change = (tipdata: object[]) =>
    office.demo('table/folio', { where: { foliounkid }, set: { tipdata } });
  // The tip is written straight into the stored order between two steps of the dialog, so the page
  // goes on with a copy that is out of date. It is taken out again afterwards, so that the later
  // totals compare with the first one.
  await change([{ foliodetailunkid: '1', amount: 2, void: 0 }]);
  await pick(page, 'Split equally in 2');
  await confirm(page, 'Split');
  await dismissAlert(page, 'changed on another terminal');
  expect(await dishesOn(office, '5')).toEqual(ordered);
  await change([]);

  // The split is carried out but its answer is lost. The table must still end up with two orders,
  // not with none or with four halves.
  await office.demo('faults', { path: SAVE, kind: 'lose-reply' });
  const locked = { status: 'Success', data: { islock: 'true' } };
  await office.demo('faults', {
    path: 'frontservice/checkisguestlock',
    kind: 'reply',
    reply: locked,
    times: 2,
  });
  await button(panel(page), 'Split').tap();
  await confirm(page, 'Unlock');
  await pick(page, 'Split equally');
  await pick(page, 'Split equally in 2');
  await confirm(page, 'Split');
  await expect(table(page, '5')).toContainText('2 Running');
  expect(await dishesOn(office, '5')).toEqual([1, 2].map(() => `3/2 ${BREAD}, 1/2 ${PRAWNS}`));
  // With a precision of 1, `toBeCloseTo` accepts a difference below 0.05, so the halves of an odd
  // amount still pass.
  for (const half of await ordersOn(office, '5'))
    expect(half.sums.finalTotal).toBeCloseTo(sums.finalTotal / 2, 1);

  await tapTable(page, '5');
  await panel(page).getByRole('checkbox', { name: 'Select all' }).tap();
  await button(panel(page), 'Merge').tap();
  await confirm(page, 'Merge');
  // Either half may take in the other. Twice 3/2 bread and twice 1/2 prawns must add up to the 3
  // and 1 first ordered, with no fraction left.
  await page.getByRole('option').first().tap();
  await expect(table(page, '5')).toContainText('1 Running');
  expect(await dishesOn(office, '5')).toEqual(ordered);

  await tearOff(office);
  await actOn(page, '5', 'Transfer');
  await pick(page, 'Transfer items');
  await row(page, 'left', BREAD).getByRole('checkbox').tap();
  await button(row(page, 'left', BREAD), '3x').tap();
  // Two of the three breads are chosen to move. The prawns follow and are brought back by Undo,
  // which must take back that last step alone.
  await pick(page, '2');
  await button(row(page, 'left', BREAD), 'Move right').tap();
  await button(row(page, 'left', PRAWNS), 'Move right').tap();
  await editorButton(page, 'Undo').tap();
  // The check at the start runs again after the refused move to table 8, and so proves that the
  // editor kept the division for the second try.
  const moveTo = async (name: string) => {
    await expect(pane(page, 'right').getByRole('group')).toHaveText([/2x\s*Garlic bread/]);
    await editorButton(page, 'Continue').tap();
    await page.getByRole('option', { name, exact: true }).tap();
    await pick(page, 'New Order');
  };
  await office.demo('faults', { path: SAVE, kind: 'reply', reply: { status: 'error' } });
  await moveTo('8');
  await dismissAlert(page, 'The items were not moved.');
  await moveTo('6');
  await expect(table(page, '6')).toContainText('1 Running');
  expect([await dishesOn(office, '5'), await dishesOn(office, '6')]).toEqual([
    [`1 ${BREAD}, 1 ${PRAWNS}`],
    [`2 ${BREAD}`],
  ]);
  // Food tax, levy, and the service that every order at a table pays.
  expect((await ordersOn(office, '6'))[0].sums.finalTotal).toBeCloseTo(2 * 4.5 * (1.1 * 1.02 + 0.05), 1);

  // The order is moved although no reply arrives. Table 5 then holds two orders, since moving one
  // to an occupied table does not merge them, and the kitchen must get a single ticket for the
  // move.
  await office.demo('faults', { path: 'frontservice/updateGuestTransfer', kind: 'lose-reply', times: 9 });
  await actOn(page, '6', 'Transfer');
  await pick(page, 'Transfer order');
  await page.getByRole('option', { name: /^5 Guests: \d/ }).tap();
  await expect(table(page, '5')).toContainText('2 Running');
  await expectTickets(
    office,
    'Kitchen',
    /Items moved from 5.*2\s+Garlic bread/s,
    /Table moved from 6.*2\s+Garlic bread/s,
  );
});

test('of a bill with a discount, only dishes move that leave it worth something, and a percentage goes along', async ({
  page,
  office,
}) => {
  // The discount keeps its name but is now worth 20, more than bread and prawns leave on the bill
  // once the ribs are gone. That is what makes the first move below fail.
  const voucher = { isremarkable: '0', value: '20' };
  await office.demo('table/discount', { where: { discount_name: 'Voucher 5 off' }, set: voucher });
  await openFloor(page, office, 'manager');
  // Returns the total that the editor showed for the dishes on the right, to be compared with what
  // is charged. The `order` is the choice made at the target table: a new order, or the number of
  // one already there.
  const move = async (dish: string, from: string, to: string, order = 'New Order') => {
    await actOn(page, from, 'Transfer');
    await pick(page, 'Transfer items');
    await button(row(page, 'left', dish), 'Move right').tap();
    const total = pane(page, 'right').locator('.total.grand span');
    // `innerText` reads once and does not wait, so the total must have been worked out by then.
    await expect(total).not.toHaveText('0.00');
    const shown = Number(await total.innerText());
    await editorButton(page, 'Continue').tap();
    await page.getByRole('option', { name: to, exact: true }).tap();
    await pick(page, order);
    return shown;
  };
  for (const [name, discount] of [
    ['5', 'Voucher 5 off'],
    ['6', 'Regular guest 10%'],
  ]) {
    await takeOrder(page, name, [
      [1, 'Starters', BREAD],
      [1, 'Starters', PRAWNS],
      [1, 'Mains', RIBS],
    ]);
    await actOn(page, name, 'Recall');
    await press(page, 'Discount');
    await pick(page, discount);
    await dialogsClosed(page);
    await press(page, 'Save');
    await onFloor(page);
  }

  await move(RIBS, '5', '8');
  await dismissAlert(page, 'The discount is more than the total');
  await editorButton(page, 'Cancel').tap();
  await confirm(page, 'Yes');
  expect([await dishesOn(office, '5'), await dishesOn(office, '8')]).toEqual([
    [`1 ${BREAD}, 1 ${PRAWNS}, 1 ${RIBS}`],
    [],
  ]);
  await button(panel(page), 'Close').tap();

  // An order that is there has no such percentage.
  const [before] = await ordersOn(office, '5');
  const shown = await move(PRAWNS, '6', '5', before.guestdata.display_order_no);
  // The text has to be read before the answer, because the dialog goes away with it.
  const question = await page.getByRole('alertdialog').innerText();
  await confirm(page, 'Yes');
  await expect.poll(() => dishesOn(office, '5')).toEqual([`1 ${BREAD}, 2 ${PRAWNS}, 1 ${RIBS}`]);
  const [after] = await ordersOn(office, '5');
  // What the prawns cost on table 5 is the growth of that order's total. It exceeds the amount
  // shown in the editor because the 10% stays behind, and the question must have named both
  // amounts.
  const charged = after.sums.finalTotal - before.sums.finalTotal;
  expect(charged).toBeGreaterThan(shown);
  expect(question).toContain(`: ${shown.toFixed(2)} → ${charged.toFixed(2)}`);

  // A new order takes the percentage along, so here the stored total equals the one shown.
  const total = await move(RIBS, '6', '8');
  await expect(table(page, '8')).toContainText('1 Running');
  expect(await ordersOn(office, '8')).toMatchObject([
    { sums: { finalTotal: total }, discountdata: [{ discount_name: 'Regular guest 10%', value: 10 }] },
  ]);
  await actOn(page, '6', 'Reprint KOT');
  await expect(dialog(page).getByRole('checkbox', { name: BREAD })).toBeVisible();
  await expect(dialog(page).getByRole('checkbox', { name: RIBS })).toHaveCount(0);
});

test('the kitchen hears once of what has moved, though no answer comes or the page reloads', async ({
  page,
  office,
}) => {
  await openFloor(page, office, 'manager');
  await takeOrder(page, '5', [
    [1, 'Starters', BREAD],
    [2, 'Starters', PRAWNS],
  ]);
  await expectTickets(office, 'Kitchen', BREAD);
  await tearOff(office);
  // Reloads the page while a move is still unanswered. The list of faults becomes empty once the
  // request has reached the back office, so the reload falls into the delay of two seconds.
  // Reloading earlier could drop the request before it was sent.
  const reloadDuring = async (path: string, name: string, move: () => Promise<void>) => {
    await office.demo('faults', { path, kind: 'delay', ms: 2000 });
    await move();
    await expect.poll(() => office.demo('faults')).toEqual([]);
    await page.reload();
    await expect.poll(() => ordersOn(office, name)).toHaveLength(1);
    // The first synchronisation brings it to a floor that was read before.
    await expect(table(page, name)).toContainText('1 Running');
  };
  const moveOrder = async (from: string, to: string) => {
    await actOn(page, from, 'Transfer');
    await pick(page, 'Transfer order');
    // Without `exact`, a name such as "6" would also match any option that merely contains it.
    await page.getByRole('option', { name: to, exact: true }).tap();
  };

  const path = 'frontservice/updateGuestTransfer';
  // The move fails on every attempt here and nothing may be printed for it. The remaining faults
  // are then deleted so that the same move can succeed.
  await office.demo('faults', { path, kind: 'http', status: 503, times: 9 });
  await moveOrder('5', '6');
  await dismissAlert(page, 'not moved');
  await office.demo('faults', {}, 'DELETE');
  await page.reload();
  await moveOrder('5', '6');
  // The list of expected tickets grows with each move and repeats the earlier ones, so a ticket
  // printed a second time after a reload would be noticed.
  const moved = [/Table moved from 5.*prawns/s, /Table moved from 6.*prawns/s];
  await expectTickets(office, 'Kitchen', moved[0]);
  await reloadDuring(path, '8', () => moveOrder('6', '8'));
  await expectTickets(office, 'Kitchen', ...moved);

  await reloadDuring(SAVE, '6', async () => {
    await actOn(page, '8', 'Transfer');
    await pick(page, 'Transfer items');
    await button(row(page, 'left', BREAD), 'Move right').tap();
    await editorButton(page, 'Continue').tap();
    await page.getByRole('option', { name: '6', exact: true }).tap();
    await pick(page, 'New Order');
  });
  await expectTickets(office, 'Kitchen', ...moved, /Items moved from 8.*Garlic bread/s);
});
