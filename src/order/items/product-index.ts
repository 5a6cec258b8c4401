import { isEmpty } from '../../core/records/values.ts';
import type { ProductTile } from './item-records.ts';

/** Joins the searched fields; nobody can type it, so no match spans two of them. */
const FIELD_BREAK = '\0';

const UNMARKED = { type: 'PRODUCT', ordered: false, orderAllQty: false } as const;

/** The list is built for every order screen that opens; copying a large menu each time would be felt. */
const copies = new WeakMap<ProductTile, { entry: ProductTile; searchText: string }>();

function searchCopyOf(product: ProductTile) {
  let copy = copies.get(product);
  if (!copy) {
    copy = {
      // The build turns a spread into a loop of its own, which takes several times as long.
      entry: Object.assign({}, product, UNMARKED),
      searchText: [product.product_name, product.alternate_name, product.SKU].join(FIELD_BREAK).toLowerCase(),
    };
    copies.set(product, copy);
  }
  return copy;
}

/** The search list: each menu entry once, as a copy that the ordered marks never reach. */
export class ProductIndex {
  readonly entries: ProductTile[] = [];
  private readonly entryIds = new Set<string>();
  private readonly searchTexts: string[] = [];
  private readonly bySku = new Map<string, ProductTile>();

  add(product: ProductTile): void {
    const id = String(product.menutranunkid);
    if (this.entryIds.has(id)) return;
    const { entry, searchText } = searchCopyOf(product);
    entry.display_price = product.display_price;
    entry.menu_stock = product.menu_stock;
    this.entryIds.add(id);
    this.entries.push(entry);
    this.searchTexts.push(searchText);
    if (isEmpty(entry.SKU)) return;
    const sku = String(entry.SKU).toLowerCase();
    if (!this.bySku.has(sku)) this.bySku.set(sku, entry);
  }

  /** The entries whose name, alternate name or SKU contains the text, in menu order, ignoring case. */
  search(text: string): ProductTile[] {
    const wanted = text.toLowerCase();
    return this.entries.filter((_, index) => this.searchTexts[index].includes(wanted));
  }

  findBySku(code: string): ProductTile | undefined {
    return this.bySku.get(code.trim().toLowerCase());
  }
}
