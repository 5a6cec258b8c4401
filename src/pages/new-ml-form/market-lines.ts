/*
 * Keeps the lines of a market list, where each line has its own vendor, rate and tax group, and
 * their totals. The list itself belongs to the caller and is reached through a function. Edits in
 * the table go through `DocumentLines`, which computes the line and then sums up; choosing a
 * vendor changes lines directly and does both steps itself. `open` has to run before items can be
 * added, because it loads the catalog.
 */
import { inject } from '@angular/core';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import type { InventoryItem } from '../../core/records/master-data.ts';
import { isOn, sameId, type Id } from '../../core/records/values.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { ItemCatalog } from '../../services/inventory/engine/item-catalog.ts';
import {
  calculateFooterTotal,
  calculateSubTotal,
  newMarketLine,
  takeVendorPrice,
  type MarketListLine as Line,
  type MarketListRecord,
} from '../../services/inventory/engine/market-list.ts';
import { isLive } from '../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../services/inventory/inventory-api.service.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { outletSettings, userId } from '../../services/inventory/setup.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { CommonActions, type VendorChoice } from '../shared/inventory/common-actions.ts';
import { DocumentLines, itemChoices } from '../shared/inventory/document-lines.ts';
import { plain, type LineTable } from '../shared/inventory/grid.ts';
import { marketColumns } from '../shared/inventory/market-columns.ts';
import { PricedTables } from '../shared/inventory/priced-tables.ts';
import { VendorList } from '../shared/inventory/vendor-list.ts';

/**
 * Serves both as the choice that clears a vendor and as the text of an empty vendor cell.
 */
const NO_VENDOR: VendorChoice = { id: '', value: 'Select Vendor', data: '' };

/**
 * The empty id becomes null: `NO_VENDOR` gives `vendor: null` with the name 'Select Vendor'.
 */
const vendorFields = ({ id, value }: VendorChoice) => ({ vendor: id || null, vendorname: value });

/** The lines of a market list, each with its own vendor and that vendor's price. Made where `inject` works. */
export class MarketLines {
  /**
   * Replaced by a new result at each sum, so read it from here each time and don't hold on to it.
   */
  totals = calculateFooterTotal([]);

  private readonly list: () => MarketListRecord;
  private readonly invApi = inject(InventoryApiService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly actions = inject(CommonActions);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  private readonly taxes = new PricedTables();
  /**
   * `open` swaps in the loaded catalog, hence the function handed to `lines`.
   */
  private catalog = new ItemCatalog();
  private readonly vendors = new VendorList();

  private readonly lines = new DocumentLines<Line>({
    keys: ['marketlisttranunkid', 'marketlistunkid'],
    lines: () => this.list().item_detail,
    catalog: () => this.catalog,
    itemOf: (line) => line.itemmasterunkid,
    offered: () => itemChoices(this.catalog.active),
    // Ids unknown to the catalog are dropped before any request is made for them.
    build: (ids) => this.linesFor(ids.flatMap((id) => this.catalog.item(id) ?? [])),
    compute: (line, isStored) => this.compute(line, isStored),
    changed: () => this.sumUp(),
    // A removed line keeps its own `updated` value and is stamped with who removed it and when.
    removedFields: ({ updated }) => ({
      updated,
      voiduserunkid: userId(),
      tran_datetime: DateTimeUtil.obj2strDateTime(new Date()),
    }),
  });

  /**
   * Assigned after the field initialisers have run, so these may use `list` only inside callbacks.
   * The list isn't read here and may still be missing.
   */
  constructor(list: () => MarketListRecord) {
    this.list = list;
  }

  table(showsLastPurchase: () => boolean): LineTable<Line> {
    const { lines } = this;
    const { qty, price, tax, subtotal, vendor } = marketColumns();
    return lines.table([
      lines.nameColumn(),
      {
        ...qty,
        text: (line) => plain(line.qty),
        enter: (line, qty) => lines.change(line, { qty }),
      },
      lines.unitColumn('rate'),
      {
        ...price,
        enter: (line, rate) => lines.change(line, { rate }),
        // Asked anew for each hint, so the caller can switch the last purchase on and off without
        // rebuilding the table.
        hint: (line) => (showsLastPurchase() ? lines.lastPurchase(line, 'rate') : undefined),
      },
      {
        ...tax,
        // Only the shown text is replaced by the prompt; the line itself stays without a group.
        text: (line) => tax.text(line) || 'Select Tax',
        pick: (line, tap) => this.openTaxSelection(line, tap),
      },
      subtotal,
      {
        ...vendor,
        text: (line) => vendor.text(line) || NO_VENDOR.value,
        pick: (line, tap) => this.openVendorSelection(line, tap),
      },
    ]);
  }

  /** Call it once the list is there. Stored lines keep their amounts until they are changed. */
  async open(): Promise<void> {
    // Notes the stored tax group of each line as `oldtaxgroupunkid` before the user can change it.
    const { item_detail } = this.list();
    for (const line of item_detail)
      Object.assign(line, { updated: 0, isNew: false, oldtaxgroupunkid: line.taxgroupunkid });
    // Needs only the stored amounts, so the totals are there before the catalog has arrived.
    this.sumUp();
    await this.loader.during(async () => {
      // Started before the catalog and awaited after it, so that both load at the same time.
      const vendors = this.vendors.prepare();
      this.catalog = await this.invItems.getInventoryData(item_detail.map((line) => line.itemmasterunkid));
      await vendors;
    });
  }

  /**
   * Gives one vendor to all live lines at once. It does nothing if the vendors can't be read or
   * none is chosen; choosing `NO_VENDOR` clears them all.
   */
  async assignVendor(): Promise<void> {
    const vendors = await this.vendors.read();
    const chosen = vendors && (await this.actions.pickVendor(vendors, [NO_VENDOR]));
    if (chosen) await this.setVendor(this.list().item_detail.filter(isLive), chosen);
  }

  private sumUp(): void {
    this.totals = calculateFooterTotal(this.list().item_detail);
  }

  private compute(line: Line, isStored: boolean): void {
    // Empty until there has been a group.
    if (line.taxgroupunkid || line.taxgroup_name) line.taxgroup_name = this.taxes.taxName(line.taxgroupunkid);
    calculateSubTotal(line, storedMaster, this.catalog, isStored);
    // For a line not yet stored the work ends here: it stays new, and the list isn't stamped as
    // modified.
    if (!isStored) return;
    // Also in another item's place it is removed only with a reason.
    line.isNew = false;
    const stamp = { modified_datetime: storedMaster.now(), modifiyby_userunkid: userId() };
    Object.assign(this.list().marketlist_detail, stamp);
  }

  private async linesFor(items: InventoryItem[]): Promise<Line[]> {
    // `initTran` looks up the usual vendor of an item, so the vendors must be there first. The
    // items are then prepared together, and one failed request fails them all.
    await this.vendors.prepare();
    const lines = await Promise.all(items.map((item) => this.initTran(item)));
    await this.takeVendorPrices(lines);
    return lines;
  }

  private async initTran(item: InventoryItem): Promise<Line> {
    const last = await this.invApi.getLastPurchaseDetail(item.itemmasterunkid);
    // The last purchase sets the starting rate only if the outlet's setting is on.
    const { rate } = this.catalog.startPrice(
      item,
      isOn(outletSettings().uselastpurchaserate) ? { last } : {},
    );
    const usual = this.vendors.find(item.supplierunkid);
    // The order of the spreads matters: `last` covers the fresh line, and `rate` follows so that
    // the rate of the last purchase doesn't replace the one just chosen.
    const line = { ...newMarketLine(item, this.catalog, storedMaster.now()), ...last, rate };
    // The item's usual vendor wins over one that came with `last`; if it isn't found, the line
    // keeps what it has.
    return { ...line, ...(usual && vendorFields(usual)) };
  }

  /** One request for each vendor, and under the loader: no line changes meanwhile. An unread list alters no rate. */
  private async takeVendorPrices(lines: Line[]): Promise<void> {
    const price = async (vendor: Id) => {
      // A failed request is logged and ends the work for this vendor alone; the others still get
      // their prices.
      const prices = await this.invApi.getVendorCatalogData(vendor).catch(this.failures.log);
      if (!prices) return;
      for (const line of lines) if (line.vendor === vendor) takeVendorPrice(line, prices, this.catalog);
    };
    // Lines with the vendors 7, 7, 9 and none lead to two requests, one for 7 and one for 9.
    const vendors = new Set(lines.flatMap((line) => line.vendor ?? []));
    await this.loader.during(() => Promise.all([...vendors].map(price)));
  }

  /** Without a vendor a line has no price. */
  private async setVendor(lines: Line[], vendor: VendorChoice): Promise<void> {
    // Only clearing the vendor sets the rate to 0. With a vendor the old rate stands until a price
    // is found, so it survives a failed request.
    for (const line of lines) Object.assign(line, vendorFields(vendor), vendor.id ? {} : { rate: 0 });
    // Prices come first, then the amounts built on them, then the totals; in another order the
    // sums would rest on old rates.
    await this.takeVendorPrices(lines);
    for (const line of lines) this.compute(line, this.lines.isStored(line));
    this.sumUp();
  }

  /** Choosing the line's own vendor again takes it away. */
  private async openVendorSelection(line: Line, tap: Event): Promise<void> {
    // An event forgets its control once it has been handled.
    const anchor = { currentTarget: tap.currentTarget } as Event;
    const vendors = await this.vendors.read();
    if (!vendors) return;
    // With no vendors at all the choice is left empty, without even the entry that clears.
    const choices = vendors.length ? [NO_VENDOR, ...vendors] : [];
    const chosen = await this.actions.chooseVendor(choices, line.vendor ?? '', anchor);
    // On a line with vendor 7, picking 7 sets `NO_VENDOR` and with it a rate of 0; picking 9
    // changes the vendor.
    if (chosen) await this.setVendor([line], sameId(chosen.id, line.vendor) ? NO_VENDOR : chosen);
  }

  /** So does choosing its tax group again. */
  private async openTaxSelection(line: Line, tap: Event): Promise<void> {
    const chosen = await this.taxes.chooseTax(line, tap);
    // Undefined means that nothing was chosen and leaves the line alone, unlike null, which takes
    // the group away.
    if (chosen === undefined) return;
    const taxgroupunkid = sameId(chosen, line.taxgroupunkid) ? null : chosen;
    // `change` leads to `compute`, which renews the group's name and the amounts.
    this.lines.change(line, { taxgroupunkid });
  }
}
