import { dateText, readDate } from '../../core/dates/date-forms.ts';
import { Privilege } from '../../core/privileges.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import type { StockLevel, StockVoucher, VoucherHeader } from '../../services/inventory/engine/records.ts';
import {
  endOfDay,
  startOfDay,
  type PhysicalStockLine,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { isLive, numberOf } from '../../services/inventory/engine/values.ts';
import type { RegisterRow } from '../shared/inventory/register-definition.ts';

export type Count = StockVoucher<PhysicalStockLine>;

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

const differences = ({ item_detail }: Count) =>
  item_detail.filter((line) => isLive(line) && numberOf(line.quantity));

/** At which a count is processed. */
export interface Clock {
  now: Date;
  workingDay: string;
}

/**
 * Whether a count was processed after `since`, as of which a line stands beside the books; nothing where that can't be
 * told. Both bear the working date, which only moves on: a later one came later. But within one working day the clock
 * may have passed midnight, and then the line's time may be that of the next morning.
 */
function isProcessedSince(
  { modified_datetime, processing_date }: VoucherHeader,
  since: string | undefined,
  { now, workingDay }: Clock,
): boolean | undefined {
  if (!modified_datetime || !since) return undefined;
  const [[day, time], [ownDay]] = [modified_datetime, since].map((text) => text.split(' '));
  if (day !== ownDay) return day > ownDay;
  if (since === endOfDay(day)) return false;
  const processedOn = processing_date || day;
  // After an early close both may have been made the evening before.
  if (since === startOfDay(day)) return processedOn < day ? undefined : true;
  const processed = readDate(`${processedOn} ${time}`);
  const [read, nextMorning] = [readDate(since), readDate(since)];
  nextMorning.setDate(nextMorning.getDate() + 1);
  if (processed < read) return false;
  const mayBeNext = day === workingDay && nextMorning <= now && processed < nextMorning;
  return mayBeNext ? undefined : true;
}

/** Whether the books hold of the line's item what they held when it was counted. */
function isAsThen({ itemmasterunkid, bookstock }: PhysicalStockLine, levels: StockLevel[]): boolean {
  const stock = levels.find((level) => sameId(level.itemmasterunkid, itemmasterunkid))?.stock_on_hand;
  return Math.abs(numberOf(stock) - numberOf(bookstock)) < 1e-4;
}

/**
 * The items whose difference another count has booked since they were set beside the books, with that count's number:
 * this one doesn't reckon with it. Where nobody knows which came first, it does if the books hold what they held then.
 */
export function countedTwice(count: Count, processed: Count[], levels: StockLevel[], clock: Clock): string[] {
  return differences(count).flatMap((line) => {
    const { name, itemmasterunkid: id, tran_datetime } = line;
    const others = processed.filter(
      (other) =>
        differences(other).some(({ itemmasterunkid }) => sameId(itemmasterunkid, id)) &&
        (isProcessedSince(other.voucher_detail, tran_datetime, clock) ?? !isAsThen(line, levels)),
    );
    return others.map(({ voucher_detail }) => `${name} (${voucher_detail.voucher_no})`);
  });
}

/** Those whose counts may have been processed since this one was written: an older one may have waited, too. */
function daysToSearch(filterdate: string, latestDay: string, daysBefore: number): string[] {
  const day = readDate(filterdate);
  day.setDate(day.getDate() - daysBefore);
  const days = [];
  for (; dateText(day) <= latestDay; day.setDate(day.getDate() + 1)) days.push(dateText(day));
  return days;
}

export interface CountReader {
  list(day: string): Promise<Pick<RegisterRow, 'id' | 'status' | 'isvoid'>[]>;
  record(id: Id): Promise<Count>;
  /** All that is booked by now, or only what is by now on the books of that time. */
  stock(ids: Id[], time?: VoucherHeader): Promise<StockLevel[]>;
}

/** `countedTwice`, among all counts that may have been processed since. */
export async function findCountedTwice(
  count: Count,
  reader: CountReader,
  clock: Clock & { latestDay: string },
): Promise<string[]> {
  const lines = differences(count);
  const ids = lines.map((line) => line.itemmasterunkid);
  if (!ids.length) return [];
  const { voucherunkid: own, filterdate } = count.voucher_detail;
  // Each day is a request. What an older count has booked since has changed the books of this one's time.
  const then = await reader.stock(ids, count.voucher_detail);
  const isUnchanged = lines.every((line) => isAsThen(line, then));
  const days = daysToSearch(filterdate, clock.latestDay, isUnchanged ? 7 : 31);
  const rows = (await Promise.all(days.map((day) => reader.list(day)))).flat();
  const processed = rows.filter((row) => row.status === 'PROCESSED' && isLive(row) && !sameId(row.id, own));
  if (!processed.length) return [];
  const [levels, ...others] = await Promise.all([
    reader.stock(ids),
    ...processed.map((row) => reader.record(row.id)),
  ]);
  return countedTwice(count, others, levels, clock);
}
