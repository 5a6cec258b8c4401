/*
 * Makes flat facts of stock documents, stock moves and stock levels, for reports to filter and add
 * up. Facts carry ids to filter by beside names to show. Both ends of a period count. Moves build
 * on the facts of their document and item, while levels are added up from the moves for each pair
 * of item and outlet.
 */
import { InventoryFolioType as Type } from '../../src/services/inventory/engine/records.ts';
import { outlets } from '../company/tables.ts';
import type { Fields } from '../core/values.ts';
import { userName } from '../orders/master.ts';
import { kindOf } from '../stock/documents.ts';
import { baseRate } from '../stock/ledger.ts';
import {
  catalog,
  documents,
  itemCategories,
  items,
  stockLimits,
  stockMoves,
  storageAreas,
  type Item,
  type StoredDocument,
} from '../stock/tables.ts';
import type { Fact } from './columns.ts';
import { accountName, namesIn, outletName, type Period } from './order-facts.ts';

/** What the filters call a move of each type of document: out of the stock, and into it. */
const MOVEMENTS: Partial<Record<string, string[]>> = {
  [Type.goodsReceipt]: ['PURCHASE'],
  [Type.goodsReturn]: ['RETURN'],
  [Type.physicalStock]: ['PH_ADJ'],
  [Type.stockAdjustment]: ['ADJ'],
  [Type.wastage]: ['ADJ_WASTAGE'],
  [Type.consumption]: ['ADJ_CON'],
  [Type.manufacture]: ['MFG_CON', 'MFG'],
  [Type.stockTransfer]: ['ST_OUT', 'ST_IN'],
};

/** In the order of `baseRate`'s methods, from 1. */
const COSTINGS: unknown[] = [
  'CONFIGUREDRATE',
  'LASTPURCHASERATE',
  'RUNNINGPURCHASERATE',
  'WACRATE',
  'FIFORATE',
  'TRANSACTIONRATE',
];

const categoryName = namesIn(itemCategories, 'name');
const areaName = namesIn(storageAreas, 'name');

// prettier-ignore
const itemFact = ({ itemmasterunkid: itemId, name, code, category, location, base_unitunkid }: Item): Fact => ({
  itemId, item: name, code, categoryId: category, category: categoryName(category), areaId: location, area: areaName(location),
  unit: catalog().unit(itemId, base_unitunkid)?.unit_name,
});

// prettier-ignore
const documentFact = (document: StoredDocument): Fact => ({
  day: document.day, time: document.time.slice(0, 5), number: document.number, state: document.status,
  kindId: document.type, kind: kindOf(document.type).types[document.type].title, isvoid: document.isvoid,
  outletId: document.outlet, outlet: outletName(document.outlet),
  toOutletId: document.other_outlet ?? '', toOutlet: outletName(document.other_outlet),
  userId: document.voided?.user ?? document.user, user: userName(document.user),
  vendorId: document.supplier ?? '', vendor: accountName(document.supplier),
  voidedBy: userName(document.voided?.user), reason: document.voided?.reason, total: document.total,
});

const documentsIn = ({ from, to }: Period) => documents.rows('day BETWEEN ? AND ?', from, to);

export const stockDocuments = (period: Period): Fact[] => documentsIn(period).map(documentFact);

/** Each on its own day: what was sent to another outlet comes there when it is received. */
export function moves({ from, to }: Period): Fact[] {
  // Item facts are made once for each item, as many moves may share one.
  const known = new Map(items.all().map((item) => [item.itemmasterunkid, itemFact(item)]));
  const all = stockMoves.all().filter(({ day }) => day >= from && day <= to);
  return all.flatMap(({ document: id, day, item, outlet, quantity, rate }) => {
    const document = documents.get(id);
    if (!document) return [];
    // Later fields win, so the move's own day and outlet must follow the document's. An item that
    // is not found adds no fields. The sign of the quantity picks the movement: a transfer of -5
    // is 'ST_OUT' and one of 5 is 'ST_IN', while a type with a single name gets it either way. The
    // value keeps the sign, so -5 at a rate of 12 is -60.
    return {
      ...documentFact(document),
      ...known.get(item),
      day,
      outletId: outlet,
      outlet: outletName(outlet),
      movementId: MOVEMENTS[document.type]?.at(quantity < 0 ? 0 : -1),
      moved: quantity,
      rate,
      value: quantity * rate,
    };
  });
}

/** Every item in every outlet, from the period's start to its end. */
export function stockLevels({ from, to }: Period, args: Fields): Fact[] {
  // An unknown or absent method is found at -1, becomes 0 and falls back to 1. 'WACRATE', at index
  // 3, gives 4.
  const method = COSTINGS.indexOf(args['costing_method']) + 1 || 1;
  return items.all().flatMap((item) => {
    const id = item.itemmasterunkid;
    // Read once for each item and then divided among the outlets.
    const all = stockMoves.all({ item: id });
    return outlets.all().map(({ outletunkid: outletId, outlet_name: outlet }) => {
      const level = { opening: 0, received: 0, issued: 0 };
      // Moves after the period are left out, so a past period shows the stock of its last day and
      // not today's.
      for (const { day, quantity } of all.filter((move) => move.outlet === outletId && move.day <= to)) {
        if (day < from) level.opening += quantity;
        else level[quantity < 0 ? 'issued' : 'received'] += Math.abs(quantity);
      }
      // Issues are held as positive numbers and therefore subtracted: 10 before the period, then
      // moves of 5 and -3, give 10 + 5 - 3 = 12. The opening stock adds up signed quantities.
      const stock = level.opening + level.received - level.issued;
      const rate = baseRate(outletId, id, to, method);
      // An item without a limit in this outlet has a minimum of 0.
      const minimum = stockLimits.find({ item: id, outlet: outletId })?.min ?? 0;
      return { ...itemFact(item), outletId, outlet, ...level, stock, minimum, rate, value: stock * rate };
    });
  });
}
