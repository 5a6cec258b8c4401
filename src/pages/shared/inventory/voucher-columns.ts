import { text } from '../../../core/texts/text.ts';
import type { VoucherLine } from '../../../services/inventory/engine/records.ts';
import {
  bookStockInUnit,
  type PhysicalStockLine,
} from '../../../services/inventory/engine/stock-vouchers.ts';
import { money, quantity, rateText, type Column } from './grid.ts';

/** Quantity, price and amount, as they are read. A form lays its entries over them. */
export function voucherColumns() {
  return {
    quantity: {
      label: text('purchaseorder.lbl_poqty'),
      width: 128,
      text: (line) => quantity(line.quantity, line),
    },
    price: { label: text('purchaseorder.lbl_poprice'), width: 112, text: (line) => money(line.price) },
    amount: {
      label: text('purchaseorder.lbl_posubtotal'),
      width: 104,
      strong: true,
      text: (line) => money(line.amount),
    },
  } satisfies Record<string, Column<VoucherLine>>;
}

/** What a count's line comes to against the books. */
export function differenceColumns(): Column<PhysicalStockLine>[] {
  const book = (line: PhysicalStockLine) => {
    const stock = bookStockInUnit(line);
    return stock === undefined ? '' : quantity(stock, line);
  };
  const shown = voucherColumns();
  return [
    { label: text('purchaseorder.lbl_stockonhand'), width: 124, long: true, text: book },
    { ...shown.quantity, label: text('physicalstock.lbl_difference'), width: 116, long: true },
    { ...shown.amount, label: text('common_report.lbl21'), width: 96 },
  ];
}

/** A price that may have more decimals than the currency. */
export function exactPrice(): Column<VoucherLine> {
  return { ...voucherColumns().price, width: 128, text: (line) => rateText(line.price) };
}
