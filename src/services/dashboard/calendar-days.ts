import { dateText, readDate } from '../../core/dates/date-forms.ts';

/** Counts on the calendar, so that a change of the clocks moves no day. Days are texts like "2024-03-05". */
export function daysBefore(day: string, days: number): string {
  const date = readDate(day);
  return dateText(new Date(date.getFullYear(), date.getMonth(), date.getDate() - days));
}

export const englishName = (day: string, part: 'month' | 'weekday'): string =>
  readDate(day).toLocaleDateString('en', { [part]: 'long' });
