import { dateText, readDate } from '../../../core/dates/date-forms.ts';

/** "2024-03-05", so many days later. */
export function dayAfter(day: string, days = 1): string {
  const date = readDate(day);
  date.setDate(date.getDate() + days);
  return dateText(date);
}

/** The back office lists documents by the day. Both ends are among them. */
export function daysFrom(first: string, last: string): string[] {
  const days: string[] = [];
  for (let day = first; day <= last; day = dayAfter(day)) days.push(day);
  return days;
}
