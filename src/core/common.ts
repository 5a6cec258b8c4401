/*
 * Answers questions about the current session, such as its outlet, user, currency, printing and
 * stock, and offers small helpers for keys, dates and texts. Nearly every answer is read from one
 * shared `StorageService` at the moment of the call, so instances hold no session state and a
 * changed record counts at once. Calculation is left to imported functions, to which the methods
 * pass the stored records. A few methods also write: to storage, to the page's style, or into the
 * record that they are given.
 */
import { toDecimals } from '../order/engine/amounts.ts';
import { findOrderTotal } from '../order/engine/find-order-total.ts';
import { isLive } from '../order/engine/line-facts.ts';
import { ORDER_TYPE_NAMES, type OrderRecord, type StoredTotals } from '../order/engine/order-record.ts';
import { hasRates, toOtherCurrency, withSign } from '../order/engine/settlement/exchange.ts';
import { AppPlatform, type PlatformType } from '../platform/app-platform.ts';
import { isActiveAt, stockOf } from './availability.ts';
import { DateFormatService } from './dates/date-format.service.ts';
import { DateTimeUtil } from './dates/date-time-util.ts';
import { isPeripheralMode } from './device/peripheral-mode.ts';
import { inScript } from './digit-scripts.ts';
import { fillGuestMessage, type GuestMessageData } from './guest-message.ts';
import { changeCode, newOrderKey, randomUuid } from './identifiers.ts';
import type { Currency } from './records/master-data.ts';
import type { ActiveTime } from './records/menu-records.ts';
import type * as Session from './records/session-records.ts';
import { StorageService } from './records/storage.service.ts';
import { type Flag, type Id, isEmpty, isOn, type Numeric, parseJson, sameId } from './records/values.ts';
import { UserRights } from './user-rights.ts';

/**
 * A switch that is off is always `false`, but one that is on keeps its stored form, so test these
 * for truth and don't compare them with `true`.
 */
export interface PrintMoments {
  printOnSave: Flag | boolean;
  printGuestCheck: Flag | boolean;
  printOnSettle: Flag | boolean;
  printOnVoid: Flag | boolean;
}

export interface FreezeState {
  freezeStatus: boolean;
  freezeReason: string | null;
}

/**
 * A group is identified by `itemgroupunkid` and a product by `productunkid`; `isitemgroup` decides
 * which of the two is read.
 */
interface Freezable {
  isitemgroup?: Flag;
  itemgroupunkid?: Id;
  productunkid?: Id;
  menu_stock?: Numeric;
}

/**
 * These spellings are parts of setting names, as in "printonsave_dinein". Order headers use those
 * of `ORDER_TYPE_NAMES` instead.
 */
const ORDER_TYPE_KEYS: Record<Numeric, Session.OrderTypeKey> = {
  1: 'dinein',
  2: 'takeaway',
  3: 'roomservice',
  4: 'delivery',
  5: 'nocharge',
};
const TYPES_WITH_SEATS = [1, 3, 5];
const HOTEL_INTERFACES = ['VIEWPOINT', 'HALCYON', 'GUESTLINE'];
/**
 * Applies until a currency setting with its own number of digits is stored.
 */
const DEFAULT_DIGITS = 4;
/**
 * Knows lower-case letters only in the host, so the text has to be lowered before the test.
 */
const EMAIL =
  /^([^<>()[\]\\.,;:\s@"]+(\.[^<>()[\]\\.,;:\s@"]+)*|".+")@(\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,})$/;

/**
 * Shared by the static and the instance methods, so it makes no difference which `Common` a caller
 * holds.
 */
const storage = new StorageService();
const formatDate = new DateFormatService();

/**
 * The session's settings and rights, read afresh at each call: make one with `new` anywhere and keep it.
 * The records that it answers with are shared, so change only a copy.
 */
export class Common extends UserRights {
  static readonly themeColor = {
    Green: { '--bg-color': '#00b29d', '--bg-active': '#017063', '--bg-secondary': '#15cda8' },
    Grey: { '--bg-color': '#9d9494', '--bg-active': '#5c5c5c', '--bg-secondary': '#888' },
  };

  static readonly isEmptyValue = isEmpty;
  static readonly create_UUID = randomUuid;
  static readonly convertNumbersFromEnglish = inScript;

  static getValue<T, F>(value: T | null | undefined | '', fallback: F): T | F {
    return isEmpty(value) ? fallback : value;
  }

  /** Never one given before, also after a restart with the clock put back: it would overwrite a local order. */
  static getNewGuestUnkId(): string {
    // The new key is stored before it is returned, so that the next call counts on from it. With
    // the clock at 2000000000 seconds, two calls give 2000000000 and 2000000001.
    const key = newOrderKey(storage.read('last-order-key'));
    storage.add('last-order-key', Number(key));
    return key;
  }

  static appPlatform(): PlatformType {
    return AppPlatform.PLATFORM;
  }

  static isInternetAccess(): boolean {
    // Only a stored `true` means offline; before anything is stored, the app counts as online.
    return storage.read('noInternetAccess') !== true;
  }

  static updateSyncedUTC(): void {
    // While offline the earlier time stays, so it keeps naming the last update made online.
    if (Common.isInternetAccess()) storage.add('synced-utc', DateTimeUtil.getUTCDateTimeString());
  }

  /** "1" while the back office gives the order numbers. */
  static manageCentralizeOrder(): '0' | '1' {
    const terminal = storage.read('selectedTerminal');
    // Outside the web two switches have to be on: the outlet's, and the one kept on this device. A
    // terminal that doesn't manage order numbers gives "0" in any case.
    const deviceJoins = isOn(terminal?.centralizedorderno) && isOn(storage.read('manage-centralize-order'));
    return isOn(terminal?.manageordno) && (AppPlatform.isWeb || deviceJoins) ? '1' : '0';
  }

  static setTheme(name: keyof typeof Common.themeColor): void {
    // The variables are set on the root element, from which the whole page inherits them.
    for (const [variable, colour] of Object.entries(Common.themeColor[name])) {
      document.documentElement.style.setProperty(variable, colour);
    }
  }

  /** "00:59", "01:02:05". */
  static secondsToHms(seconds: number): string {
    // 3725 gives 1, 2 and 5 once the fractions are cut off. The hours are left out when they are
    // 0, and aren't limited to two digits.
    const parts = [seconds / 3600, (seconds % 3600) / 60, seconds % 60].map(Math.trunc);
    return (parts[0] > 0 ? parts : parts.slice(1)).map((part) => String(part).padStart(2, '0')).join(':');
  }

  static diff_hours(date1: Date, date2: Date): number {
    // Rounds to whole hours and drops the sign: 100 minutes count as 2 hours, 20 minutes as 0.
    return Math.abs(Math.round((date1.getTime() - date2.getTime()) / 3_600_000));
  }

  readonly formatDate = formatDate;
  readonly orderType = ORDER_TYPE_KEYS;
  readonly isEmpty = isEmpty;

  getFromTerminalConfig<K extends keyof Session.TerminalConfig>(
    key: K,
  ): Session.TerminalConfig[K] | undefined {
    return storage.read('selectedTerminal')?.[key];
  }

  getOutletID(): Id {
    // An empty text, not "undefined", when no terminal is selected.
    return String(this.getFromTerminalConfig('outletunkid') ?? '');
  }

  /**
   * Without a key the whole configuration comes back, and an empty object when there is none, so
   * callers can read a field without checking first.
   */
  getOutletConfig(key?: ''): Session.OutletConfig;
  getOutletConfig<K extends keyof Session.OutletConfig>(key: K): Session.OutletConfig[K];
  getOutletConfig(key: keyof Session.OutletConfig | '' = ''): unknown {
    const config = this.getFromTerminalConfig('outletconfig') ?? {};
    return key ? config[key] : config;
  }

  /** The selected terminal's row. */
  getTerminalConfig(): Partial<Session.TerminalRow> {
    const id = this.getFromTerminalConfig('terminalunkid');
    // Ids may be stored as text or as numbers, hence `sameId`. An unknown terminal gives an empty
    // object.
    return storage.read('APP_terminal')?.find((row) => sameId(row.terminalunkid, id)) ?? {};
  }

  /** When the terminal prints orders of a type such as "DINEIN". */
  getCommonPrintingSetting(orderType: string): PrintMoments {
    // The setting is JSON text that holds a list, of which only the first entry counts. If it is
    // missing, all four moments come out as `false`.
    const switches = parseJson<Session.PrintSwitches[]>(this.getTerminalConfig().commonsetting)?.[0] ?? {};
    const type = orderType.toLowerCase() as Session.OrderTypeKey;
    // "0" is a non-empty text and so would pass for true; it needs its own check.
    const setting = (value: Flag | boolean | undefined) => (!value || value === '0' ? false : value);
    return {
      printOnSave: setting(switches[`printonsave_${type}`]),
      printGuestCheck: setting(switches[`printguestcheck_${type}`]),
      printOnSettle: setting(switches[`printonsettle_${type}`]),
      printOnVoid: setting(switches[`printonvoid_${type}`]),
    };
  }

  getUserSetting(): Partial<Session.UserSettings> {
    return storage.read('userSetting') ?? {};
  }

  isPeripheralMode(): boolean {
    // Only gathers the three records. The call below reaches the imported function of the same
    // name, not this method again.
    const [outlet, companyWide] = [storage.read('selectedTerminal'), storage.read('peripheralEnable')];
    return isPeripheralMode(outlet, companyWide, storage.read('outletWisePeripheralEnable'));
  }

  /** Where the user lands, and whether the user is held there. */
  getMultiMode(): Partial<Session.MultiMode> {
    return parseJson<Session.MultiMode>(this.getUserSetting().multimode) ?? {};
  }

  getUserID(): Id | null {
    return this.getUserSetting().userunkid ?? null;
  }

  getCompanysetting(): Partial<Session.CompanySettings> {
    return storage.read('companySetting') ?? {};
  }

  getCompanyunkid(): Id {
    return this.getCompanysetting().companyid ?? '';
  }

  isInventoryEnabled(): boolean {
    return isOn(this.getCompanysetting().inventoryEnable);
  }

  menuitemstockisactive(): boolean {
    return isOn(this.getFromTerminalConfig('menuiteminventoryisactive'));
  }

  askOrderCancelReason(): boolean {
    return isOn(this.getOutletConfig('other')?.askreasoncancelorder);
  }

  /** False where the outlet shows its products' alternate names. */
  showDefaultName(): boolean {
    // `||` instead of `??`, so that an empty setting also counts as the default.
    return (storage.read('orderConfig')?.showItemName || 'DEFAULT') === 'DEFAULT';
  }

  shownetamount(): boolean {
    return isOn(this.getOutletConfig('other')?.shownetamt);
  }

  paxVisibility(orderType: number): boolean {
    // The list holds numbers, so the type has to arrive as one: "1" wouldn't match. For 1, 3 and 5
    // the outlet's `paxwise` switch for that type then decides.
    return (
      TYPES_WITH_SEATS.includes(orderType) && isOn(this.getOutletConfig(ORDER_TYPE_KEYS[orderType])?.paxwise)
    );
  }

  /** Whether `kind` is active and no other hotel interface is. */
  isPMSActive(kind: string): boolean {
    // The setting is a list separated by commas. With "VIEWPOINT,LOYALTY" VIEWPOINT is active;
    // with "VIEWPOINT,GUESTLINE" neither is, because each rules out the other.
    const active = storage.read('APP_interface')?.split(',') ?? [];
    return (
      active.includes(kind) && !HOTEL_INTERFACES.some((other) => other !== kind && active.includes(other))
    );
  }

  /** Outlets of type "BOTH" count as "STORE" and as "OUTLET"; any other `type` filters nothing. */
  getOutletList(type: string, assignedOnly = true, includeCurrent = true): Session.OutletRow[] {
    const outlets = storage.read(assignedOnly ? 'APP_outlet' : 'APP_all_outlet') ?? [];
    // The list is copied so that a caller can sort it without reordering the stored one; the rows
    // within remain shared. `includeCurrent` has no effect here.
    if (type !== 'STORE' && type !== 'OUTLET') return [...outlets];
    const opposite = type === 'STORE' ? 'OUTLET' : 'STORE';
    // Excluding the opposite type, instead of asking for the wanted one, is what lets "BOTH"
    // through.
    return outlets.filter(
      (row) =>
        row.outlettype !== opposite && (includeCurrent || !sameId(row.outletunkid, this.getOutletID())),
    );
  }

  /** This also writes a product's current `menu_stock` into the record. */
  checkIsItemFreeze(record: Freezable): FreezeState {
    // Products and groups are numbered separately, so the kind has to match along with the id.
    const [kind, id] = isOn(record.isitemgroup)
      ? ['ITEMGROUP', record.itemgroupunkid]
      : ['ITEM', record.productunkid];
    const stock = kind === 'ITEM' ? this.getMenuStock(id) : undefined;
    // The test is for undefined because 0 is a real count that has to be written. When stock isn't
    // counted, a `menu_stock` already on the record stays.
    if (stock !== undefined) record.menu_stock = stock;
    const entry = storage
      .read('APP_freezeitem')
      ?.find((row) => row.product_type === kind && sameId(row.unkid, id));
    return { freezeStatus: entry !== undefined, freezeReason: entry?.freeze_reason ?? null };
  }

  /** The outlet's stock of a product; undefined when that isn't counted. */
  getMenuStock(productId: Id | undefined): Numeric | undefined {
    const rows = storage.read('APP_stockitem');
    // Rows alone aren't enough: the terminal's inventory switch has to be on too, or old counts
    // would still be shown.
    return rows && this.menuitemstockisactive() ? stockOf(rows, this.getOutletID(), productId) : undefined;
  }

  /** Whether the record is within its days and hours on the working date. */
  checkTiming(record: ActiveTime): boolean {
    return isActiveAt(record, DateTimeUtil.getOutletTime());
  }

  getCurDigitsAfterDecimal(): number {
    // `??` keeps a stored "0", which means whole amounts, from falling back to four digits.
    return Number(storage.read('currencySetting')?.decimalpoint ?? DEFAULT_DIGITS);
  }

  toFixDecimal(value: Numeric): string {
    return toDecimals(Number(value), this.getCurDigitsAfterDecimal());
  }

  getDegitAfterDecimalForReport(): string {
    return this.toFixDecimal(0);
  }

  /** All currencies, each at the position of its id. */
  baseCurrencyData(): (Currency | undefined)[] {
    // Copying onto an array turns each id into an index, so currency 8 alone gives a list of
    // length 9 with eight gaps. Without stored currencies the list is empty.
    return Object.assign([], storage.read('APP_currency'));
  }

  exchangeAmount(amount: Numeric, currencyId: Numeric): string {
    const currency = storage.read('APP_currency')?.[currencyId];
    // Always four digits, whatever the currency setting says. An unknown currency, or one without
    // rates, leaves the amount unconverted.
    return toDecimals(currency && hasRates(currency) ? toOtherCurrency(amount, currency) : Number(amount), 4);
  }

  getAmtWithCurrencySign(amount: Numeric, currencyId: Numeric): string {
    const currency = storage.read('APP_currency')?.[currencyId];
    // For an unknown currency the amount comes without a sign, in the usual digits.
    return currency ? withSign(amount, currency) : this.toFixDecimal(amount);
  }

  getOrderType(header: { ordertype?: string }): keyof typeof ORDER_TYPE_NAMES | undefined {
    // Looks the header's name up backwards to its number, and gives undefined for a name that
    // isn't among the five.
    return ([1, 2, 3, 4, 5] as const).find((code) => ORDER_TYPE_NAMES[code] === header.ordertype);
  }

  getOrderTypeFromNumber(code: Numeric): Session.OrderTypeKey {
    return ORDER_TYPE_KEYS[code];
  }

  /** Sums the order as it is stored, and marks its saved extra charges as changed. */
  findOrderTotal(order: Partial<OrderRecord>): StoredTotals {
    // This changes the order passed in. A void charge, or one without `foliodetailunkid`, isn't
    // marked. To learn the sum without marking anything, pass a copy that has its own charges.
    for (const charge of order.extrachargedata ?? [])
      if (isLive(charge) && charge.foliodetailunkid) charge.updated = 1;
    return findOrderTotal(order);
  }

  generateMessageBodyForNotification(data: GuestMessageData, event: string, template: string): string {
    // Hands the data over as it is and doesn't go through `this.findOrderTotal`, which would mark
    // charges as changed.
    return fillGuestMessage(data, event, template, this.getCurDigitsAfterDecimal());
  }

  getHashCode(): number {
    // The working date is either now, or a whole second that lacks the clock's milliseconds.
    const working = formatDate.getWorkingdate();
    // Milliseconds other than 0 are kept; 0 is replaced by those of the clock, so that changes
    // within one second still get different times. `setMilliseconds` returns the resulting
    // timestamp, to which `changeCode` is applied.
    return changeCode(working.setMilliseconds(working.getMilliseconds() || Date.now() % 1000));
  }

  /**
   * `this: void` lets callers pass the method on by itself, for example to `reduce`.
   */
  getSum(this: void, a: number, b: number): number {
    return a + b;
  }

  getObjValues<T>(record: Record<string, T> | readonly T[]): T[] {
    return Object.values(record);
  }

  /** The web view of iOS reads only dates with slashes. */
  getPlatformWiseDate(date: string): string {
    // "2024-03-06" becomes "2024/03/06" on iOS; elsewhere the text stays unchanged.
    return AppPlatform.PLATFORM === 'ios' ? date.replaceAll('-', '/') : date;
  }

  hasJsonStructure(value: unknown): boolean {
    // Lists count as well, because their `typeof` is also "object".
    return typeof value === 'string' && typeof parseJson(value) === 'object';
  }

  validateEmail(text: string): boolean {
    return EMAIL.test(String(text).toLowerCase());
  }

  /** Compares by the leading number of each value; what has none is equal to everything. */
  compareValues<T>(key: keyof T, order = 'asc'): (a: T, b: T) => number {
    const sign = order === 'desc' ? -1 : 1;
    // "12 pcs" counts as 12. A value without a leading number makes the difference NaN, which `||
    // 0` turns into a tie. Any `order` other than "desc" sorts upwards.
    return (a, b) => sign * Math.sign(parseFloat(String(a[key])) - parseFloat(String(b[key]))) || 0;
  }

  isLengthZero(value: unknown): boolean {
    // The empty check comes first, since reading `length` of null would throw. A value without a
    // `length`, such as a plain object, isn't of length zero.
    return isEmpty(value) || (value as { length?: number }).length === 0;
  }
}
