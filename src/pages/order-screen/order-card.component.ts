/*
 * Draws one order as a card with a tick box in its header and, when expanded, its lines in the
 * chosen receipt layout. The card changes nothing itself: ticks and header events go out to the
 * parent, and what is shown follows from the inputs that come back.
 */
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

/**
 * The position is the receipt type, so the order of this array matters. Each layout is handed the
 * same inputs: data, showDefaultName and includeSrc.
 */
const LAYOUTS = [ReceiptType0Component, ReceiptType1Component, ReceiptType2Component, ReceiptType3Component];

/** An order to look at and to tick, as the order screen shows it. */
@Component({
  selector: 'order-card',
  imports: [NgComponentOutlet, OrderDetailHeaderComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '[class.ticked]': 'ticked' },
  template: `
    <order-detail-header includeSrc="TABLEACTION" [data]="data" (onOrderChange)="onOrderChange.emit($event)">
      <button
        class="icon-btn"
        role="checkbox"
        [disabled]="locked"
        [attr.aria-checked]="ticked"
        [attr.aria-label]="name"
        (click)="tick.emit()"
      >
        <span class="tick" [class.on]="ticked"></span>
      </button>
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
  /** For a screen reader. */
  @Input({ required: true }) name = '';
  /**
   * A click only emits tick; the box stays as it is until the parent passes a new value.
   */
  @Input({ required: true }) ticked = false;
  /**
   * Disables the tick box alone; the header still emits its events.
   */
  @Input() locked = false;
  readonly tick = output();
  readonly onOrderChange = output<CardHeaderEvent>();

  /**
   * Read once when the card is created, so a later change of the setting shows only on new cards.
   */
  protected readonly showDefaultName = new Common().showDefaultName();

  protected get layout(): Type<unknown> {
    // A type without a layout, such as 4 or -1, finds undefined in the array and gets layout 2.
    return LAYOUTS[this.receipttype] ?? ReceiptType2Component;
  }
}
