// Templates written in code: the one that a test print uses, and the means to write others.
import type { Cell, CellStyle, Layout, PrintTemplate, Row, Section, SectionName } from './template.ts';

/**
 * Shorthand that row() expands into a full cell. The width is a number here and becomes text in
 * the style; a style in the last part wins over the other styles.
 */
export type CellPlan = [
  value: string,
  width: number,
  align: 'left' | 'center' | 'right',
  more?: Partial<Cell>,
];

/**
 * Their order matters just for sections that the caller of layoutText leaves out.
 */
const SECTIONS: SectionName[] = [
  'HEADER',
  'DETAILHEADER',
  'GROUPHEADER',
  'ITEMDETAIL',
  'MODIFIERITEMDETAIL',
  'GROUPFOOTER',
  'EXTRACHARGE',
  'DETAILFOOTER',
  'DISCOUNTDETAIL',
  'TAXDETAIL',
  'PAYMENTDETAIL',
  'FOOTER',
];
/**
 * The weakest style: whatever a row or a cell sets replaces it.
 */
const PLAIN = { color: '#000000', font: 'Tahoma', fontSize: '6', fontStyle: 'normal', fontWeight: 'normal' };

/**
 * One object shared by many layouts, so it must not be changed in place.
 */
export const LINE: Row = { name: 'Line', columns: [{ value: '<hr>' }] };

/** A single text is one centred cell. */
export function row(cells: string | CellPlan[], style: CellStyle = {}, more: Partial<Row> = {}): Row {
  const plans: CellPlan[] = typeof cells === 'string' ? [[cells, 100, 'center']] : cells;
  // Later spreads win: the plain style, then the plan's align and width, then the row's style,
  // then the cell's own. A width in the row's style would therefore override the width of its
  // cells. The merged style comes after the cell's other fields, or the cell's partial style would
  // replace it.
  const columns = plans.map(([value, width, align, own]) => ({
    value,
    ...own,
    style: { ...PLAIN, align, width: String(width), ...style, ...own?.style },
  }));
  return { name: plans.length === 1 ? '1 Column' : `${plans.length} Columns`, columns, ...more };
}

/** The sections in the order given, then the others without rows. */
export function layoutText(sections: Partial<Record<SectionName, Row[] | Section>>): string {
  const layout: Layout = {};
  // A Set keeps the first place of a name, so FOOTER and HEADER given in that order stay first and
  // DETAILHEADER follows them.
  for (const name of new Set([...(Object.keys(sections) as SectionName[]), ...SECTIONS])) {
    const section = sections[name] ?? [];
    // Bare rows get a section around them; a whole section is taken as it is, with its own
    // settings.
    layout[name] = Array.isArray(section) ? { bifarcationtype: '', rows: section } : section;
  }
  return JSON.stringify(layout);
}

const pair = (left: string, right: string, width = 50) =>
  row([
    [left, width, 'left'],
    [right, 50, 'right'],
  ]);
/**
 * The widths add up to 100. The defaults are tags for dish rows; the heading passes plain words in
 * their place.
 */
const item = (name: string, quantity = '{qty}', amount = '{finalamount}') =>
  row([
    [name, 70, 'left'],
    [quantity, 5, 'center'],
    [amount, 25, 'right'],
  ]);
const preparedBy = row([['Prepared By : {preparedby}', 100, 'left']]);

/**
 * Sections not named here, such as TAXDETAIL, are still in the layout but have no rows, so taxes
 * show up just as a total.
 */
export const DEFAULT_RECEIPT: PrintTemplate = {
  template_name: 'Default Receipt',
  type: 'RECEIPT',
  printingcounter: '1',
  groupitemby: '0',
  settings: { paddingleft: 0, paddingright: 0, condensed_printing: 0, groupingon: 'ALTOGETHER' },
  jsondata: layoutText({
    HEADER: [
      row('{companyname}', { fontSize: '10', fontWeight: 'bold' }),
      pair('Receipt # : {receiptno}', 'Date : {date}'),
      pair('Table # : {tablename}', 'Time : {time}'),
      pair('Guest : {guestname}', 'Waiter : {waitername}', 60),
    ],
    DETAILHEADER: [LINE, item('Item', 'Qty', 'Amount'), LINE],
    ITEMDETAIL: [item('{itemname}')],
    MODIFIERITEMDETAIL: [item('- {itemname}')],
    DETAILFOOTER: [
      LINE,
      ...[
        'Bill Amount : {billamount}',
        'Total Tax : {totaltax}',
        'Total Discount : {totaldiscount}',
        'Total : {finalbillamount}',
        'Paid : {totalpaid}',
        'Due : {due}',
      ].map((text) => row([[text, 100, 'right']])),
    ],
    FOOTER: [LINE, row('Thank you'), preparedBy, preparedBy],
  }),
};
