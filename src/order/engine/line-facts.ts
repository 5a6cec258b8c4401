import { isOn, num } from './amounts.ts';
import { VoidKind, type Flag, type OrderItemLine, type SoldLine, type TaxLine } from './order-record.ts';

interface MaybeVoided {
  void?: Flag;
}

export function isLive(part: MaybeVoided): boolean {
  return num(part.void) === VoidKind.normal;
}

/** Voided or wasted by itself. The parts of an order that was voided as a whole still count in its totals. */
export function isVoided(part: MaybeVoided): boolean {
  const kind = num(part.void);
  return kind === VoidKind.voidItem || kind === VoidKind.wastageItem;
}

export const POSITION_PREFIX = 'ITMNO_';
export const FIRST_POSITION = 1001;

/** The `itemorderid` or `moditemorderid` at that index of a list numbered from the start. */
export function positionId(index: number): string {
  return POSITION_PREFIX + (FIRST_POSITION + index);
}

export function divisorOf(line: { devideBy?: Flag }): number {
  return num(line.devideBy) || 1;
}

/** Its quantity is read off the scales, plate by plate. */
export const isSoldByWeight = (item: { ask_qty?: Flag; soldbyweight?: Flag }): boolean =>
  isOn(item.ask_qty) && isOn(item.soldbyweight);

/** The sum of the taxes that are not exempt. */
export function countedTax(taxes: readonly TaxLine[] | undefined): number {
  let sum = 0;
  for (const tax of taxes ?? []) if (!isOn(tax.isexempt)) sum += num(tax.taxTotal);
  return sum;
}

export function chargesOf(line: OrderItemLine): number {
  let sum = 0;
  for (const charge of line.charges ?? []) sum += num(charge.totalCharge);
  return sum;
}

/** The ordered price holds taxes. Without taxes an inclusive price is priced like any other. */
export function includesTax(line: { israteinclusive?: Flag; tax: readonly unknown[] }): boolean {
  return isOn(line.israteinclusive) && line.tax.length > 0;
}

/** Its provider has granted so many, while an item's discount follows the quantity: so that stays as it is. */
export const isReward = ({ discount }: Pick<SoldLine, 'discount'>): boolean =>
  discount.some((given) => isLive(given) && !!given.loyalty);
