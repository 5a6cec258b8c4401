/*
 * Turns the facts of a source into report tables. `tabulate` takes the layout from the template or
 * from the row's own columns and filters the facts; `tableOf` then bunches facts with equal texts
 * into lines and works out the figures of each bunch. Totals are worked out from the facts again
 * and not from the printed lines, so a figure need not be a plain sum.
 */
import { round4 } from '../../src/order/engine/amounts.ts';
import type { ReportTemplateConfig, TemplateColumn } from '../../src/services/reports/report-records.ts';
import { asText, type Fields } from '../core/values.ts';
import { COLUMNS, type Fact } from './columns.ts';
import type { Period } from './order-facts.ts';
import type { Cell, ReportTable } from './page.ts';

/** One table of a report: the facts of a source, added up by those of its columns that are no figures. */
export interface TableRow {
  title?: string;
  source: (period: Period, args: Fields) => Fact[];
  /** Names from `COLUMNS`; "*name" makes sections of that column's values. */
  columns: string;
  where?: (fact: Fact, args: Fields) => boolean;
  /** In place of the period that was asked for. */
  period?: Period;
  /** By a figure instead of by the other columns. */
  rank?: { by: string; least?: boolean; count?: number };
  /** One line for each figure. */
  turned?: boolean;
}

/** Which of a request's fields narrows which field of the facts that have it. */
// prettier-ignore
const FILTERS: Record<string, string> = {
  outletunkid: 'outletId', outlet: 'outletId', to_outletunkid: 'toOutletId', userid: 'userId', userunkid: 'userId', orderbyuserid: 'userId',
  settlebyuserid: 'takenById', void_user: 'voidedById', terminalunkid: 'terminalId', floorid: 'floorId', order_type: 'typeId',
  ordertype: 'typeId', businesssourceunkid: 'sourceId', seasonmasterunkid: 'sessionId', driverunkid: 'driverId',
  productunkid: 'productId', categoryunkid: 'categoryId', category: 'categoryId', subcategoryunkid: 'subcategoryId',
  subcategory: 'subcategoryId', accountunkid: 'accountId', contractunkid: 'accountId', discountunkid: 'discountId',
  taxunkid: 'taxId', mastertypeunkid: 'methodType', masterunkid: 'methodId', operation: 'operation', vendorunkid: 'vendorId',
  itemmasterunkid: 'itemId', transactiontype: 'movementId', adjtransactionTypes: 'movementId', shiftunkid: 'shiftId',
};
const NO_CHARGE = '5';
/**
 * Numbers inside texts sort by value, so 'Table 2' comes before 'Table 10'.
 */
const naturally = new Intl.Collator('en', { numeric: true }).compare;

function admitted(args: Fields): (fact: Fact) => boolean {
  // One request field holds either areas or categories, and `filter_type` tells which.
  const stockFilter = { filterunkid: args['filter_type'] === 'location' ? 'areaId' : 'categoryId' };
  // Absent, empty and '0' filters fall away and narrow nothing; '3,0,7' leaves 3 and 7.
  const tests = Object.entries({ ...FILTERS, ...stockFilter })
    .map(([name, field]) => ({
      field,
      ids: asText(args[name])
        .split(',')
        .filter((id) => id && id !== '0'),
    }))
    .filter(({ ids }) => ids.length);
  // A request that names order types decides for itself about no-charge orders, so the switch
  // counts only without such a filter.
  const onlyCharged = args['include_no_charge'] === '0' && !tests.some(({ field }) => field === 'typeId');
  // All filters must agree, each through one of its ids. A fact without the field passes, but one
  // whose field is there and empty does not.
  return (fact) =>
    !(onlyCharged && fact['typeId'] === NO_CHARGE) &&
    !(args['ignorestock'] === 'True' && !fact['stock']) &&
    !(args['ignoreZeroBalance'] === 'True' && fact['isSettled']) &&
    tests.every(({ field, ids }) => !(field in fact) || ids.includes(asText(fact[field])));
}

/** The layout that a table has without a template. */
export function ownColumns({ columns }: TableRow): TemplateColumn[] {
  // For '*type total', `type` makes sections and `total` is an ordinary column. Each name must
  // exist in `COLUMNS`, or the destructuring below throws.
  return columns.split(' ').map((entry) => {
    const columnname = entry.replace('*', '');
    const { caption, format, of, noTotal } = COLUMNS[columnname];
    const align = format === 'money' || format === 'number' ? 'Right' : 'Left';
    return {
      columnname,
      caption,
      align,
      width: 0,
      hasgroup: entry !== columnname,
      hastotal: !!of && !noTotal,
    };
  });
}

const isFigure = ({ columnname }: TemplateColumn) => !!COLUMNS[columnname].of;
/**
 * Texts come from the first fact, which can speak for its bunch because bunches are keyed by those
 * texts. A column that is no figure therefore needs at least one fact.
 */
const valueOf = (name: string, facts: Fact[]): Cell => COLUMNS[name].of?.(facts) ?? facts[0][name] ?? '';

function bunches(facts: Fact[], by: TemplateColumn[]): Fact[][] {
  // Without key columns all facts share one key and make a single bunch; without facts there is no
  // bunch at all.
  const keyed = Map.groupBy(facts, (fact) => by.map(({ columnname }) => fact[columnname] ?? '').join(' | '));
  return [...keyed].sort(([a], [b]) => naturally(a, b)).map(([, bunch]) => bunch);
}

function ranked(rows: Fact[][], rank: TableRow['rank']): Fact[][] {
  if (!rank) return rows;
  const figures = new Map(rows.map((row) => [row, Number(valueOf(rank.by, row)) * (rank.least ? 1 : -1)]));
  return rows.sort((a, b) => figures.get(a)! - figures.get(b)!).slice(0, rank.count);
}

function tableOf(facts: Fact[], layout: TemplateColumn[], { title, rank }: Partial<TableRow>): ReportTable {
  const groups = layout.filter((column) => column.hasgroup && !isFigure(column));
  const shown = layout.filter((column) => !groups.includes(column));
  const cells = (columns: TemplateColumn[], row: Fact[]) =>
    columns.map(({ columnname }) => valueOf(columnname, row));
  const totals = (kind: 'subtotal' | 'total', rows: Fact[][]) => {
    const all = rows.flat();
    const label = kind === 'total' ? 'Total' : 'Sum';
    // The label takes the first column, unless that column is itself a figure with a total.
    const cells = shown.map((column, at) =>
      column.hastotal && isFigure(column) ? valueOf(column.columnname, all) : at ? '' : label,
    );
    return all.length && shown.some((column) => column.hastotal) ? [{ kind, cells }] : [];
  };
  const keys = shown.filter((column) => !isFigure(column));
  // Ranking works inside each section, so `count` limits each section and not the whole table.
  // Totals cover only the lines that are left.
  const sections = bunches(facts, groups).map((section) => ranked(bunches(section, keys), rank));
  const lines = sections.flatMap((rows) => {
    // With a single text column, an empty text would leave the line without a name.
    const own = rows.map((row) => ({
      cells: cells(shown, row).map((cell) => (cell === '' && keys.length === 1 ? 'None' : cell)),
    }));
    for (const [at, { columnname }] of shown.entries()) {
      // Starts again for each section and follows the final order of its lines: 100, -40 and 25
      // become 100, 60 and 85. Subtotals are not affected, as they come from the facts.
      let running = 0;
      if (COLUMNS[columnname].runs)
        for (const line of own) line.cells[at] = running = round4(running + Number(line.cells[at]));
    }
    return groups.length
      ? [{ kind: 'group' as const, cells: cells(groups, rows[0]) }, ...own, ...totals('subtotal', rows)]
      : own;
  });
  return {
    title,
    columns: shown.map(({ columnname, caption, align, width }) => ({
      caption,
      align,
      width: Number(width),
      format: COLUMNS[columnname].format,
    })),
    lines: [...lines, ...totals('total', sections.flat())],
  };
}

/** What a template asks to be added up once more, under its table. */
function summaryOf(facts: Fact[], layout: TemplateColumn[]): ReportTable[] {
  const [keys, figures] = ['group', 'total'].map((level) =>
    layout.filter((column) => column.hassummary === level),
  );
  if (!keys.length && !figures.length) return [];
  // A template that names only keys for its summary gets all the figures of its layout.
  const columns = [...keys, ...(figures.length ? figures : layout.filter(isFigure))];
  // Grouping is switched off so that the keys stay visible as columns. Without keys there is just
  // one line, which a total would only repeat.
  return [
    tableOf(
      facts,
      columns.map((column) => ({
        ...column,
        hasgroup: false,
        hastotal: keys.length > 0 && isFigure(column),
      })),
      { title: 'Summary' },
    ),
  ];
}

export function tabulate(
  row: TableRow,
  period: Period,
  args: Fields,
  template?: ReportTemplateConfig,
): ReportTable[] {
  // Unknown names in a template are dropped here, because the code after this reads `COLUMNS`
  // without checking.
  const layout =
    template?.columns.filter(({ columnname }) => Object.hasOwn(COLUMNS, columnname)) ?? ownColumns(row);
  const search = asText(args['searchtext']).trim().toLowerCase();
  // The search looks only at texts in the layout, so a word in a field that the table does not
  // show finds nothing.
  const texts = layout.filter((column) => !isFigure(column));
  const facts = row
    .source(row.period ?? period, args)
    .filter(admitted(args))
    .filter((fact) => row.where?.(fact, args) ?? true)
    .filter(
      (fact) =>
        !search || texts.some(({ columnname }) => asText(fact[columnname]).toLowerCase().includes(search)),
    );
  if (!row.turned) return [tableOf(facts, layout, row), ...summaryOf(facts, layout)];
  // Each column becomes a line, worked out over all the facts at once, and no summary follows.
  const lines = layout.map(({ columnname, caption }) => ({
    cells: [caption, valueOf(columnname, facts)],
    format: COLUMNS[columnname].format,
    kind: columnname === 'total' ? ('subtotal' as const) : undefined,
  }));
  return [{ title: row.title, columns: [{}, { format: 'money' }], lines }];
}
