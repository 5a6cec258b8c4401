import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type ElementRef,
  inject,
  Input,
  type OnChanges,
  type AfterViewInit,
  output,
  type SimpleChanges,
  ViewChild,
} from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { PropertyFilterPipe } from '../../core/pipes/list.pipes.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { SelectTextDirective } from '../directives/select-text.directive.ts';
import { SearchFieldComponent } from '../fields/search-field.component.ts';
import { IconDirective } from '../icon.directive.ts';

/** Rows drawn beyond each edge, so that a fast scroll shows no gap. */
const SPARE_ROWS = 6;
const PAGE_ROWS = 8;
const ROW_STEPS: Partial<Record<string, number>> = {
  ArrowDown: 1,
  ArrowUp: -1,
  PageDown: PAGE_ROWS,
  PageUp: -PAGE_ROWS,
};

let lastId = 0;

/**
 * The body of every picker: search field, select-all row and list. All rows are equally high, and only
 * those in view are drawn. The focus stays on the field or the list; the arrows move a cursor.
 */
@Component({
  selector: 'choice-list',
  imports: [IconDirective, SearchFieldComponent, SelectTextDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '[style.--row.px]': 'rowHeight', '[style.--rows]': 'rows.length' },
  templateUrl: './choice-list.component.html',
})
export class ChoiceListComponent implements OnChanges, AfterViewInit {
  /** Another list starts afresh: no search text, the current row in view. */
  @Input() rows: ChoiceRow[] = [];
  @Input() label = '';
  @Input() rowHeight = 60;
  @Input() searchable = true;
  /** The field that is shown under `value` and searched with it. */
  @Input() secondLine?: 'desc' | 'data';
  /** The chosen row of a single choice. */
  @Input() current?: ChoiceRow;
  /** Rows have tick boxes, which show `selected`. */
  @Input() multi = false;
  /** Rows lead on to another list. */
  @Input() leadsOn = false;
  @Input() honoursDisable = false;
  /** The caption of the select-all row; without one there is no such row. */
  @Input() selectAllText = '';
  @Input() allSelected = false;
  @Input() emptyText = '';
  readonly choose = output<ChoiceRow>();
  /** Carries the rows that the search lists. */
  readonly toggleAll = output<ChoiceRow[]>();

  protected readonly id = `choices-${++lastId}`;
  protected searchText = '';
  protected listed: ChoiceRow[] = [];
  protected drawn: ChoiceRow[] = [];
  /** Index in `listed` of the first row drawn. */
  protected first = 0;
  /** Index in `listed` of the row that Enter takes; -1 until the keyboard has pointed at one. */
  protected cursor = -1;

  @ViewChild(SearchFieldComponent) private searchField?: SearchFieldComponent;
  @ViewChild('viewport', { static: true }) private viewport!: ElementRef<HTMLElement>;
  private readonly propFilter = inject(PropertyFilterPipe);
  private readonly destroyRef = inject(DestroyRef);

  ngOnChanges(changes: SimpleChanges): void {
    if (changes['rows']) this.search('');
  }

  ngAfterViewInit(): void {
    // A dialog is built before it is shown, and until then the list has no height to scroll in.
    const observer = new ResizeObserver(() => {
      if (!this.viewport.nativeElement.clientHeight) return;
      observer.disconnect();
      const chosen = this.chosenIndex();
      if (chosen >= 0) this.scrollTo(chosen, 'middle');
    });
    observer.observe(this.viewport.nativeElement);
    this.destroyRef.onDestroy(() => observer.disconnect());
  }

  search(searchText: string): void {
    const filter = { value: searchText, ...(this.secondLine && { [this.secondLine]: searchText }) };
    this.searchText = searchText;
    this.listed = this.multi && !searchText ? this.rows : this.propFilter.transform(this.rows, filter);
    this.cursor = searchText ? this.listed.findIndex((row) => !this.isDisabled(row)) : -1;
    this.viewport.nativeElement.scrollTop = 0;
    this.draw();
  }

  protected draw(): void {
    const count = Math.ceil(innerHeight / this.rowHeight) + 2 * SPARE_ROWS;
    this.first = Math.max(0, Math.floor(this.viewport.nativeElement.scrollTop / this.rowHeight) - SPARE_ROWS);
    this.drawn = this.listed.slice(this.first, this.first + count);
  }

  protected isChosen(row: ChoiceRow): boolean {
    return this.multi ? !!row.selected : row === this.current;
  }

  protected isDisabled(row: ChoiceRow): boolean {
    return this.honoursDisable && !!row.disable;
  }

  protected take(row?: ChoiceRow): void {
    if (!row || this.isDisabled(row)) return;
    this.choose.emit(row);
    // The next name is typed over the last.
    const field = this.searchField?.input.nativeElement;
    if (this.multi && field?.matches(':focus')) field.select();
  }

  protected steer(event: KeyboardEvent): void {
    const { key } = event;
    const inList = event.currentTarget === this.viewport.nativeElement;
    const step = ROW_STEPS[key];
    if (step) this.moveCursor((this.cursor < 0 ? this.chosenIndex() : this.cursor) + step);
    else if (inList && key === 'Home') this.moveCursor(0);
    else if (inList && key === 'End') this.moveCursor(Infinity);
    else if (key === 'Enter' || (inList && key === ' '))
      this.take(this.listed[this.cursor] ?? this.listed.find((row) => row === this.current));
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  private chosenIndex(): number {
    return this.listed.findIndex((row) => this.isChosen(row));
  }

  private moveCursor(index: number): void {
    this.cursor = Math.min(Math.max(index, 0), this.listed.length - 1);
    this.scrollTo(this.cursor, 'nearest');
  }

  /** Leaves the list where it is when the row is in view already. */
  private scrollTo(index: number, place: 'middle' | 'nearest'): void {
    const viewport = this.viewport.nativeElement;
    const atTop = index * this.rowHeight;
    const atBottom = atTop + this.rowHeight - viewport.clientHeight;
    const nearest = Math.min(Math.max(viewport.scrollTop, atBottom), atTop);
    if (nearest !== viewport.scrollTop)
      viewport.scrollTop = place === 'middle' ? (atTop + atBottom) / 2 : nearest;
    this.draw();
  }
}
