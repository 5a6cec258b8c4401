import type { Flag, Numeric } from '../../../core/records/values.ts';
import { signed } from '../../../services/inventory/engine/pricing.ts';
import type { Adjustment, Discount } from '../../../services/inventory/engine/records.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';

/** What people write in a document's header and lines, as the kinds name it. The rest is marks and sums. */
const WRITTEN = [
  'status',
  'purchaseorder_datetime',
  'order_datetime',
  'filterdate',
  'vendor',
  'to_outletunkid',
  'vendor_invoice_no',
  'foliotypeunkid',
  'stockID',
  'comment',
  'remark',
  'linkmappingunkid',
  'itemmasterunkid',
  'unitunkid',
  'qty',
  'quantity',
  'quantitytype',
  'physicalstock',
  'auth_qty',
  'received_qty',
  'rate',
  'price',
  'taxgroupunkid',
] as const;

type Part = Partial<Record<(typeof WRITTEN)[number], Numeric | null>> & {
  isvoid?: Flag;
  discount?: Discount;
  adjustment?: Adjustment;
};

/** "5", 5 and "5.0000" are one thing to their reader; so are 0, null and nothing. */
function plainValue(value: Numeric | null | undefined): Numeric {
  const text = String(value ?? '').trim();
  return Number.isFinite(Number(text)) ? Number(text) : text;
}

function contentOfPart(part: Part): string {
  const { discount, adjustment } = part;
  const own = WRITTEN.map((field) => part[field]);
  const reduction = Number(discount?.discountValue) ? [discount?.discountValue, discount?.discounttype] : [];
  return JSON.stringify([...own, adjustment && signed(adjustment), ...reduction].map(plainValue));
}

/**
 * All that was written in a document of whatever kind, header and lines, to tell whether somebody has changed it.
 * Removed lines are left out, and the order of the lines says nothing.
 */
export function contentOf(document: object): string {
  const parts = Object.values(document).flat() as Part[];
  return parts.filter(isLive).map(contentOfPart).sort().join();
}
