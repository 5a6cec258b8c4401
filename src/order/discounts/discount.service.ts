import { inject, Injectable } from '@angular/core';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { num, round4 } from '../engine/amounts.ts';
import { type ChosenDiscount, DiscountCalculator } from '../engine/discount-calculator.ts';
import type {
  ItemDiscountLine,
  OrderDiscountLine,
  OrderItemLine,
  OrderRecord,
} from '../engine/order-record.ts';
import { OrderService } from '../order.service.ts';
import { storedMaster } from '../stored-master.ts';
import { voidDiscount } from './discount-entries.ts';
import { DiscountQuestions } from './discount-questions.ts';
import { DiscountVoids } from './discount-voids.ts';
import { type DiscountableLine, isModifier } from './discount.rules.ts';
import { ItemDiscounts } from './item-discounts.ts';

/**
 * Puts discounts on lines and on the order, and takes them off again; the records are changed in place.
 * A rejection means that nothing has changed and that the user knows why. Injected as `discountService`.
 */
@Injectable({ providedIn: 'root' })
export class DiscountService {
  private readonly zqAlert = inject(AlertService);
  private readonly orderOp = inject(OrderService);
  private readonly itemDiscounts = inject(ItemDiscounts);
  private readonly questions = inject(DiscountQuestions);
  private readonly voids = inject(DiscountVoids);
  private readonly calculator = new DiscountCalculator(storedMaster);

  readonly isModifier = isModifier;
  readonly voidDiscount = voidDiscount;

  /** `orderType` is the name, such as "DINEIN"; `parentQuantity` is for a modifier. */
  async applyItemDiscount<Line extends DiscountableLine>(
    line: Line,
    orderType: string,
    parentQuantity = 0,
  ): Promise<Line[]> {
    await this.itemDiscounts.apply({ lines: [line], single: line, orderType, parentQuantity });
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
  voidItemDiscount(line: DiscountableLine, entry: ItemDiscountLine, parentQuantity = 0): Promise<true> {
    return this.voids.voidItemDiscount(line, entry, parentQuantity);
  }

  /** False when the user chose none or said no; rejects with false when the lines carry no discount. */
  voidBulkItemDiscount(lines: readonly OrderItemLine[]): Promise<boolean> {
    return this.voids.voidBulkItemDiscount(lines);
  }

  /** Rejects without a reason when the user says no. */
  voidOrderDiscount(entries: OrderDiscountLine[], entry: OrderDiscountLine): Promise<OrderDiscountLine[]> {
    return this.voids.voidOrderDiscount(entries, entry);
  }

  /** Rejects without a reason when the discount is more than the order comes to. */
  applyOrderDiscount(discount: ChosenDiscount, order: OrderRecord): Promise<true> {
    const { basepriceTotal, finalTotal } = this.orderOp.calculateOrderAmount(order);
    const entry = this.calculator.calculateOrderDiscount(
      { ...discount },
      order.discountdata,
      basepriceTotal,
      finalTotal,
    );
    if (finalTotal < round4(num(entry.discountamount))) {
      void this.zqAlert.showAlertMessage(
        text('front_common.lbl_warning'),
        text('front_common.lbl_lowerdisamount'),
      );
      return Promise.reject();
    }
    order.discountdata.push(entry);
    return Promise.resolve(true);
  }
}
