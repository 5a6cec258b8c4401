import type { Numeric } from '../../src/core/records/values.ts';
import { round4, roundTo } from '../../src/order/engine/amounts.ts';
import { InventoryFolioType, type StockLevel } from '../../src/services/inventory/engine/records.ts';
import { numberOf, PRICE_DIGITS } from '../../src/services/inventory/engine/values.ts';
import { refuse } from '../core/refusal.ts';
import { catalog, stockLimits, stockMoves, type StockMove, type StoredDocument } from './tables.ts';

/** What a line does to the stock, in the line's own unit. */
export interface Movement {
  item: string;
  unit: string;
  /** Signed. */
  quantity: Numeric;
  rate: Numeric;
  /** The document's own when left out. */
  outlet?: string;
  day?: string;
  order_line?: string;
  opening?: true;
}

/** The only writer of the ledger: the document's entries become these. */
export function book(document: StoredDocument, movements: Movement[]): void {
  const { id, type, number, day } = document;
  for (const old of stockMoves.all({ document: id })) stockMoves.remove(old.id);
  for (const { item, unit, quantity, rate, outlet = document.outlet, ...marks } of movements) {
    const factor = catalog().unit(item, unit)?.c_factor ?? refuse('A line has an unknown item or unit.');
    const inBase = { quantity: round4(numberOf(quantity) * factor), rate: numberOf(rate) / factor };
    stockMoves.add({ document: id, type, number, day, outlet, item, unit, ...marks, ...inBase });
  }
}

const sumOf = (moves: StockMove[]) => round4(moves.reduce((sum, move) => sum + move.quantity, 0));

/** In base units, at the end of the day or, as `opening` stock, at its start. */
export function stockOnHand(outlet: string, item: string, day: string, opening = false): number {
  return sumOf(
    stockMoves
      .all({ item, outlet })
      .filter((move) => (opening && !move.opening ? move.day < day : move.day <= day)),
  );
}

export function stockLevel(outlet: string, item: string, day: string, opening = false): StockLevel {
  const stock_on_hand = stockOnHand(outlet, item, day, opening);
  const unit = catalog().unit(item, catalog().item(item)?.base_unitunkid)?.unit_name ?? '';
  const limit = stockLimits.find({ item, outlet });
  const stock = `${stock_on_hand} ${unit}`;
  return { itemmasterunkid: item, stock_on_hand, stock, min_qty: limit?.min ?? 0, max_qty: limit?.max ?? 0 };
}

/** The outlet's goods receipts of an item, oldest first. */
export function purchases(outlet: string, item: string): StockMove[] {
  const moves = stockMoves.all({ item, outlet, type: InventoryFolioType.goodsReceipt });
  return moves.sort((a, b) => a.day.localeCompare(b.day) || Number(a.document) - Number(b.document));
}

export function lastPurchase(outlet: string, item: string): object {
  const move = purchases(outlet, item).at(-1);
  return {
    itemmasterunkid: item,
    lastpurchaserate: move ? roundTo(move.rate * catalog().factor(item, move.unit), PRICE_DIGITS) : 0,
    lastpurchasedate: move?.day ?? '',
    lastpurchaseunit: move?.unit ?? '',
    voucherno: move?.number ?? '',
  };
}

/** What one base unit is worth: 1 as configured, 3 and 4 on average, 5 first in first out, else as last bought. */
export function baseRate(outlet: string, itemId: string, day: string, method: number): number {
  const item = catalog().item(itemId) ?? refuse('This item is not known.');
  const bought = purchases(outlet, itemId).filter((move) => move.day <= day && move.quantity > 0);
  if (method === 1 || !bought.length)
    return numberOf(item.purchaserate) / catalog().factor(itemId, item.unitunkid);
  if (method === 3 || method === 4) {
    return bought.reduce((sum, move) => sum + move.rate * move.quantity, 0) / sumOf(bought);
  }
  let left = method === 5 ? stockOnHand(outlet, itemId, day) : 0;
  return (bought.findLast((move) => (left -= move.quantity) <= 0) ?? bought[0]).rate;
}
