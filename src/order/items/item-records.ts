import type { MenuProduct, ModifierItemRecord } from '../../core/records/menu-records.ts';
import type { Flag, Id, Numeric } from '../../core/records/values.ts';
import type { ModifierLine } from '../engine/order-record.ts';

/** One tab of the group or the sub-group row. */
export interface MenuTab {
  id: Id;
  value: string;
  /** 1 on the chosen tab of its row. */
  clicked: number;
  type: 'MENUGROUP' | 'SUBMENUGROUP';
  /** The key under which the menu holds the record. */
  sortkey: Numeric;
  index: number;
}

/** A product of the menu with the marks that its tile shows. */
export interface ProductTile extends MenuProduct {
  type?: 'PRODUCT';
  clicked?: number;
  index?: number;
  modifier?: ModifierLine[];
  /** The price under the order's rate plan. */
  display_price?: Numeric;
  /** A live line of the product is on the order. */
  ordered?: boolean;
  /** That line is full: the tile takes no more taps. */
  orderAllQty?: boolean;
  freeze_reason?: string | null;
  /** A reward: it keeps its `quantity`, and its line is published instead of added. */
  isLoyalty?: boolean;
  quantity?: Numeric;
}

/** The copy of a product that collects answers and modifiers on its way to becoming a line. */
export interface WorkingItem extends ProductTile {
  quantity: number;
  devideBy: number;
  modifier: ModifierLine[];
  /** Seat. */
  pax?: number;
  totalprice?: number;
}

/** What the menu side shows; one record for the life of the application, changed in place. */
export interface MenuScreen {
  menugroup: MenuTab[];
  submenugroup: MenuTab[];
  products: ProductTile[];
  orderType: number;
  receiptType: number;
}

/** What modifiers are chosen for: a line of the order, or an item that is about to become one. */
export interface ModifierParent {
  productunkid: Id;
  modifier?: ModifierLine[];
  quantity?: Numeric;
  devideBy?: number;
}

export interface ModifierGroupEntry {
  id: Id;
  value: string;
  isforcemodifier: Flag;
  active_time_from?: string;
  active_time_to?: string;
}

/** A modifier on offer, with the marks that its tile shows. A copy that the caller may change. */
export interface ModifierChoice extends ModifierItemRecord {
  ordered: boolean;
  display_price: Numeric;
  isfreeze?: Flag;
  freezeReason?: string | null;
}
