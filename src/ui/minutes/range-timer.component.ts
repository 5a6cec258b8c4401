/*
 * Asks for a number of minutes between two limits and closes with it. The text field and the
 * slider share `value`: the one used last has written it, and the other is redrawn from it.
 * `ngOnInit` fills in limits, step and start value before the template first binds them, and
 * `saveTime` checks the value on Save or Enter. A refused value brings a warning and leaves the
 * dialog open.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { escapeHtml } from '../../core/html.ts';
import { AlertService } from '../alert/alert.service.ts';
import { InputRestrictionDirective } from '../directives/input-restriction.directive.ts';
import { SelectTextDirective } from '../directives/select-text.directive.ts';
import { DialogHeaderComponent } from '../modal/dialog-header.component.ts';
import { Dialog } from '../modal/dialog.ts';

/** Minutes by a slider that moves in steps, or typed to the minute. Parameters that are 0 take their default. */
@Component({
  selector: 'range-timer',
  imports: [DialogHeaderComponent, InputRestrictionDirective, IonButton, SelectTextDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  template: `
    <header [dialogTitle]="title" (dismiss)="close(false)"></header>
    <div class="scroll stack">
      <input
        #field
        selectText
        class="entry"
        inputmode="numeric"
        appInputRestriction="integer"
        autocomplete="off"
        placeholder="Time"
        aria-label="Time"
        data-autofocus="desk"
        [value]="value"
        (input)="value = field.value"
        (keydown.enter)="$event.preventDefault(); saveTime()"
      />
      <div class="slider">
        <small>{{ minValue }}</small>
        <input
          #slider
          class="grow"
          type="range"
          [attr.aria-label]="title"
          [min]="minValue"
          [max]="maxValue"
          [step]="allowMultiplesOf"
          [value]="value || minValue"
          (input)="value = slider.valueAsNumber"
        />
        <small>{{ maxValue }}</small>
      </div>
    </div>
    <footer><ion-button class="grow" expand="block" (click)="saveTime()">Save</ion-button></footer>
  `,
})
export class RangeTimerComponent extends Dialog<number | string> implements OnInit {
  title = '';
  /** What the warnings call the value; the title unless given. */
  inputName = '';
  /** A number from the slider, a text when it was typed. */
  value: number | string = 0;
  minValue = 0;
  maxValue = 0;
  /**
   * The slider can only stand on a step counted from the minimum: with 15 for both, a typed 17
   * shows there as 15. `value` remains "17", since setting a slider from code fires no input
   * event.
   */
  allowMultiplesOf = 0;

  private readonly zqAlert = inject(AlertService);

  ngOnInit(): void {
    this.value ||= 30;
    this.minValue ||= 15;
    this.maxValue ||= 180;
    this.allowMultiplesOf ||= 15;
  }

  protected saveTime(): void {
    const name = escapeHtml((this.inputName || this.title || 'time').toLowerCase());
    const minutes = Number(this.value);
    // An empty text is caught first, because `Number('')` is 0 and would get the range warning
    // instead. Both limits are allowed values. A text that is no number fails both comparisons and
    // gets the range warning.
    if (!this.value) this.warn(`Please select ${name}`);
    else if (minutes >= this.minValue && minutes <= this.maxValue) this.close(this.value);
    else this.warn(`Enter ${name} between ${this.minValue} to ${this.maxValue}`);
  }

  private warn(message: string): void {
    void this.zqAlert.showAlertMessage('Warning', message);
  }
}
