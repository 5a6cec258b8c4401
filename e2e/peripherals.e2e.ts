/*
 * Drives a till and a second terminal through a printer set-up, then an order past the customer
 * display and the pole. In the first test `till` and `page` are separate browsers that share one
 * `office`, which both plants faults and tells what the test printers got. The steps lean on each
 * other: the till needs its printer, then has to print for all, before the terrace terminal can
 * have cloud printing on. Ticket checks compare the printer's whole list, so a surplus ticket
 * fails them as surely as a missing one.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import {
  answer,
  dialog,
  dialogsClosed,
  NO_HISTORY,
  openOrderScreen,
  quickPay,
  tapItem,
} from './order-steps.ts';
import { expectTickets, tearOff } from './print-steps.ts';
import { button, dismissAlert, expectFirstPage, setFirstPage, signIn } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';
import { notPrinted, printForAll } from './till-steps.ts';

test.use({ officeOptions: NO_HISTORY });

const RIBS = 'Barbecue ribs';

async function openSettingsAs(page: Page, terminal: string): Promise<void> {
  await signIn(page, 'manager', { outlet: 'Kitchen', newTerminal: terminal });
  await openFromMenu(page, 'Peripheral Settings');
}

async function choose(page: Page, label: string, option: string): Promise<void> {
  // The pattern is tied to the start alone, so the button's name may go on after the label. The
  // label goes into it unescaped, so one with brackets or dots would need escaping.
  await dialog(page)
    .getByRole('button', { name: new RegExp(`^${label}`) })
    .click();
  // Sought on the whole page, not within the dialog. Without `exact`, 'Kitchen' would match
  // 'Kitchen ticket' as well.
  await page.getByRole('option', { name: option, exact: true }).click();
}

test('a till gets a kitchen printer, and a second terminal prints through it as long as it is on', async ({
  page,
  openBrowser,
  office,
}) => {
  await office.demo('peripherals', {});
  await setFirstPage(office, 'manager', '0');
  const till = await openBrowser({ platform: 'electron' });

  await openSettingsAs(till, 'Counter');
  await button(till, 'KOT Printer').click();
  // What there is to choose comes after the dialog.
  const asked = ['terminalapp/devicelist', 'combolist/printingtemplate'].map((words) =>
    till.waitForRequest((sent) => !!sent.postData()?.includes(words)),
  );
  // Both waits are already running before this click, so neither request can slip by; the loop
  // below then holds on until both replies are in.
  await button(till, 'Add').click();
  for (const request of asked) await (await request).response();
  await button(dialog(till), 'Save').click();
  await expect(dialog(till).locator('[aria-invalid=true]')).toHaveCount(2);
  await choose(till, 'Virtual device', 'Kitchen');
  await choose(till, 'Install Printer List', 'Labels');
  await choose(till, 'Default Template', 'Kitchen ticket');
  await button(till, 'Test Print').click();
  await expectTickets(office, 'Labels', /REC-555[^]*Chicken Wings/);
  // Empties the list, since later checks count from its start: the ribs are to be the one ticket
  // on it.
  await tearOff(office);

  await office.demo('faults', { path: 'terminalapp/edit', kind: 'reply', reply: { message: 'Not now' } });
  await button(dialog(till), 'Save').click();
  await dismissAlert(till, 'Not now');
  // The refused save has left the dialog open. Now a double click must not add the printer twice:
  // a list with one pattern demands exactly one article.
  await button(dialog(till), 'Save').dblclick();
  await dialogsClosed(till);
  await expect(till.getByRole('article')).toHaveText([
    /Windows Printer.*Labels.*Kitchen.*All Order Type : +Kitchen ticket/,
  ]);

  await openSettingsAs(page, 'Terrace');
  const viaCloud = page.getByRole('checkbox', { name: 'Active Cloud Print' });
  await viaCloud.click();
  await dismissAlert(page, 'No terminal prints for this outlet');
  await expect(viaCloud).not.toBeChecked();

  await printForAll(till, 'Counter');
  // Nothing is clicked on this page in between: the box ticks itself once the till prints for all.
  await expect(viaCloud).toBeChecked();
  await expect(button(page, 'KOT Printer')).toHaveCount(0);
  await expect(page.locator('.footbar .cloudserver-active')).toBeVisible();

  await page.reload();
  await expectFirstPage(page);
  await openFromMenu(page, 'Take away');
  await tapItem(page, 'Mains', RIBS);
  await button(page, 'Save').click();
  // The till's complaint about the receipt, for which it has no printer, comes back to the sender.
  await dismissAlert(page, 'Please configure Receipt template');
  await expectTickets(office, 'Labels', RIBS);

  await till.context().close();
  await tapItem(page, 'Mains', RIBS);
  await button(page, 'Save').click();
  await expect(page.getByText("The terminal that prints for this outlet can't be reached")).toHaveCount(1);
  await answer(page, 'OK');
  // Still one ticket: the second order hasn't reached the printer.
  await expectTickets(office, 'Labels', RIBS);

  // The next order joins the first, and nobody is interrupted.
  await expect(notPrinted(page)).toBeVisible();
  await tapItem(page, 'Mains', RIBS);
  await button(page, 'Save').click();
  await expect(notPrinted(page)).toContainText(/\S+-\d+, \S+-\d+/);
  await expect(page.locator('alert-modal')).toHaveCount(0);
});

test('the guest follows the order on the customer display and the pole', async ({
  page,
  context,
  office,
}) => {
  await office.demo('displays', {});
  const desk = await context.newPage();
  await desk.goto('/demo/displays.html');
  const [customer, pole] = [desk.locator('#customer'), desk.locator('#pole')];
  await page.bringToFront();
  await openOrderScreen(page);
  await expect(pole).toHaveText(/Welcome/);

  await tapItem(page, 'Mains', RIBS);
  await expect(customer).toContainText(`1 ${RIBS}`);
  await expect(pole).toContainText(/Barbecue ribs\s+Total: \d/);

  await office.demo('display/customer', { off: 1 });
  await tapItem(page, RIBS);
  await expect(page.getByText(/Lost connection to Customer Display, retrying in 00:/)).toBeVisible();
  await office.demo('display/customer', { off: 0 });
  await button(page, 'Retry Now').click();
  // The dish tapped during the outage counts too: one before and one while the display was off
  // make 2.
  await expect(customer).toContainText(`2 ${RIBS}`);

  await page.reload();
  await expect(pole).toContainText(RIBS);

  // What was refused isn't paid, on no display.
  await office.demo('faults', { path: 'order/save', kind: 'reply', reply: { status: 'error' } });
  await page.getByRole('button', { name: /^Quick pay/ }).tap();
  await dismissAlert(page, 'The order was not saved');
  await expect(customer).toContainText(`2 ${RIBS}`);
  // Both go on to the next order after two or three seconds.
  await Promise.all([
    expect(customer).toContainText('Change'),
    expect(pole).toContainText('Thank You'),
    quickPay(page),
  ]);
});
