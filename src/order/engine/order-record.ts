/**
 * The order record and its lines: plain data, the same on screen, in the local database and on the server.
 *
 * Ids are text; prices, quantities and markers are numbers. The back office may send any of them as text
 * or number, so every order that comes from outside passes `readOrder` (read-order.ts) once.
 */
import type { OrderDiscountLine, OrderItemLine } from './item-lines.ts';

// Item, modifier and discount lines.
export type * from './item-lines.ts';

/** An amount that travels as text with 4 places but may be a number: read it with `num`. */
export type Amount = number | string;
/** A configured switch, "0"/"1" or 0/1 as the master data has it: read it with `isOn`. */
export type Flag = number | string;
export type Bit = 0 | 1;
/** 0 unchanged since built or loaded, 1 changed, -1 voided since the last save. */
export type ChangeMarker = -1 | 0 | 1;

export const VoidKind = {
  normal: 0,
  voidItem: 1,
  voidOrder: 2,
  wastageItem: 3,
  wastageOrder: 4,
  failOnlinePayment: 6,
} as const;
export type VoidKind = (typeof VoidKind)[keyof typeof VoidKind];

export const ORDER_TYPE_NAMES = {
  1: 'DINEIN',
  2: 'TAKEAWAY',
  3: 'ROOMSERVICE',
  4: 'DELIVERY',
  5: 'NOCHARGE',
} as const;
export type OrderTypeName = (typeof ORDER_TYPE_NAMES)[keyof typeof ORDER_TYPE_NAMES];

/** The values of `ispromodiscount`. */
export const DiscountKind = {
  ordinary: 0,
  /** Lowers the unit price before taxes; the price stays lowered. */
  lowersPrice: 1,
  /** Lowers the price for the taxes, but the line shows the full price and the discount. */
  shownAsDiscount: 2,
} as const;

/** How the order side groups its lines, and so which lines merge. */
export const ReceiptType = { bySeatAndCourse: 0, bySeat: 1, plain: 2, byCourse: 3 } as const;

export interface OrderRecord {
  guestdata: OrderHeader;
  /** In the order in which the items were taken. */
  orderdata: OrderItemLine[];
  discountdata: OrderDiscountLine[];
  extrachargedata: ExtraChargeLine[];
  paymentdata: PaymentLine[];
  tipdata: TipLine[];
  /** At most one line, made by the first total calculation. */
  roundoff: RoundOffLine[];
  /** Header of the order that a split replaced (an empty list on a new order); never sent. */
  deleteguestdata?: OrderHeader | OrderHeader[];
  /** The back office's; sent back unchanged. */
  trandata?: unknown[];
  /** Set by the save road, and sent. */
  menuitemstockisactive?: boolean | Flag;
  /** On the device only: changed since the back office last confirmed it. Set by the local database. */
  unsynced?: boolean;
  /** On the device only: the `draft` that this copy was stored from. */
  edition?: number;
  /** In memory only: names the changes of one screen, from its first attempt to save them. */
  draft?: number;
  /**
   * On the device only: the version that was sent last, until the back office's copy has been read.
   * `cutOff`: its lines, where the screen still has the changes because nobody has heard the answer.
   * `headers`: its header in each of these attempts.
   * `quantities`: those that have been sent of each line, by its `hash_code`.
   * `heard`: how many the kitchen has heard of, by the ids of lines that were held here and fired elsewhere, or reversed.
   */
  pushed?: {
    updated_at: string;
    accepted?: boolean;
    cutOff?: OrderItemLine[];
    headers?: OrderHeader[];
    quantities?: Record<number, number[]>;
    heard?: Record<string, number>;
  };
  /** In memory only, on an order as it was sold: the tax office is to void that sale. */
  isVoidRequest?: boolean;
  /** On the device only: a hotel that keeps the accounts has to hear of its payments. */
  ispmsactive?: boolean;
  /** In memory only: the items that a contactless guest added. */
  neworderdata?: OrderItemLine[];
}

/** An order with nothing on it. */
export function blankOrder(guestdata: OrderHeader): OrderRecord {
  return {
    guestdata,
    orderdata: [],
    discountdata: [],
    extrachargedata: [],
    paymentdata: [],
    tipdata: [],
    deleteguestdata: [],
    roundoff: [],
  };
}

/** The header's `updated` of an order that a split or merge has used up. */
export const ABSORBED = -1;

export interface OrderHeader {
  /** The back office's key; missing until the first save. */
  foliounkid?: string;
  /** The device's key of the order. */
  guestunkid: string;
  /** Guest name. */
  fname: string;
  email: string;
  phone: string;
  remarks: string;
  notificationtypeunkid: string | null;
  notification_icon: string;
  servername: string;
  servercode: string;
  tableunkid: string | null;
  waiterunkid: string;
  table_name: string;
  /** "1": the back office gives the order number. */
  manageordno: string;
  address: string;
  zipcode: string;
  city: string;
  /** The guest's tax registration number. */
  gstin_number: string;
  mobile: string;
  businesssourceunkid: string;
  ref_no: string;
  ordertype: OrderTypeName;
  /** Working date-time, YYYY-MM-DD HH:MM:SS. */
  time: string;
  /** On the device only: the days for which it has waited too long to be saved. An attempt may lie there. */
  earlierDays?: string[];
  /** 0 unchanged, 1 guest or type data changed, 2 only lines, payments or counters, -1 absorbed. */
  updated: ChangeMarker | 2;
  isvoid: number;
  issplited: boolean | Flag;
  lock: boolean;
  outletunkid: string;
  /** Who created the order. */
  userunkid: string;
  terminalunkid: string;
  /** The number of `ordertype`, 1 to 5. */
  type: number;
  seasonmasterunkid: string | null;
  contractunkid: string;
  display_order_no: string;
  /** Guests at the table. */
  pax: number;
  /** UTC date-time of the last change. */
  updated_at: string;
  /** Master folio, room, guest, arrival, departure, room type, rate type, reservation, joined by "|". */
  roominfo: string;
  /** The hotel chosen for room service. */
  linkpaymentmasterid: string;
  masterfolio: string;
  linkmasterunkid: string;
  /** 1 until the first save. */
  isNewOrder: Bit;
  room_no: string;
  nochargeaccount: string;
  regno1: string;
  regno2: string;
  regno3: string;
  receipt_print_counter: number;
  guestcheck_print_counter: number;
  /** Minutes. */
  expected_delivery_time: number;
  /** The platform on which the order was taken. */
  orderSource: string;
  hash_code: number;
  /** Local date-time of the last change. */
  modified_datetime: string;
  /** 1 asks for a receipt number at this save. */
  generateReceiptNo: Bit;
  sync_attempt: number;

  /** A new order has been given its key and number, at the first attempt to save it. */
  sendForSync?: boolean;
  modifiedby?: string;
  /** 1 once an unsaved line has been removed. */
  isItemVoid?: Bit;
  /** What was taken off before any save: nobody else has heard of it. */
  takenOff?: { product_name: string; quantity: number }[];
  receiptno?: string;
  status?: string | number;
  /** Void reason. */
  reasonunkid?: string;
  /** 1 once the order information form has changed a running order. */
  update?: Bit;
  contactupdated?: Bit;
  ordertypechanged?: Bit;
  room_details?: unknown;
  contactless?: ContactlessData;
  /** The way of paying that a contactless guest chose. */
  hcyPaymenttypeunkid?: string;
  /** Loyalty card. */
  plumo?: { updated: Flag; card_no: string };
  plumocardno?: string;
  /** Reference of a marketplace order. */
  morvel_ref_id?: string;
  /** Added to a split, merge or transfer by its sender. */
  operation_name?: string;
  /** For printing only. */
  transferMessage?: string;
  printedby?: string;
  /** The tax office's answer: a fiscal printer's is text, the portal's a record. */
  FISCAL?: unknown;
}

export interface ContactlessData {
  iscontactless?: Flag;
  device_UUID?: string;
  cldorderqueueunkid?: string;
  contactless_url?: string;
}

/** What every stored part of an order carries. */
export interface StoredPart {
  /** The back office's id; missing until it has stored the part. */
  foliodetailunkid?: string;
  foliounkid?: string;
  /** Change code; the back office knows a part without id by it. */
  hash_code: number;
}

export interface Voidable {
  void: VoidKind;
  voidtime?: string;
  voiduserunkid?: string;
  /** Id of the void reason. */
  reason?: string;
}

/** One tax of a tax group, as far as the arithmetic needs it. */
export interface TaxRate {
  taxunkid: string;
  /** Percent, or amount per unit. */
  tax_rate: Amount;
  /** "0" percentage, else fixed per unit. */
  tax_type: Flag;
  /** "0": taxed on the undiscounted amount. */
  apply_after_discount?: Flag;
  /** Comma-separated `taxunkid`s whose amounts are added to the base. */
  apply_after_tax?: string | null;
  taxgroupdetailunkid?: string;
  taxgroupunkid?: string;
  tax_name?: string;
  can_exempt?: Flag;
  linkmasterunkid?: string | null;
}

export interface TaxLine extends TaxRate, StoredPart {
  /** The order's share, text with 4 places; on an exempt line, the tax it would have had. */
  taxTotal: string;
  taxableAmount: Amount;
  isexempt: Bit;
  void?: VoidKind;
  time?: string;
  updated: ChangeMarker;
  modifiedBy?: string;
}

/** An extra charge as configured. */
export interface ChargeRate {
  extrachargeunkid: string;
  chargename: string;
  /** 1 percentage, else fixed. */
  extrachargetype: Flag;
  /** Percent, or the fixed amount when there is no `rate`. */
  extrachargepercent?: Amount | null;
  rate?: Amount | null;
  /** Percent of: 1 the running total, 2 the base less item discounts, else the base total. */
  applyon?: Flag | null;
  taxgroupunkid?: string | null;
  israteinclusive?: Flag;
  shortcode?: string | null;
  description?: string | null;
  linkmasterunkid?: string | null;
  sysdefined?: Flag;
}

/** An extra charge of the order, or the surcharge of a payment. */
export interface ExtraChargeLine extends ChargeRate, StoredPart, Voidable {
  /** Before taxes. */
  rate: number;
  /** With taxes. */
  total: number;
  tax: TaxLine[];
  time: string;
  /** -1 when built. */
  isnew?: number;
  userunkid: string;
  updated: ChangeMarker;
}

export interface TipLine extends StoredPart, Voidable {
  amount: number;
  time: string;
  userunkid: string;
  itemno: string;
  updated?: ChangeMarker;
}

export interface GatewayResponse {
  cmnpgtransactionid?: string;
  paymentgatewayname?: string;
  message?: string;
  /** The card processor's own id. */
  pgtransactionid?: string;
}

export interface PaymentLine extends StoredPart, Voidable {
  /** In the base currency. */
  amount: number;
  /** In the tender currency. */
  exchangeamount?: Amount;
  currencyunkid?: string;
  exchangerate1?: Amount;
  exchangerate2?: Amount;
  /** "0.0000", or what was tendered above the amount due. Not the order's balance. */
  baldue?: Amount;
  /** Surcharges. */
  extracharge: ExtraChargeLine[];
  paymenttypeunkid?: string;
  paymentmethod: string;
  /** The kind: "cash", "Credit", "Posting", "ExternalPosting", "CITYLEDGER" ... */
  paymenttype: string;
  type: string;
  /** Method, reference and remark joined by "|"; hotel postings append their fields. */
  description: string;
  paymentremarks?: string;
  /** City ledger or no-charge account. */
  cfaccountunkid?: string;
  linkmasterunkid?: string | null;
  time?: string;
  displaydate?: string;
  displaytime?: string;
  voiddisplaydate?: string;
  voiddisplaytime?: string;
  reasonunkid?: string;
  userunkid: string;
  updated: ChangeMarker;
  /** 0 when taken while the order is open, 1 after an offline save. Ask `payment-facts.ts`. */
  add?: Bit;
  /** Voided while the order is open. Ask `payment-facts.ts`. */
  currentvoidpayment?: boolean;
  /** The payment type's configuration, JSON text. */
  jsondata?: string | null;
  pgconfig?: unknown;
  /** The back office's record of the gateway's answer, on a card payment that a gateway took. */
  pg_response?: GatewayResponse | string | null;
  response_datetime?: string;
  /** On a voided gateway payment: the request with which the back office refunds it. */
  pg_void?: object;
  /** On a pending gateway payment; it comes back with the verdict. */
  settleOrderWithPrint?: boolean;
  /** Of the tender currency, added by the back office. */
  sign?: string;
  currencyname?: string;
  /** Card terminal data. */
  airpaypos?: unknown;
  cardprocessing?: Flag;
  openCashDrawer?: boolean | Flag;
  isloyalty?: Flag;
  is_plumo?: Flag;
  trandetail?: string;
  tip?: Amount;
  countryunkid?: string;
  account_code?: string;
  shortcode?: string;
  /** Of the city ledger account. */
  credit_limit?: Amount;
  email?: string;
  mobile?: string;
  name?: string;
  saluation?: string;
  /** Always empty: a PIN is never stored in an order. */
  userpin?: string;
}

export interface RoundOffLine extends StoredPart {
  /** Rounded less unrounded total, text with 4 places. */
  amount: string;
  /** The rule, kept for the order's life: "+N" up, "-N" down, "N" nearest, to steps of 1/N. */
  description?: string | null;
  time: string;
  void: VoidKind;
  userunkid: string;
  itemno: string;
  updated: ChangeMarker;
}

/** The sums of an order as it is stored (`findOrderTotal`). */
export interface StoredTotals {
  basepriceTotal: number;
  taxTotal: number;
  roundoffTotal: number;
  totalPaid: number;
  totalTip: number;
  totalExtracharge: number;
  finalTotal: number;
  baldue: number;
}

/** The result of a full calculation (`calculateOrderAmount`). */
export interface OrderTotals extends StoredTotals {
  /** Order discounts. */
  totalDiscount: number;
  totalItemDiscount: number;
  totalPromoDiscount: number;
  /** What rounding to the currency's digits added, beside `roundoffTotal`. */
  hiddenRoundOff: number;
  /** The surcharge of the payment being entered, or an empty record. */
  surChargeData: Partial<ExtraChargeLine>;
}
