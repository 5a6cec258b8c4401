import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { cutLine, isSave, killDuring, mendLine } from './network-steps.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  foliosWith,
  line,
  lines,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  pick,
  press,
  showPane,
  tapItem,
} from './order-steps.ts';
import { drawerOpenings, expectTickets } from './print-steps.ts';
import {
  addTip,
  chooseCurrency,
  chooseTender,
  openGateway,
  openSettlement,
  payButton,
  payByGateway,
  payCash,
  paymentsOf,
  payOnAccount,
  payToRoom,
  postToRoom,
  settlement,
  tender,
  tendered,
  verdict,
} from './settlement-steps.ts';
import {
  button,
  dismissAlert,
  expectFirstPage,
  expectNotice,
  firstSync,
  restart,
  SYNC_PERIOD,
} from './steps.ts';
import { landOn, openFromMenu, summary, summaryRows } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const RIBS = 'Barbecue ribs';
/** Of one portion to take away. */
const TOTAL = 22.38;
const ORDER_SUMMARY = '0';

interface Listed {
  foliounkid: string;
  state: string;
  guestdata: { display_order_no: string; FISCAL?: string };
  orderdata: object[];
  sums: { baldue: number };
}

async function settleRibs(page: Page): Promise<void> {
  await tapItem(page, 'Mains', RIBS);
  await openSettlement(page);
}

/** The one order of the story: its state, then each payment as method, amount and void kind. */
async function ribsOrder(office: BackOffice): Promise<string[]> {
  const folios = (await foliosWith(office, RIBS)).filter(
    ({ guestdata }) => !guestdata.display_order_no.startsWith('BK-'),
  );
  const told = folios.map(async ({ state, foliounkid }) => {
    const payments = await paymentsOf(office, foliounkid);
    return [state, ...payments.map((line) => `${line.paymentmethod} ${line.amount} ${line.void}`)];
  });
  return (await Promise.all(told)).flat();
}

async function seeded(office: BackOffice, number: string): Promise<Listed> {
  const folios = await office.demo<Listed[]>('table/folio');
  return folios.find(({ guestdata }) => guestdata.display_order_no === number)!;
}

const rowOf = (page: Page, number: string) => summaryRows(page).filter({ hasText: number });

async function settleRow(page: Page, number: string): Promise<void> {
  await rowOf(page, number).getByRole('button', { name: /^Pay/ }).click();
  await expect(settlement(page)).toBeVisible();
}

async function keepAccountsAtHotel(office: BackOffice): Promise<void> {
  const jsondata = JSON.stringify({ pms_code: '2', Parameters_values: { OutsideGuestCode: 'WALK-IN' } });
  await office.demo('table/payment_type', { where: { shortcode: 'LODGE' }, set: { jsondata } });
}

async function switchOnFiscalPrinter(office: BackOffice): Promise<void> {
  await office.demo('table/company', { set: { FiscalQREnabled: '1' } });
  await office.demo('fiscal', {});
}

const refusal = (path: string, reply: object) => ({
  path,
  kind: 'reply',
  reply: { status: 'error', ...reply },
});

test('a bill is paid in parts, the last of them offline, and goes up once @phone', async ({
  page,
  context,
  office,
}) => {
  await openOrderScreen(page);
  await settleRibs(page);
  await addTip(page, '2');
  await expect.poll(() => tendered(page)).toBe(TOTAL + 2);

  await chooseTender(page, 'Bank', 'Premium card');
  await tender(page, '100');
  await payButton(page).tap();
  await dismissAlert(page, 'Only cash can be more');
  await tender(page, '10');
  await payButton(page).tap();
  await expect(dialog(page)).toContainText(/Surcharge:\(2.000%\) :\s*0.20\s*Final Amount:\s*10.20/);
  await answer(page, 'Apply');

  // The second tap finds the rest tendered in cash.
  await tender(page, '1');
  await payButton(page).dblclick({ delay: 60 });
  await tender(page, '3');
  await payButton(page).tap();
  await settlement(page)
    .getByRole('button', { name: /^Payment summary 3/ })
    .tap();
  await button(settlement(page), 'Void payment').nth(1).dblclick({ delay: 60 });
  await expect(settlement(page).getByRole('listitem')).toHaveText([/Premium card\s*10.20/, /Cash\s*3.00/]);
  await button(settlement(page), 'Payment').tap();

  // In place of the cache worker, which the stories run without.
  await context.route(/\.js$/, async (route) => route.fulfill({ response: await route.fetch() }));
  await context.setOffline(true);
  await chooseCurrency(page, '₹');
  await button(settlement(page), 'Tip').tap();
  await expect(dialog(page)).toContainText('Tip $');
  await button(dialog(page), 'Close').tap();
  await tender(page, '1000');
  await payButton(page).tap();
  await expect(page.getByRole('alertdialog')).toContainText(/Change due\s*₹ 89.60\s*\$ 1.12/);
  await dismissAlert(page, 'Change due');
  await expect(lines(page)).toHaveCount(0);
  expect(await ribsOrder(office)).toEqual([]);

  await context.setOffline(false);
  const paid = ['settled', 'Premium card 10.2 0', 'Cash 3 0', 'Cash 11.38 0'];
  await expect.poll(() => ribsOrder(office), { timeout: 40_000 }).toEqual(paid);
});

test('a payment whose save was refused is not booked on an order that has shrunk since', async ({
  page,
  office,
}) => {
  await openOrderScreen(page);
  await tapItem(page, 'Salads', 'Greek salad');
  await settleRibs(page);
  await office.demo('faults', refusal('order/save', { message: 'Not now' }));
  await payButton(page).click();
  await dismissAlert(page, 'Not now');
  await button(line(page, 'Greek salad'), 'Remove').click();
  await press(page, 'Save');
  await dismissAlert(page, 'more than the total');

  await openSettlement(page);
  await settlement(page)
    .getByRole('button', { name: /^Payment summary/ })
    .click();
  await button(settlement(page), 'Void payment').click();
  await button(settlement(page), 'Payment').click();
  await payCash(page);
  await expect.poll(() => ribsOrder(office)).toEqual(['settled', `Cash ${TOTAL} 0`]);
});

test('a cancelled guest form leaves no surcharge behind, and closing asks before it drops a tip', async ({
  page,
  office,
}) => {
  const takeaway = { guestinfoonsettlement: '1', guestname: '1' };
  await office.demo('table/outlet', { set: { outletconfiglist: { takeaway } } });
  await landOn(page, office, ORDER_SUMMARY);
  const { foliounkid, sums } = await seeded(office, 'BK-6');
  await settleRow(page, 'BK-6');
  await chooseTender(page, 'Bank', 'Premium card');
  await payButton(page).click();
  await answer(page, 'Apply');
  await button(page.locator('order-information'), 'Close').click();
  await expect.poll(() => tendered(page)).toBe(sums.baldue);
  await expect(button(settlement(page), 'Save')).toHaveCount(0);

  await addTip(page, '1');
  await button(settlement(page), 'Close').click();
  await answer(page, 'Yes');
  await dialogsClosed(page);
  expect([(await seeded(office, 'BK-6')).sums, await paymentsOf(office, foliounkid)]).toEqual([sums, []]);
});

test('an order that costs nothing is closed by its receipt number', async ({ page, office }) => {
  const { foliounkid, orderdata } = await seeded(office, 'BK-1');
  const free = orderdata.map((line) => ({ ...line, baseprice: 0, totalprice: 0, tax: [] }));
  await office.demo('table/folio', { where: { foliounkid }, set: { orderdata: free } });
  await landOn(page, office, ORDER_SUMMARY);
  await settleRow(page, 'BK-1');
  await payButton(page).click();
  await answer(page, 'Yes');
  await expect(rowOf(page, 'BK-1')).toHaveCount(0);
  expect(await seeded(office, 'BK-1')).toMatchObject({ state: 'settled', paymentdata: [] });
});

test('a new order outlasts what can go wrong with a card, and is paid once', async ({ page, office }) => {
  await page.clock.install();
  await openOrderScreen(page);
  await settleRibs(page);
  const payOnline = async () => {
    await chooseTender(page, 'Bank', 'Pay online');
    await payButton(page).dblclick({ delay: 60 });
  };

  await office.demo('faults', refusal('order/save', { message: 'Not now' }));
  await payOnline();
  await dismissAlert(page, 'Not now');
  await expect(button(settlement(page), 'Payment summary')).toBeVisible();

  await office.demo('faults', refusal('contactless/getpgTranid', { data: 'Gateway closed' }));
  await payOnline();
  await expect(page.getByText('Gateway closed')).toBeVisible();
  const pending = `Pay online ${TOTAL} 6`;
  expect(await ribsOrder(office)).toEqual(['running', pending]);

  // Silence, and then the verdict on another order.
  await openGateway(page);
  const [sale] = await office.demo<{ id: string; foliounkid: string }[]>('table/card_sale');
  const other = { ...sale, id: 'other', foliounkid: (await seeded(office, 'BK-1')).foliounkid };
  await office.demo('table/card_sale', { add: other });
  await office.demo('gateway', { do: 'fail' });
  await expect(verdict(page)).toContainText('Payment failed');
  await answer(page, 'OK');
  const waiting = page.locator('onlinepayment:has(iframe)');
  await expect(waiting).toBeVisible();
  await expect(button(waiting, 'Close')).toHaveCount(0);
  await page.clock.fastForward(60_000);
  await button(waiting, 'Close').click();
  await dismissAlert(page, 'may still come in');
  await expect.poll(() => tendered(page)).toBe(TOTAL);

  // The guest pays, and the notice is lost.
  await openGateway(page);
  await office.demo('gateway', { do: 'pay-silently' });
  await page.clock.fastForward(60_000);
  await button(waiting, 'Close').click();
  await expect(verdict(page)).toContainText('Payment successful');
  await answer(page, 'OK');
  await expect(lines(page)).toHaveCount(0);
  expect(await ribsOrder(office)).toEqual(['settled', pending, pending, `Pay online ${TOTAL} 0`]);
  await expectTickets(office, 'Kitchen', RIBS);
  await expectTickets(office, 'Receipt', 'Pay online');
});

test.describe('in a browser', () => {
  test.use({ platform: 'web' });

  test('a card fails, is paid over a reload, and is refunded by its void @phone', async ({
    page,
    office,
  }) => {
    await landOn(page, office, ORDER_SUMMARY);
    const { foliounkid, sums } = await seeded(office, 'BK-1');
    await settleRow(page, 'BK-1');
    await (await openGateway(page, 'Fail')).click();
    await expect(verdict(page)).toContainText('The card was declined.');
    await answer(page, 'OK');

    await settleRow(page, 'BK-1');
    await tender(page, '5');
    await payButton(page).click();
    await expect(button(settlement(page), 'Save')).toBeVisible();
    await restart(page);
    await dismissAlert(page, 'Cash 5.00: This payment was not recorded');

    await settleRow(page, 'BK-1');
    await tender(page, '20');
    await openGateway(page);
    await office.demo('gateway', { do: 'pay-silently' });
    await restart(page);
    await dismissAlert(page, 'Pay online 20.00: This payment is recorded');

    await settleRow(page, 'BK-1');
    await settlement(page)
      .getByRole('button', { name: /^Payment summary/ })
      .click();
    await button(settlement(page), 'Details').nth(1).click();
    await expect(settlement(page).locator('dl')).toContainText(/Demo card gateway.*Approved/);
    await button(settlement(page), 'Void payment').click();
    await pick(page, 'Wrong amount');
    await button(settlement(page), 'Save').click();
    await expect
      .poll(() => office.demo('table/card_sale'))
      .toMatchObject([{ state: 'failed' }, { state: 'refunded' }]);
    await dialogsClosed(page);

    // All that took less than the 700 ms in which "Pay" ignores a second press.
    await page.waitForTimeout(700);
    await settleRow(page, 'BK-1');
    await addTip(page, '3');
    await payByGateway(page);
    await expect(rowOf(page, 'BK-1')).toHaveCount(0);
    const payments = await paymentsOf(office, foliounkid);
    expect(payments.filter((line) => !line.void)).toMatchObject([
      { amount: expect.closeTo(sums.baldue + 3) },
    ]);
  });
});

test('accounts keep to their PIN and limit; a room is charged once', async ({ page, office }) => {
  await office.demo('table/account', {
    where: { business_name: 'North Pier Tours' },
    set: { business_name: 'North <b>Pier' },
  });
  await landOn(page, office, ORDER_SUMMARY, 'cashier');
  await settleRow(page, 'BK-6');
  await chooseTender(page, 'Credit', 'Rowing Club');
  await page.locator('keypad').waitFor();
  await button(page.locator('keypad'), '1').click();
  await button(page.locator('keypad'), 'Enter').click();
  await expect(page.getByText('Please Enter valid Pin')).toBeVisible();
  await expect(settlement(page).locator('.trail')).toHaveText('Cash');
  await chooseTender(page, 'Credit', 'North <b>Pier');
  await payButton(page).click();
  await page.getByRole('button', { name: 'Only pay' }).click();
  await dismissAlert(page, 'North <b>Pier');
  await chooseTender(page, 'Credit', 'Harbour Law');
  await addTip(page, '3');
  await expect(settlement(page).locator('.trail')).toContainText('Harbour Law');
  await payOnAccount(page);
  await expect(rowOf(page, 'BK-6')).toHaveCount(0);

  const { foliounkid, sums } = await seeded(office, 'BK-2');
  const charges = () => office.demo(`table/hotel_charge?foliounkid=${foliounkid}`);
  await settleRow(page, 'BK-2');
  await office.demo('faults', refusal('pms:chargepost', { statusCode: 400, message: 'No credit on 101' }));
  await postToRoom(page);
  await dismissAlert(page, 'No credit on 101');
  await office.demo('faults', { path: 'pms:chargepost', kind: 'lose-request' });
  await postToRoom(page);
  await dismissAlert(page, "Check the guest's bill");
  expect(await charges()).toEqual([]);
  await office.demo('faults', { path: 'pms:chargepost', kind: 'lose-reply' });
  await payToRoom(page);
  await expect(rowOf(page, 'BK-2')).toHaveCount(0);
  expect(await charges()).toMatchObject([{ room: '101', amount: sums.baldue }]);
  const description =
    /^F-7101\|101\|F-7101\|Double\|With breakfast\|R-3301\|Nora Whitlock\|Brindlecove Hotel/;
  expect(await paymentsOf(office, foliounkid)).toMatchObject([
    { description: expect.stringMatching(description) },
  ]);
});

test('a new order whose posting got no answer is finished after a reload', async ({ page, office }) => {
  await openOrderScreen(page);
  await settleRibs(page);
  const charges = () => office.demo('table/hotel_charge?room=101');
  // The charge arrives, and its answer is held back.
  await page.route(/pms_request/, (route) =>
    route.request().postData()?.includes('chargepost') ? route.fetch() : route.continue(),
  );
  await postToRoom(page);
  await expect.poll(charges).toHaveLength(1);
  await restart(page);
  await page.unrouteAll();
  await dismissAlert(page, 'This payment is recorded');
  await expect(lines(page)).toHaveCount(0);
  await expectTickets(office, 'Kitchen', RIBS);
  expect(await ribsOrder(office)).toEqual(['settled', `Brindlecove Hotel ${TOTAL} 0`]);
  expect(await charges()).toHaveLength(1);
});

test('each payment is charged to the hotel with its share, and the fiscal printer gets the sale', async ({
  page,
  office,
}) => {
  await keepAccountsAtHotel(office);
  await switchOnFiscalPrinter(office);
  await openOrderScreen(page);
  await settleRibs(page);
  await tender(page, '10');
  await payButton(page).click();
  await payCash(page, { amount: '20' });

  await expect
    .poll(() => office.demo('table/fiscal_journal'))
    .toMatchObject([
      {
        command: { CommandId: 14, TotalAmount: TOTAL, PayRows: { Row: [{ Amount: 10 }, { Amount: 12.38 }] } },
      },
    ]);
  expect(await office.demo('table/hotel_charge?kind=accountcharge')).toMatchObject([
    { amount: 10 },
    { amount: 12.38 },
  ]);
  expect(await office.demo('table/hotel_charge?kind=accountpayment')).toMatchObject([
    { amount: 10 },
    { amount: 12.38 },
  ]);
  await expect.poll(async () => JSON.stringify(await foliosWith(office, RIBS))).toContain('ControlCode');
  await expectTickets(office, 'Receipt', 'CC-');

  // The printer is off for a moment. Only who looks at it knows whether its receipt came out.
  await page.route(/:3041/, (route) => route.abort());
  await dialogsClosed(page);
  await settleRibs(page);
  await payButton(page).click();
  const question = page.getByText('Has its receipt come out?');
  await expect(question).toBeVisible();
  await restart(page);
  await expect(question).toBeVisible();
  await page.unroute(/:3041/);
  await button(page.locator('ion-toast'), 'No').tap();
  await expect(question).toHaveCount(0);
  await expect
    .poll(() => office.demo('table/tax_sale'))
    .toMatchObject([{ amount: TOTAL }, { amount: TOTAL }]);
});

test('a card that is paid as the session ends, or as the line goes, gets its receipt afterwards', async ({
  page,
  office,
}) => {
  await page.clock.install();
  await openOrderScreen(page);
  await firstSync(page);
  await settleRibs(page);
  await openGateway(page);
  await office.demo('play', { as: 'token', do: 'end' });
  await page.clock.fastForward(SYNC_PERIOD);
  await expect(page.locator('page-login').last()).toBeVisible();
  await office.demo('gateway', { do: 'pay-silently' });
  await openOrderScreen(page);
  await dismissAlert(page, 'This payment is recorded');
  await expectTickets(office, 'Receipt', 'Pay online');

  await settleRibs(page);
  await openGateway(page);
  await cutLine(page);
  await office.demo('gateway', { do: 'pay-silently' });
  await restart(page);
  await dismissAlert(page, 'not known whether this payment went through');
  await mendLine(page);
  await dismissAlert(page, 'This payment is recorded');
  await expectTickets(office, 'Receipt', 'Pay online', 'Pay online');

  // The guest takes his time.
  await settleRibs(page);
  await openGateway(page);
  await restart(page);
  await dismissAlert(page, 'may still come in');
  await office.demo('gateway', { do: 'pay-silently' });
  await page.clock.fastForward(60_000);
  await dismissAlert(page, 'This payment is recorded');
  await expectTickets(office, 'Receipt', 'Pay online', 'Pay online', 'Pay online');
});

test('cash for a paid dish is given back and booked once, though a reload cuts the save off @phone', async ({
  page,
  office,
}) => {
  await openOrderScreen(page);
  await tapItem(page, 'Starters', 'Garlic bread');
  await settleRibs(page);
  await payCash(page);
  await press(page, 'Close');
  await openFromMenu(page, 'Order summary');
  await page.getByRole('tab', { name: /^Settled/ }).click();
  await summaryRows(page).first().getByRole('checkbox').click();
  await button(summary(page).locator('.actions'), 'Recall').click();

  await showPane(page, 'order');
  await button(line(page, 'Garlic bread'), 'Remove').click();
  await answer(page, 'Void');
  await page.getByRole('option').first().click();
  await press(page, 'Save');
  await expect(dialog(page)).toContainText('5.05 back in cash: why?');
  await killDuring(page, office, isSave, () => pick(page, 'Wrong amount'));
  await expectFirstPage(page);
  await press(page, 'Save');
  await dismissAlert(page, 'Give this back in cash');
  expect(await ribsOrder(office)).toEqual(['settled', 'Cash 27.43 1', `Cash ${TOTAL} 0`]);
  await expectTickets(office, 'Receipt', /Cash\s+27\.43/, /^(?!.*copy).*Cash\s+22\.38/is);
});

test("the hotel's, the tax office's and the guest's share in a payment outlast a reload", async ({
  page,
  office,
}) => {
  await keepAccountsAtHotel(office);
  await switchOnFiscalPrinter(office);
  await openOrderScreen(page);
  await settleRibs(page);
  await openGateway(page);
  await office.demo('gateway', { do: 'pay-silently' });
  await restart(page);
  await dismissAlert(page, 'This payment is recorded');
  await expectTickets(office, 'Receipt', 'CC-');

  await settleRibs(page);
  const pay = await openGateway(page);
  const isCharge = (body: string) => body.includes('accountcharge');
  await killDuring(page, office, isCharge, () => pay.click());
  await expectFirstPage(page);
  await dismissAlert(page, "check the hotel's books");
  await expectTickets(office, 'Receipt', 'CC-', 'CC-');

  await tapItem(page, 'Mains', RIBS);
  const pressQuickPay = () => button(orderSide(page), `Quick pay ${TOTAL}`).click();
  await killDuring(page, office, isCharge, pressQuickPay);
  await expectFirstPage(page);
  await pressQuickPay();
  await dismissAlert(page, "check the hotel's books");
  await pressQuickPay();
  await expectTickets(office, 'Receipt', 'CC-', 'CC-', 'CC-');
  expect(await office.demo('table/hotel_charge?kind=accountcharge')).toHaveLength(3);
});

test('a hotel that keeps the accounts is charged once for each payment, however it is taken', async ({
  page,
  office,
}) => {
  await keepAccountsAtHotel(office);
  const dueOn = async (number: string) => (await seeded(office, number)).sums.baldue;
  const expectCharges = (...amounts: number[]) =>
    expect
      .poll(async () =>
        (await office.demo<{ amount: number; voided: boolean }[]>('table/hotel_charge?kind=accountcharge'))
          .filter(({ voided }) => !voided)
          .map(({ amount }) => amount)
          .sort((a, b) => a - b),
      )
      .toEqual(amounts.sort((a, b) => a - b));
  const [first, second, third, fourth] = await Promise.all(['BK-1', 'BK-2', 'BK-3', 'BK-6'].map(dueOn));
  await landOn(page, office, ORDER_SUMMARY);

  await settleRow(page, 'BK-1');
  await office.demo('faults', refusal('order/save', { message: 'Not now' }));
  await payOnAccount(page);
  await dismissAlert(page, 'Not now');
  await expectCharges();
  await settleRow(page, 'BK-1');
  await payCash(page);
  await expect(rowOf(page, 'BK-1')).toHaveCount(0);
  await expectCharges(first);

  for (const number of ['BK-2', 'BK-3']) await rowOf(page, number).getByRole('checkbox').click();
  await button(summary(page), 'Settle').click();
  const bulk = page.locator('bulk-settlement');
  await button(bulk, 'Credit').click();
  await pick(page, 'Harbour Law');
  await expectNotice(page, 'The orders are settled.', () => bulk.locator('ion-button.pay').click());
  await expectCharges(first, second, third);

  await settleRow(page, 'BK-6');
  await tender(page, '5');
  await payButton(page).click();
  await payByGateway(page);
  await expectCharges(first, second, third, 5, Number((fourth - 5).toFixed(2)));
});

const BY_DEFAULT: [shortcode: string, pay: (page: Page) => Promise<void>, paid: string][] = [
  [
    'GATE',
    async (page) => {
      await expect(settlement(page).locator('.trail')).toContainText('Pay online');
      await payButton(page).click();
      await page.frameLocator('onlinepayment iframe').getByRole('button', { name: 'Pay' }).click();
      await expect(verdict(page)).toContainText('Payment successful');
    },
    `Pay online ${TOTAL} 0`,
  ],
  [
    'ACCT',
    async (page) => {
      await pick(page, 'Harbour Law');
      await payButton(page).click();
      await answer(page, 'Only pay');
    },
    `Harbour Law ${TOTAL} 0`,
  ],
];
for (const [shortcode, pay, paid] of BY_DEFAULT) {
  test(`Quick pay leaves ${shortcode} as the default tender to the settlement`, async ({ page, office }) => {
    const [{ linkmasterunkid: paymentmethod }] = await office.demo<{ linkmasterunkid: string }[]>(
      `table/payment_type?shortcode=${shortcode}`,
    );
    const takeaway = { paymentmethod, paymenttype: '5' };
    await office.demo('table/outlet', { set: { outletconfiglist: { takeaway } } });
    await openOrderScreen(page);
    await tapItem(page, 'Mains', RIBS);
    await orderSide(page)
      .getByRole('button', { name: /^Quick pay/ })
      .click();
    await expect(settlement(page)).toBeVisible();
    await pay(page);
    await expect.poll(() => ribsOrder(office)).toEqual(['settled', paid]);
  });
}

test('several orders are paid at once, and none twice when the answers are lost @phone', async ({
  page,
  office,
}) => {
  const numbers = ['BK-1', 'BK-2', 'BK-3'];
  const before = await Promise.all(numbers.map((number) => seeded(office, number)));
  await landOn(page, office, ORDER_SUMMARY);
  const settleAll = async () => {
    for (const number of numbers) await rowOf(page, number).getByRole('checkbox').click();
    await button(summary(page), 'Settle').click();
  };
  await settleAll();
  const bulk = page.locator('bulk-settlement');
  const pay = bulk.locator('ion-button.pay');
  await expect(pay).toContainText(before.reduce((sum, { sums }) => sum + sums.baldue, 0).toFixed(2));
  await button(bulk, 'Credit').click();
  await pick(page, 'North Pier Tours');
  await pay.click();
  await answer(page, 'No');
  await button(bulk, 'Cash').click();
  await pick(page, 'Cash');

  const paidElsewhere = { status: 'success', data: [before[2].foliounkid] };
  await office.demo('faults', { path: 'order/getpostedpayment', kind: 'reply', reply: paidElsewhere });
  await pay.click();
  await expect(page.getByText('Another terminal has taken a payment')).toBeVisible();
  await expect(pay).toContainText((before[0].sums.baldue + before[1].sums.baldue).toFixed(2));
  await office.demo('faults', refusal('order/saveall', { message: 'Not now' }));
  await pay.click();
  await expect(page.getByText('Something went wrong. Not now')).toBeVisible();
  // What is due may have changed, so the list is read again.
  await button(bulk, 'Close').click();
  await expect(summary(page)).toContainText('0 selected');
  await settleAll();
  await office.demo('faults', { path: 'order/saveall', kind: 'lose-reply' });
  const payTwice = () => pay.dblclick({ delay: 60 });
  await expectNotice(page, 'The orders are settled.', payTwice, { timeout: 30_000 });
  await expect(rowOf(page, 'BK-1')).toHaveCount(0);
  await expect.poll(() => drawerOpenings(office)).toBe(1);
  for (const { foliounkid, sums } of before) {
    const payments = await paymentsOf(office, foliounkid);
    expect(payments).toMatchObject([{ paymentmethod: 'Cash', amount: sums.baldue }]);
  }
});

test("the gateway's host page reports its own frame to the relay, and nobody else", async ({ page }) => {
  const id = '7&"><b>';
  const told: unknown[] = [];
  await page.addInitScript(() => {
    const paymentPageAddresses = {
      secondLiveGateway: '/second',
      stagingRelay: 'ws://localhost/staging',
      deepLink: '#back',
    };
    Object.assign(globalThis, { paymentPageAddresses, close: () => undefined });
  });
  await page.routeWebSocket(/staging$/, (relay) =>
    relay.onMessage((text) => told.push(JSON.parse(String(text)))),
  );
  const body = `<button onclick="parent.postMessage({ status: 'SUCCESS' }, '*')">Pay</button>`;
  await page.route(/\/second\?/, (route) => route.fulfill({ contentType: 'text/html', body }));
  const query = {
    cmnpgtransactionid: id,
    mode: btoa('Staging'),
    pg_name: btoa('Razorpay'),
    pltfm: btoa('ios'),
  };
  await page.goto(`/pgservice.html?${new URLSearchParams(query)}`);

  const frame = page.locator('iframe');
  await expect(frame).toHaveAttribute(
    'src',
    '/second?cmnpgtransactionid=7%26%22%3E%3Cb%3E&product=zQ&operation_type=sale',
  );
  await page.evaluate(() => postMessage('forged', '*'));
  await frame.contentFrame().getByText('Pay').click();
  await expect(page).toHaveURL(/#back$/);
  await expect(page.getByRole('button', { name: /redirect to the app/ })).toBeVisible();
  const data = { cmnpgtransactionid: id, app: 'cmnpg' };
  await expect
    .poll(() => told)
    .toEqual([
      { event: 'cmnpg_reg', data },
      { event: 'cmnpg_res', data: { ...data, pgdata: '{"status":"SUCCESS"}' } },
    ]);
});
