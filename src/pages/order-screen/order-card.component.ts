import { NgComponentOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, Input, output, type Type } from '@angular/core';
import { Common } from '../../core/common.ts';
import { ReceiptType } from '../../order/engine/order-record.ts';
import { OrderDetailHeaderComponent } from './order-side/header/order-detail-header.component.ts';
import {
  ReceiptType0Component,
  ReceiptType1Component,
  ReceiptType2Component,
  ReceiptType3Component,
} from './order-side/lines/receipt-layouts.component.ts';
import type { CardHeaderEvent, CardOrder } from './order-side/order-side.types.ts';

export type { CardHeaderEvent, CardOrder };

const LAYOUTS = [ReceiptType0Component, ReceiptType1Component, ReceiptType2Component, ReceiptType3Component];

/** An order to look at, as the order screen shows it. What stands between the tags comes first in its header. */
@Component({
  selector: 'order-card',
  imports: [NgComponentOutlet, OrderDetailHeaderComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <order-detail-header includeSrc="TABLEACTION" [data]="data" (onOrderChange)="onOrderChange.emit($event)">
      <ng-content />
    </order-detail-header>
    @if (data.metadata?.expanded) {
      <div class="lines">
        <ng-container
          [ngComponentOutlet]="layout"
          [ngComponentOutletInputs]="{ data, showDefaultName, includeSrc: 'TABLEACTION' }"
        />
      </div>
    }
  `,
})
export class OrderCardComponent {
  @Input({ required: true }) data!: CardOrder;
  @Input() receipttype: number = ReceiptType.plain;
  readonly onOrderChange = output<CardHeaderEvent>();

  protected readonly showDefaultName = new Common().showDefaultName();

  protected get layout(): Type<unknown> {
    return LAYOUTS[this.receipttype] ?? ReceiptType2Component;
  }
}
