/*
 * Selects the discount definitions that may be offered for an order type at the outlet's time, and
 * turns a chosen one into a discount line. Offering filters by target, order type and
 * availability, then drops what is already applied. Building goes through the chosen definition
 * itself: a calculate method writes its results there, and a prepare method then reads them into a
 * new line, so preparing comes last. An order discount gets its amount at once, an item discount
 * only the price it would be given on.
 */
import { isActiveAt } from '../../core/availability.ts';
import type { DiscountDefinition } from '../../core/records/master-data.ts';
import { isBlank, isOn, num, sameId, tidy } from './amounts.ts';
import { isLive } from './line-facts.ts';
import type { OrderMaster } from './order-master.ts';
import {
  DiscountKind,
  VoidKind,
  type Amount,
  type Flag,
  type ItemDiscountLine,
  type ModifierLine,
  type OrderDiscountLine,
  type OrderItemLine,
} from './order-record.ts';
import { orderTypeName } from './order-types.ts';
import { outletTime } from './working-time.ts';

/** The values of `apply_on`. */
export const DiscountTarget = { order: 1, item: 2, selection: 4 } as const;

/** The caller's own copy of a definition with what was entered for it; the calculator writes into it. */
export interface ChosenDiscount
  extends
    Pick<DiscountDefinition, 'discountunkid' | 'discount_name' | 'discount_type'>,
    Partial<Omit<DiscountDefinition, 'discountunkid' | 'discount_name' | 'discount_type'>> {
  remark?: string;
  /** The manager who allowed it. */
  userunkid?: string | null;
  /** Percent or amount of an order discount; `value` when missing. */
  discountvalue?: Amount;
  /**
   * Neither this nor `max_discount` is copied by the prepare methods, so a line has them only if
   * the caller sets them.
   */
  loyalty?: unknown;
  max_discount?: Amount;
  /**
   * Overwritten by `validateDiscount`, whatever the caller put here.
   */
  productPrice?: number;
  discountamount?: number;
  /**
   * The result for an order discount, which becomes the line's `discountamount`. The field above
   * serves item discounts.
   */
  amount?: number;
}

/**
 * Just the id and the void flag are needed, so the lines of items and of orders both fit.
 */
type Applied = readonly { discountunkid: string; void: Flag }[];
type Definitions = readonly DiscountDefinition[];

/** Offers the discounts that may be given now and builds their lines. */
export class DiscountCalculator {
  private readonly master: OrderMaster;

  constructor(master: OrderMaster) {
    this.master = master;
  }

  /** Own copies of all definitions. */
  getDiscount(): DiscountDefinition[] {
    // The copies are shallow. They let a caller enter values in a definition without changing the
    // master's list.
    return this.master.discounts?.().map((definition) => ({ ...definition })) ?? [];
  }

  getItemDiscount(orderType: Flag, applied?: Applied, candidates?: Definitions | null): DiscountDefinition[] {
    return this.offer(DiscountTarget.item, orderType, applied, candidates);
  }

  getBulkItemDiscount(orderType: Flag, applied?: Applied, candidates?: Definitions | null) {
    return this.offer(DiscountTarget.selection, orderType, applied, candidates);
  }

  getOrderDiscount(
    orderType: Flag,
    applied?: Applied,
    candidates?: Definitions | null,
  ): DiscountDefinition[] {
    return this.offer(DiscountTarget.order, orderType, applied, candidates);
  }

  filterDiscount(target: number, orderType: Flag, definitions: Definitions): DiscountDefinition[] {
    // `inorder_type` lists the order types that are excluded. Without a name for the order type,
    // this check is skipped and nothing is excluded by it.
    const typeName = orderTypeName(orderType);
    // An item also takes the discounts meant for a selection, but not the other way round.
    const targets = target === DiscountTarget.item ? [target, DiscountTarget.selection] : [target];
    // Read once, so that all definitions are judged at the same moment.
    const time = outletTime(this.master);
    return definitions.filter(
      (definition) =>
        isOn(definition.isactive) &&
        targets.includes(num(definition.apply_on)) &&
        !(typeName && definition.inorder_type?.includes(typeName)) &&
        isActiveAt(definition, time),
    );
  }

  /** The definitions that are not applied yet, or whose application was voided. */
  compareDiscount(definitions: Definitions, applied: Applied): DiscountDefinition[] {
    return definitions.filter(
      ({ discountunkid }) =>
        !applied.some((line) => isLive(line) && sameId(line.discountunkid, discountunkid)),
    );
  }

  /** The amount stays 0 until the line is recalculated with the discount on it. */
  calculateItemDiscount(
    definition: ChosenDiscount,
    line: OrderItemLine | ModifierLine,
    isModifier = false,
  ): ItemDiscountLine {
    // Has to run before the line is prepared, which reads `productPrice` from the definition.
    this.validateDiscount(definition, line, isModifier);
    definition.discountamount = 0;
    return this.prepareItemDiscount(definition);
  }

  /** Notes in the definition the amount on which it would be given. */
  validateDiscount(definition: ChosenDiscount, line: OrderItemLine | ModifierLine, isModifier = false): void {
    // NaN equals no kind, so a blank kind matches neither branch below and the unit price stays 0.
    const kind = isBlank(definition.ispromodiscount) ? NaN : num(definition.ispromodiscount);
    let unitPrice = 0;
    // The same price has different names: an item's `baseprice` is a modifier's `price`, and an
    // item's `price` is a modifier's `totalprice`. An item's own `totalprice` is for the whole
    // line and would count the quantity twice.
    if (kind === DiscountKind.ordinary)
      unitPrice = isModifier ? line.price : (line as OrderItemLine).baseprice;
    if (kind === DiscountKind.lowersPrice || kind === DiscountKind.shownAsDiscount) {
      unitPrice = isModifier ? line.totalprice : line.price;
    }
    // A modifier's quantity is for one unit of its item, so its result is for one unit too.
    definition.productPrice = tidy(num(unitPrice) * num(line.quantity));
  }

  calculateOrderDiscount(
    definition: ChosenDiscount,
    _applied: Applied | undefined,
    baseTotal: Amount,
    runningTotal: Amount,
  ): OrderDiscountLine {
    const basis = num(isOn(definition.discount_apply_on) ? runningTotal : baseTotal);
    const value = orderValueOf(definition);
    // Noted for a fixed discount as well, although its amount doesn't depend on it.
    definition.calculateon = basis;
    // 10 percent on 250 gives 250 * 10 / 100 = 25, while a fixed 15 stays 15 on any basis.
    definition.amount = isOn(definition.discount_type) ? tidy((basis * value) / 100) : value;
    return this.prepareOrderDiscount(definition);
  }

  /**
   * Takes the percent or amount from `value`; unlike an order discount, it doesn't look at an
   * entered `discountvalue`.
   */
  prepareItemDiscount(definition: ChosenDiscount): ItemDiscountLine {
    return {
      ...this.sharedFields(definition),
      discountamount: num(definition.discountamount),
      discounttype: definition.discount_type,
      discountvalue: num(definition.value),
      ispromodiscount: definition.ispromodiscount ?? DiscountKind.ordinary,
      opendiscount: definition.opendiscount,
      productPrice: num(definition.productPrice),
      sysdefined: definition.sysdefined,
      updated: 0,
      isremarkable: definition.isremarkable,
      istaxexempted: definition.istaxexempted,
      maximum_value: definition.maximum_value,
      isprorate_amount: isBlank(definition.isprorate_amount) ? 0 : definition.isprorate_amount,
    };
  }

  prepareOrderDiscount(definition: ChosenDiscount): OrderDiscountLine {
    return {
      ...this.sharedFields(definition),
      discount_apply_on: definition.discount_apply_on,
      apply_on: definition.apply_on,
      discount_type: definition.discount_type,
      discountamount: num(definition.amount),
      opendiscount: '',
      sysdefined: '',
      updated: '',
      value: orderValueOf(definition),
    };
  }

  /**
   * Null or missing candidates mean the master's definitions, but an empty list offers nothing.
   * Candidates that are passed in come back as the same objects, not as copies.
   */
  private offer(target: number, orderType: Flag, applied: Applied = [], candidates?: Definitions | null) {
    return this.compareDiscount(
      this.filterDiscount(target, orderType, candidates ?? this.getDiscount()),
      applied,
    );
  }

  /**
   * The manager who allowed the discount goes on the line, or else the master's user. Time and
   * hash code are taken anew for each line.
   */
  private sharedFields(definition: ChosenDiscount) {
    return {
      discountunkid: definition.discountunkid,
      discount_name: definition.discount_name,
      discount_ref_name: definition.discount_ref_name,
      linkmasterunkid: definition.linkmasterunkid,
      remark: definition.remark,
      calculateon: definition.calculateon,
      void: VoidKind.normal,
      userunkid: definition.userunkid ?? this.master.userId,
      time: this.master.now(),
      isNew: '1',
      hash_code: this.master.hashCode(),
    };
  }
}

/**
 * An entered 0 counts as entered and doesn't fall back to `value`. Both the amount and the line's
 * `value` come from here, so they agree.
 */
function orderValueOf(definition: ChosenDiscount): number {
  return num(definition.discountvalue ?? definition.value);
}
