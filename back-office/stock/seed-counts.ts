/*
 * Turns rows of the seed data into stock counts, adjustments, productions and market lists. Each
 * row first becomes a draft with its writer, time, remark and the items found by name; a function
 * for its kind then builds the lines with the engine's own calculations and saves them. A status
 * is applied after the save, since setStatus works on the saved document. The kinds run in a fixed
 * order, after the price lists that the market lists depend on have been completed.
 */
import * as defaults from '../../src/services/inventory/engine/defaults.ts';
import {
  calculateSubTotal,
  createDefaultML,
  newMarketLine,
} from '../../src/services/inventory/engine/market-list.ts';
import type { InventoryFolioType } from '../../src/services/inventory/engine/records.ts';
import {
  computeAdjustment,
  computeCount,
  computeProduction,
  newVoucherLine,
  signedQuantity,
  splitSign,
} from '../../src/services/inventory/engine/stock-vouchers.ts';
import { outlets, users } from '../company/tables.ts';
import type { Seed } from '../core/seed.ts';
import { currencyDigits, serverMaster } from '../orders/master.ts';
import { adjustments, counts, productions } from './counts.ts';
import { saveDocument, setStatus } from './documents.ts';
import { stockOnHand } from './ledger.ts';
import { marketLists } from './market-lists.ts';
import { catalog, items, supplierPrices, type Item } from './tables.ts';

export interface SeedDocument {
  /**
   * Date and time with one space between them, as in "2024-03-05 10:00:00": productions split it
   * there.
   */
  at: string;
  /** The store, when left out. */
  outlet?: string;
  /**
   * When left out, counts take CREATED and market lists PENDING. Adjustments and productions don't
   * read it.
   */
  status?: string;
  remark?: string;
  /** Quantities in the item's own unit, by item name. */
  lines: Record<string, number>;
}

interface Section {
  counts: SeedDocument[];
  adjustments: (SeedDocument & { type: InventoryFolioType })[];
  productions: SeedDocument[];
  marketLists: SeedDocument[];
}

/** Who writes a seeded document, and its items with their quantities. */
export function draftOf(source: Seed, { at, outlet = source.id('store'), remark = '', lines }: SeedDocument) {
  const by = { user: users.get(source.id('storeman'))!, outlet: outlets.get(outlet)! };
  const origin = {
    userunkid: by.user.userunkid,
    outletunkid: outlet,
    terminalunkid: source.id('store-desk'),
  };
  // The names must be those of loaded items: the `!` only quiets the type checker, so an unknown
  // name would hand an undefined item to the line builders.
  const wanted = Object.entries(lines).map(([name, quantity]): [Item, number] => [
    items.find({ name })!,
    quantity,
  ]);
  return { by, author: { origin, now: at }, remark, wanted };
}

type Draft = ReturnType<typeof draftOf>;

function seedCount({ by, author, remark, wanted }: Draft, status = 'CREATED'): void {
  const { voucher_detail: header } = defaults.createDefaultPhysicalStock(author);
  const item_detail = wanted.map(([item, physicalstock]) => {
    // Read before this count is saved, so that its own result can't enter the book figure that it
    // is compared with.
    const bookstock = stockOnHand(header.outletunkid, item.itemmasterunkid, header.filterdate, true);
    const line = { ...newVoucherLine(item, catalog(), author), physicalstock, bookstock };
    computeCount(line);
    return line;
  });
  // As a terminal stamps it.
  const processed = { modified_datetime: author.now, processing_date: header.filterdate };
  // For any other status, the spread of `false` adds no fields.
  const voucher_detail = { ...header, remark, ...(status === 'PROCESSED' && processed) };
  const saved = saveDocument(counts, { voucher_detail, item_detail }, by);
  if (status !== saved.status) setStatus(saved, status, by);
}

function seedAdjustment({ by, author, remark, wanted }: Draft, foliotypeunkid: InventoryFolioType): void {
  const { voucher_detail: header } = defaults.createDefaultStockAdjustment(author);
  const item_detail = wanted.map(([item, quantity]) => {
    const line = { ...newVoucherLine(item, catalog(), author), quantity, quantitytype: 0 as const };
    // The amounts are computed between the two sign steps. The copy then takes its quantity from
    // signedQuantity and keeps the other computed fields.
    splitSign(line);
    computeAdjustment(line, currencyDigits());
    return { ...line, quantity: signedQuantity(line) };
  });
  const own = { remark, foliotypeunkid, transactionType: adjustments.types[foliotypeunkid].title };
  saveDocument(adjustments, { voucher_detail: { ...header, ...own }, item_detail }, by);
}

function seedProduction({ by, author, remark, wanted }: Draft): void {
  const { voucher_detail: header } = defaults.createDefaultManufacture(author);
  const item_detail = wanted.map(([item, quantity]) => ({
    ...newVoucherLine(item, catalog(), author),
    quantity,
  }));
  for (const line of item_detail) computeProduction(line, currencyDigits());
  // "2024-03-05 10:00:00" gives the day and the time; spread after the header, they replace its
  // own values.
  const [filterdate, voucher_time] = author.now.split(' ');
  saveDocument(
    productions,
    { voucher_detail: { ...header, remark, filterdate, voucher_time }, item_detail },
    by,
  );
}

function seedMarketList({ by, author, remark, wanted }: Draft, status = 'PENDING'): void {
  const list = createDefaultML(author);
  list.marketlist_detail.comment = remark;
  list.item_detail = wanted.map(([item, qty]) => {
    // Quantity and vendor must be on the line before its subtotal is calculated, because the price
    // comes from that vendor's list. An item without a supplier gets null.
    const line = { ...newMarketLine(item, catalog(), author.now), qty, vendor: item.supplierunkid ?? null };
    calculateSubTotal(line, serverMaster(by.user.userunkid, author.now), catalog());
    return line;
  });
  const saved = saveDocument(marketLists, list, by);
  if (status !== saved.status) setStatus(saved, status, by);
}

/** A market list prices a line by its vendor's list alone, so the usual vendor lists every item. */
function completePriceLists(): void {
  for (const { itemmasterunkid: item, supplierunkid: supplier, unitunkid, ...own } of items.all()) {
    // A price that is already listed stays as it is, so a second run would add nothing.
    if (!supplier || supplierPrices.find({ supplier, item })) continue;
    // The rate is held as text: "2.5000" becomes 2.5.
    const price = Number(own.purchaserate);
    supplierPrices.add({ supplier, item, unitunkid, price, taxgroupunkid: own.taxgroupunkid });
  }
}

/** The first counts bring the opening stock. */
export function seedCounts(source: Seed): void {
  const section = source.section<Section>('counts');
  if (!section) return;
  completePriceLists();
  for (const row of section.counts) seedCount(draftOf(source, row), row.status);
  for (const row of section.adjustments) seedAdjustment(draftOf(source, row), row.type);
  for (const row of section.productions) seedProduction(draftOf(source, row));
  for (const row of section.marketLists) seedMarketList(draftOf(source, row), row.status);
}
