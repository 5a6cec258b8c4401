/*
 * Shows the option whose id matches `value`, and lets the user choose another from a dropdown or,
 * from nine rows on, from the picker. Both work on marked copies of the rows; the choice is then
 * traced back by id to the caller's own row, which is stored and emitted.
 */
import { ChangeDetectionStrategy, Component, inject, Input, output } from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { IconDirective } from '../icon.directive.ts';
import { unlessDismissed } from '../modal/dialog.ts';
import { ModalService } from '../modal/modal.service.ts';
import { Field } from './field.ts';

/** A longer list opens as the picker, which has a search field. */
const LONGEST_DROPDOWN = 8;

/** One of `options`, by its id. */
@Component({
  selector: 'form-select',
  imports: [IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './pick-field.html',
})
export class FormSelectComponent<Row extends ChoiceRow = ChoiceRow> extends Field {
  @Input({ required: true }) options: readonly Row[] = [];
  @Input() value?: ChoiceRow['id'] | null;
  readonly valueChange = output<Row['id']>();
  /** The whole row, after `valueChange`. */
  readonly chosen = output<Row>();

  protected readonly icon = 'chevron-down-outline';
  private readonly modalCtrl = inject(ModalService);

  protected get shown(): string {
    return this.current?.value ?? '';
  }

  private get current(): Row | undefined {
    // Compared as texts, so a `value` of "5" finds the row with id 5.
    return this.options.find(({ id }) => String(id) === String(this.value));
  }

  protected async choose(tap: Event): Promise<void> {
    const { current, options } = this;
    // Copies, so that `checked` never lands on the caller's rows.
    const rows = options.map((row) => ({ ...row, checked: row === current }));
    const picked = await unlessDismissed(
      rows.length > LONGEST_DROPDOWN
        ? this.modalCtrl.pickOne({ title: this.label || this.placeholder, data: rows })
        : this.modalCtrl.openDropdown({ items: rows, selected: current }, tap),
    );
    const row = picked && options.find(({ id }) => id === picked.id);
    // Dismissing the list or choosing the current row again emits nothing.
    if (!row || row === current) return;
    // Set before the outputs fire, so their listeners already find the new choice here.
    this.value = row.id;
    this.valueChange.emit(row.id);
    this.chosen.emit(row);
  }
}
