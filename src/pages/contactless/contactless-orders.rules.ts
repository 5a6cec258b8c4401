import { searchable } from '../../core/search-text.ts';
import type { OrderRecord, OrderTotals } from '../../order/engine/order-record.ts';
import { type ContactlessQueueRow, entryOfRow } from '../../services/online-orders/contactless.rules.ts';
import { shownPart } from '../../services/online-orders/engine/hub-form.ts';
import type { QueueEntry } from '../../services/online-orders/online-topics.ts';

export interface QueueListRow extends QueueEntry {
  status: string;
  foliounkid: string;
  /** Of an addition, those of the added lines. */
  totals: OrderTotals;
  place: string;
  /** All that the search looks through, in lower case. */
  words: string;
}

/** None for a row whose order can't be read. */
export function listRowsOf(
  row: ContactlessQueueRow,
  totalsOf: (order: OrderRecord) => OrderTotals,
): QueueListRow[] {
  const entry = entryOfRow(row);
  if (!entry) return [];
  const { status, foliounkid = '' } = row;
  const header = entry.orderInfo.guestdata;
  const totals = totalsOf(shownPart(entry.orderInfo));
  const { table_name, roominfo, address, fname, guestunkid, display_order_no, mobile, remarks } = header;
  const room = roominfo?.split('|')[1] ?? roominfo;
  const place = [table_name, '', room, address][header.type - 1] ?? '';
  const words = searchable(
    [fname, guestunkid, display_order_no, mobile, remarks, table_name, address, roominfo]
      .concat(header.orderSource, header.ordertype, header.time, status, String(totals.finalTotal || ''))
      .join('\n'),
  );
  return [{ ...entry, status, foliounkid: String(foliounkid), totals, place, words }];
}
