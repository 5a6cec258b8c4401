// Questions about a working date-time text, YYYY-MM-DD HH:MM:SS.
import type { OutletTime } from '../../core/availability.ts';
import { readDate } from '../../core/dates/date-forms.ts';
import type { OrderMaster } from './order-master.ts';

/** A number that orders year-month-day texts; a time after the date is ignored. */
export function dayNumber(date: string): number {
  const [year, month, day] = date.split('-').map((piece) => parseInt(piece, 10));
  return Date.UTC(year, month - 1, day);
}

/** For `isActiveAt`. */
export function outletTime(master: Pick<OrderMaster, 'now' | 'isLate'>): OutletTime {
  return { now: readDate(master.now()), isLate: !!master.isLate?.() };
}
