/*
 * Adds up order totals by hour, weekday, day of the month or month, and gives a row to every label
 * even when nothing was sold. `scaleOf` pairs an SQL expression with a list of labels, and the
 * expression must yield the index of the matching label, counted from 0. `salesStatistic` runs
 * that expression as the grouping and joins the sums to the labels by index.
 */
import type { SalesStatisticRow } from '../../src/services/dashboard/dashboard-rows.ts';
import '../core/facts.ts';
import { type Call, refuse } from '../core/paths.ts';
import { query } from '../core/store.ts';
import type { Period } from '../reports/order-facts.ts';
import { decimal, outletsOf, periodOf } from './request.ts';

interface Scale {
  /** SQL for an order's place among the labels. */
  place: string;
  labels: string[];
  period: Period;
}

const counted = (length: number, label: (at: number) => string) =>
  Array.from({ length }, (_, at) => label(at));
const two = (value: number) => String(value).padStart(2, '0');
const named = (date: Date, part: 'weekday' | 'month') => date.toLocaleDateString('en', { [part]: 'long' });

function scaleOf(timeperiod: string, period: Period): Scale {
  const [year, month] = period.to.split('-');
  switch (timeperiod) {
    case 'HOURLY':
      return { place: 'substr(time, 12, 2)', labels: counted(24, (hour) => `${two(hour)}:00`), period };
    case 'WEEKLY':
      // 2023 began on a Sunday.
      return {
        place: "strftime('%w', day)",
        labels: counted(7, (at) => named(new Date(2023, 0, 1 + at), 'weekday')),
        period,
      };
    case 'DAILY':
      // Only the end date counts here: its whole month is shown. Day 0 of the next month is the
      // last of this one, so 2024 and 02 give 29 labels. The period can end on 31 in any month
      // because days are compared as texts.
      return {
        place: 'substr(day, 9, 2) - 1',
        labels: counted(
          new Date(Number(year), Number(month), 0).getDate(),
          (at) => `${two(at + 1)}-${month}-${year}`,
        ),
        period: { from: `${year}-${month}-01`, to: `${year}-${month}-31` },
      };
    case 'MONTHLY':
      return {
        place: 'substr(day, 6, 2) - 1',
        labels: counted(12, (at) => named(new Date(2023, at), 'month')),
        period: { from: `${year}-01-01`, to: `${year}-12-31` },
      };
    default:
      return refuse('This time period is not known.');
  }
}

/** A row for every hour, weekday, day or month. Added up by the database, because a year has many orders. */
export function salesStatistic(call: Call): SalesStatisticRow[] {
  const { place, labels, period } = scaleOf(call.text('timeperiod'), periodOf(call));
  // `place` is an expression, which a parameter cannot carry, so it must stay one of the fixed
  // texts of `scaleOf`. The cast makes it a number for the strict comparison below. The plus signs
  // keep SQLite from using an index on state or outlet.
  const sums = query<{ place: number; total: number }>(
    `SELECT CAST(${place} AS INTEGER) AS place, sum(total) AS total FROM fact_order
      WHERE day BETWEEN ? AND ? AND +state IN ('running', 'settled') AND ordertype <> 'NOCHARGE'
        AND +outlet IN (SELECT value FROM json_each(?)) GROUP BY 1`,
    period.from,
    period.to,
    JSON.stringify(outletsOf(call)),
  );
  return labels.map((Tran_datetime, at) => ({
    Tran_datetime,
    Net_Amount: decimal(sums.find((row) => row.place === at)?.total ?? 0),
  }));
}
