import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { isEmpty, isOn, type Numeric, sameId, upperLimit } from '../../core/records/values.ts';
import { num, round4, tidy } from '../engine/amounts.ts';
import { DiscountTarget } from '../engine/discount-calculator.ts';
import { divisorOf, isLive } from '../engine/line-facts.ts';
import {
  DiscountKind,
  type ItemDiscountLine,
  type ModifierLine,
  type OrderItemLine,
} from '../engine/order-record.ts';

export type DiscountableLine = OrderItemLine | ModifierLine;

/** A line that a discount is meant for. */
export interface TargetLine {
  line: DiscountableLine;
  /** For a modifier the quantity of its item, for an item 1. */
  productQty: number;
  /** The split divisor; a modifier follows its item's. */
  divisor: number;
}

export type Dish = Pick<OrderItemLine, 'quantity' | 'devideBy'>;

export interface ScannedLine extends TargetLine {
  /** The discount is limited to categories other than the line's. */
  isCategoryRestricted: boolean;
  isDiscountApplied: boolean;
  isDiscountAmountGreaterThanPrice: boolean;
  isDiscountApplicable: boolean;
}

/** Add the discount where it is missing, or replace it where it already is. */
export type DiscountMode = 'ONAPPLICABLE' | 'REMOVEALLANDAPPLY';

const FIXED_AMOUNT = 2;

export function isModifier(line: DiscountableLine): line is ModifierLine {
  return 'modifieritemtranunkid' in line && !isEmpty(line.modifieritemtranunkid);
}

export function isDiscountable(line: DiscountableLine): boolean {
  return isLive(line) && isOn(line.discountable);
}

/** A fixed amount for the whole selection, spread over its lines by their worth. */
export function isProrated(discount: DiscountDefinition): boolean {
  return isOn(discount.isprorate_amount) && num(discount.discount_type) === FIXED_AMOUNT;
}

/** `dish` is the line that carries a modifier. A split divides that one, and leaves the modifier's own divisor. */
export function ownTarget(line: DiscountableLine, dish?: Dish): TargetLine {
  return { line, productQty: dish?.quantity ?? 1, divisor: divisorOf(dish ?? line) };
}

/** The live modifiers that receive and lose their item's discounts with it. */
export function followingModifiers(line: DiscountableLine): TargetLine[] {
  if (isModifier(line) || !isLive(line) || !isOn(line.auto_apply_modifier_discount)) return [];
  return line.modifier
    .filter(isLive)
    .map((modifier) => ({ line: modifier, productQty: line.quantity, divisor: divisorOf(line) }));
}

/** The first live entry of that discount. */
export function checkDiscountExist<Entry extends Pick<ItemDiscountLine, 'discountunkid' | 'void'>>(
  entries: readonly Entry[],
  discountunkid: Numeric,
): Entry | undefined {
  return entries.find((entry) => isLive(entry) && sameId(entry.discountunkid, discountunkid));
}

function unitPrice(line: DiscountableLine, discount: DiscountDefinition): number {
  return isModifier(line) || num(discount.ispromodiscount) !== DiscountKind.ordinary
    ? line.price
    : line.baseprice;
}

/** The most that may be typed for an open discount: a fixed amount on one line stops at its unit price. */
export function openValueLimit(discount: DiscountDefinition, single?: DiscountableLine): number {
  const limit = upperLimit(discount.maximum_value);
  if (!single || num(discount.discount_type) !== FIXED_AMOUNT || isProrated(discount)) return limit;
  return Math.min(limit, unitPrice(single, discount));
}

/** What the line's other discounts take off its worth; promotions that lowered the price are in the price. */
function otherDiscounts(line: DiscountableLine, discount: DiscountDefinition): number {
  const replaced = checkDiscountExist(line.discount, discount.discountunkid);
  return line.discount
    .filter(
      (entry) =>
        entry !== replaced && isLive(entry) && num(entry.ispromodiscount) !== DiscountKind.lowersPrice,
    )
    .reduce((sum, entry) => sum + num(entry.discountamount), 0);
}

/** The units that this order holds, which is what discount amounts refer to. */
function unitsOf({ line, productQty, divisor }: TargetLine): number {
  return (line.quantity * productQty) / divisor;
}

function isOutsideCategories(line: DiscountableLine, discount: DiscountDefinition): boolean {
  const categories = discount.discount_category_ids;
  if (num(discount.apply_on) !== DiscountTarget.selection || isEmpty(categories)) return false;
  return !String(categories)
    .split(',')
    .some((id) => sameId(id.trim(), line.categoryunkid));
}

function exceedsWorth(target: TargetLine, discount: DiscountDefinition): boolean {
  const units = unitsOf(target);
  const worth = round4(unitPrice(target.line, discount) * units);
  if (isProrated(discount)) return worth === 0;
  const value = num(discount.value);
  const amount = num(discount.discount_type) === FIXED_AMOUNT ? value * units : (worth * value) / 100;
  return worth < round4(otherDiscounts(target.line, discount) + amount);
}

export function scanItemForDiscount(target: TargetLine, discount: DiscountDefinition): ScannedLine {
  const { line } = target;
  const isCategoryRestricted = isLive(line) && isOutsideCategories(line, discount);
  const eligible = isDiscountable(line) && !isCategoryRestricted;
  const isDiscountApplied = eligible && !!checkDiscountExist(line.discount, discount.discountunkid);
  const isDiscountAmountGreaterThanPrice = eligible && exceedsWorth(target, discount);
  const isDiscountApplicable = eligible && !isDiscountApplied && !isDiscountAmountGreaterThanPrice;
  return {
    ...target,
    isCategoryRestricted,
    isDiscountApplied,
    isDiscountAmountGreaterThanPrice,
    isDiscountApplicable,
  };
}

/** Every live line, each discountable one followed by the modifiers that follow it. */
export function scanItemsForBulkDiscount(
  lines: readonly DiscountableLine[],
  discount: DiscountDefinition,
  dish?: Dish,
): ScannedLine[] {
  return lines
    .filter(isLive)
    .flatMap((line) => [ownTarget(line, dish), ...(isDiscountable(line) ? followingModifiers(line) : [])])
    .map((target) => scanItemForDiscount(target, discount));
}

/** Whether the line receives the discount in this mode. */
export function checkProcessDiscount(scanned: ScannedLine, mode: DiscountMode): boolean {
  if (mode === 'ONAPPLICABLE') return scanned.isDiscountApplicable;
  return scanned.isDiscountApplied && !scanned.isDiscountAmountGreaterThanPrice;
}

/** A line's part in a pro-rated amount: what it is worth, and what other discounts take off that. */
export interface ProrateShare {
  price: number;
  discountAmount: number;
}

/** The percentage that spreads `amount` over the shares, or how many of them can't bear their part. */
export function prorate(
  amount: number,
  shares: readonly ProrateShare[],
): { percent: number } | { tooSmall: 'all' | 'some' } {
  const total = tidy(shares.reduce((sum, share) => sum + share.price, 0));
  if (total === 0) return { tooSmall: 'all' };
  const percent = (100 * amount) / total;
  const tooSmall = shares.filter(
    ({ price, discountAmount }) => round4(price) < round4((price * percent) / 100 + discountAmount),
  );
  if (tooSmall.length === 0) return { percent };
  return { tooSmall: tooSmall.length === shares.length ? 'all' : 'some' };
}
