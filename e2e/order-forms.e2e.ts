/*
 * Changes orders through their dialogs on the terminal and compares the result with what the back
 * office has stored. Two of the tests first write outlet settings, since these bear on what the
 * guest form asks and when; the order is then typed, saved or paid, and lastOrder fetches the
 * folio to compare. Totals are read from the screen before and after a change, so a discount or
 * charge is judged by its effect and not by a fixed amount.
 */
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  foliosWith,
  line,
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
  tapItem,
} from './order-steps.ts';
import { button, dismissAlert, field } from './steps.ts';
import { landOn, openFromMenu } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

/**
 * Two menu groups and then the dish; tapItem gets them spread, in the order of the taps.
 */
const SALAD = ['Starters', 'Salads', 'Greek salad'];

/**
 * The last one in the list counts as the newest. With no folio yet it is undefined, which makes a
 * polled comparison fail and try again.
 */
const lastOrder = async (office: BackOffice) => (await foliosWith(office, 'Greek salad')).at(-1)!;

test("a guest's details survive refusals and a failing search, and reach the back office @phone", async ({
  page,
  context,
  office,
}) => {
  const takeaway = {
    guestname: '1',
    mobile: '1',
    emailinfo: '1',
    address: '1',
    remark: '1',
    businesssource: '1',
    mandatoryreferenceno: '1',
    guestinfoonsettlement: '1',
  };
  await office.demo('table/outlet', { set: { outletconfiglist: { takeaway } } });
  // One with prices of its own would be asked about first.
  await office.demo('table/business_source', { set: { menupriceunkid: '' } });
  await openOrderScreen(page);
  await tapItem(page, ...SALAD);
  await showPane(page, 'order');
  await orderSide(page).locator('.guest').tap();
  const form = page.getByRole('dialog', { name: 'Order information' });
  const search = async (text: string) => {
    await form.getByRole('searchbox').fill(text);
    await form.getByRole('searchbox').press('Enter');
  };

  await field(form, 'Guest name').fill('Amy');
  await field(form, 'Guest name').press('Enter');
  await expect(field(form, 'E-mail')).toBeFocused();
  // Five digits, one short of the six required, so Enter in the remark leads back to this field.
  await field(form, 'Mobile').fill('202 55');
  // Markup has to arrive as the text that was typed; the folio is compared with the same string at
  // the end.
  await field(form, 'Remark').fill('<b>ring twice</b>');
  await field(form, 'Remark').press('Enter');
  await expect(field(form, 'Mobile')).toBeFocused();
  await expect(field(form, 'Mobile')).toHaveAccessibleDescription(/6 to 20 digits/);

  // Two characters, one short of the three that a search needs.
  await search('am');
  await dismissAlert(page, 'Text should be atleast 3 characters');
  // One failure only: the same words, sent again with the button, have to find the guest.
  await office.demo('faults', { path: 'frontservice/searchguest', kind: 'http', status: 500, times: 1 });
  await search('hart');
  await expect(page.getByText('The search failed')).toBeVisible();
  await button(form, 'Search').tap();
  await expect(form.getByRole('button', { name: /Amelia Hart/ })).toBeVisible();
  await search('nobody');
  await dismissAlert(page, 'No records found!');
  await context.setOffline(true);
  // Waits until the terminal itself shows that it is offline; a search before that could fail in
  // another way than with "No Internet".
  await expect(page.locator('.sync .state')).toBeAttached();
  await search('hart');
  await dismissAlert(page, 'No Internet');
  await expect(field(form, 'Guest name')).toHaveValue('Amy');
  // The guest found earlier is still listed after a search without a match and one without a
  // network. Taking her replaces Amy and the short number, while the remark stays.
  await form.getByRole('button', { name: /Amelia Hart/ }).tap();
  await form.getByRole('button', { name: /^Business source/ }).tap();
  await pick(page, 'Phone');

  // Required, though the outlet doesn't show it.
  await button(form, 'Update').tap();
  await expect(page.getByText('Please fill up all the highlighted field.')).toBeVisible();
  await field(form, 'Reference no.').fill('R-7');
  await button(form, 'Update').tap();
  await expect(orderSide(page).locator('.guest')).toContainText('Amelia Hart');
  await context.setOffline(false);
  // The save waits until the offline mark has gone.
  await expect(page.locator('.sync .state')).toHaveCount(0);
  await save(page);
  // Polled, because the folio may reach the back office after the save has returned. Only the
  // fields named here are compared.
  await expect
    .poll(() => lastOrder(office))
    .toMatchObject({
      guestdata: {
        fname: 'Amelia Hart',
        mobile: '2025550104',
        city: 'Brindlecove',
        remarks: '<b>ring twice</b>',
        ref_no: 'R-7',
      },
    });
});

test("a marketplace's prices hold from the first dish, though guests are asked about when they pay", async ({
  page,
  office,
}) => {
  const takeaway = { businesssource: '1', guestinfoonsettlement: '1' };
  await office.demo('table/outlet', { set: { outletconfiglist: { takeaway } } });
  await landOn(page, office, '0');
  await openFromMenu(page, 'Take away');
  await dialog(page)
    .getByRole('button', { name: /^Business source/ })
    .tap();
  // Chosen before the first dish, so that its price is the marketplace's from the start: 12.62 on
  // the screen, and the same sum owed and paid at the end.
  await pick(page, 'Marketplace');
  await answer(page, 'Save');
  await dialogsClosed(page);
  await tapItem(page, ...SALAD);
  await expect.poll(() => shownTotal(page)).toBe(12.62);
  await quickPay(page);
  expect((await lastOrder(office)).sums).toMatchObject({ finalTotal: 12.62, totalPaid: 12.62 });
});

test('a remark is ticked together, a new discount taken off and a saved charge voided with a reason @phone', async ({
  page,
  office,
}) => {
  const openTotal = async (name: RegExp) => {
    await showPane(page, 'order');
    await orderSide(page).getByRole('button', { name }).tap();
  };
  await openOrderScreen(page);
  await tapItem(page, ...SALAD);
  await showPane(page, 'order');
  await line(page, 'Greek salad').locator('.name').tap();
  await answer(page, 'Remark');
  const remark = field(page, 'Preparation remark');
  const spicy = page.getByRole('checkbox', { name: 'Extra spicy' });
  // The text is split at its commas, with or without a space: "No ice" gets its tick, "extra
  // lemon" stays as free text, and the next tick writes the list anew with ", " between the parts.
  await remark.fill('No ice,extra lemon');
  await expect(page.getByRole('checkbox', { name: 'No ice' })).toBeChecked();
  await spicy.tap();
  await expect(remark).toHaveValue('No ice, extra lemon, Extra spicy');
  // The search ignores case and hides the other boxes. Unticking the one that is left must not
  // take away "No ice", which is hidden at that moment.
  await dialog(page).getByRole('searchbox').fill('SPI');
  await expect(dialog(page).getByRole('checkbox')).toHaveCount(1);
  await spicy.tap();
  await answer(page, 'Add');
  await expect(remark).toHaveCount(0);
  await answer(page, 'Close');
  await dialogsClosed(page);

  // The yardstick for both halves: the voided discount has to bring this total back, and the
  // voided charge has to go below it.
  const fullPrice = await shownTotal(page);
  await press(page, 'Discount');
  await pick(page, 'Regular guest 10%');
  await openTotal(/^Order discount/i);
  // Rate, the amount it is taken from in brackets, and the result.
  await expect(page.getByRole('row', { name: /Regular guest/ })).toContainText(
    /10\.00 % \([\d.]+\) = [\d.]+/,
  );
  await answer(page, 'Void Regular guest 10%');
  // A discount that was never saved goes after one confirmation; the saved charge below also wants
  // a reason.
  await button(page.getByRole('alertdialog'), 'Void').tap();
  await dialogsClosed(page);
  await expect.poll(() => shownTotal(page)).toBe(fullPrice);

  await save(page);
  const saved = await lastOrder(office);
  expect(saved.orderdata[0].remark).toBe('No ice, extra lemon');
  await recall(page, saved.guestdata.display_order_no);
  await openTotal(/^Extra charge/i);
  await answer(page, 'Void Packing');
  await button(page.getByRole('alertdialog'), 'Delete').tap();
  // A list given to toHaveText fixes the number and the order of the options too.
  await expect(page.getByRole('option')).toHaveText(['Guest objected', 'Added by mistake']);
  await pick(page, 'Guest objected');
  await expect(page.locator('detail-viewer')).toContainText('Voided');
  await button(page.locator('detail-viewer'), 'Close').tap();
  await expect.poll(() => shownTotal(page)).toBeLessThan(fullPrice);
  const total = await shownTotal(page);
  await save(page);
  // The voided charge stays in the folio, marked with void: 1, and the total without it is the one
  // that was on the screen.
  expect(await lastOrder(office)).toMatchObject({
    sums: { finalTotal: total },
    extrachargedata: [{ void: 1 }],
  });
});
