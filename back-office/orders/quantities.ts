import { num, round4 } from '../../src/order/engine/amounts.ts';
import { isLive } from '../../src/order/engine/line-facts.ts';
import type { OrderItemLine, OrderRecord } from '../../src/order/engine/order-record.ts';
import type { Folio } from './tables.ts';

export const isSameLine = (a: OrderItemLine, b: OrderItemLine) =>
  a.foliodetailunkid === b.foliodetailunkid ||
  (a.hash_code === b.hash_code && a.productunkid === b.productunkid);

/** Notes by how much this save changes the quantities of stored lines. */
export function noteQuantities(folio: Folio, stored: Folio, device: string | undefined): void {
  for (const { foliodetailunkid: line, quantity } of stored.orderdata) {
    const now = folio.orderdata.find((other) => other.foliodetailunkid === line);
    const by = now ? round4(now.quantity - quantity) : 0;
    if (by) (folio.quantityChanges ??= []).push({ line, by, device, upon: stored.guestdata.hash_code });
  }
}

/**
 * After a merge: one more beer from each of two devices is two more beers. A line gets the sent quantity
 * and what other devices changed since the copy was made. The sender's own changes are in its copy.
 */
export function addUpQuantities(folio: Folio, sent: OrderRecord, device: string): void {
  const unseen = (folio.quantityChanges ?? []).filter(
    (change) => change.upon >= sent.guestdata.hash_code && change.device !== device,
  );
  for (const line of folio.orderdata.filter(isLive)) {
    const changes = unseen.filter((change) => change.line === line.foliodetailunkid);
    const own = sent.orderdata.find((other) => isSameLine(other, line));
    if (!own || (!changes.length && own.foliodetailunkid && !num(own.updated))) continue;
    const quantity = round4(changes.reduce((sum, change) => sum + change.by, own.quantity));
    // Where both took off more than there was, they meant the same units.
    if (quantity > 0) line.quantity = line.oldquantity = quantity;
  }
}
