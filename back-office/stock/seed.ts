/*
 * Fills the stock side of the back office from the seed data. Master data is loaded first, because
 * the documents find their items, units, suppliers and prices there. Counts and transfers follow,
 * then purchase orders, and last the folios, which may refer to an order by its number. Order and
 * folio lines share one draft function that prices them from the items, and orders are brought to
 * their final status after they are saved.
 */
import type { InventoryUnit } from '../../src/core/records/master-data.ts';
import { createDefaultPo, newPurchaseLine } from '../../src/services/inventory/engine/defaults.ts';
import { getTranDetail } from '../../src/services/inventory/engine/pricing.ts';
import { accounts, type Account } from '../accounts/tables.ts';
import { reasons } from '../catalog/tables.ts';
import { outlets, users } from '../company/tables.ts';
import type { Seed } from '../core/seed.ts';
import { serverMaster } from '../orders/master.ts';
import { saveDocument, setStatus, voidDocuments } from './documents.ts';
import { purchaseOrders } from './purchase-orders.ts';
import { seedCounts } from './seed-counts.ts';
import { seedFolio, type SeedFolio } from './seed-folios.ts';
import { seedTransfers } from './seed-transfers.ts';
import * as stock from './tables.ts';

/** Name, supplier, price, the factor of each unit (negative: no longer in use), and other fields. */
type SeedItem = [string, string, number, Record<string, number>, (Partial<stock.Item> & { $?: string })?];

interface SeedOrder {
  at: string;
  supplier: string;
  status: string;
  comment?: string;
  /** Quantities by item name. */
  lines: Record<string, number>;
}

interface Section {
  units: InventoryUnit[];
  categories: { name: string }[];
  areas: { name: string }[];
  suppliers: Account[];
  groups: { shared: Partial<stock.Item>; items: SeedItem[] }[];
  prices: stock.SupplierPrice[];
  limits: stock.StockLimit[];
  orders: SeedOrder[];
  folios?: SeedFolio[];
}

const SUPPLIER = {
  kind: 'SUPPLIER',
  userpin: '',
  credit_limit: '',
  creditlimit_type: 'NOLIMIT',
  mobile: '',
  opening_balance: 0,
} as const;
/**
 * The position is the template's number, so a new kind belongs at the end: "po" gets "1" and
 * "market" gets "9".
 */
const TEMPLATES = ['po', 'grn', 'gr', 'manufac', 'physic', 'stock', 'st', 'in', 'market'];

/**
 * Turns the unit factors into parallel comma lists, where the same position means the same unit. {
 * box: 12, piece: 1, crate: -24 } gives units "box,piece,crate", factors "12,1,24" and active
 * flags "1,1,0", with piece as the base unit.
 */
function itemOf([name, supplierunkid, price, units, own]: SeedItem): Partial<stock.Item> {
  const [ids, factors] = [Object.keys(units), Object.values(units)];
  // The base unit is the one with factor 1. Without such a factor, indexOf gives -1 and the base
  // unit is undefined.
  const base_unitunkid = ids[factors.indexOf(1)];
  // The item's own fields come last, so they can replace any derived value, such as the unit it is
  // bought in.
  return {
    name,
    supplierunkid,
    purchaserate: price.toFixed(4),
    units: ids.join(),
    c_factor: factors.map(Math.abs).join(),
    isactive: factors.map((factor) => Number(factor > 0)).join(),
    wastage: ids.map(() => 0).join(),
    base_unitunkid,
    unitunkid: base_unitunkid,
    ...own,
  };
}

function seedItems(source: Seed, groups: Section['groups']): void {
  // An item's values win over those its group shares.
  const rows = groups.flatMap(({ shared, items }) => items.map((item) => ({ ...shared, ...itemOf(item) })));
  // The numbering runs on across the groups, from S101. An item inserted in the middle shifts the
  // codes of all that follow.
  const all = rows.map((item, at) => ({ ...item, code: `S${101 + at}` }));
  source.load(stock.items, all, { item_type: 'RAW', retired: 0, taxgroupunkid: '' });
}

/** Who writes a seeded document, and its lines at the items' own prices. */
function draftOf(source: Seed, { at, lines }: Pick<SeedOrder, 'at' | 'lines'>) {
  // Unlike the draft for counts, this one is tied to the store and takes no other outlet.
  const by = { user: users.get(source.id('storeman'))!, outlet: outlets.get(source.id('store'))! };
  const { userunkid } = by.user;
  const origin = { userunkid, outletunkid: by.outlet.outletunkid, terminalunkid: source.id('store-desk') };
  const item_detail = Object.entries(lines).map(([name, qty]) => {
    const {
      itemmasterunkid: linkmappingunkid,
      purchaserate: rate,
      taxgroupunkid,
      unitunkid,
    } = stock.items.find({ name })!;
    const unit_name = stock.units.get(unitunkid)?.unit_name;
    const line = newPurchaseLine(
      { name, linkmappingunkid, rate, qty, taxgroupunkid, unitunkid, unit_name },
      at,
    );
    // Completes the line in place, so quantity, rate and tax group must already be set.
    getTranDetail(line, serverMaster(userunkid, at), stock.catalog());
    return line;
  });
  return { by, author: { origin, now: at }, item_detail };
}

function seedOrder(source: Seed, { supplier, status, comment = '', ...seeded }: SeedOrder): void {
  const { by, author, item_detail } = draftOf(source, seeded);
  const order = { ...createDefaultPo(author), item_detail };
  Object.assign(order.order_detail, { vendor: supplier, comment });
  const saved = saveDocument(purchaseOrders, order, by);
  if (status === 'VOIDED') {
    const reason = reasons.find({ sysreasontypeunkid: '6' })!.reasonunkid;
    // Voiding reads its input as named request fields, so this stands in for a request: "id" gives
    // the saved order, and any other name gives the reason.
    voidDocuments({ ...by, text: (name) => (name === 'id' ? saved.id : reason) }, 'id', [saved.type]);
  } else if (status !== saved.status) setStatus(saved, status, by);
}

export function seed(source: Seed): void {
  const section = source.section<Section>('stock');
  if (!section) return;
  source.load(stock.units, section.units);
  source.load(stock.itemCategories, section.categories);
  source.load(stock.storageAreas, section.areas);
  source.load(accounts, section.suppliers, SUPPLIER);
  seedItems(source, section.groups);
  // These must be in place before the counts are seeded, which fill in a price only where none is
  // listed.
  source.load(stock.supplierPrices, section.prices, { taxgroupunkid: '' });
  source.load(stock.stockLimits, section.limits);
  for (const outlet of outlets.all().filter(({ outlettype }) => outlettype !== 'OUTLET')) {
    const ids = TEMPLATES.map((kind, at) => [`${kind}_templateunkid`, String(at + 1)] as const);
    // Template numbers that an outlet already has are spread last and so kept; only the missing
    // ones are filled in.
    outlet.outletconfiglist.printing = { ...Object.fromEntries(ids), ...outlet.outletconfiglist.printing };
    outlets.save(outlet);
  }
  seedCounts(source);
  seedTransfers(source);
  for (const order of section.orders) seedOrder(source, order);
  for (const folio of section.folios ?? []) {
    // For a folio that names an order, only the names and quantities of these lines are used; the
    // rest comes from the order.
    const { by, author, item_detail } = draftOf(source, folio);
    seedFolio(folio, item_detail, author, by);
  }
}
