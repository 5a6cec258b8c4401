import type { InventoryItem, InventoryUnit } from '../../src/core/records/master-data.ts';
import { ItemCatalog } from '../../src/services/inventory/engine/item-catalog.ts';
import type { VendorPrice } from '../../src/services/inventory/engine/records.ts';
import { derived, table } from '../core/store.ts';

export interface Item extends InventoryItem {
  code: string;
  category: string;
  location: string;
  /** 1: no longer offered; documents that have it still open. */
  retired?: 0 | 1;
}

interface Named {
  id: string;
  name: string;
}

export interface SupplierPrice extends Omit<VendorPrice, 'id'> {
  id: string;
  supplier: string;
  item: string;
}

/** In base units; 0 is no limit. */
export interface StockLimit {
  id: string;
  outlet: string;
  item: string;
  min: number;
  max: number;
}

/** What a kind reads from a body, for lists and for the ledger. */
export interface DocumentFacts {
  /** An `InventoryFolioType`. */
  type: string;
  /** The business day, and "19:40:00". */
  day: string;
  time: string;
  total: number;
  supplier?: string;
  /** The store that is asked, or the outlet that is sent to. */
  other_outlet?: string;
}

/** A document of any of the nine kinds. */
export interface StoredDocument<Body = unknown> extends DocumentFacts {
  id: string;
  number: string;
  outlet: string;
  user: string;
  status: string;
  isvoid: 0 | 1;
  voided?: { reason: string; user: string; time: string };
  /** As it was sent, with id, number, status and the ids of its lines. */
  body: Body;
}

/** One entry of the stock ledger. */
export interface StockMove {
  id: string;
  document: string;
  /** The document's. */
  type: string;
  number: string;
  day: string;
  outlet: string;
  item: string;
  /** Signed, in base units. */
  quantity: number;
  /** Of one base unit. */
  rate: number;
  /** The unit that the line was written in. */
  unit: string;
  /** The purchase order's line that it delivers. */
  order_line?: string;
  /** From a count of opening stock: it holds from the start of its day. */
  opening?: true;
}

export const items = table<Item, 'itemmasterunkid'>('item', 'itemmasterunkid');
export const units = table<InventoryUnit, 'unitunkid'>('unit', 'unitunkid');
export const itemCategories = table<Named, 'id'>('item_category', 'id');
export const storageAreas = table<Named, 'id'>('storage_area', 'id');
export const supplierPrices = table<SupplierPrice, 'id'>('supplier_price', 'id', ['supplier']);
export const stockLimits = table<StockLimit, 'id'>('stock_limit', 'id', ['item']);
export const documents = table<StoredDocument, 'id'>('document', 'id', ['day']);
export const stockMoves = table<StockMove, 'id'>('stock_move', 'id', ['document', 'item', 'order_line']);

/** All items, retired ones too, with the application's own unit rule. */
export const catalog = derived([items, units], () => new ItemCatalog(items.all(), units.all()));
