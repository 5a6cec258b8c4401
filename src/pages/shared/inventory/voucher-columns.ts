import { text } from '../../../core/texts/text.ts';
import type { VoucherHeader, VoucherLine } from '../../../services/inventory/engine/records.ts';
import {
  bookStockInUnit,
  stockTypeName,
  type PhysicalStockLine,
} from '../../../services/inventory/engine/stock-vouchers.ts';
import { money, quantity, rateText, type Column } from './grid.ts';

/** Quantity, price and amount, as they are read. A form lays its entries over them. */
export function voucherColumns() {
  return {
    quantity: {
      label: text('purchaseorder.lbl_poqty'),
      text: (line) => quantity(line.quantity, line),
    },
    price: { label: text('purchaseorder.lbl_poprice'), times: true, text: (line) => rateText(line.price) },
    amount: {
      label: text('purchaseorder.lbl_posubtotal'),
      strong: true,
      text: (line) => money(line.amount),
    },
  } satisfies Record<string, Column<VoucherLine>>;
}

/** What a count's line comes to against the books, at the start or at the end of the day. */
export function differenceColumns(count: () => VoucherHeader): Column<PhysicalStockLine>[] {
  const book = (line: PhysicalStockLine) => {
    const stock = bookStockInUnit(line);
    return stock === undefined ? '' : quantity(stock, line);
  };
  const shown = voucherColumns();
  return [
    {
      get label() {
        return stockTypeName(count()) ?? text('purchaseorder.lbl_stockonhand');
      },
      away: true,
      text: book,
    },
    {
      ...shown.quantity,
      label: text('physicalstock.lbl_difference'),
      away: true,
      mark: (line) => quantity(line.quantity, line),
    },
    { ...shown.amount, label: text('common_report.lbl21') },
  ];
}
