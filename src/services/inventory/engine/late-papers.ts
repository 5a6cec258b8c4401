import { isEmpty, type Id } from '../../../core/records/values.ts';
import type { VoucherHeader } from './records.ts';
import {
  CLOSING_STOCK,
  endOfDay,
  isOfOpeningStock,
  OPENING_STOCK,
  startOfDay,
  type PhysicalStockLine as Line,
} from './stock-vouchers.ts';
import { isLive, numberOf } from './values.ts';

/** By item, in base units. */
export type Stock = Map<string, number>;

/** The start or the end of a day. */
export type BookTime = Pick<VoucherHeader, 'filterdate' | 'stockID' | 'stockValue'>;

export type ReadStock = (time: BookTime, ids: Id[]) => Promise<Stock>;

export const atStart = (filterdate: string): BookTime => ({
  filterdate,
  stockID: OPENING_STOCK.id,
  stockValue: OPENING_STOCK.value,
});
export const atEnd = (filterdate: string): BookTime => ({
  filterdate,
  stockID: CLOSING_STOCK.id,
  stockValue: CLOSING_STOCK.value,
});

/** A count's line beside the books of today, in base units. */
export interface Standing {
  line: Line;
  /**
   * The time before which every paper belongs before the count, however late it came; and its stock at the count, which
   * nobody knows any more where goods had moved that day by then.
   */
  since: BookTime;
  then?: number;
  /** The end of the day on which it was counted: of that day's papers only the user knows. */
  until?: BookTime;
  /** What the books hold of these two by now, and of any day. */
  sure: number;
  all: number;
  latest: number;
}

export const idOf = ({ itemmasterunkid }: Pick<Line, 'itemmasterunkid'>): string => String(itemmasterunkid);

function placeOf(line: Line, header: VoucherHeader): Pick<Standing, 'since' | 'then' | 'until'> {
  const counted = line.tran_datetime;
  const day = counted?.slice(0, 10) || header.filterdate;
  const then = numberOf(line.bookstock);
  if (counted === endOfDay(day)) return { since: atEnd(day), then };
  if (counted === startOfDay(day)) return { since: atStart(day), then };
  return { since: atStart(day), then: isOfOpeningStock(header) ? then : undefined, until: atEnd(day) };
}

/**
 * What has reached the books since a count's lines were set beside them. A paper of an earlier day belongs before the
 * count for certain: it was late, or put an error right. Of the papers of the count's own day only the user knows.
 */
export async function readStandings(
  header: VoucherHeader,
  all: Line[],
  read: ReadStock,
  { workingDay, latestDay }: { workingDay: string; latestDay: string },
): Promise<Standing[]> {
  const lines = all.filter((line) => isLive(line) && !isEmpty(line.bookstock));
  const ids = lines.map((line) => line.itemmasterunkid);
  const readings = new Map<string, Promise<Stock>>();
  const stockAt = async (time: BookTime, line: Line) => {
    // Another outlet's goods may bear a later day than the one that still runs here.
    const isRunning = !isOfOpeningStock(time) && time.filterdate >= workingDay;
    const asked = isRunning ? atEnd(latestDay) : time;
    const key = `${asked.filterdate} ${asked.stockID}`;
    const reading = readings.get(key) ?? read(asked, ids);
    readings.set(key, reading);
    return (await reading).get(idOf(line)) ?? 0;
  };
  return Promise.all(
    lines.map(async (line) => {
      const place = placeOf(line, header);
      const [sure, all, latest] = await Promise.all(
        [place.since, place.until ?? place.since, atEnd(latestDay)].map((time) => stockAt(time, line)),
      );
      return { line, ...place, sure, all, latest };
    }),
  );
}

/** Of an item's book stock, in base units. */
export interface Change {
  line: Line;
  then: number;
  now: number;
}

export const isSameStock = (one: number, other: number): boolean => Math.abs(one - other) < 1e-4;
