/*
 * Asks for approvals as a signed-in cashier and answers the prompt with real keystrokes, up to the
 * reply of the demo back office. `ask` opens the prompt and returns its promise, which stays
 * pending through refusals, so a test can go on typing in the same dialog. Only an approval or a
 * cancellation settles it.
 */
import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { demo } from '../../testing/back-office.ts';
import { DEMO_PASSWORD, signIn } from '../../testing/sign-in.ts';
import { button, outcome, shown } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../modal/modal.service.ts';
import type { ManagerOperation } from './manager-check.ts';

const ask = (operation: ManagerOperation) => TestBed.inject(ModalService).askManager(operation);

async function enter(username: string, password: string): Promise<void> {
  // Keys go to whatever has the focus, so the dialog must be there before the first one.
  await shown('manager-credential');
  await userEvent.keyboard(`${username}{Tab}${password}{Enter}`);
}

beforeEach(() => signIn('cashier'));

it('stays after a wrong password, says so, keeps what was typed and takes the right one', async () => {
  const approval = ask('VoidItem');
  await enter('manager', 'guess');
  await expect.element(page.getByRole('alertdialog')).toMatchTextContent('Invalid username or password!');
  await shown('alert-modal');
  await userEvent.keyboard('{Enter}');
  await shown('manager-credential');
  await expect.element(page.getByLabelText('Username')).toHaveValue('manager');
  await expect.element(page.getByLabelText('Password')).toHaveValue('guess');
  // The refusal left 'guess' selected, so typing replaces it; otherwise the two passwords would
  // run together.
  await userEvent.keyboard(`${DEMO_PASSWORD}{Enter}`);
  const { action, data, userunkid, privileges } = await approval;
  // `data` is empty because voiding an item isn't a discount, whatever the reply holds.
  expect([action, data]).toEqual([true, []]);
  expect(userunkid).toBeTruthy();
  expect(privileges).not.toHaveLength(0);
});

it("brings the manager's discounts for a discount", async () => {
  const approval = ask('ItemDiscount');
  await enter('manager', DEMO_PASSWORD);
  expect((await approval).data).not.toHaveLength(0);
});

it('refuses a user without the privilege', async () => {
  // The prompt stays open when this test ends, so nothing waits for its outcome.
  void outcome(ask('VoidOrder'));
  await enter('waiter', DEMO_PASSWORD);
  await expect.element(page.getByRole('alertdialog')).toMatchTextContent('do not have privilege');
});

it('marks an empty password, survives a failing server, and is cancelled with false', async () => {
  const ended = outcome(ask('Receipt'));
  await enter('manager', '');
  // An empty password is caught before any request and the field gets the focus, so the password
  // typed below lands there.
  await expect.poll(() => document.querySelector('.has-error input')?.getAttribute('name')).toBe('password');
  await demo('faults', { path: 'frontservice/checkuserpass', kind: 'http' });
  await userEvent.keyboard(`${DEMO_PASSWORD}{Enter}`);
  // A failed request says nothing about the password, so a toast tells of it instead of an alert,
  // and Cancel stays within reach.
  await expect.poll(() => document.querySelector('ion-toast')?.message).toContain('could not be checked');
  await button('Cancel').click();
  expect(await ended).toEqual({ rejected: false });
});
