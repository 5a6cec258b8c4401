import { isOn } from '../../src/core/records/values.ts';
import { round4 } from '../../src/order/engine/amounts.ts';
import {
  InventoryFolioType as Type,
  type StockVoucher,
  type VoucherLine,
} from '../../src/services/inventory/engine/records.ts';
import {
  bookStockInUnit,
  stockTypeName,
  type PhysicalStockLine,
} from '../../src/services/inventory/engine/stock-vouchers.ts';
import { isLive, numberOf } from '../../src/services/inventory/engine/values.ts';
import { paths, type Call } from '../core/paths.ts';
import { asFields, asList, asText, parsed } from '../core/values.ts';
import { money, unitPrice } from './documents.ts';
import type { Movement } from './ledger.ts';
import { items, units } from './tables.ts';
import { defineVoucher } from './vouchers.ts';

const EDITABLE = { starts: ['CREATED'], steps: { CREATED: ['CREATED'] } };

/** Every live line changes the stock by its signed quantity. */
function movesOf({ item_detail, voucher_detail }: StockVoucher): Movement[] {
  const opening = voucher_detail.stockID === '1' || undefined;
  return item_detail
    .filter(isLive)
    .map(({ itemmasterunkid: item, unitunkid: unit, quantity, price: rate }) => ({
      item,
      unit,
      quantity,
      rate,
      opening,
    }));
}

/** Once processed it books the differences that were found, so what has moved since the count stays. */
export const counts = defineVoucher<PhysicalStockLine>({
  types: { [Type.physicalStock]: { title: 'Physical Stock', prefix: 'PS', voidRight: '232' } },
  starts: ['CREATED'],
  steps: {
    CREATED: ['CREATED', 'APPROVED', 'REJECTED', 'PROCESSED'],
    APPROVED: ['REJECTED', 'PROCESSED'],
    REJECTED: ['APPROVED'],
  },
  right(from, to, outlet) {
    if (to === 'CREATED') return from ? '224' : '209';
    const skipsApproval = from === 'CREATED' && isOn(outlet.outletconfiglist.other?.askforapprove);
    return to === 'PROCESSED' && !skipsApproval ? '223' : '222';
  },
  moves: ({ status, body }) => (status === 'PROCESSED' ? movesOf(body) : []),
  sheet: ({ body: { voucher_detail: header, item_detail }, total }) => ({
    heading: { 'Stock type': stockTypeName(header) ?? '', Remark: header.remark },
    lines: item_detail.filter(isLive).map((line) => ({
      Item: line.name,
      Unit: line.unit_name ?? '',
      Counted: String(numberOf(line.physicalstock)),
      'Book stock': String(round4(bookStockInUnit(line) ?? 0)),
      Difference: String(round4(numberOf(line.quantity))),
      Price: unitPrice(line.price),
      Amount: money(line.amount),
    })),
    totals: { Total: money(total) },
  }),
});

export const adjustments = defineVoucher<VoucherLine>({
  types: {
    [Type.stockAdjustment]: { title: 'Adjustment', prefix: 'ADJ', voidRight: '233' },
    [Type.wastage]: { title: 'Wastage Adjustment', prefix: 'ADJ', voidRight: '233' },
    [Type.consumption]: { title: 'Consumption', prefix: 'ADJ', voidRight: '233' },
  },
  ...EDITABLE,
  right: (from) => (from ? '292' : '213'),
  moves: ({ body }) => movesOf(body),
});

/** Items have no recipes here, so nothing is used up. */
export const productions = defineVoucher<VoucherLine>({
  types: { [Type.manufacture]: { title: 'Manufacturing', prefix: 'MFG', voidRight: '234' } },
  ...EDITABLE,
  right: (from) => (from ? '294' : '214'),
  moves: ({ body }) => movesOf(body),
});

const spelling = (name: unknown) => asText(name).trim().toLowerCase();
const checkNumber = (cell: unknown) =>
  Number(cell ?? 0) >= 0 ? 'success' : 'This must be a number, 0 or more.';

/** Finds the ids for a count sheet's names. Whether the unit suits the item is for the form to say. */
function validateImport(call: Call): object {
  const itemIds = new Map(items.all().map((item) => [spelling(item.name), item.itemmasterunkid]));
  const unitIds = new Map(units.all().map((unit) => [spelling(unit.unit_name), unit.unitunkid]));
  const data = asList(parsed(call.args['import_data']))
    .map(asFields)
    .map((row) => {
      const itemmasterunkid = itemIds.get(spelling(row['ItemName'])) ?? '';
      const messages = {
        ItemName_msg: itemmasterunkid ? 'success' : 'This item is not known.',
        Quantity_msg: checkNumber(row['Quantity']),
        Unit_msg: 'success',
        Price_msg: checkNumber(row['Price']),
      };
      const can_import = Number(Object.values(messages).every((message) => message === 'success'));
      const unitunkid = unitIds.get(spelling(row['Unit'])) ?? '';
      return { ...row, ...messages, can_import, itemmasterunkid, unitunkid };
    });
  return { data, is_validdata: Number(data.every((row) => row.can_import)) };
}

paths({ 'inv_voucher/import_validate': { run: validateImport } });
