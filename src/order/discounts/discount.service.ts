import { inject, Injectable } from '@angular/core';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import type {
  ItemDiscountLine,
  OrderDiscountLine,
  OrderItemLine,
  OrderRecord,
} from '../engine/order-record.ts';
import { voidDiscount } from './discount-entries.ts';
import { DiscountQuestions } from './discount-questions.ts';
import { DiscountVoids } from './discount-voids.ts';
import { type Dish, type DiscountableLine, isModifier } from './discount.rules.ts';
import { ItemDiscounts } from './item-discounts.ts';
import { OrderDiscounts } from './order-discounts.ts';

/**
 * Puts discounts on lines and on the order, and takes them off again; the records are changed in place.
 * A rejection means that nothing has changed and that the user knows why. Injected as `discountService`.
 */
@Injectable({ providedIn: 'root' })
export class DiscountService {
  private readonly itemDiscounts = inject(ItemDiscounts);
  private readonly orderDiscounts = inject(OrderDiscounts);
  private readonly questions = inject(DiscountQuestions);
  private readonly voids = inject(DiscountVoids);

  readonly isModifier = isModifier;
  readonly voidDiscount = voidDiscount;

  /** `orderType` is the name, such as "DINEIN"; `dish` is the line that carries a modifier. */
  async applyItemDiscount<Line extends DiscountableLine>(
    line: Line,
    orderType: string,
    dish?: Dish,
  ): Promise<Line[]> {
    await this.itemDiscounts.apply({ lines: [line], single: line, orderType, dish });
    return [line];
  }

  async applyBulkItemDiscount(lines: OrderItemLine[], orderType: string): Promise<OrderItemLine[]> {
    await this.itemDiscounts.apply({ lines, orderType });
    return lines;
  }

  /** Empty for a discount that needs no remark. */
  askDiscountRemark(discount: Pick<DiscountDefinition, 'isremarkable'>): Promise<string> {
    return this.questions.askDiscountRemark(discount);
  }

  /** Rejects with false when the user says no. */
  voidItemDiscount(line: DiscountableLine, entry: ItemDiscountLine, dish?: Dish): Promise<true> {
    return this.voids.voidItemDiscount(line, entry, dish);
  }

  /** False when the user chose none or said no; rejects with false when the lines carry no discount. */
  voidBulkItemDiscount(lines: readonly OrderItemLine[]): Promise<boolean> {
    return this.voids.voidBulkItemDiscount(lines);
  }

  /** Rejects without a reason when the user says no. */
  voidOrderDiscount(entries: OrderDiscountLine[], entry: OrderDiscountLine): Promise<OrderDiscountLine[]> {
    return this.voids.voidOrderDiscount(entries, entry);
  }

  applyOrderDiscount(order: OrderRecord): Promise<void> {
    return this.orderDiscounts.apply(order);
  }
}
