/*
 * Follows goods that one outlet asks for through approval, issue and receipt, and on to a purchase
 * order, with the stock figures and locks checked in the office along the way. Where two browsers
 * are open, they are the asking and the issuing side, or two people at the same indent, and what
 * one does has to reach the other. Steps within a test build on those before them, as a document
 * is found again by its number, its status or its total.
 */
import type { Page } from '@playwright/test';
import { addDays, dateText } from '../back-office/core/clock.ts';
import type { BackOffice } from './back-office.ts';
import { expect, PHONE, test } from './fixtures.ts';
import * as inv from './inventory-steps.ts';
import { button, dismissAlert, field, pickDay, setFirstPage, signIn } from './steps.ts';

test.use({ platform: 'web', officeOptions: ['--history', '0'] });

const KITCHEN = 'Brindlecove Kitchen';
const WINE = 'Table wine, bottle';
const SAFFRON = 'Saffron, tin';
const SAVE = 'inv_voucher/saveps';

/**
 * Waits after changing the tab, so that the next step doesn't pick a row from the list that is
 * just being replaced.
 */
async function openReceived(page: Page, title: string): Promise<void> {
  await inv.openRegister(page, title);
  await button(inv.register(page), 'Received').click();
  await inv.idle(page);
}

/**
 * Only presses the button and waits for no outcome, so it suits the saves here that lead to a
 * refusal or a question.
 */
const save = (page: Page) => button(inv.form(page), 'Save').click();

/**
 * The order of the pair matters to callers: the store's stock first, then the kitchen's.
 */
const stocks = async (office: BackOffice, name: string) => [
  await inv.stockOnHand(office, name),
  await inv.stockOnHand(office, name, KITCHEN),
];

test('the kitchen asks for 4 boxes of 12, and the store issues them', async ({
  page,
  openBrowser,
  office,
}) => {
  const kitchen = await openBrowser(PHONE);
  await setFirstPage(office, 'manager', '0');
  // The kitchen has yet to close yesterday.
  const workingdate = dateText(addDays(-1));
  await office.demo('table/outlet', { where: { outlet_name: KITCHEN }, set: { workingdate } });
  await Promise.all([inv.openInventory(page), signIn(kitchen, 'manager', { outlet: KITCHEN })]);
  const [there, here] = await stocks(office, WINE);

  await inv.openRegister(kitchen, 'Indent');
  // The filter stands on Rejected when the new indent is written, and IN-0004 still has to turn up
  // after the save.
  await inv.register(kitchen).locator('.status').click();
  await inv.choose(kitchen, 'Rejected');
  await inv.newDocument(kitchen);
  await inv.pick(kitchen, 'Outlet', 'Central Store');
  await inv.addLines(kitchen, [WINE, SAFFRON]);
  await button(inv.line(kitchen, WINE), 'piece').click();
  await inv.choose(kitchen, 'box');
  // 4 boxes of 12 are 48 pieces, the number by which both stocks move later on.
  await inv.type(kitchen, WINE, { Quantity: '4' });
  await inv.save(kitchen);
  await inv.show(kitchen, 'IN-0004');
  await inv.act(kitchen, 'E-mail');
  await expect(field(kitchen, 'Message')).toContainText('IN-0004');
  await inv.answer(kitchen, 'Send');
  await expect.poll(() => office.demo('outbox')).toMatchObject([{ to: 'store@brindlecove.example' }]);

  await openReceived(page, 'Indent');
  // The indent is dated by the kitchen's working day, which is a day behind, so the store has to
  // pick that day to see it.
  await pickDay(page, 1);
  await inv.show(page, 'IN-0004');
  // Approval is refused until there are authorised quantities, so the indent is recalled and they
  // are filled in from the request. The saffron is then set to 0, which keeps it off the issue
  // further down.
  await inv.act(page, 'Approve');
  await dismissAlert(page, 'authorised quantities first');
  await inv.act(page, 'Recall');
  await button(page, 'Authorise as requested').click();
  await inv.answer(page, 'Yes');
  await inv.type(page, SAFFRON, { Authorised: '0' });
  await inv.save(page);
  await inv.show(page, 'IN-0004');
  await inv.act(page, 'Approve');
  await inv.answer(page, 'Yes');
  await inv.show(page, /IN-0004.*Approved/s);
  expect(await inv.printed(page)).toContain(WINE);

  // The kitchen still has the indent open as it was before the approval. The refused recall must
  // leave no lock behind.
  await inv.act(kitchen, 'Recall');
  await dismissAlert(kitchen, 'changed on another terminal');
  await expect.poll(() => office.demo('table/lock')).toEqual([]);

  await inv.act(page, 'Issue');
  // 48 pieces for 264.00 make 5.50 a piece, or 66.00 a box, and the totals in a later test follow
  // from that.
  await expect(inv.cell(page, WINE, 'Subtotal')).toHaveText('264.00');
  await expect(inv.line(page, SAFFRON)).toHaveCount(0);
  await expect(button(page, `Outlet ${KITCHEN}`)).toBeDisabled();
  // Nobody else can issue it at the same time.
  expect(await office.demo('table/lock')).toHaveLength(1);
  // Plays another terminal that changes the indent while the issue form is open. The status is
  // kept twice, on the record and in its body, so both are set alike.
  const mark = (status: string) =>
    office.demo('table/document', {
      where: { number: 'IN-0004' },
      set: { status, body: { indent_detail: { status } } },
    });
  await mark('COMPLETED');
  await save(page);
  await dismissAlert(page, 'changed on another terminal');
  // Put back so that the same form, still open, can be saved after all.
  await mark('APPROVED');
  await save(page);
  await inv.answer(page, 'Yes');
  await inv.backInRegister(page);
  expect(await office.demo('table/document?number=IN-0004')).toMatchObject([{ status: 'COMPLETED' }]);

  await openReceived(kitchen, 'Stock transfer');
  // The transfer carries the store's day, which is ahead of the kitchen's own.
  await pickDay(kitchen, 0);
  await inv.show(kitchen, '264.00');
  // Two quick clicks may book the goods only once: 48 more pieces, not 96.
  await button(inv.detail(kitchen), 'Receive').dblclick();
  await expect(inv.rows(kitchen, '264.00')).toContainText('Received');
  expect(await stocks(office, WINE)).toEqual([there - 48, here + 48]);

  // Voiding the transfer undoes all of it: both stocks return to where they began, the indent is
  // open for issue again and no lock remains.
  await inv.show(page, '264.00');
  await inv.voidTicked(page);
  expect(await stocks(office, WINE)).toEqual([there, here]);
  expect(await office.demo('table/document?number=IN-0004')).toMatchObject([{ status: 'APPROVED' }]);
  await expect.poll(() => office.demo('table/lock')).toEqual([]);
});

test('who issues an indent hears that part of it has left by another hand', async ({
  page,
  openBrowser,
  office,
}) => {
  const phone = await inv.openBoth(page, openBrowser);
  const cheese = await inv.stockOnHand(office, 'Hard cheese');
  // Both terminals open the indent while nothing has been issued, so each starts from the same
  // state.
  for (const terminal of [page, phone]) {
    await openReceived(terminal, 'Indent');
    await inv.show(terminal, 'Approved');
  }
  await inv.act(page, 'Issue');
  await expect(inv.line(page, 'Hard cheese')).toBeVisible();
  // Lets the first terminal finish opening the issue, so that the second one finds it locked and
  // has to unlock it.
  await inv.idle(page);
  await inv.act(phone, 'Issue');
  await inv.answer(phone, 'Unlock');
  await inv.type(phone, 'Hard cheese', { Quantity: '1' });
  await save(phone);
  // After this No the indent is still listed as Approved, which leaves the rest of it to be
  // issued.
  await inv.answer(phone, 'No');
  await inv.backInRegister(phone);
  // This form dates from before the other issue. Its user is shown the transfer made meanwhile and
  // can step back, so only the 1 kg from the phone has left the stock.
  await save(page);
  await expect(page.getByRole('listitem')).toHaveText('ST-0003');
  await inv.answer(page, 'Cancel');
  await expect(inv.form(page)).toBeVisible();
  expect(await inv.stockOnHand(office, 'Hard cheese')).toBe(cheese - 1);

  // Whoever issues the rest is told what has left.
  await button(page, 'Cancel').click();
  await inv.answer(page, 'Yes');
  await inv.show(page, 'Approved');
  await inv.act(page, 'Issue');
  await expect(page.getByRole('listitem')).toContainText(/^ST-0003: .*, Hard cheese 1.00 kg$/);
  await dismissAlert(page, 'ST-0003');
});

test('short stock is refused without the right, and asked about with it', async ({ page, office }) => {
  // The second call repeats the first two rights and adds '299', the one in which the halves of
  // this test differ.
  const grant = (...privileges: string[]) =>
    office.demo('table/user', { where: { username: 'storeman' }, set: { rights: { privileges } } });
  // The capital letter lets the parameter serve as the label of the field to fill.
  const addBoxes = async (Quantity: string) => {
    await inv.addLines(page, [WINE]);
    await button(inv.line(page, WINE), 'piece').click();
    await inv.choose(page, 'box');
    await inv.type(page, WINE, { Quantity });
  };
  const write = async (boxes: string) => {
    await inv.newDocument(page);
    await inv.pick(page, 'Outlet', KITCHEN);
    await addBoxes(boxes);
  };
  await office.demo('table/stock_limit', { where: { max: 240 }, set: { min: 0 } });
  await grant('192', '226');
  await inv.openInventory(page);
  // An empty quantity is caught first. The 11 boxes typed next are 132 pieces, more than the 120
  // on hand.
  await write('');
  await save(page);
  await dismissAlert(page, 'have no quantity');
  await inv.type(page, WINE, { Quantity: '11' });
  await save(page);
  await dismissAlert(page, 'not enough stock of:');

  await grant('192', '226', '299');
  await office.demo('table/outlet', {
    where: { outlet_name: KITCHEN },
    set: { outletconfiglist: { other: { autoreceive: '1' } } },
  });
  await office.demo('table/outlet', { where: { outlet_name: 'Garden Bar' }, set: { outlettype: 'BOTH' } });
  // Rights and outlet settings have just changed in the office, so the app starts over with
  // nothing kept from the first session.
  await page.evaluate(() => localStorage.clear());
  await page.reload();
  await inv.openInventory(page);
  await write('11');
  await page.getByRole('checkbox', { name: 'Show stock on hand' }).click();
  await expect(inv.cell(page, WINE, 'Stock on hand')).toHaveText('120 piece');
  await save(page);
  await expect(page.getByRole('alertdialog')).toContainText('Transfer them anyway?');
  await inv.answer(page, 'Yes');
  await expect(page.getByRole('alertdialog')).toContainText(`maximum stock at ${KITCHEN}`);
  // There are two questions in turn, on the store's shortage and on the kitchen's maximum.
  // Cancelling at the second must still stop the save before any request goes out.
  await inv.answer(page, 'Cancel');
  expect(await office.demo(`requests?path=${SAVE}`)).toEqual([]);

  // The declined automatic receipt leaves no mark, and stock that can't be read stops nothing.
  await button(page, `Outlet ${KITCHEN}`).click();
  await inv.answer(page, 'Yes');
  await inv.choose(page, 'Garden Bar');
  // The wine is entered anew because the confirmed change of outlet drops the lines. The total of
  // 726.00 bears this out: it is 11 boxes at 66.00, not 22.
  await addBoxes('11');
  await office.demo('faults', { path: 'inv_voucher/get_stock', kind: 'reply', times: 2 });
  // The transfer is saved but its reply is lost, so the user is told that it may have been. The
  // register then has to show it once, and as Pending, since this outlet does not receive by
  // itself.
  await office.demo('faults', { path: SAVE, kind: 'lose-reply', times: 1 });
  await save(page);
  await dismissAlert(page, 'may have been saved');
  await button(page, 'Cancel').click();
  await inv.answer(page, 'Yes');
  await expect(inv.rows(page, 'Garden Bar')).toHaveText([/726.00\s*Pending/]);

  // For the kitchen, which receives automatically, the single box is booked in without a press on
  // Receive.
  await write('1');
  await save(page);
  await inv.answer(page, 'Yes');
  await expect(inv.rows(page, '66.00')).toContainText('Received');
  // The store goes from 120 by 132 and then 12 pieces to -24. The kitchen gets only the 12 of the
  // last box, from 24 to 36.
  expect(await stocks(office, WINE)).toEqual([-24, 36]);
});

test('approved indents become purchase orders', async ({ page, office }) => {
  await inv.openInventory(page);
  await openReceived(page, 'Indent');
  const consolidate = button(inv.register(page).locator('.card-head'), 'Consolidate');
  await inv.show(page, 'Pending');
  await inv.rows(page, 'Approved').getByRole('checkbox').click();
  // Seeing the line first matters: a count of 0 would also hold while the details are still
  // loading. Consolidate is not offered as long as a pending indent is chosen together with the
  // approved one.
  await expect(inv.line(page, 'Hard cheese')).toBeVisible();
  await expect(consolidate).toHaveCount(0);
  await inv.show(page, 'Approved');
  await consolidate.click();
  await button(page, 'Cancel').click();
  await inv.answer(page, 'Yes');

  await inv.show(page, 'Approved');
  await inv.act(page, 'Consolidate');
  await expect(field(inv.line(page, 'Hard cheese'), 'Order quantity')).toHaveValue('2.00');
  // Differs from the 2.00 suggested, so the purchase order's 3.00 kg can only come from what was
  // typed.
  await field(inv.line(page, 'Hard cheese'), 'Order quantity').fill('3');
  await button(page.getByRole('banner'), 'Menu').click();
  await button(page.locator('ion-menu'), 'Market list').click();
  // Staying on the page must keep the typed quantity, as the purchase order is made from it next.
  await inv.answer(page, 'Cancel');
  await button(page.locator('page-item-consolidate'), 'Purchase orders').click();
  await inv.show(page, 'PO-0009');
  await expect(inv.line(page, 'Hard cheese')).toContainText('3.00 kg');

  // The other tab's rows would offer what only a store may do.
  await inv.openRegister(page, 'Stock transfer');
  await expect(inv.rows(page, 'ST-')).toHaveCount(2);
  const search = inv.register(page).locator('search-field input');
  await search.fill('0002');
  await expect(inv.rows(page, 'ST-')).toHaveCount(1);
  // Makes the list for the other tab fail once, so nothing arrives to replace the rows shown. They
  // must go all the same, and the search text with them.
  await office.demo('faults', { path: 'inv_voucher/list', kind: 'reply', times: 1 });
  await button(inv.register(page), 'Received').click();
  await inv.answer(page, 'OK');
  await expect(inv.rows(page)).toHaveCount(0);
  await expect(search).toHaveValue('');
});
