import { isOn } from '../../src/core/records/values.ts';
import {
  toPriced,
  type FolioLine,
  type GrnListRow,
  type PurchaseFolio,
} from '../../src/services/inventory/engine/folio.ts';
import { calculateInvOrderTotal } from '../../src/services/inventory/engine/pricing.ts';
import {
  InventoryFolioType as Type,
  type PurchaseOrderRecord,
} from '../../src/services/inventory/engine/records.ts';
import { isLive, numberOf } from '../../src/services/inventory/engine/values.ts';
import { taxGroups } from '../catalog/tables.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { nextId } from '../core/store.ts';
import { asFields, asList } from '../core/values.ts';
import { currencyDigits } from '../orders/master.ts';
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
} from './documents.ts';
import { pricedSheet, receivedOn } from './purchase-orders.ts';
import { documents, type StoredDocument } from './tables.ts';

const TYPES = [Type.goodsReceipt, Type.goodsReturn];
const SIGNED = ['quantity', 'amount', 'totalWithTax', 'finalAmount'] as const;
/** What a form sends of its own state. */
const NOT_KEPT = ['includeInGRN', 'remaining_qty', 'receive_history', 'oldtaxes', 'taxgroupchanged'] as const;

type Folio = StoredDocument<PurchaseFolio>;

const signOf = (type: string) => (type === Type.goodsReturn ? -1 : 1);
const orderLineOf = (line: FolioLine) =>
  isOn(line.is_received_from_po) ? line.purchaseordertranunkid : undefined;

function defineFolio(
  type: string,
  title: string,
  prefix: string,
  rights: Record<'add' | 'edit' | 'void', string>,
) {
  return defineKind<PurchaseFolio>({
    types: { [type]: { title, prefix, voidRight: rights.void } },
    header: 'order',
    lists: ['items', 'order.extracharge'],
    fields: { id: 'foliounkid', number: 'orderno', line: 'foliodetailunkid' },
    facts(folio) {
      const { customer, order_datetime, vendor_invoice_no } = folio.order;
      if (!supplierName(customer.contractunkid)) refuse('This vendor is not known.');
      if (!vendor_invoice_no) refuse("The vendor's invoice number is missing.");
      const [day, time] = order_datetime.split(' ');
      const total = calculateInvOrderTotal(toPriced(folio), currencyDigits()).orderTotal.FinalTotal;
      return { type, day, time, supplier: customer.contractunkid, total };
    },
    starts: ['SAVED'],
    steps: { SAVED: ['SAVED'] },
    right: (from) => (from ? rights.edit : rights.add),
    moves: ({ body }) =>
      body.items.filter(isLive).map((line) => ({
        item: line.linkmappingunkid,
        unit: line.unitunkid,
        quantity: signOf(type) * numberOf(line.quantity),
        rate: line.baseamount,
        order_line: orderLineOf(line),
      })),
    saved: settleOrder,
    voided: reopenOrder,
    sheet: ({ body }) => ({
      heading: { Invoice: body.order.vendor_invoice_no, Order: orderNumber(body), Remark: body.order.remark },
      ...pricedSheet(toPriced(body)),
    }),
  });
}

const receipts = defineFolio(Type.goodsReceipt, 'Goods Receipt Note', 'GRN', {
  add: '212',
  edit: '287',
  void: '231',
});
const returns = defineFolio(Type.goodsReturn, 'Goods Return', 'GR', { add: '263', edit: '289', void: '264' });

function orderNumber({ order }: PurchaseFolio): string {
  return documents.get(order.purchaseorderunkid)?.number ?? '';
}

/** Every row of a stored folio has an id of its own. */
function numberRows({ order, items, payments }: PurchaseFolio): void {
  const lines = [...items, ...order.extracharge];
  const parts = [order, ...lines].flatMap((owner) => [...owner.discounts, owner.adjustment]);
  for (const part of [...parts, ...lines.flatMap((line) => line.taxes), ...payments]) {
    Object.assign(part, { foliodetailunkid: part.foliodetailunkid || nextId(), updated: 0 });
  }
  for (const line of lines) for (const field of NOT_KEPT) delete line[field];
}

function settleOrder({ body }: Folio, isNew: boolean): void {
  if (!isOn(body.order.is_received_from_po)) return;
  const order = documentOf<PurchaseOrderRecord>(body.order.purchaseorderunkid ?? '', [Type.purchaseOrder]);
  if (isNew && (order.isvoid || order.status === 'COMPLETED')) refuse('This order is no longer open.');
  const over = order.body.item_detail.find(
    (line) => numberOf(receivedOn(line).received_qty) > numberOf(line.qty),
  );
  if (over) refuse(`More of ${over.name} would be received than was ordered.`);
  if (isNew && body.order.mark_po_complete) setStatus(order, 'COMPLETED');
}

/** A completed order waits for these goods again. */
function reopenOrder({ body: { order: header } }: Folio): void {
  const order = isOn(header.is_received_from_po) && documents.get(header.purchaseorderunkid);
  if (order && order.status === 'COMPLETED') setStatus(order, 'APPROVED');
}

export function saveFolio(sent: unknown, by: Pick<Call, 'user' | 'outlet'>): Folio {
  const { order_type } = asFields(asFields(sent)['order']);
  const folio = saveDocument(order_type === 'GR' ? returns : receipts, sent, by);
  numberRows(folio.body);
  documents.save(folio);
  return folio;
}

function detailOf({ type, supplier, body }: Folio): PurchaseFolio {
  body.order.name = body.order.customer.name = supplierName(supplier);
  for (const line of [...body.items, ...body.order.extracharge]) {
    for (const tax of line.taxes) tax.taxgroup_name = taxGroups.get(line.taxgroupunkid)?.tax_name;
  }
  for (const line of body.items) {
    Object.assign(line, lineFacts(line.linkmappingunkid, line.unitunkid));
    if (orderLineOf(line)) line.PurchaseOrderNo = orderNumber(body);
    if (type === Type.goodsReturn)
      for (const field of SIGNED) line[field] = String(0 - numberOf(line[field]));
  }
  return body;
}

function list(call: Call): GrnListRow[] {
  const where = { outlet: call.outlet.outletunkid, supplier: call.text('contractunkid') };
  const types = TYPES.filter((type) => type === call.text('foliotypeunkid'));
  return listDocuments<PurchaseFolio>(call, types, where).map((folio) => ({
    foliounkid: folio.id,
    orderno: folio.number,
    name: supplierName(folio.supplier),
    vendor_invoice_no: folio.body.order.vendor_invoice_no,
    purchaseorder_time: folio.time.slice(0, 5),
    Total: money(signOf(folio.type) * folio.total),
    grn_status: folio.status,
    isvoid: String(folio.isvoid),
  }));
}

function save(call: Call): object {
  const { id, number } = saveFolio(asList(call.data)[0], call);
  return { foliounkid: id, order_ids: [number] };
}

paths({
  'folio/list_grn': { run: (call) => ({ data: list(call) }) },
  'folio/get': { run: (call) => ({ data: [detailOf(documentOf(call.text('foliounkid'), TYPES))] }) },
  'folio/save': { once: true, run: save },
  'folio/void': { once: true, run: (call) => voidDocuments(call, 'foliounkid', TYPES) },
});
