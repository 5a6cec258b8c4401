/*
 * Tests the page in a browser against the demo back office: device cards and their editor, the
 * print switches, the question before unsaved ticks are lost, and the cloud print box. Each test
 * starts with open, which resets the demo, signs a user in and only then creates the page, because
 * the page loads its state on creation. Outcomes are checked in the services and storage as well
 * as on screen.
 */
import { TestBed } from '@angular/core/testing';
import { onTestFinished } from 'vitest';
import { page } from 'vitest/browser';
import { Common } from '../../core/common.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { PrinterCatalog } from '../../services/peripherals/printer-catalog.ts';
import { TerminalDevices } from '../../services/peripherals/terminal-devices.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { demo } from '../../testing/back-office.ts';
import { allClosed, button, textsOf } from '../../testing/dialog-gestures.ts';
import { signIn } from '../../testing/sign-in.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { PeripheralSettingsPage } from './peripheral-settings.page.ts';

const viaCloud = page.getByRole('checkbox', { name: 'Active Cloud Print' });

/**
 * Returns a spy that answers alerts with true and keeps them off the screen. Questions asked
 * through confirm still appear, and the tests click their buttons.
 */
async function open(user: string) {
  await demo('reset', {});
  await signIn(user);
  const fixture = TestBed.createComponent(PeripheralSettingsPage);
  // Ionic's router outlet gives this class to the pages it shows; a page created directly has to
  // be given it.
  (fixture.nativeElement as HTMLElement).className = 'ion-page';
  fixture.autoDetectChanges();
  return vi.spyOn(TestBed.inject(AlertService), 'showAlertMessage').mockResolvedValue(true);
}

// Wide enough for the entries and the panel side by side, as the tests use both in turn.
beforeEach(() => page.viewport(1280, 800));

it("a card's buttons act on that device, wherever it stands in the list", async () => {
  await open('manager');
  const terminal = TestBed.inject(TerminalDevices);
  const printer = (devicetype: string, devicename: string) => ({
    devicetype,
    devicename,
    connectiontype: 'NATIVEPRINTING',
  });
  // The kitchen printer stands between the two mini reports on purpose: 'Gone' is the second card
  // but the third device, so acting by the card's position would hit 'Kitchen'.
  await terminal.saveDevices([
    printer('MINIREPORT', 'Bar'),
    printer('KOTPRINTER', 'Kitchen'),
    printer('MINIREPORT', 'Gone'),
  ]);

  await page.getByRole('button', { name: /^Mini Report/ }).click();
  await button('Edit').nth(1).click();
  // The name shown proves which device the editor was opened for.
  await expect.element(page.getByText('Gone (Currently Not Available)')).toBeVisible();
  await button('Cancel').click();
  await allClosed();
  await button('Delete').nth(1).click();
  await button('Yes').click();

  await expect.poll(() => terminal.devices.map((device) => device['devicename'])).toEqual(['Bar', 'Kitchen']);
  await expect.poll(() => textsOf('article')).toEqual([expect.stringContaining('Printer Name : Bar')]);
});

it('a digital receipt is set up from pick lists, once the catalogue offers it', async () => {
  const method = PrinterCatalog.printerTypeList.find(({ id }) => id === 'digital_receipt')!;
  // The catalogue is one object shared by the whole module, so the changed entry has to be put
  // back for later tests.
  const asItWas = { ...method };
  // Registered before the change, so the entry is restored even when the test fails.
  onTestFinished(() => void Object.assign(method, asItWas));
  // Offers the method on this platform and for this kind of printer, which brings it into the pick
  // list.
  Object.assign(method, { platform: ['electron'], printer: ['MINIREPORT'] });
  const choose = async (label: string, name: string) => {
    await page.getByRole('button', { name: new RegExp(`^${label}`) }).click();
    await page.getByRole('option', { name }).click();
  };
  await open('manager');
  await page.getByRole('button', { name: /^Mini Report/ }).click();
  await button('Add').click();
  await choose('Printer Type', 'Digital Receipt');
  await choose('Send Via', 'Email');
  await choose('Email From', 'receipts@brindlecove.example');
  await choose('Email Template', 'Receipt by e-mail');
  await page.getByRole('textbox', { name: 'Email Subject' }).fill('Your receipt');
  await page.getByRole('tab', { name: 'bcc' }).click();
  await page.getByRole('checkbox', { name: 'accounts@brindlecove.example' }).click();
  await button('Save').click();

  // Sender and template are saved as ids, not as the names picked. The bcc ticks go by position,
  // so [false, true] means the second address alone, and sms is present with blank values although
  // only e-mail was set up.
  await expect
    .poll(() => TestBed.inject(TerminalDevices).devices.at(-1))
    .toMatchObject({
      connectiontype: 'DIGITALPRINT',
      email: [{ from: '1', template: '2', subject: 'Your receipt', cc: [], bcc: [false, true] }],
      sms: [{ provider: '', template: '' }],
    });
});

it('a saved switch is the one that printing reads', async () => {
  await open('manager');
  // Reads through a new Common each time, so the answer comes from what is saved and not from the
  // page.
  const onSettle = () => new Common().getCommonPrintingSetting('DELIVERY').printOnSettle;
  await page.getByRole('checkbox', { name: 'Print on settle, Delivery' }).click();
  // Still on after the click: a tick has no effect on printing before Save.
  expect(onSettle()).toBe(true);
  await button('Save').click();
  await expect.poll(onSettle).toBe(false);
});

it('asks before a tick that nobody has saved is lost, also on the way to another page', async () => {
  await open('manager');
  const tick = page.getByRole('checkbox', { name: 'Print on settle, Delivery' });
  const leave = () => page.getByRole('button', { name: 'Cloud Print Settings' }).click();
  await tick.click();
  await leave();
  // Cancel keeps the panel open together with the unsaved tick, which is why the box still reads
  // 'false'.
  await button('Cancel').click();
  await allClosed();
  await expect.element(tick).toHaveAttribute('aria-checked', 'false');
  // Not awaited yet, because the promise settles only when the question is answered by the next
  // click.
  const left = TestBed.inject(NavigatorService).mayLeave();
  await button('Yes').click();
  expect(await left).toBe(true);
  await allClosed();
  // mayLeave only gave an answer and moved nothing, so the tick is still there to be saved. Once
  // it is, leaving asks no question.
  await button('Save').click();
  await expect.poll(() => new Common().getCommonPrintingSetting('DELIVERY').printOnSettle).toBe(false);
  await leave();
  await expect.element(tick).not.toBeInTheDocument();
});

// The waiter is stopped by the missing privilege, before any request. The manager gets past that
// and meets the refusal set up below, whose message must be passed on.
it.each([
  ['waiter', 'permission'],
  ['manager', 'Not now'],
])('the cloud-print box stays off for the %s, who is told why', async (user, reason) => {
  const alert = await open(user);
  await demo('faults', {
    path: 'terminalapp/checkOutletCloudPrintStatus',
    kind: 'reply',
    reply: { message: 'Not now' },
  });
  await viaCloud.click();
  // The second argument of the alert holds the reason.
  await expect.poll(() => alert.mock.lastCall?.[1]).toContain(reason);
  await expect.element(viaCloud).toHaveAttribute('aria-checked', 'false');
  // The stored setting must not follow the click either. Number lets a stored '0' pass as well as
  // 0, but a missing setting gives NaN and fails.
  expect(Number(new StorageService().read('appSetting')?.print_via_cloudserver)).toBe(0);
});
