import { sameId, type Id, type Numeric } from '../../../core/records/values.ts';
import { tidy } from '../../../order/engine/amounts.ts';
import type { OrderMaster } from '../../../order/engine/order-master.ts';
import type { Author } from './defaults.ts';
import { createDefaultGRN, type PricedFolio, type ReceiptLine } from './folio.ts';
import type { ItemCatalog } from './item-catalog.ts';
import { getTranDetail } from './pricing.ts';
import type { PurchaseOrderLine, PurchaseOrderRecord } from './records.ts';
import { isLive, numberOf } from './values.ts';

/** An order's line while it is being received: `qty` is what has come now. */
export type ReceivingLine = ReceiptLine & { remaining_qty: number; received: boolean };

export interface Receiving {
  order: PurchaseOrderRecord;
  /** The open ones first. */
  lines: ReceivingLine[];
  charges: ReceiptLine[];
}

export interface HistoryGroup {
  grnno: string;
  grndate: string;
  items: { item_name: string; unit_name?: string; dad?: Numeric; quantity: Numeric }[];
}

function remainingOf({ qty, received_qty }: PurchaseOrderLine): number {
  return Math.max(0, tidy(numberOf(qty) - numberOf(received_qty), numberOf(qty)));
}

export function receivePO(order: PurchaseOrderRecord): Receiving {
  const lines = order.item_detail.filter(isLive).map((line) => {
    const remaining_qty = remainingOf(line);
    return { ...line, ordered_qty: line.qty, remaining_qty, qty: remaining_qty, received: !remaining_qty };
  });
  return {
    order,
    lines: lines.sort((a, b) => Number(a.received) - Number(b.received)),
    charges: order.charge_detail.filter(isLive).map((line) => ({ ...line, qty: 1 })),
  };
}

/** The receipts that took any of these lines, in the order in which they first occur. */
export function receiveHistory(lines: readonly PurchaseOrderLine[]): HistoryGroup[] {
  const groups = new Map<string, HistoryGroup>();
  for (const { name: item_name, unit_name, dad, receive_history } of lines) {
    for (const { grnno, grndate, quantity } of receive_history ?? []) {
      const group = groups.get(grnno) ?? { grnno, grndate, items: [] };
      group.items.push({ item_name, unit_name, dad, quantity });
      groups.set(grnno, group);
    }
  }
  return [...groups.values()];
}

export const exceedsRemaining = (lines: readonly ReceiptLine[]): boolean =>
  lines.some((line) => line.includeInGRN && numberOf(line.qty) > numberOf(line.remaining_qty));

/** A new receipt of what is ticked, at the order's prices and today's taxes. Fixed amounts count in full. */
export function processPoToGRN(
  { order, lines, charges }: Receiving,
  master: OrderMaster,
  catalog: ItemCatalog,
  by: Author,
): PricedFolio {
  const take = (all: ReceiptLine[]) =>
    structuredClone(all.filter((line) => line.includeInGRN && numberOf(line.qty) > 0)).map((line) => {
      delete line.foliodetailunkid;
      getTranDetail(line, master, catalog);
      return Object.assign(line, { tran_datetime: by.now });
    });
  const { comment, orderno: po_no, ...header } = structuredClone(order.order_detail);
  const notReceivedCount = lines.filter((line) => !line.received).length;
  const link = { po_no, notReceivedCount, order_date: by.now.slice(0, 10), is_received_from_po: 1 };
  return {
    order_detail: { ...createDefaultGRN(by).order_detail, ...header, ...link },
    item_detail: take(lines).map((line) => ({ ...line, is_received_from_po: 1 })),
    charge_detail: take(charges),
    payments: [],
  };
}

/**
 * Brings what a receipt knows of its order up to date, in place. Gives the numbers of the receipts that have
 * taken goods of its lines since it was begun.
 */
export function catchUp(receipt: PricedFolio, order: PurchaseOrderRecord): string[] {
  const live = order.item_detail.filter(isLive);
  const lineOf = (id?: Id) => live.find((line) => sameId(line.purchaseordertranunkid, id));
  const numbers = (lines: PurchaseOrderLine[]) => receiveHistory(lines).map((group) => group.grnno);
  const taken = receipt.item_detail.filter((line) => line.includeInGRN);
  for (const line of taken) {
    const ordered = lineOf(line.purchaseordertranunkid);
    line.remaining_qty = ordered ? remainingOf(ordered) : 0;
  }
  receipt.order_detail.notReceivedCount = live.filter(remainingOf).length;
  const known = numbers(taken);
  const present = numbers(taken.flatMap((line) => lineOf(line.purchaseordertranunkid) ?? []));
  return present.filter((number) => !known.includes(number));
}

/** With this receipt nothing of its order is left to come. */
export function completesOrder({ order_detail, item_detail }: PricedFolio): boolean {
  const inFull = item_detail.filter((line) => line.includeInGRN && numberOf(line.qty) === line.remaining_qty);
  return inFull.length > 0 && inFull.length === order_detail.notReceivedCount;
}
