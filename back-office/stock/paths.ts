import { round4, roundTo } from '../../src/order/engine/amounts.ts';
import type { ConsolidatedItem } from '../../src/services/inventory/engine/consolidation.ts';
import { isAuthorised, type IndentRecord } from '../../src/services/inventory/engine/indent.ts';
import { InventoryFolioType as Type } from '../../src/services/inventory/engine/records.ts';
import { isLive, PRICE_DIGITS } from '../../src/services/inventory/engine/values.ts';
import { reasons } from '../catalog/tables.ts';
import { paths, refuse, type Call, type Entry } from '../core/paths.ts';
import { asFields, parsed } from '../core/values.ts';
import { senderInfo } from '../mail/settings.ts';
import { freeLock, isLockedByOther, takeLock } from '../orders/locks.ts';
import { printData } from '../reports/sheet.ts';
import { documentOf, idsIn, lineFacts, sheetOf } from './documents.ts';
import './kinds.ts';
import { baseRate, lastPurchase, stockLevel } from './ledger.ts';
import { catalog, itemCategories, items, storageAreas, supplierPrices, units } from './tables.ts';
import { VOUCHER_TYPES } from './vouchers.ts';

const inUse = () => items.all({ retired: 0 }).sort((a, b) => a.name.localeCompare(b.name));
const lockOf = (call: Call) => [`document ${call.text('foliotypeunkid')}`, call.text('id')] as const;
const data = (read: (call: Call) => unknown): Entry => ({ run: (call) => ({ data: read(call) }) });

function updateLock(call: Call): void {
  if (call.text('islock') === '1' && call.login) takeLock(...lockOf(call), call.login);
  else freeLock(...lockOf(call));
}

function stock(call: Call): object[] {
  const [outlet, day] = [call.outlet.outletunkid, call.text('reference_date')];
  return idsIn(call, 'itemmasterunkid').map((item) =>
    stockLevel(outlet, item, day, call.text('stockID') === '1'),
  );
}

function ingredientRate(call: Call): object {
  const id = call.text('itemmasterunkid');
  const rate = baseRate(call.outlet.outletunkid, id, call.text('trandate'), Number(call.text('rate_id')));
  const unit = catalog().unit(id, catalog().item(id)?.base_unitunkid);
  return { Ratetotal: roundTo(rate, PRICE_DIGITS), BaseUnit: unit?.unitunkid, Baseunitname: unit?.unit_name };
}

/** Its first four columns are those that a count imports. */
function countSheet(call: Call): object[] {
  const wanted = asFields(parsed(call.args['additionalColumns']));
  const admits = (name: string, id: string) => !call.text(name) || idsIn(call, name).includes(id);
  const type = call.text('itemType');
  return inUse()
    .filter((item) => admits('storageareaids', item.location) && admits('categoryids', item.category))
    .filter((item) => type === 'all' || (type === 'intermediate') === (item.item_type === 'INTERMEDIATE'))
    .map(({ itemmasterunkid: id, ...item }) => ({
      ItemName: item.name,
      Quantity: '',
      Unit: catalog().unit(id, item.unitunkid)?.unit_name,
      Price: Number(item.purchaserate),
      ...(wanted['itemCode'] ? { ItemCode: item.code } : {}),
      ...(wanted['storageArea'] ? { StorageArea: storageAreas.get(item.location)?.name } : {}),
      ...(wanted['categoryName'] ? { Category: itemCategories.get(item.category)?.name } : {}),
      ...(wanted['stockonHands']
        ? { StockOnHand: stockLevel(call.outlet.outletunkid, id, call.text('date')).stock }
        : {}),
    }));
}

/** One line for each granted item of the indents, in the unit that it was first asked in. */
function consolidated(call: Call): ConsolidatedItem[] {
  const sums = new Map<string, ConsolidatedItem>();
  const lines = idsIn(call, 'id').flatMap(
    (id) => documentOf<IndentRecord>(id, [Type.indent]).body.item_detail,
  );
  for (const { itemmasterunkid, name, unitunkid, auth_qty } of lines.filter(isLive).filter(isAuthorised)) {
    const { base_unitunkid } = catalog().item(itemmasterunkid) ?? refuse('This item is not known.');
    const first = { itemmasterunkid, name, unitunkid, base_unitunkid, auth_qty: 0 };
    const sum = sums.get(itemmasterunkid) ?? { ...first, ...lineFacts(itemmasterunkid, unitunkid) };
    const more =
      catalog().toBase(itemmasterunkid, auth_qty, unitunkid) /
      catalog().factor(itemmasterunkid, sum.unitunkid);
    sums.set(itemmasterunkid, { ...sum, auth_qty: round4(Number(sum.auth_qty) + more) });
  }
  return [...sums.values()];
}

/** Asked with an e-mail template, it also says what the mail begins as. */
const printing = (idName: string, types: readonly string[]): Entry => ({
  run(call) {
    const document = documentOf(call.text(idName), types);
    const sheet = sheetOf(document);
    const senderinfo = call.text('templateid') ? senderInfo(sheet.title, document.number, call) : undefined;
    return { ...printData(sheet, { foliotypeunkid: document.type }), senderinfo };
  },
});

paths({
  'inv_item/getInventoryData': data(() => ({ items: inUse(), units: units.all() })),
  'inv_item/getSelectedInventoryData': data((call) => ({
    items: idsIn(call, 'itemmasterunkid').flatMap((id) => items.get(id) ?? []),
  })),
  'inv_indent/get_outlet_items': data(() => inUse().map(({ itemmasterunkid }) => ({ itemmasterunkid }))),
  'inv_indent/getconsolidateitems': data(consolidated),
  'combolist/vendoritems': data((call) =>
    supplierPrices
      .all({ supplier: call.text('vendorunkid') })
      .map(({ item, supplier, ...row }) => ({ ...row, id: item })),
  ),
  'combolist/inventoryitemcategory': data(() => itemCategories.all()),
  'combolist/inventoryitemlocation': data(() => storageAreas.all()),
  'reason/getreasonlist': data((call) => reasons.all({ sysreasontypeunkid: call.text('id') })),
  'tranlock/checkislock': data((call) => (isLockedByOther(...lockOf(call), call.login) ? '1' : '0')),
  'tranlock/updatelock': { run: updateLock },
  'inv_voucher/get_stock': data(stock),
  'inv_voucher/getlastpurchasedetails': data((call) =>
    idsIn(call, 'id').map((item) => lastPurchase(call.outlet.outletunkid, item)),
  ),
  'inv_voucher/getingridientrate': data(ingredientRate),
  'inv_voucher/physicalstocktaking': data(countSheet),
  'inv_purchaseorder/print_data': printing('purchaseorderunkid', [Type.purchaseOrder]),
  'folio/print_data': printing('foliounkid', [Type.goodsReceipt, Type.goodsReturn]),
  'inv_voucher/print_data': printing('voucherunkid', VOUCHER_TYPES),
  'inv_indent/print_data': printing('indentunkid', [Type.indent]),
  'inv_marketlist/print_data': printing('marketlistunkid', [Type.marketList]),
});
