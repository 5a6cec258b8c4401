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
  language: Id;
  /** `PrivilegeLists`. */
  privilege: JsonText;
  shiftEnable: Flag;
  /** `MultiMode`. */
  multimode: JsonText;
  /** Items show under their default names. */
  showitemname: boolean;
  waiterunkid: Id;
}

export interface CompanySettings {
  companyid: Id;
  companyname: string;
  email?: string;
  phone?: string;
  inventoryEnable?: Flag;
  /** 0: the company runs under a partner's brand. */
  nonoem?: Flag;
  oemproductname?: string;
  logowithtext?: string;
  roundOffType?: Numeric;
  /** "YES": posting to the hotel system is on. */
  pmsEnable?: string;
  /** A code such as "d/m/Y". */
  dateFormat?: string;
  /** "H:i:s" or "h:i:s A". */
  timeFormat?: string;
  timeZone?: string;
  /** Milliseconds, in spite of its name. */
  delayPrintBySecond?: Numeric;
  decimalSymbol?: string;
  digitGroupingSymbol?: string;
  /** "YES" or "NO". */
  restrictDayClose?: string;
  zqpPrintThrough?: string;
  eInvoiceEnabled?: Flag | boolean;
  FiscalQREnabled?: Flag | boolean;
  IsEinvoicePortal?: Flag | boolean;
  financialDate?: Numeric;
  financialMonth?: Numeric;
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
  maxshifttime?: Numeric;
  isNewShift?: boolean;
  viewOnlyDetail?: boolean;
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
  useoutletprefix?: Flag;
  appversion?: string;
  device_name?: string;
  device_UUID?: string;
  print_via_cloudserver?: Flag;
  cloudserver_terminalunkid?: Id;
  push_reg_id?: string;
  last_update?: string | null;
  device_info?: JsonText;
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

/** The signed-in user's full record. The login adds `issaved`, `langdata` and the outlet lists. */
export interface LoginResult
  extends PostingTaxes, TaxSettings, Partial<Record<`taxCaption${Five}`, string>>, Partial<UsersOutlets> {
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
  companyname: string;
  email?: string;
  phone?: string;
  is_inventory_enabled?: Flag;
  NonOEM?: Flag;
  oemproductname?: string;
  logowithtext?: string;
  RoundOffType?: Numeric;
  isPosToPms?: string;
  DisTimeZone?: string;
  DisDateFormat?: string;
  DisTimeFormat?: string;
  printdelay?: Numeric;
  decimalSymbol?: string;
  digitGroupingSymbol?: string;
  restrictDayClose?: string;
  zqp_print_through?: string;
  eInvoiceEnabled?: Flag | boolean;
  FiscalQREnabled?: Flag | boolean;
  IsEinvoicePortal?: Flag | boolean;
  financialDate?: Numeric;
  financialMonth?: Numeric;
  sendPostingTaxBifurcation?: string;
  guestregCaption?: string;
  peripheralenable?: Flag;
  outletwiseperipheralenable?: Flag;
  StopPing?: Flag;
  allow_custom_receipt?: Flag;
  /** Minutes. */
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
