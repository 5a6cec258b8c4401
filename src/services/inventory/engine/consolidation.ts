import type { Id, Numeric } from '../../../core/records/values.ts';
import { tidy } from '../../../order/engine/amounts.ts';
import type { OrderMaster } from '../../../order/engine/order-master.ts';
import { newPurchaseLine, ordersByVendor, type Author } from './defaults.ts';
import type { ItemCatalog, PriceSources } from './item-catalog.ts';
import { getTranDetail } from './pricing.ts';
import type { StockLevel, VendorOrder } from './records.ts';
import { numberOf, priceText, quantityText } from './values.ts';

/** What the chosen indents have been granted of one item. */
export interface ConsolidatedItem {
  itemmasterunkid: Id;
  name: string;
  auth_qty: Numeric;
  unitunkid: Id;
  unit_name?: string;
  base_unitunkid: Id;
  dad?: Numeric;
}

/** Quantities and rate are in the line's unit; rate and order quantity are the texts in their cells. */
export interface ConsolidationLine extends ConsolidatedItem {
  stock_without_unit: number;
  stock_on_hand: string;
  min_qty: number;
  recomm_qty: number;
  order_qty: string;
  rate: string;
  taxgroupunkid: Id | null;
  vendor: Id;
  vendorname: string;
  checked: boolean;
  isvoid: 0;
}

/** Without a price yet: that depends on the vendor. */
export function consolidationLine(
  asked: ConsolidatedItem,
  level: StockLevel | undefined,
  catalog: ItemCatalog,
): ConsolidationLine {
  const { itemmasterunkid: id, unitunkid } = asked;
  const factor = catalog.factor(id, unitunkid);
  const granted = catalog.toBase(id, asked.auth_qty, unitunkid);
  const [stock, minimum] = [numberOf(level?.stock_on_hand), numberOf(level?.min_qty)];
  const left = tidy(stock - granted, stock);
  const recomm_qty = left >= granted ? 0 : tidy(Math.max(0, minimum - left) / factor);
  return {
    ...asked,
    stock_without_unit: stock,
    stock_on_hand: level?.stock ?? '0',
    min_qty: minimum / factor,
    recomm_qty,
    order_qty: quantityText(recomm_qty, asked.dad),
    rate: '',
    taxgroupunkid: null,
    vendor: catalog.item(id)?.supplierunkid ?? '',
    vendorname: '',
    // Nothing is needed of the others, and a quantity of zero can't be ordered.
    checked: recomm_qty > 0,
    isvoid: 0,
  };
}

/** Puts the line at the price that a purchase order would start with. */
export function priceConsolidated(
  line: ConsolidationLine,
  sources: PriceSources,
  catalog: ItemCatalog,
  digits: number,
): void {
  const item = catalog.item(line.itemmasterunkid);
  const price = item && catalog.startPrice(item, sources, line.unitunkid);
  line.rate = priceText(price?.rate ?? 0, digits);
  line.taxgroupunkid = price?.taxgroupunkid ?? null;
}

export function consolidatedOrders(
  lines: ConsolidationLine[],
  catalog: ItemCatalog,
  master: OrderMaster,
  by: Author,
): VendorOrder[] {
  const ordered = lines.map(({ itemmasterunkid: linkmappingunkid, ...fields }) => {
    const { units = '', c_factor = 1 } = catalog.item(linkmappingunkid) ?? {};
    const own = { linkmappingunkid, masterunkid: '', units, c_factor, qty: fields.order_qty };
    const line = newPurchaseLine({ ...fields, ...own }, by.now);
    getTranDetail(line, master, catalog);
    return { ...line, totalPrice: line.price, vendor: fields.vendor, vendorname: fields.vendorname };
  });
  return ordersByVendor(ordered, by);
}
