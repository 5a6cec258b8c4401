import { DateFormatService } from '../../core/dates/date-format.service.ts';
import type { CompanySettings, LoginResult, UserSettings } from '../../core/records/session-records.ts';
import type { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { storeLanguage } from './language.ts';

const DEFAULT_SYNC_MINUTES = '4';

/** Spreads a login result over the record store. The session isn't open until the first page is reached. */
export function storeLoginResult(storage: StorageService, login: LoginResult): void {
  storage.addAll({
    userSetting: userOf(login),
    companySetting: companyOf(login),
    currencySetting: {
      sign: login.cur_sign,
      placement: login.cur_signplacement,
      decimalpoint: login.cur_digitsafterdecimal,
      currencycode: login.currencycode,
      currency_ncode: login.currency_ncode ?? '',
    },
    // Hotel postings walk these fields in this order.
    postingSetting: {
      bifurcateTax: login.sendPostingTaxBifurcation,
      tax: login.tax,
      tax2: login.tax2,
      tax3: login.tax3,
      tax4: login.tax4,
      tax5: login.tax5,
    },
    taxSetting: {
      taxReport1: login.taxReport1,
      taxReport2: login.taxReport2,
      taxReport3: login.taxReport3,
      taxReport4: login.taxReport4,
      taxReport5: login.taxReport5,
    },
    Caption: {
      guestregCaption: login.guestregCaption,
      tax1: login.taxCaption1,
      tax2: login.taxCaption2,
      tax3: login.taxCaption3,
      tax4: login.taxCaption4,
      tax5: login.taxCaption5,
    },
    frontSetting: login.front_office,
    orderConfig: { showItemName: login.showitemname },
    loginSrc: { loginSrc: login.login_src ?? '', module: login.login_with?.module ?? '' },
    peripheralEnable: login.peripheralenable,
    outletWisePeripheralEnable: login.outletwiseperipheralenable || 0,
    StopPing: login.StopPing || 0,
    allow_custom_receipt: login.allow_custom_receipt,
    encUsn: login.encUsn,
    encPass: login.encPass,
    token: login.token,
    wrongPinAttempt: '0',
    islogin: false,
  });
  if (isOn(login.enableSwipeCard)) storage.add('swipeToken', login.swipeToken ?? '');
  else storage.remove('swipeToken');

  const minutes = login.syncDuration;
  storage.addRaw('syncDuration', minutes && !isNaN(Number(minutes)) ? String(minutes) : DEFAULT_SYNC_MINUTES);
  storeDisplayFormats(storage, login);
  storeLanguage(storage, login.langdata);
}

function storeDisplayFormats(storage: StorageService, login: LoginResult): void {
  const formatDate = new DateFormatService();
  const date = formatDate.formatForJsDate(login.DisDateFormat);
  const time = formatDate.formatForJsTime(login.DisTimeFormat) ?? 'HH:mm:ss';
  formatDate.setIndex(login.DisDateFormat);
  storage.addRaw('js-date-format', date);
  storage.addRaw('js-time-format', time);
  storage.addRaw('js-date-time-format', `${date} ${time}`);
  storage.addRaw('js-timezone', login.DisTimeZone ?? '');
}

function userOf(login: LoginResult): UserSettings {
  return {
    name: login.name,
    userunkid: login.userunkid,
    sysdefined: login.sysdefined,
    language: login.language,
    privilege: login.privilege,
    shiftEnable: login.operationbyshift,
    multimode: login.multiMode,
    showitemname: login.showitemname === 'DEFAULT',
    waiterunkid: '',
  };
}

function companyOf(login: LoginResult): CompanySettings {
  return {
    companyid: login.companycode,
    companyname: login.companyname,
    email: login.email,
    phone: login.phone,
    inventoryEnable: login.is_inventory_enabled,
    nonoem: login.NonOEM,
    oemproductname: login.oemproductname,
    logowithtext: login.logowithtext,
    roundOffType: login.RoundOffType,
    pmsEnable: login.isPosToPms,
    dateFormat: login.DisDateFormat,
    timeFormat: login.DisTimeFormat,
    delayPrintBySecond: login.printdelay,
    decimalSymbol: login.decimalSymbol,
    digitGroupingSymbol: login.digitGroupingSymbol,
    restrictDayClose: login.restrictDayClose,
    zqpPrintThrough: login.zqp_print_through,
    eInvoiceEnabled: login.eInvoiceEnabled,
    FiscalQREnabled: login.FiscalQREnabled,
    IsEinvoicePortal: login.IsEinvoicePortal,
    financialDate: login.financialDate,
    financialMonth: login.financialMonth,
  };
}
