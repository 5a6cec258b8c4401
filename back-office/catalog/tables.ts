import type * as Master from '../../src/core/records/master-data.ts';
import type {
  ActiveTime,
  MenuProduct,
  ModifierGroupRecord,
  ModifierItemRecord,
  ProductModifierRule,
  ProductPrice,
} from '../../src/core/records/menu-records.ts';
import { table } from '../core/store.ts';

export interface MenuEntry {
  menutranunkid: string;
  productunkid: string;
}

/** An item, a modifier or an item group, with its base price. */
export interface Product extends Omit<MenuProduct, 'menutranunkid' | 'sortkey' | 'products'> {
  /** Of an item group. */
  members?: MenuEntry[];
  /** By modifier group id. */
  modifiers?: Record<string, ProductModifierRule>;
}

/** What a rate plan changes about a product. */
export interface Price extends ProductPrice {
  productpriceunkid: string;
  menupriceunkid: string;
  productunkid: string;
}

export type ModifierEntry = Pick<ModifierItemRecord, 'modifieritemtranunkid' | 'productunkid'> &
  Partial<ModifierItemRecord>;

export interface ModifierGroup extends Omit<ModifierGroupRecord, 'products'> {
  /** Each is laid over its product. */
  entries: ModifierEntry[];
}

export interface SubGroup extends ActiveTime {
  menusubgroupunkid: string;
  menusubgroup_name: string;
  alternate_name?: string;
  courseunkid?: string;
  entries: MenuEntry[];
}

export interface Group {
  menugroupunkid: string;
  menugroup_name: string;
  alternate_name?: string;
  subgroups: SubGroup[];
}

export interface Menu {
  menuunkid: string;
  name: string;
  groups: Group[];
}

interface Named {
  id: string;
  name: string;
}

type OfOutlet<Row> = Row & { id: string; outletunkid: string };

export const products = table<Product, 'productunkid'>('product', 'productunkid', ['SKU']);
export const prices = table<Price, 'productpriceunkid'>('price', 'productpriceunkid', ['productunkid']);
export const modifierGroups = table<ModifierGroup, 'modifiergroupunkid'>(
  'modifier_group',
  'modifiergroupunkid',
);
export const menus = table<Menu, 'menuunkid'>('menu', 'menuunkid');
export const frozenItems = table<OfOutlet<Master.FrozenItem>, 'id'>('frozen', 'id', ['outletunkid']);
export const menuStock = table<OfOutlet<Master.MenuStock>, 'id'>('menu_stock', 'id', ['productunkid']);

export const categories = table<Named, 'id'>('category', 'id');
export const subcategories = table<Named, 'id'>('subcategory', 'id');
export const courses = table<Master.Course, 'courseunkid'>('course', 'courseunkid');
export const taxGroups = table<Master.TaxGroup, 'taxgroupunkid'>('tax_group', 'taxgroupunkid');
export const discounts = table<Master.DiscountDefinition, 'discountunkid'>('discount', 'discountunkid');
export const extraCharges = table<Master.ExtraCharge, 'extrachargeunkid'>('extra_charge', 'extrachargeunkid');
export const paymentTypes = table<Master.PaymentTypeRecord, 'paymenttypeunkid'>(
  'payment_type',
  'paymenttypeunkid',
);
export const currencies = table<Master.Currency, 'currencyunkid'>('currency', 'currencyunkid');
export const reasons = table<Master.Reason, 'reasonunkid'>('reason', 'reasonunkid');
export const ratePlans = table<Master.RatePlan, 'priceunkid'>('rate_plan', 'priceunkid');
export const seasons = table<Required<Master.Season>, 'seasonunkid'>('season', 'seasonunkid');
export const businessSources = table<Master.BusinessSource, 'businesssourceunkid'>(
  'business_source',
  'businesssourceunkid',
);
export const notificationTypes = table<Master.TableNotificationType, 'notificationtypeunkid'>(
  'notification_type',
  'notificationtypeunkid',
);
export const messageTemplates = table<OfOutlet<Master.MessageTemplate>, 'id'>('message_template', 'id');
