import { ChangeDetectionStrategy, Component, type DoCheck, inject, Input, output } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { roundTo } from '../../order/engine/amounts.ts';
import { divisorOf, isLive } from '../../order/engine/line-facts.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';

const COUNT_DIGITS = 3;

/** On a phone the order is a page away: this bar under the menu answers each tap, and leads there. */
@Component({
  selector: 'order-total-bar',
  imports: [CurrencyDecimalPipe, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'total-bar phone' },
  template: `
    <ion-button class="pay" expand="full" (click)="showOrder.emit()">
      <span>{{ 'order.lbl_order' | text }} ({{ count }})</span>
      {{ total | currencyDecimal }}
    </ion-button>
  `,
})
export class OrderTotalBarComponent implements DoCheck {
  @Input({ required: true }) order!: OrderRecord;
  readonly showOrder = output();

  private readonly orderOp = inject(OrderService);
  protected count = 0;
  protected total = 0;

  ngDoCheck(): void {
    const units = this.order.orderdata
      .filter(isLive)
      .reduce((sum, line) => sum + line.quantity / divisorOf(line), 0);
    this.count = roundTo(units, COUNT_DIGITS);
    this.total = this.orderOp.calculateOrderAmount(this.order).finalTotal;
  }
}
