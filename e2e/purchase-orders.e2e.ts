/*
 * Drives the purchase order screens in a browser against the back office behind the `office`
 * fixture, and checks both what the page shows and what has been stored. Through `office.demo` a
 * test changes or reads stored records, or arranges a fault for a request path just before the
 * click that sends it. The tests start from the same data, which is why two of them each save a
 * PO-0009. Within a test the blocks build on one another: number, total and state of an order
 * carry over to the next.
 */
import { expect, test } from './fixtures.ts';
import * as inv from './inventory-steps.ts';
import { dialogsClosed } from './order-steps.ts';
import { button, dismissAlert, field } from './steps.ts';

test.use({ platform: 'web', officeOptions: ['--history', '0'] });

const SAFFRON = 'Saffron, tin';
const WINE = 'Table wine';
const SAVE = 'inv_purchaseorder/savepo';
/**
 * Inserted into a page as HTML, this would become an image element, so finding it letter for
 * letter in the text of the mail preview shows that the remark was treated as text.
 */
const MARKUP = '<img src=x onerror="document.title=1">';

test('an order is written, recalled, approved, mailed, completed and voided', async ({ page, office }) => {
  await inv.openInventory(page);
  // Neither filter hides what is about to be saved.
  await inv.register(page).locator('form-pick button').click();
  await inv.choose(page, 'Harbour');
  await inv.register(page).locator('.status').click();
  await inv.choose(page, 'Approved');
  await expect(inv.rows(page)).toHaveText([/PO-0006/]);
  await inv.newDocument(page);
  await button(page, 'Save').click();
  await dismissAlert(page, 'Please select a vendor');
  await inv.pick(page, 'Vendor', 'Millstone');
  await field(page, 'Remark').fill(MARKUP);
  await inv.addLines(page, [SAFFRON]);

  await expect(field(inv.line(page, SAFFRON), 'Quantity')).toBeFocused();
  // `page.keyboard` types into whatever has the focus, so the check above must pass first or the
  // keys land elsewhere.
  await page.keyboard.type('x.\n\n10\n1\n');
  await expect(inv.grandTotal(page)).toHaveText('95.50');
  await inv.type(page, SAFFRON, { Total: '', Quantity: '2' });
  await inv.addLines(page, ['Packing'], 'Add extra charge');
  await inv.type(page, 'Packing', { Price: '10' });
  await field(page, 'Order Discount').fill('5');
  await field(page, 'Order Adjustment').fill('2.5');
  await page.locator('total-rows').getByTitle('Add or subtract').click();
  await expect(inv.grandTotal(page)).toHaveText('187.50');
  const sheet = await inv.printed(page, () => button(page, 'Save & Print').click());
  expect(sheet).toContain('187.50');
  expect(sheet).toContain(MARKUP);
  await inv.backInRegister(page);

  await inv.show(page, '187.50');
  await inv.act(page, 'E-mail');
  await dismissAlert(page, 'Only an approved');
  await inv.act(page, 'Recall');
  await inv.type(page, SAFFRON, { Quantity: '2.0' });
  await expect(inv.grandTotal(page)).toHaveText('187.50');
  await inv.save(page);
  // A recalled order is locked until it is saved. The table is polled because the lock may go a
  // moment after the form does.
  await expect.poll(() => office.demo('table/lock')).toEqual([]);

  await inv.show(page, '187.50');
  await inv.act(page, 'Approve');
  await inv.show(page, /187.50\s*Approved/);
  await inv.act(page, 'E-mail');
  await expect(field(page, 'Message')).toContainText('PO-0009');
  // The caret goes to the end first, so that the words follow the prepared message instead of
  // landing inside it.
  await field(page, 'Message').press('Control+End');
  await page.keyboard.type(' Ring twice.');
  await field(page, 'CC').fill('a@b.co,');
  await inv.answer(page, 'Send');
  await dismissAlert(page, 'valid e-mail');
  await field(page, 'CC').fill('a@b.co, c@d.co');
  await inv.answer(page, 'Attachment preview');
  await expect(page.frameLocator('email iframe').locator('body')).toContainText(MARKUP);
  // Each of these faults holds for one request and is used up by the next Send: first a refusal,
  // then a request that gets lost. The page cannot tell a lost request from a lost reply, hence
  // "may have been sent".
  await office.demo('faults', { path: 'servicecontroller/sendmail', kind: 'reply', times: 1 });
  await inv.answer(page, 'Send');
  await dismissAlert(page, 'could not be sent');
  await office.demo('faults', { path: 'servicecontroller/sendmail', kind: 'lose-request', times: 1 });
  await inv.answer(page, 'Send');
  await dismissAlert(page, 'may have been sent');
  await inv.answer(page, 'Send');
  await expect(page.locator('email')).toHaveCount(0);
  // `toMatchObject` also compares the length of an array. Send was pressed four times, and only
  // the last press may have produced a mail.
  expect(await office.demo('outbox')).toMatchObject([
    {
      to: 'orders@millstone.example',
      text: expect.stringContaining('Ring twice.'),
      details: { cc: 'a@b.co, c@d.co' },
    },
  ]);

  await inv.act(page, 'Complete');
  await inv.answer(page, 'Yes');
  await inv.show(page, /187.50\s*Completed/);
  await inv.rows(page, 'PO-0008').getByRole('checkbox').click();
  await expect(button(page, 'Duplicate')).toBeDisabled();
  await inv.voidTicked(page);
  await inv.register(page).locator('.status').click();
  await inv.choose(page, 'Voided');
  // Given an array, `toHaveText` wants exactly these rows in this order: the two orders voided
  // here, and PO-0002.
  await expect(inv.rows(page)).toHaveText([/PO-0009/, /PO-0008/, /PO-0002/]);
});

test('prices follow vendor and unit, and a save that fails loses nothing', async ({ page, office }) => {
  await inv.openInventory(page);
  await inv.newDocument(page);
  // This request fails once, yet the vendor is taken and the line still gets a price.
  await office.demo('faults', { path: 'combolist/vendoritems', kind: 'http', times: 1 });
  await inv.pick(page, 'Vendor', 'Millstone');
  await inv.addLines(page, [SAFFRON]);
  await expect(inv.grandTotal(page)).toHaveText('105.00');
  await button(inv.line(page, SAFFRON), 'Remove').click();

  await inv.addLines(page, [WINE]);
  await inv.type(page, WINE, { Quantity: '24' });
  await inv.pick(page, 'Vendor', 'Harbour Beverages');
  await inv.answer(page, 'Yes');
  // 24 pieces at 5.00 make 120.00. A box costs 60.00, as much as twelve pieces, and since the
  // quantity stays 24 the total later becomes 24 × 60.00 = 1440.00.
  await expect(inv.grandTotal(page)).toHaveText('120.00');
  await button(inv.line(page, WINE), 'piece').click();
  await inv.choose(page, 'box');
  await expect(field(inv.line(page, WINE), 'Price')).toHaveValue('60.00');

  const refusal = { status: 'error', statusCode: 400, message: 'The books are <closed>.' };
  await office.demo('faults', { path: SAVE, kind: 'reply', times: 1, reply: refusal });
  await button(page, 'Save').click();
  await dismissAlert(page, refusal.message);
  // Here the order is stored but the page gets no answer. The double click must still send a
  // single request.
  await office.demo('faults', { path: SAVE, kind: 'lose-reply', times: 1 });
  await button(page, 'Save').dblclick();
  await dismissAlert(page, 'may have been saved');
  await expect(inv.grandTotal(page)).toHaveText('1440.00');
  // On this screen a line is never too wide for its row.
  await expect(inv.form(page).locator('.cards')).toHaveCount(0);
  // As the outcome of the last save is unknown, Save now offers PO-0009 as the order that may be
  // this one, and sends nothing. So two requests are counted: the refused one and the one whose
  // reply was lost.
  await button(page, 'Save').click();
  await expect(page.getByRole('listitem')).toHaveText(/^PO-0009, \d/);
  await inv.answer(page, 'Cancel');
  await dialogsClosed(page);
  expect(await office.demo(`requests?path=${SAVE}`)).toHaveLength(2);
  await button(page, 'Cancel').click();
  await inv.answer(page, 'Yes');
  await expect(inv.rows(page, '1440.00')).toHaveCount(1);

  await office.demo('table/item', { where: { name: 'Table wine, bottle' }, set: { isactive: '1,0' } });
  await page.evaluate(() => localStorage.clear());
  await page.reload();
  await inv.openInventory(page);
  await inv.show(page, '1440.00');
  await inv.act(page, 'Duplicate');
  await inv.answer(page, 'Yes');
  // The 24 boxes come back as 24 × 12 = 288 pieces at 5.00, which is 1440.00 again, so two rows
  // carry that total at the end.
  await expect(field(inv.line(page, WINE), 'Quantity')).toHaveValue('288');
  await expect(field(inv.line(page, WINE), 'Price')).toHaveValue('5.00');
  await inv.save(page);
  await expect(inv.rows(page, '1440.00')).toHaveCount(2);
});

test('what has come stays ordered, and one retired item holds up no other', async ({ page, office }) => {
  const other = { askforapprovepo: '0' };
  // The shorthand `{ other }` makes the variable's name a key in the stored settings, so renaming
  // the variable would change the data.
  await office.demo('table/outlet', {
    where: { outlet_name: 'Central Store' },
    set: { outletconfiglist: { other } },
  });
  await inv.openInventory(page);
  await inv.show(page, 'PO-0008');
  await inv.act(page, 'Receive');
  await inv.line(page, 'Squid').getByRole('checkbox').click();
  await inv.type(page, 'Squid', { Receiving: '3' });
  await button(page, 'Continue').click();
  await button(page, 'Save').click();
  await dismissAlert(page, 'invoice number');
  await expect(field(page, 'Vendor invoice')).toBeFocused();
  await page.keyboard.type('S-1');
  await button(page, 'Save').click();
  await dismissAlert(page, 'GRN-0005');
  await inv.backInRegister(page);

  await inv.show(page, 'PO-0008');
  await inv.act(page, 'Recall');
  await inv.type(page, 'Squid', { Quantity: '2' });
  // 3 kg have come, so an order for 2 is refused and the field shows 3 again. The line also offers
  // no button to change its item or unit, or to remove it.
  await dismissAlert(page, 'come already');
  await expect(field(inv.line(page, 'Squid'), 'Quantity')).toHaveValue('3');
  await expect(inv.line(page, 'Squid').getByRole('button', { name: /Squid|Remove|kg/ })).toHaveCount(0);
  await inv.save(page);

  await office.demo('table/item', { where: { name: 'Mussels' }, set: { retired: 1 } });
  await inv.show(page, 'PO-0008');
  await inv.act(page, 'Receive');
  await expect(inv.line(page, 'Mussels').getByRole('checkbox')).toHaveCount(0);
  await inv.line(page, 'prawns').getByRole('checkbox').click();
  await button(page, 'Continue').click();
  await expect(inv.line(page, 'prawns')).toBeVisible();
  await button(page, 'Cancel').click();
  await inv.show(page, 'PO-0008');
  await inv.act(page, 'Complete');
  await inv.answer(page, 'Yes');
  await expect(inv.rows(page, 'PO-0008')).toContainText('Completed');
});

test('two browsers on one order', async ({ page, openBrowser, office }) => {
  const phone = await inv.openBoth(page, openBrowser);
  // Both browsers must show the order before either changes it, or neither would hold an outdated
  // copy later.
  await Promise.all([inv.show(page, 'PO-0008'), inv.show(phone, 'PO-0008')]);

  await inv.act(page, 'Recall');
  await expect(inv.form(page)).toBeVisible();
  await inv.act(phone, 'Recall');
  await inv.answer(phone, 'Unlock');
  await expect(inv.form(phone)).toBeVisible();
  await inv.unfold(phone, 'Mussels');
  await button(inv.line(phone, 'Mussels'), 'Remove').click();
  await inv.choose(phone, 'No longer needed');
  // Further attempts would lose their reply too, until the faults are deleted below.
  await office.demo('faults', { path: SAVE, kind: 'lose-reply', times: 9 });
  await button(phone, 'Save').click();
  await dismissAlert(phone, 'may have been saved');
  await office.demo('faults', undefined, 'DELETE');
  await inv.save(phone);
  await inv.show(phone, 'PO-0008');
  await expect(inv.line(phone, 'Mussels')).toHaveCount(0);

  // This form was opened before the phone took the lock and saved, so its save is refused and the
  // edit must be made again on a freshly recalled order.
  await inv.type(page, 'Squid', { Quantity: '8' });
  await button(page, 'Save').click();
  await dismissAlert(page, 'changed on another terminal');
  await button(page, 'Cancel').click();
  await inv.answer(page, 'Yes');
  await inv.backInRegister(page);
  await inv.show(page, 'PO-0008');
  await inv.act(page, 'Recall');
  await inv.type(page, 'Squid', { Quantity: '9' });
  await inv.save(page);
  await inv.show(page, 'PO-0008');
  // The phone still shows the order from before the 9. The refusal brings the new figures, and
  // only then does a second Approve go through.
  await inv.act(phone, 'Approve');
  await dismissAlert(phone, 'changed on another terminal');
  await expect(inv.line(phone, 'Squid')).toContainText('9.00 kg');
  await inv.act(phone, 'Approve');
  await inv.show(phone, /PO-0008.*Approved/s);

  await inv.act(page, 'Recall');
  await dismissAlert(page, 'changed on another terminal');
  await expect(inv.rows(page, 'PO-0008')).toContainText('Approved');
  await expect.poll(() => office.demo('table/lock')).toEqual([]);
});
