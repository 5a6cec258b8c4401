import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import type { Numeric } from '../../core/records/values.ts';
import { InputRestrictionDirective } from '../directives/input-restriction.directive.ts';
import { type InputMode, NUMBER_MODES } from '../directives/input-restriction.rules.ts';
import { SelectTextDirective } from '../directives/select-text.directive.ts';
import { Field } from './field.ts';

/** How a text field is labelled, and which screen keyboard it brings up. */
export interface FieldLook {
  label: string;
  /** `numeric` takes only whole numbers, `decimal` a point too. */
  keyboard?: 'email' | 'tel' | 'url' | 'numeric' | 'decimal';
  capitals?: 'words' | 'sentences' | 'characters';
  maxlength?: number;
  unit?: string;
  /** Takes a whole row. */
  wide?: boolean;
}

/** A native field, so that Enter can hand the screen keyboard on without its closing in between. */
@Component({
  selector: 'form-field',
  imports: [InputRestrictionDirective, SelectTextDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '[class.wide]': 'wide' },
  templateUrl: './form-field.component.html',
})
export class FormFieldComponent extends Field {
  @Input() value: string | number | null | undefined = '';
  @Input() type: 'text' | 'password' | 'time' = 'text';
  @Input() keyboard: FieldLook['keyboard'];
  @Input() capitals: FieldLook['capitals'];
  @Input() maxlength?: number;
  @Input() unit?: string;
  @Input() wide?: boolean;
  /** Of an amount: no more can be typed. */
  @Input() decimals: Numeric = Infinity;
  /** More than one makes it a text area. */
  @Input() lines = 1;
  /** In place of what `keyboard` lets in. */
  @Input() restrict?: InputMode;
  /** When the dialog opens. That brings up a screen keyboard for a number only: it has to be typed, a text needn't. */
  @Input() takesFocus = false;
  readonly valueChange = output<string>();

  /** Several inputs at once, for forms that are made from a table. */
  @Input() set look(look: FieldLook) {
    Object.assign(this, look);
  }

  protected get numberMode(): InputMode | undefined {
    return NUMBER_MODES[this.keyboard ?? ''];
  }
}
