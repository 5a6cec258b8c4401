import { sameId } from '../../../core/records/values.ts';
import { tidy, toDecimals } from '../../../order/engine/amounts.ts';
import { createDefaultStockT, type Author } from './defaults.ts';
import { isAuthorised, type IndentLine, type IndentRecord } from './indent.ts';
import type { ItemCatalog } from './item-catalog.ts';
import type { StockLevel, StockVoucher, VoucherLine } from './records.ts';
import { isLive, numberOf } from './values.ts';

export type IssuedLine = IndentLine & VoucherLine;

const amountOf = ({ price, quantity }: VoucherLine, digits: number) =>
  toDecimals(tidy(numberOf(price) * numberOf(quantity)), digits);

export function computeTransfer(line: VoucherLine, digits: number): void {
  line.quantity = numberOf(line.quantity);
  line.price = numberOf(line.price);
  line.amount = amountOf(line, digits);
}

/** A new transfer to the outlet that asked, with the lines that were granted. They are not issued yet. */
export function transferFor(indent: IndentRecord, by: Author): StockVoucher<IssuedLine> {
  const { indentunkid, outletunkid, received_from_outletname, remark } = indent.indent_detail;
  const own = { indentunkid, to_outletunkid: outletunkid, to_outletname: received_from_outletname, remark };
  return {
    voucher_detail: { ...createDefaultStockT(by).voucher_detail, ...own },
    item_detail: indent.item_detail
      .filter((line) => isLive(line) && isAuthorised(line))
      .map((line) => ({ ...line, price: 0, amount: 0 })),
  };
}

/** Gives the line what was granted, at the price of a `fresh` line for its item. */
export function issueLine(line: IssuedLine, fresh: VoucherLine, catalog: ItemCatalog, digits: number): void {
  const { lastpurchaserate, lastpurchasedate, lastpurchaseunit, voucherno } = fresh;
  Object.assign(line, { lastpurchaserate, lastpurchasedate, lastpurchaseunit, voucherno, isNew: true });
  line.quantity = numberOf(line.auth_qty);
  line.price = catalog.convertPrice(line.itemmasterunkid, fresh.price, fresh.unitunkid, line.unitunkid) ?? 0;
  line.amount = amountOf(line, digits);
}

/** What the lines move beyond the `stored` ones of a recalled document, which the stock reflects already. */
export function furtherLines<
  Line extends Pick<VoucherLine, 'itemmasterunkid' | 'quantity' | 'unitunkid' | 'isvoid'>,
>(lines: Line[], stored: Line[], catalog: ItemCatalog): Line[] {
  return lines.flatMap((line) => {
    const { itemmasterunkid: id, unitunkid } = line;
    const old = stored.find((row) => isLive(row) && sameId(row.itemmasterunkid, id));
    if (!old) return line;
    const more = tidy(
      catalog.toBase(id, line.quantity, unitunkid) - catalog.toBase(id, old.quantity, old.unitunkid),
    );
    return more > 0 ? { ...line, quantity: more / catalog.factor(id, unitunkid) } : [];
  });
}

/** Those that take more than is on hand. Of an item without a level there is nothing. */
export function shortLines(lines: VoucherLine[], levels: StockLevel[], catalog: ItemCatalog): VoucherLine[] {
  return lines.filter(({ itemmasterunkid: id, quantity, unitunkid }) => {
    const level = levels.find((row) => sameId(row.itemmasterunkid, id));
    return catalog.toBase(id, quantity, unitunkid) > numberOf(level?.stock_on_hand);
  });
}
