// Questions about a working date-time text, YYYY-MM-DD HH:MM:SS.
import { isActiveAt } from '../../core/availability.ts';
import { dayBit, readDate } from '../../core/dates/date-forms.ts';
import type { ActiveTime } from '../../core/records/menu-records.ts';

/** A number that orders year-month-day texts; a time after the date is ignored. */
export function dayNumber(date: string): number {
  const [year, month, day] = date.split('-').map((piece) => parseInt(piece, 10));
  return Date.UTC(year, month - 1, day);
}

/** Sunday 1, Monday 2 ... Saturday 64. */
export function weekdayBit(now: string): number {
  return dayBit(readDate(now));
}

/** Minutes since midnight of "HH:MM"; not a number without a time. */
export function minuteOfDay(time: string | null | undefined): number {
  const [hours, minutes] = (time ?? '').split(':');
  return parseInt(hours, 10) * 60 + parseInt(minutes, 10);
}

export function currentMinute(now: string): number {
  return minuteOfDay(now.slice('YYYY-MM-DD '.length));
}

export function isOnOffer(record: ActiveTime, now: string): boolean {
  return isActiveAt(record, readDate(now));
}
