import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  type AfterViewChecked,
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type DoCheck,
  ElementRef,
  inject,
  Injector,
  Input,
  ViewChild,
} from '@angular/core';
import { TextPipe } from '../../../core/texts/text.ts';
import { isLive, numberOf } from '../../../services/inventory/engine/values.ts';
import { InputRestrictionDirective } from '../../../ui/directives/input-restriction.directive.ts';
import { SelectTextDirective } from '../../../ui/directives/select-text.directive.ts';
import { FormCheckComponent } from '../../../ui/fields/form-check.component.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { RowWindowDirective } from '../../../ui/lists/row-window.directive.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';
import { ColumnWidths } from './column-widths.ts';
import { commit, fieldWidth, type AnyTable, type Column } from './grid.ts';

type Line = ReturnType<AnyTable['lines']>[number];

const BUTTON_WIDTH = '48px';
/** Of the words before the arrow, in letters. */
const LONGEST_MARK = 18;
const PADDING = '24px';
const ROW_HEIGHT = 48;
const PHONE_WIDTH = 768;

const isFolding = (column: Column<Line>): boolean => !!column.away || !!column.hint;

/** Two screens of them: every drawn row is checked and painted again and again while a dialog opens. */
const rowsToDraw = () => Math.max(40, 2 * Math.ceil(innerHeight / ROW_HEIGHT));

/**
 * The lines of a document, to read or to type in. Enter goes to the next cell to be typed in, the arrows up and down.
 * Where the table is wider than its place, what is seldom set is behind a line's arrow. Where that isn't enough, and on
 * phones, the name and the total stand over the rest.
 */
@Component({
  selector: 'line-grid',
  imports: [
    FormCheckComponent,
    IconDirective,
    InputRestrictionDirective,
    NgTemplateOutlet,
    RowWindowDirective,
    SelectTextDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '(window:resize)': 'resized()' },
  templateUrl: './line-grid.component.html',
  styleUrl: './line-grid.component.css',
})
export class LineGridComponent implements DoCheck, AfterViewInit, AfterViewChecked {
  @Input({ required: true }) table!: AnyTable;

  /** What a line needs to stand in one row, in pixels. */
  needed = 0;

  @ViewChild(RowWindowDirective) private view?: RowWindowDirective<Line>;
  /** As wide as its place, and in it one as wide as the table needs to be. */
  @ViewChild('ruler', { static: true }) private ruler!: ElementRef<HTMLElement>;

  protected readonly fieldWidth = fieldWidth;
  protected lines: Line[] = [];
  protected all: Column<Line>[] = [];
  /** Those in the line itself, and those behind its arrow. */
  protected columns: Column<Line>[] = [];
  protected away: Column<Line>[] = [];
  protected folds = false;
  protected isTyped = false;
  protected opened?: Line;
  protected hasFooter = false;
  /** None where no line can be ticked. */
  protected ticks: AnyTable['ticks'];
  protected layout: 'whole' | 'folded' | 'lines' = innerWidth < PHONE_WIDTH ? 'lines' : 'whole';
  protected drawnAtOnce = rowsToDraw();
  /** The line whose hint is unfolded. */
  protected explained?: Line;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly destroyRef = inject(DestroyRef);
  private readonly widths = new ColumnWidths<Line>();
  private longestMark = 0;
  private lastTyped?: Parameters<typeof commit<Line>>;

  ngDoCheck(): void {
    const { table } = this;
    this.all = table.columns.filter((column) => !column.hidden?.());
    this.folds = this.layout !== 'whole' && this.all.some(isFolding);
    this.away = this.folds ? this.all.filter((column) => column.away) : [];
    this.columns = this.folds ? this.all.filter((column) => !column.away) : this.all;
    this.isTyped = this.all.some((column) => !!column.enter);
    this.hasFooter = this.columns.some((column) => 'footer' in column);
    const live = table.lines().filter(isLive);
    this.ticks = live.some((line) => this.isOffered(line)) ? table.ticks : undefined;
    if (live.length === this.lines.length && live.every((line, at) => line === this.lines[at])) return;
    this.lines = live;
    this.widths.clear();
    // Also what isn't drawn now: the widths decide what is.
    for (const column of this.all) {
      this.sum(column);
      for (const line of live) this.widths.noteLine(column, line);
    }
    for (const line of live) this.marksOf(line);
  }

  ngAfterViewInit(): void {
    const ruler = this.ruler.nativeElement;
    const [whole, folded] = ruler.children as unknown as HTMLElement[];
    const observer = new ResizeObserver(() => {
      const fits = ({ offsetWidth }: HTMLElement) => offsetWidth <= ruler.clientWidth;
      const isPhone = innerWidth < PHONE_WIDTH;
      this.layout = !isPhone && fits(whole) ? 'whole' : !isPhone && fits(folded) ? 'folded' : 'lines';
    });
    for (const element of [ruler, ...ruler.children]) observer.observe(element);
    this.destroyRef.onDestroy(() => observer.disconnect());
  }

  ngAfterViewChecked(): void {
    this.setWidths();
    // A cell that is scrolled far out of sight goes without being left.
    const { lastTyped } = this;
    if (!lastTyped || lastTyped[0].isConnected) return;
    this.lastTyped = undefined;
    void Promise.resolve().then(() => commit(...lastTyped));
  }

  private get tickable(): Line[] {
    return this.lines.filter((line) => this.isOffered(line));
  }

  protected get allTicked(): boolean {
    return this.tickable.length > 0 && this.tickable.every((line) => this.table.ticks?.has(line));
  }

  protected isOffered(line: Line): boolean {
    return this.table.ticks?.offered?.(line) ?? true;
  }

  /** A cell's text, for which its column makes room. */
  protected shown(column: Column<Line>, line: Line): string {
    return this.widths.note(column, column.text(line));
  }

  protected marksOf(line: Line): string {
    const marks = this.all.flatMap((column) => column.mark?.(line) || []).join(' ');
    this.longestMark = Math.max(this.longestMark, Math.min(marks.length, LONGEST_MARK));
    return marks;
  }

  protected sum(column: Column<Line>): string {
    return this.widths.note(column, column.footer?.() ?? '');
  }

  protected resized(): void {
    this.drawnAtOnce = rowsToDraw();
  }

  protected tickAll(isTicked: boolean): void {
    for (const line of this.tickable) this.table.ticks?.set(line, isTicked);
  }

  protected typed(cell: HTMLInputElement, column: Column<Line>, line: Line): void {
    this.lastTyped = [cell, column, line, true];
    this.widths.note(column, cell.value);
    cell.style.inlineSize = fieldWidth(cell.value);
    if (column.atOnce) column.enter?.(line, Math.abs(numberOf(cell.value)), cell.value);
  }

  protected left(cell: HTMLInputElement, column: Column<Line>, line: Line): void {
    const { lastTyped = [cell, column, line] } = this;
    this.lastTyped = undefined;
    commit(...lastTyped);
  }

  protected explain(line: Line): void {
    this.explained = this.explained === line ? undefined : line;
  }

  protected async add(click: Event): Promise<void> {
    const before = this.lines.length;
    await this.table.add?.run();
    // Under a finger the screen keyboard would cover what has just been added.
    if ((click as PointerEvent).pointerType === 'touch') return;
    const focusFirstNew = () => {
      const at = this.view?.drawn.indexOf(this.lines[before]) ?? -1;
      this.element.querySelectorAll('tbody tr')[at]?.querySelector('input')?.focus();
    };
    afterNextRender(focusFirstNew, { injector: this.injector });
  }

  protected steer(key: KeyboardEvent): void {
    const cell = key.target;
    if (!(cell instanceof HTMLInputElement) || !['Enter', 'ArrowDown', 'ArrowUp'].includes(key.key)) return;
    key.preventDefault();
    const isAlongRow = key.key === 'Enter' && this.table.typedByRow;
    const cells = [
      ...this.element.querySelectorAll<HTMLElement>(isAlongRow ? 'input' : `input[name="${cell.name}"]`),
    ];
    const step = key.key === 'ArrowUp' || key.shiftKey ? -1 : 1;
    const next = cells[cells.indexOf(cell) + step] ?? (step > 0 ? this.element.querySelector('.add') : null);
    cell.blur();
    (next ?? cell).focus();
  }

  /** Past Angular: what the columns need is known only when their cells have been drawn. */
  private setWidths(): void {
    const { table, element, all, columns, ticks } = this;
    const widths = new Map(all.map((column, at) => [column, this.widths.of(column, at === 0)]));
    // The tick box stands in the column of the name.
    const leastOf = (column: Column<Line>) =>
      [...(ticks && column === all[0] ? [BUTTON_WIDTH] : []), widths.get(column)![0]].join(' + ');
    const remove = table.remove ? [BUTTON_WIDTH] : [];
    const arrow = all.some(isFolding) ? [BUTTON_WIDTH, `${this.longestMark}ch`] : remove;
    const last = (this.folds ? arrow : remove).join(' + ');
    const tracks = columns.map((column) => `minmax(calc(${leastOf(column)}), ${widths.get(column)![1]})`);
    const needs = (some: Column<Line>[], end: string[]) =>
      `calc(${[PADDING, ...some.map(leastOf), ...end].join(' + ')})`;
    const style = {
      '--columns': [...tracks, ...(last && [`calc(${last})`])].join(' '),
      '--count': String(columns.length + 1),
      '--whole': needs(all, remove),
      '--folded': needs(
        all.filter(({ away }) => !away),
        arrow,
      ),
    };
    const changed = Object.entries(style).filter(
      ([name, value]) => element.style.getPropertyValue(name) !== value,
    );
    if (!changed.length) return;
    for (const [name, value] of changed) element.style.setProperty(name, value);
    const { offsetWidth } = this.ruler.nativeElement.firstElementChild as HTMLElement;
    // What stands beside the lines makes room in the next check, and before the browser draws.
    void Promise.resolve().then(() => (this.needed = offsetWidth));
  }
}
