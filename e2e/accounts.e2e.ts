/*
 * Drives the account ledger, its counterpart at the hotel and the guest's rewards through the
 * screens of the application, against a demo back office. Faults set through `office.demo` lose,
 * refuse or delay a chosen answer, and the tests then compare what the screen says with what the
 * back office tables hold. Each test is one long story: a step starts from the balance, the ticked
 * rows or the order that the step before it left, so steps can't be moved or dropped alone. The
 * small helpers at the top all work on the ledger page or its dialogs.
 */
import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import {
  answer,
  dialogsClosed,
  foliosWith,
  lines,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  pick,
  press,
  recall,
  save,
  showPane,
  shownTotal,
  tapItem,
} from './order-steps.ts';
import { drawerOpenings } from './print-steps.ts';
import { openSettlement, payOnAccount } from './settlement-steps.ts';
import { onLoginPage } from './shift-steps.ts';
import { button, dismissAlert, expectFirstPage, field, signIn } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const rows = (page: Page): Locator => page.locator('page-cashering tbody tr');
const balance = (page: Page): Locator => page.locator('page-cashering .total span');
const act = (page: Page, name: string) => button(page.locator('page-cashering .actions'), name).tap();
/**
 * Answers the open alert dialog, while `act` presses a button of the ledger itself; both can carry
 * the same caption, such as Void.
 */
const confirm = (page: Page, name: string) => button(page.getByRole('alertdialog'), name).tap();
/**
 * Reads the hotel's side straight from the back office, so a mismatch with the ledger on the
 * screen shows up.
 */
const atHotel = (office: BackOffice, kind: string) =>
  office.demo<object[]>(`table/hotel_charge?kind=${kind}`);

// One charge of 22.38 is received, printed and voided again, then two payments of 5 are made
// across a lost session and a reload.
test('an order on account is in the ledger; its receipt is stored once, whatever comes between, and voided where the hotel agrees @phone', async ({
  page,
  office,
}) => {
  // The key is only a marker: further down neither the ledger's markup nor the printout may
  // contain it.
  const jsondata = JSON.stringify({ pms_code: '2', Parameters_values: { key: 'hotel-secret' } });
  await office.demo('table/payment_type', { where: { shortcode: 'LODGE' }, set: { jsondata } });
  await office.demo('table/account', {
    where: { business_name: 'Harbour Law' },
    set: { account_code: 'H1' },
  });
  await openOrderScreen(page);
  await tapItem(page, 'Mains', 'Barbecue ribs');
  // The ribs are charged to the account and the order empties, which leaves a debt of 22.38 for
  // the rest of the test.
  await openSettlement(page);
  await payOnAccount(page);
  await expect(lines(page)).toHaveCount(0);
  await press(page, 'Close');

  await openFromMenu(page, 'Account lookup');
  // Other case, no space and a full stop at the end must still find the account.
  await page.locator('page-account-lookup').getByRole('searchbox').fill('HARBOURLAW.');
  await expect(page.locator('page-account-lookup tbody tr')).toHaveText([/Harbour Law.*22\.38/s]);
  await button(page, 'Harbour Law').tap();
  await expect(balance(page)).toHaveText('22.38');

  // The row stays ticked for both forms. Paying out ignores it and starts with an empty amount,
  // while Receive takes over what is owed, which is why no amount is typed before Save.
  await rows(page).getByRole('checkbox').tap();
  await act(page, 'Pay');
  const form = page.locator('pay-in-out');
  await expect(form).toContainText('Paid out to Harbour Law');
  await expect(field(form, 'Amount')).toHaveValue('');
  await button(form, 'Close').tap();
  await act(page, 'Receive');
  await expect(form).toContainText('Received from Harbour Law');
  // The method is not picked by hand: choosing the type and then opening the method must be enough
  // to show Cash.
  const chooseCash = async () => {
    await form.getByRole('button', { name: /Payment type/i }).tap();
    await pick(page, 'Cash');
    await form.getByRole('button', { name: /Payment method/i }).tap();
    await expect(form.getByRole('button', { name: /Payment method/i })).toContainText('Cash');
  };
  await chooseCash();
  await field(form, 'Remark').fill('<i>May</i> | June');
  // Sets up the worst case for a payment: it is stored, its answer is lost, and asking the ledger
  // about it fails too. The faults must be set before Save is pressed.
  const loseAnswer = async () => {
    await office.demo('faults', { path: 'cashiering/addpayment', kind: 'lose-reply' });
    // Nor can the ledger say whether it has arrived.
    await office.demo('faults', { path: 'cashiering/list', kind: 'http', skip: 1 });
  };
  await loseAnswer();
  // A double click, a lost answer and a retry together may still store one receipt only.
  await button(form, 'Save').dblclick();
  await expect(page.getByRole('alertdialog')).toContainText('The payment was not saved.');
  await confirm(page, 'Retry');
  // 22.38 owed less 22.38 received.
  await expect(balance(page)).toHaveText('0.00');
  // Markup in the remark is shown as plain text, and its bar comes back as a slash.
  await expect(rows(page)).toHaveText([/Harbour Law/, /<i>May<\/i> \/ June/]);
  expect(await page.locator('page-cashering').innerHTML()).not.toContain('hotel-secret');
  // An array in `toMatchObject` must match in length too, so a second payment at the hotel would
  // fail here.
  expect(await atHotel(office, 'accountpayment')).toMatchObject([{ amount: 22.38 }]);
  // The drawer opens once for the one receipt, not once per try.
  await expect.poll(() => drawerOpenings(office)).toBe(1);

  await rows(page).last().getByRole('checkbox').tap();
  // The wait starts before the tap, or the new page could open unnoticed.
  const viewer = page.context().waitForEvent('page');
  await act(page, 'Print');
  await expect((await viewer).locator('body')).toContainText(/Harbour Law[^]*22\.38/);
  await expect((await viewer).locator('body')).not.toContainText('hotel-secret');
  await (await viewer).close();

  const reply = { statusCode: 500, message: 'The folio is closed.' };
  // Only the void of the charge is refused. The receipt, ticked along with it, can still be
  // voided, so the two entries part ways.
  await office.demo('faults', { path: 'posting:accountchargevoid', kind: 'reply', reply });
  await page.getByRole('checkbox', { name: 'Select all' }).tap();
  await act(page, 'Void');
  await expect(page.getByRole('alertdialog')).toContainText(/Entries: 2.*Due again: \S/s);
  await confirm(page, 'Void');
  await expect(page.getByRole('alertdialog')).toContainText('The folio is closed.');
  await confirm(page, 'Cancel');
  // After Cancel the notice names the entry that was left standing.
  await dismissAlert(page, 'Harbour Law, 22.38');
  // With the receipt gone and the charge still there, the whole 22.38 is due again.
  await expect(balance(page)).toHaveText('22.38');
  await expect(rows(page)).toHaveText([/Harbour Law/]);
  // The voided receipt is hidden at first and comes back as the second row.
  await act(page, 'Show voided');
  await expect(rows(page)).toHaveCount(2);
  expect(await atHotel(office, 'accountpayment')).toMatchObject([{ voided: true }]);
  expect(await atHotel(office, 'accountcharge')).toMatchObject([{ voided: false }]);

  // The session ends with the money on the table, and later the page goes.
  const pay = async (amount: string) => {
    // No row is ticked here, so the amount has to be typed.
    await act(page, 'Pay');
    await chooseCash();
    await field(form, 'Amount').fill(amount);
  };
  // Amounts of the entries that still stand, read from the back office. The voided receipt is
  // filtered out, so the list starts empty.
  const paid = async () =>
    (await office.demo<{ isvoid: boolean; amount: string }[]>('table/account_entry'))
      .filter(({ isvoid }) => !isvoid)
      .map(({ amount }) => amount);
  await pay('5');
  // The refused token sends the user to the login page before anything is stored.
  await office.demo('faults', {
    path: 'cashiering/addpayment',
    kind: 'reply',
    reply: { error: 'invalid_token' },
  });
  await button(form, 'Save').tap();
  await onLoginPage(page);
  expect(await paid()).toEqual([]);
  // The notice may come, and go, before the first page stands.
  const told = page.getByText('Harbour Law, 5');
  await Promise.all([expect(told).toBeVisible({ timeout: 30_000 }), signIn(page)]);
  // The payment was kept over the login and sent once the user was back, without being entered
  // again.
  expect(await paid()).toEqual(['5']);

  await press(page, 'Close');
  await openFromMenu(page, 'Account lookup');
  await button(page, 'Harbour Law').tap();
  // The same amount again, which must not pass for the payment before.
  await pay('5');
  // Set again because the earlier faults have been used up by the first receipt.
  await loseAnswer();
  await button(form, 'Save').tap();
  await expect(page.getByRole('alertdialog')).toContainText('Harbour Law, 5');
  // By now the back office takes a repeat for another payment.
  await office.demo('clock', { now: new Date(Date.now() + 120_000) });
  await page.reload();
  await expect(page.getByText('Harbour Law, 5')).toBeVisible({ timeout: 30_000 });
  // One 5 from before and one from now; a blind repeat would make it three.
  expect(await paid()).toEqual(['5', '5']);
});

// The hotel and the ledger each keep their own record of a charge. Every step breaks one half of a
// change and checks that the other half follows, is undone, or is put to the user.
test('what the hotel and the ledger hold is never left apart without a word', async ({ page, office }) => {
  const jsondata = JSON.stringify({ pms_code: '2', Parameters_values: { key: 'k' } });
  await office.demo('table/payment_type', { where: { shortcode: 'LODGE' }, set: { jsondata } });
  await office.demo('table/account', {
    where: { business_name: 'Harbour Law' },
    set: { account_code: 'H1' },
  });
  await openOrderScreen(page);
  // Waits for the order to empty, so that a second call starts a new order and doesn't add to the
  // first.
  const chargeRibs = async () => {
    await tapItem(page, 'Mains', 'Barbecue ribs');
    await openSettlement(page);
    await payOnAccount(page);
    await expect(lines(page)).toHaveCount(0);
  };
  await chargeRibs();
  await chargeRibs();
  await press(page, 'Close');
  const openLedger = async () => {
    await openFromMenu(page, 'Account lookup');
    await button(page, 'Harbour Law').tap();
  };
  // Takes the first row that still stands, so each call voids another charge.
  const voidFirst = async () => {
    await rows(page).first().getByRole('checkbox').tap();
    await act(page, 'Void');
    await confirm(page, 'Void');
  };
  // The hotel's records in table order, as short texts such as "accountcharge voided".
  const charges = async () =>
    (await office.demo<{ kind: string; voided: boolean }[]>('table/hotel_charge')).map(
      ({ kind, voided }) => `${kind} ${voided ? 'voided' : 'stands'}`,
    );
  await openLedger();
  // Two charges of 22.38.
  await expect(balance(page)).toHaveText('44.76');

  await test.step('the ledger refuses its half of a void, which follows after a reload', async () => {
    const refusal = { status: 'error', message: 'Not now' };
    await office.demo('faults', { path: 'cashiering/voidAll', kind: 'reply', reply: refusal });
    await voidFirst();
    await dismissAlert(page, 'Not now');
    // The hotel has voided one charge while the ledger still counts both. This gap has to survive
    // the reload and be closed after it.
    await expect(balance(page)).toHaveText('44.76');
    expect(await charges()).toEqual(['accountcharge voided', 'accountcharge stands']);
    await page.reload();
    await expectFirstPage(page);
    // The first request is the refused one, the second is sent after the reload without anyone
    // asking for it.
    await expect.poll(() => office.demo('requests?path=cashiering/voidAll')).toHaveLength(2);
    await press(page, 'Close');
    await openLedger();
    // 44.76 less the one charge of 22.38 that is now void on both sides.
    await expect(balance(page)).toHaveText('22.38');
  });

  await test.step('the hotel has done its half, but its answer was lost', async () => {
    await office.demo('faults', { path: 'posting:accountchargevoid', kind: 'lose-reply' });
    await voidFirst();
    await dismissAlert(page, 'may have taken this back');
    // The row is still ticked from the try before, so it is not tapped again; a tap would clear
    // it.
    await act(page, 'Void');
    await confirm(page, 'Void');
    // The hotel has already voided this charge and can't find it a second time. Only the user can
    // settle that, by voiding it in the ledger alone.
    await expect(page.getByRole('alertdialog')).toContainText('no such open charge');
    await confirm(page, 'Void here');
    await expect(balance(page)).toHaveText('0.00');
  });

  // The ledger is at 0.00 by now, so a new charge is made first to have something to receive.
  await test.step('a receipt that the ledger refuses is taken back at the hotel', async () => {
    await openFromMenu(page, 'Take away');
    await chargeRibs();
    await press(page, 'Close');
    await openLedger();
    await rows(page).first().getByRole('checkbox').tap();
    await act(page, 'Receive');
    const form = page.locator('pay-in-out');
    await form.getByRole('button', { name: /Payment type/i }).tap();
    await pick(page, 'Cash');
    await form.getByRole('button', { name: /Payment method/i }).tap();
    await expect(form.getByRole('button', { name: /Payment method/i })).toContainText('Cash');
    const refusal = { status: 'error', message: 'The books are closed' };
    await office.demo('faults', { path: 'cashiering/addpayment', kind: 'reply', reply: refusal });
    await button(form, 'Save').tap();
    await expect(page.getByRole('alertdialog')).toContainText('The books are closed');
    // Giving up in the ledger must also undo the payment that the hotel has already taken.
    await confirm(page, 'Cancel');
    await expect(page.getByText('The hotel has taken its payment back')).toBeVisible();
    // The payment is the newest record at the hotel, hence the last one.
    expect((await charges()).at(-1)).toBe('accountpayment voided');
  });
});

// Runs through three orders: a capped discount with a wrong code first, a free item, and points
// whose redemption is cut off by a reload.
test('a reward is on the order only after the right code, and a capped one stays at its cap @phone', async ({
  page,
  office,
}) => {
  const coupon = (name: string) => button(page.getByRole('group', { name }), 'Apply').tap();
  // Without an argument it takes the first four digits in a row from the newest message in the
  // outbox. The field must be visible before the outbox is read, or the code of an earlier reward
  // could be picked up.
  const verify = async (code?: string) => {
    await expect(field(page, 'OTP')).toBeVisible();
    const sent = await office.demo<{ text: string }[]>('outbox');
    await field(page, 'OTP').fill(code ?? /\d{4}/.exec(sent.at(-1)!.text)![0]);
    await confirm(page, 'Verify OTP');
  };
  // The item code adds one cola, and three taps on the last quantity button make it four.
  const fourColas = async () => {
    await showPane(page, 'menu');
    await menuSide(page).getByRole('textbox', { name: 'Item code' }).fill('833');
    await page.keyboard.press('Enter');
    await showPane(page, 'order');
    for (let more = 0; more < 3; more++) await lines(page).locator('.qty .icon-btn').last().tap();
  };
  const forGuest = async () => {
    await showPane(page, 'order');
    await orderSide(page).locator('.guest').tap();
    await field(page, 'Mobile').fill('2025550123');
    await answer(page, 'Update');
    await dialogsClosed(page);
  };
  await office.demo('table/outlet', {
    set: { outletconfiglist: { takeaway: { mobile: '1', guestinfoonsettlement: '1' } } },
  });
  await signIn(page, 'manager', { outlet: 'Garden Bar' });
  await fourColas();
  await press(page, 'Rewards');
  await dismissAlert(page, "Enter the guest's mobile number first.");
  await forGuest();
  // The total before any reward, which the checks below measure against.
  const whole = await shownTotal(page);

  await press(page, 'Rewards');
  // One point more than the guest may redeem on this order.
  await field(page, 'Redeem Points').fill('124');
  await answer(page, 'Send OTP');
  await dismissAlert(page, 'at most 123 points.');
  await coupon('A cola on us');
  await pick(page, 'Cola');
  await verify('1');
  await dismissAlert(page, 'This code is wrong.');
  await confirm(page, 'Cancel');
  // A wrong code leaves neither the free cola nor a discount behind.
  await expect(lines(page)).toHaveCount(1);
  expect(await shownTotal(page)).toBe(whole);

  await coupon('Half price evening');
  await dismissAlert(page, 'The discount is limited to 3');
  // The coupon is used up at the provider although its answer never comes, and the discount must
  // still reach the order.
  await office.demo('faults', { path: 'loyalty:redeem_coupon', kind: 'lose-reply' });
  await verify();
  await dialogsClosed(page);
  // Half of the order would be more than the cap, so exactly 3 comes off.
  expect(await shownTotal(page)).toBeCloseTo(whole - 3);
  await press(page, 'Rewards');
  await dismissAlert(page, 'Half price evening');
  // Leaving now would waste the coupon, so the application asks first. No keeps the order, which
  // is then saved.
  await press(page, 'Close');
  await expect(page.locator('alert-modal')).toContainText('Half price evening has been used up');
  await answer(page, 'No');
  await save(page);
  // Opened again from the back office, the order must show the same discount.
  await recall(page, (await foliosWith(office, 'Cola')).at(-1)!.guestdata.display_order_no);
  expect(await shownTotal(page)).toBeCloseTo(whole - 3);
  expect(await office.demo('table/member')).toMatchObject([{ points: 1034 }]);

  // One cola was granted, not as many as there are taps.
  await press(page, 'Close');
  await forGuest();
  await press(page, 'Rewards');
  await coupon('A cola on us');
  await pick(page, 'Cola');
  await verify();
  await dialogsClosed(page);
  // Raising the quantity would give away a second cola, so the tap is refused.
  await lines(page).locator('.qty .icon-btn').last().tap();
  await dismissAlert(page, 'its quantity stays');
  expect(await shownTotal(page)).toBeLessThan(1);
  // The same item entered again gets a line of its own at the full price and doesn't join the free
  // one.
  await menuSide(page).getByRole('textbox', { name: 'Item code' }).fill('833');
  await page.keyboard.press('Enter');
  await expect(lines(page)).toHaveCount(2);
  expect(await shownTotal(page)).toBeGreaterThan(1);
  await save(page);

  // The page goes while the provider takes the points.
  await fourColas();
  await forGuest();
  await press(page, 'Rewards');
  await field(page, 'Redeem Points').fill('1');
  await answer(page, 'Send OTP');
  await office.demo('faults', { path: 'loyalty:redeem_points', kind: 'delay', ms: 3000 });
  await verify();
  // The fault leaves the list once a request has met it. From then on the redemption is under way
  // for three seconds, and the reload falls into that time.
  await expect.poll(() => office.demo('faults')).toEqual([]);
  await page.reload();
  await expectFirstPage(page);
  await dismissAlert(page, 'It may be used up');
});
