import type { ActiveTime } from './menu-records.ts';
import type { Flag, Id, JsonText, Numeric } from './values.ts';

export interface Course {
  courseunkid: Id;
  course_name: string;
}

export interface DiscountDefinition extends ActiveTime {
  discountunkid: Id;
  discount_name: string;
  discount_ref_name?: string;
  /** "1" a percentage, anything else a fixed amount. */
  discount_type: Numeric;
  value: Numeric;
  /** 0 ordinary, 1 a promotion that lowers the price, 2 a promotion shown as a discount. */
  ispromodiscount: Numeric;
  /** 1 the order, 2 an item, 4 an item alone or in a selection. */
  apply_on: Numeric;
  /** Order discounts: "1" on the running total, anything else on the base total. */
  discount_apply_on?: Numeric;
  /** Names the order types in which it is not offered. */
  inorder_type?: string;
  isactive: Flag;
  /** The value is typed, up to `maximum_value`. */
  opendiscount?: Flag;
  maximum_value?: Numeric;
  /** A remark must be entered. */
  isremarkable?: Flag;
  istaxexempted?: Flag;
  /** A fixed amount that is spread over a selection of lines. */
  isprorate_amount?: Flag;
  /** Discounts for a selection: comma-separated ids of the only categories that take it. */
  discount_category_ids?: string;
  linkmasterunkid?: Id;
  sysdefined?: Flag;
  calculateon?: Numeric;
}

/** A way of paying: `effectsOf` says what it sets in motion. */
export interface PaymentTypeRecord {
  paymenttypeunkid: Id;
  /** The name shown. */
  paymentmethod: string;
  /** "Cash", "Bank", "CITYLEDGER", "Posting", "ExternalPosting" ... */
  paymenttype: string;
  /** By this, the outlet's default tender and the drawer know it. */
  linkmasterunkid: Id;
  description?: string;
  shortcode?: string;
  account_code?: string;
  /** Whether a reference and a remark are asked for, and whether they are required. */
  reference?: Flag;
  remark?: Flag;
  mandatoryreference?: Flag;
  mandatoryremark?: Flag;
  /** The surcharge on this way of paying. */
  extrachargeunkid?: Id;
  /** "1" fixed, "0" a percentage: the other way round than on an extra charge. */
  extrachargetype?: Numeric;
  extrachargepercent?: Numeric;
  /** A gateway takes the card, if there are parameters for one. */
  cardprocessing?: Flag;
  /** The gateway's or the hotel's parameters. */
  jsondata?: JsonText;
  shouldopencashdrawer?: Flag;
  // Only sent along with each payment
  airpaypos?: unknown;
  pgconfig?: JsonText;
  openCashDrawer?: Flag;
  isloyalty?: Flag;
}

export interface UserRow {
  userno: Id;
  name: string;
  waiterunkid?: Id | null;
}

/** An amount converts as `exchangerate1` × amount ÷ `exchangerate2`. */
export interface Currency {
  currencyunkid: Id;
  sign: string;
  /** 1 before the amount, 2 after it. */
  signplacement: Numeric;
  digitsafterdecimal: Numeric;
  exchangerate1: Numeric;
  exchangerate2: Numeric;
  isbasecurrency: Flag;
  denominations?: string;
}

export interface Reason {
  reasonunkid: Id;
  reason_name: string;
  /** A `ReasonType`. */
  sysreasontypeunkid: Numeric;
}

export interface TaxDefinition {
  taxunkid: Id;
  tax_name: string;
  /** Percent, or an amount per unit. */
  tax_rate: Numeric;
  /** "0" a percentage, anything else a fixed amount per unit. */
  tax_type: Numeric;
  /** "0": taxes the undiscounted amount. */
  apply_after_discount: Flag;
  /** Comma-separated ids of the taxes whose amounts join this one's base. */
  apply_after_tax: string;
  taxgroupdetailunkid: Id;
  taxgroupunkid: Id;
  can_exempt: Flag;
  linkmasterunkid: Id;
}

export interface TaxGroup {
  taxgroupunkid: Id;
  tax_name?: string;
  isactive?: Flag;
  taxlist: TaxDefinition[];
}

export interface ExtraCharge {
  extrachargeunkid: Id;
  chargename: string;
  shortcode?: string;
  description?: string;
  /** 1 a percentage, anything else a fixed amount. */
  extrachargetype: Numeric;
  /** The percentage; the fixed amount when there is no `rate`. */
  extrachargepercent: Numeric;
  rate?: Numeric;
  /** Percentages: 1 of the running total, 2 of the base total less item discounts, else of the base total. */
  applyon?: Numeric;
  taxgroupunkid?: Id;
  israteinclusive?: Flag;
  linkmasterunkid?: Id;
  sysdefined?: Flag;
}

export interface FrozenItem {
  product_type: 'ITEM' | 'ITEMGROUP';
  unkid: Id;
  freeze_reason: string | null;
}

export interface MenuStock {
  outletunkid: Id;
  productunkid: Id;
  product_stock: Numeric;
}

export interface Waiter {
  waiterunkid: Id;
  waiter_name: string;
  waiter_code?: string;
  color?: string;
}

/** A printer, cash drawer, display or the like of a terminal. */
export interface PeripheralDevice {
  devicetype: string;
  deviceip?: string;
  [setting: string]: unknown;
}

export interface TableNotificationType {
  notificationtypeunkid: Id;
  notification_name: string;
  notification_icon: string;
}

export interface FloorTable {
  tableunkid: Id;
  table_name: string;
  floorunkid: Id;
  capacity?: Numeric;
  waiterunkid?: Id;
  color?: string;
}

export interface Floor {
  floorunkid: Id;
  floor_name: string;
  tablelist: FloorTable[];
}

/** A city-ledger or no-charge account. */
export interface LedgerAccount {
  cfaccountunkid: Id;
  business_name: string;
  /** The contact. */
  name: string;
  /** Empty: none. */
  userpin?: string;
  /** Empty: no limit. */
  credit_limit?: Numeric;
  /** Empty or "NOLIMIT", "ONORDER", "DAILY", "MONTHLY". */
  creditlimit_type?: string;
  email?: string;
  mobile?: string;
  saluation?: string;
  linkmasterunkid?: Id;
  account_code?: string;
  shortcode?: string;
}

/** A happy hour. */
export interface Season {
  seasonunkid?: Id;
  season_name: string;
  /** "YYYY-MM-DD" or empty. */
  startdate: string;
  enddate: string;
  /** Weekday bits of the days on which the season does NOT apply. */
  activedays: Numeric;
  /** "HH:MM". */
  starttime: string;
  endtime: string;
}

export interface RatePlan {
  priceunkid: Numeric;
  pricename: string;
}

export interface BusinessSource {
  businesssourceunkid: Id;
  business_name: string;
  isactive?: Flag;
  /** The rate plan of its orders. */
  menupriceunkid?: Id;
}

export interface MessageTemplate {
  eventname: string;
  /** "SMS", "EMAIL" or "WHATSAPP". */
  notificationthrough: string;
  outletunkid: Id;
  messagebody?: string | null;
}

export interface SupportRecorder {
  islogrocketon?: Flag | boolean;
  appid?: string;
}

export interface OrderColumn {
  /** The field of the order list row. */
  id: string;
  langkey: string;
  value: string;
  selected: boolean;
  size: { value: number; checked: boolean }[];
  /** Percent of the row; 0 while not shown. */
  width: number;
}

export interface OrderColumnLayout {
  /** Empty for the tab of all types, else the order type code. */
  order_type: string;
  custom_column: OrderColumn[];
}

export interface InventoryItem {
  itemmasterunkid: Id;
  name: string;
  /** "INTERMEDIATE" for what is produced here. */
  item_type: string;
  /** Comma lists that run side by side: unit ids, base units in one of each, "1" while in use, wastage. */
  units: string;
  c_factor: string;
  isactive: string;
  wastage?: Numeric;
  base_unitunkid: Id;
  /** New lines start in this unit, at `purchaserate`. */
  unitunkid: Id;
  purchaserate: Numeric;
  taxgroupunkid: Id;
  /** The usual vendor. */
  supplierunkid?: Id;
}

export interface InventoryUnit {
  unitunkid: Id;
  unit_name: string;
}
