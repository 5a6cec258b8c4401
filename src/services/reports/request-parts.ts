// Fields and description parts that several reports share. A field's constant bears its name on the wire.
import { dateText, readDate } from '../../core/dates/date-forms.ts';
import type { TextKey } from '../../core/texts/text.ts';
import {
  between,
  caption,
  choice,
  chosen,
  day,
  id,
  ids,
  labelled,
  movedDate,
  names,
  type Part,
  type RequestRow,
  type Rule,
  type Run,
  ticked,
  typed,
} from './request-rules.ts';

export const FIELDS = {
  format: 'Y-m-d',
  searchtext: typed('search'),
  userid: id('user'),
  terminalunkid: id('terminal'),
  outletunkid: id('outlet'),
  templateunkid: ((run) => run.template) as Rule,
  order_type: id('orderType'),
  seasonmasterunkid: ids('sessions'),
  businesssourceunkid: id('businessSource'),
  include_no_charge: ticked('includeNoCharge'),
  menusubgroupunkid: ids('menuSubGroups'),
  productunkid: id('menuItem'),
  costing_method: id('costCalculateWith'),
  accountunkid: id('noChargeAccount'),
  exclude_voided_by_splitormerge: ((run) => run.setting) as Rule,
  categorysalewithdiscount: ticked('showTaxableValueOfSales'),
  include_cityledger: ticked('includecityledger'),
  vendorunkid: id('vendor'),
  itemmasterunkid: id('invItem'),
  categoryunkid: ids('invCategories'),
  filterunkid: ids('invCategories'),
  invreporttype: id('invType'),
  ignorestock: ticked('ignoreZeroStock', 'True', 'False'),
  ignoreZeroBalance: ticked('ignoreZeroBalance', 'True', 'False'),
};

export const RANGE = { startDate: day('startDate'), endDate: day('endDate'), format: FIELDS.format };

const orElse =
  (key: TextKey, english: string): Part =>
  (run) =>
    run.text(key) || english;

const ACCOUNT_TYPES: Partial<Record<number, TextKey>> = {
  1: 'common_report.lbl_reportcityledger',
  2: 'common_report.lbl_reportsupplier',
  3: 'common_report.lbl_allaccounttype',
};

const CHARGED_TYPES: TextKey[] = [
  'outlet.lbl17',
  'outlet.lbl18',
  'navigation.lbl23',
  'navigation.lblDeliveryManager',
];

function orderTypes(run: Run): string {
  const type = names('orderType')(run);
  if (!run.values['includeNoCharge']) return type || CHARGED_TYPES.map((key) => run.text(key)).join(',');
  return type ? `${type},${run.text('navigation.lbl_nocharge')}` : run.text('front_common.lbl_all');
}

const range = between(RANGE.startDate, RANGE.endDate);
const Year = choice(() => 'Year', 'year');
const PERIODS: Partial<Record<string, Part[]>> = {
  HOURLY: [range],
  WEEKLY: [range],
  DAILY: [choice(() => 'Month', 'month'), Year],
  MONTHLY: [Year],
};

export const PARTS = {
  range,
  oneDay: labelled('common_report.lbl1', (run) => run.showDate(day('date')(run))),
  period: ((run) =>
    (PERIODS[id('timePeriod')(run)] ?? [])
      .map((part) => part(run))
      .filter(Boolean)
      .join('; ')) as Part,
  Outlet: choice('common_report.lbl3', 'outlet'),
  Outlets: choice('common_report.lbl3', 'outlets'),
  Terminal: choice('common_report.lbl5', 'terminal'),
  User: choice('common_report.lbl4', 'user'),
  VoidUser: choice('common_report.lbl4', 'void_user'),
  Menuitem: choice('common_report.lbl7', 'menuItem'),
  BusinessSource: choice('report.lbl_businesssource', 'businessSource'),
  OrderType: choice('report.lbl63', 'orderType'),
  OrderTypes: labelled('report.lbl63', orderTypes),
  Session: choice('report.lbl_session', 'sessions'),
  Search: labelled(orElse('report.lbl32', 'Search...'), FIELDS.searchtext),
  CostCalculate: choice('report.lbl_reportsetting', 'costCalculateWith'),
  NoChargeAccount: choice('report.lbl_nochargeaccount', 'noChargeAccount'),
  PaymentMethod: choice('common_report.lbl9', 'paymentMethod'),
  PaymentType: choice('common_report.lbl12', 'paymentType'),
  Currency: choice('report.lbl_currency', 'currency'),
  Vendor: choice('purchaseorder.lbl_vendor', 'vendor'),
  Product: choice('purchaseorder.lbl_pro', 'invItem'),
  Inventoryitem: choice('purchaseorder.lbl_poitem', 'invItem'),
  InventoryCategory: choice('category.lbl1', 'invCategories'),
  ItemCategory: choice('common_report.lbl6', 'invCategories'),
  IgnoreStock: labelled('report.lbl_ignore', FIELDS.ignorestock),
  IgnoreZeroBalance: labelled(
    orElse('report.lbl_ignore_balance', 'Ignore Zero Balance'),
    FIELDS.ignoreZeroBalance,
  ),
  AccountType: labelled('front_common.lbl_accounttype', (run) => {
    const key = ACCOUNT_TYPES[Number(id('accountType')(run))];
    return key && run.text(key);
  }),
};

/** A text that doesn't begin with a number gives NaN, which travels as null. */
export const count =
  (otherwise: number): Rule =>
  (run) =>
    parseInt(typed('rangeIn')(run) || `${otherwise}`, 10);

export const sixDaysBefore: Rule<string> = (run) =>
  movedDate(run, (year, month, date) => [year, month, date - 6]);

/** The back office reads it the other way round: "1" leaves them out. */
export const voidFlag: Rule = (run) =>
  run.setting && !run.values['includeVoidedBySplitorMerge'] ? '1' : '0';

export const stockFilterIds: Rule = (run) =>
  ids(run.values['invCategories'] ? 'invCategories' : 'storageAreas')(run);

// prettier-ignore
const CASHIER_CAPTIONS = [
  'receiptsummary', 'receipts', 'payments', 'voidreceipts', 'pax', 'salesperreceipt', 'salesperpax', 'salessummary',
  'totalamount', 'tax', 'discount', 'tip', 'extracharge', 'roundoff', 'totalsaleswithouttip', 'totalsales', 'settled',
  'balance', 'categorysummary', 'subcategorysummary', 'total', 'taxsummary', 'chargesummary', 'discountsummary',
  'paymentsummary', 'ordertype', 'menuitem', 'nocharge',
] as const;

export const cashierCaptions = {
  ...Object.fromEntries(
    CASHIER_CAPTIONS.map((name) => [`lbl_${name}`, caption(`cashier_sales_report.lbl_${name}`)]),
  ),
  lbl_buisness_source: caption('front_common.lbl_businesssouce'),
  lbl_waiterwisesales: caption('front_common.lbl_waiterwisesales'),
  lbl_userwisesales: caption('front_common.lbl_userwisesales'),
};

/** The first day of the financial year in which the chosen date lies. */
export function financialYearStart(run: Run): string {
  const [month, date] = [run.company.financialMonth, run.company.financialDate].map(
    (part) => Number(part) || 1,
  );
  const start = (yearsBack: number) => movedDate(run, (year) => [year - yearsBack, month - 1, date]);
  return start(day('date')(run) < start(0) ? 1 : 0);
}

function yearBefore(text: string): string {
  const date = readDate(text);
  date.setFullYear(date.getFullYear() - 1);
  return dateText(date);
}

export const managerFlashInfo: RequestRow['info'] = (run) => {
  const years = id('flashYearRange')(run);
  const [date, ptd, ytd] = [
    day('date')(run),
    movedDate(run, (year, month) => [year, month, 1]),
    financialYearStart(run),
  ];
  return {
    mrt: `ManagerFlashReportYear${years === 'one' ? 'One' : 'Two'}.mrt`,
    languageJson: {
      reportName: run.text('report.lbl19'),
      page: run.text('common.lbl81'),
      of: run.text('common.lbl82'),
      dateYearOne: date,
      ptdYearOne: ptd,
      ytdYearOne: ytd,
      date: run.text('common_report.lbl77'),
      ptd: run.text('common_report.lbl78'),
      ytd: run.text('common_report.lbl79'),
      ...(years === 'two' && {
        dateYearTwo: yearBefore(date),
        ptdYearTwo: yearBefore(ptd),
        ytdYearTwo: yearBefore(ytd),
      }),
    },
  };
};

/** The layouts of the payment reports come with and without the currency's sign. A summary says what it is by. */
export const paymentInfo =
  (name: string, suffix = ''): RequestRow['info'] =>
  ({ values }, { languageJson }) => ({
    mrt: `${name}Report${values['showCurrency'] ? 'WithSign' : ''}${suffix}.mrt`,
    languageJson: name.endsWith('Summary')
      ? { ...languageJson, payment: chosen(values, 'selectPayment')[0]?.id ?? '' }
      : languageJson,
  });
