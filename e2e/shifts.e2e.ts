import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { cutLine, mendLine } from './network-steps.ts';
import { answer, dialog, dialogsClosed, NO_HISTORY, pick, press, quickPay, tapItem } from './order-steps.ts';
import { drawerOpenings, expectTickets, tearOff } from './print-steps.ts';
import {
  chooseCurrency,
  chooseTender,
  openSettlement,
  payButton,
  payOnAccount,
  settlement,
  tender,
  tendered,
} from './settlement-steps.ts';
import {
  closing,
  confirmCount,
  countNotes,
  day,
  endShift,
  figure,
  lastShift,
  moveCash,
  onLoginPage,
  openShift,
  shiftPage,
  shiftSummary,
  startShift,
  typeMovement,
} from './shift-steps.ts';
import {
  button,
  dismissAlert,
  expectFirstPage,
  field,
  openUserMenu,
  setFirstPage,
  signIn,
  submitLogin,
} from './steps.ts';
import { landOn, openFromMenu } from './summary-steps.ts';

const INSERT = 'shiftmanagement/insertshiftdetail';
const END = 'shiftmanagement/endShift';
/** Whoever ended it has asked for the logout before; a till that was just starting hears only that it is over. */
async function toldOfShiftEnd(page: Page): Promise<void> {
  await dismissAlert(page, 'Your shift has ended');
  const request = page.getByRole('alertdialog').filter({ hasText: 'wants to end your Shift' });
  await expect(request.or(page.locator('page-login')).first()).toBeVisible();
  if (await request.isVisible()) await button(request, 'OK').click();
  await onLoginPage(page);
}

test.use({ officeOptions: NO_HISTORY });
test.beforeEach(({ office }) => setFirstPage(office, 'cashier', '0'));

test('drawer, paper and back office tell the same of a whole shift @phone', async ({ page, office }) => {
  await startShift(page, '100');
  await openFromMenu(page, 'Take away');
  for (let taps = 0; taps < 12; taps++) await tapItem(page, 'Garlic bread');
  await openSettlement(page);
  await chooseTender(page, 'Cash');
  await tender(page, '50');
  await payButton(page).click();
  await payOnAccount(page);
  await press(page, 'Close');

  await openShift(page);
  await expectTickets(office, 'Receipt', 'Cash 50.00');
  await tearOff(office);
  await moveCash(page, 'Pay in', '20');
  await moveCash(page, 'Pay out', '99', 'By mistake');
  const mistake = shiftPage(page).getByRole('listitem').filter({ hasText: 'By mistake' });
  const path = 'shiftmanagement/voidShiftTransaction';
  await office.demo('faults', { path, kind: 'reply', reply: { status: 'error', message: 'Not now.' } });
  await button(mistake, 'Void').click();
  await answer(page, 'Void');
  await dismissAlert(page, 'Not now.');
  await button(mistake, 'Void').click();
  await answer(page, 'Void');
  await expect(shiftPage(page).getByText('Voided')).toBeVisible();
  await moveCash(page, 'Pay out', '25.50', '<b>Ice</b> | lemons');
  await moveCash(page, 'Safe drop', '10');
  await expect(figure(shiftPage(page), 'Expected amount')).toHaveText('134.50');
  await expect(figure(shiftPage(page), 'Paid out')).toHaveText('-25.50');
  await expect(shiftPage(page).getByText('<b>Ice</b> / lemons')).toBeVisible();
  await expect.poll(() => drawerOpenings(office)).toBe(4);

  await button(shiftPage(page), 'End shift').click();
  const total = closing(page).locator('tfoot td');
  await field(closing(page), '$').fill('140');
  await expect(total.last()).toHaveText('Too much 5.50');
  await countNotes(page, { 50: 2, 10: 3 });
  await expect(total).toHaveText(['', '130.00', '', '134.50', 'Missing 4.50']);
  await office.demo('faults', { path: END, kind: 'reply', reply: { status: 'error', message: 'Not now' } });
  await confirmCount(page);
  await dismissAlert(page, 'Not now');
  await expect(field(closing(page), '$')).toHaveValue('130');
  expect(await drawerOpenings(office)).toBe(4);

  await button(closing(page), 'End shift').click();
  await expect(page.getByRole('alertdialog')).toContainText('Missing: 4.50');
  await button(page, 'End').click();
  await button(shiftSummary(page), 'Print details').click();
  await expect(figure(shiftSummary(page), 'Times printed')).toHaveText('1', { timeout: 30_000 });
  await expectTickets(office, 'Receipt', /Expected\s+134\.50[^]*Variance\s+4\.50[^]*2 x 50/);
  expect((await lastShift(office)).closing).toMatchObject({ expected: 134.5, counted: 130, variance: 4.5 });
  // Not even a reload leads back into a closed shift.
  await page.reload();
  await onLoginPage(page);
});

test('rupees whose change was the tip are in the drawer as they were handed over', async ({
  page,
  office,
}) => {
  await office.demo('table/company', { set: { decimalSymbol: ',', digitGroupingSymbol: '.' } });
  await startShift(page, '100');
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Garlic bread');
  await openSettlement(page);
  for (const note of ['+50', '+100']) await button(settlement(page), note).click();
  await expect.poll(() => tendered(page)).toBe(150);
  await chooseCurrency(page, '₹');
  await tender(page, '2000');
  await settlement(page)
    .getByRole('button', { name: /^Tip \d/ })
    .click();
  await expect.poll(() => tendered(page)).toBe(2000);
  await payButton(page).click();
  await expect(settlement(page)).toHaveCount(0);
  await press(page, 'Close');

  await openShift(page);
  await button(shiftPage(page), 'End shift').click();
  await field(closing(page), '$').pressSequentially('100,00');
  await field(closing(page), '₹').pressSequentially('2.000,00');
  await expect(closing(page).locator('tfoot td')).toHaveText(['', '125.00', '', '125.00', '0.00']);
});

test('a shift asks before it ends without the money of orders that have not gone up', async ({
  page,
  office,
}) => {
  await startShift(page, '100');
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Garlic bread');
  await cutLine(page);
  await quickPay(page);
  await office.demo('faults', { path: 'order/saveall', kind: 'http', status: 500, times: 99 });
  await mendLine(page);
  await tapItem(page, 'Tomato bruschetta');
  await openSettlement(page);
  await chooseTender(page, 'Cash');
  await tender(page, '1');
  await payButton(page).click();
  await button(settlement(page), 'Save').click();
  await dialogsClosed(page);
  await page.reload();
  await expectFirstPage(page);

  await openShift(page);
  await button(shiftPage(page), 'End shift').click();
  await expect(dialog(page)).toContainText(
    /have not reached the back office.*, Cash 5\.55.*Not saved: New Order-1, Cash 1\.00/s,
  );
  await answer(page, 'Cancel');
  await office.demo('faults', undefined, 'DELETE');
  await openFromMenu(page, 'Take away');
  await press(page, 'Close');
  await expect(dialog(page)).toContainText('Cash 1.00');
  await answer(page, 'Yes');
  await openShift(page);
  await button(shiftPage(page), 'End shift').click();
  await expect(closing(page).locator('tfoot td')).toContainText(['105.55']);
});

test('a take-away cashier who is signed out after each order ends his shift from the menu under his name @phone', async ({
  page,
  office,
}) => {
  const where = { username: 'cashier' };
  await office.demo('table/user', { where, set: { multiMode: { op: '2', st: '1' } } });
  const openOwnShift = async () => {
    await openUserMenu(page);
    await button(page.locator('user-action'), 'Shift management').click();
  };
  await startShift(page, '100');
  await openOwnShift();
  await moveCash(page, 'Pay in', '20');
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Garlic bread');
  await openUserMenu(page);
  await expect(page.locator('user-action').getByRole('button')).toHaveCount(3);
  await page.keyboard.press('Escape');
  await quickPay(page);

  await office.demo('table/user', { where, set: { maxshifttime: 0 } });
  await submitLogin(page, 'cashier');
  await button(page, 'Continue').click();
  await dismissAlert(page, 'Your shift time is over');
  await endShift(page, '125.55');
});

test('a till whose shift has ended takes no more money, however it learns of it', async ({
  page,
  other,
  openBrowser,
  office,
}) => {
  const manager = other;
  const row = manager.locator('page-shift-manager tbody tr').filter({ hasText: 'Carlos' });

  await test.step('the line goes while the summary is up', async () => {
    await startShift(page, '100');
    await openShift(page);
    await button(shiftPage(page), 'End shift').click();
    await field(closing(page), '$').fill('100');
    await confirmCount(page);
    await expect(shiftSummary(page)).toBeVisible();
    await cutLine(page);
    await button(shiftSummary(page), 'Log out').click();
    await onLoginPage(page);
    await page.context().unroute(/index\.php|torv/);
  });

  await test.step('the page is reloaded before the answer is there', async () => {
    await startShift(page, '100');
    await openShift(page);
    await button(shiftPage(page), 'End shift').click();
    await field(closing(page), '$').fill('100');
    await office.demo('faults', { path: END, kind: 'lose-reply' });
    // By which the till would learn what has become of it.
    await office.demo('faults', {
      path: 'shiftmanagement/getactiveshiftuserlist',
      kind: 'delay',
      ms: 20_000,
    });
    await confirmCount(page);
    await expect.poll(() => office.demo(`requests?path=${END}`)).toHaveLength(2);
    await page.reload();
    await onLoginPage(page);
    // The page may have died before it could ask.
    await office.demo('faults', undefined, 'DELETE');
    expect((await lastShift(office)).closed_time).not.toBe('');
  });

  await test.step('a manager ends it while the cashier comes back', async () => {
    await startShift(page, '100');
    await landOn(manager, office, '0');
    await openFromMenu(manager, 'Shift manager');
    await page.goto('about:blank');
    await expect(async () => {
      await manager.getByRole('tab', { name: 'Running shifts' }).click();
      await expect(row).toContainText('Logged Out', { timeout: 2000 });
    }).toPass();
    await button(row, 'End shift').click();
    await field(closing(manager), '$').fill('100');
    await page.goto('/');
    await openFromMenu(page, 'Take away');
    await confirmCount(manager);
    await toldOfShiftEnd(page);
  });

  await test.step('the cashier ends it on another terminal, and a second tab of that one sells', async () => {
    await startShift(page, '100');
    const tablet = await openBrowser({ platform: 'electron' });
    await signIn(tablet, 'cashier');
    const second = await tablet.context().newPage();
    await second.goto('/');
    await expectFirstPage(second);
    await openShift(tablet);
    await button(shiftPage(tablet), 'End shift').click();
    await field(closing(tablet), '$').fill('100');
    await confirmCount(tablet);
    await toldOfShiftEnd(page);
    await expect(second.getByText('Your shift has ended')).toBeVisible();
    await expect(shiftSummary(tablet)).toBeVisible();
    await button(second, 'OK').click();
    await onLoginPage(tablet);
  });
});

test('cash that was taken offline is named when its shift has ended meanwhile', async ({ page, office }) => {
  await startShift(page, '100');
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Garlic bread');
  await cutLine(page);
  await quickPay(page);
  await office.demo('table/shift', {
    where: { closed_time: '' },
    set: { closed_time: `${day(0)} 10:00:00` },
  });
  await page.context().unroute(/index\.php|torv/);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect(dialog(page)).toContainText(/too late for your shift.*, Cash 5\.55/s, { timeout: 30_000 });
  await dismissAlert(page, 'Your shift has ended');
  await onLoginPage(page);
});

test('a blind cashier past the shift time; refused and unanswered movements count once', async ({
  page,
  context,
  office,
}) => {
  const [{ rights }] = await office.demo<{ rights: { privileges: string[] } }[]>(
    'table/user?username=cashier',
  );
  const privileges = rights.privileges.filter((code) => code !== '176');
  await office.demo('table/user', {
    where: { username: 'cashier' },
    set: { maxshifttime: 0, rights: { privileges } },
  });
  await office.demo('fiscal', {});
  await startShift(page, '777');
  await button(page, 'Menu').click();
  await page.getByRole('navigation', { name: 'Menu' }).getByRole('button', { name: 'Dine-in' }).click();
  await dismissAlert(page, 'Your shift time is over');

  await office.demo('faults', {
    path: INSERT,
    kind: 'reply',
    reply: { status: 'error', message: 'Not now.' },
  });
  await typeMovement(page, 'Pay in', '20', 'Coins');
  await dismissAlert(page, 'Not now.');
  // The session looks at its shift by itself, too, whenever it gets a line.
  const noDetails = { path: 'shiftmanagement/getShiftDetail', kind: 'http', status: 500, times: 99 };
  await office.demo('faults', { path: INSERT, kind: 'lose-reply', times: 9 });
  await office.demo('faults', noDetails);
  await answer(page, 'Save');
  await dismissAlert(page, 'did not answer');
  await expect(field(page, 'Remark')).toHaveValue('Coins');
  await office.demo('faults', {}, 'DELETE');
  await answer(page, 'Save');
  await dialogsClosed(page);
  await expect(shiftPage(page).getByRole('listitem')).toHaveCount(1);
  await expect.poll(() => office.demo('table/fiscal_journal')).toHaveLength(1);

  // Corrected after a lost answer, and the first one has arrived: the cashier decides.
  await office.demo('faults', { path: INSERT, kind: 'lose-reply' });
  await office.demo('faults', noDetails);
  await typeMovement(page, 'Pay out', '2', 'Ice');
  await dismissAlert(page, 'did not answer');
  await office.demo('faults', {}, 'DELETE');
  await field(page, 'Amount').fill('3');
  await answer(page, 'Save');
  await dismissAlert(page, 'as it was before your change');
  await answer(page, 'Close');
  await dialogsClosed(page);
  await expect(shiftPage(page).getByRole('listitem').filter({ hasText: 'Ice' })).toHaveText(/2\.00/);

  // Enter straight after the digits, in a currency of which 2 are worth 5.
  await button(shiftPage(page), 'Pay out').click();
  await page.getByRole('button', { name: /^Currency/ }).click();
  await pick(page, 'BD');
  await field(page, 'Amount').fill('4');
  await field(page, 'Amount').press('Enter');
  await dialogsClosed(page);
  const sent = await office.demo<{ args: object }[]>(`requests?path=${INSERT}`);
  expect(sent.at(-1)?.args).toMatchObject({ shiftdetail: [{ currencyamount: '4', baseamount: '10.0000' }] });

  // The fiscal printer counts the same drawer.
  await button(shiftPage(page).getByRole('listitem').filter({ hasText: 'BD' }), 'Void').click();
  await answer(page, 'Void');
  const counted = async () =>
    (await office.demo<{ command: Record<string, unknown> }[]>('table/fiscal_journal'))
      .slice(-2)
      .map(({ command }) => [command['CommandId'], Number(command['TotalAmount'])]);
  await expect.poll(counted).toEqual([
    [104, 10],
    [103, 10],
  ]);

  await context.setOffline(true);
  await expect(page.getByRole('banner')).toContainText('Offline');
  await typeMovement(page, 'Safe drop', '5');
  await dismissAlert(page, 'You need an internet connection');
  await dialogsClosed(page);
  await context.setOffline(false);
  await expect(page.getByRole('banner')).not.toContainText('Offline', { timeout: 30_000 });

  const balance = /7[789]5|777|Expected/;
  await button(shiftPage(page), 'Print details').click();
  expect((await expectTickets(office, 'Receipt', 'Coins'))[0]).not.toMatch(balance);
  await expect(shiftPage(page)).not.toContainText(balance);
  await button(shiftPage(page), 'End shift').click();
  await expect(closing(page)).toContainText('Counted closing');
  await expect(closing(page)).not.toContainText(balance);
  await answer(page, 'Close');
  await office.demo('faults', { path: END, kind: 'lose-reply' });
  await endShift(page, '800');
  expect((await lastShift(office)).closing?.variance).toBe(-5);
});

test.describe('in a browser', () => {
  test.use({ platform: 'web' });

  test('a manager starts, prints and ends the shifts of others @phone', async ({ page, other, office }) => {
    await office.demo('table/user', { where: { username: 'counter' }, set: { operationbyshift: '1' } });
    const row = (name: string) => page.locator('page-shift-manager tbody tr').filter({ hasText: name });
    const all = page.getByRole('checkbox', { name: 'Select all' });
    await landOn(page, office, '0');
    await openFromMenu(page, 'Shift manager');
    const reply = { status: 'error', message: 'Not now' };
    await office.demo('faults', { path: 'shiftmanagement/startShift', kind: 'reply', reply });
    await button(row('Cleo Park'), 'Start shift').click();
    await field(page, '$').fill('70');
    await field(page, '$').press('Enter');
    await dismissAlert(page, 'Not now');
    await expect(field(page, '$')).toHaveValue('70');
    const listed = page.waitForResponse(
      (reply) => !!reply.request().postData()?.includes('loadShiftManagerList'),
    );
    await answer(page, 'Close');
    // Until then, the rows are those of the last list, and then there are none.
    await listed;
    await expect(row('Cleo Park')).toBeVisible();
    await all.click();
    await button(page.locator('.bar'), 'Start shift').click();
    await field(page, '$').fill('80');
    await office.demo('faults', { path: 'shiftmanagement/startMultipleShift', kind: 'lose-reply' });
    await field(page, '$').press('Enter');
    await expect(page.getByText('There is nothing to show here.')).toBeVisible();

    await signIn(other, 'phones');
    const running = page.getByRole('tab', { name: 'Running shifts' });
    const shows = (status: string) =>
      expect(async () => {
        await running.click();
        await expect(row('Priya')).toContainText(status, { timeout: 2000 });
      }).toPass();
    await shows('Logged In');
    await expect(
      row('Priya')
        .getByRole('checkbox')
        .or(button(row('Priya'), 'End shift')),
    ).toHaveCount(0);
    await button(row('Priya'), 'Ask to log out').click();
    await dismissAlert(other, 'wants to end your Shift');
    await other.goto('about:blank');
    await shows('Logged Out');

    const viewer = page.context().waitForEvent('page');
    await button(row('Carlos'), 'Print').click();
    await expect((await viewer).locator('body')).toContainText(/Cashier shift report[^]*Expected\s*80\.00/);
    await (await viewer).close();
    await button(row('Priya'), 'End shift').click();
    await field(closing(page), '$').fill('150');
    await confirmCount(page);
    await shiftSummary(page).locator('footer').getByText('Close').click();
    await expect(row('Priya')).toHaveCount(0);

    await expect(row('Carlos')).toBeVisible();
    await all.click();
    await button(page.locator('.bar'), 'End shift').click();
    await field(page, 'Carlos Ibarra').fill('79.5');
    await field(page, 'Carlos Ibarra').press('Enter');
    await office.demo('faults', { path: END, kind: 'reply', reply: { status: 'Error' } });
    await answer(page, 'End shift');
    await dismissAlert(page, 'There is some error while closing shift.');
    await office.demo('faults', { path: END, kind: 'lose-reply' });
    await answer(page, 'End shift');
    await expect(page.getByText('There is nothing to show here.')).toBeVisible();
    expect(await office.demo('table/shift')).toMatchObject(
      [0, 0.5, 80].map((variance) => ({ closing: { variance } })),
    );
  });
});
