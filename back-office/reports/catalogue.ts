/*
 * Lists the reports that can be asked for, each written as data: an id, a name, a line of filters
 * and the tables to draw up. A table names a source of facts and a line of columns; where these
 * depend on the request, a function builds them from its filters. answerReport takes such an entry
 * and hands its tables to tabulate with the period and the filters. Column lists, filter lists and
 * summary tables that several reports share are constants, so a change to one reaches each report
 * that uses it.
 */
import { Privilege } from '../../src/core/privileges.ts';
import { InventoryFolioType as Type } from '../../src/services/inventory/engine/records.ts';
import type { User } from '../company/tables.ts';
import { hasRight } from '../core/login.ts';
import { asText, type Fields } from '../core/values.ts';
import type { Fact } from './columns.ts';
import { accountMovements, auditTrail, shiftAmounts } from './office-facts.ts';
import * as of from './order-facts.ts';
import { moves, stockDocuments, stockLevels } from './stock-facts.ts';
import type { TableRow } from './tabulate.ts';

/**
 * When `tables` is a function, answerReport calls it anew for each request, with filters already
 * held to the reader's outlets. It may return several tables and may look at the reader's rights,
 * as 'shiftsofday' does to leave out the drawer's rows.
 */
export interface Report {
  id: string;
  /** Its path is "report/NAME", its caption "report.lbl_NAME". */
  name: string;
  /** The mandatory filters, a bar, the optional ones. */
  filters: string;
  /** A report of one fixed table can have templates. */
  tables: TableRow | ((args: Fields, reader: User) => TableRow[]);
}

/**
 * Ids are written as numbers in the catalogue but kept as text, so they have to be compared with
 * strings such as those of CASHIER_REPORTS.
 */
const report = (id: number, name: string, filters: string, tables: Report['tables']): Report => ({
  id: String(id),
  name,
  filters,
  tables,
});
/**
 * `more` holds what few tables need, such as a title, a rank, a period of their own or a `where`
 * that picks facts. It is spread last, so it would also replace the source or the columns.
 */
const table = (source: TableRow['source'], columns: string, more: Partial<TableRow> = {}): TableRow => ({
  source,
  columns,
  ...more,
});
/**
 * Builds the `where` for stock reports: a fact passes when its kind is one of those given and it
 * is not voided. Several kinds can share a report, as stock adjustments, wastage and consumption
 * do. Voided documents have their own report, which tests for the opposite.
 */
const ofKind = (...types: string[]) => ({
  where: (fact: Fact) => types.includes(asText(fact['kindId'])) && !fact['isvoid'],
});

/**
 * The bar at the end closes the mandatory filters, so whatever a report appends to this is
 * optional. A further mandatory filter has to come before the bar, which is why some reports write
 * their line out in full.
 */
const OUTLET = 'dateRangePicker outlet |';
const OUTLETS = 'dateRangePicker outlets |';
/**
 * Already includes user and terminal, so a report that uses it must not name them again. The same
 * goes for includeNoCharge and search, which are part of ORDER and TENDER.
 */
const DISH = 'menuItemCategories menuItemSubCategories menuItem user terminal';
const ORDER = 'orderType businessSource sessions includeNoCharge search';
const TENDER = 'paymentType paymentMethods orderBy settleBy terminal orderType includeNoCharge search';
const ITEM = 'invCategories invItem';
/**
 * These amounts appear together, in this order, in most sales tables. A name added here becomes a
 * column in each of them, including the day's summary and the exports.
 */
const MONEY = 'net discount tax charges tips roundoff total';
/**
 * Needs `moves` as its source. Reports put their own leading columns before it, such as the day
 * and number of the document.
 */
const MOVE = 'item moved unit rate value';

/** The tables that day and cashier reports are put together from, by the request's field that asks for each. */
const SUMMARY = table(of.sales, `${MONEY} paid due orders pax perOrder perGuest`, {
  title: 'Sales',
  turned: true,
});
/**
 * The keys are the request's fields and their order is the order on paper, whatever order the
 * request has. The type allows any string as a key, so a misspelled name elsewhere gives undefined
 * and no type error.
 */
const SECTIONS: Record<string, TableRow> = {
  include_category: table(of.dishes, 'category quantity net', { title: 'Categories' }),
  include_subcategory: table(of.dishes, 'subcategory quantity net', { title: 'Subcategories' }),
  include_ordertype: table(of.sales, 'type orders total', { title: 'Order types' }),
  includetax: table(of.taxes, 'name tax', { title: 'Taxes' }),
  includecharge: table(of.charges, 'name amount', { title: 'Extra charges' }),
  includediscount: table(of.discounts, 'name discount promotion', { title: 'Discounts' }),
  includepayment: table(of.payments, 'method orders amount', { title: 'Payments' }),
  include_businessource: table(of.sales, 'source orders total', { title: 'Business sources' }),
  include_waitersales: table(of.sales, 'waiter orders total', { title: 'Waiters' }),
  include_usersales: table(of.sales, 'user orders total', { title: 'Users' }),
  include_menuitem: table(of.dishes, 'product quantity net', { title: 'Menu items' }),
};
/**
 * The names of the tick boxes, which are not spelled like the fields that `asked` reads: 'tax'
 * here belongs to 'includetax' there. A new section needs its entry in both lists.
 */
const CASHIER_BOXES =
  'includeCategory includeSubCategory includeOrdertype tax charge discount payment include_businessource include_waitersales include_usersales includeMenuitem';
/**
 * Only the text '1' counts as ticked. With nothing ticked the list is empty, and the cashier
 * report consists of SUMMARY alone.
 */
const asked = (args: Fields) =>
  Object.keys(SECTIONS)
    .filter((name) => args[name] === '1')
    .map((name) => SECTIONS[name]);
/**
 * A fixed choice for the day, week and posting reports, which have no tick boxes. These are the
 * same objects as in SECTIONS, so a change to a section shows in both places.
 */
const FLASH = [
  'include_category',
  'include_ordertype',
  'includetax',
  'includediscount',
  'includepayment',
].map((name) => SECTIONS[name]);

/** By the ids of the filters "variable" and "range". */
const VARIABLES =
  ',day,halfHour,type,waiter,user,terminal,category,product,source,session,floor,session category,hour,subcategory'.split(
    ',',
  );
/**
 * The ids come in pairs, the even one for the highest and the odd one for the lowest: 4 ranks by
 * the greatest total, 5 by the smallest. 0 and 1 mean no ranking.
 */
const RANKS = ['', '', 'quantity', 'quantity', 'total', 'total', 'orders', 'orders'];

/**
 * Serves the sales analysis, the hourly report and the best and slow sellers. It does not learn
 * which of them was asked for, so the difference has to come from `variable` and `range` in the
 * request. For example, variable 8, range 3 and rangein 10 give the ten products with the lowest
 * quantity.
 */
function byVariable({ variable, range, rangein }: Fields): TableRow[] {
  // The list begins with a comma so that the ids count from 1: 1 is the day, 8 the product. Id 0
  // finds an empty text, and a missing or unknown id finds undefined; both fall back to the day.
  const keys = VARIABLES[Number(variable)] || 'day';
  const by = RANKS[Number(range)];
  // A count that is missing, zero, negative or no number ends as undefined, so no limit is passed
  // on: '-3' becomes 0 and then undefined.
  const rank = by
    ? { by, least: Number(range) % 2 === 1, count: Math.max(Number(rangein), 0) || undefined }
    : undefined;
  // A quantity, category or product belongs to the lines of an order, not to the order as a whole,
  // so these need the other source. The pattern also matches 'subcategory' and 'session category'.
  // Guests and the average per order are shown only in the table of whole orders.
  const ofDishes = by === 'quantity' || /category|product/.test(keys);
  return [
    ofDishes
      ? table(of.lines, `${keys} orders quantity net total`, { rank })
      : table(of.sales, `${keys} orders pax net total perOrder`, { rank }),
  ];
}

/**
 * Any other value of the filter, or none, gives a table by day.
 */
const PERIODS: Partial<Record<string, string>> = { HOURLY: 'hour', WEEKLY: 'weekday', MONTHLY: 'month' };
const byPeriod = (args: Fields) => [
  table(of.sales, `${PERIODS[asText(args['timeperiod'])] ?? 'day'} orders pax ${MONEY}`),
];

/**
 * Makes three tables, for the day, the month so far and the year so far, and three more for the
 * year before when the request's `year` is 'two'. Each table carries its own period, because the
 * one that answerReport reads from the request covers just the day.
 */
function managerFlash(args: Fields): TableRow[] {
  const [day, yearStart] = [asText(args['dateYearOne']), asText(args['ytdYearOne'])];
  // Dates are cut as text: the first eight characters of '2024-03-15' are '2024-03-', and '01'
  // makes it the first of the month. The start of the year comes from the request, so it need not
  // be 1 January.
  const starts = { Day: day, 'Month to date': `${day.slice(0, 8)}01`, 'Year to date': yearStart };
  return (args['year'] === 'two' ? [0, 1] : [0]).flatMap((back) => {
    // Only the year is changed, month and day stay as they are: with `back` 1, '2024-03-15'
    // becomes '2023-03-15'. With `back` 0 the date comes out the same, so both years go through
    // the same code.
    const moved = (date: string) => `${Number(date.slice(0, 4)) - back}${date.slice(4)}`;
    return Object.entries(starts).map(([title, from]) =>
      table(of.sales, `orders pax ${MONEY}`, {
        title: back ? `${title}, a year before` : title,
        period: { from: moved(from), to: moved(day) },
      }),
    );
  });
}

/**
 * Drops an order only when both hold: it was absorbed by another and the request sets the field to
 * '1'. Without that field, absorbed orders stay in the report of voided ones.
 */
const notAbsorbed = (fact: Fact, args: Fields) =>
  !(fact['absorbedBy'] && args['include_voided_by_splitormerge'] === '1');
/**
 * No account type, or '3', lets all accounts through. Otherwise the id must match exactly as text,
 * so a fact with a number in accountTypeId would not match.
 */
const ofAccountType = (fact: Fact, { accounttype }: Fields) =>
  !accounttype || accounttype === '3' || fact['accountTypeId'] === accounttype;
/** For a cashier who counts blind. */
const outsideDrawer = { where: ({ kind }: Fact) => kind !== 'drawer' };
const delivered = { where: (fact: Fact) => fact['typeId'] === '4' };

/** By the group's key; its caption is "report.lbl_KEY" in small letters. */
// prettier-ignore
export const CATALOGUE: Record<string, Report[]> = {
  SalesReport: [
    report(174, 'dayreport', 'date outlet | includeNoCharge', () => [SUMMARY, ...FLASH]),
    report(115, 'weekreport', 'date outlet | includeNoCharge', () => [table(of.sales, `day weekday orders pax ${MONEY}`), ...FLASH]),
    report(116, 'managerflash', 'date outlet flashYearRange | includeNoCharge', managerFlash),
    report(17, 'salesbyorder', `${OUTLET} user terminal ${ORDER}`, table(of.sales, `day order receipt time type user ${MONEY} paid`)),
    report(107, 'salesbyday', `${OUTLETS} user terminal ${ORDER}`, table(of.sales, `day outlet orders pax ${MONEY}`)),
    report(114, 'salesbyperiod', 'timePeriod dateRangePicker month year outlet | user terminal orderType includeNoCharge', byPeriod),
    report(108, 'salesanalysis', 'dateRangePicker outlet variable range | rangeIn user terminal orderType includeNoCharge', byVariable),
    report(352, 'salesbyhour', `${OUTLET} user terminal orderType includeNoCharge`, byVariable),
    report(190, 'salesbystaff', 'dateRangePicker outlet commission | orderType search', (args) => [table(of.sales, `${Number(args['commissionunkid']) === 2 ? 'source' : 'waiter'} orders pax net tips total`)]),
    report(349, 'salesbyoutlet', OUTLETS, table(of.sales, `*outlet type orders ${MONEY}`)),
    report(250, 'deliveries', `${OUTLET} driver user search`, table(of.sales, 'day order time guest driver total paid', delivered)),
  ],
  MenuItemSalesReport: [
    report(102, 'itemsales', `${OUTLETS} ${DISH} ${ORDER}`, table(of.lines, '*category product code quantity net total')),
    report(101, 'itemsalesbyorder', `${OUTLET} ${DISH} ${ORDER}`, table(of.lines, 'day order time product user quantity net total')),
    report(326, 'itemsalesbyday', `${OUTLET} ${DISH} orderType includeNoCharge search`, table(of.lines, '*day product quantity net total')),
    report(103, 'modifiersales', `${OUTLET} user terminal orderType search`, table(of.modifiers, 'product quantity net total')),
    report(350, 'bestsellers', `${OUTLET} rangeIn user terminal orderType includeNoCharge`, byVariable),
    report(351, 'slowsellers', `${OUTLET} rangeIn user terminal orderType includeNoCharge`, byVariable),
  ],
  CashierReport: [
    report(169, 'cashiersales', `${OUTLET} user ${CASHIER_BOXES} includeNoCharge`, (args) => [SUMMARY, ...asked(args)]),
    report(248, 'shiftsofday', 'date | user shifts', (_, reader) => [table(shiftAmounts, '*shift *kind name amount', hasRight(reader, Privilege.viewShiftBalance) ? {} : outsideDrawer)]),
    report(328, 'paymentsbymethod', `dateRangePicker outlets selectPayment | ${TENDER}`, (args) => [table(of.payments, `${args['payment'] === '2' ? 'methodType' : 'method'} orders amount`)]),
    report(331, 'paymentsbyorder', `${OUTLET} ${TENDER}`, table(of.payments, 'day order receipt method account takenBy amount')),
  ],
  TaxReport: [
    report(111, 'taxes', `${OUTLETS} taxList user terminal includeNoCharge search`, table(of.taxes, 'name percent taxable tax')),
    report(259, 'taxanalysis', 'dateRangePicker outlets botype | user includeNoCharge search', ({ type }) => [table(of.taxes, `*name ${['day receipt', 'day', 'month'][Number(type)] ?? 'day'} taxable tax`)]),
    report(110, 'discounts', `${OUTLET} discountName user terminal orderType includeNoCharge search`, table(of.discounts, '*name day order user reason discount promotion')),
  ],
  AccountReport: [
    report(113, 'accountbalances', 'dateRangePicker accountType | accounts ignoreZeroBalance search', table(accountMovements, 'account before debit credit balance', { where: ofAccountType })),
    report(112, 'accountstatements', 'dateRangePicker | accounts ignoreZeroBalance', table(accountMovements, '*account day description debit credit standing')),
    report(257, 'nochargebyaccount', `${OUTLETS} noChargeAccount user terminal search`, table(of.uncharged(of.sales), 'account orders net total')),
    report(256, 'nochargeorders', `${OUTLET} noChargeAccount user terminal search`, table(of.uncharged(of.sales), 'day order time account user net total')),
    report(255, 'nochargeitems', `${OUTLETS} noChargeAccount ${DISH} search`, table(of.uncharged(of.lines), '*category product quantity net total')),
  ],
  AuditReport: [
    report(117, 'voidedorders', `${OUTLET} user void_user terminal includeVoidedBySplitorMerge search`, table(of.voidedOrders, 'day order time state user voidedBy reason total', { where: notAbsorbed })),
    report(118, 'voideditems', `${OUTLET} user terminal search`, table(of.voidedLines, 'day order product user reason quantity total')),
    report(120, 'voidedpayments', `${OUTLET} user terminal search`, table(of.voidedPayments, 'day order method takenBy amount')),
    report(184, 'audittrail', 'dateRangePicker | operation user search', table(auditTrail, 'day time user operation description')),
  ],
  PurchaseReport: [
    report(203, 'purchaseorders', `${OUTLET} vendor user search`, table(stockDocuments, 'day number vendor state user total', ofKind(Type.purchaseOrder))),
    report(219, 'goodsreceipts', `${OUTLET} vendor user search`, table(stockDocuments, 'day number vendor user total', ofKind(Type.goodsReceipt))),
    report(265, 'goodsreturns', `${OUTLET} vendor user search`, table(stockDocuments, 'day number vendor user total', ofKind(Type.goodsReturn))),
    report(218, 'purchaseditems', `${OUTLETS} vendor ${ITEM} user search`, table(moves, `*vendor day number ${MOVE}`, ofKind(Type.goodsReceipt))),
    report(266, 'returneditems', `${OUTLET} vendor ${ITEM} user search`, table(moves, `*vendor day number ${MOVE}`, ofKind(Type.goodsReturn))),
    report(304, 'voideddocuments', `${OUTLET} vendor void_user search`, table(stockDocuments, 'day number kind vendor voidedBy reason total', { where: (fact) => !!fact['isvoid'] })),
  ],
  StockReport: [
    report(199, 'stockonhand', `date outlets costCalculateWith | ${ITEM} ignoreZeroStock`, () => [table(stockLevels, '*outlet category item stock unit rate value')]),
    report(301, 'stockvaluation', `dateRangePicker outlet costCalculateWith | ${ITEM} ignoreZeroStock`, table(stockLevels, '*category item unit opening received issued stock rate value')),
    report(201, 'lowstock', 'date outlet | invCategories', () => [table(stockLevels, 'item category stock minimum unit', { where: ({ stock, minimum }) => !!minimum && Number(stock) < Number(minimum) })]),
    report(235, 'countsheet', 'date outlet stockType | invCategories storageAreas showStockOnHand', (args) => [table(stockLevels, `${args['filter_type'] === 'location' ? '*area' : '*category'} item unit${args['addbookstock'] === '1' ? ' stock' : ''} counted`)]),
    report(321, 'stockmovements', `${OUTLET} invtransactionTypes ${ITEM}`, table(moves, `day number kind ${MOVE}`)),
    report(215, 'stockcounts', `${OUTLET} ${ITEM} user search`, table(moves, `day number ${MOVE}`, ofKind(Type.physicalStock))),
    report(216, 'stockadjustments', `${OUTLET} adjtransactionTypes ${ITEM} user search`, table(moves, `day number kind ${MOVE}`, ofKind(Type.stockAdjustment, Type.wastage, Type.consumption))),
    report(217, 'production', `${OUTLET} ${ITEM} user search`, table(moves, `day number ${MOVE}`, ofKind(Type.manufacture))),
    report(227, 'stocktransfers', `${OUTLET} toOutlet ${ITEM} user search`, table(moves, `day number toOutlet ${MOVE}`, ofKind(Type.stockTransfer))),
  ],
  ExportReport: [
    report(314, 'orderexport', `${OUTLET} user terminal floor`, table(of.sales, `day order receipt time type state floor table user guest pax ${MONEY} paid due`)),
    report(281, 'dayexport', `${OUTLET} includeNoCharge`, table(of.sales, `day orders pax ${MONEY}`)),
    report(316, 'paymentexport', OUTLET, table(of.payments, 'day order receipt method methodType account takenBy amount')),
    report(280, 'itemexport', 'month year outlets | menuItemCategories menuItemSubCategories includeNoCharge', table(of.lines, 'category subcategory product code quantity net total')),
    report(167, 'taxreturn', 'month year outlets | includeNoCharge', table(of.taxes, 'day receipt name percent taxable tax')),
    report(353, 'accountingposting', 'date outlet | downloadDataOnly', () => [SUMMARY, ...FLASH]),
  ],
};

/**
 * The groups put into one list, for finding a report without knowing its group. It is built once
 * on loading, and its entries are the same objects as in CATALOGUE.
 */
export const REPORTS = Object.values(CATALOGUE).flat();

/** What a terminal's cashier report page offers; they fit a roll of paper. */
export const CASHIER_REPORTS = ['169', '248', '174'];
