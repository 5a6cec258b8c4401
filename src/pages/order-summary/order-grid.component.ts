import { TitleCasePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, Input, type OnChanges, output } from '@angular/core';
import { AppUtcDateTimePipe } from '../../core/pipes/date.pipes.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import type { OrderColumn } from '../../core/records/master-data.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { fieldOf } from '../../services/order-list/device-list.rules.ts';
import type { OrderListRow } from '../../services/order-list/order-list.types.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { SteadyDirective } from '../../ui/directives/steady.directive.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { RowWindowDirective } from '../../ui/lists/row-window.directive.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { isAmount } from './order-columns.rules.ts';
import type { OrderSelection } from './order-selection.ts';
import { isVoided, keyOf, mayRecall, type OrderRights, type Sort, tableOf } from './order-summary.rules.ts';

/** The order summary's table. It only shows, ticks, and reports what was tapped. */
@Component({
  selector: 'order-grid',
  imports: [
    AppUtcDateTimePipe,
    ClickDebounceDirective,
    CurrencyDecimalPipe,
    FormCheckComponent,
    IconDirective,
    RowWindowDirective,
    SteadyDirective,
    TextPipe,
    TitleCasePipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './order-grid.component.html',
  styleUrl: './order-grid.component.css',
})
export class OrderGridComponent implements OnChanges {
  @Input() rows: OrderListRow[] = [];
  @Input() columns: OrderColumn[] = [];
  @Input() sort: Partial<Sort> = {};
  @Input({ required: true }) selection!: OrderSelection;
  @Input({ required: true }) rights!: OrderRights;
  readonly sorted = output<string>();
  readonly allTicked = output<boolean>();
  readonly configure = output();
  readonly recall = output<OrderListRow>();
  readonly pay = output<OrderListRow>();

  protected readonly keyOf = keyOf;
  protected readonly fieldOf = fieldOf;
  protected readonly isAmount = isAmount;
  protected readonly isVoided = isVoided;
  protected readonly mayRecall = mayRecall;
  protected readonly tableOf = tableOf;

  protected readonly payCaption = text('report.lbl_pay');
  /** Characters. The table's layout is fixed, so that a page that comes in moves nothing. */
  protected longestNumber = 0;
  protected longestAction = 0;
  /** Columns in which no order has anything. */
  protected vacant = new Set<string>();
  private readonly amounts = new CurrencyDecimalPipe();

  ngOnChanges(): void {
    const isVacant = ({ id }: OrderColumn) => !this.rows.some((row) => fieldOf(row, id));
    this.vacant = new Set(this.rows.length ? this.columns.filter(isVacant).map(({ id }) => id) : []);
    const longest = (texts: string[]) => Math.max(0, ...texts.map(({ length }) => length));
    this.longestNumber = longest(this.rows.map((row) => row.display_order_no));
    this.longestAction = longest(
      this.rows.map((row) => `${this.payCaption} ${this.amounts.transform(row.total)}`),
    );
  }

  /** On a phone. What the first line, the amount or "Pay" says already isn't said again. */
  protected standOf(row: OrderListRow, column: string): 'state' | 'away' | null {
    if (column === 'order_status')
      return row.order_status === 'running' && this.rights.canSettleOrder ? 'away' : 'state';
    const isSaid = column === 'due' || column === 'table_name' || (column === 'guest_name' && !tableOf(row));
    return isSaid ? 'away' : null;
  }

  protected toTheMinute(time: string): string {
    return time.replace(/(\d:\d\d):\d\d/, '$1');
  }

  protected directionOf(key: string): 'ascending' | 'descending' | null {
    if (this.sort.sort_key !== key) return null;
    return this.sort.sort_order === 'asc' ? 'ascending' : 'descending';
  }
}
