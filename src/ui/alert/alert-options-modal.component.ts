import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IconDirective } from '../icon.directive.ts';
import { Dialog } from '../modal/dialog.ts';
import type { ChoiceOptions, ModalResult } from './alert-options.ts';
import { MessagePipe } from './message.pipe.ts';

/** Asks for one of two courses of action, neither of which is the obvious one. */
@Component({
  selector: 'alert-options-modal',
  imports: [IonButton, IconDirective, MessagePipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog', role: 'alertdialog' },
  template: `
    <header>
      <span class="badge"><app-icon name="warning-outline" aria-hidden="true" /></span>
      <h2 class="grow">{{ title }}</h2>
    </header>
    <div class="scroll stack">
      <div class="message" data-message [innerHTML]="message | message: 'drop styles'"></div>
      <button class="course-of-action" (click)="actionOK('button1')">
        <span class="grow">{{ button1 || 'Yes' }}</span>
        <app-icon name="chevron-forward-outline" aria-hidden="true" />
      </button>
      <button class="course-of-action" (click)="actionOK('button2')">
        <span class="grow">{{ button2 || 'No' }}</span>
        <app-icon name="chevron-forward-outline" aria-hidden="true" />
      </button>
    </div>
    <footer>
      @if (!isAlert) {
        <ion-button fill="clear" data-escape (click)="actionCancel()">
          {{ cancelButton || 'Cancel' }}
        </ion-button>
      }
    </footer>
  `,
})
export class AlertOptionsModalComponent extends Dialog<ModalResult> implements ChoiceOptions {
  title = '';
  message = '';
  button1 = '';
  button2 = '';
  cancelButton = '';
  isAlert = false;

  protected actionOK(data: 'button1' | 'button2'): void {
    this.close({ action: true, data });
  }

  protected actionCancel(): void {
    this.close({ action: false, data: '' });
  }
}
