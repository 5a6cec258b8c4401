import type { Flag, Id, Numeric } from '../../core/records/values.ts';

/** A menu that the outlet publishes on a marketplace. */
export interface HubMenu {
  pos_menuunkid: Id;
  pos_menuname: string;
  foodportal_name: string;
  pos_outletunkid: Id;
}

export interface PortalStockEntry {
  /** The number of a product or of an item group; the hub doesn't say which. */
  pos_ref_id: Id;
  /** How often the portal's menu has it. */
  count?: Numeric;
  item_in_stock: Flag;
  last_update_time?: string;
  /** "IN-PROCESS" until the portal has the last change; "NOT-AVAILABLE" when its menu lacks the item. */
  update_status?: string;
  variant?: PortalStockEntry[];
}

/** The ids of item groups and of their variants begin with "ig_". */
export interface AskedItem {
  itemid: Id;
  name: string;
  isgroup: boolean;
  variant: { id: Id; name: string }[];
  modifier: [];
}

export type InStock = 0 | 1;

/** A change within one portal's menu. */
export interface MenuStockChange {
  items: {
    pos_item_id: Id;
    item_name: string;
    item_in_stock: InStock;
    item_group_id: Id;
    is_variant: 0 | 1;
    /** 1: wherever the menu has the item. */
    item_update_flag: 0 | 1;
  }[];
  menu_id: Numeric;
  category_id: Id;
  subcategory_id: Id;
}

/** A change on a whole portal; here all ids are bare numbers. */
export interface PortalStockChange {
  items: { item_name: string; pos_item_id: Id }[];
  item_in_stock: InStock;
  foodportalname: string;
}
