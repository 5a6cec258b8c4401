/*
 * Turns a priced menu product, or an existing line, into a fresh item or modifier line of an
 * order. The field lists decide what is copied, and the source types are derived from the same
 * lists, so both change together. Starting values are then laid over the copied fields. Totals,
 * taxes and stamps must already be on the source, since nothing is priced here.
 */
import { num } from './amounts.ts';
import { divisorOf } from './line-facts.ts';
import { VoidKind, type Amount, type Flag, type ModifierLine, type OrderItemLine } from './order-record.ts';
import { pick } from './pick.ts';

/**
 * `as const` keeps the names as literal types; as plain strings they could not serve as keys in
 * the `Pick` types below.
 */
const PRODUCT_FIELDS = [
  'productunkid',
  'product_name',
  'alternate_name',
  'alternate_name_print',
  'categoryunkid',
  'subcategoryunkid',
  'courseunkid',
  'taxgroupunkid',
  'israteinclusive',
  'productpriceunkid',
  'menupriceunkid',
  'isopenprice',
  'minimum_price',
  'maximum_price',
  'ask_qty',
  'printon_kot',
  'printon_receipt',
  'bccode',
  'menu_stock',
] as const;

const ITEM_FIELDS = [
  ...PRODUCT_FIELDS,
  'foliounkid',
  'parentunkid',
  'discountable',
  'isopenitem',
  'isaskname',
  'inorder_type',
  'captain_deviceunkid',
  'label_deviceunkid',
  'soldbyweight',
  'food_type',
  'auto_apply_modifier_discount',
  'menutranunkid',
] as const;

/**
 * Holds `foliodetailunkid`, which the item list lacks: a modifier source that has this id hands it
 * on, an item source does not.
 */
const MODIFIER_FIELDS = [
  ...PRODUCT_FIELDS,
  'foliodetailunkid',
  'modifieritemtranunkid',
  'modifiergroupunkid',
  'applyrateonsale',
  'calcsep',
  'maxcalc',
  'inactive_days',
  'active_time_from',
  'active_time_to',
  'companyunkid',
  'isactive',
  'image',
  'print_label',
  'cost',
  'pax',
  'modified_time',
  'modifiedBy',
  'short_name',
  'print_qty_on_kot',
  'print_qty_on_receipt',
  'print_separate_kot',
  'setmenuitem',
] as const;

/**
 * Supplied by the caller and copied as they are.
 */
type Stamps = 'order_time' | 'userunkid' | 'hash_code';

/** A product of the menu with what was ordered of it, or a line that is to be built anew. */
export interface ItemSource
  extends
    Pick<OrderItemLine, (typeof ITEM_FIELDS)[number]>,
    Partial<Pick<OrderItemLine, 'discount' | 'modifier'>> {
  price: Amount;
  quantity: Amount;
  pax?: Amount;
  devideBy?: Amount;
  kotunkid?: string | null;
}

export type PricedItem = ItemSource &
  Pick<OrderItemLine, 'baseprice' | 'totalprice' | 'prediscountprice' | 'apply_rate' | 'tax' | Stamps>;

/** A modifier of a group with the price at which it is sold. */
export interface ModifierSource extends Pick<ModifierLine, (typeof MODIFIER_FIELDS)[number]> {
  price: Amount;
  moditemorderid?: string;
  isdiscountable?: Flag;
  kot_deviceunkid?: string | null;
}

export type PricedModifier = ModifierSource &
  Pick<ModifierLine, 'totalprice' | 'totalmodprice' | 'apply_rate' | 'tax' | 'devideBy' | Stamps>;

/** An unsaved, unnumbered, undivided line with nothing of the source but the fields of a line. */
export function toItemLine(source: PricedItem): OrderItemLine {
  // The later object wins, so a rebuilt line starts with `devideBy` 1 and an empty `itemorderid`
  // whatever the source says. The tax, discount and modifier lists are taken over by reference: a
  // caller that builds from an existing line must pass copies, or a change to the new line would
  // reach the old one.
  return Object.assign(pick(source, ITEM_FIELDS), {
    baseprice: num(source.baseprice),
    price: num(source.price),
    kotunkid: source.kotunkid ?? '',
    pax: num(source.pax ?? 1),
    quantity: num(source.quantity),
    itemorderid: '',
    hold: 0,
    holdcourse: 0,
    updated: 0,
    addcourse: 0,
    addFlag: 0,
    oldquantity: 0,
    difference: 0,
    order_time: source.order_time,
    modified_time: '',
    modifiedBy: '',
    reason: '',
    remark: '',
    void: VoidKind.normal,
    devideBy: 1,
    discount: source.discount ?? [],
    modifier: source.modifier ?? [],
    totalprice: source.totalprice,
    tax: source.tax,
    userunkid: source.userunkid,
    prediscountprice: source.prediscountprice,
    charges: [],
    createdbyuname: '',
    modifiedbyuname: '',
    hash_code: source.hash_code,
    apply_rate: source.apply_rate,
  } satisfies Partial<OrderItemLine>);
}

/**
 * Quantity starts at 1 and discounts start empty, whatever the source holds. The divisor is kept,
 * unlike that of an item, with 1 for a missing or zero one. `discountable` and `kotunkid` are
 * filled from `isdiscountable` and `kot_deviceunkid`.
 */
export function toModifierLine(source: PricedModifier): ModifierLine {
  return Object.assign(pick(source, MODIFIER_FIELDS), {
    updated: 0,
    discountable: source.isdiscountable,
    kotunkid: source.kot_deviceunkid,
    moditemorderid: source.moditemorderid ?? '',
    price: num(source.price),
    order_time: source.order_time,
    quantity: 1,
    void: VoidKind.normal,
    totalmodprice: source.totalmodprice,
    userunkid: source.userunkid,
    createdbyuname: '',
    modifiedbyuname: '',
    tax: source.tax,
    discount: [],
    totalprice: source.totalprice,
    devideBy: divisorOf(source),
    hash_code: source.hash_code,
    hold: 0,
    holdcourse: 0,
    apply_rate: source.apply_rate,
    oldquantity: 0,
  } satisfies Partial<ModifierLine>);
}
