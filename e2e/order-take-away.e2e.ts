import type { Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { setNetwork } from './network-steps.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  type Folio,
  foliosWith,
  line,
  lines,
  NO_HISTORY,
  openOrderScreen,
  orderSide,
  pick,
  press,
  quickPay,
  recall,
  save,
  shownTotal,
  showPane,
  strip,
  tapItem,
  typeOnKeypad,
} from './order-steps.ts';
import { button } from './steps.ts';

test.use({ officeOptions: NO_HISTORY });

const CHICKEN = 'Grilled chicken with sides';
const CATCH = 'Catch of the day';
const SALAD_BAR = 'Salad bar, by the kilo';
const RIBS = 'Barbecue ribs';

async function takeOrder(page: Page): Promise<void> {
  await tapItem(page, 'Salads', SALAD_BAR);
  await typeOnKeypad(page, '0.45');
  await tapItem(page, 'Mains', CHICKEN);
  await answer(page, 'Truffle mash');
  await answer(page, 'Save');
  await dialogsClosed(page);
  await tapItem(page, RIBS);
  await tapItem(page, 'From the sea', CATCH);
  await typeOnKeypad(page, '24');
  await expect(lines(page)).toHaveText([/Salad bar.*0\.45/, /chicken.*Truffle mash/, /ribs/, /Catch/]);

  await showPane(page, 'order');
  await button(line(page, CHICKEN), CHICKEN).tap();
  await answer(page, 'Remark');
  await dialog(page).getByRole('checkbox', { name: 'No onion' }).tap();
  await answer(page, 'Add');
  await answer(page, 'Done');
  await expect(line(page, CHICKEN)).toContainText('No onion');

  await button(orderSide(page), 'More options').tap();
  for (const name of [RIBS, CATCH]) await orderSide(page).getByRole('checkbox', { name }).tap();
  await button(orderSide(page), 'Hold').tap();
  await answer(page, 'Hold');
  await expect(orderSide(page).locator('.order-line.hold')).toHaveCount(2);
  await button(orderSide(page), 'Close').tap();

  await press(page, 'Discount');
  await pick(page, 'Regular guest 10');
  await expect(orderSide(page).getByRole('button', { name: /^Order discount/ })).toBeAttached();
  await dialogsClosed(page);
}

async function changeOrder(page: Page): Promise<void> {
  await tapItem(page, 'Starters', 'Salads', 'Greek salad');
  await showPane(page, 'order');
  await button(line(page, 'Greek salad'), 'One more').tap();
  await button(line(page, SALAD_BAR), 'Remove').tap();
  await answer(page, 'Void');
  await pick(page, 'Guest changed their mind');
  await expect(line(page, SALAD_BAR)).toHaveCount(0);
  await dialogsClosed(page);
}

/** The back office has this one order, once, and comes to the same total. */
async function expectInOffice(office: BackOffice, state: string, finalTotal: number): Promise<Folio> {
  await expect
    .poll(() => foliosWith(office, CHICKEN), { timeout: 20_000 })
    .toMatchObject([{ state, sums: { finalTotal } }]);
  return (await foliosWith(office, CHICKEN))[0];
}

function expectWholeStory({ orderdata, sums, guestdata }: Folio): void {
  expect(orderdata).toMatchObject([
    { product_name: SALAD_BAR, quantity: 0.45, void: 1, reason: expect.stringMatching(/\d/) },
    {
      product_name: CHICKEN,
      void: 0,
      hold: 0,
      remark: 'No onion',
      modifier: [{ product_name: 'Truffle mash' }],
    },
    { product_name: RIBS, void: 0, hold: 1 },
    { product_name: CATCH, void: 0, hold: 1, baseprice: 24 },
    { product_name: 'Greek salad', void: 0, quantity: 2 },
  ]);
  expect(sums.totalPaid).toBe(sums.finalTotal);
  expect(guestdata.receiptno).toBeTruthy();
}

test('a take-away order is taken, saved, recalled, changed and paid by touch @phone', async ({
  page,
  office,
}) => {
  await openOrderScreen(page);
  await takeOrder(page);
  const taken = await shownTotal(page);
  await save(page);
  const number = (await expectInOffice(office, 'running', taken)).guestdata.display_order_no;

  await recall(page, number);
  expect(await shownTotal(page)).toBe(taken);
  await changeOrder(page);
  const changed = await shownTotal(page);
  expect(changed).toBeGreaterThan(taken);
  await save(page);
  await expectInOffice(office, 'running', changed);

  await recall(page, number);
  await quickPay(page, CATCH);
  expectWholeStory(await expectInOffice(office, 'settled', changed));
  await expect(strip(page)).not.toContainText(number);
});

test('the same order, with the network going and coming', async ({ page, office }) => {
  await openOrderScreen(page);
  await takeOrder(page);
  await setNetwork(page, false);
  const taken = await shownTotal(page);
  await save(page);
  expect(await foliosWith(office, CHICKEN)).toEqual([]);
  await setNetwork(page, true);
  const number = (await expectInOffice(office, 'running', taken)).guestdata.display_order_no;

  await recall(page, number);
  await setNetwork(page, false);
  await changeOrder(page);
  const changed = await shownTotal(page);
  await save(page);
  await recall(page, number);
  expect(await shownTotal(page)).toBe(changed);
  await quickPay(page, CATCH);
  await expect(strip(page)).not.toContainText(number);

  await setNetwork(page, true);
  expectWholeStory(await expectInOffice(office, 'settled', changed));
});
