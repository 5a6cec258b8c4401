/*
 * Shows a chip for each copy field and, once one is picked, a tick box for each sender. The parent
 * owns `values`; `ticks` reads the picked field's list from it and `tick` puts a new list back.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import type { MethodField, MethodValues } from './method-forms.ts';

/** Who gets a copy of a receipt by e-mail: a tick for each sender address, by position. It writes into `values`. */
@Component({
  selector: 'copy-lists',
  imports: [FormCheckComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <div class="chips" role="tablist">
      @for (field of fields; track field.name) {
        <button
          class="chip"
          role="tab"
          [attr.aria-selected]="field.name === segment"
          (click)="segment = field.name"
        >
          {{ field.label }}
        </button>
      }
    </div>
    @if (segment) {
      @for (sender of senders; track sender.id) {
        <form-check [label]="sender.value" [checked]="ticks[$index]" (checkedChange)="tick($index, $event)" />
      }
    }
  `,
})
export class CopyListsComponent {
  @Input({ required: true }) fields: MethodField[] = [];
  @Input({ required: true }) values: MethodValues = {};
  @Input({ required: true }) senders: ChoiceRow[] = [];

  /**
   * Empty until a chip is clicked, which keeps the tick boxes hidden.
   */
  protected segment = '';

  /**
   * Has one entry for each sender, whatever is stored: with three senders, [true] reads as [true,
   * false, false], and a missing list as all false.
   */
  protected get ticks(): boolean[] {
    const stored = this.values[this.segment];
    return this.senders.map((_, index) => Array.isArray(stored) && !!stored[index]);
  }

  /**
   * Replaces the list instead of changing it in place, because the initial empty array in
   * `METHOD_FORMS` is shared by the forms built from it.
   */
  protected tick(position: number, isOn: boolean): void {
    this.values[this.segment] = this.ticks.map((was, index) => (index === position ? isOn : was));
  }
}
