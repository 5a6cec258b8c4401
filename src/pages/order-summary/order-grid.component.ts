import { TitleCasePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { AppUtcDateTimePipe } from '../../core/pipes/date.pipes.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import type { OrderColumn } from '../../core/records/master-data.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { fieldOf } from '../../services/order-list/device-list.rules.ts';
import type { OrderListRow } from '../../services/order-list/order-list.types.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { RowWindowDirective } from '../../ui/lists/row-window.directive.ts';
import type { OrderSelection } from './order-selection.ts';
import { isVoided, keyOf, mayRecall, type OrderRights, type Sort } from './order-summary.rules.ts';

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
    TextPipe,
    TitleCasePipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './order-grid.component.html',
  styleUrl: './order-grid.component.css',
})
export class OrderGridComponent {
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
  protected readonly isVoided = isVoided;
  protected readonly mayRecall = mayRecall;

  protected directionOf(key: string): 'ascending' | 'descending' | null {
    if (this.sort.sort_key !== key) return null;
    return this.sort.sort_order === 'asc' ? 'ascending' : 'descending';
  }
}
