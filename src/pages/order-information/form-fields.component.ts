import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { InputRestrictionDirective } from '../../ui/directives/input-restriction.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import type { FieldLook } from './order-information.captions.ts';

let lastId = 0;

/** A native field, so that Enter can hand the screen keyboard on without its closing in between. */
@Component({
  selector: 'order-form-field',
  imports: [InputRestrictionDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '[class.wide]': 'look.wide', '[class.mandatory]': 'mandatory' },
  template: `
    <small aria-hidden="true">{{ look.label }}</small>
    <input
      #input
      class="text-field"
      autocomplete="off"
      autocorrect="off"
      spellcheck="false"
      [attr.aria-label]="look.label"
      [attr.aria-required]="mandatory"
      [attr.aria-invalid]="!!problem"
      [attr.aria-describedby]="problem ? problemId : null"
      [attr.inputmode]="look.keyboard"
      [attr.autocapitalize]="look.capitals ?? 'off'"
      [attr.maxlength]="look.maxlength"
      [attr.data-autofocus]="takesFocus ? 'desk' : null"
      [appInputRestriction]="look.keyboard === 'numeric' ? 'integer' : ''"
      [value]="value"
      (focus)="look.keyboard === 'numeric' && input.select()"
      (input)="valueChange.emit(input.value)"
    />
    @if (look.unit) {
      <span class="unit">{{ look.unit }}</span>
    }
    <p class="problem" [id]="problemId">{{ problem }}</p>
  `,
})
export class OrderFormFieldComponent {
  @Input({ required: true }) look!: FieldLook;
  @Input() value = '';
  /** When the dialog opens, where that brings up no screen keyboard. */
  @Input() takesFocus = false;
  @Input() mandatory = false;
  @Input() problem = '';
  readonly valueChange = output<string>();

  protected readonly problemId = `order-form-problem-${++lastId}`;
}

/** A field that opens a picker. */
@Component({
  selector: 'order-form-pick',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '[class.mandatory]': 'mandatory' },
  template: `
    <button
      type="button"
      class="pick"
      [disabled]="disabled"
      [attr.aria-invalid]="!!problem"
      [attr.aria-describedby]="problem ? problemId : null"
      (click)="open.emit()"
    >
      <small>{{ label }}</small>
      <span class="cut" [class.placeholder]="!value" [title]="value ?? ''">{{ value || placeholder }}</span>
      <app-icon name="chevron-down-outline" aria-hidden="true" />
    </button>
    <p class="problem" [id]="problemId">{{ problem }}</p>
  `,
})
export class OrderFormPickComponent {
  @Input() label = '';
  @Input() value?: string;
  @Input() placeholder = '';
  @Input() disabled = false;
  @Input() mandatory = false;
  @Input() problem = '';
  readonly open = output();

  protected readonly problemId = `order-form-problem-${++lastId}`;
}
