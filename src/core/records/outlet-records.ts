import type { Flag, Id, JsonText, Numeric } from './values.ts';

/** An order type as the outlet's and the terminal's settings name it. */
export type OrderTypeKey = 'dinein' | 'takeaway' | 'roomservice' | 'delivery' | 'nocharge';
export type OutletType = 'OUTLET' | 'STORE' | 'BOTH';

export interface GeneralConfig {
  activatedayclose?: Flag;
  /** "YYYY-MM-DD", perhaps followed by a time. */
  workingdate?: string;
  /** Together with `activatedayclose`: transactions are dated on `workingdate`. */
  workingtrandate?: Flag;
  systemdate?: string;
  notifydayclose?: Flag;
  /** "HH:MM". */
  notifyafterhours?: string;
}

/** What can be asked about the guest; each has a switch to show it and one to require it. */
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
  guestinfoonsettlement?: Flag;
  /** "4": cash is the default tender, anything else a bank tender. */
  paymenttype?: Numeric;
  /** The default tender, as a payment type's `linkmasterunkid`. */
  paymentmethod?: Id;
  /** Comma-separated ids of the charges that every new order gets. */
  extrachargeunkid?: string;
  /** The only tenders: {`Cash`, `Bank`, `Posting`, `ExternalPosting`}, each comma-separated payment type ids. */
  paymenttypeunkid?: JsonText;
  /** City-ledger accounts are offered; where no tenders are named, they alone. */
  credit?: Flag;
  /** No charge. */
  isitempricezero?: Flag;
  /** Delivery. */
  notifyforundoaction?: Flag;
  /** Delivery: what is printed when a marketplace's order is accepted. */
  online_printkotonconfirm?: Flag;
  online_printreceiptonconfirm?: Flag;
}

export interface OtherConfig {
  exclude_voided_by_splitormerge?: Flag;
  activateguestorderingmode?: Flag;
  orderconfirmusingterminal?: Flag;
  askreasoncancelorder?: Flag;
  shownetamt?: Flag;
  third_party_loyalty_name?: string;
  [loyaltySetting: `${string}_loyalty_setting`]: unknown;
  askforapprovepo?: Flag;
  fetchpricepo?: Flag;
  uselastpurchaserate?: Flag;
  useingredientrateinmfg?: Flag;
  askforapprove?: Flag;
  autoreceive?: Flag;
  autocompleteindent?: Flag;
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
  /** The back office gives the order numbers. */
  manageordno?: Flag;
  /** The outlet's id in the online-order hub; empty: none. */
  morvel_ref_id?: string;
  /** `RatePlanRules`. */
  rateplanconfig?: JsonText;
  /** Devices, too, take central numbers while they can. */
  centralizedorderno?: Flag;
  /** The terminal that prints for the outlet; empty: none. */
  cloudserver_terminalunkid?: Id;
  outlet_peripheral_enable?: Flag;
  menuiteminventoryisactive?: Flag;
}

export interface OutletRow extends OutletFields {
  outlet_name: string;
  outletconfiglist: OutletConfig;
  cloudserver_terminal_name?: string;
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
  /** The device list and the display setting. */
  jsondata?: JsonText;
  /** A list whose first record holds the `TerminalPrintSettings`. */
  commonsetting?: JsonText;
}

type PrintMoment = 'printonsave' | 'printguestcheck' | 'printonsettle' | 'printonvoid';
export type PrintSwitches = Partial<Record<`${PrintMoment}_${OrderTypeKey}`, Flag | boolean>>;

export interface TerminalPrintSettings extends PrintSwitches {
  logo_path?: string;
}

/** The reply with the outlets and terminals that a user may choose from. */
export interface UsersOutlets {
  outlet: OutletRow[];
  terminal: TerminalRow[];
  alloutlet: OutletRow[];
  /** Comma-separated kinds of the active interfaces. */
  interface: string;
}

/** The session's outlet and terminal. */
export interface TerminalConfig extends OutletFields {
  terminalunkid: Id;
  terminal_name: string;
  outletname: string;
  outletconfig: OutletConfig;
}

/** In order of priority; `rate` "0" stands for base prices. */
export type RatePlanRules = Partial<Record<OrderTypeKey, { rate: Id; season?: Id; floor?: Id }[]>>;

export type ActiveOrderTypes = Record<OrderTypeKey, boolean>;

/** A `ReceiptType` for each order type. */
export interface ReceiptTypes {
  DineinReceipt: number;
  TakeawayReceipt: number;
  RoomserviceReceipt: number;
  DeliveryReceipt: number;
  NochargeReceipt: number;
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
