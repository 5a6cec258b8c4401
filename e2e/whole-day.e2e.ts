import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { actOn, askForSeats, onFloor, panel, seat, table, tapTable } from './floor-steps.ts';
import * as inv from './inventory-steps.ts';
import { cutLine, mendLine } from './network-steps.ts';
import {
  alertCard,
  expectHeard,
  openAlerts,
  orderByPhone,
  play,
  registeredAt,
  takePhone,
} from './online-steps.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  type Folio,
  foliosWith,
  NO_HISTORY,
  pick,
  press,
  quickPay,
  recall,
  save,
  shownTotal,
  strip,
  tapItem,
  typeOnKeypad,
} from './order-steps.ts';
import { ticketsOf } from './print-steps.ts';
import { openReport } from './report-steps.ts';
import {
  addTip,
  chooseCurrency,
  chooseTender,
  payButton,
  payByGateway,
  payCash,
  payOnAccount,
  payToRoom,
  type Payment,
  postToRoom,
  settlement,
  tender,
} from './settlement-steps.ts';
import {
  beginDayClose,
  closing,
  confirmCount,
  countNotes,
  dayCloseSteps,
  figure,
  finishDayClose,
  lastShift,
  moveCash,
  onLoginPage,
  openShift,
  shiftPage,
  shiftSummary,
  startShift,
  toldOfDayClose,
} from './shift-steps.ts';
import { button, dismissAlert, field, pickDay, setFirstPage, signIn, submitLogin } from './steps.ts';
import { openFromMenu, summary, summaryRows } from './summary-steps.ts';

// A restaurant's day. Carlos has the till and its drawer, Maya walks through the dining room with a tablet, and Alex
// sits in the office. What they sell is worked out here, from the menu's prices; in the evening, everything that the
// system prints, lists, counts and reports has to say the same.

const [BREAD, PRAWNS, RIBS, CHEESECAKE] = ['Garlic bread', 'Garlic prawns', 'Barbecue ribs', 'Cheesecake'];
const PRICES: Record<string, number> = { [BREAD]: 4.5, [PRAWNS]: 11, [RIBS]: 19.5, [CHEESECAKE]: 7 };
const WINE = 'Table wine, bottle';

/** Food is taxed at 10 %, and a levy of 2 % comes on top of both. */
const TAXED = 1.1 * 1.02;
/** Of the price before taxes, for guests at a table. */
const SERVICE = 0.05;
const PACKING = 0.5;

interface Bill {
  dishes: string[];
  total: string;
  /** By the tender's name. */
  paid: Record<string, string>;
}

const money = (amount: number) => amount.toFixed(2);
const sumOf = (amounts: (string | number)[]) => amounts.reduce<number>((sum, one) => sum + Number(one), 0);
const priceOf = (dishes: string[], factor: number, charge = 0) =>
  Number(money(sumOf(dishes.map((dish) => PRICES[dish])) * factor + charge));

/** What is left after the other tenders is paid with the last one. */
function bill(dishes: string[], total: number, last: string, others: Record<string, number> = {}): Bill {
  const paid = { ...others, [last]: total - sumOf(Object.values(others)) };
  const inWords = Object.entries(paid).map(([name, amount]) => [name, money(amount)]);
  return {
    dishes: [...dishes].sort(),
    total: money(total),
    paid: Object.fromEntries(inWords) as Bill['paid'],
  };
}

const takenBy = (bills: Bill[], tenderName: string) => sumOf(bills.map(({ paid }) => paid[tenderName] ?? 0));

test.use({ officeOptions: [...NO_HISTORY, '--guest-orders'] });

/** Nobody has ordered yet, and the restaurant is on a marketplace. */
async function openHouse(office: BackOffice): Promise<void> {
  for (const name of ['folio', 'queue']) await office.demo(`table/${name}`, {}, 'DELETE');
  const where = { outlet_name: 'Brindlecove Kitchen' };
  const [{ outletunkid: outlet }] = await office.demo<{ outletunkid: string }[]>('table/outlet');
  const delivery = { online_printkotonconfirm: '1' };
  await office.demo('table/outlet', {
    where,
    set: { morvel_ref_id: 'kitchen', outletconfiglist: { delivery } },
  });
  await office.demo('table/portal', { add: { outlet, food_portal: 'Zomato', outlet_delivery_status: 1 } });
  await askForSeats(office);
  for (const username of ['cashier', 'manager']) await setFirstPage(office, username, '1');
  await setFirstPage(office, 'admin', '0');
}

/** On the order screen of a table: each guest's seat and dish. */
async function order(page: Page, ...dishes: [seatNumber: string, ...path: string[]][]): Promise<void> {
  for (const [seatNumber, ...path] of dishes) {
    await tapItem(page, ...path);
    await expect(button(dialog(page), 'Finish')).toBeVisible();
    await typeOnKeypad(page, seatNumber);
    await dialogsClosed(page);
  }
  await press(page, 'Save');
  await onFloor(page);
}

async function settleNext(page: Page, name: string): Promise<void> {
  await actOn(page, name, 'Settle');
  await expect(settlement(page)).toBeVisible();
}

/** Every settled order of the back office, as a bill. */
async function billsOf(office: BackOffice): Promise<Bill[]> {
  const folios = await office.demo<(Folio & { paymentdata: Payment[] })[]>('table/folio?state=settled');
  return folios.map(({ orderdata, sums, paymentdata }) => ({
    dishes: orderdata
      .flatMap(({ product_name, quantity }) => Array<string>(quantity).fill(product_name))
      .sort(),
    total: money(sums.finalTotal),
    paid: Object.fromEntries(paymentdata.map(({ paymentmethod, amount }) => [paymentmethod, money(amount)])),
  }));
}

/** Every dish that the kitchen was told to cook, as often as it was. */
async function cooked(office: BackOffice): Promise<string[]> {
  const orders = (await ticketsOf(office, 'Kitchen')).filter((ticket) => !ticket.includes('Table moved'));
  return orders
    .flatMap((ticket) => [...ticket.matchAll(/^(\d+) (\D+)$/gm)])
    .flatMap(([, quantity, dish]) => Array<string>(Number(quantity)).fill(dish))
    .sort();
}

test('a day, from the first shift to the day close', async ({ page: till, openBrowser, office }) => {
  test.setTimeout(600_000);
  const [tablet, desk] = [await openBrowser({ platform: 'electron' }), await openBrowser()];
  const bills: Bill[] = [];

  await test.step('morning: Carlos counts 100 into the drawer, the others sign in', async () => {
    await openHouse(office);
    await Promise.all([
      startShift(till, '100'),
      signIn(tablet, 'manager', { outlet: 'Kitchen', terminal: 'Floor tablet' }),
      signIn(desk, 'admin', { outlet: 'Kitchen' }),
      ...(['hub', 'relay'] as const).map((server) => registeredAt(tablet, server)),
    ]);
  });

  await test.step('noon: Maya seats four at table 5, and the kitchen gets their order', async () => {
    await seat(tablet, '5');
    await order(tablet, ['1', BREAD], ['2', PRAWNS], ['3', 'Mains', RIBS], ['4', RIBS]);
    await expect.poll(() => cooked(office)).toEqual([RIBS, RIBS, BREAD, PRAWNS]);
    await expect(table(till, '5')).toContainText('1 Running');
  });

  await test.step('a marketplace order rings, and is accepted', async () => {
    await play(office, 'marketplace', 'order', { name: 'Hannah', items: [{ name: BREAD, quantity: 2 }] });
    await openAlerts(tablet);
    await button(alertCard(tablet, 'Hannah'), 'Accept').tap();
    await answer(tablet, 'Continue');
    await dialogsClosed(tablet);
    bills.push(bill([BREAD, BREAD], priceOf([BREAD, BREAD], TAXED), 'Card'));
  });

  await test.step('a guest at table 2 orders with her own phone', async () => {
    const phone = await takePhone(tablet);
    await orderByPhone(phone, 'Table 2', PRAWNS);
    await openAlerts(tablet);
    await button(alertCard(tablet, 'table 2'), 'Accept').tap();
    await expectHeard(phone, 'accepted');
    await expect(table(tablet, '2')).toContainText('1 Running');
  });

  await test.step('the till is cut off, and goes on: it changes, takes, and settles orders', async () => {
    await actOn(till, '5', 'Recall');
    await dialogsClosed(till);
    await cutLine(till);
    await order(till, ['1', 'Desserts', CHEESECAKE]);
    await seat(till, '8');
    await order(till, ['1', BREAD]);

    await openFromMenu(till, 'Take away');
    await tapItem(till, 'Mains', RIBS);
    await save(till);
    await recall(till, await strip(till).locator('button').first().innerText());
    await tapItem(till, 'Starters', BREAD);
    await quickPay(till);
    await press(till, 'Close');
    await openFromMenu(till, 'Dine-in');
    bills.push(bill([RIBS, BREAD], priceOf([RIBS, BREAD], TAXED, PACKING), 'Cash'));
    expect(await billsOf(office)).toHaveLength(1);
  });

  await test.step('the line is back: everything goes up once, and the tablet sees it', async () => {
    await mendLine(till);
    await expect(table(tablet, '8')).toContainText('1 Running', { timeout: 30_000 });
    await expect.poll(() => billsOf(office)).toEqual(bills);
    await expect.poll(() => office.demo('table/folio')).toHaveLength(5);
    await expect.poll(() => foliosWith(office, CHEESECAKE)).toHaveLength(1);
  });

  await test.step('afternoon: table 5 splits its bill by seat, and pays in four ways', async () => {
    await actOn(tablet, '5', 'Split');
    await pick(tablet, 'Split by seat');
    await button(tablet.getByRole('alertdialog'), 'Split').tap();
    await button(tablet.locator('division-editor > .actions'), 'Save').tap();
    await expect(table(till, '5')).toContainText('4 Running');
    const [first, second, third] = [[BREAD, CHEESECAKE], [PRAWNS], [RIBS]];
    const atTable = (dishes: string[], more = 0) => priceOf(dishes, TAXED + SERVICE, more);

    await settleNext(till, '5');
    await payCash(till, { amount: '50' });
    bills.push(bill(first, atTable(first), 'Cash'));
    await onFloor(till);

    await settleNext(till, '5');
    await addTip(till, '2');
    await payByGateway(till);
    bills.push(bill(second, atTable(second, 2), 'Pay online'));
    await onFloor(till);

    await settleNext(till, '5');
    await payOnAccount(till, 'Harbour Law');
    bills.push(bill(third, atTable(third), 'Harbour Law'));
    await onFloor(till);

    // This card costs the guest 2 % of what it pays.
    await settleNext(till, '5');
    await chooseTender(till, 'Bank', 'Premium card');
    await tender(till, '10');
    await payButton(till).click();
    await answer(till, 'Apply');
    await payCash(till);
    bills.push(bill(third, atTable(third, 0.2), 'Cash', { 'Premium card': 10.2 }));
    await onFloor(till);
  });

  await test.step('table 8 joins table 2, and the service charge is on all of it', async () => {
    await actOn(tablet, '8', 'Transfer');
    await pick(tablet, 'Transfer order');
    await tablet.getByRole('option', { name: /^2 Guests: \d/ }).tap();
    for (const terminal of [tablet, till]) await expect(table(terminal, '2')).toContainText('2 Running');
    await tapTable(tablet, '2');
    await panel(tablet).getByRole('checkbox', { name: 'Select all' }).tap();
    await button(panel(tablet), 'Merge').tap();
    await button(tablet.getByRole('alertdialog'), 'Merge').tap();
    await tablet.getByRole('option').first().tap();
    await expect(table(till, '2')).toContainText('1 Running');
    await settleNext(till, '2');
    await payCash(till);
    await onFloor(till);
    bills.push(bill([BREAD, PRAWNS], priceOf([BREAD, PRAWNS], TAXED + SERVICE), 'Cash'));
  });

  const expected = 100 + takenBy(bills, 'Cash') - 12.5;
  await test.step('evening: Carlos buys ice from the drawer, counts it, and ends his shift', async () => {
    await openShift(till);
    await moveCash(till, 'Pay out', '12.50', 'Ice');
    await expect(figure(shiftPage(till), 'Expected amount')).toHaveText(money(expected));
    await button(shiftPage(till), 'End shift').click();
    await countNotes(till, { 50: 3, 5: 1 });
    const difference = money(expected - 155);
    await expect(closing(till).locator('tfoot td')).toHaveText([
      '',
      '155.00',
      '',
      money(expected),
      new RegExp(difference),
    ]);
    await confirmCount(till);
    await button(shiftSummary(till), 'Log out').click();
    await onLoginPage(till);
  });

  await test.step('Alex receives 24 bottles of wine, and counts the cellar', async () => {
    const before = await inv.stockOnHand(office, WINE, 'Brindlecove Kitchen');
    await inv.openRegister(desk, 'Goods receipt');
    await inv.newDocument(desk);
    await inv.pick(desk, 'Vendor', 'Harbour Beverages');
    await field(desk, 'Vendor invoice').fill('88301');
    await inv.addLines(desk, [WINE]);
    await inv.type(desk, WINE, { Quantity: '24' });
    await inv.save(desk);

    await inv.openRegister(desk, 'Physical stock');
    await inv.newDocument(desk);
    await inv.pick(desk, 'Stock type', 'Closing Stock');
    await inv.addLines(desk, [WINE]);
    await expect(inv.cell(desk, WINE, 'Closing Stock')).toHaveText(`${money(before + 24)} piece`);
    await inv.type(desk, WINE, { 'Physical Stock': '46' });
    await inv.save(desk);
    await inv.show(desk, 'PS-');
    await inv.act(desk, 'Process');
    await expect(inv.rows(desk, 'PS-')).toContainText('Processed');
  });

  await test.step('Alex closes the day, of which the tablet is told', async () => {
    await beginDayClose(desk);
    await toldOfDayClose(tablet);
    await button(dayCloseSteps(desk), 'Next').click();
    await expect(dayCloseSteps(desk).locator('.counts')).toContainText(/7\s*Total orders/);
    await finishDayClose(desk);
  });

  // The next working day has begun. What does everybody say of this one?
  const total = sumOf(bills.map((one) => one.total));

  await test.step('orders and tickets agree: each dish was cooked once, each bill printed once', async () => {
    expect(await billsOf(office)).toEqual(bills);
    expect(await office.demo('table/folio?state=running')).toEqual([]);
    expect(await cooked(office)).toEqual(bills.flatMap(({ dishes }) => dishes).sort());
    const receipts = (await ticketsOf(office, 'Receipt')).map((text) => /Total \$ (\S+)/.exec(text)?.[1]);
    // The marketplace's guest has paid there.
    expect(receipts).toEqual(bills.slice(1).map((one) => one.total));
  });

  await test.step('drawer and cellar agree', async () => {
    expect((await lastShift(office)).closing).toMatchObject({ expected, counted: 155 });
    expect(await inv.stockOnHand(office, WINE, 'Brindlecove Kitchen')).toBe(46);
  });

  await test.step('the order summary agrees; what was split or merged counts as voided', async () => {
    await signIn(desk, 'admin', { outlet: 'Kitchen' });
    await pickDay(desk, 0);
    await desk.getByRole('tab', { name: /^Settled/ }).click();
    await expect(summary(desk).getByRole('tab')).toHaveText(['All 10', 'Running 0', 'Settled 7', 'Voided 3']);
    const listed = async () =>
      (await summaryRows(desk).allInnerTexts()).map((row) => /\d+\.\d\d\b/.exec(row)?.[0]).sort();
    await expect.poll(listed).toEqual(bills.map((one) => one.total).sort());
  });

  await test.step('the dashboard agrees', async () => {
    await openFromMenu(desk, 'Dashboard');
    const sales = desk.getByRole('button', { name: /^Total sales/ });
    await expect(sales).toBeVisible();
    await pickDay(desk, 0);
    await expect(sales).toContainText(money(total));
    const cards = sumOf(['Card', 'Pay online', 'Premium card'].map((name) => takenBy(bills, name)));
    const amounts = [total, takenBy(bills, 'Cash'), cards, takenBy(bills, 'Harbour Law')].map(money);
    await expect(desk.getByRole('group', { name: 'Payment summary' })).toHaveText(
      new RegExp(amounts.join('.*'), 's'),
    );
  });

  await test.step('the ledger agrees', async () => {
    await openFromMenu(desk, 'Account lookup');
    const account = desk.locator('page-account-lookup tbody tr').filter({ hasText: 'Harbour Law' });
    await expect(account).toContainText(money(takenBy(bills, 'Harbour Law')));
  });

  await test.step('the day report agrees', async () => {
    await openFromMenu(desk, 'Reports');
    await openReport(desk, 'The day');
    const report = await inv.printed(desk, () => button(desk, 'Show report').click());
    const rows = report.split('\n').map((row) => row.split('\t'));
    const figureOf = (name: string) => rows.find(([caption]) => caption === name)?.at(-1);
    const figures = { Total: total, Paid: total, Due: 0, Tips: 2 };
    for (const [name, amount] of Object.entries(figures)) expect(figureOf(name), name).toBe(money(amount));
    for (const name of new Set(bills.flatMap(({ paid }) => Object.keys(paid))))
      expect(figureOf(name), name).toBe(money(takenBy(bills, name)));
    expect(figureOf('Orders')).toBe(`${bills.length}`);
  });
});

test('a day in a currency without coins, whose shift a manager ends, and a hotel that refuses once', async ({
  page: till,
  other: manager,
  office,
}) => {
  test.setTimeout(400_000);
  const [RIBS_PRICE, EURO] = [1950, 160];
  /** Rounded, as there is no smaller coin. */
  const total = Math.round(RIBS_PRICE * TAXED + PACKING);

  await test.step('the house counts in yen, and also takes euros', async () => {
    await openHouse(office);
    await setFirstPage(office, 'cashier', '2');
    await office.demo('table/company', {
      set: { RoundOffType: '1', cur_digitsafterdecimal: '0', cur_sign: '¥' },
    });
    await office.demo('table/currency', {
      where: { sign: '$' },
      set: { sign: '¥', digitsafterdecimal: '0' },
    });
    await office.demo('table/currency', {
      where: { sign: '₹' },
      set: { sign: '€', exchangerate1: '1', exchangerate2: String(EURO) },
    });
    await office.demo('table/product', { where: { product_name: RIBS }, set: { price: String(RIBS_PRICE) } });
    await submitLogin(till, 'cashier');
    await field(till, '¥').fill('10000', { timeout: 30_000 });
    await button(till, 'Start new shift').click();
    await expect(till.locator('order-area')).toBeVisible({ timeout: 30_000 });
  });

  const settleRibs = async () => {
    await tapItem(till, 'Mains', RIBS);
    await expect.poll(() => shownTotal(till)).toBe(total);
    await press(till, 'Settle');
    await expect(settlement(till)).toBeVisible();
  };

  await test.step('60 cents pay 60 cents; the rest is paid in yen, with change', async () => {
    await settleRibs();
    await chooseTender(till, 'Cash');
    await chooseCurrency(till, '€');
    await expect(payButton(till)).toContainText((total / EURO).toFixed(2));
    await tender(till, '0.60');
    await payButton(till).click();
    await expect(payButton(till)).toContainText(String(total - 0.6 * EURO));
    await payCash(till, { amount: '3000' });
  });

  await test.step('the hotel refuses a room once, and then takes it', async () => {
    await settleRibs();
    const reply = { statusCode: 400, message: 'No credit on 101' };
    await office.demo('faults', { path: 'pms:chargepost', kind: 'reply', reply });
    await postToRoom(till);
    await dismissAlert(till, 'No credit on 101');
    await payToRoom(till);
  });

  await test.step('a guest pays on account, and Carlos goes home without a word', async () => {
    await settleRibs();
    await payOnAccount(till, 'Harbour Law');
    await expect.poll(() => ticketsOf(office, 'Receipt')).toHaveLength(3);
    await till.goto('about:blank');
  });

  const cash = 10_000 + total;
  await test.step('Maya counts his drawer, ends his shift, and closes the day', async () => {
    await signIn(manager, 'manager', { outlet: 'Kitchen' });
    await openFromMenu(manager, 'Shift manager');
    const row = manager.locator('page-shift-manager tbody tr').filter({ hasText: 'Carlos' });
    await expect(async () => {
      await manager.getByRole('tab', { name: 'Running shifts' }).click();
      await expect(row).toContainText('Logged Out', { timeout: 2000 });
    }).toPass();
    await button(row, 'End shift').click();
    const inYen = cash - 0.6 * EURO;
    await field(closing(manager), '¥').fill(String(inYen));
    await field(closing(manager), '€').fill('0.60');
    await expect(closing(manager).locator('tfoot td')).toHaveText(['', `${cash}`, '', `${cash}`, '0']);
    await confirmCount(manager);
    await button(shiftSummary(manager), 'Close').last().click();
    // His till takes no money after that.
    await till.goto('/');
    await onLoginPage(till);
    await beginDayClose(manager);
    await expect(dayCloseSteps(manager).locator('.counts')).toContainText(/3\s*Total orders/);
    await finishDayClose(manager);
  });

  await test.step('drawer, paper, ledger, hotel and back office agree', async () => {
    const folios = await office.demo<(Folio & { paymentdata: Payment[] })[]>('table/folio?state=settled');
    expect(folios.map(({ sums }) => sums.finalTotal)).toEqual([total, total, total]);
    expect(folios.map(({ paymentdata }) => sumOf(paymentdata.map(({ amount }) => amount)))).toEqual(
      folios.map(() => total),
    );
    expect((await lastShift(office)).closing).toMatchObject({ expected: cash, counted: cash, variance: 0 });
    const receipts = (await ticketsOf(office, 'Receipt')).map((text) => /Total ¥ (\S+)/.exec(text)?.[1]);
    expect(receipts).toEqual(folios.map(() => total.toLocaleString('en')));
    expect(await office.demo('table/hotel_charge')).toMatchObject([
      { room: '101', amount: total, voided: false },
    ]);
    await signIn(manager, 'manager', { outlet: 'Kitchen' });
    await openFromMenu(manager, 'Account lookup');
    const account = manager.locator('page-account-lookup tbody tr').filter({ hasText: 'Harbour Law' });
    await expect(account).toContainText(String(total));
  });
});
