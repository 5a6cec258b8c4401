// Where the rows of each pick list come from, and which list a dropdown offers.
import type { TextKey } from '../../../core/texts/text.ts';

/** By list: the back office's name for it. A multi choice offers the list that is named like its field. */
// prettier-ignore
export const COMBO_LISTS = {
  businesssource: 'businesssource', users: 'user', terminals: 'terminal', menuItemCategories: 'menuitemcategory',
  menuItemSubCategories: 'menuitemsubcategory', menuItems: 'menuitem', sessions: 'session', ordertypearray: 'ordertype',
  allpaymentdata: 'paymentmethod', allPaymentTypes: 'paymenttype', discounts: 'discount', taxList: 'tax', accounts: 'account',
  taxGroups: 'taxgroup', driver: 'driver', vendorList: 'vendor', invCategories: 'inventoryitemcategory', invItems: 'inventoryitem',
  masterPayments: 'master', auditPaymentMethod: 'payment', currencies: 'currency', menuprice: 'menu_price',
  storageAreas: 'inventoryitemlocation', shifts: 'shift', floors: 'floor', menuSubGroups: 'menusubgroup', auditTrailOperation: 'operation',
};
/**
 * The keys of the table, such as 'users', and not the back office's names, such as 'user'.
 * COMBO_LISTS has no type annotation, so its keys stay literal: a new entry widens this union by
 * itself, and a renamed one breaks each typed use at compile time. FIXED_LISTS is a Record<string,
 * …>, so its keys get no such check. The values of PICKER_LISTS are plain text as well: 'users' is
 * a key here, 'range' is a key of FIXED_LISTS, and 'month' or 'outlets' is in neither table, so a
 * name taken from there can't simply be treated as a ComboList.
 */
export type ComboList = keyof typeof COMBO_LISTS;

/** Ids and captions. Whether an id is a number or a text is part of the requests' format. */
// prettier-ignore
export const FIXED_LISTS: Record<string, [string | number, TextKey][]> = {
  selectPayment: [['1', 'common_report.lbl9'], ['2', 'common_report.lbl12']],
  botype: [['', 'common_report.lbl_select'], ['0', 'common_report.lbl_receipt'], ['1', 'common_report.lbl35'], ['2', 'report.lbl_month']],
  accountType: [['3', 'front_common.lbl_all'], ['1', 'common_report.lbl_reportcityledger'], ['2', 'common_report.lbl_reportsupplier']],
  timePeriod: [['HOURLY', 'common_report.lbl_hourly'], ['WEEKLY', 'common_report.lbl_weekly'], ['DAILY', 'common_report.lbl_daily'], ['MONTHLY', 'common_report.lbl_monthly']],
  invType: [['1', 'common_report.lbl_reportboth'], ['2', 'common_report.lbl38'], ['3', 'common_report.lbl_extracharge']],
  costCalculateWith: [
    ['CONFIGUREDRATE', 'coststock.lbl_configured'], ['LASTPURCHASERATE', 'coststock.lbl_lastprate'], ['RUNNINGPURCHASERATE', 'coststock.lbl_runningprate'],
    ['WACRATE', 'coststock.lbl_wacrate'], ['FIFORATE', 'coststock.lbl_fiforate'], ['TRANSACTIONRATE', 'coststock.lbl_transaction'],
  ],
  stockType: [['0', 'common_report.lbl_category'], ['1', 'common_report.lbl_storeareas']],
  variable: [
    [1, 'report.lbl61'], [2, 'report.lbl_halfhourincrement'], [13, 'report.lbl_hourincrement'], [3, 'report.lbl63'], [4, 'report.lbl64'],
    [5, 'report.lbl65'], [6, 'report.lbl66'], [7, 'report.lbl67'], [14, 'common_report.lbl86'], [8, 'report.lbl68'],
    [9, 'report.lbl_businesssource'], [10, 'report.lbl_session'], [11, 'report.lbl_floor'], [12, 'report.lbl_session_category'],
  ],
  range: [[1, 'report.lbl75'], [2, 'report.lbl69'], [3, 'report.lbl70'], [4, 'report.lbl71'], [5, 'report.lbl72'], [6, 'report.lbl73'], [7, 'report.lbl74']],
  commission: [[1, 'common_report.lbl_waiterreport'], [2, 'report.lbl_businesssource']],
  flashYearRange: [['one', 'common_report.lbl_1year'], ['two', 'common_report.lbl_2year']],
  transactionType: [['0', 'common_report.lbl_select'], ['1', 'common_report.lbl_sales'], ['2', 'common_report.lbl_account'], ['3', 'common_report.lbl_grn'], ['4', 'common_report.lbl_gr']],
  invtransactionTypes: [
    ['PURCHASE', 'common_report.lbl_purchase'], ['RETURN', 'common_report.lbl_purchase_return'], ['MFG', 'common_report.lbl_manufacturing'],
    ['SALES,MFG_CON,ADJ_CON', 'common_report.lbl_consum'], ['WASTAGE,ADJ_WASTAGE,SALES_WASTAGE', 'common_report.lbl_wastage'],
    ['ADJ,PH_ADJ', 'common_report.lbl_adjust_pst'], ['ST_IN', 'common_report.lbl_stockreceived'], ['ST_OUT', 'common_report.lbl_stocktransfer'],
  ],
  adjtransactionTypes: [['', 'common_report.lbl_select'], ['ADJ_CON', 'common_report.lbl_consumption'], ['ADJ_WASTAGE', 'common_report.lbl_wastageadj'], ['ADJ', 'common_report.lbl_adjustment']],
};

/** In English in every language: some reports send the name. */
export const MONTHS = 'January February March April May June July August September October November December'
  .split(' ')
  .map((value, at) => ({ id: String(at + 1), value }));

/** The back office's filter definitions name these pickers. */
// prettier-ignore
export const PICKER_LISTS = new Map(Object.entries({
  openOutlet: 'outlets', openToOutlet: 'outlets', openUser: 'users', openVoidUser: 'users', opensettleBy: 'users', openorderBy: 'users',
  openTerminal: 'terminals', openFloor: 'floors', openMenuItemCategory: 'menuItemCategories', openMenuItemSubCategory: 'menuItemSubCategories',
  openMenuItem: 'menuItems', openBusinessSource: 'businesssource', openOrderType: 'ordertypearray', openVariable: 'variable', openRange: 'range',
  openCommission: 'commission', openMonth: 'month', openYear: 'year', openManagerFlashYear: 'flashYearRange', openNoChargeAccount: 'noChargeAccount',
  openPaymentMethod: 'paymentMethods', openPaymentType: 'paymentTypes', openselectPayment: 'selectPayment', openTransactionType: 'transactionType',
  openDiscountName: 'discounts', openTax: 'taxList', openCurrency: 'currencies', openBackOfficeType: 'botype', openaccountType: 'accountType',
  openAccount: 'accounts', openDriver: 'driver', openTimePeriod: 'timePeriod', openVendor: 'vendorList', openInvCategory: 'invCategories',
  openInvItem: 'invItems', openInvType: 'invType', openCostCalculateWith: 'costCalculateWith', openauditTrailOperation: 'auditTrailOperation',
  openAuditPaymentType: 'masterPayments', openAuditPaymentMethod: 'auditPaymentMethod', openStockType: 'stockType', openRate: 'menuprice',
  openadjtransactionTypes: 'adjtransactionTypes',
}));
