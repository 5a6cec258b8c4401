import { inject } from '@angular/core';
import { ReasonType } from '../../core/enumerations.ts';
import { escapeHtml } from '../../core/html.ts';
import type { ConfirmationOptions } from '../../ui/alert/alert-options.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { PreparationTimeComponent } from '../../ui/minutes/preparation-time.component.ts';
import { RangeTimerComponent } from '../../ui/minutes/range-timer.component.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { NavigateSelectableComponent } from '../../ui/pickers/navigate-selectable.component.ts';
import { ReasonPicker } from '../../ui/pickers/reason-picker.service.ts';
import { ShortcutListComponent } from '../../ui/shortcuts/shortcut-list.component.ts';
import { discounts, floors, keypads, manyRows, rowsOf } from './kit-samples.ts';

/** By the caption of its button; what it returns or resolves with is shown as the result. */
export type Trials = Record<string, (tap: Event) => unknown>;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

const QUESTION: ConfirmationOptions = {
  title: 'Close without saving?',
  message: '6 items of order 1042 have not been sent to the kitchen. They will be lost.',
  primaryButton: 'Close order',
};

export function alertTrials(): Trials {
  const zqAlert = inject(AlertService);
  const ask = (options: ConfirmationOptions) => () => zqAlert.askConfirmation(options);
  return {
    Message: () =>
      zqAlert.showAlertMessage('Warning', `<b>${escapeHtml('<img src=x>')}</b> is out of stock.`),
    Question: ask(QUESTION),
    Danger: ask({ ...QUESTION, danger: true }),
    'Three buttons': ask({ ...QUESTION, secondaryButton: 'Save first' }),
    'Long message': ask({ ...QUESTION, message: `<ul>${'<li>2 x Ribeye 300 g</li>'.repeat(60)}</ul>` }),
    Offline: ask({
      type: 'offline',
      title: 'No connection',
      message: 'New orders can get numbers of this tablet until the network is back.',
      primaryButton: 'Go offline',
      secondaryButton: 'Retry',
    }),
    Online: ask({
      type: 'online',
      title: 'The network is back',
      message: 'Orders can be numbered centrally again.',
      primaryButton: 'Go online',
      secondaryButton: 'Snooze',
    }),
    'Two courses': () =>
      zqAlert.askConfirmationOptions({
        title: 'Remove Ribeye 300 g?',
        message: 'It has been sent to the kitchen.',
        button1: 'Void',
        button2: 'Record as wastage',
      }),
    'Two in a row': async () => [await ask(QUESTION)(), await ask({ ...QUESTION, title: 'Really close?' })()],
    'No internet': () => zqAlert.showNoInternetMessage(),
    Success: () => zqAlert.showSuccessMessage('Password changed', 'Use it from the next login on.'),
    Warning: () => zqAlert.showWarningMessage('Shift not started', 'Start your shift before you settle.'),
    Accept: () =>
      zqAlert.showConfirmAlert({ title: 'Day closed', message: 'Sign in again.', primaryButton: 'OK' }),
    Prompt: () =>
      zqAlert.askText({ title: 'Order remark', name: 'remark', placeholder: 'Remark', button: 'Save' }),
    Update: () => zqAlert.appUpdateAlert({ available: true }),
    'Forced update': () => zqAlert.appUpdateAlert({ available: true, force: true }),
  };
}

export function waitingTrials(): Trials {
  const zqAlert = inject(AlertService);
  const loader = inject(LoaderService);
  const modalCtrl = inject(ModalService);
  return {
    Notice: () => zqAlert.showNotification('Order 1042 saved. 6 items sent to the kitchen.'),
    'Notice with focus': (tap) =>
      zqAlert.showNotificationWithFocus('Enter a name.', tap.target as HTMLElement),
    'Notice with button': () =>
      zqAlert.showNotificationWithButton('A new version is ready.', 'Reload').present(),
    'Short wait': () => loader.during(() => wait(200)),
    'Long wait': () => loader.during(() => wait(2000)),
    'Two waits': () =>
      Promise.all([loader.during(() => wait(1000)), loader.during(() => wait(2000), 'Printing...')]),
    'Sync check': async () => {
      loader.showProcessLoader();
      await wait(2000);
      loader.closeProcessLoader();
    },
    'Question while waiting': () => loader.during(() => zqAlert.askConfirmation(QUESTION)),
    'Close all after 2 s': async () => {
      const open = Promise.allSettled([
        modalCtrl.pickOne({ data: discounts() }),
        zqAlert.askConfirmation(QUESTION),
      ]);
      zqAlert.showWarningMessage('Signing out', 'Everything closes in a moment.');
      await wait(2000);
      zqAlert.popAlert();
      modalCtrl.dismissAllOpenModel();
      return open;
    },
  };
}

export function pickerTrials(): Trials {
  const modalCtrl = inject(ModalService);
  const reasonPicker = inject(ReasonPicker);
  const title = 'Select Discount';
  const items = () => rowsOf('All', 'Running', 'Settled', 'Voided');
  return {
    'Pick one': () => modalCtrl.pickOne({ title, data: discounts() }),
    'With description': () => modalCtrl.pickOne({ title, data: discounts(), withDescription: true }),
    'Pick many': () =>
      modalCtrl.pickMany({ title, data: discounts(), showSelectAll: true, isSelectionMandatoryOnSave: true }),
    'Ticks kept': () =>
      modalCtrl.pickMany({
        title,
        data: discounts(),
        withDescription: true,
        defaultSelected: true,
        saveCaption: 'Apply',
      }),
    Reasons: () =>
      reasonPicker.pick(ReasonType.VoidOrder, {
        data: [
          { id: '1', value: 'Guest left' },
          { id: '2', value: 'Wrong table' },
        ],
      }),
    'Empty list': () => modalCtrl.pickOne({ title, data: [] }),
    '5,000 rows': () => modalCtrl.pickOne({ title: 'Stock items', data: manyRows(), withDescription: true }),
    'Drill-down': () =>
      modalCtrl.openSelectableModal(NavigateSelectableComponent, {
        title: 'Transfer to',
        data: floors,
        action: ['Select floor', 'Select table', 'Select order'],
      }),
    Dropdown: (tap) => modalCtrl.openDropdown({ items: items() }, tap),
    'Dropdown with search': (tap) => {
      const stock = manyRows().map((row) => ({ ...row, data: row.desc }));
      return modalCtrl.openDropdown({ items: stock, selected: stock[900], showSearchBar: true }, tap);
    },
  };
}

export function numberTrials(): Trials {
  const modalCtrl = inject(ModalService);
  const keypadTrials = Object.entries(keypads).map(
    ([name, params]) => [name, () => modalCtrl.openKeypadModal(params)] as const,
  );
  return {
    ...Object.fromEntries(keypadTrials),
    'Delivery time': () => modalCtrl.openSmallModal(RangeTimerComponent, { title: 'Expected Delivery Time' }),
    'Preparation time': () => modalCtrl.openSmallModal(PreparationTimeComponent),
  };
}

export function sizeTrials(): Trials {
  const modalCtrl = inject(ModalService);
  return {
    Small: () => modalCtrl.openSmallModal(ShortcutListComponent),
    Download: () => modalCtrl.openDownloadAppModel(ShortcutListComponent),
    Medium: () => modalCtrl.openMediumModal(ShortcutListComponent),
    Large: () => modalCtrl.openLargeModal(ShortcutListComponent),
    'Full screen': () => modalCtrl.openDefaultModal(ShortcutListComponent),
  };
}

/** The back office answers only a terminal on which somebody is signed in. */
export function managerTrials(): Trials {
  const modalCtrl = inject(ModalService);
  return {
    'Approve a void': () => modalCtrl.askManager('VoidItem'),
    'Approve a discount': () => modalCtrl.askManager('OrderDiscount'),
    'Approve a reprint': () => modalCtrl.askManager('ReprintReceipt'),
  };
}
