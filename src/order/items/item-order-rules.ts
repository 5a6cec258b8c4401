/*
 * Works out, from a product's flags, the receipt type and the time of day, what must be asked or
 * checked before it can be ordered. `canOrderItem` only reports and opens nothing; `needsWizard`
 * then tells whether the answers call for the item wizard. Neither keeps any state between calls.
 */
import type { ActiveTime, MenuProduct, ProductModifiers } from '../../core/records/menu-records.ts';
import { isEmpty, isOn } from '../../core/records/values.ts';
import { isSoldByWeight } from '../engine/line-facts.ts';
import { ReceiptType } from '../engine/order-record.ts';

export const QuantityQuestion = { none: 0, count: 1, weight: 2 } as const;
export type QuantityQuestion = (typeof QuantityQuestion)[keyof typeof QuantityQuestion];

/** What must be checked or asked before a product becomes a line. */
export interface ItemRuleResult {
  isItemGroup: boolean;
  isFreeze: boolean;
  /**
   * False when switched off and when out of hours; only out of hours are the other answers still
   * filled in.
   */
  isActive: boolean;
  /** Ask for the seat. */
  askPax: boolean;
  askCourse: boolean;
  askQty: QuantityQuestion;
  isOpenPrice: boolean;
  askName: boolean;
  isOpenItem: boolean;
  /** At least one of its modifier groups is forced, and on offer now. */
  hasModifiers: boolean;
  /** An item group that has members. */
  hasProduct: boolean;
}

/**
 * Spread into a new object at each return, so a caller that changes its result can't alter this
 * one.
 */
const NOTHING: ItemRuleResult = {
  isItemGroup: false,
  isFreeze: false,
  isActive: false,
  askPax: false,
  askCourse: false,
  askQty: QuantityQuestion.none,
  isOpenPrice: false,
  askName: false,
  isOpenItem: false,
  hasModifiers: false,
  hasProduct: false,
};

interface Timetable {
  checkTiming(record: ActiveTime): boolean;
}

export class ItemOrderRules {
  private readonly timetable: Timetable;

  constructor(timetable: Timetable) {
    this.timetable = timetable;
  }

  canOrderItem(
    product: MenuProduct,
    receiptType: number,
    productModifiers: ProductModifiers = {},
  ): ItemRuleResult {
    const isFreeze = isOn(product.isfreeze);
    // Comes before the `isactive` check: a group counts as active whatever its own flag or hours
    // say, and raises no questions itself.
    if (isOn(product.isitemgroup)) {
      const hasProduct = Object.keys(product.products ?? {}).length > 0;
      return { ...NOTHING, isItemGroup: true, isActive: true, isFreeze, hasProduct };
    }
    if (!isOn(product.isactive)) return { ...NOTHING };

    const bySeat = receiptType === ReceiptType.bySeatAndCourse || receiptType === ReceiptType.bySeat;
    const byCourse = receiptType === ReceiptType.bySeatAndCourse || receiptType === ReceiptType.byCourse;
    // A product without an entry gets an empty list, and so no forced modifiers.
    const groups = Object.values(productModifiers[product.productunkid] ?? {});
    return {
      ...NOTHING,
      isFreeze,
      isActive: this.timetable.checkTiming(product),
      askPax: bySeat,
      askCourse: byCourse && isEmpty(product.courseunkid),
      askQty: quantityQuestion(product),
      isOpenPrice: isOn(product.isopenprice),
      askName: isOn(product.isaskname),
      isOpenItem: isOn(product.isopenitem),
      hasModifiers: groups.some((group) => isOn(group.isforcemodifier) && this.timetable.checkTiming(group)),
    };
  }
}

/**
 * Forced modifiers, a freeze or an open item don't count here; modifiers have a dialog of their
 * own.
 */
export function needsWizard(rules: ItemRuleResult): boolean {
  const { askPax, askCourse, isOpenPrice, askName, askQty } = rules;
  return askPax || askCourse || isOpenPrice || askName || askQty !== QuantityQuestion.none;
}

function quantityQuestion(product: MenuProduct): QuantityQuestion {
  // Weight goes first, because a weighed product has `ask_qty` on as well and would otherwise be
  // asked for a count: 1 instead of 2.
  if (isSoldByWeight(product)) return QuantityQuestion.weight;
  return isOn(product.ask_qty) ? QuantityQuestion.count : QuantityQuestion.none;
}
