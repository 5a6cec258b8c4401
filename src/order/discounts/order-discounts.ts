import { inject, Injectable } from '@angular/core';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { wordsOfOrders } from '../approval-words.ts';
import { num, round4 } from '../engine/amounts.ts';
import { type ChosenDiscount, DiscountCalculator } from '../engine/discount-calculator.ts';
import type { OrderRecord } from '../engine/order-record.ts';
import { OrderService } from '../order.service.ts';
import { storedMaster } from '../stored-master.ts';
import { DiscountOffers } from './discount-offers.ts';
import { DiscountQuestions } from './discount-questions.ts';

const REMARK_LIMIT = 45;

/** Puts one discount on a whole order. The order doesn't change before the last question is answered. */
@Injectable({ providedIn: 'root' })
export class OrderDiscounts {
  private readonly zqAlert = inject(AlertService);
  private readonly orderOp = inject(OrderService);
  private readonly offers = inject(DiscountOffers);
  private readonly questions = inject(DiscountQuestions);
  private readonly calculator = new DiscountCalculator(storedMaster);

  /** Rejects without a value when nothing was given, and the user knows why. */
  async apply(order: OrderRecord): Promise<void> {
    const { guestdata, discountdata } = order;
    const discount = await this.offers.choose('OrderDiscount', {
      offered: (approved) => {
        if (approved?.length === 0)
          this.refuse('No Discount', 'You are not assigned any discount for the order level.');
        return this.calculator.getOrderDiscount(guestdata.type, discountdata, approved);
      },
      pick: (discounts) => this.pick(discounts),
      subject: wordsOfOrders([order]),
    });
    const remark = await this.questions.askDiscountRemark(discount, REMARK_LIMIT);
    const name = remark && { discount_ref_name: remark };
    this.put({ ...discount, remark, ...name }, order);
  }

  private async pick(discounts: DiscountDefinition[]): Promise<DiscountDefinition> {
    if (!discounts.length)
      this.refuse(text('front_common.lbl_no_discount'), text('front_common.lbl_dont_have_discount'));
    const discount = await this.questions.choose(discounts, { title: 'Select Discount' });
    if (isOn(discount.opendiscount) && !(num(discount.value) > 0)) throw undefined;
    return discount;
  }

  /** Not when the discount is more than the order comes to. */
  private put(discount: ChosenDiscount, order: OrderRecord): void {
    const { basepriceTotal, finalTotal } = this.orderOp.calculateOrderAmount(order);
    const entry = this.calculator.calculateOrderDiscount(
      { ...discount },
      order.discountdata,
      basepriceTotal,
      finalTotal,
    );
    if (finalTotal < round4(num(entry.discountamount)))
      this.refuse(text('front_common.lbl_warning'), text('front_common.lbl_lowerdisamount'));
    order.discountdata.push(entry);
  }

  private refuse(title: string, message: string): never {
    void this.zqAlert.showAlertMessage(title, message);
    throw undefined;
  }
}
