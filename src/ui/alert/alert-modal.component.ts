import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IconDirective } from '../icon.directive.ts';
import { Dialog, unlessDismissed } from '../modal/dialog.ts';
import { ModalService } from '../modal/modal.service.ts';
import type { AlertType, ConfirmationOptions, ModalResult } from './alert-options.ts';
import { MessagePipe } from './message.pipe.ts';

const BADGES = {
  warning: { icon: 'warning-outline', tone: 'wait' },
  done: { icon: 'checkmark', tone: 'go' },
  offline: { icon: 'cloud-offline-outline', tone: 'stop' },
  online: { icon: 'cloud-done-outline', tone: 'go' },
} satisfies Record<AlertType, object>;

/** The ids are minutes. */
const SNOOZE_TIMES = [
  { id: '15', value: '15 minutes' },
  { id: '30', value: '30 minutes' },
  { id: '60', value: '1 hour' },
];

/** A message or a question with up to three buttons, whose answers depend on its type. */
@Component({
  selector: 'alert-modal',
  imports: [IonButton, IconDirective, MessagePipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog', role: 'alertdialog' },
  templateUrl: './alert-modal.component.html',
})
export class AlertModalComponent extends Dialog<ModalResult> implements ConfirmationOptions {
  title = '';
  message = '';
  primaryButton = '';
  secondaryButton: string | null = null;
  cancelButton = '';
  type: AlertType = 'warning';
  isAlert = false;
  danger = false;
  onTap?: () => unknown;

  private readonly modalCtrl = inject(ModalService);

  protected get badge() {
    return BADGES[this.type || 'warning'];
  }

  protected actionOK(data = ''): void {
    this.onTap?.();
    this.close({ action: true, data });
  }

  protected actionCancel(): void {
    this.close({ action: false, data: '' });
  }

  protected actionRetry(): void {
    this.actionOK();
  }

  /** Going online is snoozing for no minutes. */
  protected actionOnline(): void {
    this.actionOK('0');
  }

  protected async actionSnooze(tap: Event): Promise<void> {
    const time = await unlessDismissed(this.modalCtrl.openDropdown({ items: SNOOZE_TIMES }, tap));
    if (time) this.actionOK(time.id);
  }
}
