import type { MenuStock } from '../../src/core/records/master-data.ts';
import type { ModifierItemRecord, ProductPrice } from '../../src/core/records/menu-records.ts';
import { derived } from '../core/store.ts';
import {
  frozenItems,
  menuStock,
  modifierGroups,
  prices,
  products,
  type ModifierEntry,
  type Product,
} from './tables.ts';

type Id = string | number | null | undefined;

export const findProductBySku = (SKU: string) => products.find({ SKU });

/** The product with its base price, or with the price of a rate plan that has one for it. */
export function findProduct(id: Id, ratePlanId?: Id): Product | undefined {
  const product = products.get(id);
  return product && { ...product, ...findPrice(product.productunkid, ratePlanId) };
}

/** Nothing when the rate plan leaves the product at its base price. */
function findPrice(productunkid: string, ratePlanId: Id): ProductPrice | undefined {
  return Number(ratePlanId) ? prices.find({ productunkid, menupriceunkid: String(ratePlanId) }) : undefined;
}

export function modifierItem(
  modifiergroupunkid: string,
  entry: ModifierEntry,
): ModifierItemRecord | undefined {
  const product = products.get(entry.productunkid);
  if (!product) return undefined;
  return {
    applyrateonsale: '1',
    calcsep: '0',
    maxcalc: '0',
    short_name: '',
    isdiscountable: product.discountable,
    ...product,
    ...entry,
    modifiergroupunkid,
  };
}

const modifierItems = derived([modifierGroups, products], () => {
  const items = modifierGroups
    .all()
    .flatMap((g) => g.entries.map((e) => modifierItem(g.modifiergroupunkid, e)));
  return new Map(items.map((item) => [item?.modifieritemtranunkid, item]));
});

/** A modifier as its group offers it, by `modifieritemtranunkid`. */
export function findModifier(id: Id): ModifierItemRecord | undefined {
  const item = modifierItems().get(String(id));
  return item && { ...item };
}

/** The outlet's counted products, as the replies carry them under `stockitem`. */
export function stockOf(outletunkid: string): MenuStock[] {
  return menuStock
    .all({ outletunkid })
    .map(({ productunkid, product_stock }) => ({ outletunkid, productunkid, product_stock }));
}

/** A sale is a negative change. Products that aren't counted stay so. */
export function changeStock(outletunkid: string, productunkid: string, change: number): void {
  const row = menuStock.find({ productunkid, outletunkid });
  if (row) menuStock.save({ ...row, product_stock: Number((Number(row.product_stock) + change).toFixed(4)) });
}

export const frozenOf = (outletunkid: string) => frozenItems.all({ outletunkid });
