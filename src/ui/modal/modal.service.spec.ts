/*
 * Checks how dialogs opened through `ModalService` and `AlertService` end, stack, pass on the
 * focus and deal with taps and keys. Before each test an `opener` button is put on the page, to be
 * tapped or to get the focus back. `AnswerDialog` stands in for any dialog and closes with the
 * `answer` it was opened with. The tests hold on to the promise of a dialog, act on the screen and
 * then compare how it ended.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import { AlertService } from '../alert/alert.service.ts';
import { allClosed, button, outcome, pause, prepareKit, shown } from '../../testing/dialog-gestures.ts';
import { LoaderService } from '../loader/loader.service.ts';
import { ShortcutService } from '../shortcuts/shortcut.service.ts';
import { Dialog, unlessDismissed } from './dialog.ts';
import { ModalService } from './modal.service.ts';

@Component({
  selector: 'test-answer',
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<h2>{{ title }}</h2><button data-autofocus (click)="close(answer)">Answer</button>',
})
class AnswerDialog extends Dialog<unknown> {
  title = 'Untitled';
  answer: unknown;
}

const QUESTION = { title: 'Void?', primaryButton: 'Yes' };
let modalCtrl: ModalService;
let zqAlert: AlertService;
let opener: HTMLButtonElement;

beforeEach(async () => {
  await prepareKit();
  modalCtrl = TestBed.inject(ModalService);
  zqAlert = TestBed.inject(AlertService);
  opener = Object.assign(document.createElement('button'), { textContent: 'Open' });
  document.body.append(opener);
});
afterEach(() => opener.remove());

// Only truthy answers are results; falsy ones reject with the very value they were closed with. So
// the text "0" and an empty list count as answers, and the number 0 doesn't.
it.each([
  [0, 'rejected'],
  ['', 'rejected'],
  [false, 'rejected'],
  ['0', 'result'],
  [[], 'result'],
])('a modal closed with %j ends as %s', async (answer, how) => {
  // The title is passed as undefined to show that such a parameter is left out and the field keeps
  // its default.
  const ended = outcome(modalCtrl.openSmallModal(AnswerDialog, { answer, title: undefined }));
  await expect.element(page.getByRole('dialog', { name: 'Untitled' })).toBeVisible();
  await userEvent.keyboard('{Enter}');
  expect(await ended).toEqual({ [how]: answer });
});

it('tells a dialog that could not be loaded from one that was dismissed, and frees the screen', async () => {
  const broken = modalCtrl.openSmallModal<AnswerDialog>(Promise.reject(new Error('No such chunk')));
  // An error is truthy, so `unlessDismissed` throws it on instead of giving undefined. The dialog
  // never appeared, but its shield went up and has to come down again.
  await expect(unlessDismissed(broken)).rejects.toThrow('No such chunk');
  await allClosed();
});

it('closes everything at a logout: twins, popovers, prompts, and what is just opening', async () => {
  const status = TestBed.inject(ShortcutService).modelOpenCloseStatus;
  // The two have the same class and title, yet both open: without a double tap before them they
  // are no twins.
  const [first, second] = [1, 2].map((answer) => outcome(modalCtrl.openSmallModal(AnswerDialog, { answer })));
  await expect.poll(() => document.querySelectorAll('test-answer[role=dialog]').length).toBe(2);
  await userEvent.keyboard('{Enter}');
  expect(await second).toEqual({ result: 2 });
  expect(status).toHaveLength(1);

  zqAlert.showPrompt('Remark', '', [{ name: 'remark' }], [{ text: 'Save' }]);
  const dropdown = outcome(modalCtrl.openDropdown({ items: [] }, new Event('click')));
  await shown('zq-dropdown');
  const opening = outcome(zqAlert.askConfirmation(QUESTION));
  zqAlert.popAlert();
  modalCtrl.dismissAllOpenModel();

  expect(await Promise.all([first, dropdown, opening])).toEqual(Array(3).fill({ rejected: undefined }));
  await allClosed();
  expect(status).toEqual([]);
});

it('sends a popover away by an Escape that comes before it has appeared', async () => {
  const choice = outcome(modalCtrl.createPopover(AnswerDialog, { target: opener } as unknown as Event));
  // Sent without waiting, while the popover is still on its way. A popover's layer has its
  // `escape` from the start, and the host remembers the dismissal until it can drop the popover.
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(await choice).toEqual({ rejected: undefined });
  await allClosed();
});

it('keeps a popover on the screen when the tablet is turned', async () => {
  const { innerWidth, innerHeight } = window;
  await page.viewport(1024, 768);
  // From the bottom right corner the popover would lie outside once the page shrinks to 600 by
  // 500. The resize handler shifts it back: a right edge at 1000, for example, gives an offset of
  // 600 - 1000 = -400.
  opener.style.cssText = 'position: fixed; inset: auto 0 0 auto';
  opener.onclick = (event) => void unlessDismissed(modalCtrl.createPopover(AnswerDialog, event));
  opener.click();
  await shown('test-answer');
  await page.viewport(600, 500);
  const isInSight = () => {
    const { right, bottom } = document.querySelector('test-answer')!.getBoundingClientRect();
    return right <= window.innerWidth && bottom <= window.innerHeight;
  };
  await expect.poll(isInSight).toBe(true);
  modalCtrl.dismissAllOpenModel();
  await allClosed();
  await page.viewport(innerWidth, innerHeight);
});

it('gives the focus back through a chain of dialogs, also when the lower one closes first', async () => {
  opener.focus();
  const lower = modalCtrl.openSmallModal(AnswerDialog, { answer: 1 });
  await shown('test-answer');
  // The confirmation's opener is the button inside the lower dialog, which had the focus. When
  // that dialog goes first, its button goes too, so the host hands its own opener on to the upper
  // one.
  const upper = zqAlert.askConfirmation(QUESTION);
  await shown('alert-modal');
  document.querySelector<HTMLElement>('test-answer button')?.click();
  await lower;
  await userEvent.keyboard('{Escape}');
  expect(await upper).toBe(false);
  expect(document.activeElement).toBe(opener);
});

it('keeps a message, and the keyboard, above a dialog that opens later', async () => {
  const read = zqAlert.showAlertMessage('Warning', 'Read me first');
  await shown('alert-modal');
  // This dialog opens later but is placed beneath, since `Layers` sorts front layers to the end of
  // its list whatever the order of opening.
  const later = modalCtrl.openDefaultModal(AnswerDialog, { answer: 1 });
  await expect.element(page.getByRole('dialog')).toBeVisible();
  await shown('alert-modal');
  await button('OK').click();
  await read;
  await userEvent.keyboard('{Enter}');
  expect(await later).toBe(1);
});

describe("the phone's back button", () => {
  /** Each gives a function that presses the button and tells whether the application took it. */
  function inPhoneApp() {
    return () => {
      const handlers: (() => void)[] = [];
      const register = (_priority: number, handler: () => void) => handlers.push(handler);
      document.dispatchEvent(new CustomEvent('ionBackButton', { detail: { register } }));
      handlers[0]?.();
      return handlers.length > 0;
    };
  }

  function inBrowser() {
    // The spy has to be there before the first dialog opens, or the watcher made for it is missed;
    // therefore `prepare` runs first. The last watcher is looked up at each press because one that
    // has closed is spent: it fires no more close events and `taken` stays false.
    const watchers = vi.spyOn(globalThis as unknown as { CloseWatcher(): unknown }, 'CloseWatcher');
    return () => {
      const watcher = watchers.mock.results.at(-1)?.value as EventTarget & { requestClose(): void };
      let taken = false;
      watcher.addEventListener('close', () => (taken = true));
      watcher.requestClose();
      return taken;
    };
  }

  afterEach(() => vi.restoreAllMocks());

  it.each([
    ['the app', inPhoneApp],
    ['a browser', inBrowser],
  ])('in %s closes the top dialog, waits for a loader, and is given back', async (_, prepare) => {
    const back = prepare();
    const lower = outcome(modalCtrl.pickOne({ data: [] }));
    await shown('zq-selectable');
    const upper = zqAlert.askConfirmation(QUESTION);
    await shown('alert-modal');

    const loader = TestBed.inject(LoaderService);
    loader.showLoader();
    expect(back()).toBe(true);
    loader.closeLoader();
    await shown('alert-modal');
    back();
    expect(await upper).toBe(false);
    await shown('zq-selectable');
    back();
    expect(await lower).toEqual({ rejected: undefined });
    // With the last layer gone the back button is released, so this press finds no taker.
    expect(back()).toBe(false);
  });
});

describe('a double tap', () => {
  // With 200 ms both halves of the tap get as far as asking, and the second question is dropped as
  // a twin: same class and wording, asked well within 1500 ms of the first.
  it.each([0, 200])('opens one dialog when its handler waits %i ms first', async (delay) => {
    opener.onclick = async () => {
      if (delay) await pause(delay);
      await unlessDismissed(zqAlert.askConfirmation(QUESTION));
    };
    await button('Open').dblClick();
    await shown('alert-modal');
    await pause(delay + 200);
    expect(document.querySelectorAll('ion-modal')).toHaveLength(1);
  });

  it('does not answer the next question', async () => {
    const answers: boolean[] = [];
    const ask = async () => answers.push(await zqAlert.askConfirmation(QUESTION));
    const both = ask().then(ask);
    await button('Yes').dblClick({ delay: 100 });
    // The first question may still be closing.
    await expect.poll(() => answers).toEqual([true]);
    await shown('alert-modal');
    await button('Cancel').click();
    await both;
    expect(answers).toEqual([true, false]);
  });

  it('nor does it on a slow device, which deals with its second half when the question is there', async () => {
    const start = performance.now();
    const tap = (element: Element, after: number) => {
      const click = new MouseEvent('click', { bubbles: true, composed: true, cancelable: true, detail: 1 });
      // The event constructor takes no `timeStamp`, so it is defined on the event itself. This
      // separates the time of the tap from the time at which it is dealt with.
      element.dispatchEvent(Object.defineProperty(click, 'timeStamp', { value: start + after }));
    };
    const answer = new Promise((resolve) => {
      opener.onclick = () => resolve(zqAlert.askConfirmation(QUESTION));
    });
    tap(opener, 0);
    await shown('alert-modal');
    // Once the tap shield is gone, the time in the event has to tell the second half from a fresh
    // tap: 150 ms after the first is ignored, 400 ms counts.
    await expect.poll(() => document.querySelector('.tap-shield')).toBeNull();
    tap(button('Yes').element(), 150);
    await pause(300);
    await shown('alert-modal');
    tap(button('Yes').element(), 400);
    expect(await answer).toBe(true);
  });

  it('nor does an Enter key that is held down', async () => {
    void outcome(zqAlert.askConfirmation(QUESTION));
    await shown('alert-modal');
    const repeat = new KeyboardEvent('keydown', {
      key: 'Enter',
      repeat: true,
      cancelable: true,
      bubbles: true,
    });
    // Dispatched on the focused element, the key still meets the capture listener of `Layers` on
    // the window first, which cancels a repeated Enter while a layer is open.
    document.activeElement?.dispatchEvent(repeat);
    expect(repeat.defaultPrevented).toBe(true);
  });
});
