/*
 * Shows a message, optional text fields and a row of buttons, and passes what was typed to the
 * handler of the button pressed. Inputs and buttons must be set before ngOnInit, which picks the
 * cancel and main buttons and fills the values. Typing then updates those values, and both a click
 * and Enter in a field end in press, which closes the dialog unless the handler objects.
 */
import { ChangeDetectionStrategy, Component, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { text } from '../../core/texts/text.ts';
import { InputRestrictionDirective } from '../directives/input-restriction.directive.ts';
import { NUMBER_MODES } from '../directives/input-restriction.rules.ts';
import { IconDirective } from '../icon.directive.ts';
import { Dialog } from '../modal/dialog.ts';
import type { AlertButton, AlertInput } from './alert-options.ts';
import { MessagePipe } from './message.pipe.ts';

/** An alert or a prompt whose buttons carry handlers. The last button that doesn't cancel is the main one. */
@Component({
  selector: 'plain-alert',
  imports: [IonButton, IconDirective, InputRestrictionDirective, MessagePipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog', role: 'alertdialog' },
  template: `
    <header>
      @if (kind === 'zq-success') {
        <span class="badge go"><app-icon name="checkmark" aria-hidden="true" /></span>
      } @else if (kind === 'zq-warning') {
        <span class="badge"><app-icon name="warning-outline" aria-hidden="true" /></span>
      }
      <h2 class="grow">{{ title }}</h2>
    </header>
    <div class="scroll stack">
      @if (message) {
        <div class="message" data-message [innerHTML]="message | message"></div>
      }
      @for (input of inputs; track input.name) {
        <label class="field">
          @if (inputs.length > 1) {
            <small>{{ input.placeholder }}</small>
          }
          <input
            #field
            class="text-field"
            data-autofocus
            autocomplete="off"
            [attr.id]="input.id"
            [name]="input.name"
            [required]="!!input.required"
            [type]="input.type ?? 'text'"
            [attr.inputmode]="input.keyboard"
            [appInputRestriction]="modes[input.keyboard ?? ''] ?? ''"
            [value]="input.value ?? ''"
            [placeholder]="input.placeholder ?? ''"
            [attr.aria-label]="input.placeholder || title"
            (input)="values[input.name] = field.value"
            (keydown.enter)="$event.preventDefault(); press(main)"
          />
        </label>
      }
    </div>
    <footer>
      @for (button of buttons; track $index) {
        <ion-button
          [fill]="button === main ? undefined : button === cancel ? 'clear' : 'outline'"
          [attr.data-autofocus]="button === main || null"
          [attr.data-escape]="button === cancel || null"
          (click)="press(button)"
        >
          {{ button.text }}
        </ion-button>
      }
    </footer>
  `,
})
export class PlainAlertComponent extends Dialog<never> implements OnInit {
  title = '';
  message = '';
  /**
   * Names must differ: they track the rows and are the keys in values, where two fields of one
   * name would share an entry.
   */
  inputs: AlertInput[] = [];
  buttons: AlertButton[] = [];
  kind = '';

  protected readonly modes = NUMBER_MODES;
  protected readonly values: Record<string, string> = {};
  protected cancel?: AlertButton;
  protected main?: AlertButton;
  private answered = false;

  ngOnInit(): void {
    const cancelTexts = ['Cancel', text('common.lbl31')];
    // The label counts too, for a button that comes without the role. The first match wins, and
    // there may be none.
    this.cancel = this.buttons.find(
      (button) => button.role === 'cancel' || cancelTexts.includes(button.text),
    );
    // Of Cancel, No and Yes this is Yes. If Cancel is the only button, it stays undefined and
    // Enter in a field does nothing.
    this.main = this.buttons.findLast((button) => button !== this.cancel);
    // Gives a field that nobody touches its entry as well: 0 becomes '0', null an empty string.
    for (const { name, value } of this.inputs) this.values[name] = String(value ?? '');
  }

  protected press(button?: AlertButton): void {
    if (!button || this.answered) return;
    // Only false itself keeps the dialog open for another try; a missing handler, undefined or a
    // promise counts as an answer. The handler gets a copy, so it can't change the values kept
    // here.
    this.answered = button.handler?.({ ...this.values }) !== false;
    if (this.answered) this.close();
  }
}
