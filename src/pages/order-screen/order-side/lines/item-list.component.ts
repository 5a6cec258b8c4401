import { ChangeDetectionStrategy, Component, inject, Input, output, ViewEncapsulation } from '@angular/core';
import { Common } from '../../../../core/common.ts';
import { CurrencyDecimalPipe } from '../../../../core/pipes/decimal.pipes.ts';
import { Privilege } from '../../../../core/privileges.ts';
import { isOn } from '../../../../core/records/values.ts';
import { text } from '../../../../core/texts/text.ts';
import { divisorOf } from '../../../../order/engine/line-facts.ts';
import type { ModifierLine, OrderItemLine } from '../../../../order/engine/order-record.ts';
import { MAX_QUANTITY } from '../../../../order/items/line.rules.ts';
import { IconDirective } from '../../../../ui/icon.directive.ts';
import { LineSelection } from '../bulk/line-selection.ts';
import type { CardHost, LineActionEvent } from '../order-side.types.ts';
import { lineFigures, modifierFigures, modifierNameOf, nameOf, stateOf } from './line-figures.rules.ts';

/** In letters: a name that stands beside its quantity on a phone without making the row much higher. */
const LONGEST_BESIDE = 28;

/** The rows of some live lines, each with its modifiers and its remark. */
@Component({
  selector: 'item-list',
  templateUrl: './item-list.component.html',
  styleUrl: './item-list.component.css',
  imports: [IconDirective, CurrencyDecimalPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
})
export class ItemListComponent {
  @Input() itemsarray: readonly OrderItemLine[] = [];
  @Input() showDefaultName = false;
  @Input() includeSrc: CardHost = 'ORDERSCREEN';
  /** `index` of a line is its position in `itemsarray`. */
  readonly onItemInfo = output<LineActionEvent>();

  private readonly common = new Common();
  protected readonly selection = inject(LineSelection, { optional: true }) ?? new LineSelection();
  protected readonly shownetamount = this.common.shownetamount();
  private readonly canEditQty = this.common.hasPrivilege(Privilege.editQuantity);
  protected readonly maxQuantity = MAX_QUANTITY;
  protected readonly longestBeside = LONGEST_BESIDE;
  protected readonly rules = { lineFigures, modifierFigures, modifierNameOf, nameOf, stateOf };
  // Looked up once, not in every row on every pass.
  protected readonly captions = {
    remove: text('order.lbl_remove_line'),
    less: text('order.lbl_one_less'),
    more: text('order.lbl_one_more'),
    quantity: text('order.lbl_line_quantity'),
    held: text('order.lbl_line_held'),
    remark: text('order.lbl_prepremark'),
  };

  protected get isFromTableAction(): boolean {
    return this.includeSrc === 'TABLEACTION';
  }

  protected hasSteps(line: OrderItemLine): boolean {
    const editing = this.canEditQty && !this.selection.active && !this.isFromTableAction;
    return editing && divisorOf(line) === 1 && !isOn(line.soldbyweight);
  }

  protected showItemInformation(item: OrderItemLine, index: number): void {
    this.report({ action: 'showinfo', item, index });
  }

  protected showModifierInformation(product: OrderItemLine, item: ModifierLine, index: number): void {
    this.report({ action: 'showModifInfo', item, index, product });
  }

  protected askQuantity(item: OrderItemLine, index: number): void {
    this.report({ action: divisorOf(item) === 1 ? 'askquantity' : 'showinfo', item, index });
  }

  protected step(action: 'add' | 'remove', item: OrderItemLine, index: number): void {
    const atLimit = action === 'add' ? item.quantity >= MAX_QUANTITY : item.quantity <= 1;
    if (!atLimit) this.report({ action, item, index });
  }

  /** The second half of a double tap would hit the row that has moved up. */
  protected voidLine(tap: MouseEvent, item: OrderItemLine, index: number): void {
    if (tap.detail !== 2) this.report({ action: 'voiditem', item, index });
  }

  private report(event: LineActionEvent): void {
    if (this.selection.active) this.selection.toggle(event.product ?? event.item);
    else if (!this.isFromTableAction) this.onItemInfo.emit(event);
  }
}
