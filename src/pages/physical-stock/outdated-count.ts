import { sameId, type Id } from '../../core/records/values.ts';
import { dayAfter, daysFrom } from '../../services/inventory/engine/days.ts';
import {
  idOf,
  isSameStock,
  readStandings,
  type BookTime,
  type Change,
  type ReadStock,
  type Standing,
} from '../../services/inventory/engine/late-papers.ts';
import type { VoucherHeader } from '../../services/inventory/engine/records.ts';
import {
  computeCount,
  type PhysicalStockLine as Line,
} from '../../services/inventory/engine/stock-vouchers.ts';
import { isLive, numberOf } from '../../services/inventory/engine/values.ts';
import type { RegisterRow } from '../shared/inventory/register-definition.ts';
import { clashesOf, inBase, isIn, type Clash, type Clock, type Count } from './physical-stock.rules.ts';

const DAYS_BACK = 7;
/** Of the stock: less is lost or misread every day, and no reason to look for a paper. */
const LEAST_SHORTAGE = 0.1;

export interface CountReader {
  /** The live ones, or the voided. */
  list(day: string, showvoid: 0 | 1): Promise<Pick<RegisterRow, 'id' | 'status' | 'isvoid'>[]>;
  record(id: Id): Promise<Count>;
  stock: ReadStock;
}

/** What only people know. Without an answer the count stays as it is. */
export interface CountKeeper {
  /** Whether this count is right about these items, and not the other one. */
  isRight(clashes: Clash[], areNewer: boolean): Promise<boolean | undefined>;
  /** Tells of the differences that change for certain. */
  acceptsCorrection(changes: Change[]): Promise<boolean>;
  /** Whether they were counted before the goods moved that have been booked since. `isMade`: they make good most of what was missing. */
  wasBefore(changes: Change[], isMade: boolean): Promise<boolean | undefined>;
}

/** What has become of the books and of other counts since this one was written. */
export interface News {
  standings: Standing[];
  clashes: Clash[];
  /** Lines whose item is on a count that was voided: they may have been set beside what it had found. */
  undone: Set<Line>;
}

/** Looks on this count's day and later. One day after the other: a long wait makes many requests. */
async function findOthers(
  { voucherunkid: own, filterdate }: VoucherHeader,
  standings: Standing[],
  reader: CountReader,
  clock: Clock,
): Promise<News> {
  const clashes: Clash[] = [];
  const undone = new Set<Line>();
  const search = async (day: string) => {
    const rows = await reader.list(day, 0);
    const others = rows.filter((row) => row.status === 'PROCESSED' && isLive(row) && !sameId(row.id, own));
    const counts = await Promise.all(others.map((row) => reader.record(row.id)));
    clashes.push(...standings.flatMap((standing) => clashesOf(standing, counts, clock)));
  };
  const searchVoided = async (day: string) => {
    const rows = (await reader.list(day, 1)).filter((row) => !isLive(row));
    const counts = await Promise.all(rows.map((row) => reader.record(row.id)));
    const items = new Set(counts.flatMap(({ item_detail }) => item_detail.map(idOf)));
    for (const { line } of standings) if (items.has(idOf(line))) undone.add(line);
  };
  const [first] = [filterdate, ...standings.map(({ since }) => since.filterdate)].sort();
  for (const day of daysFrom(first, clock.workingDay)) await Promise.all([search(day), searchVoided(day)]);

  // An older one that was processed or voided since has changed what this one's day began with.
  const isUnexplained = ({ line, then, sure, all }: Standing) =>
    !(then === undefined ? isSameStock(numberOf(line.bookstock), all) : isSameStock(then, sure));
  for (let back = 1; back <= DAYS_BACK && standings.some(isUnexplained); back++) {
    const day = dayAfter(first, -back);
    await Promise.all([search(day), searchVoided(day)]);
  }
  return { standings, clashes, undone };
}

const counted = (line: Line) => inBase(line.physicalstock, line);

/** The book stock that a line belongs beside: without and with what may have been booked late since. */
function besides({ line, since, then, until, sure, all, latest }: Standing, clashes: Clash[]) {
  const bookedBeyond = (time?: BookTime) =>
    clashes
      .filter((clash) => clash.line === line && !(time && isIn(clash.header, time)))
      .reduce((sum, { other }) => sum + inBase(other.quantity, other), 0);
  const old = numberOf(line.bookstock);
  const without = then === undefined ? old + bookedBeyond() : sure + bookedBeyond(since);
  const withDay = until ? all + bookedBeyond(until) : without;
  const missing = (stock: number) => Math.abs(stock - counted(line));
  // A later day's papers say themselves that goods moved later, unless they make good most of what was missing.
  const isMostlyMade = missing(withDay) > LEAST_SHORTAGE * withDay && missing(latest) <= missing(withDay) / 2;
  const booked = isMostlyMade || isSameStock(latest, counted(line)) ? latest : withDay;
  return { line, old, without, with: booked, isMade: isMostlyMade || isSameStock(booked, counted(line)) };
}

export async function readNews(
  { voucher_detail: header, item_detail }: Count,
  reader: CountReader,
  clock: Clock & { latestDay: string },
): Promise<News> {
  const standings = await readStandings(header, item_detail, reader.stock, clock);
  return findOthers(header, standings, reader, clock);
}

/**
 * Sets a count's lines beside the books once more before they take its differences, and tells whether to go on.
 *
 * What it found missing may have been mended on paper since, or booked by another count. Papers of the days before it
 * change its differences for certain, where that day's opening stock is known. Of those of its own day, and of a later one
 * that makes good most of what was missing, only people know whether the goods had moved by then.
 */
export async function bringUpToDate(
  { standings, clashes, undone }: News,
  keeper: CountKeeper,
): Promise<boolean> {
  const books = new Map<Line, number>();
  const places = standings.map((one) => besides(one, clashes));
  // Where this one finds what the other has left on the books, both are right.
  const agreed = new Set(
    places.filter(({ line, without }) => isSameStock(without, counted(line))).map(({ line }) => line),
  );
  for (const areNewer of [true, false]) {
    const asked = clashes.filter(
      ({ line, isNewer }) => isNewer === areNewer && !books.has(line) && !agreed.has(line),
    );
    const isRight = !asked.length || (await keeper.isRight(asked, areNewer));
    if (isRight === undefined) return false;
    // What the other count has left on the books stays there.
    if (!isRight) for (const { line } of asked) books.set(line, counted(line));
  }

  const open = places.filter(({ line }) => !books.has(line));
  const corrected = open
    .filter(
      ({ line, old, without }) => !isSameStock(old, without) && !clashes.some((one) => one.line === line),
    )
    .map(({ line, old, without }) => ({ line, then: old, now: without }));
  if (corrected.length && !(await keeper.acceptsCorrection(corrected))) return false;

  for (const one of open) books.set(one.line, one.without);
  // Where nothing is missing, what came later was sold or delivered since, unless a count was voided.
  const unsure = open.filter(
    (one) =>
      !isSameStock(one.with, one.without) &&
      (undone.has(one.line) || !isSameStock(counted(one.line), one.without)),
  );
  // Papers that make good what was missing are asked about apart from the day's sales.
  for (const isMade of [true, false]) {
    const asked = unsure.filter((one) => one.isMade === isMade);
    const changes = asked.map((one) => ({ line: one.line, then: one.without, now: one.with }));
    const wasBefore = !asked.length || (await keeper.wasBefore(changes, isMade));
    if (wasBefore === undefined) return false;
    if (!wasBefore) for (const one of asked) books.set(one.line, one.with);
  }

  for (const [line, bookstock] of books) {
    if (isSameStock(bookstock, numberOf(line.bookstock))) continue;
    computeCount(Object.assign(line, { bookstock }));
  }
  return true;
}
