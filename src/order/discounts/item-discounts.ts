import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { wordsOfDishes } from '../approval-words.ts';
import { type ChosenDiscount, DiscountCalculator } from '../engine/discount-calculator.ts';
import { OrderItemModel } from '../engine/order-item-model.ts';
import { storedMaster } from '../stored-master.ts';
import { recalculate, voidDiscount } from './discount-entries.ts';
import { type AllowedDiscount, DiscountOffers } from './discount-offers.ts';
import { DiscountQuestions } from './discount-questions.ts';
import {
  checkDiscountExist,
  checkProcessDiscount,
  type Dish,
  type DiscountableLine,
  type TargetLine,
  isDiscountable,
  isModifier,
  isProrated,
  prorate,
  type ProrateShare,
  scanItemsForBulkDiscount,
} from './discount.rules.ts';

export interface DiscountRequest {
  lines: readonly DiscountableLine[];
  /** The name, such as "DINEIN". */
  orderType: string;
  /** The line, when the discount is for that one alone. */
  single?: DiscountableLine;
  /** For a single modifier: the line that carries it. */
  dish?: Dish;
}

/** Puts one discount on one line or on a selection. No line changes before the last question is answered. */
@Injectable({ providedIn: 'root' })
export class ItemDiscounts {
  private readonly zqAlert = inject(AlertService);
  private readonly offers = inject(DiscountOffers);
  private readonly questions = inject(DiscountQuestions);
  private readonly common = new Common();
  private readonly calculator = new DiscountCalculator(storedMaster);
  private readonly itemModel = new OrderItemModel(storedMaster);

  async apply(request: DiscountRequest): Promise<void> {
    const { lines, dish } = request;
    if (!lines.some(isDiscountable)) {
      this.cannotContinue(text('order.lbl_items_not_discountable_msg'));
      throw undefined;
    }
    const selected = await this.choose(request);
    const scanned = scanItemsForBulkDiscount(lines, selected, dish);
    const mode = await this.questions.chooseMode(scanned);
    const remark = await this.questions.askDiscountRemark(selected);

    const discount: ChosenDiscount = { ...selected, remark };
    const targets = scanned.filter((line) => checkProcessDiscount(line, mode));
    if (isProrated(selected)) discount.value = this.prorateAmountCalculate(targets, discount);
    for (const target of targets) this.finishApplyingDiscount(target, discount);
    // An item whose modifiers alone were discounted has changed too.
    for (const line of lines) {
      if (
        !isModifier(line) &&
        targets.some((target) => line.modifier.some((modifier) => modifier === target.line))
      ) {
        this.itemModel.updateItemFlag(line);
      }
    }
  }

  private choose({ lines, orderType, single }: DiscountRequest): Promise<AllowedDiscount> {
    const type = this.common.getOrderType({ ordertype: orderType }) ?? 1;
    return this.offers.choose('ItemDiscount', {
      offered: (approved) =>
        single
          ? this.calculator.getItemDiscount(type, undefined, approved)
          : this.calculator.getBulkItemDiscount(type, undefined, approved),
      pick: (discounts) => {
        if (discounts.length)
          return this.questions.choose(discounts, { title: text('order.lbl8'), single, initVal: 1 });
        this.cannotContinue(text('order.lbl_not_active_discount_msg'));
        throw undefined;
      },
      subject: wordsOfDishes(lines.filter(isDiscountable)),
    });
  }

  /** The percentage of each line's worth that adds up to the discount's amount. */
  private prorateAmountCalculate(targets: readonly TargetLine[], discount: ChosenDiscount): number {
    const shares = targets.map((target) => this.preProcessProrateDiscount(target, discount));
    const result = prorate(Number(discount.value), shares);
    if ('percent' in result) return result.percent;
    const message =
      result.tooSmall === 'all' ? 'front_common.lbl_lowerdisamount' : 'front_common.lbl_discount_applied';
    void this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), text(message));
    throw undefined;
  }

  /** Tried on a copy, as the line would be without an earlier entry of this discount. */
  private preProcessProrateDiscount(target: TargetLine, discount: ChosenDiscount): ProrateShare {
    const line = structuredClone(target.line);
    voidEarlier(line, discount);
    recalculate({ ...target, line });
    const { productPrice } = this.calculator.calculateItemDiscount({ ...discount }, line, isModifier(line));
    return {
      price: (productPrice * target.productQty) / target.divisor,
      discountAmount: this.itemModel.countItemDiscount(line.discount),
    };
  }

  private finishApplyingDiscount(target: TargetLine, discount: ChosenDiscount): void {
    const { line } = target;
    voidEarlier(line, discount);
    line.discount.push(this.calculator.calculateItemDiscount({ ...discount }, line, isModifier(line)));
    recalculate(target);
  }

  private cannotContinue(message: string): void {
    void this.zqAlert.showAlertMessage(text('order.lbl_cannotcontinue'), message);
  }
}

function voidEarlier(line: DiscountableLine, discount: ChosenDiscount): void {
  const earlier = checkDiscountExist(line.discount, discount.discountunkid);
  if (earlier) voidDiscount(line.discount, earlier);
}
