/*
 * Seeds the requests for goods between outlets and the transfers that send them. Both kinds start
 * from the draft that counts use, with the receiving outlet added, but they treat the status
 * differently: an indent is saved first and then moved to its status, while a transfer carries it
 * in its header from the start.
 */
import { createDefaultStockT } from '../../src/services/inventory/engine/defaults.ts';
import { createDefaultIndent, newIndentLine } from '../../src/services/inventory/engine/indent.ts';
import { newVoucherLine } from '../../src/services/inventory/engine/stock-vouchers.ts';
import { computeTransfer } from '../../src/services/inventory/engine/transfer.ts';
import type { Seed } from '../core/seed.ts';
import { currencyDigits } from '../orders/master.ts';
import { saveDocument, setStatus } from './documents.ts';
import { indents } from './indents.ts';
import { draftOf, type SeedDocument } from './seed-counts.ts';
import { catalog } from './tables.ts';
import { transfers } from './transfers.ts';

type Addressed = SeedDocument & { to: string };

function seedIndent(source: Seed, { to, status, ...row }: Addressed): void {
  const { by, author, remark, wanted } = draftOf(source, row);
  const indent_detail = { ...createDefaultIndent(author).indent_detail, remark, to_outletunkid: to };
  // The authorised quantity follows the status: 12 asked for gives 12 on an APPROVED indent and 0
  // on any other.
  const item_detail = wanted.map(([item, quantity]) => ({
    ...newIndentLine(item, catalog(), author.now),
    quantity,
    auth_qty: status === 'APPROVED' ? quantity : 0,
  }));
  const saved = saveDocument(indents, { indent_detail, item_detail }, by);
  if (status) setStatus(saved, status, by);
}

function seedTransfer(source: Seed, { to, status, ...row }: Addressed): void {
  const { by, author, remark, wanted } = draftOf(source, row);
  // A transfer may start as PENDING or RECEIVED. Saved as RECEIVED, it books the goods out of the
  // sender and into the receiver on the same day, with no separate step of receipt.
  const voucher_detail = {
    ...createDefaultStockT(author).voucher_detail,
    remark,
    to_outletunkid: to,
    status,
  };
  const item_detail = wanted.map(([item, quantity]) => ({
    ...newVoucherLine(item, catalog(), author),
    quantity,
  }));
  for (const line of item_detail) computeTransfer(line, currencyDigits());
  saveDocument(transfers, { voucher_detail, item_detail }, by);
}

export function seedTransfers(source: Seed): void {
  const section = source.section<Record<'indents' | 'transfers', Addressed[]>>('transfers');
  // A missing section or list counts as empty.
  for (const row of section?.indents ?? []) seedIndent(source, row);
  for (const row of section?.transfers ?? []) seedTransfer(source, row);
}
