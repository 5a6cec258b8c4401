/*
 * Turns the bound list into rows with a `selected` flag, lets a popover tick them in place, and
 * shows the ticked ones as chips. The rows are the single store of the ticks; `ticked` is derived
 * from them and has to be refreshed by `showTicks` after a change. Parents hear of the outcome
 * when the popover closes or a chip is removed, not at each tick. A change of an input starts over
 * from `preSelected`.
 */
import { ChangeDetectionStrategy, Component, inject, Input, type OnChanges, output } from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../alert/alert.service.ts';
import { IconDirective } from '../icon.directive.ts';
import { ModalService } from '../modal/modal.service.ts';
import { ToolButtonComponent } from '../tool-button.component.ts';

/** A form field for several entries of a list: chips for the ticked ones, a dropdown to tick them in. */
@Component({
  selector: 'zq-multi-select-dropdown',
  imports: [IconDirective, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '[class.has-error]': 'mandatory && !ticked.length' },
  template: `
    <button
      #box
      type="button"
      class="box"
      [disabled]="listData === undefined"
      aria-haspopup="listbox"
      [attr.aria-label]="!floating && ticked.length ? placeholder + ' ' + ticked.length : null"
      (click)="openSelection($event)"
    >
      @if (floating || mandatory) {
        <small>{{ floating }}{{ mandatory ? ' *' : '' }}</small>
      }
      @if (ticked.length) {
        <span class="count end">{{ ticked.length }}</span>
      } @else {
        <span class="cut grow">{{ placeholder }}</span>
      }
      <app-icon name="chevron-down-outline" aria-hidden="true" />
    </button>
    <div class="chips">
      @for (row of ticked; track row.id) {
        <span class="chip active">
          {{ row.value }}
          <button
            icon="close-outline"
            [tool]="'Remove ' + row.value"
            (click)="removeItem(row); box.focus()"
          ></button>
        </span>
      }
    </div>
  `,
})
export class MultiSelectDropdownComponent implements OnChanges {
  @Input() placeholder = 'Select';
  /** The label. */
  @Input() floating = '';
  /** Undefined while it is on its way. */
  @Input() listData?: object[] | null = [];
  /** Where id, text and second text stand in the rows of `listData`. */
  @Input() alias: { id: string; value: string; data?: string } = { id: 'id', value: 'value', data: 'data' };
  /**
   * Matched by id alone. An empty string counts as no selection, like an empty array.
   */
  @Input() preSelected: Pick<ChoiceRow, 'id'>[] | '' = [];
  @Input() mandatory = false;
  readonly onSelected = output<ChoiceRow[]>();

  protected ticked: ChoiceRow[] = [];

  /** Built as late as possible, since a caller may bind an empty list and fill it afterwards. */
  private rows: ChoiceRow[] = [];
  private readonly modalCtrl = inject(ModalService);
  private readonly zqAlert = inject(AlertService);

  /**
   * Runs for a change of any input, so ticks made by the user since then last until the next one.
   * Without a preselection the rows stay empty until the popover is opened.
   */
  ngOnChanges(): void {
    this.rows = this.preSelected?.length ? this.buildRows() : [];
    this.showTicks();
  }

  protected async openSelection(tap: Event): Promise<void> {
    // Rows built earlier are kept, since they hold the ticks; building them again would fall back
    // to `preSelected`.
    if (!this.rows.length) this.rows = this.buildRows();
    // Reached when the list is null or empty; nothing is emitted then.
    if (!this.rows.length) {
      void this.zqAlert.showAlertMessage(text('common.lbl_norecord'), text('common.lbl35'));
      return;
    }
    // Rows with an empty id are not offered. The array is new but the row objects are the same, so
    // ticks made in the popover show up in `rows`.
    const items = this.rows.filter((row) => row.id !== '');
    // Lets the chips follow each tick while the popover is still open.
    const onSelected = () => this.showTicks();
    await this.modalCtrl.openMultiDropdown(
      { items, canMultiSelect: true, showSearchBar: true, showSelectAll: true, onSelected },
      tap,
    );
    this.showTicks();
    // Emitted on each close, even if no tick has changed.
    this.onSelected.emit(items.filter((row) => row.selected));
  }

  protected removeItem(row: ChoiceRow): void {
    row.selected = false;
    this.showTicks();
    // A copy, so that a receiver who alters the array leaves the chips alone.
    this.onSelected.emit([...this.ticked]);
  }

  private showTicks(): void {
    this.ticked = this.rows.filter((row) => row.selected);
  }

  private buildRows(): ChoiceRow[] {
    // An alias without `data` falls back to the property called 'data'.
    const { id, value, data = 'data' } = this.alias;
    // Ids go in as strings, so a preselected '7' ticks a list row with id 7.
    const tickedIds = new Set((this.preSelected || []).map((row) => String(row.id)));
    return ((this.listData ?? []) as Record<string, string | number>[]).map((row) => ({
      id: row[id],
      value: String(row[value] || ''),
      data: row[data] || '',
      selected: tickedIds.has(String(row[id])),
    }));
  }
}
