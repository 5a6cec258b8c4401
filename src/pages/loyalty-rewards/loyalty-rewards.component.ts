import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { text } from '../../core/texts/text.ts';
import { isBlank, num } from '../../order/engine/amounts.ts';
import type { OrderDiscountLine, OrderItemLine, OrderRecord } from '../../order/engine/order-record.ts';
import type { ProductTile } from '../../order/items/item-records.ts';
import { ItemService } from '../../order/items/item.service.ts';
import {
  type Claim,
  filterCoupon,
  isForItem,
  type LoyaltyCoupon,
  type LoyaltyDetails,
  LoyaltyDiscountKind,
  type Reward,
} from '../../services/loyalty/coupons.rules.ts';
import { loyaltySettingOf } from '../../services/loyalty/loyalty-setting.ts';
import { LoyaltyService } from '../../services/loyalty/loyalty.service.ts';
import { Failures } from '../../ui/failures.ts';
import { FormFieldComponent } from '../../ui/fields/form-field.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';

const KIND_WORDS = {
  1: 'fixed Order Discount',
  2: 'Percentage Order Discount',
  3: 'fixed Item Discount',
  4: 'Percentage Item Discount',
};

/** The guest's points and coupons. It closes with true once a reward is on the order. */
@Component({
  selector: 'loyalty-rewards',
  imports: [DialogHeaderComponent, FormFieldComponent, IonButton],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './loyalty-rewards.component.html',
  styleUrl: './loyalty-rewards.component.css',
})
export class LoyaltyRewardsComponent extends Dialog<true> implements OnInit {
  /** The order on the screen itself. */
  orderInfo!: OrderRecord;

  protected readonly kindWords = KIND_WORDS;
  protected isLoaded = false;
  protected points = 0;
  protected max_redemption_value_in_percentage = 0;
  protected max_redemption_value = 0;
  protected min_bill_for_redemption = 0;
  protected redeemPoints = '';
  protected coupons: LoyaltyCoupon<ProductTile>[] = [];

  private readonly loyaltyService = inject(LoyaltyService);
  private readonly itemService = inject(ItemService);
  private readonly failures = new Failures('LOYALTYSERVICE');
  private details: LoyaltyDetails = {};
  private discountList: DiscountDefinition[] = [];
  private isRedeeming = false;

  ngOnInit(): void {
    void this.failures.attempt(() => this.loadData()).then(() => (this.isLoaded = true));
  }

  /** One point is one unit of the base currency. */
  protected async redeemCashback(): Promise<void> {
    const { loyaltyService, orderInfo } = this;
    const points = Number(this.redeemPoints);
    if (!(points > 0)) return;
    const setting = loyaltySettingOf(
      new Common().getOutletConfig('other'),
      orderInfo.guestdata.ordertype,
      'reelo',
    );
    const cashback: Reward = {
      loyalty_name: 'Reelo cashback',
      coupon_name: 'Reelo Cashback point',
      coupon_code: '',
      discount_value: points,
      discount_type: LoyaltyDiscountKind.OrderAmountDiscount,
      discountunkid: setting.order_amount_discount,
      min_bill_amount_for_redemption: 0,
      max_discount: 0,
    };
    await this.redeemProcess({ points }, () => {
      loyaltyService.checkMinimum(orderInfo, this.min_bill_for_redemption, ` ${text('discount.lbl23')}`);
      if (points > this.max_redemption_value)
        throw loyaltyService.refuse(
          `${text('common.lblmaxpointwarning')}${this.max_redemption_value} points.`,
        );
      const discount = loyaltyService.checkDiscountSetting(cashback, this.discountList);
      return loyaltyService.checkDiscountValue(cashback, discount, orderInfo);
    });
  }

  protected save(coupon: LoyaltyCoupon<ProductTile>): Promise<void> {
    const { loyaltyService, orderInfo } = this;
    return this.redeemProcess({ coupon_code: coupon.coupon_code }, () => {
      const discount = loyaltyService.checkDiscountSetting(coupon, this.discountList);
      return isForItem(coupon)
        ? loyaltyService.checkDiscountValueforItem(coupon, discount, orderInfo)
        : loyaltyService.checkDiscountValue(coupon, discount, orderInfo);
    });
  }

  /** The order changes only in the last step. */
  private async redeemProcess(
    claim: Claim,
    prepare: () => Promise<OrderDiscountLine | OrderItemLine>,
  ): Promise<void> {
    if (this.isRedeeming) return;
    this.isRedeeming = true;
    try {
      const line = await unlessDismissed(Promise.resolve().then(prepare));
      if (!line || !(await this.loyaltyService.redeem(this.orderInfo, claim, this.details))) return;
      this.loyaltyService.applyDiscountValue(this.orderInfo, line);
      this.close(true);
    } finally {
      this.isRedeeming = false;
    }
  }

  private async loadData(): Promise<void> {
    const { loyaltyService } = this;
    const details = await loyaltyService.fetchLoyaltyDetails(this.orderInfo.guestdata.mobile);
    if (isBlank(details.loyalty_points)) throw loyaltyService.refuse(details.message ?? '');
    this.discountList = await loyaltyService.getDiscountForLoyalty();
    this.details = details;
    this.points = num(details.loyalty_points);
    this.max_redemption_value_in_percentage = num(details.max_redemption_value_in_percentage);
    this.max_redemption_value = Math.floor((this.points * this.max_redemption_value_in_percentage) / 100);
    this.min_bill_for_redemption = num(details.min_bill_for_redemption);
    this.redeemPoints = String(this.max_redemption_value);
    this.coupons = filterCoupon(
      details.coupons ?? [],
      this.itemService.allProducts,
      loyaltyService.loyaltySetting,
    );
  }
}
