import type { Id } from '../../core/records/values.ts';
import {
  atEnd,
  idOf,
  type BookTime,
  type Change,
  type ReadStock,
  type Stock,
} from '../../services/inventory/engine/late-papers.ts';
import {
  endOfDay,
  isOfOpeningStock,
  readingTime,
  startOfDay,
  type PhysicalStockLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { numberOf } from '../../services/inventory/engine/values.ts';

export interface Counted {
  /** The time that the header names. Each line's book stock is from there. */
  time: BookTime;
  lines: Line[];
  /** All that was booked when they were typed. */
  booked: Stock;
  workingDay: string;
}

export interface BookReader {
  read: ReadStock;
  /** Whether these were counted before goods have come or gone since that time; nothing when the user steps back. */
  askWhetherBefore(time: BookTime, moved: Change[]): Promise<boolean | undefined>;
}

/** When the books are read. */
export interface Clock {
  now: Date;
  workingTime: string;
  latestDay: string;
}

/** Of each item what a count is set beside: its stock at that time, and all that is booked by now, on whatever day. */
export async function readBooks(time: BookTime, ids: Id[], read: ReadStock, clock: Clock) {
  const [stock, booked] = await Promise.all([read(time, ids), read(atEnd(clock.latestDay), ids)]);
  // What is booked meanwhile may be missing in them: they are as of the time at which they were asked for.
  const tran_datetime = readingTime(clock.workingTime, clock.now);
  return { booked, fieldsOf: (id: Id) => ({ bookstock: stock.get(String(id)), tran_datetime }) };
}

/**
 * When the lines were counted, and what the books held then; nothing when the user steps back.
 *
 * A count is one of its day's opening stock unless the user says otherwise, and many are made later: that day, or after
 * it. It books only its difference, so what had left the shelf by then would be booked out a second time. Where goods
 * have come or gone since, only the user knows which side of that his count is on.
 */
export async function findTime({ time, lines, booked, workingDay }: Counted, books: BookReader) {
  const evening = atEnd(time.filterdate);
  const isOver = time.filterdate < workingDay;
  const own: Stock = new Map(lines.map((line) => [idOf(line), numberOf(line.bookstock)]));
  let found: { time: BookTime; stock: Stock; fields: Partial<Line> } = {
    time: evening,
    stock: new Map(booked),
    fields: {},
  };
  // The later time first: who has counted after this morning's goods came has counted after yesterday's, too.
  for (const one of isOver && isOfOpeningStock(time) ? [evening, time] : [time]) {
    const stock = one === time ? own : await books.read(one, [...own.keys()]);
    const { stock: later, fields } = found;
    const moved = lines
      .map((line) => ({ line, then: stock.get(idOf(line)) ?? 0, now: later.get(idOf(line)) ?? 0 }))
      .filter(({ then, now }) => then !== now);
    const wasBefore = !moved.length || (await books.askWhetherBefore(one, moved));
    if (wasBefore === undefined) return undefined;
    if (!wasBefore) break;
    const since = isOfOpeningStock(one) ? startOfDay(one.filterdate) : isOver && endOfDay(one.filterdate);
    found = { time: one, stock, fields: moved.length && since ? { tran_datetime: since } : fields };
  }
  const { stock, fields } = found;
  const fieldsOf = (line: Line): Partial<Line> => ({ ...fields, bookstock: stock.get(idOf(line)) });
  return { time: found.time, fieldsOf };
}
