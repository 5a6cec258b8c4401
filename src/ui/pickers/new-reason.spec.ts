/*
 * Drives the reason prompt through the real picker with clicks and keys, against a demo back
 * office. `addReason` does the shared steps up to sending, and the tests then check the stored
 * reason, the picker's result or the message shown. They cover a success followed by a duplicate,
 * a failed request and a missing network.
 */
import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { StorageService } from '../../core/records/storage.service.ts';
import { demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { button, outcome, shown } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../modal/modal.service.ts';

const storage = new StorageService();
const ORDER_VOID = 2;

async function addReason(name: string) {
  const ended = outcome(
    TestBed.inject(ModalService).pickOne({ data: [], voidReasonRemark: true, reasontype: ORDER_VOID }),
  );
  await button('Add reason').click();
  await shown('plain-alert');
  await userEvent.keyboard(`{Enter}${name}{Enter}`);
  // Wrapped in an object, because an async function that returned the promise itself would wait
  // for the picker to close, which it doesn't do when the reason is refused.
  return { ended };
}

beforeEach(() => signIn());

it('adds a reason, keeps it on the device and picks it; the same one again is refused', async () => {
  // The time makes the name new on each run, so the first attempt doesn't meet a reason left from
  // before.
  const name = `Guest fell asleep ${Date.now()}`;
  const { ended } = await addReason(name);
  const result = await ended;
  const kept = Object.values(storage.read('APP_reason') ?? {}).find((reason) => reason.reason_name === name);
  // Converted to a number first, so the check holds whether the type is kept as text or as a
  // number.
  expect(Number(kept?.sysreasontypeunkid)).toBe(ORDER_VOID);
  expect(result).toEqual({ result: { id: kept?.reasonunkid, value: name } });

  await addReason(name);
  await expect.element(page.getByRole('alertdialog', { name: 'Warning' })).toBeVisible();
});

it('asks again with what was typed when the request fails', async () => {
  await demo('faults', { path: 'reason/add', kind: 'http' });
  await addReason('Spilled');
  // Several toasts may be in the page; the last one in document order is read, again and again
  // until its text fits.
  const newest = () => [...document.querySelectorAll('ion-toast')].at(-1)?.message;
  await expect.poll(newest).toContain('not saved');
  await expect.element(page.getByRole('textbox')).toHaveValue('Spilled');
});

it('needs the network', async () => {
  storage.addRaw('isoffline', 'true');
  storage.add('noInternetAccess', true);
  await addReason('Spilled');
  await expect.element(page.getByRole('alertdialog', { name: 'No Internet Connection' })).toBeVisible();
});
