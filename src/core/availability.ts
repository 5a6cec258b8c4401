// Whether something may be ordered now. Plain TypeScript.
import { dayBit } from './dates/date-forms.ts';
import type { MenuStock } from './records/master-data.ts';
import type { ActiveTime } from './records/menu-records.ts';
import { type Id, isNonZero, type Numeric, sameId } from './records/values.ts';

/** Item groups are always active, and so is what has no times. A window doesn't reach past midnight. */
export function isActiveAt(record: ActiveTime, now: Date): boolean {
  if (isNonZero(record.isitemgroup)) return true;
  if (Number(record.inactive_days) & dayBit(now)) return false;
  const minute = now.getHours() * 60 + now.getMinutes();
  const { active_time_from: from, active_time_to: to } = record;
  return minuteOfDay(from || '00:00') <= minute && minute < minuteOfDay(to || '24:00');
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
