/*
 * Describes how a market list line is read, as columns keyed by name, so that a caller can pick or
 * extend single ones. Every call builds new objects, and `satisfies` checks them while keeping the
 * exact keys in the type.
 */
import { text } from '../../../core/texts/text.ts';
import type { MarketListLine } from '../../../services/inventory/engine/market-list.ts';
import { money, quantity, rateText, type Column } from './grid.ts';

/** The columns of a market list, as they are read. Its form lays its entries over them. */
export function marketColumns() {
  return {
    item: { label: text('purchaseorder.lbl_market_Item'), text: (line) => line.name },
    qty: {
      label: text('purchaseorder.lbl_market_qty'),
      text: (line) => quantity(line.qty, line),
    },
    price: {
      label: text('purchaseorder.lbl_market_price'),
      times: true,
      text: (line) => rateText(line.rate),
    },
    tax: {
      label: text('purchaseorder.lbl_market_tax'),
      away: true,
      words: true,
      // The id decides, not the name: a line without a tax group shows nothing, even if a name is
      // still on it. The vendor below follows the same rule.
      text: (line) => (line.taxgroupunkid ? line.taxgroup_name : ''),
    },
    vendor: {
      label: text('purchaseorder.lbl_market_vendor'),
      away: true,
      words: true,
      text: (line) => (line.vendor ? line.vendorname : ''),
    },
    subtotal: {
      label: text('purchaseorder.lbl_market_subtotal'),
      strong: true,
      text: (line) => money(line.subtotal),
    },
  } satisfies Record<string, Column<MarketListLine>>;
}
