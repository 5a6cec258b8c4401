import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { type Id, type Numeric, upperLimit } from '../../core/records/values.ts';
import { isBlank, isOn, num, percentOf, round4, sameId } from '../../order/engine/amounts.ts';
import {
  type ChosenDiscount,
  DiscountCalculator,
  DiscountTarget,
} from '../../order/engine/discount-calculator.ts';
import { divisorOf } from '../../order/engine/line-facts.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type { OrderMaster } from '../../order/engine/order-master.ts';
import {
  DiscountKind,
  type OrderDiscountLine,
  type OrderItemLine,
  type OrderRecord,
} from '../../order/engine/order-record.ts';
import { OrderTotalsCalculator } from '../../order/engine/order-totals.ts';
import { settleCap } from '../../order/engine/regroup/portions.ts';
import type { LoyaltySetting } from './loyalty-setting.ts';

export interface ProviderCoupon {
  coupon_name: string;
  coupon_code: string;
  /** "bill" or "item". */
  discount_on: string;
  /** "fixed" or "percentage". */
  discount_type: string;
  discount_value?: Numeric | null;
  min_bill_amount_for_redemption?: Numeric | null;
  max_discount?: Numeric | null;
  extra_fields?: { name: string; value: Numeric }[] | null;
  products?: { _id: Numeric; quantity: Numeric }[] | null;
}

export interface LoyaltyDetails {
  loyalty_points?: Numeric | null;
  /** The share of the points that may be taken as cashback at once. */
  max_redemption_value_in_percentage?: Numeric | null;
  min_bill_for_redemption?: Numeric | null;
  coupons?: ProviderCoupon[] | null;
  message?: string;
}

export const LoyaltyDiscountKind = {
  OrderAmountDiscount: '1',
  OrderPercentageDiscount: '2',
  ItemAmountDiscount: '3',
  ItemPercentageDiscount: '4',
} as const;
export type LoyaltyDiscountKind = (typeof LoyaltyDiscountKind)[keyof typeof LoyaltyDiscountKind];

/** What the provider calls each kind, and the setting that names its discount. */
const KINDS = {
  1: { on: 'bill', type: 'fixed', setting: 'order_amount_discount' },
  2: { on: 'bill', type: 'percentage', setting: 'order_percentage_discount' },
  3: { on: 'item', type: 'fixed', setting: 'item_amount_discount' },
  4: { on: 'item', type: 'percentage', setting: 'item_percentage_discount' },
} as const;

/** What the guest gives for a reward. */
export type Claim = { coupon_code: string } | { points: number };

/** Whether the provider took it between two readings, when its answer was lost. */
export function isTaken(claim: Claim, before: LoyaltyDetails, now: LoyaltyDetails): boolean {
  if ('points' in claim) return num(before.loyalty_points) - num(now.loyalty_points) >= claim.points;
  const isOffered = ({ coupons }: LoyaltyDetails) =>
    !!coupons?.some(({ coupon_code }) => coupon_code === claim.coupon_code);
  return isOffered(before) && !isBlank(now.loyalty_points) && !isOffered(now);
}

/** What a reward gives. */
export interface Reward {
  loyalty_name: string;
  coupon_name: string;
  coupon_code: string;
  discount_value: Numeric;
  discount_type: LoyaltyDiscountKind;
  discountunkid: Id;
  /** 0: none. */
  min_bill_amount_for_redemption: number;
  max_discount: number;
}

export interface LoyaltyCoupon<Product = unknown> extends Reward {
  points: Numeric;
  reward_type: Numeric;
  products: { id: Id; name: string; qty: number; desc: string; data: Product }[];
  /** The names of its products that are on the menu, and the ids of the others. */
  product_active_list: string;
  product_inactive_list: string;
}

export const isForItem = ({ discount_type }: Reward): boolean => KINDS[discount_type].on === 'item';

/** The coupons that can be offered, in the provider's order. */
export function filterCoupon<Product extends { productunkid: Id; product_name: string }>(
  coupons: readonly ProviderCoupon[],
  menu: readonly Product[],
  setting: LoyaltySetting,
): LoyaltyCoupon<Product>[] {
  return coupons.flatMap((coupon) => {
    const { coupon_name, coupon_code, discount_value, discount_on } = coupon;
    const kind = Object.values(LoyaltyDiscountKind).find(
      (code) => KINDS[code].on === discount_on && KINDS[code].type === coupon.discount_type,
    );
    const named = discount_on === 'item' ? (coupon.products ?? []) : [];
    if (!kind || isBlank(discount_value) || (discount_on === 'item' && !named.length)) return [];
    const products = named.flatMap(({ _id, quantity }) => {
      const data = menu.find(({ productunkid }) => sameId(productunkid, _id));
      const qty = num(quantity);
      return data
        ? { id: data.productunkid, name: data.product_name, qty, desc: `${qty} Quantity`, data }
        : [];
    });
    const missing = named.filter(({ _id }) => !products.some(({ id }) => sameId(id, _id)));
    const extra = (wanted: string) => coupon.extra_fields?.findLast(({ name }) => name === wanted)?.value;
    return {
      loyalty_name: setting.loyalty_name,
      coupon_name,
      coupon_code,
      discount_value,
      discount_type: kind,
      discountunkid: setting[KINDS[kind].setting],
      min_bill_amount_for_redemption: num(coupon.min_bill_amount_for_redemption),
      max_discount: num(coupon.max_discount),
      points: extra('Points Value') ?? '',
      reward_type: extra('Reward Type') ?? 'Promotion',
      products,
      product_active_list: products.map(({ name }) => name).join(', '),
      product_inactive_list: missing.map(({ _id }) => _id).join(', '),
    };
  });
}

/** The outlet's discount for the reward, with the reward's value and tag; nothing when it is of another kind. */
export function discountFor(
  reward: Reward,
  discounts: readonly DiscountDefinition[],
): ChosenDiscount | undefined {
  const targets: number[] = isForItem(reward)
    ? [DiscountTarget.item, DiscountTarget.selection]
    : [DiscountTarget.order];
  const type = KINDS[reward.discount_type].type === 'percentage' ? 1 : 2;
  const found = discounts.find(
    ({ discountunkid, apply_on, discount_type }) =>
      sameId(discountunkid, reward.discountunkid) &&
      targets.includes(num(apply_on)) &&
      num(discount_type) === type,
  );
  const { discount_value: value, coupon_name: remark, loyalty_name, coupon_code } = reward;
  return (
    found && {
      ...found,
      value,
      discountvalue: value,
      remark,
      loyalty: `loyalty|${loyalty_name}|${coupon_code}`,
    }
  );
}

/**
 * Nothing when the order has less left than that. With a limit, which no recalled order knows, it is the amount that
 * the reward gives now, also when the order grows.
 */
export function orderRewardOf(
  master: OrderMaster,
  order: OrderRecord,
  discount: ChosenDiscount,
  max_discount: number,
): OrderDiscountLine | undefined {
  const { finalTotal, basepriceTotal } = new OrderTotalsCalculator(master).calculateOrderAmount(
    structuredClone(order),
  );
  const calculator = new DiscountCalculator(master);
  const whole = {
    ...calculator.calculateOrderDiscount({ ...discount }, [], basepriceTotal, finalTotal),
    loyalty: discount.loyalty,
  };
  const discountamount = String(Math.min(num(whole.discountamount), upperLimit(max_discount)));
  const line = max_discount > 0 ? settleCap({ ...whole, discountamount, max_discount }) : whole;
  // The total is without the order's other discounts already.
  return finalTotal < num(line.discountamount) ? undefined : line;
}

/** A copy of the line with the reward on it, its value lowered to the limit; nothing when the line is worth less. */
export function itemRewardOf(
  master: OrderMaster,
  prepared: OrderItemLine,
  discount: ChosenDiscount,
  max_discount: number,
): OrderItemLine | undefined {
  const line = structuredClone(prepared);
  const itemModel = new OrderItemModel(master);
  const gross =
    (num(discount.ispromodiscount) === DiscountKind.ordinary ? line.baseprice : line.price) * line.quantity;
  const whole = num(discount.value);
  const wanted =
    (isOn(discount.discount_type) ? percentOf(gross, whole) : whole * line.quantity) / divisorOf(line);
  const amount = Math.min(wanted, upperLimit(max_discount));
  const value = amount < wanted ? (whole * amount) / wanted : whole;
  if (round4(gross) < round4(itemModel.countItemDiscount(line.discount) + amount)) return undefined;
  line.discount.push({
    ...new DiscountCalculator(master).calculateItemDiscount({ ...discount, value }, line),
    loyalty: discount.loyalty,
  });
  itemModel.updateItemFlag(itemModel.recalculateLine(line));
  return line;
}
