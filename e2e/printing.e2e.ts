/*
 * Puts orders through printers that work, hang, are off or are reached by way of a relay window,
 * and checks what came out on paper. The tests share a pattern: open the order screen or sign in,
 * tap an order together and save it, then compare the tickets of the printer concerned. In
 * between, several tests break something: they reload, kill the page, plant a fault in the back
 * office or switch a printer. As the expected list is the printer's whole output, it also shows
 * that nothing printed twice; some tests pause before they look for tickets that must not come.
 */
import { readFileSync } from 'node:fs';
import type { Page, Route } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect, test } from './fixtures.ts';
import { isSave, killDuring, reloadOnceSaved, setNetwork } from './network-steps.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  foliosWith,
  line,
  lines,
  menuSide,
  NO_HISTORY,
  openOrderScreen,
  pick,
  press,
  quickPay,
  recall,
  save,
  shownTotal,
  tapItem,
  typeOnKeypad,
} from './order-steps.ts';
import { drawerOpenings, expectTickets, printedOn, switchPrinter, ticketsOf } from './print-steps.ts';
import { codesOnTicket, isInstalled, readEscPos, readPdf } from './readers/printer-bytes.ts';
import { payCash } from './settlement-steps.ts';
import { button, dismissAlert, logOut, signIn } from './steps.ts';
import { notPrinted } from './till-steps.ts';
import { landOn, openFromMenu, summary, summaryRows } from './summary-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const RIBS = 'Barbecue ribs';
const JUICE = 'Orange juice';
const COFFEE = 'Flat white';
/** A port on which nothing listens. */
const NOBODY = 65531;
const NOT_REACHED = 'we are unable to connect to the printer with the provided details';

const numberOf = async (office: BackOffice) => (await foliosWith(office, RIBS))[0].guestdata.display_order_no;

async function setQuantity(page: Page, quantity: string): Promise<void> {
  await line(page, RIBS)
    .getByRole('button', { name: /^Quantity/ })
    .tap();
  await typeOnKeypad(page, quantity);
}

/** Long enough for a print that nobody has asked for. */
const pause = (page: Page) => page.waitForTimeout(3000);

test('the kitchen gets each change once, the guest a check and a receipt', async ({ page, office }) => {
  await openOrderScreen(page);
  await tapItem(page, 'Mains', RIBS);
  await setQuantity(page, '3');
  await button(line(page, RIBS), RIBS).tap();
  await answer(page, 'Remark');
  await dialog(page).getByRole('textbox').first().fill('<img src=x onerror="window.hacked=1">');
  await answer(page, 'Add');
  await answer(page, 'Done');
  await dialogsClosed(page);
  // The double click must save once. The remark goes as plain text: the ticket shows the markup
  // letter for letter, and `window.hacked` stays unset because no image was made of it.
  await button(page, 'Save').dblclick({ delay: 40 });
  const first = /New Order[^]*\n3 Barbecue ribs\n! <img src=x onerror="window.hacked=1">\n/;
  await expectTickets(office, 'Kitchen', first);
  expect(await page.evaluate('window.hacked')).toBeUndefined();

  const number = await numberOf(office);
  await recall(page, number);
  await button(line(page, RIBS), 'One more').tap();
  await button(line(page, RIBS), 'One more').tap();
  await save(page);
  await recall(page, number);
  // The tickets carry the change, not the new total. From 3, two taps make 5 and print 'Running'
  // with 2; setting 2 then takes away 5 - 2 = 3, which prints as a void with its reason.
  await setQuantity(page, '2');
  await answer(page, 'Void');
  await pick(page, 'Guest changed their mind');
  await dialogsClosed(page);
  await save(page);
  const tickets = [
    first,
    /Running[^]*\n2 Barbecue ribs\n/,
    /\n3 Barbecue ribs\nVOID Guest changed their mind\n/,
  ];
  await expectTickets(office, 'Kitchen', ...tickets);

  await recall(page, number);
  await button(line(page, RIBS), RIBS).tap();
  await answer(page, 'Remark');
  await dialog(page).getByRole('textbox').first().fill('Nut allergy');
  await answer(page, 'Add');
  await answer(page, 'Done');
  await dialogsClosed(page);
  await press(page, 'Save');
  // A remark on a dish that was sent before gives no ticket, and the alert says so. That's why the
  // last check of the kitchen still expects the same three.
  await dismissAlert(page, 'the kitchen has not been told');
  await dialogsClosed(page);

  await recall(page, number);
  const total = `Total $ ${(await shownTotal(page)).toFixed(2)}`;
  await button(page, 'Print').dblclick({ delay: 40 });
  // One check despite the double click. Its pattern has no line between the heading and 'Order',
  // so a COPY mark would fail it; the next print must bear that mark.
  await expectTickets(office, 'Receipt', /Guest check\nOrder/);
  await press(page, 'Print');
  await expectTickets(office, 'Receipt', total, /Guest check\nCOPY\n/);
  await quickPay(page);
  const [, , receipt] = await expectTickets(office, 'Receipt', total, total, total);
  expect(receipt).toMatch(/Receipt \d+\nOrder/);
  // Two checks and a receipt went through this printer, but the drawer opened once. The counters
  // below agree: 2 checks, 1 receipt.
  expect(await drawerOpenings(office)).toBe(1);
  await expect
    .poll(() => foliosWith(office, RIBS))
    .toMatchObject([{ guestdata: { guestcheck_print_counter: 2, receipt_print_counter: 1 } }]);
  await expectTickets(office, 'Kitchen', ...tickets);
  expect(await ticketsOf(office, 'Bar')).toEqual([]);
});

test('a printer that is off or hangs is named, and holds up nothing', async ({ page, office }) => {
  await openOrderScreen(page);
  const saveBoth = async () => {
    await tapItem(page, 'Mains', RIBS);
    await tapItem(page, 'Cold drinks', JUICE);
    await save(page);
  };
  const notice = page.getByText(`Kitchen: ${NOT_REACHED}`).first();
  await switchPrinter(office, 'Kitchen', 'hang');
  await saveBoth();
  await expectTickets(office, 'Bar', JUICE);
  await tapItem(page, JUICE);
  await expect(lines(page)).toHaveCount(1);
  await expect(notice).toBeVisible({ timeout: 20_000 });
  // The notice has to be gone before the next round, or the check after switching off would find
  // this one.
  await expect(notice).toBeHidden({ timeout: 20_000 });

  await switchPrinter(office, 'Kitchen', 'off');
  await saveBoth();
  await expect(notice).toBeVisible();
  await expectTickets(office, 'Bar', JUICE, JUICE);
  expect(await ticketsOf(office, 'Kitchen')).toEqual([]);
});

/** The bar has a label printer too. */
async function openBar(page: Page): Promise<void> {
  await signIn(page, 'manager', { outlet: 'Garden Bar' });
  await expect(menuSide(page).locator('.tile').first()).toBeVisible();
}

test('tickets, labels and receipts outlive a reload right after the tap', async ({ page, office }) => {
  await openBar(page);
  await tapItem(page, 'Coffee and tea', COFFEE);
  await press(page, 'Save');
  await reloadOnceSaved(page);
  const first = /New Order[^]*\n1 Flat white\n/;
  await expectTickets(office, 'Bar', first);
  await expectTickets(office, 'Labels', COFFEE);
  await tapItem(page, 'Coffee and tea', COFFEE);
  await page.getByRole('button', { name: /^Quick pay/ }).tap();
  await reloadOnceSaved(page);
  // Paying an order that wasn't saved before sends its ticket and label too: two of each by now.
  // There is one receipt, as the first order was saved without being paid.
  await expectTickets(office, 'Bar', first, first);
  await expectTickets(office, 'Labels', COFFEE, COFFEE);
  const receipt = /Receipt \d+\nOrder/;
  await expectTickets(office, 'Receipt', receipt);

  // From a list, and while the payment is still on its way.
  await press(page, 'Close');
  await openFromMenu(page, 'Order summary');
  await office.demo('faults', { path: 'order/save', kind: 'delay', ms: 1500 });
  await summaryRows(page).getByRole('button', { name: /^Pay/ }).first().tap();
  await payCash(page);
  // The list of planted faults is empty once the save has met its delay of 1500 ms, so the reload
  // falls while the reply is held back. Reloading earlier could come before the request was sent.
  await expect.poll(() => office.demo('faults')).toEqual([]);
  await page.reload();
  await expectTickets(office, 'Receipt', receipt, receipt);
});

test('what has not printed is listed until somebody answers, and prints as if for the first time', async ({
  page,
  office,
}) => {
  const notice = notPrinted(page);
  await openOrderScreen(page);
  await switchPrinter(office, 'Kitchen', 'off');
  const takeRibs = async () => {
    await tapItem(page, 'Mains', RIBS);
    await save(page);
  };
  await takeRibs();
  await takeRibs();
  const numbers = (await foliosWith(office, RIBS)).map(({ guestdata }) => guestdata.display_order_no);
  await expect(notice).toContainText(numbers.join(', '), { timeout: 20_000 });
  // Also on the login page, where nothing else has words of ours.
  await press(page, 'Close');
  await logOut(page);
  await page.reload();
  await expect(notice).toContainText(numbers.join(', '));
  await expect(button(notice, 'Print')).toBeVisible();
  await signIn(page);
  await switchPrinter(office, 'Kitchen', 'on');
  // Time has to pass here, as a list that is empty at once proves nothing: neither the printer's
  // return nor the sign-in may print before somebody taps Print.
  await pause(page);
  expect(await ticketsOf(office, 'Kitchen')).toEqual([]);
  await button(notice, 'Print').tap();
  await expectTickets(office, 'Kitchen', 'New Order', 'New Order');
  await expect(notice).toHaveCount(0);

  await switchPrinter(office, 'Kitchen', 'off');
  await takeRibs();
  await button(notice, 'Not needed').tap();
  await switchPrinter(office, 'Kitchen', 'on');
  await page.reload();
  await pause(page);
  await expect(notice).toHaveCount(0);
  expect(await ticketsOf(office, 'Kitchen')).toHaveLength(2);
});

test('a ticket outlives a kill during the save, before the print and during the print', async ({
  page,
  office,
}) => {
  await openOrderScreen(page);
  await tapItem(page, 'Mains', RIBS);
  await killDuring(page, office, isSave);
  await expect(lines(page)).toHaveCount(1);
  await press(page, 'Save');
  await reloadOnceSaved(page);
  await expectTickets(office, 'Kitchen', `1 ${RIBS}`);
  expect(await foliosWith(office, RIBS)).toHaveLength(1);

  const twice = ['New Order', 'Re-print KOT'];
  for (const [onLine, tickets] of [
    [true, twice],
    [false, [...twice, ...twice]],
  ] as const) {
    await tapItem(page, 'Cold drinks', JUICE);
    // Such a property can't be given another value on the same object, as defineProperty makes it
    // fixed by default. The second round works because the kill leaves a new document.
    await page.evaluate((value) => Object.defineProperty(navigator, 'onLine', { value }), onLine);
    await killDuring(page, office, (_, url) => url.includes('/dev/tcp?name=Bar'));
    // Both prints come out: 'New Order' from the request that was cut off, 'Re-print KOT' from the
    // page that came back. Two per round make two, then four, whichever value `onLine` has.
    await expectTickets(office, 'Bar', ...tickets);
  }

  // The order comes back paid, so that any save of it ends the settlement.
  await tapItem(page, 'Cold drinks', JUICE);
  await killDuring(page, office, isSave, () => page.getByRole('button', { name: /^Quick pay/ }).tap());
  await expect(lines(page)).toHaveCount(1);
  // Close may not leave a paid order whose save is unconfirmed: 'No' stays on it, and a plain Save
  // then brings the receipt, without a second tap on Quick pay.
  await press(page, 'Close');
  await expect(dialog(page)).toContainText('Save the order first');
  await answer(page, 'No');
  await press(page, 'Save');
  await expectTickets(office, 'Receipt', /Receipt \d+\nOrder/);
});

test('a change that was cut off reaches the kitchen, though the back office knows no repeat or the order has moved on', async ({
  page,
  office,
}) => {
  await openOrderScreen(page);
  await tapItem(page, 'Mains', RIBS);
  await save(page);
  const number = await numberOf(office);
  // Recalls the order unless it's open, adds one dish, cuts off the save, and then wipes `taken`
  // and `lastSender` in the folio. `set` is spread last, so a caller can add to these values or
  // override them. It ends with the order back on the screen.
  const raiseAndKill = async (set: object, isOpen = false) => {
    if (!isOpen) await recall(page, number);
    await button(line(page, RIBS), 'One more').tap();
    await killDuring(page, office, isSave);
    await office.demo('table/folio', { set: { taken: [], lastSender: null, ...set } });
    await expect(lines(page)).toHaveCount(1);
  };
  const added = /Running[^]*\n1 Barbecue ribs\n/;

  await expectTickets(office, 'Kitchen', 'New Order');
  await raiseAndKill({});
  await save(page);
  await expectTickets(office, 'Kitchen', 'New Order', added);

  await raiseAndKill({});
  await button(line(page, RIBS), 'One more').tap();
  await save(page);
  const twoAdded = /Running[^]*\n2 Barbecue ribs\n/;
  // The kitchen gets what it hasn't heard of yet: one from the cut-off save and one tapped since,
  // 2 on a single ticket. The round with two cut-offs likewise gives 1 + 1 + 1 = 3.
  await expectTickets(office, 'Kitchen', 'New Order', added, twoAdded);

  // Cut off twice, each time with another quantity, and nobody else has touched it.
  for (const isOpen of [false, true]) await raiseAndKill({}, isOpen);
  await button(line(page, RIBS), 'One more').tap();
  await save(page);
  const threeAdded = /Running[^]*\n3 Barbecue ribs\n/;
  await expectTickets(office, 'Kitchen', 'New Order', added, twoAdded, threeAdded);

  // With another terminal's remark in the folio, a further save is refused, yet the cut-off dish
  // still reaches the kitchen. Its ticket comes once; the second attempt, refused as well, adds
  // none.
  await raiseAndKill({ guestdata: { remarks: 'From another terminal' } });
  await button(line(page, RIBS), 'One more').tap();
  await tapItem(page, 'Cold drinks', JUICE);
  for (const attempt of ['first', 'second']) {
    await press(page, 'Save');
    await test.step(attempt, () => dismissAlert(page, 'changed on another terminal'));
    await expectTickets(office, 'Kitchen', 'New Order', added, twoAdded, threeAdded, added);
  }
  expect(await ticketsOf(office, 'Bar')).toEqual([]);
  // 1 at first, then 1 + 2 + 3 + 1 from the rounds make 8. The last tap on 'One more' and the
  // juice were refused, so neither shows up here or at the bar.
  expect(await foliosWith(office, RIBS)).toMatchObject([{ orderdata: [{ quantity: 8 }] }]);
});

test('a save that was cut off reaches the kitchen, though the waiter closes the order that came back', async ({
  page,
  office,
}) => {
  const giveUp = async () => {
    await expect(lines(page)).toHaveCount(1);
    await press(page, 'Close');
    await answer(page, 'Yes');
    await expect(lines(page)).toHaveCount(0);
  };
  await openOrderScreen(page);
  await tapItem(page, 'Cold drinks', JUICE);
  await office.demo('faults', { path: 'order/save', kind: 'http', status: 500 });
  await press(page, 'Save');
  await dismissAlert(page, 'Error While saving Order');
  await giveUp();

  await page.goto('/');
  await tapItem(page, 'Mains', RIBS);
  await killDuring(page, office, isSave);
  await giveUp();
  const notice = page.getByText('had been saved already');
  await expect(notice).toBeVisible();
  const ticket = /New Order[^]*\n1 Barbecue ribs\n/;
  await expectTickets(office, 'Kitchen', ticket);

  await page.goto('/');
  await tapItem(page, 'Mains', RIBS);
  await killDuring(page, office, isSave);
  // This dish is tapped after the cut-off save and given up with the order, so the second ticket
  // also says 1, not 2.
  await button(line(page, RIBS), 'One more').tap();
  // Known to be offline, the terminal asks as soon as the line is back.
  await setNetwork(page, false);
  await giveUp();
  await expect(notice).toBeHidden();
  await setNetwork(page, true);
  await expect(notice).toBeVisible();
  await expectTickets(office, 'Kitchen', ticket, ticket);
  expect(await ticketsOf(office, 'Bar')).toEqual([]);
});

test('other programs read the codes on a printed receipt and in its PDF @phone', async ({ page, office }) => {
  test.skip(!isInstalled('zbarimg') || !isInstalled('pdftoppm'), 'zbar or poppler is not installed');
  await office.demo('table/company', { set: { eInvoiceEnabled: '1', allow_custom_receipt: 1 } });
  await landOn(page, office, '0');
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Mains', RIBS);
  await quickPay(page);
  const [receipt] = await expectTickets(office, 'Receipt', 'Total');
  const total = /Total \$ (\S+)/.exec(receipt)![1];
  // The drawer's pulse is a print job of its own and comes before the receipt. ticketsOf leaves it
  // out, as it has no cut, but printedOn counts it; so the copy further down is the third entry.
  const [pulse, printed] = (await printedOn(office, 'Receipt')).map(({ bytes }) =>
    Buffer.from(bytes, 'base64'),
  );
  expect((await readEscPos(pulse)).commands).toEqual(['ESC @', 'ESC p']);
  // The text after 'QR-Code:' is Base64; decoded, it has to hold the house's name and, further on,
  // the total that was printed.
  const [code] = await codesOnTicket(printed);
  expect(Buffer.from(code.replace('QR-Code:', ''), 'base64').toString()).toMatch(
    new RegExp(`Brindlecove Kitchen[^]+${total}`),
  );

  const [{ foliounkid, guestdata }] = await foliosWith(office, RIBS);
  const marketplace = { business_name: 'Swiggy', online_platform_ref_id: '4711-0815' };
  await office.demo('table/folio', { where: { foliounkid }, set: { guestdata: marketplace } });
  await page.reload();
  await page.getByRole('tab', { name: /^Settled/ }).tap();
  const act = async (name: string) => {
    await summaryRows(page).getByRole('checkbox', { name: guestdata.display_order_no, checked: false }).tap();
    await button(summary(page).locator('.actions'), name).tap();
  };
  await act('Reprint receipt');
  await expect(button(page.locator('custom-receipt'), 'Print bill')).toBeVisible();
  await button(page.locator('custom-receipt'), 'Print').tap();
  await expectTickets(office, 'Receipt', 'Total', 'COPY');
  // The folio has been turned into a marketplace order, so the copy carries a barcode with its
  // reference ahead of the same QR code as before.
  const codes = ['CODE-128:4711-0815', code];
  const [, , copy] = await printedOn(office, 'Receipt');
  expect(await codesOnTicket(Buffer.from(copy.bytes, 'base64'))).toEqual(codes);

  await act('Create PDF');
  await expect(dialog(page).getByRole('document')).toContainText(total);
  const download = page.waitForEvent('download');
  await answer(page, 'Download');
  const file = await download;
  expect(file.suggestedFilename()).toBe(`${guestdata.display_order_no}.pdf`);
  expect(readPdf(readFileSync(await file.path()))).toEqual({ pageSize: [227, 652], codes });
});

test('the web prints through the relay window, which takes jobs from the application only', async ({
  page,
  office,
  context,
}) => {
  const { servicePort } = await office.demo<{ servicePort: number }>('printers');
  const [{ terminalunkid, devicelist }] =
    await office.demo<{ terminalunkid: string; devicelist: { devicetype: string }[] }[]>('table/terminal');
  // Keeps all devices but sends them through the service; the receipt printer gets the port
  // without a listener, so its print fails while kitchen and bar work.
  const served = devicelist.map((device) => ({
    ...device,
    connectiontype: 'VELTRASERVICE',
    deviceport: device.devicetype === 'RECEIPTPRINTER' ? NOBODY : servicePort,
  }));
  await office.demo('table/terminal', { where: { terminalunkid }, set: { devicelist: served } });
  await page.addInitScript("globalThis.PLATFORM = 'web'");
  await openOrderScreen(page);
  // Over a slow line, the window is there long before its page.
  const comeLate = async (route: Route) => {
    await page.waitForTimeout(3000);
    await route.continue();
  };
  // Delays the first load of the relay's page alone; the jobs have to wait for the page, or the
  // tickets of this save would be lost.
  await context.route('**/printing.html*', comeLate, { times: 1 });
  await tapItem(page, 'Mains', RIBS);
  await tapItem(page, 'Cold drinks', JUICE);
  await save(page);
  await expectTickets(office, 'Kitchen', RIBS);
  await expectTickets(office, 'Bar', JUICE);
  await tapItem(page, 'Mains', RIBS);
  await quickPay(page);
  await expect(page.getByText(`Receipt: ${NOT_REACHED}`)).toBeVisible();
  await expect.poll(() => context.pages()).toHaveLength(1);

  // Somebody closes the window while it still waits for a printer.
  await switchPrinter(office, 'Kitchen', 'hang');
  const waiting = context.waitForEvent('page');
  const sent = context.waitForEvent('request', (request) => request.url().endsWith(`:${servicePort}/test`));
  await tapItem(page, 'Mains', RIBS);
  await save(page);
  // Closing sooner might hit the window before the job is out; here the request has left and the
  // printer hangs, so the print must be reported and listed.
  await sent;
  await (await waiting).close();
  await expect(page.getByText(`Kitchen: ${NOT_REACHED}`)).toBeVisible();
  await expect(notPrinted(page)).toBeVisible();

  const foreign = office.url.replace('localhost', 'foreign.localhost');
  await page.goto(`${foreign}/terms.html`);
  const job = {
    deviceip: '127.0.0.1',
    deviceport: servicePort,
    devicename: 'Labels',
    htmlarray: [{ htmldata: 'Hello' }],
  };
  const handOver = async () => {
    const opened = context.waitForEvent('page');
    const relay = await page.evaluateHandle((url) => window.open(url), `${office.url}/printing.html`);
    // The page has to be loaded before the message goes out. '*' makes the browser deliver it
    // whatever the window's origin, so a refusal comes from the relay page itself.
    await expect((await opened).getByRole('heading')).toHaveText('Printing In Progress');
    await relay.evaluate((view, jobs) => view?.postMessage(jobs, '*'), JSON.stringify([job]));
  };
  await handOver();
  await page.waitForTimeout(1000);
  expect(await printedOn(office, 'Labels')).toEqual([]);

  await context.route('**/environment.js', async (route) => {
    const body = await (await route.fetch()).text();
    await route.fulfill({ body: `${body}\nglobalThis.applicationHostName = '${foreign}';` });
  });
  // Same page, same job; the one difference is that the environment now names this origin as the
  // application's. That shows the first refusal was about the origin, not a faulty job.
  await handOver();
  await expectTickets(office, 'Labels', 'Hello');
});

test('a page of another origin reaches no printer, and ours only those of the list', async ({
  page,
  office,
}) => {
  const { servicePort } = await office.demo<{ servicePort: number }>('printers');
  const doors = [
    `${office.url}/dev/tcp?ip=127.0.0.1`,
    `${office.url}/cgi-bin/epos/service.cgi`,
    `http://127.0.0.1:${servicePort}/test`,
  ];
  const knock = (urls: string[]) =>
    page.evaluate(async (all) => {
      // `no-cors` sends the request without letting the page read the reply, so the outcome can be
      // seen just at the printers.
      for (const url of all) await fetch(url, { method: 'POST', mode: 'no-cors', body: 'Kitchen|Hello' });
    }, urls);

  // A name that leads to this computer, so that `Origin` and `Host` agree.
  const foreign = office.url.replace('localhost', 'foreign.localhost');
  await page.goto(`${foreign}/terms.html`);
  await knock([...doors, `${foreign}/dev/tcp?ip=127.0.0.1`]);
  await page.goto(`${office.url}/terms.html`);
  await knock([`${office.url}/dev/tcp?ip=127.0.0.9`, `${office.url}/dev/tcp?name=Cellar`]);
  expect(await office.demo('printed')).toEqual([]);

  await knock(doors);
  // The very doors that stayed shut above print from our own page, one job each: 3. Without this,
  // dead doors would pass the test too.
  expect(await printedOn(office, 'Kitchen')).toHaveLength(3);
});
