import { inject, Injectable } from '@angular/core';
import type { UserMessages } from '../../core/ports.ts';
import { text } from '../../core/texts/text.ts';
import type { UpdateNotice } from '../../core/update/update-notice.ts';
import { DialogHost, type OpenDialog } from '../modal/dialog-host.ts';
import { unlessDismissed } from '../modal/dialog.ts';
import { lazyDialogs } from '../modal/lazy-dialogs.ts';
import { ModalService } from '../modal/modal.service.ts';
import type {
  AlertButton,
  AlertInput,
  AlertType,
  ChoiceOptions,
  ConfirmationOptions,
  ModalResult,
  TextQuestion,
} from './alert-options.ts';
import { type Notice, Notices } from './notices.ts';
import { UpdateAlert } from './update-alert.ts';

const FRONT = 'zindex-back-front';
const NOTICE_MS = 2000;
const FOCUS_NOTICE_MS = 1000;

type Focusable = { focus(): void } | { setFocus(): unknown };

/**
 * Tells the user something, or asks. Titles, buttons and notices are plain text; the message of a
 * dialog is HTML, so names in it go through `escapeHtml`. Injected as `zqAlert`.
 */
@Injectable({ providedIn: 'root' })
export class AlertService implements UserMessages {
  private readonly modalCtrl = inject(ModalService);
  private readonly host = inject(DialogHost);
  private readonly notices = inject(Notices);
  private readonly updateAlert = inject(UpdateAlert);
  private readonly openAlerts = new Set<OpenDialog>();
  private readonly openMessages = new Map<string, Promise<true>>();

  /** A message with "OK", above all else. It needn't be awaited; the same one is never up twice. */
  showAlertMessage(title: string, message: string, type: AlertType = 'warning'): Promise<true> {
    const key = JSON.stringify([title, message]);
    let read = this.openMessages.get(key);
    if (!read) {
      read = this.askConfirmation({ title, message, type, primaryButton: 'OK', isAlert: true }, true)
        .then(() => true as const)
        .finally(() => this.openMessages.delete(key));
      this.openMessages.set(key, read);
      void unlessDismissed(read);
    }
    return read;
  }

  get hasMessage(): boolean {
    return this.openMessages.size > 0;
  }

  /** Resolves when all messages have been read, so that nothing covers them or takes them away. */
  async messagesRead(): Promise<void> {
    while (this.hasMessage) await Promise.all(this.openMessages.values());
  }

  showNoInternetMessage(): void {
    void this.showAlertMessage('No Internet', 'You need an internet connection to perform this operation.');
  }

  /** True for the primary button, false for cancel; with a `secondaryButton`, the whole result. */
  askConfirmation(
    options: ConfirmationOptions & { secondaryButton: string },
    front?: boolean,
  ): Promise<ModalResult>;
  askConfirmation(
    options: ConfirmationOptions & { secondaryButton?: null },
    front?: boolean,
  ): Promise<boolean>;
  askConfirmation(options: ConfirmationOptions, front?: boolean): Promise<ModalResult | boolean>;
  async askConfirmation(options: ConfirmationOptions, front = false): Promise<ModalResult | boolean> {
    const result = await this.modalCtrl.openSmallModal(lazyDialogs.alert(), options, front ? FRONT : '');
    return typeof options.secondaryButton === 'string' ? result : result.action;
  }

  /** For a question that may lose its sense: the signal takes it back, and then there is no answer. */
  async askUntil(params: ConfirmationOptions, withdrawn: AbortSignal): Promise<ModalResult | undefined> {
    const question = this.host.open({ component: lazyDialogs.alert(), params, cssClass: 'small-popup' });
    withdrawn.addEventListener('abort', () => question.dismiss());
    return (await question.closed) as ModalResult | undefined;
  }

  /** The usual question: true for "Yes", false for "Cancel", or for "No" where something happens either way. */
  confirm(
    message: string,
    title = text('front_common.lbl_confirm'),
    { orNo = false, danger = false } = {},
  ): Promise<boolean> {
    const primaryButton = text('front_common.lbl_yes', 'Yes');
    const cancelButton = orNo ? text('front_common.lbl_no', 'No') : '';
    return this.askConfirmation({ title, message, primaryButton, cancelButton, danger });
  }

  /** Two courses of action: `data` is "button1" or "button2", `action` false on cancel. */
  askConfirmationOptions(options: ChoiceOptions): Promise<ModalResult> {
    return this.modalCtrl.openSmallModal(lazyDialogs.options(), options);
  }

  readonly appUpdateAlert = (info: UpdateNotice): void => void this.updateAlert.offer(info);

  createAlert(title: string, message: string, cssClass = '', buttons?: AlertButton[] | null): void {
    this.showPrompt(title, message, [], buttons ?? [{ text: 'OK' }], cssClass);
  }

  showSuccessMessage(title: string, message: string): void {
    this.createAlert(title, message, 'zq-success');
  }

  showWarningMessage(title: string, message: string): void {
    this.createAlert(title, message, 'zq-warning');
  }

  showConfirmation(title: string, message: string, buttons: AlertButton[]): void {
    this.createAlert(title, message, '', buttons);
  }

  showPrompt(
    title: string,
    message: string,
    inputs: AlertInput[],
    buttons: AlertButton[],
    cssClass = '',
  ): void {
    void this.awaitPrompt(title, message, inputs, buttons, cssClass);
  }

  /** `showPrompt` for a caller that waits: resolves when the prompt has closed, in whatever way. */
  async awaitPrompt(
    title: string,
    message: string,
    inputs: AlertInput[],
    buttons: AlertButton[],
    cssClass = '',
  ): Promise<void> {
    const params = { title, message, inputs, buttons, kind: cssClass };
    const alert = this.host.open({
      component: lazyDialogs.plainAlert(),
      params,
      cssClass: `small-popup ${FRONT} ${cssClass}`.trim(),
    });
    this.openAlerts.add(alert);
    await alert.closed.finally(() => this.openAlerts.delete(alert));
  }

  /** A prompt for one text, which comes without the blanks around it; undefined when it is cancelled. */
  async askText(question: TextQuestion): Promise<string | undefined> {
    const { title, message = '', button, cancel = 'Cancel', accepts = () => true, ...input } = question;
    let answer: string | undefined;
    const handler = (values: Record<string, string>) => {
      const typed = values[input.name].trim();
      if (accepts(typed)) answer = typed;
      return answer !== undefined;
    };
    const buttons: AlertButton[] = [
      { text: cancel, role: 'cancel' },
      { text: button, handler },
    ];
    await this.awaitPrompt(title, message, [input], buttons);
    return answer;
  }

  /** Resolves when its one button is pressed; after `popAlert`, never. */
  showConfirmAlert(options: { title: string; message: string; primaryButton: string }): Promise<'accept'> {
    return new Promise((resolve) => {
      const button = { text: options.primaryButton, handler: () => resolve('accept') };
      this.showConfirmation(options.title, options.message, [button]);
    });
  }

  /** Closes the alerts and prompts with handlers; `ModalService.dismissAllOpenModel` closes the rest. */
  popAlert(): void {
    for (const alert of this.openAlerts) alert.dismiss();
  }

  showNotification(
    message: string,
    duration?: number | null,
    heading?: string,
    withdrawn?: AbortSignal,
  ): void {
    void this.notices.flash(message, duration ?? NOTICE_MS, heading, withdrawn);
  }

  /** A short notice, after which the focus goes to the field that it is about. */
  showNotificationWithFocus(message: string, input?: Focusable): void {
    void this.notices.flash(message, FOCUS_NOTICE_MS).then(() => {
      if (input && 'setFocus' in input) input.setFocus();
      else input?.focus();
    });
  }

  /** A question that waits in the dock, where it covers nothing, while the work goes on. The caller presents it. */
  askInPassing(message: string, answered: (isYes: boolean) => unknown): Notice {
    const buttons = [
      { text: text('front_common.lbl_yes', 'Yes'), handler: () => void answered(true) },
      { text: text('front_common.lbl_no', 'No'), handler: () => void answered(false) },
    ];
    return this.notices.createStaying({ message, buttons }, false);
  }

  /** A notice that stays until it is closed. The caller presents it. */
  showNotificationWithButton(message: string, closeText: string, dismissOnPageChange = true): Notice {
    const buttons = [{ text: closeText, role: 'cancel' }];
    return this.notices.createStaying({ message, buttons }, dismissOnPageChange);
  }
}
