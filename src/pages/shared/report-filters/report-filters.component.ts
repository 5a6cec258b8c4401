/*
 * Shows a report's filters and writes the user's choices into the form it is handed. The form
 * holds the values, and the methods here read them from it on demand, so the component keeps no
 * copy that could fall behind. Choices from the dropdowns for a single row and for quick dates
 * both end in `take`, which stores the value and then tells the parent which field has changed.
 * The rows on offer come from the option lists, found by the picker name in the filter's
 * definition.
 */
import { ChangeDetectionStrategy, Component, inject, Input, output } from '@angular/core';
import type { ChoiceRow } from '../../../core/choice-row.ts';
import { DateTimeUtil } from '../../../core/dates/date-time-util.ts';
import { text, TextPipe } from '../../../core/texts/text.ts';
import type { FilterValue, ReportFilterField } from '../../../services/reports/report-records.ts';
import { DateFieldComponent } from '../../../ui/fields/date-field.component.ts';
import { FormCheckComponent } from '../../../ui/fields/form-check.component.ts';
import { FormFieldComponent } from '../../../ui/fields/form-field.component.ts';
import { FormPickComponent } from '../../../ui/fields/form-pick.component.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { MultiSelectDropdownComponent } from '../../../ui/pickers/multi-select-dropdown.component.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';
import { DATE_RANGE, type FilterForm } from './filter-form.ts';
import type { OptionLists } from './option-lists.ts';
import { PICKER_LISTS } from './option-sources.ts';
import { quickRanges } from './quick-dates.ts';

/** One control for each filter of a report, the mandatory ones first. */
@Component({
  selector: 'report-filters',
  imports: [
    DateFieldComponent,
    FormCheckComponent,
    FormFieldComponent,
    FormPickComponent,
    MultiSelectDropdownComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './report-filters.component.html',
  styleUrl: './report-filters.component.css',
})
export class ReportFiltersComponent {
  @Input({ required: true }) form!: FilterForm;
  @Input({ required: true }) lists!: OptionLists;
  /** Marks what is missing. */
  @Input() attempted = false;
  /** Names the field, once the form holds its new value. */
  readonly changed = output<string>();

  /**
   * A template reaches only the members of its class, hence a field for the imported constant.
   */
  protected readonly dateRange = DATE_RANGE;
  private readonly modalCtrl = inject(ModalService);

  protected textOf(field: string): string {
    const value = this.form.values[field];
    // A single row and an array of rows take the same path: flat() leaves [row] as it is and
    // unpacks [[row, row]]. Rows with the values 'Bar' and 'Terrace' read 'Bar, Terrace'.
    return typeof value === 'string'
      ? value
      : ([value].flat() as ChoiceRow[]).map((row) => row.value).join(', ');
  }

  /**
   * For a choice of several rows. A text or a single row counts as no selection here and gives ''.
   */
  protected rowsOf(field: string): ChoiceRow[] | '' {
    const value = this.form.values[field];
    return Array.isArray(value) ? value : '';
  }

  /**
   * Empty until `attempted` is set, so that a form nobody has tried to submit shows no complaints.
   */
  protected problemOf(field: string): string {
    return this.attempted && this.form.isMissing(field) ? text('report.lbl_needed') : '';
  }

  protected take(field: string, value: FilterValue): void {
    this.form.set({ [field]: value });
    this.changed.emit(field);
  }

  protected async pick({ field, function: picker = '' }: ReportFilterField, tap: Event): Promise<void> {
    // A filter without a picker name, or with one the map doesn't know, goes on with the list name
    // ''.
    const list = PICKER_LISTS.get(picker) ?? '';
    // This list is loaded on the tap, and the load must be over before its rows are read on the
    // next line.
    if (list === 'auditTrailOperation') await this.lists.load(list);
    const items = await this.lists.rowsOf(list);
    if (!items.length) return;
    const selected = (this.form.values[field] || { id: '' }) as ChoiceRow;
    const row = await unlessDismissed(
      this.modalCtrl.openDropdown({ items, selected, showSearchBar: true }, tap),
    );
    // A row with the id '' means no choice and is stored as a bare '', not as a row. The
    // comparison is strict, so the '0' of stockType remains a real choice. Without a row the field
    // keeps its value.
    if (row) this.take(field, row.id === '' ? '' : row);
  }

  protected async openDateToggle(tap: Event): Promise<void> {
    // The ranges count from the report day, which DateTimeUtil decides. Each item carries its
    // range's dates along, so the chosen item needs no lookup afterwards.
    const items = quickRanges(DateTimeUtil.reportDay()).map((range, at) => ({
      ...range,
      id: at + 1,
      value: text(range.caption),
    }));
    const range = await unlessDismissed(this.modalCtrl.openDropdown({ items }, tap));
    // Two separate changes, startDate first: when its event goes out, this loop has not yet
    // written endDate.
    if (range) for (const field of ['startDate', 'endDate'] as const) this.take(field, range[field]);
  }
}
