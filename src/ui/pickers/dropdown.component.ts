/*
 * Shows rows in a popover and answers in one of two ways. In single choice a tap closes it with
 * the row. In multi choice a tap flips `selected` on the caller's own row objects and the popover
 * stays up, so the ticks themselves are the answer and the caller hears of them through a
 * callback. The start state is worked out once, on init.
 */
import { ChangeDetectionStrategy, Component, type OnInit } from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { Dialog } from '../modal/dialog.ts';
import { ChoiceListComponent } from './choice-list.component.ts';
import type { DropdownParams } from './picker-params.ts';

/** Where nothing is chosen yet, the row "All" of a filter is the current one. */
const DEFAULT_ID = '0';

/** A short list in a popover, opened by `ModalService.openDropdown` and `openMultiDropdown`. */
@Component({
  selector: 'zq-dropdown',
  imports: [ChoiceListComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { 'aria-label': 'Choices' },
  template: `
    <choice-list
      label="Choices"
      emptyText="No Record Found!"
      [rows]="items"
      [rowHeight]="52"
      [current]="current"
      [multi]="canMultiSelect"
      [searchable]="showSearchBar"
      [secondLine]="canMultiSelect ? undefined : 'data'"
      [selectAllText]="canMultiSelect && showSelectAll ? 'Select All' : ''"
      [allSelected]="selectAll"
      (choose)="canMultiSelect ? tick([$event], !$event.selected) : close($event)"
      (toggleAll)="tick(items, !selectAll)"
    />
  `,
})
export class DropdownComponent extends Dialog<ChoiceRow> implements DropdownParams, OnInit {
  items: ChoiceRow[] = [];
  showSearchBar = false;
  selected?: DropdownParams['selected'];
  canMultiSelect = false;
  showSelectAll = false;
  onSelected?: () => void;

  protected current?: ChoiceRow;
  protected selectAll = false;

  ngOnInit(): void {
    // Ids are compared as strings, so a selected 5 finds the row with id '5'. If no row matches,
    // none is current.
    const id = String(this.selected?.id ?? DEFAULT_ID);
    this.current = this.items.find((row) => String(row.id) === id);
    this.selectAll = this.items.every((row) => row.selected);
  }

  protected tick(rows: ChoiceRow[], selected: boolean): void {
    // Changes the rows in place; copies would leave the caller without the ticks.
    for (const row of rows) row.selected = selected;
    this.selectAll = this.items.every((row) => row.selected);
    // Called after the flags are set, so the caller can read the new ticks from its rows.
    this.onSelected?.();
  }
}
