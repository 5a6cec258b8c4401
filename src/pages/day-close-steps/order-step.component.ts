/*
 * Lists day-close orders with tick boxes and hands the chosen ones to the clearing service. The
 * ticks are held as the row objects themselves, so they are meaningful for the current input alone
 * and are dropped whenever an input changes. Once the service reports success, the component emits
 * `changed` and leaves its own rows as they are; fresh ones have to come from the parent.
 */
import { ChangeDetectionStrategy, Component, inject, Input, type OnChanges, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { AppDatePipe } from '../../core/pipes/date.pipes.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import type { DayCloseOrderRow } from '../../services/day-close/day-close-records.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { hasBalance } from './day-close-progress.ts';
import { OrderClearing } from './order-clearing.service.ts';

const TYPE_CAPTIONS: Partial<Record<string, TextKey>> = {
  1: 'navigation.lbl21',
  2: 'navigation.lbl22',
  3: 'navigation.lbl23',
  4: 'navigation.lbl57',
};

/** The orders of one step, to settle or void singly or several at once. */
@Component({
  selector: 'day-close-orders',
  imports: [AppDatePipe, CurrencyDecimalPipe, FormCheckComponent, IonButton, TextPipe, ToolButtonComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './order-step.component.html',
  styleUrls: ['../shared/tick-list.css', './order-step.component.css'],
})
export class OrderStepComponent implements OnChanges {
  @Input({ required: true }) orders: DayCloseOrderRow[] = [];
  /** Among past orders are settled ones, which are only shown. */
  @Input() past = false;
  readonly changed = output();

  private readonly orderClearing = inject(OrderClearing);

  protected readonly hasBalance = hasBalance;
  protected readonly ticked = new Set<DayCloseOrderRow>();
  /** Then a phone leaves out the date. */
  protected isOneDay = false;

  /**
   * Filtering the orders instead of spreading the set gives the rows in list order, not in the
   * order of ticking.
   */
  protected get selected(): DayCloseOrderRow[] {
    return this.orders.filter((row) => this.ticked.has(row));
  }

  /**
   * Comparing sizes is enough because `select` admits just rows with a balance and `ngOnChanges`
   * empties the set. Without any such row this is false.
   */
  protected get selectedAll(): boolean {
    return this.ticked.size > 0 && this.ticked.size === this.orders.filter(hasBalance).length;
  }

  ngOnChanges(): void {
    this.ticked.clear();
    // Counts the distinct first ten characters of the timestamps, so an empty list is one day,
    // too.
    this.isOneDay = new Set(this.orders.map(({ foliodatetime }) => foliodatetime.slice(0, 10))).size < 2;
  }

  /**
   * Rows without a balance are skipped, which `selectedAll` relies on.
   */
  protected select(rows: DayCloseOrderRow[], on: boolean): void {
    for (const row of rows.filter(hasBalance)) this.ticked[on ? 'add' : 'delete'](row);
  }

  protected tableOf({ order_type, table_name }: DayCloseOrderRow): string {
    return Number(order_type) === OrderTypeCode.DineIn ? table_name : '';
  }

  protected typeOf({ order_type }: DayCloseOrderRow): string {
    const caption = TYPE_CAPTIONS[order_type];
    return caption ? text(caption) : '';
  }

  protected async act(action: 'settleOrders' | 'voidOrders', rows: DayCloseOrderRow[]): Promise<void> {
    if (await this.orderClearing[action](rows)) this.changed.emit();
  }
}
