/*
 * Creates market lists and their lines, computes what each line costs with tax, and turns the
 * lines into purchase orders by vendor. A new line starts with a subtotal of 0; calculateSubTotal
 * fills in its taxes and subtotal in place, and calculateFooterTotal merely adds up those
 * subtotals. So a line must be computed again after its quantity, rate, unit or tax group changes,
 * before the footer is. The orders don't reuse these amounts: their lines are priced afresh by
 * getTranDetail.
 */
import type { InventoryItem } from '../../../core/records/master-data.ts';
import { sameId, type Flag, type Id, type Numeric } from '../../../core/records/values.ts';
import { round4, roundTo, tidy, toDecimals } from '../../../order/engine/amounts.ts';
import type { OrderMaster } from '../../../order/engine/order-master.ts';
import { TaxCalculator } from '../../../order/engine/tax-calculator.ts';
import { newPurchaseLine, ordersByVendor, type Author } from './defaults.ts';
import type { ItemCatalog } from './item-catalog.ts';
import { copyTax, getTranDetail } from './pricing.ts';
import type { DocumentLine, LineTax, VendorOrder, VendorPrice } from './records.ts';
import { isLive, numberOf, PRICE_DIGITS } from './values.ts';

export interface MarketListLine extends DocumentLine {
  marketlisttranunkid?: Id;
  marketlistunkid?: Id;
  itemmasterunkid: Id;
  qty: Numeric;
  rate: Numeric;
  unit: null;
  /** The item's purchase rate when the line was made. */
  baseamount: Numeric;
  totalWithTax: Numeric;
  /**
   * Null until one is chosen; purchaseOrdersOf passes null on as an empty string.
   */
  vendor: Id | null;
  vendorname: string;
  taxgroupunkid: Id | null;
  taxgroup_name: string;
  taxlist?: LineTax[];
  /**
   * Compared with `taxgroupunkid` when a stored line is computed, to set `taxgroupchanged`.
   */
  oldtaxgroupunkid?: Id | null;
  oldtaxlist?: LineTax[];
  taxgroupchanged?: Flag;
  /** With taxes. */
  subtotal: Numeric;
  tran_datetime: string;
  voiduserunkid?: Id;
  voidreasonunkid?: Id | null;
}

export interface MarketListRecord {
  marketlist_detail: {
    marketlistunkid: Id;
    created_datetime: string;
    created_date: string;
    voucher_date: string;
    voucher_no: string;
    comment: string;
    outletunkid: Id;
    filterdate: string;
    voucher_time: string;
    userunkid: Id;
    login_username: string;
    islock: Flag;
    status: 'PENDING' | 'COMPLETED' | 'VOIDED';
    isvoid: Flag;
    updated: Flag;
    TotalAmount?: number;
    TotalItemCount?: number;
    modified_datetime?: string;
    modifiyby_userunkid?: Id;
    /** When it was purchased. */
    marketlist_datetime?: string;
  };
  item_detail: MarketListLine[];
}

export interface MarketListRow {
  marketlistunkid: Id;
  voucherno: string;
  voucher_time: string;
  status: string;
  isvoid: Flag;
}

/**
 * What a new list and a duplicate have in common. `now` must read "YYYY-MM-DD HH:MM:SS": the first
 * 10 characters become the day, those from the 12th on the time.
 */
const born = (now: string) =>
  ({
    marketlistunkid: '',
    created_date: now,
    filterdate: now.slice(0, 10),
    voucher_time: now.slice(11),
    status: 'PENDING',
  }) as const;

export function createDefaultML({ origin: { outletunkid, userunkid }, now }: Author): MarketListRecord {
  return {
    marketlist_detail: {
      ...born(now),
      created_datetime: now,
      voucher_date: '',
      voucher_no: '',
      comment: '',
      outletunkid,
      userunkid,
      login_username: '',
      islock: 0,
      isvoid: '0',
      updated: '0',
    },
    item_detail: [],
  };
}

/** A copy of a stored list that saves as a new one. */
export function duplicateOfList(stored: MarketListRecord, now: string): MarketListRecord {
  // born comes after the stored header, so that its empty id, new day and PENDING win over the old
  // values. The lines are shallow copies and share their tax lists with the stored ones;
  // calculateSubTotal replaces such a list and doesn't write into it.
  return {
    marketlist_detail: { ...stored.marketlist_detail, ...born(now), voucher_no: 'New' },
    item_detail: stored.item_detail.filter(isLive).map(({ marketlisttranunkid, ...line }) => line),
  };
}

/** One of the item in its own unit, without a vendor, not computed yet. */
export function newMarketLine(item: InventoryItem, catalog: ItemCatalog, now: string): MarketListLine {
  const { name, itemmasterunkid, unitunkid } = item;
  const rate = numberOf(item.purchaserate);
  return {
    name,
    itemmasterunkid,
    qty: 1,
    rate,
    unitunkid,
    unit: null,
    unit_name: catalog.unit(itemmasterunkid, unitunkid)?.unit_name,
    lastpurchaserate: 0,
    baseamount: rate,
    totalWithTax: rate,
    vendor: null,
    vendorname: '',
    taxgroupunkid: item.taxgroupunkid || null,
    taxgroup_name: '',
    subtotal: 0,
    tran_datetime: now,
    updated: 0,
    isvoid: 0,
  };
}

/** A list is taxed at today's rates, as the orders made from it will be. */
export function calculateSubTotal(
  line: MarketListLine,
  master: OrderMaster,
  catalog: ItemCatalog,
  isStored = false,
): void {
  // A quantity of 0 becomes 1, as in getTranDetail, so list and order agree.
  const qty = (line.qty = numberOf(line.qty) || 1);
  // The rounded rate is written back first, so the amount always fits the rate on the line.
  const amount = tidy(qty * (line.rate = roundTo(numberOf(line.rate), PRICE_DIGITS)));
  line.updated = isStored ? 1 : 0;
  if (isStored) {
    line.taxgroupchanged = sameId(line.taxgroupunkid ?? '', line.oldtaxgroupunkid ?? '') ? 0 : 1;
    // Must run before `taxlist` is replaced below, or the former taxes would be lost. With a
    // changed group the earlier `oldtaxlist` stays.
    if (!line.taxgroupchanged) line.oldtaxlist = line.taxlist ?? [];
  }
  const rows = copyTax(master.taxGroup(line.taxgroupunkid ?? '')?.taxlist);
  const taxedUnits = catalog.inOwnUnit(line.itemmasterunkid, qty, line.unitunkid);
  const taxes = new TaxCalculator(master);
  // Gross and net are the same here, since a list's line has no discount.
  const { totalTax, taxList } = taxes.applyTaxOnProduct(amount, amount, rows, '', taxedUnits);
  line.taxlist = taxList;
  // An amount of 7.5 (3 at 2.5) with 0.75 tax gives 8.25.
  line.subtotal = toDecimals(tidy(amount + totalTax), master.digits);
}

export function calculateFooterTotal(lines: MarketListLine[]): {
  TotalAmount: number;
  TotalItemCount: number;
} {
  const live = lines.filter(isLive);
  // Subtotals of 8.25 and 4.1 give 12.35. An empty list gives 0.
  const TotalAmount = round4(live.reduce((sum, line) => sum + numberOf(line.subtotal), 0));
  return { TotalAmount, TotalItemCount: live.length };
}

/** Puts the line at its vendor's price: 0 when he doesn't list the item, the old one for an unknown unit. */
export function takeVendorPrice(line: MarketListLine, prices: VendorPrice[], catalog: ItemCatalog): void {
  const listed = prices.find((row) => sameId(row.id, line.itemmasterunkid));
  const price = listed ? catalog.listedPrice(listed, line.unitunkid) : { rate: 0 };
  // Only the fields in `price` are overwritten; the subtotal stays as it was until
  // calculateSubTotal runs.
  Object.assign(line, price);
}

/** One order for each vendor, from copies of the live lines. */
export function purchaseOrdersOf(
  lines: MarketListLine[],
  catalog: ItemCatalog,
  master: OrderMaster,
  by: Author,
): VendorOrder[] {
  const ordered = lines.filter(isLive).map((listed) => {
    // The item's id becomes the order line's `linkmappingunkid`, and the list's own ids are left
    // behind.
    const { itemmasterunkid: linkmappingunkid, marketlistunkid, marketlisttranunkid, ...rest } = listed;
    const { unit_name, voiduserunkid, voiddatetime, voidreasonunkid, taxlist, ...fields } = rest;
    const { units = '', c_factor = '' } = catalog.item(linkmappingunkid) ?? {};
    const line = newPurchaseLine({ ...fields, linkmappingunkid, masterunkid: '', units, c_factor }, by.now);
    // Without `isStored` the taxes come from the master's current group, not from `oldtaxlist`. It
    // writes into the new order line, so the amounts on the list stay.
    getTranDetail(line, master, catalog);
    return { ...line, totalPrice: line.price, vendor: listed.vendor ?? '', vendorname: listed.vendorname };
  });
  return ordersByVendor(ordered, by);
}
