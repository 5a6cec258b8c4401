import { readDate } from '../../core/dates/date-forms.ts';
import { Privilege } from '../../core/privileges.ts';
import { sameId, type Numeric } from '../../core/records/values.ts';
import { isSameStock, type BookTime, type Standing } from '../../services/inventory/engine/late-papers.ts';
import type { StockVoucher, VoucherHeader } from '../../services/inventory/engine/records.ts';
import {
  endOfDay,
  eveningBefore,
  isOfOpeningStock,
  type PhysicalStockLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { isLive, numberOf } from '../../services/inventory/engine/values.ts';

export type Count = StockVoucher<Line>;

export type CountStep = 'APPROVED' | 'REJECTED' | 'PROCESSED';

/** What a count may become. Where the outlet asks for approval, only an approved one is processed. */
export function nextSteps(
  status: string,
  needsApproval: boolean,
  has: (right: Privilege) => boolean,
): CountStep[] {
  const steps: CountStep[] = [];
  if (needsApproval && has(Privilege.approveCount)) {
    if (status === 'CREATED' || status === 'REJECTED') steps.push('APPROVED');
    if (status === 'CREATED' || status === 'APPROVED') steps.push('REJECTED');
  }
  if (status === (needsApproval ? 'APPROVED' : 'CREATED') && has(Privilege.processCount))
    steps.push('PROCESSED');
  return steps;
}

/** At which a count is processed. */
export interface Clock {
  now: Date;
  workingDay: string;
}

/**
 * Whether a count was processed after a line was set beside the books; nothing where that can't be told.
 *
 * Without the time on the device's clock there is the working date, which only moves on: a later one came later. But
 * within one working day the clock may have passed midnight, and then the line's time may be that of the next morning.
 */
function isProcessedSince(
  { modified_datetime, processing_date }: VoucherHeader,
  { tran_datetime: since }: Line,
  { now, workingDay }: Clock,
): boolean | undefined {
  if (!modified_datetime || !since) return undefined;
  const [[day, time], [ownDay]] = [modified_datetime, since].map((text) => text.split(' '));
  if (day !== ownDay) return day > ownDay;
  if (since === endOfDay(day)) return false;
  const processedOn = processing_date || day;
  // After an early close both may have been made the evening before.
  if (since <= eveningBefore(day)) return processedOn < day ? undefined : true;
  const processed = readDate(`${processedOn} ${time}`);
  const [read, nextMorning] = [readDate(since), readDate(since)];
  nextMorning.setDate(nextMorning.getDate() + 1);
  if (processed < read) return false;
  const mayBeNext = day === workingDay && nextMorning <= now && processed < nextMorning;
  return mayBeNext ? undefined : true;
}

/**
 * Whether another count's line was written later; nothing where that can't be told. Within one working day the clock may
 * have passed midnight, unless that count was processed on the same date.
 */
function isLater(
  { tran_datetime: other }: Line,
  { tran_datetime: own }: Line,
  { processing_date }: VoucherHeader,
): boolean | undefined {
  if (!other || !own || other === own) return undefined;
  if (other > own) return true;
  const day = other.slice(0, 10);
  return day < own.slice(0, 10) || processing_date === day ? false : undefined;
}

/** An item that is on another count, too, which has been processed since this one was written. */
export interface Clash {
  line: Line;
  other: Line;
  header: VoucherHeader;
  isNewer: boolean;
}

/** Whether the books of that time have a processed count's differences. */
export const isIn = (count: VoucherHeader, time: BookTime): boolean =>
  count.filterdate < time.filterdate ||
  (count.filterdate === time.filterdate && (isOfOpeningStock(count) || !isOfOpeningStock(time)));

export const inBase = (quantity: Numeric, { c_factor }: Line) =>
  numberOf(quantity) * (numberOf(c_factor) || 1);

/**
 * Where nobody knows which came first, the other count is named if the books have changed, and if this one didn't set out
 * from what the other had found. One that has found the books right is named unless it is the older one.
 */
export function clashesOf({ line, since, until, all }: Standing, processed: Count[], clock: Clock): Clash[] {
  const then = numberOf(line.bookstock);
  return processed.flatMap(({ voucher_detail: header, item_detail }) => {
    const other = item_detail.find((one) => isLive(one) && sameId(one.itemmasterunkid, line.itemmasterunkid));
    if (!other) return [];
    // Who counted at the start or the end of a day did so before all that its books lack.
    const isBeyond = !until && !isIn(header, since);
    const isSince = isBeyond || isProcessedSince(header, line, clock);
    const isNewer = isLater(other, line, header);
    const seemsSince = ![all, inBase(other.physicalstock, other)].some((stock) => isSameStock(stock, then));
    const isNamed = numberOf(other.quantity)
      ? (isSince ?? seemsSince)
      : isSince !== false && isNewer !== false;
    return isNamed ? [{ line, other, header, isNewer: !!isNewer }] : [];
  });
}
