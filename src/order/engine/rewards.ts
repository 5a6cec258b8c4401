// A loyalty provider's rewards are discounts that were paid for with a coupon or points. It takes none of them back.
import { isLive } from './line-facts.ts';
import type { ItemDiscountLine, OrderDiscountLine, OrderRecord } from './order-record.ts';

export type AnyDiscount = Pick<
  ItemDiscountLine | OrderDiscountLine,
  'void' | 'loyalty' | 'remark' | 'discount_name'
>;

export const rewardsIn = (discounts: readonly AnyDiscount[]): AnyDiscount[] =>
  discounts.filter((discount) => isLive(discount) && discount.loyalty);

export const rewardsOn = ({ orderdata, discountdata }: OrderRecord): AnyDiscount[] =>
  rewardsIn([...orderdata.filter(isLive).flatMap((line) => line.discount), ...discountdata]);
