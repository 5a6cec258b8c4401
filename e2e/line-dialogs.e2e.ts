/*
 * Works through the dialogs for an ordered line: its details, its modifiers and the wizard that
 * asks for seat, price and quantity. Each test builds an order by taps and keys, checks what the
 * dialogs allow or refuse, and in most cases saves and compares the record in the back office with
 * the screen. The helpers find each dialog afresh, so one may open over another and close again
 * between taps. The tests rely on starting without any orders, as a saved order is found by being
 * the only one.
 */
import type { Locator, Page } from '@playwright/test';
import type { OrderRecord } from '../src/order/engine/order-record.ts';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { askForSeats } from './floor-steps.ts';
import {
  dialogsClosed,
  line,
  lines,
  NO_HISTORY,
  openOrderScreen,
  pick,
  press,
  recall,
  save,
  shownTotal,
  showPane,
  stripOrder,
  tapItem,
  typeOnKeypad,
} from './order-steps.ts';
import { button, dismissAlert, field } from './steps.ts';

const wizard = (page: Page) => page.locator('item-wizard[role=dialog]');
const modifiers = (page: Page) => page.locator('modifier-modal[role=dialog]');
const details = (page: Page) => page.locator('ordered-item-information[role=dialog]');
const chosen = (page: Page) => modifiers(page).getByRole('listitem');
const confirm = (page: Page, name: string) => button(page.getByRole('alertdialog'), name).tap();

/**
 * Taps strictly in turn and looks each button up when its turn comes. A list may thus name a
 * button that appears only after the tap before it, or the same one several times.
 */
async function tapAll(scope: Locator, ...names: string[]): Promise<void> {
  for (const name of names) await button(scope, name).tap();
}

async function openLine(page: Page, name: string): Promise<void> {
  // Where there is room for one pane at a time, the order may be hidden behind the menu.
  await showPane(page, 'order');
  await button(line(page, name), name).tap();
}

/**
 * Waits for exactly one order, not for its latest state. After a second save it can still return
 * the earlier record, so callers then poll for the content they expect.
 */
async function savedOrder(office: BackOffice): Promise<OrderRecord> {
  await expect.poll(() => office.demo('table/folio')).toHaveLength(1);
  return (await office.demo<OrderRecord[]>('table/folio'))[0];
}

test.use({ officeOptions: NO_HISTORY });
test.beforeEach(({ office }) => office.demo('table/folio', undefined, 'DELETE'));

test('modifiers keep their limits; a saved line is lowered and changed @phone', async ({ page, office }) => {
  const CHICKEN = 'Grilled chicken with sides';
  await openOrderScreen(page);
  await tapItem(page, 'Mains', CHICKEN);
  await expect(modifiers(page)).toContainText('Choose 1 to 2');
  await tapAll(modifiers(page), 'Save');
  await dismissAlert(page, 'Please add at least 1 modifier items from Choose sides');
  // Closing with a choice made asks first, and Yes drops the dish as well, not just its modifiers.
  await tapAll(modifiers(page), 'Rice', 'Close');
  await confirm(page, 'Yes');
  await dialogsClosed(page);
  await expect(lines(page)).toHaveCount(0);

  await tapItem(page, CHICKEN);
  // Two portions of mash use up the limit of 2, so the fries are refused and the list keeps a
  // single entry of 2x.
  await tapAll(modifiers(page), 'Truffle mash', 'Truffle mash', 'Fries');
  await dismissAlert(page, 'takes no more');
  await expect(chosen(page)).toHaveText([/2x\s*Truffle mash/]);
  await tapAll(modifiers(page), 'Save');
  await tapItem(page, 'Ribeye steak');
  await tapAll(modifiers(page), 'Medium rare', 'Save');
  await tapItem(page, 'Curries and bowls', 'Lunch set');

  await openLine(page, 'Ribeye steak');
  await tapAll(details(page), 'Modifiers');
  await tapAll(modifiers(page), 'Sauce 0/2', 'Peppercorn', 'Chimichurri');
  // This sauce has not been saved yet and goes without a question. The saved one further down asks
  // for a kind of void and a reason.
  await tapAll(modifiers(page), 'Remove Chimichurri', 'Save');
  await tapAll(details(page), 'Done');
  await openLine(page, 'Lunch set');
  await tapAll(details(page), 'Modifiers');
  // The set brings its soup and bread along without anyone choosing them.
  await expect(chosen(page)).toHaveText([/1x\s*Soup of the day/, /1x\s*Bread basket/]);
  await tapAll(modifiers(page), 'Save');
  // Saving the modifiers unchanged must not count as a change, so no name stands behind the label.
  await expect(details(page).getByText('Changed by')).toHaveText('Changed by');
  await tapAll(details(page), 'Done');
  await openLine(page, CHICKEN);
  // Three more make 4 dishes, at 16.00 each.
  await tapAll(details(page), 'One more', 'One more', 'One more');
  await expect(details(page)).toContainText(/Subtotal\s*64.00/);
  await tapAll(details(page), 'Done');
  await save(page);

  await recall(page, (await savedOrder(office)).guestdata.display_order_no);
  await openLine(page, CHICKEN);
  // The line is saved by now, so lowering it from 4 to 3 has to be confirmed as a void and given a
  // reason.
  await tapAll(details(page), 'One less');
  await confirm(page, 'Void');
  await page.getByRole('option').first().tap();
  // Lowers the line once more to 2 and then types 3, which takes that second step back. Just one
  // dish ends up voided.
  await tapAll(details(page), 'One less', 'Quantity 2');
  await typeOnKeypad(page, '3');
  await tapAll(details(page), 'Done');
  await openLine(page, 'Ribeye steak');
  await tapAll(details(page), 'Modifiers');
  await tapAll(modifiers(page), 'Remove Peppercorn');
  await confirm(page, 'Wastage');
  await page.getByRole('option').first().tap();
  // A voided modifier stays in the list, but can't be removed a second time.
  await expect(button(modifiers(page), 'Remove Peppercorn')).toBeDisabled();
  await tapAll(modifiers(page), 'Save');
  await tapAll(details(page), 'Done');
  const total = await shownTotal(page);
  await press(page, 'Save');
  await dismissAlert(page, 'the kitchen has not been told: Ribeye steak');

  await expect.poll(() => savedOrder(office)).toMatchObject({ sums: { finalTotal: total } });
  // Turns each line into one string, the dish first and its modifiers after it, with the void's
  // number where there is one.
  const stored = (await savedOrder(office)).orderdata.map((item) =>
    [item, ...item.modifier]
      .map((sold) => `${sold.quantity} ${sold.product_name}${sold.void ? ` void ${sold.void}` : ''}`)
      .join(', '),
  );
  // The voided chicken has become a line of its own at the end. Modifier quantities are per dish,
  // so 3 chickens still list 2 mash, not 6. The number after "void" is 1 where Void was answered
  // and 3 for Wastage.
  expect(stored).toEqual([
    `3 ${CHICKEN}, 2 Truffle mash`,
    '1 Ribeye steak, 1 Medium rare, 1 Peppercorn void 3',
    '1 Lunch set, 1 Soup of the day, 1 Bread basket',
    `1 ${CHICKEN} void 1, 2 Truffle mash void 1`,
  ]);
});

test('choice words, item caps and open prices of modifiers @phone', async ({ page }) => {
  await openOrderScreen(page);
  await tapItem(page, 'Burgers', 'Classic burger');
  await openLine(page, 'Classic burger');
  await tapAll(details(page), 'Modifiers');
  // The word applies to the taps that follow it. Two portions of cheese are taken and the third is
  // over the item's own cap.
  await tapAll(modifiers(page), 'Extra', 'Cheese', 'Cheese', 'Cheese');
  await dismissAlert(page, 'Maximum quantity for this item has been added!');
  // A second tap switches the word off, so the requests below are listed without it.
  await tapAll(modifiers(page), 'Extra');
  // The entered price is part of what makes an entry: the two at 2 are counted together as 2x, the
  // one at 3 stands apart.
  for (const price of ['2', '2', '3']) {
    await tapAll(modifiers(page), 'Special request');
    await typeOnKeypad(page, price);
  }
  await expect(chosen(page)).toHaveText([
    /2x\s*\[Extra\] Cheese/,
    /2x\s*Special request/,
    /1x\s*Special request/,
  ]);
  // With a word on, tapping something already chosen rewords it and keeps its count: 2x Extra
  // cheese becomes 2x Light cheese, and the plain bacon stays 1x.
  await tapAll(modifiers(page), 'Bacon', 'Light', 'Cheese');
  // The list has to scroll to the entry that was changed, even when it is not the last one.
  await expect(chosen(page).filter({ hasText: /2x\s*\[Light\] Cheese/ })).toBeInViewport({ ratio: 0.9 });
  await tapAll(modifiers(page), 'Bacon');
  await expect(chosen(page).filter({ hasText: /1x\s*\[Light\] Bacon/ })).toBeInViewport({ ratio: 0.9 });
  // Escape asks just as Close does, and Yes here drops the changes but keeps the line, which
  // existed before the dialog.
  await page.keyboard.press('Escape');
  await confirm(page, 'Yes');
  await expect(modifiers(page)).toHaveCount(0);
  await expect(details(page)).not.toContainText('Cheese');
  // From a quantity of 1, one less takes an unsaved line away altogether.
  await tapAll(details(page), 'One less');
  await expect(lines(page)).toHaveCount(0);
});

test('a modifier is held with its dish, and exempted from a tax by itself; a look changes nothing', async ({
  page,
  office,
}) => {
  await openOrderScreen(page);
  await tapItem(page, 'Mains', 'Grilled chicken with sides');
  await tapAll(modifiers(page), 'Truffle mash', 'Save');
  await tapItem(page, 'Braised short rib');
  const modifier = lines(page).getByRole('button', { name: /^Truffle mash/ });
  await modifier.tap();
  await expect(button(details(page), 'Discount')).toBeVisible();
  // A modifier opened by itself has a discount but no hold, as it is held with its dish.
  await expect(button(details(page), 'Hold')).toHaveCount(0);
  await tapAll(details(page), 'Done');
  await save(page);
  const label = (await savedOrder(office)).guestdata.display_order_no;
  await recall(page, label);
  // The total with everything taxed, to which the order must return at the end.
  const before = await shownTotal(page);
  // The dot marks unsaved changes, so its absence shows that opening a line and leaving it changed
  // nothing.
  const unsavedMark = stripOrder(page, label).locator('.dot');

  // Its stock is counted, and is read anew whenever the line is opened.
  await openLine(page, 'Braised short rib');
  await tapAll(details(page), 'Done');
  await dialogsClosed(page);
  await expect(unsavedMark).toHaveCount(0);

  await modifier.tap();
  await tapAll(details(page), 'Exempt Food tax');
  await expect(details(page)).toContainText('Exempted');
  await expect(button(details(page), 'Void')).toHaveCount(0);
  await tapAll(details(page), 'Done');
  await expect.poll(() => shownTotal(page)).toBeLessThan(before);
  await expect(unsavedMark).toHaveCount(1);
  const total = await shownTotal(page);
  await save(page);
  await expect.poll(() => savedOrder(office)).toMatchObject({ sums: { finalTotal: total } });

  // What is on a dish is exempted, and taxed again, with it.
  await recall(page, label);
  await openLine(page, 'Grilled chicken with sides');
  // Restoring the tax on the dish also ends the exemption its modifier was given separately, hence
  // the full total again.
  await tapAll(details(page), 'Exempt Food tax', 'Restore Food tax', 'Done');
  await expect.poll(() => shownTotal(page)).toBe(before);
});

test.describe('at a table', () => {
  test.use({ platform: 'web' });

  test('the wizard takes keys and taps; firing one line frees only its course @phone', async ({
    page,
    office,
  }) => {
    await askForSeats(office);
    // Prepares one product that goes through all the wizard's steps, with a price from 5 to 50 and
    // a quantity by weight.
    await office.demo('table/product', {
      where: { SKU: 'OPENNAME' },
      set: { isopenprice: '1', minimum_price: '5', maximum_price: '50', ask_qty: '1', soldbyweight: '1' },
    });
    await openOrderScreen(page);
    await tapItem(page, 'Garlic bread');
    await save(page);
    const { guestdata } = await savedOrder(office);
    // Turns the saved order into one for a table of four directly in the back office. The terminal
    // gets to know of it by the recall that follows.
    await office.demo('table/folio', { set: { guestdata: { type: 1, ordertype: 'DINEIN', pax: 4 } } });
    await recall(page, guestdata.display_order_no);

    const { keyboard } = page;
    // Quicker keys with an Enter behind them are a barcode reader's.
    const byHand = { delay: 110 };
    const next = button(wizard(page), 'Next');
    await tapItem(page, 'Shop', 'Something else');
    await expect(field(wizard(page), 'Enter a name')).toBeFocused();
    // The bar is dropped from the name and the markup stays as plain text, so the line is called
    // "<b>Figs".
    await keyboard.type('<b>Fig|s');
    await keyboard.press('Enter');
    await expect(next).toBeDisabled();
    await pick(page, 'Desserts');
    // Tries the values just outside each range, then one on its upper edge. For the price, 4.99
    // and 50.01 are refused and 50 is taken.
    for (const [step, refused, taken] of [
      ['Seat', ['0', '100'], '99'],
      ['Price', ['4.99', '50.01'], '50'],
    ] as const) {
      // Keys go to whichever step is showing, so the next one must be there before typing starts.
      await expect(wizard(page).getByRole('status', { name: step })).toBeVisible();
      for (const entry of refused) {
        // The leading c clears what the refused entry left behind.
        await keyboard.type(`c${entry}\n`, byHand);
        await expect(next).toBeDisabled();
      }
      await keyboard.type(`c${taken}\n`, byHand);
    }
    await expect(button(wizard(page), 'Finish')).toBeVisible();
    await tapAll(wizard(page), 'Previous');
    await expect(wizard(page).getByRole('status', { name: 'Price' })).toHaveText('Price50');
    await next.tap();
    await expect(button(wizard(page), 'Finish')).toBeVisible();
    await typeOnKeypad(page, '.25');
    await expect(line(page, '<b>Figs')).toContainText('0.25');

    await tapItem(page, 'Starters', 'Scotch egg');
    // Closing the wizard adds no line, so the order has 4 below: bread, figs, prawns and patatas.
    await tapAll(wizard(page), 'Close');
    for (const name of ['Garlic prawns', 'Patatas bravas']) {
      await tapItem(page, name);
      await tapAll(wizard(page), 'Finish');
    }
    await expect(lines(page)).toHaveCount(4);
    for (const name of ['<b>Figs', 'Garlic prawns']) {
      await openLine(page, name);
      await tapAll(details(page), 'Hold course');
      await confirm(page, 'Hold');
      await expect(button(details(page), 'Fire course')).toBeVisible();
      await tapAll(details(page), 'Done');
    }
    // Firing the prawns ends the hold on the starters as a course, yet the patatas stay held as a
    // line. The desserts are not touched.
    await openLine(page, 'Garlic prawns');
    await tapAll(details(page), 'Fire');
    await confirm(page, 'Fire');
    await tapAll(details(page), 'Seat');
    await typeOnKeypad(page, '3');
    await tapAll(details(page), 'Change course');
    // The course that the line is already in is not offered.
    await expect(page.getByRole('option')).toHaveText(['Mains', 'Desserts', 'Drinks']);
    await pick(page, 'Mains');
    await expect(details(page)).toContainText(/Course\s*Mains/);
    await tapAll(details(page), 'Done');
    await openLine(page, '<b>Figs');
    await tapAll(details(page), 'Change name');
    // A name of spaces counts as empty, and " Dates " is stored without the spaces around it.
    await page.getByPlaceholder('Item Name').fill('  ');
    await confirm(page, 'Save');
    await dismissAlert(page, "Item name can't be empty");
    await page.getByPlaceholder('Item Name').fill(' Dates ');
    await confirm(page, 'Save');
    await tapAll(details(page), 'Done');
    await save(page);

    // The record from the first save, with the bread alone, is still there at first, so this polls
    // until the new lines arrive.
    await expect
      .poll(async () => (await savedOrder(office)).orderdata)
      .toMatchObject([
        { product_name: 'Garlic bread', hold: 0, holdcourse: 0 },
        { product_name: 'Dates', pax: 99, quantity: 0.25, price: 50, hold: 1, holdcourse: 1 },
        { product_name: 'Garlic prawns', pax: 3, hold: 0, holdcourse: 0 },
        { product_name: 'Patatas bravas', hold: 1, holdcourse: 0 },
      ]);
  });
});
