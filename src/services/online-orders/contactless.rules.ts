import { memberOf } from '../../core/api/http.ts';
import { type JsonText, parseJson } from '../../core/records/values.ts';
import type { OrderItemModel } from '../../order/engine/order-item-model.ts';
import { type OrderRecord, ReceiptType } from '../../order/engine/order-record.ts';
import { readOrder } from '../../order/engine/read-order.ts';
import type { GuestOrder } from './hub-order.ts';
import type { QueueEntry } from './online-topics.ts';

const DINE_IN = 1;
/** What screens show and search of an order's header. */
const SHOWN =
  `display_order_no orderSource ordertype time remarks table_name room_no roominfo fname mobile phone email
  address`.split(/\s+/);

export interface ContactlessQueueRow {
  cldorderqueueunkid: string;
  device_UUID: string;
  order_info: JsonText;
  outletunkid: string;
  tableunkid?: string;
  /** Once it is accepted. */
  foliounkid?: string;
  status: string;
}

/** The text of an id; empty for anything else. */
export const idText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

/** Anybody who reaches the relay can claim that orders are paid, and name as many as he likes. */
const MOST_CLAIMS = 1000;
const LONGEST_ID = 200;

/** Keeps the latest claims; a claim without an id is none. */
export function noteClaim(claims: Set<string>, id: string): void {
  if (!id || id.length > LONGEST_ID) return;
  claims.add(id);
  const [oldest] = claims;
  if (claims.size > MOST_CLAIMS) claims.delete(oldest);
}

/** For `JSON.parse`: a member called "toString" would make each conversion to text or number throw. */
const withoutMethods = (name: string, value: unknown) => (name in Object.prototype ? undefined : value);

/** The data as a queue entry, if they are one: a guest's phone has made them. */
export function readEntry(data: unknown): QueueEntry | undefined {
  const [queueunkid, order] = [memberOf(data, 'queueunkid'), memberOf(data, 'orderInfo')];
  const guestunkid = memberOf(memberOf(order, 'guestdata'), 'guestunkid');
  if (!idText(queueunkid) || !idText(guestunkid)) return undefined;
  try {
    const orderInfo: GuestOrder = readOrder(JSON.parse(JSON.stringify(order), withoutMethods) as OrderRecord);
    if (orderInfo.neworderdata)
      orderInfo.neworderdata = readOrder({ orderdata: orderInfo.neworderdata }).orderdata;
    const header = orderInfo.guestdata as object as Record<string, unknown>;
    for (const field of SHOWN) if (field in header) header[field] = idText(header[field]);
    return { ...(data as QueueEntry), orderInfo };
  } catch {
    // Its lists hold something other than lines.
    return undefined;
  }
}

/** Nothing for a row whose order can't be read. */
export function entryOfRow(row: ContactlessQueueRow): QueueEntry | undefined {
  const { cldorderqueueunkid: queueunkid, device_UUID: device_id, outletunkid } = row;
  return readEntry({ queueunkid, device_id, outletunkid, orderInfo: parseJson(row.order_info) });
}

export const entriesOf = (rows: ContactlessQueueRow[]): QueueEntry[] =>
  rows.flatMap((row) => entryOfRow(row) ?? []);

/** A copy of a saved order with the guest's added lines among its own. */
export function withAddedLines(order: OrderRecord, model: OrderItemModel): OrderRecord {
  if (!order.guestdata.foliounkid) return structuredClone(order);
  const { neworderdata = [], ...merged } = structuredClone(order);
  const lines = merged.orderdata;
  const mode = order.guestdata.type === DINE_IN ? ReceiptType.bySeatAndCourse : ReceiptType.plain;
  for (const added of neworderdata) {
    const live = model.getIndexOfItem(mode, lines, added);
    if (live < 0) {
      lines.push(added);
      continue;
    }
    const voided = model.getIndexOfVoidItem(ReceiptType.bySeatAndCourse, lines, added);
    model.addQuantity(lines[live], added.quantity);
    if (voided < 0) continue;
    if (lines[voided].quantity <= added.quantity) lines.splice(voided, 1);
    else model.removeQuantity(lines[voided], added.quantity);
  }
  return merged;
}

/** The platform that a blocked phone named; its record may come with escaped quotes. */
export function deviceName(device_info: JsonText | null): string {
  const platform = memberOf(parseJson(device_info?.replaceAll('&#34;', '"')), 'platform');
  return typeof platform === 'string' ? platform : '';
}
