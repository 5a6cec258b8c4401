/*
 * Takes purchase orders, goods receipts and goods returns through their forms in the browser and
 * measures what each step does to the stock that the back office holds. Stock is compared with a
 * reading from the start of the test, so the checks do not depend on the demo's opening figures.
 * Two of the tests set two browsers against each other over one document, with requests or replies
 * lost on purpose, to show that nothing is booked twice or overwritten. The last one also looks
 * into the request that a corrected receipt sends.
 */
import type { Page } from '@playwright/test';
import type { PurchaseFolio } from '../src/services/inventory/engine/folio.ts';
import { expect, test } from './fixtures.ts';
import * as inv from './inventory-steps.ts';
import { dialogsClosed } from './order-steps.ts';
import { button, dismissAlert, field } from './steps.ts';

test.use({ platform: 'web', officeOptions: ['--history', '0'] });

const SAFFRON = 'Saffron, tin';
const WINE = 'Table wine, bottle';
/**
 * Serves in three ways: as the path of a fault, as the filter for logged requests, and as the text
 * by which a sent request is recognised.
 */
const SAVE = 'folio/save';

/** From the order in the pane to its receipt, ready to be saved. */
async function receive(page: Page, name: string, remaining: string, Receiving: string): Promise<void> {
  // The remaining quantity is checked before anything is typed, which proves that earlier
  // deliveries have been deducted. The line has to be ticked, because Continue refuses a receipt
  // without a chosen item. Nothing is saved yet, so a caller can bring two browsers to this point
  // before either books.
  await inv.act(page, 'Receive');
  await expect(inv.cell(page, name, 'Remaining')).toHaveText(remaining);
  await inv.line(page, name).getByRole('checkbox').click();
  await inv.type(page, name, { Receiving });
  await button(page, 'Continue').click();
  await field(page, 'Vendor invoice').fill('R-1');
  await inv.idle(page);
}

async function saved(page: Page, number: string): Promise<void> {
  await dismissAlert(page, `Ref Number - ${number}`);
  await inv.backInRegister(page);
}

test('ten are ordered, come in two deliveries, and three go back', async ({ page, office }) => {
  const before = await inv.stockOnHand(office, SAFFRON);
  const gained = async () => (await inv.stockOnHand(office, SAFFRON)) - before;
  await inv.openInventory(page);
  await inv.newDocument(page);
  await inv.pick(page, 'Vendor', 'Millstone');
  await inv.addLines(page, [SAFFRON]);
  await inv.type(page, SAFFRON, { Quantity: '10' });
  await inv.save(page);
  await inv.show(page, 'PO-0009');
  // An order that has not been approved cannot be received.
  await expect(button(page, 'Receive')).toHaveCount(0);
  await inv.act(page, 'Approve');
  await inv.show(page, /PO-0009.*Approved/s);
  // Ten tins come to 1050.00, which is 105.00 a tin. The later amounts follow from it: 420.00 for
  // four, 630.00 for six and 315.00 for the three that go back.
  expect(await inv.printed(page)).toContain('1050.00');
  await inv.act(page, 'E-mail');
  await expect(field(page, 'Message')).toContainText('PO-0009');
  await inv.answer(page, 'Send');
  await expect.poll(() => office.demo('outbox')).toHaveLength(1);
  // Approving and mailing an order moves no stock; only the receipts do.
  expect(await gained()).toBe(0);

  await receive(page, SAFFRON, '10.00', '4');
  await expect(field(inv.line(page, SAFFRON), 'Quantity')).toHaveCount(0);
  // Here the save itself starts the printing, so the click is handed over as the action to print
  // by.
  expect(await inv.printed(page, () => button(page, 'Save & Print').click())).toMatch(
    /GRN-0005.*PO-0009.*420.00/s,
  );
  await saved(page, 'GRN-0005');
  expect(await gained()).toBe(4);

  await inv.show(page, 'PO-0009');
  // Ten ordered less four received leaves six.
  await receive(page, SAFFRON, '6.00', '6');
  await button(page, 'Save').click();
  // Declined, so the order stays Approved and is completed by hand further down. In the next test
  // a Yes leaves its order Completed.
  await inv.answer(page, 'No');
  await saved(page, 'GRN-0006');
  expect(await gained()).toBe(10);
  await inv.show(page, /PO-0009.*Approved/s);
  await inv.act(page, 'Receive');
  await expect(inv.line(page, SAFFRON).last()).toContainText('Fully received');
  // With nothing left to receive there is no line to tick, while the history still lists both
  // deliveries, 4.00 and 6.00.
  await expect(page.getByRole('checkbox')).toHaveCount(0);
  await expect(page.locator('.history')).toContainText(/GRN-0005.*4.00.*GRN-0006.*6.00/s);
  await button(page, 'Mark As Completed').click();
  await expect(inv.rows(page, 'PO-0009')).toContainText('Completed');

  await inv.openRegister(page, 'Goods receipt');
  await inv.show(page, 'GRN-0006');
  await expect(inv.detail(page)).toContainText('PO-0009');
  expect(await inv.printed(page)).toContain('630.00');
  // The stock is full, with the goods of this very receipt.
  const [{ itemmasterunkid: item }] = await office.demo<{ itemmasterunkid: string }[]>(
    `table/item?name=${SAFFRON}`,
  );
  // The limit equals the present stock, which already includes the six tins of this receipt.
  // Saving it again must replace those six and stay at the start plus 10; counting them a second
  // time would give the start plus 16 and break the limit.
  await office.demo('table/stock_limit', { where: { max: 100 }, set: { item, max: before + 10 } });
  await inv.act(page, 'Recall');
  await inv.save(page);
  await expect(inv.rows(page, 'GRN-0006')).toContainText('630.00');
  // The recall took a lock, and the save has to end it.
  await expect.poll(() => office.demo('table/lock')).toEqual([]);
  expect(await gained()).toBe(10);

  await inv.openRegister(page, 'Goods return');
  await inv.newDocument(page);
  await inv.pick(page, 'Vendor', 'Millstone');
  await inv.addLines(page, [SAFFRON]);
  await inv.type(page, SAFFRON, { Quantity: '3' });
  // A zero behind a blank does not pass as an invoice number.
  await field(page, 'Vendor invoice').fill(' 0');
  await button(page, 'Save').click();
  await dismissAlert(page, 'invoice number');
  await field(page, 'Vendor invoice').fill('R-1');
  await inv.save(page);
  expect(await gained()).toBe(7);
  // The class before the amount rules out a minus sign: a return is listed with a positive sum,
  // although it lowers the stock from plus 10 to plus 7.
  await inv.show(page, /GR-0002.*[^-]315.00/s);
  await expect(inv.grandTotal(page)).toHaveText('315.00');
  expect(await inv.printed(page)).toMatch(/Goods Return.*315.00/s);
  await inv.voidTicked(page);
  // Voiding the return brings the three tins back.
  expect(await gained()).toBe(10);
});

test('goods are not received twice, by a second browser or after a lost reply', async ({
  page,
  openBrowser,
  office,
}) => {
  const before = await inv.stockOnHand(office, WINE);
  const phone = await inv.openBoth(page, openBrowser);
  await Promise.all([inv.show(page, 'PO-0006'), inv.show(phone, 'PO-0006')]);
  // Both forms are filled while neither is saved, so both rightly show 48.00 remaining. Together
  // they claim 58, and the second save has to notice.
  await Promise.all([receive(page, WINE, '48.00', '10'), receive(phone, WINE, '48.00', '48')]);

  // The back office books the receipt, but the page does not hear of it. The double click adds a
  // second press while the first save is under way.
  await office.demo('faults', { path: SAVE, kind: 'lose-reply', times: 1 });
  await button(page, 'Save').dblclick();
  await dismissAlert(page, 'may have been saved');
  await button(page, 'Save').click();
  // Saving again does not send the receipt once more; it shows the one that was booked meanwhile,
  // so the user can decide.
  await expect(page.getByRole('listitem')).toHaveText('GRN-0005');
  await inv.answer(page, 'Cancel');
  await button(phone, 'Save').click();
  await dismissAlert(phone, 'greater than the remaining');
  // A single logged request covers the double click, the repeated save and the phone's attempt:
  // the last two were stopped before anything was sent to this path.
  expect(await office.demo(`requests?path=${SAVE}`)).toHaveLength(1);
  expect(await inv.stockOnHand(office, WINE)).toBe(before + 10);

  await button(phone.getByRole('banner'), 'Menu').click();
  await button(phone.locator('ion-menu'), 'Goods return').click();
  await inv.answer(phone, 'Cancel');
  await dialogsClosed(phone);
  await button(phone, 'Cancel').click();
  await inv.show(phone, 'PO-0006');
  await inv.act(phone, 'Receive');
  await button(phone, 'Continue').click();
  await dismissAlert(phone, 'at least one item');
  await inv.line(phone, 'Lager').getByRole('checkbox').click();
  await inv.line(phone, WINE).getByRole('checkbox').click();
  // The first browser took 10 of 48, so 38 remain. 39 is one too many and is refused at Continue;
  // 38 passes.
  await inv.type(phone, WINE, { Receiving: '39' });
  await button(phone.getByRole('banner'), 'Menu').click();
  // Not the entry from before: for 700 ms, a second press of one button is ignored.
  await button(phone.locator('ion-menu'), 'Goods receipt').click();
  await inv.answer(phone, 'Cancel');
  await button(phone, 'Continue').click();
  await dismissAlert(phone, 'greater than the remaining');
  await inv.type(phone, WINE, { Receiving: '38' });
  await button(phone, 'Continue').click();
  await field(phone, 'Vendor invoice').fill('R-2');
  await button(phone, 'Save').click();
  await inv.answer(phone, 'Yes');
  await saved(phone, 'GRN-0006');
  await expect(inv.rows(phone, 'PO-0006')).toContainText('Completed');
  await button(page, 'Save').click();
  await dismissAlert(page, 'changed on another terminal');
  // 10 and 38 make the 48 that were ordered. The first browser's form, still open after its
  // unanswered save, has added nothing.
  expect(await inv.stockOnHand(office, WINE)).toBe(before + 48);
});

test("neither a save without an answer nor a form that is left touches another terminal's work", async ({
  page,
  openBrowser,
  office,
}) => {
  const phone = await inv.openBoth(page, openBrowser);
  for (const terminal of [page, phone]) {
    await inv.openRegister(terminal, 'Goods receipt');
    await inv.show(terminal, 'GRN-0002');
  }
  const before = await inv.stockOnHand(office, 'Coffee beans');
  await inv.act(page, 'Recall');
  await field(page, 'Remark').fill('Rang twice');
  // This time the request itself is lost and nothing is booked. The page cannot tell that from a
  // lost reply, so it gives the same warning.
  await office.demo('faults', { path: SAVE, kind: 'lose-request', times: 1 });
  await button(page, 'Save').click();
  await dismissAlert(page, 'may have been saved');

  await inv.act(phone, 'Recall');
  // The first browser still holds the lock from its recall; the phone takes it over and saves a
  // different quantity.
  await inv.answer(phone, 'Unlock');
  await inv.type(phone, 'Coffee', { Quantity: '26' });
  await inv.save(phone);
  const corrected = await inv.stockOnHand(office, 'Coffee beans');
  expect(corrected).toBeGreaterThan(before);
  // The page now repeats a save that rests on the old state. It must be refused, or the phone's 26
  // would be overwritten.
  await button(page, 'Save').click();
  await dismissAlert(page, 'changed on another terminal');
  expect(await inv.stockOnHand(office, 'Coffee beans')).toBe(corrected);

  await inv.show(phone, 'GRN-0002');
  await inv.act(phone, 'Recall');
  await expect(inv.form(phone)).toBeVisible();
  // Kept whole, not just counted, so that the end of the test can show that it is still the very
  // same lock of the phone.
  const held = await office.demo('table/lock');
  expect(held).toHaveLength(1);
  // The remark alone is worth a question, but for who means to leave.
  await button(page.getByRole('banner'), 'Menu').click();
  await button(page.locator('ion-menu'), 'Goods return').click();
  await inv.answer(page, 'Cancel');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  // Listening starts before the click, so the request cannot slip by. Waiting for its answer as
  // well makes sure that the page has finished asking about the lock before the table is compared.
  const asked = page.waitForRequest((sent) => !!sent.postData()?.includes('checkislock'));
  await button(page, 'Cancel').click();
  await (await asked).response();
  await inv.backInRegister(page);
  expect(await office.demo('table/lock')).toEqual(held);
});

test('a direct receipt is priced, recalled and corrected', async ({ page, office }) => {
  await inv.openInventory(page);
  await inv.openRegister(page, 'Goods receipt');
  await inv.newDocument(page);
  await inv.pick(page, 'Vendor', 'Millstone');
  await field(page, 'Vendor invoice').fill('D-7');
  await field(page, 'Order Discount').fill('10');
  await inv.addLines(page, [SAFFRON, WINE]);
  // A price with three decimals must stay as typed and not be rounded to 0.13.
  await inv.type(page, WINE, { Quantity: '300', Price: '0.125' });
  await expect(inv.cell(page, WINE, 'Price').getByRole('textbox')).toHaveValue('0.125');
  await inv.addLines(page, ['Packing'], 'Add extra charge');
  await office.demo('faults', { path: SAVE, kind: 'http', times: 1 });
  await button(page, 'Save').click();
  await inv.answer(page, 'Yes');
  await dismissAlert(page, 'ZQ_N_GRN_01');
  // The form has survived the failed save and can still be changed.
  await inv.type(page, WINE, { Quantity: '8' });
  await expect(inv.grandTotal(page)).toHaveText('95.85');
  await inv.save(page);

  await inv.show(page, 'D-7');
  await inv.act(page, 'Recall');
  // The recalled receipt shows the total with which it was saved, so loading it has not
  // recalculated the discount or the charge differently.
  await expect(inv.form(page).locator('.grand span')).toHaveText('95.85');
  await expect(button(inv.line(page, 'Packing'), 'Packing')).toHaveCount(0);
  // A saved line is not simply dropped: a reason is asked for, and the line is sent along marked
  // as void.
  await button(inv.line(page, WINE), 'Remove').click();
  await inv.choose(page, 'No longer needed');
  // Pressing the name exchanges the item within its line. The line keeps its id, which is why the
  // request below has the oil as a changed line and not as a new one.
  await button(inv.line(page, SAFFRON), SAFFRON).click();
  await page.getByRole('dialog').locator('search-field input').fill('Olive');
  await expect(page.getByRole('option')).toHaveCount(1);
  await inv.choose(page, 'Olive oil');
  await expect(inv.line(page, 'Olive oil')).toBeVisible();
  const request = page.waitForRequest((sent) => !!sent.postData()?.includes(SAVE));
  await inv.save(page);
  // The body is JSON with a field `data` that is itself JSON text, hence two rounds of parsing.
  // The inner value is a list, of which the first folio is taken.
  const [folio] = JSON.parse(((await request).postDataJSON() as { data: string }).data) as PurchaseFolio[];
  const id = expect.stringMatching(/^\d+$/);
  // Only the named properties are compared, but the lists must agree in length: two items and two
  // payments. The customer and the tax stay at updated 0, and the removed wine carries both the
  // void mark and its reason.
  expect(folio).toMatchObject({
    order: { customer: { updated: 0 } },
    items: [
      {
        name: 'Olive oil',
        foliodetailunkid: id,
        updated: 1,
        taxgroupchanged: 1,
        oldtaxes: id,
        taxes: [{ updated: 0 }],
      },
      { name: WINE, isvoid: 1, updated: -1, reasonunkid: id },
    ],
    payments: [{ updated: 1 }, { updated: 1 }],
  });
  // After the correction the document has a single stock movement, that of the oil; those of the
  // saffron and the wine are gone.
  const moves = await office.demo(`table/stock_move?document=${folio.order.foliounkid}`);
  expect(moves).toMatchObject([{ item: folio.items[0].linkmappingunkid }]);
});
