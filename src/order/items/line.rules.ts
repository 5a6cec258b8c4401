import type { ProductPrice } from '../../core/records/menu-records.ts';
import { type Id, isEmpty, type Numeric, sameId, upperLimit } from '../../core/records/values.ts';
import { num, round4 } from '../engine/amounts.ts';
import { FIRST_POSITION, isLive, POSITION_PREFIX } from '../engine/line-facts.ts';
import type { ModifierLine, OrderItemLine } from '../engine/order-record.ts';

/** The most that one line holds. */
export const MAX_QUANTITY = 999;
export const SMALLEST_WEIGHT = 0.0001;
/** Whatever the number of guests at the table. */
export const MAX_SEAT = 99;

/** The values of `addFlag`. */
export const LineState = { unsaved: 0, saved: 1, pendingVoid: -1 } as const;

/** One above the highest in use, so that no id repeats after a line was taken out. */
export function nextItemOrderId(lines: readonly Pick<OrderItemLine, 'itemorderid'>[]): string {
  return nextPosition(lines.map((line) => line.itemorderid));
}

export function nextModifierOrderId(modifiers: readonly Pick<ModifierLine, 'moditemorderid'>[]): string {
  return nextPosition(modifiers.map((modifier) => modifier.moditemorderid));
}

function nextPosition(ids: (string | undefined)[]): string {
  const numbers = ids.map((id) => Number(id?.slice(POSITION_PREFIX.length)) || 0);
  return POSITION_PREFIX + (Math.max(FIRST_POSITION - 1, ...numbers) + 1);
}

/** False for a product whose stock isn't counted. */
export function isSoldOut(stock: Numeric | null | undefined): boolean {
  return !isEmpty(stock) && Number(stock) <= 0;
}

interface Portion {
  productunkid: Id;
  quantity: number;
  /** Missing until there was a save. */
  oldquantity?: number;
  void?: number;
}

/** A line as far as it takes something off the stock. */
export interface StockedLine extends Portion {
  modifier: readonly Portion[];
}

/** What the lines take of a product, be it as dishes or as parts of dishes, beyond what they held at the last save. */
export function unitsTaken(productId: Id, lines: readonly StockedLine[]): number {
  let taken = 0;
  for (const line of lines.filter(isLive)) {
    const before = num(line.oldquantity);
    if (sameId(line.productunkid, productId)) taken += line.quantity - before;
    for (const part of line.modifier) {
      if (isLive(part) && sameId(part.productunkid, productId))
        taken += part.quantity * line.quantity - num(part.oldquantity) * before;
    }
  }
  return round4(taken);
}

/** Whether the lines take more of a product than there is of it. */
export function exceedsStock(
  productId: Id,
  stock: Numeric | null | undefined,
  lines: readonly StockedLine[],
): boolean {
  return !isEmpty(stock) && (isSoldOut(stock) || Number(stock) < unitsTaken(productId, lines));
}

/** Between which prices an open one may be typed. */
export function priceLimits({
  minimum_price,
  maximum_price,
}: Pick<ProductPrice, 'minimum_price' | 'maximum_price'>): { min: number; max: number } {
  return { min: Number(minimum_price ?? 0), max: upperLimit(maximum_price) };
}

/** Why a typed name can't be a line's; undefined when it can. */
export function itemNameFault(name: string): string | undefined {
  if (!name.trim()) return "Item name can't be empty";
  return name.includes('|') ? 'Pipe (|) Sign not allowed!' : undefined;
}
