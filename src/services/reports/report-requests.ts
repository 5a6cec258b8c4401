// What each report sends, field by field in the back office's order, and how it describes its filters.
import {
  cashierCaptions,
  count,
  FIELDS,
  financialYearStart,
  managerFlashInfo,
  PARTS,
  paymentInfo,
  RANGE,
  sixDaysBefore,
  stockFilterIds,
  voidFlag,
} from './request-parts.ts';
import {
  between,
  type Body,
  caption,
  choice,
  day,
  id,
  ids,
  labelled,
  names,
  type Part,
  type RequestRow,
  ticked,
} from './request-rules.ts';

// prettier-ignore
const {
  format, searchtext, userid, terminalunkid, outletunkid, templateunkid, order_type, seasonmasterunkid, businesssourceunkid,
  include_no_charge, menusubgroupunkid, productunkid, costing_method, accountunkid, exclude_voided_by_splitormerge,
  categorysalewithdiscount, include_cityledger, vendorunkid, itemmasterunkid, categoryunkid, filterunkid, invreporttype,
  ignorestock, ignoreZeroBalance,
} = FIELDS;
// prettier-ignore
const {
  range, oneDay, period, Outlet, Outlets, Terminal, User, VoidUser, Menuitem, BusinessSource, OrderType, OrderTypes, Session,
  Search, CostCalculate, NoChargeAccount, PaymentMethod, PaymentType, Currency, Vendor, Product, Inventoryitem,
  InventoryCategory, ItemCategory, IgnoreStock, IgnoreZeroBalance, AccountType,
} = PARTS;

/**
 * Spread after PLACE, MENU or STOCK, this swaps the single outlet for the list without moving the
 * field. In row 257 the body still runs userid, terminalunkid, outletunkid, templateunkid, but
 * outletunkid now comes from `outlets`. Spread before them it would be lost, since the later value
 * wins.
 */
const OUTLETS = { outletunkid: ids('outlets') };
/**
 * The one date goes out as startDate, followed by format, without an endDate. Rows 116, 248 and
 * 353 also take a single `date` but write it out themselves, because they send it under other
 * names.
 */
const ONE_DAY = { startDate: day('date'), format };
/**
 * PLACE, VOIDED and MENU grow from this, so a field added or moved here shifts every row built on
 * them. Rows that need another order start from RANGE instead: 119 sends outletunkid, userid and
 * terminalunkid first and searchtext only after the payment fields.
 */
const HEAD = { ...RANGE, searchtext, userid };
/**
 * The terminal goes before the outlet, the reverse of `here`, which only words the description. A
 * row that repeats a name from this group, as byVariable does with searchtext, changes the value
 * and leaves the position.
 */
const PLACE = { ...HEAD, terminalunkid, outletunkid };
/**
 * userid keeps its place between searchtext and terminalunkid but carries the `void_user` filter.
 * Row 304 needs another order and sets the same value by hand, while 117, 118 and 120 send userid
 * and void_user as two separate fields.
 */
const VOIDED = { ...PLACE, userid: id('void_user') };
// prettier-ignore
const MENU = { ...HEAD, productunkid, categoryunkid: ids('menuItemCategories'), subcategoryunkid: ids('menuItemSubCategories'), terminalunkid, outletunkid };
/**
 * The two payment builders place this block differently: the detail body has it right after the
 * outlet, the summary body after the currency. It fixes only the order of the three fields among
 * themselves.
 */
const BY_USERS = { orderbyuserid: id('orderBy'), settlebyuserid: id('settleBy'), terminalunkid };
/**
 * Both payment bodies put the type before the methods. Row 119 can't share this block, because it
 * reads `auditPaymentType` and `auditPaymentMethod` and sends them under other field names.
 */
const TENDERS = { mastertypeunkid: id('paymentType'), masterunkid: ids('paymentMethods') };
/**
 * include_cityledger stays out of this block because row 115 doesn't send it; 174 and 116 add it
 * right behind.
 */
const FLASH = { templateunkid, exclude_voided_by_splitormerge, categorysalewithdiscount, include_no_charge };
/**
 * In row 199 OUTLETS follows this block, so the body runs startDate, format, outletunkid,
 * itemmasterunkid, filterunkid, ignorestock, costing_method, with the outlet list in third place.
 * Rows 201 and 235 send filterunkid without itemmasterunkid and ignorestock, and so name their
 * fields singly.
 */
const STOCK = { outletunkid, itemmasterunkid, filterunkid, ignorestock };

/**
 * What a row sends and what it says are two separate lists, and nothing checks one against the
 * other: a filter added to a body is described only if its part is added too. The order is that of
 * the wording, not of the body. Rows spread this array into a new one, so the parts they add don't
 * reach the shared list.
 */
const here = [range, Outlet, Terminal, User];
/**
 * Differs from `here` only in Outlets, the counterpart of the OUTLETS body field. Rows 102, 107,
 * 111, 255 and 257 use the two together; moving a row from one outlet to several means changing
 * both its body and its description.
 */
const there = [range, Outlets, Terminal, User];
/**
 * VoidUser replaces User because the rows that use this send the `void_user` filter as their
 * userid.
 */
const voided = [range, Outlet, Terminal, VoidUser];
// prettier-ignore
const menu = [choice('common_report.lbl6', 'menuItemCategories'), choice('subcategory.lbl1', 'menuItemSubCategories'), Menuitem];
/**
 * The names `orderBy` and `settleBy` must stay the same as in BY_USERS, or the description would
 * speak of other values than the body sends. The terminal comes first here although the body has
 * it last of the three.
 */
const byUsers = [
  Terminal,
  choice('report.lbl_orderby', 'orderBy'),
  choice('report.lbl_settleby', 'settleBy'),
];
/**
 * Rows 122 and 318 have costing_method in their body whether or not showCostBasedOnBOM is set, but
 * mention it only when it is. The test has to sit inside the function, because the rows are built
 * once, when the module loads, and the values exist only in a run.
 */
const costOnRequest: Part = (run) => (run.values['showCostBasedOnBOM'] ? CostCalculate(run) : '');

/**
 * A body field can be a fixed value, such as foliotypeunkid 7, or a function of the run, which
 * building the row doesn't call. Without `info`, getReport passes on the caller's record as it is.
 * Otherwise the result is laid over that record, so it need hold only what changes: row 235
 * returns just languageJson, and api and mrt stay.
 */
const row = (body: Body, says: Part[], info?: RequestRow['info']): RequestRow => ({ body, says, info });

// prettier-ignore
const byVariable = (what: Body, ...says: Part[]) =>
  row({ ...PLACE, searchtext: '', ...what, templateunkid, order_type, include_no_charge }, [...here, ...says, OrderType]);
/**
 * Only the row ties this name to the number in its body: 350 sends range 2 and says "Most n Qty",
 * 351 sends 3 and says "Least n Qty", 352 sends 1 and says "All". Change one and the other must
 * follow. The caption is the one that row 108 puts before its choice of range.
 */
const fixedRange = (name: string) => labelled('common_report.lbl81', () => name);
// prettier-ignore
const paymentDetail = (info: RequestRow['info']) =>
  row({ ...RANGE, outletunkid, ...BY_USERS, ...TENDERS, currencyunkid: id('currency'), showcurrency: ticked('showCurrency'), searchtext, templateunkid, order_type, include_no_charge },
    [range, Outlet, ...byUsers, PaymentMethod, OrderType, Currency, Search], info);
// prettier-ignore
const paymentSummary = (info: RequestRow['info']) =>
  row({ ...RANGE, ...OUTLETS, payment: id('selectPayment'), ...TENDERS, showcurrency: ticked('showCurrency'), currencyunkid: id('currency'), ...BY_USERS, order_type, searchtext, templateunkid, include_no_charge },
    [range, Outlets, ...byUsers, PaymentMethod, PaymentType, OrderType, Currency, Search], info);
// prettier-ignore
const voidedVouchers = (foliotypeunkid: number) =>
  row({ ...VOIDED, itemmasterunkid, foliotypeunkid, categoryunkid, templateunkid }, [...voided, Inventoryitem, ItemCategory, Search]);
// prettier-ignore
const transfers = (to_outletunkid: Body[string]) =>
  row({ ...PLACE, to_outletunkid, itemmasterunkid, categoryunkid, templateunkid },
    [range, Outlet, choice('common_report.lbl3', 'toOutlet'), Terminal, User, Inventoryitem, InventoryCategory, Search]);

/** By report id; ids that share a row stand in one key. A field that is named again keeps its first place. */
// prettier-ignore
const ROWS: Record<string, RequestRow> = {
  // Menu items
  101: row({ ...MENU, templateunkid, order_type, seasonmasterunkid, businesssourceunkid, include_no_charge, menusubgroupunkid }, [...here, ...menu, BusinessSource, OrderType, Session, Search]),
  102: row({ ...MENU, ...OUTLETS, templateunkid, businesssourceunkid, order_type, seasonmasterunkid, include_no_charge, menusubgroupunkid }, [...there, ...menu, BusinessSource, OrderType, Session, Search]),
  326: row({ ...MENU, templateunkid, order_type, include_no_charge, menusubgroupunkid }, [...here, ...menu, OrderType, Search]),
  103: row({ ...MENU, order_type, templateunkid, menusubgroupunkid }, [...here, ...menu, OrderType, Search]),
  122: row({ ...MENU, costing_method, menusubgroupunkid, include_no_charge }, [...here, ...menu, costOnRequest, Search]),
  318: row({ ...MENU, costing_method, templateunkid, menusubgroupunkid, include_no_charge }, [...here, ...menu, costOnRequest, Search]),
  356: row({ userid, productunkid, outletunkid, templateunkid }, [Outlet, User, Menuitem]),

  // No-charge accounts
  254: row({ ...MENU, accountunkid, templateunkid, menusubgroupunkid }, [...here, ...menu, NoChargeAccount, Search]),
  255: row({ ...MENU, ...OUTLETS, templateunkid, accountunkid, menusubgroupunkid }, [...there, ...menu, NoChargeAccount, Search]),
  256: row({ ...PLACE, seasonmasterunkid, templateunkid, accountunkid }, [...here, Session, NoChargeAccount, Search]),
  257: row({ ...PLACE, ...OUTLETS, templateunkid, accountunkid, seasonmasterunkid }, [...there, Session, NoChargeAccount, Search]),

  // Sales
  17: row({ ...PLACE, businesssourceunkid, seasonmasterunkid, templateunkid, include_no_charge, ordertype: order_type }, [...here, BusinessSource, Session, OrderTypes, Search]),
  107: row({ ...PLACE, ...OUTLETS, templateunkid, businesssourceunkid, seasonmasterunkid, order_type, include_no_charge }, [...there, BusinessSource, Session, OrderType, Search]),
  108: byVariable({ variable: id('variable'), range: id('range'), rangein: count(5) }, choice('common_report.lbl80', 'variable'), choice('common_report.lbl81', 'range')),
  350: byVariable({ variable: 8, range: 2, rangein: count(10) }, fixedRange('Most n Qty')),
  351: byVariable({ variable: 8, range: 3, rangein: count(10) }, fixedRange('Least n Qty')),
  352: byVariable({ variable: 13, range: 1 }, fixedRange('All')),
  '190 191': row({ ...RANGE, searchtext, outletunkid, commissionunkid: id('commission'), order_type, templateunkid }, [range, Outlet, choice('report.lbl_commission', 'commission'), Search, OrderType]),

  // Cashiers and shifts
  169: row({
    ...RANGE, userid, outletunkid, templateunkid, includetax: ticked('tax'), includecharge: ticked('charge'),
    includediscount: ticked('discount'), includepayment: ticked('payment'), categorysalewithdiscount, include_no_charge,
    include_businessource: ticked('include_businessource'), include_waitersales: ticked('include_waitersales'),
    include_usersales: ticked('include_usersales'), include_category: ticked('includeCategory'),
    include_subcategory: ticked('includeSubCategory'), include_ordertype: ticked('includeOrdertype'),
    include_menuitem: ticked('includeMenuitem'), language: (run) => run.language, ...cashierCaptions,
  }, [range, Outlet, User]),
  248: row({ closedFlag: 1, printWith: 0, endDate: day('date'), format, currunttime: (run) => run.now.toLocaleString(), shiftunkid: ids('shifts') }, [oneDay]),

  // Payments
  331: paymentDetail(paymentInfo('SettlementDetail')),
  329: paymentDetail(paymentInfo('PaymentDetail', '1')),
  328: paymentSummary(paymentInfo('SettlementSummary')),
  330: paymentSummary(paymentInfo('PaymentSummary', '1')),
  119: row({ ...RANGE, outletunkid, userid, terminalunkid, paymenttypeunkid: id('auditPaymentType'), paymentmethodunkid: id('auditPaymentMethod'), searchtext, templateunkid }, [...here, PaymentMethod, PaymentType, Search]),

  // Discounts, taxes, accounts, drivers
  110: row({ ...RANGE, outletunkid, userid, terminalunkid, discountunkid: id('discountName'), searchtext, templateunkid, order_type, include_no_charge }, [...here, choice('common_report.lbl10', 'discountName'), OrderType, Search]),
  111: row({ ...RANGE, ...OUTLETS, terminalunkid, userid, taxunkid: id('taxList'), searchtext, templateunkid, include_no_charge }, [...there, choice('common_report.lbl52', 'taxList'), Search]),
  259: row({ ...RANGE, ...OUTLETS, userid, type: id('botype'), searchtext, templateunkid, include_no_charge }, [range, Outlets, User, Search]),
  112: row({ ...RANGE, ignoreZeroBalance, searchtext, contractunkid: ids('accounts'), templateunkid }, [range, AccountType, IgnoreZeroBalance, Search]),
  113: row({ ...RANGE, ignoreZeroBalance, searchtext, contractunkid: ids('accounts'), templateunkid, accounttype: id('accountType') }, [range, AccountType, IgnoreZeroBalance, Search]),
  '250 284 285': row({ ...RANGE, outletunkid, userunkid: userid, driverunkid: id('driver'), searchtext, templateunkid }, [range, Outlet, User, choice('report.lblDriver', 'driver'), Search]),

  // A day, a week, a period
  174: row({ ...ONE_DAY, outletunkid, ...FLASH, include_cityledger }, [oneDay, Outlet, Search]),
  115: row({ startDate: sixDaysBefore, endDate: day('date'), format, outletunkid, ...FLASH }, [between(sixDaysBefore, day('date')), Outlet]),
  114: row({ ...RANGE, outletunkid, userid, terminalunkid, searchtext, timeperiod: id('timePeriod'), month: names('month'), year: id('year'), order_type, templateunkid, include_no_charge, source: 'VeltraWEB_Report' },
    [period, Outlet, choice('common_report.lbl58', 'timePeriod'), Terminal, User, OrderType, Search]),
  116: row({ dateYearOne: day('date'), ytdYearOne: financialYearStart, format, outletunkid, year: id('flashYearRange'), ...FLASH, include_cityledger },
    [oneDay, Outlet, choice('common_report.lbl81', 'flashYearRange')], managerFlashInfo),

  // Voids and the audit trail
  '117 118': row({ ...RANGE, userid, void_user: id('void_user'), include_voided_by_splitormerge: voidFlag, outletunkid, terminalunkid, searchtext, templateunkid }, [...here, Search]),
  120: row({ ...RANGE, userid, void_user: id('void_user'), outletunkid, terminalunkid, searchtext, templateunkid }, [...here, Search]),
  184: row({ ...RANGE, operation: id('operation'), userid, searchtext, templateunkid }, [range, User, Search]),
  322: row({ ...RANGE, operation: id('operation'), userid, ...OUTLETS, seasonmasterunkid, include_no_charge }, [range, Outlets, Session]),

  // Vendors and inventory documents
  '203 219 265': row({ ...PLACE, vendorunkid, templateunkid }, [...here, Vendor, Search]),
  304: row({ ...RANGE, outletunkid, terminalunkid, searchtext, vendorunkid, userid: id('void_user'), templateunkid }, [...voided, Search]),
  207: row({ ...PLACE, itemmasterunkid, categoryunkid, invreporttype, templateunkid }, [...here, Product, InventoryCategory, Search]),
  266: row({ ...PLACE, itemmasterunkid, categoryunkid, invreporttype, vendorunkid, templateunkid }, [...here, Product, InventoryCategory, Vendor, Search]),
  218: row({ ...PLACE, ...OUTLETS, itemmasterunkid, categoryunkid, invreporttype, vendorunkid, templateunkid }, [...here, Product, InventoryCategory, Vendor, Search]),
  306: row({ ...VOIDED, itemmasterunkid, categoryunkid, invreporttype, templateunkid }, [...voided, Inventoryitem, ItemCategory, Search]),
  307: row({ ...VOIDED, itemmasterunkid, categoryunkid, invreporttype, vendorunkid, templateunkid }, [...voided, Inventoryitem, ItemCategory, Vendor, Search]),
  308: row({ ...PLACE, itemmasterunkid, categoryunkid, templateunkid }, [...here, Inventoryitem, ItemCategory, Search]),
  309: voidedVouchers(7),
  312: voidedVouchers(6),
  358: voidedVouchers(9),
  215: row({ ...PLACE, categoryunkid, itemmasterunkid, templateunkid }, [...here, Inventoryitem, InventoryCategory, Search]),
  217: row({ ...PLACE, categoryunkid, itemmasterunkid, foliotypeunkid: 7, templateunkid }, [...here, Inventoryitem, InventoryCategory, Search]),
  216: row({
    ...PLACE, categoryunkid, itemmasterunkid, foliotypeunkid: 6, adjtransactionTypes: id('adjtransactionTypes'), templateunkid,
    consumption: caption('common_report.lbl_consumption'), wastage: caption('common_report.lbl_wastageadj'), adjustment: caption('common_report.lbl_adjustment'),
  }, [...here, Product, InventoryCategory, Search]),
  227: transfers(id('toOutlet')),
  323: transfers(ids('toOutlets')),
  310: row({ ...RANGE, userunkid: userid, terminalunkid, outletunkid, itemmasterunkid, categoryunkid, templateunkid }, [range, Outlet, Inventoryitem, ItemCategory]),
  311: row({ ...RANGE, userid, outletunkid, itemmasterunkid, categoryunkid, templateunkid }, [range, Outlet, Inventoryitem, ItemCategory]),
  243: row({ ...RANGE, outletunkid, itemmasterunkid, templateunkid, categoryunkid, userid }, [range, Outlet, Inventoryitem, ItemCategory, User]),
  253: row({ ...RANGE, outletunkid, userid, terminalunkid, itemmasterunkid, categoryunkid, templateunkid }, [range, Outlet, Inventoryitem, ItemCategory, User]),
  220: row({ ...RANGE, userid, terminalunkid, outletunkid, itemmasterunkid, categoryunkid, templateunkid, productunkid, costing_method, modifier_along_with_item: ticked('modifier_along_with_item') },
    [range, Outlet, ItemCategory, Inventoryitem, CostCalculate]),

  // Stock
  198: row({ ...RANGE, ...STOCK, costing_method }, [range, Outlet, ItemCategory, IgnoreStock, CostCalculate]),
  301: row({ ...RANGE, ...STOCK, costing_method, templateunkid }, [range, Outlet, ItemCategory, IgnoreStock, CostCalculate]),
  200: row({ ...RANGE, ...STOCK, templateunkid }, [range, Outlet, Inventoryitem, IgnoreStock]),
  199: row({ ...ONE_DAY, ...STOCK, ...OUTLETS, costing_method }, [oneDay, Outlets, Inventoryitem, IgnoreStock, CostCalculate]),
  201: row({ ...ONE_DAY, outletunkid, filterunkid }, [oneDay, Outlet]),
  324: row({ ...RANGE, outletunkid, itemmasterunkid, costing_method }, [range, Outlet, Inventoryitem, CostCalculate]),
  235: row({ ...ONE_DAY, outletunkid, filterunkid: stockFilterIds, filter_type: (run) => (id('stockType')(run) === '0' ? 'category' : 'location'), addbookstock: ticked('showStockOnHand') },
    [oneDay, Outlet], (run, info) => ({ languageJson: { ...info.languageJson, book_stock: ticked('showStockOnHand', 'physicalstock.lbl_bookstock', '')(run) } })),
  321: row({ ...RANGE, outletunkid, transactiontype: ids('invtransactionTypes'), itemmasterunkid, categoryunkid, templateunkid },
    [range, Outlet, choice('report.lbl_transactiontype', 'invtransactionTypes'), InventoryCategory]),
  283: row({ searchtext, format, productunkid, categoryunkid: id('category'), subcategoryunkid: id('subcategory'), outletunkid, menupriceunkid: id('rate'), include_not_configured: ticked('includeNotConfiguredItem', 1, 0), itemmasterunkid, costing_method },
    [Outlet, choice('common_report.lbl6', 'category'), choice('subcategory.lbl1', 'subcategory'), Menuitem, choice('front_common.lbl_rate', 'rate'), Search, CostCalculate]),

  // Outlets, and the posting to the accounting system
  349: row({ startDate: RANGE.startDate, endDate: RANGE.endDate, ...OUTLETS, format }, [range, Outlets]),
  355: row({ fromdate: RANGE.startDate, todate: RANGE.endDate, format, outletunkid }, [range]),
  353: row({ fromdate: day('date'), todate: day('date'), format, outletunkid, downloadDataOnly: ticked('downloadDataOnly') }, [oneDay, Outlet]),
};

/**
 * Gives each id its own entry: `'190 191'` becomes "190" and "191", both pointing at the same row
 * object, and 101 becomes the string "101". getReport refuses an id that isn't found here. The
 * split is on one space, so a double space would add an empty id. If an id stood in two keys the
 * later entry would win, and as number-like keys are enumerated first, that would be the shared
 * key.
 */
export const REPORT_REQUESTS: ReadonlyMap<string, RequestRow> = new Map(
  Object.entries(ROWS).flatMap(([key, request]) =>
    key.split(' ').map((report) => [report, request] as const),
  ),
);
