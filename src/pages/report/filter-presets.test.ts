/*
 * Checks how a report's form starts, how it follows choices and which quick date ranges are
 * offered. A form is built from a string of field names and given its presets; then the choices
 * are put in and followed one by one. The whole value is compared, so a filter that should be
 * hidden must be absent from it.
 */
import type { FilterValues } from '../../services/reports/report-records.ts';
import { applyPresets, followChoice } from './filter-presets.ts';
import { FilterForm } from '../shared/report-filters/filter-form.ts';
import { quickRanges } from '../shared/report-filters/quick-dates.ts';

const row = (id: string | number) => ({ id, value: `${id}` });
/**
 * Months count from 0, so this is 4 January 2026, a Sunday. A fixed day keeps the cases
 * independent of the clock.
 */
const now = new Date(2026, 0, 4);
/**
 * One row per list is enough: January has index 0, and the other starts tested here take a first
 * row.
 */
const lists = {
  timePeriod: [row('HOURLY')],
  range: [row(1)],
  month: [row('1')],
  costCalculateWith: [row('CONFIGUREDRATE')],
  stockType: [row('0')],
};
const around = {
  now,
  outlet: row('here'),
  lists,
  allPayments: row('0'),
  defaultRate: row('0'),
  hidesAbsorbed: false,
};
const TODAY = { startDate: '2026-01-04', endDate: '2026-01-04' };

/** "name*" is mandatory. */
function opened(report: string, fields: string): FilterForm {
  // Names starting with "include" or "show" become checkboxes, all others dropdowns, and the
  // asterisk is cut off.
  const filters = fields.split(' ').map((name) => {
    const type = /^(include|show)/.test(name) ? ('checkbox' as const) : ('dropdown' as const);
    return { field: name.replace('*', ''), mandatory: name.endsWith('*'), type };
  });
  const form = new FilterForm(filters, now);
  applyPresets(form, report, around);
  return form;
}

it.each<[string, string, FilterValues, FilterValues]>([
  ['101', 'dateRangePicker* outlet user', {}, { ...TODAY, outlet: row('here'), user: '' }],
  ['169', 'dateRangePicker outlet includeCategory', {}, { ...TODAY, outlet: '', includeCategory: true }],
  ['117', 'outlets* includeVoidedBySplitorMerge', {}, { outlets: [row('here')] }],
  ['114', 'timePeriod* dateRangePicker* month* year*', {}, { timePeriod: row('HOURLY'), ...TODAY }],
  [
    '114',
    'timePeriod* dateRangePicker* month* year*',
    { timePeriod: row('DAILY') },
    { month: row('1'), year: row(2026) },
  ],
  ['108', 'range* rangeIn', { range: row(2) }, { rangeIn: '' }],
  ['107', 'orderType includeNoCharge', { orderType: row('1') }, {}],
  [
    '122',
    'showCostBasedOnBOM costCalculateWith',
    { showCostBasedOnBOM: true },
    { costCalculateWith: row('CONFIGUREDRATE') },
  ],
  ['331', 'showCurrency currency', {}, { showCurrency: false }],
  ['235', 'stockType* invCategories storageAreas', { stockType: row('1') }, { storageAreas: '' }],
])('report %s with "%s", after choosing %j', (report, fields, choices, others) => {
  const form = opened(report, fields);
  // Values are put in directly, so the dependent filters change only through followChoice below.
  Object.assign(form.values, choices);
  for (const field of Object.keys(choices)) followChoice(form, report, field, lists);
  expect(form.value).toEqual({ ...choices, ...others });
});

it('misses a mandatory value only while its filter is offered', () => {
  const form = opened('101', 'outlets* showCurrency*');
  // `outlets` starts with the outlet. The mandatory checkbox is left unticked, and that does not
  // make the form invalid.
  expect(form.invalid).toBe(false);
  form.set({ outlets: [] });
  expect(form.invalid).toBe(true);
  form.offer(false, 'outlets');
  expect(form.invalid).toBe(false);
});

// The third range shows that a week runs from Monday to Sunday, here across the turn of the year.
// Month to date and year to date are the same in January.
it('finds the quick ranges on the first Sunday of a year', () => {
  expect(quickRanges(now).map(({ startDate, endDate }) => `${startDate} ${endDate}`)).toEqual([
    '2026-01-04 2026-01-04',
    '2026-01-03 2026-01-03',
    '2025-12-29 2026-01-04',
    '2026-01-01 2026-01-04',
    '2026-01-01 2026-01-04',
    '2025-12-22 2025-12-28',
    '2025-12-01 2025-12-31',
    '2025-01-01 2025-12-31',
  ]);
});
