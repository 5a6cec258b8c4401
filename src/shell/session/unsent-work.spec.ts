/*
 * Runs `UnsentWork` in a browser against a test till and answers its real dialogs. `openCutOff`
 * makes order uploads fail and keeps one account payment, and `namedIn` reads what a question
 * lists and cancels it. The storage records are shared between tests, so they are cleared after
 * each one.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import type { AccountTransaction } from '../../order/api/account-records.ts';
import { orderName } from '../../order/engine/order-name.ts';
import { LedgerPayments } from '../../services/accounts/ledger-payments.service.ts';
import { signedInOwner } from '../../services/order-actions/unsaved-orders.ts';
import { demo } from '../../testing/back-office.ts';
import { closeTill, fault, Till } from '../../testing/till.ts';
import { UnsentWork } from './unsent-work.service.ts';

/**
 * The name and amount that `openCutOff` keeps, in the form `payments` and the questions give them.
 */
const ON_ACCOUNT = 'Harbour Law, 20.50';

/** Nothing that is meant to go up arrives. */
async function openCutOff(): Promise<{ till: Till; outletunkid: string }> {
  const till = await Till.open();
  // Set once the till is open, so that orders saved afterwards stay on the terminal even while it
  // is online.
  await fault('order/saveall', 'http', { status: 500, times: 99 });
  const { outletunkid } = till.storage.read('selectedTerminal')!;
  const transaction = { outletunkid, amount: '20.50' } as AccountTransaction;
  await TestBed.inject(LedgerPayments).keep(transaction, 'Harbour Law');
  return { till, outletunkid };
}

/** What the question lists; the user then stays. */
async function namedIn(question: Promise<boolean>): Promise<string[]> {
  const dialog = page.getByRole('alertdialog').or(page.getByRole('dialog'));
  // The wait is long because closing a shift or day first tries to send, and asks only afterwards.
  await expect.poll(() => dialog.elements(), { timeout: 20_000 }).toHaveLength(1);
  // The list is the first bold element, with a line break between entries, which `innerText` gives
  // as newlines. Without a list the result is empty.
  const named = dialog.element().querySelector('b')?.innerText ?? '';
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  expect(await question).toBe(false);
  return named.split('\n').filter(Boolean);
}

afterEach(async () => {
  await closeTill();
  const { storage } = new (await import('../../core/common.ts')).Common();
  for (const key of ['unsavedDirtyOrders', 'setAsideOrders', 'keptPayments'] as const) storage.remove(key);
});

it('is named with its money by whoever closes something', async () => {
  const { till, outletunkid } = await openCutOff();
  // Offline, the save has to wait on the terminal. Back online, the closing really tries to send
  // it and meets the fault.
  till.setOnline(false);
  const waiting = await till.save(till.pay(await till.take()));
  till.setOnline(true);
  const unsaved = till.pay(await till.take(), 'CASH', { amount: 10 });
  const entry = { modified: unsaved, original: unsaved, tab: 'another' };
  const [company, , user] = signedInOwner().split('/');
  // Three entries that differ only in their owner, made of company, outlet and user. Two of them
  // are expected in the lists below.
  till.storage.add('unsavedDirtyOrders', [
    { ...entry, owner: signedInOwner() },
    { ...entry, owner: `${company}/elsewhere/${user}` },
    { ...entry, owner: `${company}/${outletunkid}/somebody else` },
  ]);

  const work = TestBed.inject(UnsentWork);
  const ofWaiting = `${orderName(waiting.guestdata)}, Cash ${waiting.paymentdata[0].amount.toFixed(2)}`;
  const ofUnsaved = `${orderName(unsaved.guestdata)}, Cash 10.00`;
  const twice = [`Not saved: ${ofUnsaved}`, `Not saved: ${ofUnsaved}`];
  expect(await work.payments()).toEqual([ofWaiting, ON_ACCOUNT, ofUnsaved, ofUnsaved]);
  // Logging out names just the unsaved orders, as `mayLogOut` passes an empty list for what waits.
  expect(await namedIn(work.mayLogOut())).toEqual(twice);
  const all = [ofWaiting, ON_ACCOUNT, ...twice];
  expect(await namedIn(work.mayEndShift())).toEqual(all);
  expect(await namedIn(work.mayCloseDay([outletunkid], () => undefined))).toEqual(all);
  // Nothing belongs to this outlet, so the answer is true without a question.
  expect(await work.mayCloseDay(['another'], () => undefined)).toBe(true);
});

it('of a departed user is deleted by whoever closes a later day, once he has read it, and the outlet hears of it', async () => {
  const till = await Till.open();
  const { outletunkid } = till.storage.read('selectedTerminal')!;
  const modified = till.pay(await till.take(2), 'CASH', { amount: 10 });
  const [dish] = modified.orderdata;
  // Same company and outlet but another user, which makes it an order left by others for this
  // closing.
  till.storage.add('setAsideOrders', [
    {
      ...{ modified, original: modified, changed: { by: 'Wren', at: '2024-05-01 21:40:00' } },
      owner: `${signedInOwner().split('/')[0]}/${outletunkid}/gone`,
    },
  ]);
  // Not awaited yet: it settles only after the dialog below has been answered.
  const closing = TestBed.inject(UnsentWork).mayCloseDay([outletunkid], () => undefined);
  const question = page.getByRole('alertdialog').or(page.getByRole('dialog'));
  await expect.poll(() => question.elements()[0]?.textContent).toMatch(/Wren, .*21:40.*2 .*Cash 10\.00/);
  await question.getByRole('button', { name: 'Delete' }).click();
  // With the order deleted nothing is left to ask about, so no second question follows.
  expect(await closing).toBe(true);
  expect(till.storage.read('setAsideOrders')).toEqual([]);
  // An array must match in length too, so exactly one cancellation is expected.
  expect(await demo('table/audit?operation=Cancel Order')).toMatchObject([
    { description: expect.stringContaining(`2 ${dish.product_name}, Cash 10.00`) as string },
  ]);
});

it('is named in the web build, too, which has no synchronisation to wait for', async () => {
  // Stubbed before the till opens, so that the whole test runs as the web build. `send` then skips
  // the synchronisation but still tries to settle the kept payment.
  vi.stubGlobal('PLATFORM', 'web');
  await openCutOff();
  expect(await namedIn(TestBed.inject(UnsentWork).mayEndShift())).toEqual([ON_ACCOUNT]);
  vi.unstubAllGlobals();
});
