import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { escapeHtml } from '../../core/html.ts';
import type { CompanySettings } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { AppUpdateInfo } from '../../core/update/app-update-info.ts';
import { allClosed, button, option, prepareKit, shown, textsOf } from '../../testing/dialog-gestures.ts';
import type { ConfirmationOptions } from './alert-options.ts';
import { AlertService } from './alert.service.ts';

let zqAlert: AlertService;
const notices = () => [...document.querySelectorAll('ion-toast')].map((toast) => toast.message);

beforeEach(async () => {
  await prepareKit();
  zqAlert = TestBed.inject(AlertService);
});
afterEach(() => vi.unstubAllGlobals());

describe('a question', () => {
  const two = { primaryButton: 'First', secondaryButton: 'Second' };

  it.each<[ConfirmationOptions, string, string, unknown]>([
    [{ primaryButton: 'First' }, 'Cancel First', 'First', true],
    [{ primaryButton: 'First', cancelButton: 'No' }, 'No First', 'No', false],
    [{ ...two, secondaryButton: '', isAlert: true }, 'First', 'First', { action: true, data: '' }],
    [two, 'Cancel Second First', 'Second', { action: true, data: 'SECONDARY' }],
    [{ ...two, type: 'offline' }, 'Second First', 'First', { action: false, data: '' }],
    [{ ...two, type: 'offline' }, 'Second First', 'Second', { action: true, data: '' }],
    [{ ...two, type: 'online' }, 'Second First', 'First', { action: true, data: '0' }],
  ])('%j offers %s, and %s answers %j', async (options, offered, pressed, expected) => {
    const answer = zqAlert.askConfirmation(options);
    await shown('alert-modal');
    expect(textsOf('alert-modal ion-button').join(' ')).toBe(offered);
    await button(pressed).click();
    expect(await answer).toEqual(expected);
  });

  it('is snoozed for the chosen time, and stays when no time is chosen', async () => {
    const answer = zqAlert.askConfirmation({ ...two, type: 'online' }, true);
    await button('Second').click();
    await shown('zq-dropdown');
    await userEvent.keyboard('{Escape}');
    await button('Second').click();
    await option('1 hour').click();
    expect(await answer).toEqual({ action: true, data: '60' });
  });

  it('is read out, and Enter does nothing that cannot be undone', async () => {
    const options = { title: 'Void the order?', message: 'It will be <b>lost</b>.', primaryButton: 'Void' };
    const answer = zqAlert.askConfirmation({ ...options, danger: true });
    await expect
      .element(page.getByRole('alertdialog', { name: 'Void the order?' }))
      .toHaveAccessibleDescription('It will be lost.');
    await userEvent.keyboard('{Enter}');
    expect(await answer).toBe(false);
  });

  it('between two courses names the one taken, and drops styles from its message', async () => {
    const answer = zqAlert.askConfirmationOptions({ message: '<b style="color: red">Soup</b>' });
    await shown('alert-options-modal');
    expect(document.querySelector('.message')?.innerHTML).toBe('<b>Soup</b>');
    await button('No').click();
    expect(await answer).toEqual({ action: true, data: 'button2' });
  });
});

describe('a message', () => {
  const table =
    '<table width="100%"><tbody><tr><td class="num" style="color: red">1</td></tr></tbody></table>';

  it.each([
    [table, table],
    [`<b>${escapeHtml('<img src=x>')}</b>`, '<b>&lt;img src=x&gt;</b>'],
    ['<img src=x><a href="/">Go</a><input><script>1</script><style>*{}</style>', 'Go'],
    ['<p onclick="x()" id="a" data-escape>A</p>', '<p>A</p>'],
    ['<p style="background: URL(/x)">A</p>', '<p>A</p>'],
    ['<p style="background: \\75rl(/x)">A</p>', '<p>A</p>'],
    [`<p style="background: image-set('/x' 1x)">A</p>`, '<p>A</p>'],
  ])('%s is shown as %s', async (message, html) => {
    void zqAlert.showAlertMessage('Warning', message);
    await shown('alert-modal');
    expect(document.querySelector('.message')?.innerHTML).toBe(html);
  });

  it('is up only once, however many callers have it to tell', async () => {
    const read = [1, 2].map(() => zqAlert.showAlertMessage('No Internet', 'Try later.'));
    await button('OK').click();
    expect(await Promise.all(read)).toEqual([true, true]);
    await allClosed();
  });
});

it('a prompt hands over what was typed, and stays while its handler answers false', async () => {
  const saved: string[] = [];
  const handler = ({ remark }: Record<string, string>) => saved.push(remark) > 1;
  zqAlert.showPrompt(
    'Remark',
    '',
    [{ name: 'remark', value: 'No' }],
    [{ text: 'Save', handler }, { text: 'Cancel' }],
  );
  await shown('plain-alert');
  await userEvent.keyboard('{Enter}{End} salt{Enter}{Enter}');
  await allClosed();
  expect(saved).toEqual(['No', 'No salt']);
});

it('a prompt for one text stays as it was typed until that will do, and gives it without the blanks around', async () => {
  const refused: string[] = [];
  const accepts = (typed: string) => typed.length > 2 || void refused.push(typed);
  const ask = (value: string) =>
    zqAlert.askText({ title: 'Remark', name: 'remark', value, button: 'Save', accepts });
  const remark = ask(' No ');
  await shown('plain-alert');
  await userEvent.keyboard('{Enter}{End}salt {Enter}');
  expect([await remark, refused]).toEqual(['No salt', ['No']]);
  const cancelled = ask('Pepper');
  await button('Cancel').click();
  expect(await cancelled).toBeUndefined();
});

it('a prompt for an amount reads a typed decimal comma as the point', async () => {
  new StorageService().add('companySetting', { decimalSymbol: ',' } as CompanySettings);
  const handler = vi.fn();
  zqAlert.showPrompt('Stock', '', [{ name: 'stock', keyboard: 'decimal' }], [{ text: 'Save', handler }]);
  await shown('plain-alert');
  await userEvent.keyboard('2x,5{Enter}');
  await allClosed();
  expect(handler).toHaveBeenCalledWith({ stock: '2.5' });
});

it('a notice replaces the one before it, and hands the focus to its field when it has gone', async () => {
  const focus = vi.fn();
  zqAlert.showNotification('First', 60_000);
  zqAlert.showNotificationWithFocus('Second', { focus });
  await expect.poll(notices).toEqual(['Second']);
  expect(focus).not.toHaveBeenCalled();
  await expect.poll(notices).toEqual([]);
  expect(focus).toHaveBeenCalledOnce();
});

it('a change of page ends notices, but not the one that tells of it', async () => {
  await zqAlert.showNotificationWithButton('Old', 'Close').present();
  const later = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 800);
  zqAlert.showNotification('Order saved', 60_000);
  document.body.dispatchEvent(new Event('ionNavWillChange'));
  later.mockRestore();
  await expect.poll(notices).toEqual(['Order saved']);
  document.querySelector('ion-toast')?.remove();
});

describe('the update alert', () => {
  it('is up once, and is put off until midnight', async () => {
    zqAlert.appUpdateAlert({ available: true });
    zqAlert.appUpdateAlert({ available: true });
    await button('Remind Later').click();
    await allClosed();
    expect(AppUpdateInfo.getUpdateInfo().remindAfter).toBe(new Date().setHours(24, 0, 0, 0) / 1000);
  });

  it('goes when there is no update any more, and is not put off by that', async () => {
    zqAlert.appUpdateAlert({ available: true, force: true });
    await shown('alert-modal');
    zqAlert.appUpdateAlert({ available: false });
    await allClosed();
    expect(AppUpdateInfo.getUpdateInfo()).toEqual({});
  });

  it('when forced, comes back after the download link, and gives way to the shell without one', async () => {
    const send = vi.fn();
    vi.stubGlobal('desktopShell', { send });
    const notice = { force: true, downloadLink: 'https://localhost/setup' };
    zqAlert.appUpdateAlert(notice);
    await button('Update').click();
    await expect.poll(() => send.mock.calls).toEqual([['open-url-default', { url: notice.downloadLink }]]);
    await shown('alert-modal');
    expect(textsOf('alert-modal ion-button')).toEqual(['Update']);

    notice.downloadLink = '';
    await button('Update').click();
    await allClosed();
    expect(send).toHaveBeenLastCalledWith('start-app-update', {});
  });
});
