/*
 * Turns one day into ready-made pairs of start and end dates, each with a caption key, for a
 * dropdown to offer. The days are worked out by plain arithmetic on the day, month and year
 * numbers, and Date carries over whatever falls outside a month.
 */
import { dateText } from '../../../core/dates/date-forms.ts';
import type { TextKey } from '../../../core/texts/text.ts';

export interface QuickRange {
  caption: TextKey;
  startDate: string;
  endDate: string;
}

/** Weeks run from Monday to Sunday. */
export function quickRanges(now: Date): QuickRange[] {
  // The local parts of the date, so the time of day plays no role.
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  // getDay() counts from Sunday as 0, and the shift makes Monday 0: a Wednesday gives (3 + 6) % 7
  // = 2 days back, a Sunday (0 + 6) % 7 = 6. The result may be zero or negative early in a month,
  // which is why it must go through `on`.
  const monday = day - ((now.getDay() + 6) % 7);
  // Day 0 is the last day of the month before, and month -1 is December of the year before. So
  // on(0) ends last month, on(0, 0) is 31 December of last year, and on(1, month - 1) holds in
  // January, too.
  const on = (date: number, inMonth = month, inYear = year) => dateText(new Date(inYear, inMonth, date));
  // The current week, month and year end on the given day, not on the last day of the period. The
  // past ones are whole periods.
  const ranges: [TextKey, string, string][] = [
    ['common_report.lbl_today', on(day), on(day)],
    ['common_report.lbl_yesterday', on(day - 1), on(day - 1)],
    ['common_report.lbl_currentweek', on(monday), on(day)],
    ['common_report.lbl_currentmonth', on(1), on(day)],
    ['common_report.lbl_currentyear', on(1, 0), on(day)],
    ['common_report.lbl_lastweek', on(monday - 7), on(monday - 1)],
    ['common_report.lbl_lastmonth', on(1, month - 1), on(0)],
    ['common_report.lbl_lastyear', on(1, 0, year - 1), on(0, 0)],
  ];
  return ranges.map(([caption, startDate, endDate]) => ({ caption, startDate, endDate }));
}
