/*
 * Serves stock vouchers of six types through four `inv_voucher` paths and gives their kinds a
 * common base. `defineVoucher` hands the field names, facts and sheet to `defineKind`; `list` and
 * `record` turn stored documents into the shape of the replies; `save` finds the kind by the type
 * in the header and leaves the rest to `saveDocument`. The paths are registered as soon as the
 * module is loaded.
 */
import {
  InventoryFolioType as Type,
  type StockVoucher,
  type VoucherLine,
  type VoucherRow,
} from '../../src/services/inventory/engine/records.ts';
import { isLive, numberOf } from '../../src/services/inventory/engine/values.ts';
import { paths, type Call } from '../core/paths.ts';
import { asFields, asText, parsed } from '../core/values.ts';
import {
  defineKind,
  documentOf,
  kindOf,
  lineFacts,
  listDocuments,
  money,
  outletName,
  saveDocument,
  voidDocuments,
  unitPrice,
  type DocumentKind,
} from './documents.ts';

/**
 * Reading and voiding pass this list along with the ids, whereas `list` takes its types from the
 * call.
 */
export const VOUCHER_TYPES = [
  Type.physicalStock,
  Type.stockAdjustment,
  Type.manufacture,
  Type.stockTransfer,
  Type.wastage,
  Type.consumption,
];

type Kind<Line extends VoucherLine> = DocumentKind<StockVoucher<Line>>;

/** Describes a kind of stock voucher, which the `inv_voucher` paths then serve. */
export function defineVoucher<Line extends VoucherLine>(
  own: Pick<Kind<Line>, 'types' | 'starts' | 'steps'> & Partial<Kind<Line>>,
): Kind<Line> {
  // `own` is spread last and replaces whole entries: a kind with its own `fields` must give all
  // three names again.
  return defineKind<StockVoucher<Line>>({
    header: 'voucher_detail',
    lists: ['item_detail'],
    fields: { id: 'voucherunkid', number: 'voucher_no', line: 'voucherdetailunkid' },
    // Lines that fail `isLive` don't count, and without lines the total is 0. Two live lines of
    // 12.5 and 7.5 give 20.
    facts: ({ voucher_detail: header, item_detail }) => ({
      type: String(header.foliotypeunkid),
      day: header.filterdate,
      time: header.voucher_time,
      other_outlet: header.to_outletunkid,
      total: item_detail.filter(isLive).reduce((sum, line) => sum + numberOf(line.amount), 0),
    }),
    // Filters lines as `facts` does, so that the sheet shows just the lines that its total adds
    // up.
    sheet: ({ body, total }) => ({
      heading: { Remark: body.voucher_detail.remark },
      lines: body.item_detail.filter(isLive).map((line) => ({
        Item: line.name,
        Quantity: String(numberOf(line.quantity)),
        Unit: line.unit_name ?? '',
        Price: unitPrice(line.price),
        Amount: money(line.amount),
      })),
      totals: { Total: money(total) },
    }),
    ...own,
  });
}

/** A transfer's list may name another outlet as the sender, or none. The type is one, or a JSON list. */
function list(call: Call): VoucherRow[] {
  // `flat` lets both forms take one route: 5 becomes [5], and [5, 6] stays two types.
  const types = [parsed(call.args['foliotypeunkid'])].flat().map(asText);
  const where = { outlet: call.text('outletunkid'), other_outlet: call.text('to_outletunkid') };
  // Five characters of the time remain, so "14:05:30" is listed as "14:05".
  return listDocuments(call, types, where).map((voucher) => ({
    voucherunkid: voucher.id,
    voucher_no: voucher.number,
    voucher_time: voucher.time.slice(0, 5),
    foliotypeunkid: voucher.type,
    amount: money(voucher.total),
    status: voucher.status,
    isvoid: String(voucher.isvoid),
    outlet_name: outletName(voucher.outlet),
    to_outletname: outletName(voucher.other_outlet),
  }));
}

function record(call: Call): StockVoucher {
  const { body, day, outlet, other_outlet } = documentOf<StockVoucher>(call.text('id'), VOUCHER_TYPES);
  const names = { outlet_name: outletName(outlet), to_outletname: outletName(other_outlet) };
  // Names and day come from the document's own fields at each reading and overwrite what the body
  // holds under these keys.
  Object.assign(body.voucher_detail, names, { voucher_date: day });
  // Likewise for each line: the facts are looked up by its item and unit ids, and replace equal
  // keys.
  for (const line of body.item_detail) Object.assign(line, lineFacts(line.itemmasterunkid, line.unitunkid));
  return body;
}

function save(call: Call): object {
  const kind = kindOf(asText(asFields(call.args['voucher_detail'])['foliotypeunkid']));
  return { voucherId: saveDocument(kind, call.data, call).id };
}

paths({
  'inv_voucher/list': { run: (call) => ({ data: list(call) }) },
  'inv_voucher/getrecord': { run: (call) => ({ data: record(call) }) },
  'inv_voucher/saveps': { once: true, run: save },
  'inv_voucher/void_voucher': {
    once: true,
    run: (call) => voidDocuments(call, 'voucherunkid', VOUCHER_TYPES),
  },
});
