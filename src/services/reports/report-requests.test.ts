/*
 * Checks what the report and export tables send, how they describe the chosen filters and how they
 * change layout and labels. The first test feeds each body with filters that hold their own names,
 * writes down where each field came from and compares that with a fixture file. The tables of
 * cases after it cover what such names cannot show, such as defaults, unreadable numbers and
 * calculated dates.
 */
import { readFileSync } from 'node:fs';
import { EXPORT_REQUESTS } from './export-requests.ts';
import type { FilterValues } from './report-records.ts';
import { REPORT_REQUESTS } from './report-requests.ts';
import { type Body, bodyOf, descriptionOf, type Run } from './request-rules.ts';

/**
 * Without a caption the id serves as one, so row(2024) has the value '2024'.
 */
const row = (id: string | number, value = `${id}`) => ({ id, value });
/**
 * The financial year starts on 1 April here, which the dates expected for report 116 depend on.
 * `more` is spread last and can replace any of these parts.
 */
const run = (values: FilterValues, more: Partial<Run> = {}): Run => ({
  values,
  company: { companyid: 'company', companyname: 'company.value', financialMonth: 4, financialDate: 1 },
  now: new Date(),
  // Gives the part after the first dot, so 'group.lbl1' becomes 'lbl1' and the expected texts need
  // no language pack.
  text: (key) => key.split('.')[1],
  showDate: (day) => day,
  ...more,
});

/**
 * Each gets a caption that differs from its id, so the outcome shows whether a field sends the id
 * or the name.
 */
const SINGLE =
  `outlet toOutlet user void_user settleBy orderBy terminal floor category subcategory menuItem businessSource orderType
  variable range commission month year flashYearRange noChargeAccount paymentMethod paymentType selectPayment discountName taxList
  currency botype accountType driver timePeriod vendor invItem invType costCalculateWith operation auditPaymentType
  auditPaymentMethod stockType rate adjtransactionTypes`.split(/\s+/);
/**
 * Each gets a second, blank row, so joined values end in a comma and can be told from a single
 * choice.
 */
const MULTI =
  `outlets toOutlets sessions shifts accounts invCategories storageAreas menuItemCategories menuItemSubCategories
  menuSubGroups paymentMethods taxGroups invtransactionTypes`.split(/\s+/);
/**
 * Not part of `NAMED`, so they all start unticked, and `sourcesOf` ticks them one at a time.
 */
const BOXES =
  `tax charge discount payment includeNoCharge includeNotConfiguredItem includeVoidedBySplitorMerge includeCategory
  includeSubCategory includeMenuitem includeOrdertype include_businessource include_usersales include_waitersales
  includecityledger excludeRoomPosting ignoreZeroStock ignoreZeroBalance showCurrency showTaxableValueOfSales showStockOnHand
  modifier_along_with_item downloadDataOnly suppressColumn`.split(/\s+/);

/** Every filter holds its own name, so that a body shows where each field comes from. */
const NAMED: FilterValues = {
  ...Object.fromEntries(SINGLE.map((name) => [name, row(name, `${name}.value`)])),
  ...Object.fromEntries(MULTI.map((name) => [name, [row(name, `${name}.value`), row('')]])),
  startDate: 'startDate',
  endDate: 'endDate',
  date: '2024-03-03',
  search: 'search',
  rangeIn: '7',
};

/** "name," is a multi choice, "box?1:0" a tick box, "#7" a number. */
function sourcesOf(body: Body): string {
  // Stands in for a date with a fixed text, so the outcome does not depend on the clock.
  const now = { toLocaleString: () => 'now' } as Date;
  const sent = (box = '') =>
    bodyOf(
      body,
      run({ ...NAMED, [box]: true }, { template: 'template', setting: 'setting', language: 'language', now }),
    );
  const shown = (value: unknown) => (typeof value === 'number' ? `#${value}` : String(value));
  const fields = Object.entries(sent()).map(([field, value]) => {
    // Builds the body again with each box ticked until one changes this field. If
    // `include_no_charge` is '0' and becomes '1' with `includeNoCharge`, the result reads
    // include_no_charge=includeNoCharge?1:0.
    const box = BOXES.find((name) => sent(name)[field] !== value);
    const source = box ? `${box}?${shown(sent(box)[field])}:${shown(value)}` : shown(value);
    // Shortened to the bare name when the field and its source are called the same.
    return source === field ? field : `${field}=${source}`;
  });
  return fields.join(' ');
}

it('sends, for every report and export, the fields that the back office expects, in their order', () => {
  const expected = readFileSync(new URL('report-requests.fixture.txt', import.meta.url), 'utf8')
    .trim()
    .split('\n');
  const reports = [...REPORT_REQUESTS].map(([id, { body }]) => `${id}: ${sourcesOf(body)}`);
  const exports = Object.entries(EXPORT_REQUESTS).map(
    ([id, request]) => `${id} ${request?.road}: ${sourcesOf(request!.body)}`,
  );
  // Both sides are sorted, so the sequence of lines in the fixture is free, but within a line the
  // sequence of the fields counts.
  expect([...reports, ...exports].sort()).toEqual(expected.sort());
});

const request = (id: string) => REPORT_REQUESTS.get(id)!;
const RANGE = { startDate: '2024-03-01', endDate: '2024-03-02' };

// Each case gives the report id, the filters, changes to the run and the fields expected. Report
// 108 falls back to a range of 5 and report 350 to 10; for report 235 the stock type decides
// whether the chosen storage areas are sent, as '3,7', or not.
it.each<[string, FilterValues, Partial<Run>, object]>([
  [
    '101',
    { outlet: '', sessions: '' },
    {},
    { searchtext: undefined, templateunkid: undefined, outletunkid: '', seasonmasterunkid: '' },
  ],
  ['108', {}, {}, { rangein: 5 }],
  ['108', { rangeIn: 'many' }, {}, { rangein: null }],
  ['350', { rangeIn: '' }, {}, { rangein: 10 }],
  [
    '114',
    { month: row('1', 'January'), year: row(2024) },
    {},
    { startDate: '', month: 'January', year: 2024 },
  ],
  ['116', { date: '2024-04-01' }, {}, { ytdYearOne: '2024-04-01' }],
  ['117', {}, { setting: 0 }, { include_voided_by_splitormerge: '0' }],
  [
    '235',
    { stockType: row('1'), storageAreas: [row(3), row(7)] },
    {},
    { filterunkid: '3,7', filter_type: 'location' },
  ],
  ['235', { stockType: row('0') }, {}, { filterunkid: '', filter_type: 'category' }],
])('report %s with %j', (id, values, more, fields) => {
  // The round trip through JSON shows the body as it would travel: a number that could not be read
  // turns into null, as with 'many' for report 108, and undefined fields disappear.
  const sent = JSON.parse(JSON.stringify(bodyOf(request(id).body, run(values, more)))) as Record<
    string,
    unknown
  >;
  // Compares just the fields that the case names, so the rest of the body may change without
  // touching these cases.
  expect(Object.fromEntries(Object.keys(fields).map((field) => [field, sent[field]]))).toEqual(fields);
});

// Filters without a real choice leave no trace: in report 102 the empty user and the terminal with
// id 0 are missing from the text, while two outlets are joined as 'A,B'.
it.each<[string, FilterValues, string]>([
  [
    '102',
    { ...RANGE, outlets: [row(1, 'A'), row(2, 'B')], user: '', terminal: row(0, 'none'), search: 'tea' },
    'lbl1: 2024-03-01 lbl2 2024-03-02; lbl3: A,B; lbl32: tea',
  ],
  ['17', { ...RANGE, includeNoCharge: true }, 'lbl1: 2024-03-01 lbl2 2024-03-02; lbl63: lbl_all'],
  [
    '114',
    { timePeriod: row('DAILY'), month: row('1', 'January'), year: row(2024) },
    'Month: January; Year: 2024; lbl58: DAILY',
  ],
  ['356', {}, ''],
])('describes the filters of report %s', (id, values, description) => {
  expect(descriptionOf(request(id).says, run(values))).toBe(description);
});

// For 2024-02-29 the month starts on 2024-02-01, and the financial year on 2023-04-01, because
// February comes before April. One year earlier there is no 29 February, so the day rolls over to
// 2023-03-01, still with 2022-04-01 as the start of its year.
it.each<[string, FilterValues, object]>([
  [
    '116',
    { date: '2024-02-29', flashYearRange: row('two') },
    {
      mrt: 'ManagerFlashReportYearTwo.mrt',
      languageJson: {
        ptdYearOne: '2024-02-01',
        ytdYearOne: '2023-04-01',
        dateYearTwo: '2023-03-01',
        ytdYearTwo: '2022-04-01',
      },
    },
  ],
  ['331', { showCurrency: true }, { mrt: 'SettlementDetailReportWithSign.mrt' }],
  [
    '330',
    { selectPayment: row('2') },
    { mrt: 'PaymentSummaryReport1.mrt', languageJson: { own: 'x', payment: '2' } },
  ],
  ['235', { showStockOnHand: true }, { languageJson: { book_stock: 'physicalstock.lbl_bookstock' } }],
])('changes layout and labels of report %s', (id, values, info) => {
  // Partial matching lets a case list just the labels it is about. The label `own` is passed in so
  // that report 330 can prove that given labels survive next to the added one.
  expect(request(id).info?.(run(values), { api: '', mrt: '', languageJson: { own: 'x' } })).toMatchObject(
    info,
  );
});
