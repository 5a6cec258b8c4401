import { ChangeDetectionStrategy, Component, Input, output } from '@angular/core';
import { Common } from '../../../../core/common.ts';
import { CurrencyDecimalPipe } from '../../../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../../../core/texts/text.ts';
import { IconDirective } from '../../../../ui/icon.directive.ts';
import type { OrderChoice } from '../../order-screen.types.ts';
import type { RunningOrderEntry } from './running-orders.rules.ts';

/** The orders that the card can turn to. */
@Component({
  selector: 'running-order-list',
  templateUrl: './running-order-list.component.html',
  styleUrl: './running-order-list.component.css',
  imports: [IconDirective, CurrencyDecimalPipe, TextPipe],
  host: { role: 'menu' },
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class RunningOrderListComponent {
  @Input() items: readonly RunningOrderEntry[] = [];
  readonly onOrderSelect = output<{ action: 'order-change'; data: OrderChoice }>();

  protected readonly common = new Common();

  protected choose({ foliounkid, order_timestamp, isNew, due }: RunningOrderEntry): void {
    const data = { foliounkid, guestunkid: String(order_timestamp), isNew, due };
    this.onOrderSelect.emit({ action: 'order-change', data });
  }
}
