import type { IndentRecord, IndentRow } from '../../src/services/inventory/engine/indent.ts';
import { InventoryFolioType } from '../../src/services/inventory/engine/records.ts';
import { isLive, numberOf } from '../../src/services/inventory/engine/values.ts';
import { outlets } from '../company/tables.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import {
  defineKind,
  documentOf,
  lineFacts,
  listDocuments,
  outletName,
  saveDocument,
  voidDocuments,
} from './documents.ts';

const TYPES = [InventoryFolioType.indent];

/** An indent moves no stock: the transfer that issues it does. */
export const indents = defineKind<IndentRecord>({
  types: { [TYPES[0]]: { title: 'Indent', prefix: 'IN', voidRight: '242' } },
  header: 'indent_detail',
  lists: ['item_detail'],
  fields: { id: 'indentunkid', number: 'indent_voucherno', line: 'indenttranunkid' },
  facts({ indent_detail: { filterdate, indent_time: time, to_outletunkid } }) {
    const store = outlets.get(to_outletunkid) ?? refuse('This outlet is not known.');
    return { type: TYPES[0], day: filterdate.slice(0, 10), time, other_outlet: store.outletunkid, total: 0 };
  },
  starts: ['CREATED'],
  steps: {
    CREATED: ['CREATED', 'APPROVED', 'REJECTED'],
    APPROVED: ['REJECTED', 'COMPLETED'],
    REJECTED: ['APPROVED'],
    COMPLETED: ['APPROVED'],
  },
  right(from, to) {
    if (!from || from === 'COMPLETED') return '238';
    return to === 'CREATED' ? '241' : '240';
  },
  sheet: ({ body }) => ({
    heading: { Remark: body.indent_detail.remark },
    lines: body.item_detail.filter(isLive).map((line) => ({
      Item: line.name,
      Unit: line.unit_name ?? '',
      Quantity: String(numberOf(line.quantity)),
      Authorised: String(numberOf(line.auth_qty)),
    })),
  }),
});

function list(call: Call): IndentRow[] {
  const where = { outlet: call.text('from_outletunkid'), other_outlet: call.text('to_outletunkid') };
  return listDocuments<IndentRecord>(call, TYPES, where).map((indent) => ({
    indentunkid: indent.id,
    indent_voucherno: indent.number,
    status: indent.body.indent_detail.status,
    isvoid: String(indent.isvoid),
    indent_time: indent.time.slice(0, 5),
    outlet_name: outletName(indent.outlet),
    to_outletname: outletName(indent.other_outlet),
  }));
}

function record(call: Call): IndentRecord {
  const { id, body, day, outlet, other_outlet } = documentOf<IndentRecord>(call.text('id'), TYPES);
  Object.assign(body.indent_detail, {
    voucher_date: day,
    outlet_name: outletName(outlet),
    received_from_outletname: outletName(outlet),
    to_outletname: outletName(other_outlet),
  });
  for (const line of body.item_detail)
    Object.assign(line, lineFacts(line.itemmasterunkid, line.unitunkid), { indentunkid: id });
  return body;
}

paths({
  'inv_indent/list': { run: (call) => ({ data: list(call) }) },
  'inv_indent/getrecord': { run: (call) => ({ data: record(call) }) },
  'inv_indent/saveIndent': {
    once: true,
    run: (call) => ({ indentunkid: saveDocument(indents, call.data, call).id }),
  },
  'inv_indent/void_indent': { once: true, run: (call) => voidDocuments(call, 'indentunkid', TYPES) },
});
