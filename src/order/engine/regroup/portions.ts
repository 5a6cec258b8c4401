/** Parts of an order at a fraction of their size. Each result is a copy that shares nothing with what it was given. */
import { isBlank, isOn, num, round4, text4, tidy } from '../amounts.ts';
import { countedTax, isLive } from '../line-facts.ts';
import { OrderItemModel } from '../order-item-model.ts';
import type { OrderMaster } from '../order-master.ts';
import type {
  ExtraChargeLine,
  OrderDiscountLine,
  OrderItemLine,
  OrderRecord,
  SoldLine,
  TaxLine,
} from '../order-record.ts';

const FIXED_AMOUNT = 2;

export const soldLinesOf = (line: OrderItemLine): SoldLine[] => [line, ...line.modifier];

export const isFixedCharge = (charge: ExtraChargeLine): boolean => !isOn(charge.extrachargetype);

export const isFixedDiscount = (discount: OrderDiscountLine): boolean => !isOn(discount.discount_type);

/** A reward that has met its cap is an amount: as a percentage, every new order would get all of it. */
export function settleCap(discount: OrderDiscountLine): OrderDiscountLine {
  const capped = !isBlank(discount.loyalty) && num(discount.max_discount) > 0;
  return capped
    ? { ...discount, discount_type: FIXED_AMOUNT, value: num(discount.discountamount) }
    : discount;
}

/** Copies of the order discounts that every part of the order has, whatever its size. */
export const percentagesOf = ({ discountdata }: Pick<OrderRecord, 'discountdata'>): OrderDiscountLine[] =>
  structuredClone(discountdata.filter(isLive).map(settleCap)).filter((one) => !isFixedDiscount(one));

function scaleTaxes(taxes: TaxLine[], part: number, whole: number): void {
  for (const tax of taxes) {
    tax.taxTotal = text4((num(tax.taxTotal) * part) / whole);
    tax.taxableAmount = text4((num(tax.taxableAmount) * part) / whole);
  }
}

/** One of `count` equal shares: quantity and totals stay whole, the divisor and what goes by it change. */
export function dividedLine(source: OrderItemLine, count: number): OrderItemLine {
  const line = { ...structuredClone(source), devideBy: count };
  for (const sold of soldLinesOf(line)) {
    scaleTaxes(sold.tax, 1, count);
    sold.discount = sold.discount.filter(isLive);
    for (const discount of sold.discount) discount.discountamount = round4(discount.discountamount / count);
  }
  return line;
}

/** Every amount in proportion, so that the parts add up to what the guest was told. */
export function scaledLine(source: OrderItemLine, quantity: number): OrderItemLine {
  const line = { ...structuredClone(source), quantity };
  if (quantity === source.quantity) return line;
  const scale = (amount: number) => tidy((num(amount) * quantity) / source.quantity);
  line.totalprice = round4(scale(line.totalprice));
  line.prediscountprice = round4(scale(line.prediscountprice));
  for (const modifier of line.modifier) modifier.totalmodprice = round4(scale(modifier.totalmodprice));
  for (const sold of soldLinesOf(line)) {
    scaleTaxes(sold.tax, quantity, source.quantity);
    for (const discount of sold.discount) {
      discount.discountamount = scale(discount.discountamount);
      discount.productPrice = scale(discount.productPrice);
    }
  }
  return line;
}

/** Priced anew, as if that many had been ordered; exemptions stay as they are. */
export function repricedLine(master: OrderMaster, source: OrderItemLine, quantity: number): OrderItemLine {
  return new OrderItemModel(master).recalculateLine(scaledLine(source, quantity), true);
}

/** `rate` is without taxes, also where the charge was entered with them. */
export function scaledCharge(source: ExtraChargeLine, rate: number): ExtraChargeLine {
  const charge = structuredClone(source);
  if (rate === num(source.rate)) return charge;
  scaleTaxes(charge.tax, rate, num(source.rate));
  return { ...charge, rate, total: round4(rate + countedTax(charge.tax)) };
}

export function scaledDiscount(source: OrderDiscountLine, discountamount: number): OrderDiscountLine {
  const value = isFixedDiscount(source) ? discountamount : source.value;
  return { ...structuredClone(source), discountamount, value };
}
