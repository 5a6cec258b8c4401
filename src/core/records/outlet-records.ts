import type { Flag, Id, JsonText, Numeric } from './values.ts';

/** An order type as the outlet's and the terminal's settings name it. */
export type OrderTypeKey = 'dinein' | 'takeaway' | 'roomservice' | 'delivery' | 'nocharge';
export type OutletType = 'OUTLET' | 'STORE' | 'BOTH';

export interface GeneralConfig {
  /** Somebody closes each day; otherwise it ends at midnight. */
  activatedayclose?: Flag;
  /** "YYYY-MM-DD", perhaps followed by a time. */
  workingdate?: string;
  /** Together with `activatedayclose`: transactions are dated on `workingdate`, otherwise on the device's date. */
  workingtrandate?: Flag;
  /** The back office's date at the sign-in, perhaps followed by the time. */
  systemdate?: string;
  /** Whoever signs in is reminded of a day that is still open after its hours. */
  notifydayclose?: Flag;
  /** Until when a day may stay open, "HH:MM": an hour before noon is the next morning's. Empty: midnight. */
  notifyafterhours?: string;
}

/**
 * What can be asked about the guest; each has a switch to show it and one to require it. `paxwise` is the number of
 * guests, `gstin_number` the tax number and `partytype` the occasion.
 */
export type GuestField =
  | 'waiter'
  | 'guestname'
  | 'emailinfo'
  | 'phoneinfo'
  | 'mobile'
  | 'gstin_number'
  | 'zipcode'
  | 'city'
  | 'address'
  | 'remark'
  | 'businesssource'
  | 'referenceno'
  | 'partytype'
  | 'paxwise';

export interface OrderTypeConfig extends Partial<Record<GuestField | `mandatory${GuestField}`, Flag>> {
  /** Missing counts as on. */
  isactivated?: Flag | null;
  /** Dine-in: lines are grouped by seat, by course. */
  paxlist?: Flag | null;
  courselist?: Flag | null;
  /** Dine-in: the kitchen gets a ticket when an order, or some of its items, move to another table. */
  printordertransfer?: Flag | null;
  printitemtransfer?: Flag | null;
  /** Dine-in and take-away: the questions about the guest wait until he pays. */
  guestinfoonsettlement?: Flag;
  /** "4": cash is the default tender, anything else a bank tender. */
  paymenttype?: Numeric;
  /** The default tender, as a payment type's `linkmasterunkid`. Empty: none, and no quick pay. */
  paymentmethod?: Id;
  /** Comma-separated ids of the charges that every new order gets. */
  extrachargeunkid?: string;
  /** The only tenders: {`Cash`, `Bank`, `Posting`, `ExternalPosting`}, each comma-separated payment type ids. */
  paymenttypeunkid?: JsonText;
  /** City-ledger accounts are offered; where no tenders are named, they alone. */
  credit?: Flag;
  /** No charge: the dishes cost nothing. Otherwise they have their prices, and the account bears them. */
  isitempricezero?: Flag;
  /** Delivery: a status that is taken back sends the guest the message of the one before. */
  notifyforundoaction?: Flag;
  /** Delivery: what is printed when a marketplace's order is accepted. */
  online_printkotonconfirm?: Flag;
  online_printreceiptonconfirm?: Flag;
}

export interface OtherConfig {
  /** Lists and reports leave out the orders that a split or merge has used up. */
  exclude_voided_by_splitormerge?: Flag;
  /** Guests may order from their phones. */
  activateguestorderingmode?: Flag;
  /** A terminal accepts what they order; otherwise the back office does. */
  orderconfirmusingterminal?: Flag;
  /** Whoever closes an order without saving its changes gives a reason. */
  askreasoncancelorder?: Flag;
  /** An order's lines show prices before tax; otherwise with it. */
  shownetamt?: Flag;
  /** The loyalty provider, whose `LoyaltySetting` is beside it as JSON; empty: none. */
  third_party_loyalty_name?: string;
  [loyaltySetting: `${string}_loyalty_setting`]: unknown;
  /** Goods are received only for approved purchase orders. */
  askforapprovepo?: Flag;
  /** Purchase orders take the prices of the vendor's list, where it has them. */
  fetchpricepo?: Flag;
  /** Where no list has a price, new lines in the stock room take the last purchase's; otherwise the item's own. */
  uselastpurchaserate?: Flag;
  /** A count of the stock is processed only once it is approved. */
  askforapprove?: Flag;
  /** At which rate ingredients are valued, as an id of `RATE_METHODS`; any other value: the last purchase's. */
  useingredientrateinmfg?: Numeric;
  /** What another outlet sends here counts as received at once. */
  autoreceive?: Flag;
  /** What this outlet has asked for is complete with the first transfer; otherwise the sender is asked. */
  autocompleteindent?: Flag;
  /** For receipts: its path on the image server. */
  outletLogo?: string;
}

/** A missing order type is not offered. */
export interface OutletConfig extends Partial<Record<OrderTypeKey, OrderTypeConfig>> {
  general?: GeneralConfig;
  /** Print templates of the inventory documents. */
  printing?: Record<`${string}_templateunkid`, Id>;
  other?: OtherConfig;
}

/** Printed on bills and copied into new orders. */
export interface RegistrationNumbers {
  regno1?: string;
  regno2?: string;
  regno3?: string;
}

/** What the session takes over from its outlet's row under the same names. */
interface OutletFields extends RegistrationNumbers {
  outletunkid: Id;
  outlettype: OutletType;
  menuunkid?: Id;
  /** The back office gives the order numbers; otherwise each device has a row of its own. */
  manageordno?: Flag;
  /** The outlet's id in the online-order hub; empty: none. */
  morvel_ref_id?: string;
  /** `RatePlanRules`. */
  rateplanconfig?: JsonText;
  /** Devices, too, take its numbers while they can reach it; otherwise only the web does. */
  centralizedorderno?: Flag;
  /** The terminal that prints for the outlet; empty: none. */
  cloudserver_terminalunkid?: Id;
  /** Where each outlet decides on it: the device itself is the terminal, with printers of its own. */
  outlet_peripheral_enable?: Flag;
  /** The stock of dishes is counted, and shown on their tiles. */
  menuiteminventoryisactive?: Flag;
}

export interface OutletRow extends OutletFields {
  outlet_name: string;
  outletconfiglist: OutletConfig;
  cloudserver_terminal_name?: string;
  /** Nobody is offered it. */
  isdisabled?: Flag | null;
  /** Comma-separated terminal ids; empty: every terminal. */
  mapped_terminals?: string | null;
  email?: string;
  mobile?: string;
  address?: string;
}

export interface TerminalRow extends RegistrationNumbers {
  terminalunkid: Id;
  terminal_name: string;
  /** On: made for one device in peripheral mode. */
  isNew?: Flag;
  /** A list of its `PeripheralDevice`s, and one entry with the `displaySetting` of the order screen's menu. */
  jsondata?: JsonText;
  /** A list whose first record holds the `TerminalPrintSettings`. */
  commonsetting?: JsonText;
}

/** When a bill is printed unasked. `printguestcheck`: one that is still due is a guest check, and no receipt. */
type PrintMoment = 'printonsave' | 'printguestcheck' | 'printonsettle' | 'printonvoid';
export type PrintSwitches = Partial<Record<`${PrintMoment}_${OrderTypeKey}`, Flag | boolean>>;

export interface TerminalPrintSettings extends PrintSwitches {
  /** The logo's file on a desktop terminal, for printers that print pictures. */
  logo_path?: string;
}

/** The reply with the outlets and terminals that a user may choose from. */
export interface UsersOutlets {
  outlet: OutletRow[];
  terminal: TerminalRow[];
  alloutlet: OutletRow[];
  /** Comma-separated kinds of the active hotel interfaces: "VIEWPOINT", "HALCYON", "GUESTLINE". */
  interface: string;
}

/** The session's outlet and terminal. */
export interface TerminalConfig extends OutletFields {
  terminalunkid: Id;
  terminal_name: string;
  outletname: string;
  outletconfig: OutletConfig;
}

/**
 * In order of priority; `rate` "0" stands for base prices. Without a `season` a rule always holds, and without a
 * `floor` (dine-in only) on each of them.
 */
export type RatePlanRules = Partial<Record<OrderTypeKey, { rate: Id; season?: Id; floor?: Id }[]>>;

export type ActiveOrderTypes = Record<OrderTypeKey, boolean>;

/** A `ReceiptType` for each order type. */
export interface ReceiptTypes {
  DineinReceipt: number;
  TakeawayReceipt: number;
  RoomserviceReceipt: number;
}

/** The rate plans that the user has put in place of the outlet's own; empty: none. */
export interface RatePlanOverride extends Record<`${OrderTypeKey}rateplan`, Numeric> {
  rememberForSession: boolean;
  forAllOrderType: boolean;
}

export interface OutletChoice {
  outletunkid: Id;
  terminalunkid: Id;
  /** "ordersummary", or the module of a hand-over: "INVENTORY", "REPORT". */
  redirect: string;
}

/** What the front data were asked for with. */
export interface TakeAwayMode {
  userunkid: Id;
  sysdefined: Flag;
  outletunkid: Id;
  terminalunkid: Id;
  companyunkid: Id;
}
