/*
 * Turns a request for a report into its tables. The filters are first narrowed to the outlets that
 * the user may see, then the period is read from them, and both go to tabulate with the report's
 * tables. Only a report with one fixed table looks up a template, which can also turn the page to
 * landscape.
 */
import { dateText } from '../core/clock.ts';
import { refuse, type Call } from '../core/paths.ts';
import { asFields, asText, parsed, type Fields } from '../core/values.ts';
import type { Report } from './catalogue.ts';
import type { Period } from './order-facts.ts';
import type { ReportData } from './page.ts';
import { tabulate } from './tabulate.ts';
import { configOf } from './templates.ts';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** A request names days, a month (by number or by name), or a year. */
function periodOf(args: Fields): Period {
  const [first, last] = [
    args['startDate'] ?? args['fromdate'] ?? args['dateYearOne'],
    args['endDate'] ?? args['todate'],
  ].map(asText);
  // A single date stands for both ends, which makes it a report of one day.
  if (first || last) return { from: first || last, to: last || first };
  const year = Number(args['year']) || refuse('The report needs a date.');
  // 'August' is cut to 'Aug', found at index 7 and becomes 8. No month, or an unknown name, gives
  // 0, which means the whole year.
  const month = Number(args['month']) || MONTHS.indexOf(asText(args['month']).slice(0, 3)) + 1;
  // Day 0 is the last day of the month before, so month 2 of 2024 runs from 1 to 29 February, and
  // month 0 from 1 January to 31 December.
  return { from: dateText(new Date(year, (month || 1) - 1)), to: dateText(new Date(year, month || 12, 0)) };
}

/** The request's own fields, held to the user's outlets. The envelope's `userunkid` is no filter. */
function filtersOf({ body, args, user }: Call): Fields {
  const own = body['data'] ? asFields(parsed(body['data'])) : { ...args, userunkid: '' };
  const named = asText(own['outletunkid'] ?? own['outlet'])
    .split(',')
    .filter(Boolean);
  if (user.sysdefined === '1') return own;
  // One foreign outlet refuses the whole request; it is not dropped from the list.
  if (named.some((id) => !user.outlets.includes(id))) refuse('You may not see the reports of this outlet.');
  // Without a named outlet the report covers all of the user's own, not all there are.
  return named.length ? own : { ...own, outletunkid: user.outlets.join() };
}

export function answerReport({ id, tables }: Report, call: Call): ReportData {
  const args = filtersOf(call);
  const period = periodOf(args);
  if (typeof tables === 'function')
    return { tables: tables(args, call.user).flatMap((row) => tabulate(row, period, args)) };
  const template = configOf(asText(args['templateunkid']), id);
  return {
    tables: tabulate(tables, period, args, template),
    landscape: template?.page_setting?.orientation === 'Landscape',
  };
}
