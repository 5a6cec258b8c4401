/*
 * Answers the hub's calls for an outlet's portal menus and for reading or setting which items are
 * in stock. Stock is kept per item, outlet and portal. `placeOf` stands before both reading and
 * writing: it turns the portal's name into the outlet and portal part of that key, or refuses.
 * Reading starts from defaults and lays a stored row over them; both ways of editing end in
 * `setStock`.
 */
import { Privilege } from '../../src/core/privileges.ts';
import type { HubMenu, PortalStockEntry } from '../../src/services/item-lookup/portal-stock.ts';
import { dateTimeText } from '../core/clock.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { table } from '../core/store.ts';
import { asFields, asList, asText } from '../core/values.ts';
import { entriesOf } from '../item-lookup/menu-entries.ts';
import { outletOf } from './hub.ts';
import { portals } from './tables.ts';

/** An item without a row is in stock. The demo's item groups share their numbers with no product. */
interface HubStock extends Omit<PortalStockEntry, 'count' | 'variant'> {
  id: string;
  outlet: string;
  portal: string;
}

const hubStock = table<HubStock, 'id'>('hub_stock', 'id', ['pos_ref_id']);
const right = Privilege.itemLookup;
/**
 * Takes off a leading `ig_`, so `ig_12` and `12` lead to the same row. Reading and writing must
 * both use it.
 */
const bare = (id: unknown) => asText(id).replace(/^ig_/, '');
const records = (list: unknown) => asList(list).map(asFields);

/** Every portal has the outlet's own menu. */
function menusOf(call: Call): HubMenu[] {
  const { outletunkid, menuunkid = '', morvel_ref_id } = outletOf(call);
  return portals.all({ outlet: outletunkid }).map(({ food_portal }) => {
    // Only the first letter changes: `zomato` becomes `Zomato`.
    const foodportal_name = food_portal.replace(/^./, (letter) => letter.toUpperCase());
    return {
      pos_menuunkid: menuunkid,
      pos_menuname: `${foodportal_name} menu`,
      foodportal_name,
      pos_outletunkid: asText(morvel_ref_id),
    };
  });
}

/**
 * The portal is kept in lower case, so `Zomato` and `zomato` share their rows.
 */
function placeOf(call: Call, name: unknown): Pick<HubStock, 'outlet' | 'portal'> {
  const portal = asText(name).toLowerCase();
  const isListed = menusOf(call).some((menu) => menu.foodportal_name.toLowerCase() === portal);
  return isListed
    ? { outlet: outletOf(call).outletunkid, portal }
    : refuse('The outlet is not on this portal.');
}

function fetchStock(call: Call): PortalStockEntry[] {
  const place = placeOf(call, call.args['portal']);
  // A product can stand in the menu more than once; `count` is the number of its entries.
  const listed = Map.groupBy(entriesOf(outletOf(call).menuunkid), (entry) => entry.productunkid);
  const stockOf = (id: unknown): PortalStockEntry => {
    const pos_ref_id = bare(id);
    const count = listed.get(pos_ref_id)?.length ?? 0;
    const unchanged = {
      item_in_stock: 1,
      last_update_time: '',
      update_status: count ? 'UPDATED' : 'NOT-AVAILABLE',
    };
    // The order of the spreads decides: a stored row overrides the defaults, but `count` comes
    // from the menu each time. Without a row, a product listed twice gives count 2, in stock and
    // `UPDATED`; one that is not listed gives count 0 and `NOT-AVAILABLE`.
    return { ...unchanged, ...hubStock.find({ pos_ref_id, ...place }), pos_ref_id, count };
  };
  return records(call.args['productsID']).map((item) => ({
    ...stockOf(item['itemid']),
    variant: records(item['variant']).map((variant) => stockOf(variant['id'])),
  }));
}

/**
 * Old rows of the key go first, so that one row is left per item and place. `'1'` is stored as 1;
 * `'0'`, an empty value or text that is no number becomes 0.
 */
function setStock(place: Pick<HubStock, 'outlet' | 'portal'>, id: unknown, inStock: unknown): void {
  const key = { pos_ref_id: bare(id), ...place };
  for (const old of hubStock.all(key)) hubStock.remove(old.id);
  hubStock.add({
    ...key,
    item_in_stock: Number(inStock) ? 1 : 0,
    last_update_time: dateTimeText(),
    update_status: 'UPDATED',
  });
}

function editStock(call: Call): object {
  const place = placeOf(call, call.args['portal']);
  for (const item of records(asFields(call.args['Menu'])['items'])) {
    // An entry without an item id stands for an item group, whose id takes its place.
    setStock(place, item['pos_item_id'] || item['item_group_id'], item['item_in_stock']);
  }
  return { message: 'The portal has the new stock.', resultValue: 'OK' };
}

function updatePortals(call: Call): object {
  // Each change names its own portal and has one stock value, which goes to all of its items.
  for (const change of records(call.args['item_detail'])) {
    const place = placeOf(call, change['foodportalname']);
    for (const item of records(change['items']))
      setStock(place, item['pos_item_id'], change['item_in_stock']);
  }
  return { resultValue: 'OK' };
}

paths({
  'hub:getmenudropdownlist': { right, run: (call) => ({ resultValue: menusOf(call) }) },
  'hub:fetchallstockitem': { right, run: (call) => ({ resultValue: fetchStock(call) }) },
  'hub:editstockitem': { right, run: editStock },
  'hub:globalstockupdate': { right, run: updatePortals },
});
