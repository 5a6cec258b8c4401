import type { Flag, Id, Numeric } from './values.ts';

/** When something is on offer. */
export interface ActiveTime {
  /** Weekday bits (Sunday 1 to Saturday 64) of the days on which it is not offered. */
  inactive_days?: Numeric;
  /** "HH:MM" or "HH:MM:SS"; the start minute counts, the end minute doesn't. */
  active_time_from?: string;
  active_time_to?: string;
  isitemgroup?: Flag;
}

/** What a rate plan may change about a product. */
export interface ProductPrice {
  price: Numeric;
  isopenprice?: Flag;
  minimum_price?: Numeric;
  maximum_price?: Numeric;
  israteinclusive?: Flag;
  taxgroupunkid?: Id;
  discountable?: Flag;
  productpriceunkid?: Id;
  /** The rate plan; "0" for base prices. */
  menupriceunkid?: Id;
  auto_apply_modifier_discount?: Flag;
}

/** Rate plan id, then product id. */
export type RateMatrix = Record<Id, Record<Id, ProductPrice>>;

/** What items and modifiers have in common. */
export interface Product extends ProductPrice, ActiveTime {
  productunkid: Id;
  product_name: string;
  alternate_name?: string;
  alternate_name_print?: string;
  SKU?: string;
  bccode?: string;
  isactive?: Flag;
  categoryunkid?: Id;
  subcategoryunkid?: Id;
  courseunkid?: Id;
  ask_qty?: Flag;
  /** Part of a set menu: added without being asked for. */
  setmenuitem?: Flag;
  printon_kot?: Flag;
  printon_receipt?: Flag;
  kot_deviceunkid?: Id;
  color?: string;
  image?: string;
  /** "VEG", "NONVEG", "EGG" or empty. */
  food_type?: string;
  /** Present while the outlet counts the product's stock. */
  menu_stock?: Numeric;
}

/** An item of the menu, or an item group (`isitemgroup` "1") whose members are in `products`. */
export interface MenuProduct extends Product {
  /** The entry in the menu: one product may stand in several sub-groups. */
  menutranunkid: Id;
  sortkey: Numeric;
  /** Names the order types ("DINEIN" ...) in which the product is hidden. */
  inorder_type?: string;
  soldbyweight?: Flag;
  isaskname?: Flag;
  isopenitem?: Flag;
  isfreeze?: Flag;
  kotunkid?: Id;
  captain_deviceunkid?: Id;
  label_deviceunkid?: Id;
  itemgroupunkid?: Id;
  products?: Record<string, MenuProduct>;
  /** A member's name inside its item group, such as "Large". */
  variant_name?: string;
  groupItem?: boolean;
}

export interface MenuSubGroup extends ActiveTime {
  menusubgroupunkid: Id;
  menusubgroup_name: string;
  alternate_name: string;
  sortkey: Numeric;
  /** The course proposed for its products. */
  courseunkid?: Id;
  products: Record<string, MenuProduct>;
}

export interface MenuGroup {
  menugroupunkid: Id;
  menugroup_name: string;
  alternate_name: string;
  sortkey: Numeric;
  /** By `sortkey`. */
  menusubgroup: Record<string, MenuSubGroup>;
}

/** The outlet's menu tree; an empty record when it has no menu. */
export interface MenuConfig {
  menuunkid?: Id;
  /** By `sortkey`. */
  menugroup?: Record<string, MenuGroup>;
}

export interface ModifierItemRecord extends Product {
  /** The identity within the group; lines are matched on it. */
  modifieritemtranunkid: Id;
  modifiergroupunkid: Id;
  /** Charged at its price; otherwise free. */
  applyrateonsale: Flag;
  /** On: one item takes this modifier at most `maxcalc` times. */
  calcsep?: Flag;
  maxcalc?: Numeric;
  isdiscountable?: Flag;
  short_name?: string;
  cost?: Numeric;
  companyunkid?: Id;
  print_label?: Flag;
  print_qty_on_kot?: Flag;
  print_qty_on_receipt?: Flag;
  print_separate_kot?: Flag;
}

/** A word that qualifies the modifiers of a group, such as "Extra" or "No". */
export interface ModifierChoiceWord {
  short_name: string;
  choice_name: string;
}

export interface ModifierGroupRecord {
  modifiergroupunkid: Id;
  modifiergroup_name: string;
  choices?: ModifierChoiceWord[];
  products: ModifierItemRecord[];
}

/** How one product uses one modifier group. */
export interface ProductModifierRule extends ActiveTime {
  isforcemodifier: Flag;
  /** 0 or empty: no limit. */
  minimum_modifier?: Numeric;
  maximum_modifier?: Numeric;
  /** Move on to the next group once the maximum is reached. */
  jump_next?: Flag;
}

/** Product id, then modifier group id. */
export type ProductModifiers = Record<Id, Record<Id, ProductModifierRule>>;

export type MenuItemLayout = 'withBottomBorderColor' | 'withBackgroundColor' | 'withImage' | 'retailModeView';
