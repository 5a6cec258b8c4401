/*
 * Turns the flat tables of products, prices and modifier groups, and the stored menus, into the
 * nested records that the front data carries. Results that are costly to build are held by
 * `derived`, which is given the tables they depend on; a build that starts to read another table
 * needs it in that list. A menu is built when it is first asked for and then kept by its id. Stock
 * changes with each sale, so modifier groups are put together anew for each call.
 */
import type {
  MenuConfig,
  MenuProduct,
  ModifierGroupRecord,
  ProductModifiers,
  RateMatrix,
} from '../../src/core/records/menu-records.ts';
import { keptAsText } from '../core/json.ts';
import { derived } from '../core/store.ts';
import { modifierItem } from './look-ups.ts';
import {
  menus,
  modifierGroups,
  prices,
  products,
  type Group,
  type MenuEntry,
  type SubGroup,
} from './tables.ts';

const productsById = derived([products], () => new Map(products.all().map((row) => [row.productunkid, row])));

/** The application reads every level of the menu as a map by sort key. */
function bySortKey<Row, Sorted>(
  rows: Row[],
  sorted: (row: Row, sortkey: string) => Sorted,
): Record<string, Sorted> {
  // Keys start at 1 and follow the order of the rows, so the stored order is the order on the
  // screen.
  return Object.fromEntries(rows.map((row, index) => [index + 1, sorted(row, String(index + 1))]));
}

function menuProducts(entries: MenuEntry[], place: object): Record<string, MenuProduct> {
  const known = productsById();
  // Unknown products are dropped before the numbering, which leaves no gap: of three entries with
  // the second unknown, the others get 1 and 2.
  const listed = entries.flatMap(({ menutranunkid, productunkid }) => {
    const product = known.get(productunkid);
    return product ? [{ menutranunkid, product }] : [];
  });
  // Members of an item group go through the same steps and keep the group's place in the menu.
  // `modifiers` and `members` are blanked, as the rules travel separately through productModifiers
  // and the members under `products`.
  return bySortKey(listed, ({ menutranunkid, product }, sortkey) => ({
    ...product,
    ...place,
    menutranunkid,
    sortkey,
    modifiers: undefined,
    members: undefined,
    products: product.members && menuProducts(product.members, place),
  }));
}

/**
 * The name set first is only a fallback, since a subgroup's own `alternate_name` overwrites it.
 * The sort key comes after the spread and always wins.
 */
function menuSubGroup({ entries, ...subgroup }: SubGroup, sortkey: string, menugroupunkid: string) {
  const place = { menugroupunkid, menusubgroupunkid: subgroup.menusubgroupunkid };
  return {
    alternate_name: subgroup.menusubgroup_name,
    ...subgroup,
    sortkey,
    products: menuProducts(entries, place),
  };
}

function menuGroup({ subgroups, ...group }: Group, sortkey: string) {
  const menusubgroup = bySortKey(subgroups, (subgroup, key) =>
    menuSubGroup(subgroup, key, group.menugroupunkid),
  );
  return { alternate_name: group.menugroup_name, ...group, sortkey, menusubgroup };
}

/**
 * Starts as an empty map that menuConfig fills. Products are named as a source because the built
 * menus contain copies of their fields.
 */
const builtMenus = derived([menus, products], () => new Map<string, MenuConfig>());

/** An empty list when there is no such menu. */
export function menuConfig(menuunkid = ''): MenuConfig | [] {
  const built = builtMenus();
  // An id without a menu is not remembered, so it is looked up again each time.
  const menu = built.has(menuunkid) ? undefined : menus.get(menuunkid);
  if (menu) built.set(menuunkid, keptAsText({ menuunkid, menugroup: bySortKey(menu.groups, menuGroup) }));
  return built.get(menuunkid) ?? [];
}

/** So that the first sign-in doesn't wait for a large menu. */
export function prepareMenus(): void {
  for (const menu of menus.all()) menuConfig(menu.menuunkid);
}

/**
 * Read as plan, then product. Should a pair occur twice, the later price replaces the earlier.
 */
export const rateMatrix = derived([prices], () => {
  const matrix: RateMatrix = {};
  for (const price of prices.all()) (matrix[price.menupriceunkid] ??= {})[price.productunkid] = price;
  return matrix;
});

export const productModifiers = derived([products], () => {
  const rules: ProductModifiers = {};
  for (const { productunkid, modifiers } of productsById().values())
    if (modifiers) rules[productunkid] = modifiers;
  return rules;
});

/** `stock`: what is left of the outlet's counted products, by product id. */
export function modifierGroupRecords(stock: ReadonlyMap<string, string | number>): ModifierGroupRecord[] {
  // A product that isn't counted gets an undefined `menu_stock`, which differs from a count of 0.
  // Entries whose product is unknown are left out.
  return modifierGroups.all().map(({ entries, ...group }) => ({
    ...group,
    products: entries
      .flatMap((entry) => modifierItem(group.modifiergroupunkid, entry) ?? [])
      .map((item) => ({ ...item, menu_stock: stock.get(item.productunkid) })),
  }));
}
