/*
 * Lists the items of an order in a table, each followed by its options. `rowOf` turns an item or
 * an option into a row with the price to show and any matching complaint, and `ngOnInit` puts
 * these rows into one flat list. The template then needs no nested loops and only reads the rows.
 */
import { ChangeDetectionStrategy, Component, Input, type OnInit } from '@angular/core';
import { CurrencyDecimalPipe } from '../../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../../core/texts/text.ts';
import { num, round4 } from '../../../order/engine/amounts.ts';
import { type HubItem, type HubOrder, sourceOf } from '../../../services/online-orders/hub-order.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { complaintAbout } from './order-facts.rules.ts';

/**
 * Serves items and options alike; `isOption` switches off the price calculation and the gold tag,
 * and narrows how a complaint is matched.
 */
function rowOf(order: HubOrder, item: HubItem, isOption: boolean) {
  const quantity = num(item.quantity);
  // Ends up as the quantity itself, so a quantity of 0 counts as false. That avoids a division by
  // zero and leaves such an item its own price.
  const hasTaxInPrice = sourceOf(order) === 'app' && !isOption && quantity;
  // The spread has to come first, so that the worked-out quantity and price replace the item's
  // own. For an `app` item with a gross amount of 30 and a quantity of 2, the price is 15. The
  // division uses the unrounded quantity; rounding is for display.
  return {
    ...item,
    isOption,
    quantity: round4(quantity),
    price: hasTaxInPrice ? num(item.gross_amount) / quantity : item.price,
    isGold: !isOption && item.item_category === 'gold',
    complaint: complaintAbout(item, order.order.details.swiggy_complaint || [], isOption),
  };
}

/** The items of an order with their options, and what a guest has complained of. */
@Component({
  selector: 'order-items',
  imports: [CurrencyDecimalPipe, IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  styleUrl: './order-items.component.css',
  template: `
    <table>
      <thead>
        <tr>
          <th colspan="2">{{ 'order.lbl29' | text }}</th>
          <th class="num">{{ 'common.lbl_price' | text }}</th>
          <th class="num">{{ 'order.lbl_amount_with_tax' | text }}</th>
        </tr>
      </thead>
      <tbody>
        @for (row of rows; track $index) {
          <tr [class.option]="row.isOption">
            <td>{{ row.quantity }}x</td>
            <td class="title" [class.complained]="row.complaint">
              @if (row.complaint) {
                <app-icon name="warning-outline" aria-hidden="true" />
              }
              {{ row.title }}
              @if (row.isGold) {
                <span class="tag wait">{{ 'order.lbl_gold' | text }}</span>
              }
              @if (row.complaint) {
                <p>{{ row.complaint.outlier_disposition }}</p>
              }
            </td>
            <td class="num">{{ row.price | currencyDecimal }}</td>
            <td class="num">{{ row.gross_amount | currencyDecimal }}</td>
          </tr>
        }
      </tbody>
    </table>
  `,
})
export class OrderItemsComponent implements OnInit {
  @Input({ required: true }) order!: HubOrder;

  protected rows: ReturnType<typeof rowOf>[] = [];

  /**
   * Runs once, so a different order needs a new instance of the component.
   */
  ngOnInit(): void {
    // Options directly follow their item, which is how a reader tells whose they are. An order
    // without items gives an empty table body.
    this.rows = (this.order.order.items ?? []).flatMap((item) => [
      rowOf(this.order, item, false),
      ...(item.options ?? []).map((option) => rowOf(this.order, option, true)),
    ]);
  }
}
