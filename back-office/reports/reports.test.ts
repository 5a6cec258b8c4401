/*
 * Checks the reports from end to end through a test terminal: requests are mostly built by the
 * application's own request code, and the tables that come back are compared with the order list,
 * with other reports or with themselves. Before each test the auditor logs in and the list of
 * reports is fetched again, because `run` finds a report's path in it.
 */
import type {
  FilterValues,
  ReportDefinition,
  ReportGroup,
} from '../../src/services/reports/report-records.ts';
import { REPORT_REQUESTS } from '../../src/services/reports/report-requests.ts';
import { EXPORT_REQUESTS } from '../../src/services/reports/export-requests.ts';
import { bodyOf } from '../../src/services/reports/request-rules.ts';
import { addDays, dateText } from '../core/clock.ts';
import { terminalForTests } from '../core/test-terminal.ts';
import type { Fields } from '../core/values.ts';
import type { OrderRow } from '../orders/lists.ts';
import type { Folio } from '../orders/tables.ts';
import type { ReportData, ReportTable } from './page.ts';

const terminal = terminalForTests();
/**
 * Counts backwards: `day(0)` is today and `day(3)` is three days ago.
 */
const day = (back: number) => dateText(addDays(-back));
const row = (id: string | number) => ({ id, value: '' });
let reports: ReportDefinition[];
let kitchen: string;

beforeEach(async () => {
  await terminal.login('auditor');
  const { data } = await terminal.call<{ data: string }>('report/getMasterReportList');
  reports = (JSON.parse(data) as ReportGroup[]).flatMap(({ list }) => list);
  // Takes the outlet of the first folio listed as running. Without one the destructuring throws,
  // and the test fails before it starts.
  [{ outlet: kitchen }] = await terminal.demo<Folio[]>('table/folio?state=running');
});

/** With the body that the application builds. */
function run(id: string, values: FilterValues, template = '0') {
  // The exports are asked only for an id that has no report request. An id that neither knows
  // throws here.
  const { body } = REPORT_REQUESTS.get(id) ?? EXPORT_REQUESTS[id]!;
  const sent = bodyOf(body, {
    values,
    template,
    company: {},
    now: new Date(),
    text: () => '',
    showDate: String,
  });
  const { api } = reports.find(({ privilege }) => privilege === id)!;
  return terminal.call<{ report_data: ReportData } & Fields>(api, sent);
}

/**
 * Reads the last line, which is where `tabulate` puts the total. A table without lines counts as
 * 0, and so does a caption that no column bears.
 */
const totalOf = ({ columns, lines }: ReportTable, caption: string) =>
  Number(lines.at(-1)?.cells[columns.findIndex((column) => column.caption === caption)] ?? 0);

it('answers every report of its catalogue, with filters that it defines', async () => {
  const { data } = await terminal.call<{ data: string }>('report/reportGroupFieldsList');
  const defined = (JSON.parse(data) as Fields[]).map(({ field }) => field);
  // One set of values serves all the reports, so it holds each way of asking for a time: a range,
  // a day, a month and a year.
  const values = { startDate: day(3), endDate: day(0), date: day(1), month: row('1'), year: row(2026) };
  for (const { privilege, mandatory_filter = [], filter = [] } of reports) {
    // The list may define more fields than a report uses; the check fails only when a report names
    // a filter that the list lacks.
    expect(defined).toEqual(expect.arrayContaining([...mandatory_filter, ...filter]));
    // These two end in a file and in the accounting system.
    if (privilege === '167' || privilege === '353') continue;
    // The id is compared along with the result, so a failure tells which report it was. A reply
    // without `report_data` gives false here instead of throwing.
    expect([privilege, (await run(privilege, values)).report_data?.tables[0].columns.length > 0]).toEqual([
      privilege,
      true,
    ]);
  }
});

it.each([0, 1, 5])('agrees with the order summary and with itself, %i days back', async (back) => {
  const date = day(back);
  // The same day and outlet are given in several forms, as a range and a date, as one outlet and a
  // list, so that the reports below cover the same orders. No-charge orders are included because
  // the sums over the order list do not leave them out.
  const values = {
    startDate: date,
    endDate: date,
    date,
    outlet: row(kitchen),
    outlets: [row(kitchen)],
    includeNoCharge: true,
  };
  const table = async (id: string, at = 0) => (await run(id, values)).report_data.tables[at];
  const { list } = await terminal.call<{ list: OrderRow[] }>('order/list', {
    date,
    outletunkid: kitchen,
    selectall: 1,
  });
  const sold = list.filter((order) => ['running', 'settled'].includes(order.order_status));
  const sum = (field: 'total' | 'due') => sold.reduce((total, order) => total + Number(order[field]), 0);

  const orders = await table('17');
  const [net, discount, tax, charges, tips, roundoff, total, paid] = [
    'Subtotal',
    'Discount',
    'Tax',
    'Extra charges',
    'Tips',
    'Round-off',
    'Total',
    'Paid',
  ].map((caption) => totalOf(orders, caption));
  // The first value keeps the test from passing on a day without orders. One line is taken off for
  // the total: three orders make four lines.
  expect([sold.length > 0, orders.lines.length - 1]).toEqual([true, sold.length]);
  // Each pair reaches one amount by two ways. The third rebuilds the total from its parts: net
  // 100, discount 10, tax 4.5, charges 5, tips 0 and round-off 0.5 give 100.
  const pairs = [
    [total, sum('total')],
    [paid, sum('total') - sum('due')],
    [total, net - discount + tax + charges + tips + roundoff],
    [total, totalOf(await table('107'), 'Total')],
    [total, totalOf(await table('174', 2), 'Total')],
    [net, totalOf(await table('174', 1), 'Subtotal')],
    [tax, totalOf(await table('111'), 'Tax')],
    [discount, totalOf(await table('110'), 'Discount')],
    [paid, totalOf(await table('328'), 'Amount')],
  ];
  // Comparing whole lists shows all differing pairs in one failure. `closeTo` with 2 digits allows
  // a difference below 0.005, which covers the rounding of fractions.
  expect(pairs.map(([, other]) => other)).toEqual(pairs.map(([one]) => expect.closeTo(one, 2) as number));
});

it('shows on an account statement what was owed after each movement', async () => {
  const [{ columns, lines }] = (await run('112', { startDate: day(3), endDate: day(0) })).report_data.tables;
  const [debit, credit, balance] = ['Debit', 'Credit', 'Balance'].map((caption) =>
    columns.findIndex((column) => column.caption === caption),
  );
  const figure = (at: number, column: number) => Number(lines[at].cells[column]);
  // Keeps the lines that have a movement directly above them. Headings and totals bear a `kind`
  // and drop out, and so does the first movement after one, which has no earlier balance to start
  // from: of group, a, b, c, subtotal, only b and c stay. The first line must bear a `kind`, or
  // the line before it would be read.
  const later = lines.flatMap(({ kind }, at) => (kind || lines[at - 1].kind ? [] : at));
  // Without this, an empty list would agree with itself below.
  expect(later.length).toBeGreaterThan(3);
  // The balance above, plus debit, less credit: 250 with a debit of 100 and a credit of 40 gives
  // 310.
  expect(later.map((at) => figure(at, balance))).toEqual(
    later.map(
      (at) => expect.closeTo(figure(at - 1, balance) + figure(at, debit) - figure(at, credit), 2) as number,
    ),
  );
});

it("applies a template's columns, groups and totals", async () => {
  // Covers a text that makes groups, a text that keys the summary, a figure with a total, and a
  // name that plain objects inherit but no report column has. A lookup that accepted inherited
  // names would let the last one through.
  const columns = [
    { columnname: 'type', caption: 'Kind', hasgroup: true },
    { columnname: 'user', caption: 'Who', hassummary: 'group' },
    { columnname: 'total', caption: 'Takings', hastotal: true },
    { columnname: 'constructor', caption: 'No column' },
  ];
  const saved = await terminal.call<{ templateunkid: string }>('report/save', {
    action: 'ADD',
    privilegeunkid: '17',
    reportconfig: JSON.stringify({ columns }),
  });
  const values = { startDate: day(1), endDate: day(1) };
  const [table, summary] = (await run('17', values, saved.templateunkid)).report_data.tables;
  const total = totalOf((await run('17', values)).report_data.tables[0], 'Total');
  // The grouping column leaves the table, as its values become lines of their own, and the unknown
  // column is dropped.
  expect(table.columns.map(({ caption }) => caption)).toEqual(['Who', 'Takings']);
  expect(table.lines).toContainEqual({ kind: 'group', cells: ['Dine In'] });
  expect([totalOf(table, 'Takings'), totalOf(summary, 'Takings')]).toEqual([total, total]);
});

it('shows no report without the right, nor of a foreign outlet', async () => {
  const [store] = await terminal.demo('table/outlet?outlettype=STORE');
  const values = { startDate: day(1), endDate: day(1) };
  expect(await run('17', { ...values, outlet: row(String(store['outletunkid'])) })).toMatchObject({
    status: 'error',
  });
  // The reports were listed for the auditor, so `run` still finds the path and the refusal comes
  // from the call itself.
  await terminal.login('waiter');
  expect(await run('17', values)).toMatchObject({ statusCode: 403 });
});

it('draws nothing that it is sent as markup', async () => {
  // Able to close an attribute as well as open a tag, this text goes into captions, cells and also
  // the fields for alignment, width and number format.
  const evil = '"><img src=x>';
  const table = {
    title: evil,
    columns: [{ caption: evil, align: evil, format: evil, width: evil }, {}],
    lines: [
      { cells: [evil, 1234.5], kind: evil },
      { kind: 'group', cells: [evil] },
    ],
  };
  const { response } = await terminal.post<{ response: string }>('servicecontroller/getHtmlData', {
    reportData: JSON.stringify({ tables: [table] }),
    reportName: evil,
    commonFilter: { fData: evil, comName: evil, printBy: evil },
    textFormats: JSON.stringify({ decimalSymbol: evil, digitGroupingSymbol: evil }),
  });
  // The text must still appear in escaped form; otherwise an empty page would pass too.
  expect(response).toContain('img src=x');
  expect(response).not.toContain('<img');
});
