/*
 * Builds a goods receipt or a return from a seed row and saves it as a folio. A row that names an
 * order goes through the same receiving steps as a real delivery, while other rows start from an
 * empty receipt and use the given lines directly.
 */
import { createDefaultGRN, toFolio } from '../../src/services/inventory/engine/folio.ts';
import { processPoToGRN, receivePO } from '../../src/services/inventory/engine/receiving.ts';
import type { Author } from '../../src/services/inventory/engine/defaults.ts';
import type { PurchaseOrderLine, PurchaseOrderRecord } from '../../src/services/inventory/engine/records.ts';
import type { Call } from '../core/paths.ts';
import { currencyDigits, serverMaster } from '../orders/master.ts';
import { saveFolio } from './folios.ts';
import { catalog, documents } from './tables.ts';

export interface SeedFolio {
  at: string;
  invoice: string;
  remark?: string;
  /** The number of the order that it delivers; else its supplier. */
  order?: string;
  supplier?: string;
  isReturn?: boolean;
  /** Quantities by item name. */
  lines: Record<string, number>;
}

function receiptOf(number: string, item_detail: PurchaseOrderLine[], author: Author) {
  // The order must have been saved before, as it is looked up by its number.
  const receiving = receivePO(documents.find({ number })!.body as PurchaseOrderRecord);
  for (const line of receiving.lines) {
    // The delivery is matched to the order by item name. With 10 wine and 5 beer ordered and only
    // 6 wine delivered, the lines get 6 and 0.
    const qty = item_detail.find(({ name }) => name === line.name)?.qty ?? 0;
    Object.assign(line, { qty, includeInGRN: true });
  }
  const master = serverMaster(author.origin.userunkid, author.now);
  return processPoToGRN(receiving, master, catalog(), author);
}

export function seedFolio(
  { order, supplier, isReturn, invoice, remark = '' }: SeedFolio,
  item_detail: PurchaseOrderLine[],
  author: Author,
  by: Pick<Call, 'user' | 'outlet'>,
): void {
  const folio = order
    ? receiptOf(order, item_detail, author)
    : { ...createDefaultGRN(author, isReturn ? 'GR' : 'GRN'), item_detail };
  // Without a supplier nothing is assigned for the vendor, so the one already on the folio stays.
  Object.assign(folio.order_detail, { vendor_invoice_no: invoice, remark }, supplier && { vendor: supplier });
  saveFolio(toFolio(folio, catalog(), currencyDigits(), author), by);
}
