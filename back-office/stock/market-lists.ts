import {
  calculateFooterTotal,
  type MarketListRecord,
  type MarketListRow,
} from '../../src/services/inventory/engine/market-list.ts';
import { InventoryFolioType } from '../../src/services/inventory/engine/records.ts';
import { isLive, numberOf } from '../../src/services/inventory/engine/values.ts';
import { taxGroups } from '../catalog/tables.ts';
import { paths, type Call } from '../core/paths.ts';
import {
  defineKind,
  documentOf,
  lineFacts,
  listDocuments,
  money,
  saveDocument,
  supplierName,
  voidDocuments,
  unitPrice,
} from './documents.ts';

const TYPES = [InventoryFolioType.marketList];

export const marketLists = defineKind<MarketListRecord>({
  types: { [TYPES[0]]: { title: 'Market List', prefix: 'ML', voidRight: '249' } },
  header: 'marketlist_detail',
  lists: ['item_detail'],
  fields: { id: 'marketlistunkid', number: 'voucher_no', line: 'marketlisttranunkid' },
  facts: ({ marketlist_detail: { filterdate: day, voucher_time: time }, item_detail }) => ({
    type: TYPES[0],
    day,
    time,
    total: calculateFooterTotal(item_detail).TotalAmount,
  }),
  starts: ['PENDING'],
  // A purchase whose orders fail takes the list back.
  steps: { PENDING: ['PENDING', 'COMPLETED'], COMPLETED: ['PENDING'] },
  right: (from, to) => (from ? (from === to ? '245' : '244') : '239'),
  sheet: ({ body, total }) => ({
    heading: { Remark: body.marketlist_detail.comment },
    lines: body.item_detail.filter(isLive).map((line) => ({
      Item: line.name,
      Vendor: supplierName(line.vendor ?? ''),
      Quantity: String(numberOf(line.qty)),
      Unit: line.unit_name ?? '',
      Price: unitPrice(line.rate),
      Amount: money(line.subtotal),
    })),
    totals: { Total: money(total) },
  }),
});

function list(call: Call): MarketListRow[] {
  return listDocuments(call, TYPES, { outlet: call.outlet.outletunkid }).map((document) => ({
    marketlistunkid: document.id,
    voucherno: document.number,
    voucher_time: document.time.slice(0, 5),
    status: document.status,
    isvoid: String(document.isvoid),
  }));
}

function record(call: Call): MarketListRecord {
  const { id, day, body } = documentOf<MarketListRecord>(call.text('id'), TYPES);
  body.marketlist_detail.voucher_date = day;
  for (const line of body.item_detail) {
    Object.assign(line, lineFacts(line.itemmasterunkid, line.unitunkid), {
      marketlistunkid: id,
      vendorname: supplierName(line.vendor ?? ''),
      taxgroup_name: taxGroups.get(line.taxgroupunkid)?.tax_name ?? '',
    });
  }
  return body;
}

paths({
  'inv_marketlist/list': { run: (call) => ({ data: list(call) }) },
  'inv_marketlist/getRecord': { run: (call) => ({ data: record(call) }) },
  'inv_marketlist/saveMarketlist': {
    once: true,
    run: (call) => ({ marketlistunkid: saveDocument(marketLists, call.data, call).id }),
  },
  'inv_marketlist/void_voucher': { once: true, run: (call) => voidDocuments(call, 'marketlistunkid', TYPES) },
});
