/*
 * Reduces an order to the fields that are sent, by copying named fields of the header, items,
 * modifiers, taxes, discounts and charges into new objects. The field lists serve both as the
 * filter at run time and as the source of the `Sent` types. `filterOrderData` is the way in and
 * calls the other methods, which call each other for nested lists. Voided parts are not dropped:
 * they go along with their `void` flag.
 */
import type {
  ExtraChargeLine,
  ItemDiscountLine,
  ModifierLine,
  OrderDiscountLine,
  OrderHeader,
  OrderItemLine,
  OrderRecord,
  TaxLine,
} from './order-record.ts';
import { pick } from './pick.ts';

const HEADER = [
  'address',
  'businesssourceunkid',
  'contactless',
  'contactupdated',
  'contractunkid',
  'display_order_no',
  'email',
  'expected_delivery_time',
  'fname',
  'foliounkid',
  'generateReceiptNo',
  'gstin_number',
  'guestcheck_print_counter',
  'guestunkid',
  'updated_at',
  'hash_code',
  'plumo',
  'plumocardno',
  'issplited',
  'linkpaymentmasterid',
  'manageordno',
  'masterfolio',
  'linkmasterunkid',
  'mobile',
  'zipcode',
  'city',
  'modified_datetime',
  'notificationtypeunkid',
  'ordertype',
  'ordertypechanged',
  'outletunkid',
  'pax',
  'phone',
  'reasonunkid',
  'receipt_print_counter',
  'receiptno',
  'ref_no',
  'remarks',
  'room_details',
  'roominfo',
  'seasonmasterunkid',
  'status',
  'tableunkid',
  'terminalunkid',
  'time',
  'updated',
  'waiterunkid',
  'sync_attempt',
] as const;

/**
 * `baseprice` and `apply_rate` are sent, while `price` and `totalprice` stay behind. A field added
 * to an item line does not travel until it is named here or in the stock list.
 */
const ITEM = [
  'foliodetailunkid',
  'updated',
  'hold',
  'holdcourse',
  'productunkid',
  'product_name',
  'isSplited',
  'voiduserunkid',
  'pax',
  'courseunkid',
  'order_time',
  'quantity',
  'remark',
  'devideBy',
  'reason',
  'modifiedBy',
  'modified_time',
  'foliounkid',
  'isopenitem',
  'hash_code',
  'baseprice',
  'void',
  'parentunkid',
  'productpriceunkid',
  'voidtime',
  'waiterunkid',
  'apply_rate',
  'menupriceunkid',
] as const;
/**
 * Picked apart from the other item fields and assigned last, after the tax, discount and modifier
 * lists.
 */
const ITEM_STOCK = ['menutranunkid', 'menu_stock', 'oldquantity'] as const;

/**
 * A modifier keeps its base price in `price`, so that goes along here; `totalprice` and
 * `totalmodprice` do not.
 */
const MODIFIER = [
  'foliodetailunkid',
  'updated',
  'productunkid',
  'product_name',
  'order_time',
  'quantity',
  'productpriceunkid',
  'void',
  'devideBy',
  'isSplited',
  'modifiedBy',
  'modified_time',
  'foliounkid',
  'hash_code',
  'modifieritemtranunkid',
  'short_name',
  'price',
  'voiduserunkid',
  'voidtime',
  'reason',
  'apply_rate',
] as const;

/**
 * `isexempt` has to travel with `taxTotal`, because `countedTax` leaves exempt taxes out of the
 * sum although they stay in the list.
 */
const TAX = [
  'foliodetailunkid',
  'taxunkid',
  'linkmasterunkid',
  'tax_name',
  'updated',
  'taxTotal',
  'taxgroupdetailunkid',
  'tax_rate',
  'taxableAmount',
  'hash_code',
  'modifiedBy',
  'isexempt',
  'tax_type',
  'taxgroupunkid',
  'can_exempt',
] as const;

/**
 * Flags that steer pricing, such as `ispromodiscount` and `isprorate_amount`, are not sent; the
 * amount already worked out is in `discountamount`.
 */
const ITEM_DISCOUNT = [
  'foliodetailunkid',
  'foliounkid',
  'linkmasterunkid',
  'discount_name',
  'discountamount',
  'discounttype',
  'discountunkid',
  'discountvalue',
  'remark',
  'updated',
  'hash_code',
  'voidtime',
  'loyalty',
  'void',
  'voiduserunkid',
] as const;

/**
 * Here `calculateon` is a field of the discount itself; for an item discount it is filled from
 * `productPrice`.
 */
const ORDER_DISCOUNT = [
  'foliodetailunkid',
  'foliounkid',
  'updated',
  'discount_apply_on',
  'discount_name',
  'discountunkid',
  'linkmasterunkid',
  'discountamount',
  'void',
  'hash_code',
  'loyalty',
  'discount_type',
  'value',
  'time',
  'voiduserunkid',
  'reason',
  'modifiedBy',
  'modified_time',
  'userunkid',
  'voidtime',
  'remark',
  'calculateon',
] as const;

const EXTRA_CHARGE = [
  'foliodetailunkid',
  'extrachargeunkid',
  'chargename',
  'time',
  'rate',
  'linkmasterunkid',
  'void',
  'updated',
  'extrachargepercent',
  'hash_code',
  'extrachargetype',
  'voiduserunkid',
  'voidtime',
  'reason',
  'applyon',
] as const;

/**
 * Taken over whole, with no filter on their inner fields.
 */
const UNCHANGED_PARTS = ['tipdata', 'paymentdata', 'roundoff', 'trandata', 'menuitemstockisactive'] as const;

/**
 * The constraint on `Fields` turns a name that the record type lacks into a compile error.
 */
type Kept<T, Fields extends readonly (keyof T)[]> = Pick<T, Fields[number]>;
/**
 * A list may be missing altogether; the filters answer an empty one for it.
 */
type List<T> = readonly T[] | null | undefined;

/**
 * `operation_name` belongs to the type but not to `HEADER`, so the filter does not copy it.
 */
export type SentHeader = Kept<OrderHeader, typeof HEADER> & Pick<OrderHeader, 'operation_name'>;
export type SentTax = Kept<TaxLine, typeof TAX>;
export type SentItemDiscount = Kept<ItemDiscountLine, typeof ITEM_DISCOUNT> & { calculateon?: number };
export type SentOrderDiscount = Kept<OrderDiscountLine, typeof ORDER_DISCOUNT>;
export type SentExtraCharge = Kept<ExtraChargeLine, typeof EXTRA_CHARGE> & { tax: SentTax[] };

export interface SentModifier extends Kept<ModifierLine, typeof MODIFIER>, Pick<ModifierLine, 'oldquantity'> {
  tax: SentTax[];
  discount: SentItemDiscount[];
}

export interface SentItem extends Kept<OrderItemLine, typeof ITEM>, Kept<OrderItemLine, typeof ITEM_STOCK> {
  tax: SentTax[];
  discount: SentItemDiscount[];
  modifier: SentModifier[];
}

export interface SentOrder extends Kept<OrderRecord, typeof UNCHANGED_PARTS> {
  guestdata: SentHeader;
  orderdata: SentItem[];
  discountdata: SentOrderDiscount[];
  extrachargedata: SentExtraCharge[];
}

/** The form in which an order travels to the back office: the listed fields only, and no defaults. */
export class OrderDataFilter {
  /** Tips, payments and round-off are the order's own lists, not copies. */
  static filterOrderData(this: void, order: OrderRecord): SentOrder {
    // The methods are called on the class by name, since `this: void` lets a caller pass this
    // function on its own, for example to `map`.
    return {
      guestdata: OrderDataFilter.filterOrderGuestData(order.guestdata),
      orderdata: OrderDataFilter.filterOrderItems(order.orderdata),
      discountdata: OrderDataFilter.filterOrderDiscounts(order.discountdata),
      extrachargedata: OrderDataFilter.filterExtracharges(order.extrachargedata),
      ...pick(order, UNCHANGED_PARTS),
    };
  }

  static filterOrderGuestData(header: OrderHeader): SentHeader {
    return pick(header, HEADER);
  }

  static filterOrderItems(lines: List<OrderItemLine>): SentItem[] {
    // The nested lists are built first and then added to the object that `pick` gave for the line;
    // the order's own line is not written to.
    return (lines ?? []).map((line) => {
      const parts = {
        tax: OrderDataFilter.filterTaxes(line.tax),
        discount: OrderDataFilter.filterItemDiscounts(line.discount),
        modifier: OrderDataFilter.filterItemModifiers(line.modifier),
      };
      // No second copy: a synchronisation brings thousands of lines through here at once.
      return Object.assign(pick(line, ITEM), parts, pick(line, ITEM_STOCK));
    });
  }

  static filterItemModifiers(modifiers: List<ModifierLine>): SentModifier[] {
    // `oldquantity` is picked by itself after the two lists, much as the stock fields of an item
    // are.
    return (modifiers ?? []).map((modifier) => ({
      ...pick(modifier, MODIFIER),
      tax: OrderDataFilter.filterTaxes(modifier.tax),
      discount: OrderDataFilter.filterItemDiscounts(modifier.discount),
      ...pick(modifier, ['oldquantity']),
    }));
  }

  static filterTaxes(taxes: List<TaxLine>): SentTax[] {
    return (taxes ?? []).map((tax) => pick(tax, TAX));
  }

  static filterItemDiscounts(discounts: List<ItemDiscountLine>): SentItemDiscount[] {
    // Spreading `false` adds nothing, so without a `productPrice` the key `calculateon` is absent
    // rather than undefined. A price of 0 is still sent, because the test is for undefined and not
    // for any falsy value.
    return (discounts ?? []).map((discount) => ({
      ...pick(discount, ITEM_DISCOUNT),
      ...(discount.productPrice !== undefined && { calculateon: discount.productPrice }),
    }));
  }

  static filterOrderDiscounts(discounts: List<OrderDiscountLine>): SentOrderDiscount[] {
    return (discounts ?? []).map((discount) => pick(discount, ORDER_DISCOUNT));
  }

  static filterExtracharges(charges: List<ExtraChargeLine>): SentExtraCharge[] {
    // The rate and percentage of a charge are sent along with its filtered taxes; a missing tax
    // list becomes an empty one.
    return (charges ?? []).map((charge) => ({
      ...pick(charge, EXTRA_CHARGE),
      tax: OrderDataFilter.filterTaxes(charge.tax),
    }));
  }
}
