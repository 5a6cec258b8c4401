import type { SystemInfo } from '../../platform/device-info.ts';
import type { LanguagePack } from '../texts/language-pack.ts';
import type { UpdateNotice } from '../update/update-notice.ts';
import type * as Master from './master-data.ts';
import type { MenuItemLayout, ModifierGroupRecord, ProductModifiers } from './menu-records.ts';
import type * as Session from './session-records.ts';
import type { Flag, Id, JsonText, Numeric } from './values.ts';

/** The keys of the per-screen copies of captions that a login builds from the language pack. */
export type LabelMapKey =
  | 'navigation'
  | 'orderinformation'
  | 'ordersummary'
  | 'roomservice'
  | 'changerateplan'
  | 'shiftdetail'
  | 'shiftmanagementdetail'
  | 'transactionlock'
  | 'changepassword'
  | 'settlement'
  | 'menupreview'
  | 'dinein'
  | 'account_lookup'
  | 'dayclose'
  | 'useraction'
  | 'downloadappdes'
  | 'common_report'
  | 'guest_database'
  | 'orderLanguage';

/** What belongs to the device rather than to a session, and outlives a logout. */
export interface KeptRecords {
  platform: string;
  'app-version': string;
  'get-system-info': SystemInfo;
  appUpdateInfo: UpdateNotice;
  appSetting: Session.DeviceRecord;
  /** 1 while the back office hasn't heard of the last order number taken here. */
  orderNumberUpdated: Flag;
  'manage-centralize-order': '0' | '1';
  'centralize-order-snooze-time': string;
  'synced-utc': string;
  'offline-audit-trail': { cancelOrder: { description: string; operation: string; datetime: string }[] };
  'last-order-key': number;
  /** The refunds and hotel postings that have been carried out. */
  'reversed-payments': string[];

  islogin: boolean;
  /** For the PIN login. */
  token: string;
  swipeToken: string;
  wrongPinAttempt: string;
  /** By user id. */
  lastConfig: Record<Id, Session.OutletChoice>;
  userSetting: Session.UserSettings;
  companySetting: Session.CompanySettings;
  /** An order that is still on the screen as the session ends is reckoned once more, and must not come out otherwise. */
  currencySetting: Session.CurrencySettings;
}

/**
 * Every key of the record store with what it holds. "Raw" keys go through `addRaw` and `getRaw`.
 * A key whose type lives on an upper floor is added there, here or to `KeptRecords`, with `declare module`.
 */
export interface StoredRecords extends KeptRecords, Record<LabelMapKey, Record<string, string>> {
  // The device
  device_uuid: string;
  /** The device is not authorised. */
  block: boolean;

  // Network and synchronisation
  isoffline: boolean;
  noInternetAccess: boolean;
  isOfflineRestricted: boolean;
  StopPing: Flag;
  /** Raw: minutes. */
  syncDuration: Numeric;
  /** Milliseconds since 1970. */
  'last-synced': number;

  // Signing in
  /** Raw: the session token. */
  acid: string;
  encUsn: string;
  encPass: string;
  snslogin: boolean;
  snsusername: string;
  fromWebLogin: boolean;
  loginSrc: { loginSrc: string; module: string };
  /** Kept while the login asks for a recovery address. */
  LoginResult: Session.LoginResult;
  /** Raw: a change makes the other tabs reload. */
  'logout-event': string;

  // Raw, left by the web back office, which shares the browser's storage
  com_usn: string;
  com_pass: string;
  userid: string;
  company: string;
  outletunkid: string;
  terminalunkid: string;

  // The user and the company
  postingSetting: Session.PostingSettings;
  taxSetting: Session.TaxSettings;
  frontSetting: Session.FrontSettings;
  Caption: Session.Captions;
  orderConfig: { showItemName?: string };
  shiftData: Session.ShiftData;
  ShiftClosed: boolean;
  peripheralEnable: Flag;
  outletWisePeripheralEnable: Flag;
  allow_custom_receipt: Flag;
  langdata: LanguagePack;
  al_dateformat_index: number;
  /** Raw, all four. */
  'js-date-format': string;
  'js-time-format': string;
  'js-date-time-format': string;
  'js-timezone': string;

  // The outlet and the terminal
  selectedTerminal: Session.TerminalConfig;
  activeOrderType: Session.ActiveOrderTypes;
  receiptType: Session.ReceiptTypes;
  ratePlan: Session.RatePlanOverride;
  takeAwayMode: Session.TakeAwayMode;
  /** As the back office delivers it: the text of a list of one, or the record. */
  terminalCommonSetting: JsonText | Session.TerminalPrintSettings;
  APP_outlet: Session.OutletRow[];
  APP_all_outlet: Session.OutletRow[];
  APP_terminal: Session.TerminalRow[];
  APP_interface: string;

  // Master data; a record is keyed by its rows' ids
  APP_businesssource: Master.BusinessSource[];
  APP_category: Record<Id, string>;
  APP_cityleger: Master.LedgerAccount[];
  APP_course: Record<Id, Master.Course>;
  APP_currency: Record<Id, Master.Currency>;
  APP_discount: Record<Id, Master.DiscountDefinition>;
  APP_extracharge: Master.ExtraCharge[];
  APP_floor: Master.Floor[];
  APP_freezeitem: Master.FrozenItem[];
  APP_HappyHours: Record<Id, Master.Season>;
  APP_modifiers: Record<Id, ModifierGroupRecord>;
  APP_NoChargeAccounts: Master.LedgerAccount[];
  APP_notificationtype: Master.TableNotificationType[];
  APP_paymenttype: Record<Id, Master.PaymentTypeRecord>;
  APP_pdfprintingtemplates: Record<Id, unknown>;
  APP_printingtemplates: Record<Id, unknown>;
  APP_productsmodifier: ProductModifiers;
  APP_RatePlan: Master.RatePlan[];
  APP_reason: Record<Id, Master.Reason>;
  APP_stockitem: Master.MenuStock[];
  APP_subcategory: Record<Id, string>;
  APP_taxgroupdetail: Record<Id, Master.TaxGroup>;
  APP_terminalMapping: Master.PeripheralDevice[];
  APP_user: Record<Id, string>;
  APP_waiter: Master.Waiter[];
  base_currency: Id;
  isMenuActive: boolean;
  MenuItemLayout: MenuItemLayout;
  checkContactLessActive: Numeric;
  customColumn: Master.OrderColumnLayout[];
  /** The outlet's guest messages. */
  notificationList: Master.MessageTemplate[];
  /** The terminal's messages on printing a receipt. */
  notificationDetails: Master.MessageTemplate[];
  SupportRecorderData: Master.SupportRecorder;

  // Left by earlier versions; the start moves them into the databases
  APP_menuconfig: object;
  APP_ratematrix: object;
  INV_Intermediate_Products: object;
  INV_Products: object;
  INV_Units: object;

  // What screens remember
  /** True: print through the outlet's print server; false: here. */
  cloudPrintStatus: boolean | 'not active';
  'pole-display-connection': 'connected' | 'disconnected';
  SupportSessionActive: { isSupportSessionActive: boolean; SupportSessionUUID: string };
  'complaint-notification': {
    isNewAnnouncment?: boolean;
    isNewComplaint?: boolean;
    notification_type?: number[];
  };
  Floor_details: { floorUnkID: Id; tableunkid: Id };
  multiModeTakeAway: boolean;
}

export type RecordKey = keyof StoredRecords;
