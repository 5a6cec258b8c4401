// How a report's form starts, and which filters follow from which choices.
import type { ChoiceRow } from '../../core/choice-row.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import type { FilterValue } from '../../services/reports/report-records.ts';
import { idsOf } from '../../services/reports/request-rules.ts';
import { DATE_RANGE, type FilterForm } from '../shared/report-filters/filter-form.ts';

/**
 * All that the presets need from outside, the present time included, so they can be worked out
 * without services or a clock.
 */
export interface Surroundings {
  now: Date;
  outlet: ChoiceRow;
  /** A fixed list is named like its field. */
  lists: Partial<Record<string, ChoiceRow[]>>;
  allPayments: ChoiceRow;
  defaultRate: ChoiceRow;
  /** The outlet leaves orders that were split or merged out of its voids. */
  hidesAbsorbed: boolean;
}

/**
 * Hidden filters come back only when followChoice offers them.
 */
interface Preset {
  reports: string[];
  hide?: string[];
  /** These start at their list's first row. */
  first?: string[];
  tick?: string;
}

/**
 * Both lists are used by PRESETS and by followChoice, so the filter hidden at the start is the one
 * that its checkbox brings back.
 */
const WITH_CURRENCY = ['328', '329', '330', '331'];
const WITH_RECIPE_COST = ['122', '318'];

const PRESETS: Preset[] = [
  { reports: ['283'], first: ['costCalculateWith'], hide: ['includeNotConfiguredItem'] },
  { reports: ['235'], hide: ['storageAreas'] },
  { reports: WITH_RECIPE_COST, hide: ['costCalculateWith'] },
  { reports: ['108'], hide: ['rangeIn'] },
  { reports: WITH_CURRENCY, hide: ['currency'] },
  { reports: ['112', '113'], first: ['accountType'] },
  { reports: ['207', '218', '266', '306', '307', '308'], first: ['invType'] },
  { reports: ['220', '198', '199', '301', '324'], first: ['costCalculateWith'] },
  { reports: ['114'], hide: ['month', 'year'] },
  { reports: ['315'], tick: 'suppressColumn' },
  { reports: ['169'], tick: 'includeCategory' },
];

function startOf(
  field: string,
  { now, outlet, lists, allPayments }: Surroundings,
): Record<string, FilterValue> {
  // `row` is for fields with one choice, `rows` for those holding a list. A missing list or index
  // gives '' or an empty list.
  const row = (at: number) => lists[field]?.[at] ?? '';
  const rows = (at: number) => lists[field]?.slice(at, at + 1) ?? [];
  // A mandatory date range also sets the outlet, even if the outlet filter itself is optional. The
  // dates are not set here.
  if (field === DATE_RANGE || field === 'outlet') return { outlet };
  const starts: Partial<Record<string, FilterValue>> = {
    outlets: [outlet],
    date: dateText(now),
    month: row(now.getMonth()),
    year: { id: now.getFullYear(), value: String(now.getFullYear()) },
    botype: row(1),
    paymentMethods: [allPayments],
    transactionType: rows(0),
    invtransactionTypes: rows(3),
  };
  const startsFirst = [
    'variable',
    'range',
    'commission',
    'selectPayment',
    'timePeriod',
    'flashYearRange',
    'stockType',
  ];
  // A start of its own comes first, then the list's first row, then ''. An empty start is kept,
  // since `??` passes over only null and undefined.
  return { [field]: starts[field] ?? (startsFirst.includes(field) ? row(0) : '') };
}

/**
 * The mandatory starts must come before the presets: a mandatory `costCalculateWith` starts at ''
 * and only then gets its first row. Checkboxes are passed over, as startOf would give them ''
 * instead of a boolean.
 */
export function applyPresets(form: FilterForm, reportId: string, around: Surroundings): void {
  for (const { field, mandatory, type } of form.filters)
    if (mandatory && type !== 'checkbox') form.set(startOf(field, around));
  for (const { hide = [], first = [], tick } of PRESETS.filter(({ reports }) => reports.includes(reportId))) {
    form.offer(false, ...hide);
    for (const field of first) form.set({ [field]: around.lists[field]?.[0] ?? '' });
    if (tick) form.set({ [tick]: true });
  }
  if (reportId === '283') form.set({ rate: around.defaultRate });
  if (['117', '118'].includes(reportId)) form.offer(around.hidesAbsorbed, 'includeVoidedBySplitorMerge');
}

/** Shows and hides what depends on the field that has just changed. */
export function followChoice(
  form: FilterForm,
  reportId: string,
  field: string,
  lists: Surroundings['lists'],
): void {
  const id = idsOf(form.values, field);
  const isTicked = form.values[field] === true;
  // Offered only while no order type is chosen.
  if (field === 'orderType') form.offer(!id, 'includeNoCharge');
  if (field === 'range') form.offer(id !== '1', 'rangeIn');
  if (field === 'selectPayment' && reportId === '163') form.offer(id !== '2', 'paymentMethods');
  if (field === 'rate' && reportId === '283') form.offer(id !== '0', 'includeNotConfiguredItem');
  if (field === 'showCurrency' && WITH_CURRENCY.includes(reportId)) form.offer(isTicked, 'currency');
  if (field === 'showCostBasedOnBOM' && WITH_RECIPE_COST.includes(reportId)) {
    // Ticking and unticking both return the choice to the first row, so an earlier one does not
    // linger.
    form.set({ costCalculateWith: lists['costCalculateWith']?.[0] ?? '' });
    form.offer(isTicked, 'costCalculateWith');
  }
  // One of the two is offered at any time: categories for '0', storage areas for everything else.
  if (field === 'stockType') {
    form.offer(id === '0', 'invCategories');
    form.offer(id !== '0', 'storageAreas');
  }
  // HOURLY and WEEKLY use the date range, DAILY uses month and year, and any other period the year
  // alone.
  if (field === 'timePeriod') {
    const byDates = id === 'HOURLY' || id === 'WEEKLY';
    form.offer(byDates, DATE_RANGE);
    form.offer(!byDates, 'year');
    form.offer(id === 'DAILY', 'month');
  }
}
