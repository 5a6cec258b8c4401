import type { LanguagePack } from '../texts/language-pack.ts';
import type * as Master from './master-data.ts';
import type {
  MenuConfig,
  MenuItemLayout,
  ModifierGroupRecord,
  ProductModifiers,
  RateMatrix,
} from './menu-records.ts';
import type { UsersOutlets } from './outlet-records.ts';
import type { Flag, Id, JsonText, Numeric } from './values.ts';

export type * from './outlet-records.ts';

export interface PrivilegeLists {
  privileges: string[];
  report: string[];
  /** Rights in the order lists. */
  order: string[];
}

export interface MultiMode {
  /** Where the user lands: "0" the order summary, else an order type code. */
  op: Numeric;
  /** On: the user is held to that page and logged out after each order. */
  st: Flag;
}

export interface UserSettings {
  name: string;
  userunkid: Id;
  /** On: passes every general and report privilege test. */
  sysdefined: Flag;
  /** Of the captions. */
  language: Id;
  /** `PrivilegeLists`. */
  privilege: JsonText;
  /** Takes money only within a shift, which has to be started. */
  shiftEnable: Flag;
  /** `MultiMode`. */
  multimode: JsonText;
  /** Items show under their default names; otherwise under the alternate ones. */
  showitemname: boolean;
  /** Of the user's own new orders; empty: none. */
  waiterunkid: Id;
}

/** What the session takes over from the login under the same names. */
interface CompanyFields {
  companyname: string;
  email?: string;
  phone?: string;
  /** The window's title. */
  oemproductname?: string;
  /** A partner's logo, as a file on the image server. */
  logowithtext?: string;
  /** Of reports. With "," a number may be typed with a comma, too. */
  decimalSymbol?: string;
  digitGroupingSymbol?: string;
  /** "YES": no day is closed while others are signed in to the outlet; otherwise whoever closes it decides. */
  restrictDayClose?: string;
  /** Receipts have the e-invoice's QR code. */
  eInvoiceEnabled?: Flag | boolean;
  /** Receipts have the fiscal printer's answer as a QR code. */
  FiscalQREnabled?: Flag | boolean;
  /** Paid orders of guests with a tax number are reported to the tax office's portal. */
  IsEinvoicePortal?: Flag | boolean;
  /** Day and month with which the financial year starts. */
  financialDate?: Numeric;
  financialMonth?: Numeric;
}

export interface CompanySettings extends CompanyFields {
  companyid: Id;
  inventoryEnable?: Flag;
  /** 0: the company runs under a partner's brand. */
  nonoem?: Flag;
  /** How bills are rounded, for `roundByRule`: "1" to whole units, "+20" up to the next 0.05. Empty: not at all. */
  roundOffType?: Numeric;
  /** "YES": orders can be charged to the rooms of a hotel. "NO": nowhere. */
  pmsEnable?: string;
  /** A code such as "d/m/Y". */
  dateFormat?: string;
  /** "H:i:s" or "h:i:s A". */
  timeFormat?: string;
  /** Milliseconds, in spite of its name. */
  delayPrintBySecond?: Numeric;
  /** "FX": the local print service prints through another path of its own. */
  zqpPrintThrough?: string;
}

export interface CurrencySettings {
  sign: string;
  /** "1" before the amount, "2" after it. */
  placement: Numeric;
  decimalpoint: Numeric;
  currencycode?: string;
  currency_ncode?: Numeric;
}

type Five = 1 | 2 | 3 | 4 | 5;

/** Comma-separated tax ids for each tax column of a hotel posting. */
type PostingTaxes = Partial<Record<'tax' | `tax${2 | 3 | 4 | 5}`, string>>;

export interface PostingSettings extends PostingTaxes {
  /** "NO": the whole tax goes into the first column. */
  bifurcateTax?: string;
}

/** The tax ids that are summed into each tax column of a bill. */
export type TaxSettings = Partial<Record<`taxReport${Five}`, string>>;

export type Captions = Partial<Record<'guestregCaption' | `tax${Five}`, string>>;

export interface FrontSettings {
  /** "FRONT_LOGIN_SUCCESS" for a user who may use the front office. */
  result: string;
  /** By report id, once a mark has been changed here. */
  favouriteids?: string | Record<string, string>;
}

export interface ShiftBalance extends Master.Currency {
  currencyamount?: Numeric;
}

export interface ShiftData {
  /** One row a currency; none while no shift is running. */
  shiftdetails?: ShiftBalance[];
  startedtime?: string;
  shiftno?: Numeric;
  startdbtime?: string;
  /** Hours; empty: no limit. */
  maxshifttime?: Numeric;
  isNewShift?: boolean;
  viewShiftBal?: boolean;
  canPrintShiftReports?: boolean;
}

/** The back office's registration of this phone or desktop. */
export interface DeviceRecord {
  appdeviceunkid: Id;
  /** "0": not authorised. */
  isactive: Flag;
  device_prefix: string;
  next_counter: Numeric;
  app_order_prefix?: string;
  /** Order numbers begin with `app_order_prefix`. */
  useoutletprefix?: Flag;
  appversion?: string;
  device_name?: string;
  device_UUID?: string;
  /** Prints through the outlet's print server; otherwise on its own printers. */
  print_via_cloudserver?: Flag;
  cloudserver_terminalunkid?: Id;
  push_reg_id?: string;
  last_update?: string | null;
  is_new?: Flag;
}

export interface LoginReply {
  /** Accepted only with the number 200 and `status` "success". */
  code?: Numeric;
  status?: string;
  message?: string;
  /** The session token. */
  acid?: string;
  /** A recovery e-mail address is on file. */
  issaved?: Flag;
  forcereset?: Flag;
  user_name?: string;
  userunkid?: Id;
}

/**
 * The signed-in user's full record. The login adds `issaved`, `langdata` and the outlet lists. What isn't explained here
 * is in `UserSettings` and `CompanySettings`, for which `login-result.ts` renames it.
 */
export interface LoginResult
  extends
    CompanyFields,
    PostingTaxes,
    TaxSettings,
    Partial<Record<`taxCaption${Five}`, string>>,
    Partial<UsersOutlets> {
  name: string;
  userunkid: Id;
  sysdefined: Flag;
  language: Id;
  privilege: JsonText;
  operationbyshift: Flag;
  shiftdata?: ShiftData;
  multiMode: JsonText;
  /** "DEFAULT", or anything else for alternate names. */
  showitemname?: string;
  front_office: FrontSettings;
  /** "YES": the back office has switched PIN login off. */
  limitcross?: string;
  isagreetermscondition?: Flag | null;

  companycode: Id;
  is_inventory_enabled?: Flag;
  NonOEM?: Flag;
  RoundOffType?: Numeric;
  isPosToPms?: string;
  /** "Asia/Kolkata" or "+05:30", for times that come in UTC. */
  DisTimeZone?: string;
  DisDateFormat?: string;
  DisTimeFormat?: string;
  printdelay?: Numeric;
  zqp_print_through?: string;
  /** `PostingSettings.bifurcateTax`. */
  sendPostingTaxBifurcation?: string;
  /** What the guest's tax number is called. */
  guestregCaption?: string;
  /** Peripheral mode: each device is a terminal of its own, with its own printers. */
  peripheralenable?: Flag;
  /** Each outlet decides on that by its `outlet_peripheral_enable`. */
  outletwiseperipheralenable?: Flag;
  /** A terminal asks for the network only after a failure, and not every half minute. */
  StopPing?: Flag;
  /** The order summary offers bills that a report template lays out. */
  allow_custom_receipt?: Flag;
  /** Minutes between two synchronisations; empty: 4. */
  syncDuration?: Numeric;

  cur_sign: string;
  cur_signplacement: Numeric;
  cur_digitsafterdecimal: Numeric;
  currencycode?: string;
  currency_ncode?: Numeric;

  /** Opaque credentials for the way to and from the web back office. */
  encUsn?: string;
  encPass?: string;
  /** For the PIN login. */
  token?: string;
  /** Staff may sign in with a card. */
  enableSwipeCard?: Flag;
  swipeToken?: string;
  snsusername?: string;
  login_src?: string;
  login_with?: { module?: string; outlet?: Id; terminal?: Id };

  issaved?: Flag;
  langdata?: LanguagePack;
}

/** The reply with an outlet's master data. */
export interface FrontData {
  status: string;
  message?: string;
  course?: Master.Course[];
  discount?: Master.DiscountDefinition[];
  modifiers?: ModifierGroupRecord[];
  paymenttype?: Master.PaymentTypeRecord[];
  userlist?: Master.UserRow[];
  currency?: Master.Currency[];
  reason?: Master.Reason[];
  taxgroupdetail?: Master.TaxGroup[];
  freeze_item?: Master.FrozenItem[];
  waiter?: Master.Waiter[];
  terminalMapping?: Master.PeripheralDevice[];
  productsmodifier?: ProductModifiers;
  printingtemplates?: Record<Id, unknown>;
  pdfprintingtemplates?: Record<Id, unknown>;
  notificationtype?: Master.TableNotificationType[];
  logrocket?: Master.SupportRecorder;
  floor?: Master.Floor[];
  extracharge?: Master.ExtraCharge[];
  cityleger?: Master.LedgerAccount[];
  no_charge_accounts?: Master.LedgerAccount[];
  /** By season id. */
  happyhours?: Record<Id, Master.Season>;
  businesssource?: Master.BusinessSource[];
  /** Names by id. */
  category?: Record<Id, string>;
  subcategory?: Record<Id, string>;
  MenuItemLayout?: MenuItemLayout;
  notificationDetails?: Master.MessageTemplate[];
  checkContactLessActive?: Numeric;
  customcol?: Master.OrderColumnLayout[] | null;
  stockitem?: Master.MenuStock[];
  /** An empty list when the outlet has no menu. */
  menuconfig?: MenuConfig | [];
  ratematrix?: RateMatrix;
  outletLogoInBase64?: string;
}
