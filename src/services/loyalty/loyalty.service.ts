import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isUnanswered } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { escapeHtml } from '../../core/html.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { num } from '../../order/engine/amounts.ts';
import type { ChosenDiscount } from '../../order/engine/discount-calculator.ts';
import type {
  Amount,
  OrderDiscountLine,
  OrderItemLine,
  OrderRecord,
  OrderTypeName,
} from '../../order/engine/order-record.ts';
import { rewardsOn } from '../../order/engine/rewards.ts';
import type { ProductTile } from '../../order/items/item-records.ts';
import { ItemService } from '../../order/items/item.service.ts';
import { orderTotals } from '../../order/order-arithmetic.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { PaymentJournal } from '../settlement/payment-journal.ts';
import {
  type Claim,
  discountFor,
  isTaken,
  itemRewardOf,
  type LoyaltyCoupon,
  type LoyaltyDetails,
  orderRewardOf,
  type Reward,
} from './coupons.rules.ts';
import { type LoyaltySetting, loyaltySettingOf } from './loyalty-setting.ts';

const NEEDED: [keyof LoyaltySetting, TextKey][] = [
  ['merchant_id', 'front_common.lbl_loyalty_merchant_id'],
  ['order_amount_discount', 'front_common.lbl_loyalty_oad_configured'],
  ['order_percentage_discount', 'front_common.lbl_loyalty_opd_configured'],
  ['item_percentage_discount', 'front_common.lbl_loyalty_ipd_configured'],
  ['item_amount_discount', 'front_common.lbl_loyalty_iad_configured'],
];

const MISMATCH = {
  1: 'front_common.lbl_loyalty_oad_msg',
  2: 'front_common.lbl_loyalty_opd_msg',
  3: 'front_common.lbl_loyalty_iad_msg',
  4: 'front_common.lbl_loyalty_ipd_msg',
} as const;

/** The outlet's loyalty provider, and its rewards as discounts. A check that refuses warns, and rejects false. */
@Injectable({ providedIn: 'root' })
export class LoyaltyService {
  private readonly API = inject(ApiService);
  private readonly eventListener = inject(EventBus);
  private readonly internetService = inject(NetworkStatusService);
  private readonly itemService = inject(ItemService);
  private readonly journal = inject(PaymentJournal);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('LOYALTYSERVICE');
  private readonly common = new Common();

  loyaltySetting = loyaltySettingOf(undefined, 'DINEIN');

  intLoyaltySetting(orderType: OrderTypeName): void {
    this.loyaltySetting = loyaltySettingOf(this.common.getOutletConfig('other'), orderType);
  }

  checkRewardSetting(order: OrderRecord): boolean {
    const missing = NEEDED.find(([name]) => !this.loyaltySetting[name]);
    if (missing) return this.refuse(text(missing[1]));
    if (!order.guestdata.mobile) return this.refuse(text('front_common.lbl_loyalty_mobile'));
    const [given] = rewardsOn(order);
    if (!given) return true;
    const message = `<b>${escapeHtml(given.remark ?? '')}</b> <br/>${text('front_common.lbl_loyalty_applied')}`;
    void this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), message);
    return false;
  }

  async fetchLoyaltyDetails(customer_mobile: string): Promise<LoyaltyDetails> {
    return (await this.ask('customer_loyalty_details', { customer_mobile })).resultValue ?? {};
  }

  async getDiscountForLoyalty(): Promise<DiscountDefinition[]> {
    const reply = await this.API.doPost<DiscountDefinition[]>({ url: 'frontservice/getLoyaltyDiscount' });
    return accepted(reply, 'Success').data ?? [];
  }

  checkDiscountSetting(reward: Reward, discounts: readonly DiscountDefinition[]): ChosenDiscount {
    const discount = discountFor(reward, discounts);
    if (!discount) throw this.refuse(text(MISMATCH[reward.discount_type]));
    return discount;
  }

  /** The order discount that the reward would be; the order stays as it is. */
  async checkDiscountValue(
    reward: Reward,
    discount: ChosenDiscount,
    order: OrderRecord,
  ): Promise<OrderDiscountLine> {
    if (!order.orderdata.length) throw this.refuse(text('order.lbl_havent_placed_order'));
    this.checkMinimum(order, reward.min_bill_amount_for_redemption);
    const line = orderRewardOf(storedMaster, order, discount, reward.max_discount);
    if (!line) throw this.refuse(text('front_common.lbl_lowerdisamount'));
    if (line.max_discount) await this.tellLimit(line.discountamount);
    return line;
  }

  /** The discounted line of one of the coupon's products, after the questions that any item asks. */
  async checkDiscountValueforItem(
    coupon: LoyaltyCoupon<ProductTile>,
    discount: ChosenDiscount,
    order: OrderRecord,
  ): Promise<OrderItemLine> {
    const product = await this.selectItem(coupon);
    this.checkMinimum(order, coupon.min_bill_amount_for_redemption);
    let prepared: OrderItemLine | undefined;
    const stopListening = this.eventListener.subscribe('item:loyaltyItemAdded', (line) => (prepared = line));
    await this.itemService.addItem({ ...product, isLoyalty: true, ask_qty: '0' }).finally(stopListening);
    if (!prepared) throw undefined;
    const line = itemRewardOf(storedMaster, prepared, discount, coupon.max_discount);
    if (!line) throw this.refuse(text('front_common.lbl_lowerdisamount'));
    if (num(line.discount.at(-1)?.discountvalue) < num(coupon.discount_value))
      await this.tellLimit(coupon.max_discount);
    return line;
  }

  private async tellLimit(amount: Amount): Promise<void> {
    const message = `${text('discount.lbl9')}${this.common.toFixDecimal(amount)}`;
    await this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), message);
  }

  checkMinimum(order: OrderRecord, minimum: number, unit = ' amount'): void {
    if (minimum && totalsOf(order).finalTotal < minimum)
      throw this.refuse(`${text('common.lblminimumorderwarning')}${minimum}${unit}`);
  }

  /**
   * Has a code sent to the guest, and asks for it until the provider takes it. False when that is given up.
   * `before` is what the guest had; after a lost answer it shows whether the reward is paid for.
   */
  async redeem(order: OrderRecord, claim: Claim, before: LoyaltyDetails): Promise<boolean> {
    const { mobile: customer_mobile, guestunkid: id, ordertype: type, table_name } = order.guestdata;
    if (!(await this.failures.attempt(() => this.ask('send_otp', { customer_mobile, ...claim }))))
      return false;
    const { basepriceTotal: gross_amount, finalTotal: amount } = totalsOf(order);
    const transaction = { id, gross_amount, amount, type, number: table_name || '' };
    const [operation, more] = 'points' in claim ? ['redeem_points', { transaction }] : ['redeem_coupon', {}];
    let isUnsure = false;
    const send = async (otp: string) => {
      try {
        return await this.askOnce(operation, { customer_mobile, otp, ...claim, ...more });
      } catch (failure) {
        isUnsure ||= isUnanswered(failure);
        const now = isUnsure && (await this.fetchLoyaltyDetails(customer_mobile).catch(this.failures.log));
        if (now && isTaken(claim, before, now)) return true;
        throw failure;
      }
    };
    for (;;) {
      const otp = await this.getOTP(customer_mobile);
      if (!otp) return false;
      this.journal.noteDoubt(customer_mobile, text('front_common.lbl_reward_cut_off'));
      if (await this.failures.attempt(() => send(otp))) return true;
      // A reload fails the request too, and the note must outlive it.
      await this.zqAlert.messagesRead();
      this.journal.clear();
    }
  }

  applyDiscountValue(order: OrderRecord, line: OrderDiscountLine | OrderItemLine): void {
    if ('productunkid' in line) this.itemService.processLoyaltyItem(line);
    else order.discountdata.push(line);
    this.journal.clear();
  }

  /** `message` is plain text. */
  refuse(message: string): false {
    return this.failures.refusal(text('front_common.lbl_warning'), message);
  }

  private async selectItem({ products }: LoyaltyCoupon<ProductTile>): Promise<ProductTile> {
    if (!products.length) throw this.refuse(text('front_common.lbl_active_item_msg'));
    const data = products.map((product) => ({
      id: product.id,
      value: product.name,
      desc: product.desc,
      product,
    }));
    const title = text('front_common.lbl_select_item');
    const { product } = await this.modalCtrl.pickOne({ title, data, withDescription: true });
    return { ...product.data, quantity: product.qty };
  }

  /** Empty when it is cancelled. */
  private async getOTP(mobile: string): Promise<string> {
    const typed = await this.zqAlert.askText({
      title: text('front_common.lbl_enter_otp'),
      message: `${text('front_common.lbl_otp_msg')} ${escapeHtml(mobile)}`,
      name: 'otp',
      placeholder: text('front_common.lbl_otp'),
      required: true,
      button: 'Verify OTP',
      accepts: (otp) => otp || this.refuse(text('front_common.lbl_invalid_otp')),
    });
    return typed ?? '';
  }

  /** For what the provider takes only once: it would refuse a repeat whose first answer was lost. */
  private askOnce(operation: string, data: object): Promise<unknown> {
    return this.internetService.whileReachable((signal) => this.ask(operation, data, signal));
  }

  private async ask(
    operation: string,
    data: object,
    signal?: AbortSignal,
  ): Promise<{ resultValue?: LoyaltyDetails }> {
    const { loyalty_name, merchant_id } = this.loyaltySetting;
    const outletunkid = String(this.common.getOutletID());
    const request = { loyalty_name, operation, outletunkid, merchant_id, json: JSON.stringify(data) };
    const reply = this.API.doLoyaltyReq<unknown, { resultValue?: LoyaltyDetails }>(request, signal);
    return accepted(await reply, 200);
  }
}

const totalsOf = (order: OrderRecord) => orderTotals.calculateOrderAmount(structuredClone(order));
