import { asNumberText } from '../../core/digit-scripts.ts';
import { isEmpty } from '../../core/records/values.ts';
import { searchable } from '../../core/search-text.ts';
import type { ProductTile } from './item-records.ts';

/** Ends each searched field; nobody can type it, so no match spans two of them. */
const FIELD_BREAK = '\0';

const UNMARKED = { type: 'PRODUCT', ordered: false, orderAllQty: false, isfreeze: 0 } as const;

/** The list is built for every order screen that opens; copying a large menu each time would be felt. */
const copies = new WeakMap<ProductTile, { entry: ProductTile; searchText: string }>();

function searchCopyOf(product: ProductTile) {
  let copy = copies.get(product);
  if (!copy) {
    copy = {
      // The build turns a spread into a loop of its own, which takes several times as long.
      entry: Object.assign({}, product, UNMARKED),
      searchText: searchable(
        [product.product_name, product.alternate_name, product.SKU, ''].join(FIELD_BREAK),
      ),
    };
    copies.set(product, copy);
  }
  return copy;
}

/** The search list: each menu entry once, as a copy with marks of its own. */
export class ProductIndex {
  readonly entries: ProductTile[] = [];
  private readonly entryIds = new Set<string>();
  /** One text for all entries, which is searched much faster than thousands; and where each one's part ends. */
  private searchText = '';
  private readonly ends: number[] = [];
  private readonly bySku = new Map<string, ProductTile>();

  add(product: ProductTile): void {
    const id = String(product.menutranunkid);
    if (this.entryIds.has(id)) return;
    const { entry, searchText } = searchCopyOf(product);
    entry.display_price = product.display_price;
    entry.menu_stock = product.menu_stock;
    this.entryIds.add(id);
    this.entries.push(entry);
    this.ends.push((this.searchText += searchText).length);
    if (isEmpty(entry.SKU)) return;
    const sku = String(entry.SKU).toLowerCase();
    if (!this.bySku.has(sku)) this.bySku.set(sku, entry);
  }

  /** The entries whose name, alternate name or SKU contains the text, in menu order. */
  search(text: string): ProductTile[] {
    const wanted = searchable(text);
    const { entries, ends, searchText } = this;
    const found: ProductTile[] = [];
    let match = searchText.indexOf(wanted);
    for (let index = 0; match >= 0 && index < entries.length; index++) {
      if (ends[index] <= match) continue;
      found.push(entries[index]);
      match = searchText.indexOf(wanted, ends[index]);
    }
    return found;
  }

  findBySku(code: string): ProductTile | undefined {
    return this.bySku.get(asNumberText(code).trim().toLowerCase());
  }
}
