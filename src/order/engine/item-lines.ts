import type {
  Amount,
  Bit,
  ChangeMarker,
  Flag,
  StoredPart,
  TaxLine,
  Voidable,
  VoidKind,
} from './order-record.ts';

/** What item and modifier lines take from the product as it is. */
export interface ProductFields {
  productunkid: string;
  product_name: string;
  alternate_name?: string | null;
  alternate_name_print?: string | null;
  categoryunkid?: string | null;
  subcategoryunkid?: string | null;
  courseunkid?: string | null;
  taxgroupunkid?: string | null;
  /** The ordered price includes the taxes. */
  israteinclusive?: Flag;
  discountable?: Flag;
  productpriceunkid?: string | null;
  menupriceunkid?: string | null;
  isopenprice?: Flag;
  minimum_price?: Amount | null;
  maximum_price?: Amount | null;
  ask_qty?: Flag;
  printon_kot?: Flag;
  printon_receipt?: Flag;
  /** Bar code for the bar controller. */
  bccode?: string | null;
  menu_stock?: Amount | null;
}

/** What item and modifier lines have in common. */
export interface SoldLine extends ProductFields, StoredPart, Voidable {
  /** Unit price as ordered; no recalculation changes it. */
  apply_rate: number;
  /** Of a modifier: for one unit of its item. */
  quantity: number;
  /** Quantity at the last save. */
  oldquantity: number;
  /** Split divisor: this order holds 1/`devideBy` of the line. */
  devideBy: number;
  isSplited?: boolean | Flag;
  tax: TaxLine[];
  discount: ItemDiscountLine[];
  updated: ChangeMarker;
  hold: Bit;
  holdcourse: Bit;
  order_time: string;
  modified_time?: string;
  modifiedBy?: string;
  userunkid: string;
  createdbyuname: string;
  modifiedbyuname: string;
  /** From the back office or the hotel category mapping. */
  SKU?: string;
  description?: string;
  /** The tax authority's code of the product. */
  hsncode?: string;
  category_name?: string;
  cat_code?: string;
}

export interface OrderItemLine extends SoldLine {
  /** Unit price as ordered, with taxes when the rate is inclusive. */
  price: number;
  /** Unit price without included taxes and without promotions that lower the price. */
  baseprice: number;
  /** The whole line, undivided, with taxes and less discounts, without its modifiers. */
  totalprice: number;
  prediscountprice: number;
  modifier: ModifierLine[];
  charges?: { totalCharge: Amount }[];
  /** Position id, "ITMNO_1001" and up. */
  itemorderid: string;
  /** 0 not yet saved, 1 saved, -1 the voided part of a saved line. */
  addFlag: -1 | 0 | 1;
  /** Quantity that the kitchen has not seen yet. Only `kitchen.ts` writes it. */
  difference: number;
  /** While a saved line is open: what the kitchen has read of it besides the quantity. */
  heard?: string;
  addcourse: number;
  /** Seat. */
  pax: number;
  remark: string;
  waiterunkid?: string;
  parentunkid?: string;
  /** Printer devices. */
  kotunkid: string;
  captain_deviceunkid?: string | null;
  label_deviceunkid?: string | null;
  menutranunkid?: string | null;
  isopenitem?: Flag;
  isaskname?: Flag;
  soldbyweight?: Flag;
  auto_apply_modifier_discount?: Flag;
  /** Order types in which the product is not offered. */
  inorder_type?: string | null;
  food_type?: string | null;
  isitemgroup?: Flag;
  itemgroupunkid?: string;
  /** On the copy that is printed for a void. */
  canPrintVoidKOT?: boolean;
  /** The item service's: the void that a re-ordered item took back. */
  wasVoided?: boolean;
  wasVoidedReason?: string;
  wasVoidType?: VoidKind;
}

export interface ModifierLine extends SoldLine {
  modifieritemtranunkid: string;
  modifiergroupunkid?: string;
  /** Unit price as ordered, with taxes when the rate is inclusive (not a total, unlike an item's). */
  totalprice: number;
  /** Unit price without included taxes and without promotions that lower the price. */
  price: number;
  /** The whole line for the item's quantity, undivided, with taxes and less discounts. */
  totalmodprice: number;
  /** The modifier is charged. */
  applyrateonsale?: Flag;
  /** Position id within its item, "ITMNO_1001" and up. */
  moditemorderid: string;
  /** The choice shown for the group, such as "Extra". */
  short_name?: string;
  /** 1 when it was added or voided in the modifier dialog; the kitchen ticket reads it. */
  printed?: Bit;
  /** 0 while not yet saved. */
  addFlag?: -1 | 0 | 1;
  /** As an item's: only `kitchen.ts` writes it. */
  difference?: number;
  /** `maxcalc` limits how often it may be chosen. */
  calcsep?: Flag;
  maxcalc?: Amount | null;
  setmenuitem?: Flag;
  pax?: number;
  kotunkid?: string | null;
  inactive_days?: Flag | null;
  active_time_from?: string | null;
  active_time_to?: string | null;
  companyunkid?: string;
  isactive?: Flag;
  image?: string | null;
  cost?: Amount | null;
  print_label?: Flag;
  print_qty_on_kot?: Flag;
  print_qty_on_receipt?: Flag;
  print_separate_kot?: Flag;
  NoTaxPosting?: boolean;
}

interface DiscountLine extends StoredPart, Voidable {
  discountunkid: string;
  discount_name: string;
  discount_ref_name?: string | null;
  linkmasterunkid?: string | null;
  remark?: string;
  /** The value was typed. */
  opendiscount?: Flag;
  sysdefined?: Flag;
  userunkid: string;
  time: string;
  /** "1" until saved. */
  isNew?: Flag;
  /** The loyalty service's data; set on rewards only. */
  loyalty?: unknown;
}

export interface ItemDiscountLine extends DiscountLine {
  /** The order's share. */
  discountamount: number;
  /** 1 percentage, else fixed per unit. */
  discounttype: Flag;
  /** Percent, or amount per unit. */
  discountvalue: number;
  /** A `DiscountKind`. */
  ispromodiscount: Flag;
  /** 1: `discountvalue` is a percentage that the first pricing turns into an amount. */
  isprorate_amount?: Flag;
  /** The amount it was given on; sent as `calculateon`. */
  productPrice: number;
  calculateon?: Amount | null;
  istaxexempted?: Flag;
  isremarkable?: Flag;
  maximum_value?: Amount | null;
  updated: ChangeMarker;
}

export interface OrderDiscountLine extends DiscountLine {
  /** Text with 4 places once the totals were calculated. */
  discountamount: Amount;
  /** 1 percentage, else fixed. */
  discount_type: Flag;
  /** 1 on the running total, else on the base total. */
  discount_apply_on?: Flag;
  apply_on?: Flag;
  /** Percent, or the amount. */
  value: number;
  /** The total it was given on. */
  calculateon?: Amount;
  /** A loyalty discount with a maximum keeps its amount. */
  max_discount?: Amount;
  devideBy?: number;
  updated: ChangeMarker | '';
  modifiedBy?: string;
  modified_time?: string;
}
