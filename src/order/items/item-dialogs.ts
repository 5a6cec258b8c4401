import type { Id, Numeric } from '../../core/records/values.ts';
import type { ModifierLine, OrderHeader, OrderItemLine } from '../engine/order-record.ts';
import type { ItemRuleResult } from './item-order-rules.ts';
import type { ProductTile, WorkingItem } from './item-records.ts';

export interface ItemWizardParams {
  item: WorkingItem;
  checkPoint: ItemRuleResult;
  /** Guests at the table. */
  pax: number;
  /** For an item without a course: that of the sub-group that it stands in, to be preselected. */
  subGroupCourse?: Id;
}

/** What is missing or empty leaves the item's own value. */
export interface ItemWizardAnswers {
  product_name?: string;
  alternate_name?: string;
  alternate_name_print?: string;
  courseunkid?: Id;
  seat?: Numeric;
  price?: Numeric;
  quantity?: Numeric;
}

export interface ItemWizardResult {
  action: 'punched';
  /** Missing when the wizard was closed before its last step. */
  data?: ItemWizardAnswers;
}

export interface ItemGroupParams {
  title: string;
  /** Copies of the members on offer. The dialog marks them in place, and the chosen one is ordered as marked. */
  data: ProductTile[];
  orderType: number;
}

export interface ModifierDialogParams {
  /** The dialog works on this very record. */
  parentItem: WorkingItem | OrderItemLine;
  guestdata: OrderHeader;
  /** True for a new line: only the forced groups are offered. */
  add: boolean;
}

export interface ModifierDialogResult {
  action: 'save' | 'close';
  data: ModifierLine[];
}

/**
 * The order screen's dialogs that adding an item may need; the pages provide them. As with every modal,
 * a promise rejects without a reason when its dialog is dismissed.
 */
export abstract class ItemDialogs {
  /** Asks for name, course, seat, price and quantity, as far as `checkPoint` names them. */
  abstract openItemWizard(params: ItemWizardParams): Promise<ItemWizardResult>;
  /** Resolves with the tapped member. */
  abstract openItemGroup(params: ItemGroupParams): Promise<ProductTile>;
  abstract openModifiers(params: ModifierDialogParams): Promise<ModifierDialogResult>;
}
