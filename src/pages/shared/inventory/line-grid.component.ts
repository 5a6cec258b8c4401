import {
  afterNextRender,
  type AfterViewChecked,
  ChangeDetectionStrategy,
  Component,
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
import { FormCheckComponent } from '../../../ui/fields/form-check.component.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { RowWindowDirective } from '../../../ui/lists/row-window.directive.ts';
import { commit, type AnyTable, type Column } from './grid.ts';

type Line = ReturnType<AnyTable['lines']>[number];

const BUTTON_WIDTH = '48px';
const ROW_HEIGHT = 48;

/** Two screens of them: every drawn row is checked and painted again and again while a dialog opens. */
const rowsToDraw = () => Math.max(40, 2 * Math.ceil(innerHeight / ROW_HEIGHT));

/** The lines of a document, to read or to type in. Enter goes to the next cell, the arrows up and down. */
@Component({
  selector: 'line-grid',
  imports: [FormCheckComponent, IconDirective, InputRestrictionDirective, RowWindowDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '(window:resize)': 'resized()' },
  templateUrl: './line-grid.component.html',
  styleUrl: './line-grid.component.css',
})
export class LineGridComponent implements DoCheck, AfterViewChecked {
  @Input({ required: true }) table!: AnyTable;

  @ViewChild(RowWindowDirective) private view?: RowWindowDirective<Line>;

  protected lines: Line[] = [];
  protected columns: Column<Line>[] = [];
  protected widths = '';
  protected hasFooter = false;
  protected drawnAtOnce = rowsToDraw();
  /** The line whose hint is unfolded. */
  protected explained?: Line;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private lastTyped?: Parameters<typeof commit<Line>>;

  ngDoCheck(): void {
    const { table } = this;
    const live = table.lines().filter(isLive);
    if (live.length !== this.lines.length || live.some((line, at) => line !== this.lines[at]))
      this.lines = live;
    this.columns = table.columns.filter((column) => !column.hidden?.());
    this.hasFooter = this.columns.some((column) => 'footer' in column);
    // In letters: narrower where the table is in small ones.
    const widths = this.columns.map(({ width }) => (width ? `${width / 16}em` : 'minmax(8.75em, 1fr)'));
    this.widths = [table.ticks && BUTTON_WIDTH, ...widths, table.remove && BUTTON_WIDTH].join(' ');
  }

  /** A cell that is scrolled far out of sight goes without being left. */
  ngAfterViewChecked(): void {
    const { lastTyped } = this;
    if (!lastTyped || lastTyped[0].isConnected) return;
    this.lastTyped = undefined;
    void Promise.resolve().then(() => commit(...lastTyped));
  }

  private get tickable(): Line[] {
    return this.lines.filter((line) => this.table.ticks?.offered?.(line) ?? true);
  }

  protected get allTicked(): boolean {
    return this.tickable.length > 0 && this.tickable.every((line) => this.table.ticks?.has(line));
  }

  protected resized(): void {
    this.drawnAtOnce = rowsToDraw();
  }

  protected tickAll(isTicked: boolean): void {
    for (const line of this.tickable) this.table.ticks?.set(line, isTicked);
  }

  protected typed(cell: HTMLInputElement, column: Column<Line>, line: Line): void {
    this.lastTyped = [cell, column, line];
    if (column.atOnce) column.enter?.(line, Math.abs(numberOf(cell.value)), cell.value);
  }

  protected left(cell: HTMLInputElement, column: Column<Line>, line: Line): void {
    this.lastTyped = undefined;
    commit(cell, column, line);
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

  protected select({ target }: Event): void {
    if (target instanceof HTMLInputElement) target.select();
  }

  protected steer(key: KeyboardEvent): void {
    const cell = key.target;
    if (!(cell instanceof HTMLInputElement) || !['Enter', 'ArrowDown', 'ArrowUp'].includes(key.key)) return;
    key.preventDefault();
    const sameColumn = key.key === 'Enter' ? '' : `[name="${cell.name}"]`;
    const cells = [...this.element.querySelectorAll<HTMLElement>(`input${sameColumn}`)];
    const step = key.key === 'ArrowUp' || key.shiftKey ? -1 : 1;
    const next = cells[cells.indexOf(cell) + step] ?? (step > 0 ? this.element.querySelector('.add') : null);
    cell.blur();
    (next ?? cell).focus();
  }
}
