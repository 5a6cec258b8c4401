import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { demo } from '../../testing/back-office.ts';
import { DEMO_COMPANY, DEMO_PASSWORD, signIn } from '../../testing/sign-in.ts';
import { allClosed, button, outcome, shown } from '../../testing/dialog-gestures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ChangePasswordComponent } from './change-password.component.ts';

const NEW_PASSWORD = 'harbour-walk';
const fields = () => [...document.querySelectorAll<HTMLInputElement>('change-password input')];
const notice = () => [...document.querySelectorAll('ion-toast')].at(-1)?.message;

async function submit(...typed: string[]): Promise<void> {
  for (const [index, field] of fields().entries()) await userEvent.fill(field, typed[index]);
  await userEvent.keyboard('{Enter}');
}

/** Looks for it from the start: a notice closes by itself. */
async function expectNotice(message: string, ...typed: string[]): Promise<void> {
  await Promise.all([submit(...typed), expect.poll(notice).toBe(message)]);
}

async function expectAlert(message: string): Promise<void> {
  await expect.element(page.getByRole('alertdialog')).toMatchTextContent(message);
  await button('OK').click();
  await shown('change-password');
}

beforeEach(async () => {
  await signIn('waiter');
  void outcome(TestBed.inject(ModalService).openSmallModal(ChangePasswordComponent));
  await shown('change-password input');
});

it('says what is wrong before it asks the back office', async () => {
  await submit('', NEW_PASSWORD, NEW_PASSWORD);
  await expect.poll(() => document.activeElement).toBe(fields()[0]);
  await expectNotice(text('common.lbl_passwordlength'), 'seven-7', NEW_PASSWORD, NEW_PASSWORD);
  await submit(DEMO_PASSWORD, NEW_PASSWORD, 'Harbour-walk');
  await expectAlert(text('common.lbl_password_not_match'));
  await submit(DEMO_PASSWORD, DEMO_PASSWORD, DEMO_PASSWORD);
  await expectAlert(text('common.lbl_old_new_password_same'));
  expect(await demo('requests?path=user/passwordChange')).toEqual([]);

  await button('Show what is typed').click();
  await expect.poll(() => fields().map(({ type }) => type)).toEqual(['password', 'text', 'text']);
});

it('stays after a refusal and a failure; then the new password signs in and the old one does not', async () => {
  const storage = TestBed.inject(StorageService);
  const encPass = storage.get('encPass');
  await expectNotice('The old password is not right.', 'not-the-old-one', NEW_PASSWORD, NEW_PASSWORD);
  await demo('faults', { path: 'user/passwordChange', kind: 'http' });
  await expectNotice(text('front_common.lbl_opsomethingwrong'), DEMO_PASSWORD, NEW_PASSWORD, NEW_PASSWORD);
  expect(storage.get('encPass')).toBe(encPass);

  await demo('faults', { path: 'user/passwordChange', kind: 'lose-request' });
  await button(text('common.lbl_update')).click();
  await expectAlert(text('common.lbl_password_perhaps_changed'));

  await button(text('common.lbl_update')).click();
  await allClosed();
  expect(storage.get('encPass')).not.toBe(encPass);
  const codeOf = async (password: string) =>
    (await TestBed.inject(AuthService).doLogin({ username: 'waiter', password, hotelcode: DEMO_COMPANY }))
      .code;
  expect([await codeOf(NEW_PASSWORD), await codeOf(DEMO_PASSWORD)]).toEqual([200, 401]);
});
