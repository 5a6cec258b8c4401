/*
 * Lets the user set 0 to 25 minutes by typing, with two buttons or with the arrow keys. All these
 * ways meet in the text `counter`: typing goes through `numberOnly`, buttons and arrows through
 * `step`, and the template shows the outcome in the field. Save and Enter both end in `saveModal`,
 * which closes the dialog with that text or warns when it is empty.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { text, TextPipe } from '../../core/texts/text.ts';
import { AlertService } from '../alert/alert.service.ts';
import { SelectTextDirective } from '../directives/select-text.directive.ts';
import { IconDirective } from '../icon.directive.ts';
import { DialogHeaderComponent } from '../modal/dialog-header.component.ts';
import { Dialog } from '../modal/dialog.ts';

const MAX_MINUTES = 25;
const USUAL_MINUTES = '15';

/** The minutes that the kitchen needs for a marketplace order, as a text so that "0" is a result too. */
@Component({
  selector: 'range-slider',
  imports: [DialogHeaderComponent, IonButton, IconDirective, SelectTextDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  styles: `
    p {
      margin-block-end: var(--s3);
    }
  `,
  template: `
    @let title = 'delivery_manager.lbl_preparation_time' | text;
    <header [dialogTitle]="title" (dismiss)="close(null)"></header>
    @if (about) {
      <p>{{ about }}</p>
    }
    <div class="scroll stepper">
      <button
        [attr.aria-label]="'front_common.lbl_minute_less' | text"
        [disabled]="+counter <= 0"
        (click)="step(-1)"
      >
        <app-icon name="remove-outline" aria-hidden="true" />
      </button>
      <label class="entry">
        <input
          #field
          selectText
          name="rangeTimer"
          type="tel"
          maxlength="2"
          autocomplete="off"
          data-autofocus="desk"
          [attr.aria-label]="title"
          [value]="counter"
          (input)="numberOnly(field)"
          (keydown.arrowup)="step(1)"
          (keydown.arrowdown)="step(-1)"
          (keydown.enter)="$event.preventDefault(); saveModal()"
        />
        <small>{{ 'delivery_manager.lbl_mins' | text }}</small>
      </label>
      <button
        [attr.aria-label]="'front_common.lbl_minute_more' | text"
        [disabled]="+counter >= maxMinutes"
        (click)="step(1)"
      >
        <app-icon name="add-outline" aria-hidden="true" />
      </button>
    </div>
    <footer>
      <ion-button class="grow" expand="block" (click)="saveModal()">
        {{ 'delivery_manager.lbl_save' | text }}
      </ion-button>
    </footer>
  `,
})
export class PreparationTimeComponent extends Dialog<string> {
  /** The order's name. */
  about = '';

  protected counter = USUAL_MINUTES;
  protected readonly maxMinutes = MAX_MINUTES;

  private readonly zqAlert = inject(AlertService);

  /**
   * An empty counter counts as 0, so a step up from it gives 1. The limits are needed here
   * although the buttons are disabled at both ends, since the arrow keys come straight in: 25 and
   * one up stays 25.
   */
  protected step(minutes: number): void {
    this.counter = String(Math.min(Math.max(Number(this.counter) + minutes, 0), MAX_MINUTES));
  }

  /** The field may be emptied on the way to another number. */
  protected numberOnly(field: HTMLInputElement): void {
    // The field is written directly because the binding may see no change: if the counter is 15
    // and an x is typed, the counter stays 15 and Angular would leave the x standing. An empty
    // field passes, as the pattern allows no digits and `Number('')` is 0.
    if (!/^\d*$/.test(field.value) || Number(field.value) > MAX_MINUTES) field.value = USUAL_MINUTES;
    this.counter = field.value;
  }

  protected saveModal(): void {
    // The text "0" is truthy and gets saved, while an empty one leaves the dialog open. Going
    // through a number drops leading zeros: "07" becomes "7".
    if (this.counter) this.close(String(Number(this.counter)));
    else
      void this.zqAlert.showAlertMessage(
        'Warning',
        text('delivery_manager.lbl_preparation_time_number_alert'),
      );
  }
}
