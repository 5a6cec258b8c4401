// A loyalty provider's rewards are discounts that were paid for with a coupon or points. It takes none of them back.
import { isOn } from './amounts.ts';
import { isLive } from './line-facts.ts';
import type { ItemDiscountLine, OrderDiscountLine, OrderRecord } from './order-record.ts';

export type AnyDiscount = Pick<
  ItemDiscountLine | OrderDiscountLine,
  'void' | 'loyalty' | 'remark' | 'discount_name' | 'isNew'
>;

export const rewardsIn = (discounts: readonly AnyDiscount[]): AnyDiscount[] =>
  discounts.filter((discount) => isLive(discount) && discount.loyalty);

export const rewardsOn = ({ orderdata, discountdata }: OrderRecord): AnyDiscount[] =>
  rewardsIn([...orderdata.filter(isLive).flatMap((line) => line.discount), ...discountdata]);

/** They go with the order's changes. */
export const unsavedRewardsOn = (order: OrderRecord): AnyDiscount[] =>
  rewardsOn(order).filter(({ isNew }) => isOn(isNew));

/** They go in a merge. What is on a dish stays with it. */
export const rewardsOnBill = ({ discountdata }: OrderRecord): AnyDiscount[] => rewardsIn(discountdata);
