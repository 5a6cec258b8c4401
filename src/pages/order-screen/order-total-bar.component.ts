import { ChangeDetectionStrategy, Component, type DoCheck, inject, Input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../core/texts/text.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';
import { totalItemCount } from './order-side/footer/footer.rules.ts';

/** On a phone the order is a page away: this bar under the menu answers each tap, and leads there. */
@Component({
  selector: 'order-total-bar',
  imports: [CurrencyDecimalPipe, IonButton, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'total-bar phone' },
  template: `
    <ion-button class="pay" expand="full" (click)="showOrder.emit()">
      <span>{{ 'front_common.lbl_order' | text }} ({{ count }})</span>
      {{ total | currencyDecimal }}
    </ion-button>
  `,
})
export class OrderTotalBarComponent implements DoCheck {
  @Input({ required: true }) order!: OrderRecord;
  readonly showOrder = output();

  private readonly orderOp = inject(OrderService);
  private readonly common = new Common();
  protected count = '';
  protected total = 0;

  ngDoCheck(): void {
    this.count = totalItemCount(this.order.orderdata, this.common.getCurDigitsAfterDecimal()) || '0';
    this.total = this.orderOp.calculateOrderAmount(this.order).finalTotal;
  }
}
