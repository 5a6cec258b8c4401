/*
 * Turns catalogue entries into the definitions by which an application lists reports, asks for
 * their filters and offers their columns. One exported function covers the whole catalogue by
 * group, the other only the cashier's reports, and both pass each report through definitionOf,
 * which has columnDefinitions work out the columns. The user affects nothing but the favourite
 * mark. Definitions name their filters by field, while FILTER_FIELDS describes the fields
 * themselves.
 */
import {
  ColumnBit,
  type ReportColumnDefinition,
  type ReportDefinition,
  type ReportFilterField,
  type ReportGroup,
} from '../../src/services/reports/report-records.ts';
import type { User } from '../company/tables.ts';
import { CASHIER_REPORTS, CATALOGUE, type Report, REPORTS } from './catalogue.ts';
import { COLUMNS } from './columns.ts';
import { ownColumns } from './tabulate.ts';

type Filter = Omit<ReportFilterField, 'mandatory'>;

const filters = (type: Filter['type'], labels: Record<string, string>): Filter[] =>
  Object.entries(labels).map(([key, label]) => {
    // 'outlet openOutlet' becomes the field `outlet` with the picker `openOutlet`. A key without a
    // space, such as `outlets`, leaves the picker undefined.
    const [field, picker] = key.split(' ');
    return { field, type, function: picker, label, value: 'All', display: true };
  });

/** A dropdown's key also names its picker in the application. */
// prettier-ignore
export const FILTER_FIELDS = [
  ...filters('date', { dateRangePicker: 'From', date: 'Date' }),
  ...filters('search', { search: 'Search', rangeIn: 'How many' }),
  ...filters('dropdown', {
    'outlet openOutlet': 'Outlet', 'toOutlet openToOutlet': 'To outlet', 'user openUser': 'User', 'void_user openVoidUser': 'Voided by',
    'orderBy openorderBy': 'Ordered by', 'settleBy opensettleBy': 'Settled by', 'terminal openTerminal': 'Terminal', 'floor openFloor': 'Floor',
    'menuItem openMenuItem': 'Menu item', 'businessSource openBusinessSource': 'Business source', 'orderType openOrderType': 'Order type',
    'variable openVariable': 'By', 'range openRange': 'Range', 'commission openCommission': 'For', 'month openMonth': 'Month',
    'year openYear': 'Year', 'flashYearRange openManagerFlashYear': 'Years', 'noChargeAccount openNoChargeAccount': 'No-charge account',
    'paymentType openPaymentType': 'Payment type', 'selectPayment openselectPayment': 'By', 'discountName openDiscountName': 'Discount',
    'taxList openTax': 'Tax', 'botype openBackOfficeType': 'By', 'accountType openaccountType': 'Account type', 'driver openDriver': 'Driver',
    'timePeriod openTimePeriod': 'Time period', 'vendor openVendor': 'Vendor', 'invItem openInvItem': 'Item',
    'costCalculateWith openCostCalculateWith': 'Valued at', 'operation openauditTrailOperation': 'Operation', 'stockType openStockType': 'By',
    'adjtransactionTypes openadjtransactionTypes': 'Kind',
  }),
  ...filters('multiDropdown', {
    outlets: 'Outlets', sessions: 'Sessions', shifts: 'Shifts', accounts: 'Accounts', invCategories: 'Categories', storageAreas: 'Storage areas',
    menuItemCategories: 'Categories', menuItemSubCategories: 'Subcategories', paymentMethods: 'Payment methods', invtransactionTypes: 'Kinds',
  }),
  ...filters('checkbox', {
    tax: 'Taxes', charge: 'Extra charges', discount: 'Discounts', payment: 'Payments', includeNoCharge: 'With no-charge orders',
    includeVoidedBySplitorMerge: 'With split and merged orders', includeCategory: 'Categories', includeSubCategory: 'Subcategories',
    includeMenuitem: 'Menu items', includeOrdertype: 'Order types', include_businessource: 'Business sources', include_usersales: 'Users',
    include_waitersales: 'Waiters', ignoreZeroStock: 'Only what is in stock', ignoreZeroBalance: 'Only open accounts',
    showStockOnHand: 'With the book stock', downloadDataOnly: 'Only download the data',
  }),
];

/**
 * Membership is tested by object identity, so these must be the very report objects of the
 * catalogue, not copies.
 */
const INVENTORY = [...CATALOGUE['PurchaseReport'], ...CATALOGUE['StockReport']];

/** The accounting posting is run like a report, though it stands among the exports. */
const isExport = (report: Report) => CATALOGUE['ExportReport'].includes(report) && report.id !== '353';

function columnDefinitions(report: Report): ReportColumnDefinition[] {
  // Where `tables` is a function there is no fixed list to read columns from. Exports offer none
  // either, but report 353 does not count as an export and goes on.
  if (typeof report.tables === 'function' || isExport(report)) return [];
  const { shown, group, total } = ColumnBit;
  // `column_type` follows from the column itself and `default_value` from the report's settings.
  // `net` has an `of`, so its type is shown | total, and without `hastotal` its default is only
  // shown. Both settings are taken out of the spread so that they do not end up in the definition.
  // Each column name must be a key of COLUMNS, or reading `of` throws.
  return ownColumns(report.tables).map(({ hasgroup, hastotal, ...column }) => ({
    ...column,
    width: column.align === 'Right' ? 1 : 2,
    column_type: shown | (COLUMNS[column.columnname].of ? total : group),
    default_value: shown | (hasgroup ? group : 0) | (hastotal ? total : 0),
  }));
}

function definitionOf(report: Report, user: User): ReportDefinition {
  const { id, name } = report;
  // Names before the bar are mandatory, those after it optional: 'outlet date|user' gives
  // ['outlet', 'date'] and ['user']. Splitting an empty half yields one empty string, which
  // filter(Boolean) drops, so '|user' has an empty mandatory list. The bar itself is needed, since
  // without it `filter` would be undefined.
  const [mandatory_filter, filter] = report.filters
    .split('|')
    .map((names) => names.split(' ').filter(Boolean));
  // The favourites are split at the commas before the lookup, so that id '35' is not found inside
  // '353'.
  return {
    privilege: id,
    activeId: id,
    reportname: `lbl_${name}`,
    api: `report/${name}`,
    mrt: `${name}.mrt`,
    action: name,
    languageJson: { reportName: `report.lbl_${name}` },
    mandatory_filter,
    filter,
    viewOption: [
      'reset',
      ...(CASHIER_REPORTS.includes(id) ? ['print'] : []),
      isExport(report) ? 'xlxs' : 'report',
    ],
    outletType: INVENTORY.includes(report) ? 'OUTLET,STORE,BOTH' : 'OUTLET,BOTH',
    crtColumns: columnDefinitions(report),
    isFavourite: user.favouriteids.split(',').includes(id) ? '1' : '0',
    isShow: 1,
  };
}

/**
 * Groups keep the order of the catalogue, and a key such as PurchaseReport gives the label
 * lbl_purchasereport.
 */
export const reportGroups = (user: User): ReportGroup[] =>
  Object.entries(CATALOGUE).map(([key, reports]) => ({
    key,
    groupname: `lbl_${key.toLowerCase()}`,
    isShow: 1,
    list: reports.map((report) => definitionOf(report, user)),
  }));

/**
 * Goes through the ids rather than the reports, so the list follows the order of CASHIER_REPORTS.
 * An id that matches no report adds nothing.
 */
export const cashierReports = (user: User): ReportDefinition[] =>
  CASHIER_REPORTS.flatMap((id) => REPORTS.filter((report) => report.id === id)).map((report) =>
    definitionOf(report, user),
  );
