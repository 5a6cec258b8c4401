import { isOn } from '../../src/core/records/values.ts';
import { round4 } from '../../src/order/engine/amounts.ts';
import { calculateInvOrderTotal, signed } from '../../src/services/inventory/engine/pricing.ts';
import {
  InventoryFolioType,
  type PricedDocument,
  type PurchaseOrderLine,
  type PurchaseOrderRecord,
  type PurchaseOrderRow,
} from '../../src/services/inventory/engine/records.ts';
import { isLive } from '../../src/services/inventory/engine/values.ts';
import { extraCharges, taxGroups } from '../catalog/tables.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asList } from '../core/values.ts';
import { currencyDigits } from '../orders/master.ts';
import type { Sheet } from '../reports/sheet.ts';
import {
  defineKind,
  documentOf,
  lineFacts,
  listDocuments,
  money,
  saveDocument,
  setStatus,
  supplierName,
  voidDocuments,
  unitPrice,
} from './documents.ts';
import { catalog, stockMoves, type StoredDocument } from './tables.ts';

const TYPES = [InventoryFolioType.purchaseOrder];

/** The printed lines and totals of anything that has prices, taxes and charges. */
export function pricedSheet(document: PricedDocument): Pick<Sheet, 'lines' | 'totals'> {
  const { orderTotal } = calculateInvOrderTotal(document, currencyDigits());
  const lines = [...document.item_detail, ...document.charge_detail].filter(isLive).map((line) => ({
    Item: line.name,
    Quantity: line.unitunkid ? String(Number(line.qty)) : '',
    Unit: line.unit_name ?? '',
    Price: unitPrice(line.rate),
    'Line discount': money(line.discount.discountAmount),
    Amount: money(line.amount),
  }));
  const totals = {
    'Tax included': money(orderTotal.TaxTotal),
    Discount: money(orderTotal.orderDiscount),
    Adjustment: money(signed(document.order_detail.adjustment)),
    Total: money(orderTotal.FinalTotal),
  };
  return { lines, totals };
}

export const purchaseOrders = defineKind<PurchaseOrderRecord>({
  types: { [TYPES[0]]: { title: 'Purchase Order', prefix: 'PO', voidRight: '230' } },
  header: 'order_detail',
  lists: ['item_detail', 'charge_detail'],
  fields: { id: 'purchaseorderunkid', number: 'orderno', line: 'purchaseordertranunkid' },
  facts(order) {
    const { vendor, purchaseorder_datetime } = order.order_detail;
    if (!supplierName(vendor)) refuse('This vendor is not known.');
    const [day, time] = purchaseorder_datetime.split(' ');
    return {
      type: TYPES[0],
      day,
      time,
      supplier: vendor,
      total: calculateInvOrderTotal(order, currencyDigits()).orderTotal.FinalTotal,
    };
  },
  starts: ['CREATED'],
  steps: {
    CREATED: ['CREATED', 'APPROVED', 'REJECTED', 'COMPLETED'],
    APPROVED: ['REJECTED', 'COMPLETED'],
    REJECTED: ['APPROVED', 'COMPLETED'],
    COMPLETED: ['APPROVED'],
  },
  right(from, to, outlet) {
    if (to === 'CREATED') return from ? '229' : '193';
    if (to === 'COMPLETED') return '212';
    return isOn(outlet.outletconfiglist.other?.askforapprovepo) ? '228' : undefined;
  },
  sheet: ({ body }) => ({ heading: { Remark: body.order_detail.comment ?? '' }, ...pricedSheet(body) }),
});

/** What has come of an order's line, in that line's unit. */
export function receivedOn(
  line: PurchaseOrderLine,
): Pick<PurchaseOrderLine, 'receive_history' | 'received_qty'> {
  const factor = catalog().factor(line.linkmappingunkid, line.unitunkid);
  const receive_history = stockMoves
    .all({ order_line: line.purchaseordertranunkid ?? '' })
    .map((move) => ({ grnno: move.number, grndate: move.day, quantity: round4(move.quantity / factor) }));
  return {
    receive_history,
    received_qty: round4(receive_history.reduce((sum, row) => sum + row.quantity, 0)),
  };
}

function detailOf({ id, supplier, body }: StoredDocument<PurchaseOrderRecord>): PurchaseOrderRecord {
  const { order_detail: header, item_detail, charge_detail } = body;
  header.vendor_name = supplierName(supplier);
  header.discount.purchaseorderunkid = header.adjustment.purchaseorderunkid = id;
  for (const line of [...item_detail, ...charge_detail]) {
    const keys = { purchaseorderunkid: id, purchaseordertranunkid: line.purchaseordertranunkid };
    for (const part of [line, line.discount, line.adjustment, ...line.taxlist]) Object.assign(part, keys);
    for (const tax of line.taxlist) tax.taxgroup_name = taxGroups.get(line.taxgroupunkid)?.tax_name;
    delete line.oldtaxlist;
  }
  for (const line of item_detail)
    Object.assign(line, lineFacts(line.linkmappingunkid, line.unitunkid), receivedOn(line));
  for (const line of charge_detail) line.isactive = extraCharges.get(line.linkmappingunkid) ? '1' : '0';
  return body;
}

function list(call: Call): PurchaseOrderRow[] {
  const where = { outlet: call.outlet.outletunkid, supplier: call.text('contractunkid') };
  return listDocuments<PurchaseOrderRecord>(call, TYPES, where).map((order) => ({
    purchaseorderunkid: order.id,
    purchaseorderno: order.number,
    name: supplierName(order.supplier),
    purchaseorder_time: order.time.slice(0, 5),
    Total: money(order.total),
    status: order.body.order_detail.status,
    isvoid: String(order.isvoid),
  }));
}

paths({
  'inv_purchaseorder/list': { run: (call) => ({ data: list(call) }) },
  'inv_purchaseorder/getpodetail': {
    run: (call) => ({ data: detailOf(documentOf(call.text('id'), TYPES)) }),
  },
  'inv_purchaseorder/savepo': {
    once: true,
    run: (call) => ({ purchaseorderunkid: saveDocument(purchaseOrders, call.data, call).id }),
  },
  'inv_purchaseorder/save_ml_po': {
    once: true,
    run: (call) => asList(call.data).forEach((order) => saveDocument(purchaseOrders, order, call)),
  },
  'inv_purchaseorder/completePO': {
    once: true,
    run: (call) => setStatus(documentOf(call.text('purchaseorderunkid'), TYPES), call.text('status'), call),
  },
  'inv_purchaseorder/voidPO': { once: true, run: (call) => voidDocuments(call, 'purchaseorderunkid', TYPES) },
});
