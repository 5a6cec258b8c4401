/*
 * Looks in a list for the line that another line may be merged into, or for the voided part that
 * belongs to a line. The receipt type picks a set of tests, and both searches then go through
 * `alike`, which compares product, discounts, taxes and modifiers by pairing the lists off. The
 * answer is the index of the first match, or -1. Nothing in the lines is changed.
 */
import { num, sameId } from './amounts.ts';
import { divisorOf, isLive, isReward, isSoldByWeight } from './line-facts.ts';
import {
  ReceiptType,
  type Flag,
  type ItemDiscountLine,
  type ModifierLine,
  type OrderItemLine,
  type TaxLine,
} from './order-record.ts';

type Likeness = (a: OrderItemLine, b: OrderItemLine) => boolean;

const seat: Likeness = (a, b) => num(a.pax) === num(b.pax);
const course: Likeness = (a, b) => sameId(a.courseunkid, b.courseunkid);
const name: Likeness = (a, b) => sameId(a.product_name, b.product_name);
const price: Likeness = (a, b) => num(a.price) === num(b.price);
const basePrice: Likeness = (a, b) => num(a.baseprice) === num(b.baseprice);

/** By receipt type, what a live line must share with a line that merges into it. */
const TO_MERGE: Partial<Record<number, Likeness[]>> = {
  [ReceiptType.bySeatAndCourse]: [basePrice, name, seat, course],
  [ReceiptType.bySeat]: [basePrice, name, seat],
  [ReceiptType.plain]: [basePrice, name],
  [ReceiptType.byCourse]: [basePrice, name, course],
};

/** By receipt type, what a line shares with its voided part. */
const TO_BE_VOIDED_PART: Partial<Record<number, Likeness[]>> = {
  [ReceiptType.bySeatAndCourse]: [seat, course, price, name],
  [ReceiptType.bySeat]: [seat, price],
  [ReceiptType.plain]: [price],
  [ReceiptType.byCourse]: [course, basePrice],
};

/**
 * A receipt type without an entry in the table merges nothing, and a reward keeps a line of its
 * own, because its discount must not grow with the quantity. Modifiers are compared twice: `alike`
 * pairs them without looking at their void flag, and the last test pairs the live ones, so a line
 * with a voided modifier does not absorb one where that modifier is live.
 */
export function indexToMergeInto(receiptType: Flag, lines: readonly OrderItemLine[], line: OrderItemLine) {
  const tests = TO_MERGE[Number(receiptType)];
  if (!tests || isReward(line)) return -1;
  return lines.findIndex(
    (other) =>
      isLive(other) &&
      !isReward(other) &&
      !isSoldByWeight(other) &&
      divisorOf(other) === divisorOf(line) &&
      sameRemark(other, line) &&
      alike(other, line, tests) &&
      sameModifiers(other.modifier.filter(isLive), line.modifier.filter(isLive)),
  );
}

/**
 * A voided part carries `addFlag` -1 and is undivided. Remarks and the void flags of modifiers are
 * not compared here, so a part is still found when its modifiers were voided with it.
 */
export function indexOfVoidedPart(receiptType: Flag, lines: readonly OrderItemLine[], line: OrderItemLine) {
  const tests = TO_BE_VOIDED_PART[Number(receiptType)];
  if (!tests) return -1;
  return lines.findIndex(
    (other) =>
      !isLive(other) && num(other.addFlag) === -1 && divisorOf(other) === 1 && alike(other, line, tests),
  );
}

/** Joined with another one, a dish would be made as that one's remark says. */
export const sameRemark = (a: OrderItemLine, b: OrderItemLine): boolean =>
  (a.remark || '').trim() === (b.remark || '').trim();

export function sameTaxes(a: readonly TaxLine[], b: readonly TaxLine[]): boolean {
  return pairOff(
    a,
    b,
    (x, y) => sameId(x.taxgroupdetailunkid, y.taxgroupdetailunkid) && num(x.isexempt) === num(y.isexempt),
  );
}

/**
 * Void flags are not looked at, so a voided discount still sets a line apart from one without it.
 */
export function sameDiscounts(a: readonly ItemDiscountLine[], b: readonly ItemDiscountLine[]): boolean {
  return pairOff(
    a,
    b,
    (x, y) => sameId(x.discountunkid, y.discountunkid) && num(x.discountvalue) === num(y.discountvalue),
  );
}

export function sameModifiers(a: readonly ModifierLine[], b: readonly ModifierLine[]): boolean {
  return pairOff(
    a,
    b,
    (x, y) =>
      sameId(x.modifieritemtranunkid, y.modifieritemtranunkid) &&
      num(x.price) === num(y.price) &&
      num(x.quantity) === num(y.quantity) &&
      (x.short_name ?? '') === (y.short_name ?? '') &&
      sameTaxes(x.tax, y.tax) &&
      sameDiscounts(x.discount, y.discount),
  );
}

function alike(a: OrderItemLine, b: OrderItemLine, tests: Likeness[]): boolean {
  return (
    sameId(a.productunkid, b.productunkid) &&
    tests.every((test) => test(a, b)) &&
    sameDiscounts(a.discount, b.discount) &&
    sameTaxes(a.tax, b.tax) &&
    sameModifiers(a.modifier, b.modifier)
  );
}

/** Whether the lists match one to one, in any order. */
function pairOff<T>(a: readonly T[] = [], b: readonly T[] = [], same: (x: T, y: T) => boolean): boolean {
  if (a.length !== b.length) return false;
  // Matches are taken out of a copy, so that one entry cannot answer for two: x, x against x, y
  // fails at the second x.
  const unmatched = [...b];
  return a.every((x) => {
    const index = unmatched.findIndex((y) => same(x, y));
    return index >= 0 && unmatched.splice(index, 1).length > 0;
  });
}
