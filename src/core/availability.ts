// Whether something may be ordered now. Plain TypeScript.
import { dayBit } from './dates/date-forms.ts';
import type { MenuStock } from './records/master-data.ts';
import type { ActiveTime } from './records/menu-records.ts';
import { type Id, isNonZero, type Numeric, sameId } from './records/values.ts';

/** What an outlet's clock shows. */
export interface OutletTime {
  /** The working date with the time of day. */
  now: Date;
  /** It is past midnight, and the working date still that of the evening. */
  isLate: boolean;
}

/** Item groups are always active, and so is what has no times. */
export function isActiveAt(record: ActiveTime, time: OutletTime): boolean {
  return isNonZero(record.isitemgroup) || activeDay(record, time) !== undefined;
}

/**
 * The day whose hours hold now; nothing outside of them, or when it is one of the inactive days. Hours that end
 * before they start reach into the next day, and still belong to the one on which they began.
 */
export function activeDay(
  { inactive_days, active_time_from, active_time_to }: ActiveTime,
  { now, isLate }: OutletTime,
  endMinuteCounts = false,
): Date | undefined {
  const minute = now.getHours() * 60 + now.getMinutes();
  const [from, to] = [minuteOfDay(active_time_from || '00:00'), minuteOfDay(active_time_to || '24:00')];
  const hasBegun = from <= minute;
  const isBeforeEnd = endMinuteCounts ? minute <= to : minute < to;
  const isActive = to < from ? hasBegun || isBeforeEnd : hasBegun && isBeforeEnd;
  if (!isActive) return undefined;
  const day = hasBegun || isLate ? now : new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  return Number(inactive_days) & dayBit(day) ? undefined : day;
}

function minuteOfDay(time: string): number {
  const [hours, minutes] = time.split(':');
  return Number(hours) * 60 + Number(minutes);
}

// Asked once for every product of a menu, so each stored list is indexed once.
const stockIndexes = new WeakMap<readonly MenuStock[], Map<string, MenuStock[]>>();

/** A product's stock at an outlet; undefined when it isn't counted. */
export function stockOf(
  rows: readonly MenuStock[],
  outletId: Id,
  productId: Id | undefined,
): Numeric | undefined {
  let index = stockIndexes.get(rows);
  if (!index) {
    index = new Map();
    for (const row of rows) {
      const id = String(row.productunkid);
      index.set(id, [...(index.get(id) ?? []), row]);
    }
    stockIndexes.set(rows, index);
  }
  return index.get(String(productId))?.findLast((row) => sameId(row.outletunkid, outletId))?.product_stock;
}
