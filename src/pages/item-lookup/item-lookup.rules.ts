import type { FrozenItem } from '../../core/records/master-data.ts';
import type { MenuProduct, MenuSubGroup } from '../../core/records/menu-records.ts';
import { type Id, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import { searchable } from '../../core/search-text.ts';
import type {
  AskedItem,
  InStock,
  MenuStockChange,
  PortalStockEntry,
} from '../../services/item-lookup/portal-stock.ts';

/** The name of the outlet's own menu among the portals. */
export const OWN = 'veltra';
const OF_GROUP = 'ig_';

export interface PortalMenuEntry {
  menuunkid: Numeric;
  menuname: string;
  /** Empty for the own menu, like `authcode`. */
  foodportal_name: string;
  authcode: string;
  menuType: typeof OWN | 'other';
}

export interface LookupEntry extends MenuProduct {
  menuunkid?: Id;
  cost?: Numeric;
}

/** A product, an item group or one of its variants. */
export interface ItemLookupRow {
  entry: LookupEntry;
  product_name: string;
  /** In lower case. */
  filter_item_name: string;
  /** Empty for an item group. */
  productunkid: Id;
  /** Of an item group and of its variants; else empty. */
  itemgroupunkid: Id;
  isitemgroup: boolean;
  parent?: ItemLookupRow;
  variants: ItemLookupRow[];
  category_name: string;
  taxgroup_name: string;
  isfreeze: boolean;
  freeze_reason: string | null;
  /** Missing while the outlet doesn't count it. */
  menu_stock?: Numeric;
  /** What the portal says of it. */
  portal?: PortalStockEntry;
}

/** A sub-group's rows, each item group followed by its variants. */
export interface Section {
  menusubgroupunkid: Id;
  menusubgroup_name: string;
  products: ItemLookupRow[];
}

/** What the device knows about an entry beyond the menu. */
export type RowFacts = Pick<
  ItemLookupRow,
  'category_name' | 'taxgroup_name' | 'isfreeze' | 'freeze_reason' | 'menu_stock'
>;

export function sectionOf(
  subgroup: MenuSubGroup,
  factsOf: (entry: LookupEntry) => RowFacts,
  stock: readonly PortalStockEntry[],
): Section {
  const rowOf = (entry: LookupEntry, parent?: ItemLookupRow): ItemLookupRow => {
    const isitemgroup = isOn(entry.isitemgroup);
    const product_name = String(entry.product_name ?? '');
    const ids = [entry.productunkid, parent ? undefined : entry.itemgroupunkid].filter(Boolean);
    const listed = parent ? parent.portal?.variant : stock;
    const row: ItemLookupRow = {
      ...factsOf(entry),
      entry,
      product_name,
      filter_item_name: searchable(product_name),
      productunkid: isitemgroup ? '' : (entry.productunkid ?? ''),
      itemgroupunkid:
        parent?.itemgroupunkid ?? (Number(entry.itemgroupunkid) > 0 ? String(entry.itemgroupunkid) : ''),
      isitemgroup,
      parent,
      variants: [],
      portal: listed?.findLast(({ pos_ref_id }) => ids.some((id) => sameId(id, pos_ref_id))),
    };
    if (isitemgroup) row.variants = Object.values(entry.products ?? {}).map((variant) => rowOf(variant, row));
    return row;
  };
  const rows = Object.values(subgroup.products ?? {}).map((entry) => rowOf(entry));
  const { menusubgroupunkid, menusubgroup_name } = subgroup;
  return { menusubgroupunkid, menusubgroup_name, products: rows.flatMap((row) => [row, ...row.variants]) };
}

/** An item group whose name matches stays whole; another one stays with those of its variants that match. */
export function searched(section: Section, searchText: string): Section {
  const wanted = searchable(searchText);
  const named = (row?: ItemLookupRow) => !!row?.filter_item_name.includes(wanted);
  const products = section.products.filter(
    (row) => named(row) || named(row.parent) || row.variants.some(named),
  );
  return { ...section, products };
}

/** A variant has no switch of its own while its group is frozen, or out of stock on the portal. */
export function hasOwnSwitch({ parent, portal }: ItemLookupRow, menu: PortalMenuEntry): boolean {
  if (!parent) return true;
  return menu.menuType === OWN ? !parent.isfreeze : !!portal && isOn(parent.portal?.item_in_stock);
}

export type PortalState = 'inStock' | 'outOfStock' | 'inProcess' | 'notListed';

export function portalState({ portal }: ItemLookupRow): PortalState {
  if (portal?.update_status === 'IN-PROCESS') return 'inProcess';
  if (!Number(portal?.count) || portal?.update_status === 'NOT-AVAILABLE') return 'notListed';
  return isOn(portal?.item_in_stock) ? 'inStock' : 'outOfStock';
}

export function frozenEntry(row: ItemLookupRow, freeze_reason: string): FrozenItem & { menuunkid: Id } {
  const [product_type, unkid] = row.isitemgroup
    ? (['ITEMGROUP', row.itemgroupunkid] as const)
    : (['ITEM', row.productunkid] as const);
  return { menuunkid: row.entry.menutranunkid, product_type, unkid, freeze_reason };
}

export function askedItem({
  isitemgroup,
  itemgroupunkid,
  productunkid,
  product_name,
  variants,
}: ItemLookupRow): AskedItem {
  return {
    itemid: isitemgroup ? OF_GROUP + itemgroupunkid : productunkid,
    name: product_name,
    isgroup: isitemgroup,
    variant: variants.map((row) => ({ id: OF_GROUP + row.productunkid, name: row.product_name })),
    modifier: [],
  };
}

export function changedItem(
  row: ItemLookupRow,
  item_in_stock: InStock,
  everywhere: boolean,
): MenuStockChange['items'][number] {
  const { productunkid, itemgroupunkid } = row;
  const prefixed = (id: Id) => id && (itemgroupunkid ? OF_GROUP : '') + id;
  return {
    pos_item_id: prefixed(productunkid),
    item_name: row.product_name,
    item_in_stock,
    item_group_id: prefixed(itemgroupunkid),
    is_variant: itemgroupunkid && productunkid ? 1 : 0,
    item_update_flag: everywhere ? 1 : 0,
  };
}

/**
 * The file knows products by their names, so the first row of a name stands for all. What isn't counted has an
 * empty cell: a 0 would come back as sold out. The tills go on selling meanwhile, so the import needs to know what
 * nobody has changed.
 */
export function stockSheet(
  rows: readonly ItemLookupRow[],
): { ItemName: string; Stock: Numeric; StockOnHand: Numeric }[] {
  const byName = new Map<string, Numeric>();
  for (const row of rows)
    if (row.productunkid && !byName.has(row.product_name)) byName.set(row.product_name, row.menu_stock ?? '');
  return [...byName].map(([ItemName, Stock]) => ({ ItemName, Stock, StockOnHand: Stock }));
}

export const isQuantity = (typed: string): boolean => /^(\d+\.?\d*|\.\d+)$/.test(typed.trim());
