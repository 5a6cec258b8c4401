/*
 * Freezes menu items, hands out a menu for the item lookup, and checks and stores stock
 * quantities. An import is first tried by `validate`, which only reports on each row, and then
 * written by `updateStock`. Both use `productsByName` and `isQuantity`, so they judge names and
 * quantities alike. Freezing goes by menu entry, stock by product, and both are kept per outlet.
 */
import { Privilege } from '../../src/core/privileges.ts';
import { isOn } from '../../src/core/records/values.ts';
import { frozenOf, stockOf } from '../catalog/look-ups.ts';
import { menuConfig } from '../catalog/menu.ts';
import { frozenItems, menuStock, products } from '../catalog/tables.ts';
import { type Call, paths, refuse } from '../core/paths.ts';
import { derived } from '../core/store.ts';
import { asFields, asList, asText, type Fields, parsed } from '../core/values.ts';
import { entriesOf } from './menu-entries.ts';

const right = Privilege.itemLookup;
const NO_QUANTITY = 'The stock must be a number, 0 or more.';

function freeze(call: Call): object {
  const { outletunkid, menuunkid } = call.outlet;
  // The call names menu entries, so they are indexed by `menutranunkid` to reach the product or
  // group behind each.
  const entries = new Map(entriesOf(menuunkid).map((entry) => [entry.menutranunkid, entry]));
  for (const id of call.text('menutran').split(',')) {
    const entry = entries.get(id) ?? refuse('This item is no longer on the menu.');
    // A group is frozen under its group id and a dish under its product id. `product_type` keeps
    // the two apart should the ids be equal.
    const item = isOn(entry.isitemgroup)
      ? ({ outletunkid, product_type: 'ITEMGROUP', unkid: asText(entry.itemgroupunkid) } as const)
      : ({ outletunkid, product_type: 'ITEM', unkid: entry.productunkid } as const);
    // Old rows go first, whatever the action. Freezing twice thus replaces the reason instead of
    // adding a second row, and any action but FREEZE leaves the item unfrozen.
    for (const row of frozenItems.all(item)) frozenItems.remove(row.id);
    if (call.text('action') === 'FREEZE') frozenItems.add({ ...item, freeze_reason: call.text('reason') });
  }
  return { freeze_item: frozenOf(outletunkid) };
}

/** Here each entry names its menu. */
function portalMenu(call: Call): object {
  const menuunkid = call.text('menuunkid');
  const named = (_: string, value: unknown) =>
    asFields(value)['menutranunkid'] ? { ...asFields(value), menuunkid } : value;
  // The round trip through JSON makes a copy, so the menu configuration itself stays unchanged.
  // The reviver visits every nested value, which lets it reach the variants inside item groups as
  // well.
  return { data: JSON.parse(JSON.stringify(menuConfig(menuunkid)), named) as unknown };
}

const nameKey = (name: unknown) => asText(name).trim().toLowerCase();
/**
 * Several products may share a name, hence a list for each. Item groups are left out, so a row
 * that names one counts as unknown.
 */
const productsByName = derived([products], () =>
  Map.groupBy(
    products.all().filter(({ isitemgroup }) => !isOn(isitemgroup)),
    ({ product_name }) => nameKey(product_name),
  ),
);
const isQuantity = (value: unknown) =>
  asText(value).trim() !== '' && Number(value) >= 0 && Number(value) < 1e9;

function validated(row: Fields): Fields {
  const [isKnown, isCounted] = [productsByName().has(nameKey(row['ItemName'])), isQuantity(row['Stock'])];
  return {
    ...row,
    ItemName_msg: isKnown ? 'success' : 'There is no item of this name.',
    Stock_msg: isCounted ? 'success' : NO_QUANTITY,
    can_import: isKnown && isCounted ? 1 : 0,
  };
}

function validate({ args }: Call): object {
  const data = asList(parsed(args['import_data'])).map(asFields).map(validated);
  // An empty import counts as valid, because `every` holds for an empty list.
  return { data, is_validdata: data.every((row) => row['can_import']) ? 1 : 0 };
}

/** Product ids with their quantities: of one product, or of every product that bears a row's name. */
function quantitiesOf(call: Call): [string, unknown][] {
  // The product id '-1' stands for an import, whose rows come in `stockdata`.
  if (call.text('productid') !== '-1') {
    const product = products.get(call.text('productid')) ?? refuse('This item is not known.');
    return [[product.productunkid, call.args['stockvalue']]];
  }
  return asList(parsed(call.args['stockdata']))
    .map(asFields)
    .flatMap((row) => {
      const named =
        productsByName().get(nameKey(row['ItemName'])) ??
        refuse(`There is no item ${asText(row['ItemName'])}.`);
      // If two products are called "Soup", a row for "Soup" with 5 sets both to 5.
      return named.map(({ productunkid }): [string, unknown] => [productunkid, row['Stock']]);
    });
}

function updateStock(call: Call): object {
  const { outletunkid, menuiteminventoryisactive } = call.outlet;
  if (!isOn(menuiteminventoryisactive)) refuse('This outlet does not count its menu stock.');
  for (const [productunkid, quantity] of quantitiesOf(call)) {
    // Quantities are checked again, since this route can be called without `validate`.
    if (!isQuantity(quantity)) refuse(NO_QUANTITY);
    const row = { outletunkid, productunkid, product_stock: Number(quantity) };
    const counted = menuStock.find({ productunkid, outletunkid });
    // Spreading `counted` first keeps the row's key while the new stock wins. If a product comes
    // up twice, the last quantity stays.
    if (counted) menuStock.save({ ...counted, ...row });
    else menuStock.add(row);
  }
  return { stockitem: stockOf(outletunkid) };
}

paths({
  'itemlookup/freeze': { right, run: freeze },
  'itemlookup/menuitem': { right, run: portalMenu },
  'itemlookup/import_validate': { right, run: validate },
  'itemlookup/itemstockupdate': { right, once: true, run: updateStock },
});
