import { companyDateText, readDate } from '../../src/core/dates/date-forms.ts';
import { roundTo } from '../../src/order/engine/amounts.ts';
import { company } from '../company/tables.ts';
import { asFields, asList, asText, escapeHtml, parsed, type Fields } from '../core/values.ts';

export type Cell = string | number;
/** A `date` is "2026-03-04". The last two are numbers. */
export type Format = 'text' | 'date' | 'money' | 'number';

export interface ReportTable {
  title?: string;
  /** Without any caption it has no head. `width` is the least, in steps of five letters. */
  columns: { caption?: string; format?: Format; align?: string; width?: number }[];
  /** A line may have its own `format` for its figures. */
  lines: { cells: Cell[]; kind?: 'group' | 'subtotal' | 'total'; format?: Format }[];
}

/** What travels to a terminal as a report's data, and comes back to be drawn or exported. */
export interface ReportData {
  tables: ReportTable[];
  landscape?: boolean;
}

/** What stands around the tables. */
export interface Frame {
  title: unknown;
  /** A terminal's header record and number formats, as they came. */
  header?: unknown;
  formats?: unknown;
}

const STYLE = `body { max-width: 1200px; margin: 0 auto; padding: 16px; font: 14px/1.4 system-ui, sans-serif; color: #111; background: #fff; font-variant-numeric: tabular-nums }
body.narrow { max-width: 680px } h1 { margin: 0; font-size: 22px } h2 { margin: 20px 0 0; font-size: 16px } p { margin: 4px 0 }
table { width: 100%; margin: 8px 0 16px; border-collapse: collapse }
th, td { padding: 5px 8px; text-align: start; vertical-align: top; border-bottom: 1px solid #ddd }
tr > :first-child { padding-inline-start: 0 } tr > :last-child { padding-inline-end: 0 }
thead th { position: sticky; top: 0; background: #fff; box-shadow: inset 0 -2px #111; vertical-align: bottom }
td.short { white-space: nowrap } .narrow td { overflow-wrap: anywhere }
.Right { text-align: end } .Center { text-align: center } .group td { padding-top: 14px }
.group, .subtotal, .total { font-weight: 700 } .total td { border-top: 2px solid #111; border-bottom: 0 } footer { font-size: 12px }`;

export const isReportData = (data: unknown): boolean => Array.isArray(asFields(parsed(data))['tables']);

/** The tables of report data that has been outside: nothing is known about what is in them. */
export function tablesIn(data: unknown) {
  return asList(asFields(parsed(data))['tables'])
    .map(asFields)
    .map((table) => ({
      title: asText(table['title']),
      columns: asList(table['columns']).map(asFields),
      lines: asList(table['lines']).map(asFields),
    }));
}

function written(cell: unknown, format: unknown, formats: Fields): string {
  if (format === 'date' && isDay(cell)) return companyDateText(readDate(cell), company().DisDateFormat);
  if (typeof cell !== 'number') return asText(cell);
  const symbol = (name: string) => asText(formats[name] ?? asFields(company())[name]);
  const digits = Math.min(Math.abs(Number(symbol('cur_digitsafterdecimal'))) || 0, 4);
  const plain = format === 'money' ? roundTo(cell, digits).toFixed(digits) : String(roundTo(cell, 4));
  const [whole, fraction] = plain.split('.');
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, () => symbol('digitGroupingSymbol'));
  return fraction ? grouped + (symbol('decimalSymbol') || '.') + fraction : grouped;
}

export const isDay = (cell: unknown): cell is string =>
  typeof cell === 'string' && /^\d{4}-\d\d-\d\d$/.test(cell);

const safe = (value: unknown) => escapeHtml(asText(value));
const tag = (name: string, value: unknown) => (value ? `<${name}>${safe(value)}</${name}>` : '');

/** Figures, dates, codes and short names stay on one line. */
const cellOf = (shown: string, side: string) =>
  `<td class="${side}${shown.length <= 16 ? ' short' : ''}">${safe(shown)}</td>`;

function drawTable({ title, columns, lines }: ReturnType<typeof tablesIn>[number], formats: Fields): string {
  const classes = columns.map(({ format, align }) => {
    const side = align ?? (format === 'money' || format === 'number' ? 'Right' : 'Left');
    return safe(side);
  });
  const heads = columns.map(
    ({ caption, width }, at) =>
      `<th class="${classes[at]}" style="min-width: ${Number(width ?? 0) * 5}ch">${safe(caption)}</th>`,
  );
  const rows = lines.map(({ cells, kind, format }) => {
    const values = asList(cells);
    const drawn =
      kind === 'group'
        ? [
            `<td colspan="${columns.length}">${values.map((cell) => safe(written(cell, 'date', formats))).join(', ')}</td>`,
          ]
        : columns.map((column, at) =>
            cellOf(written(values[at], format ?? column['format'], formats), classes[at]),
          );
    return `<tr class="${safe(kind)}">${drawn.join('')}</tr>`;
  });
  const head = columns.some(({ caption }) => caption) ? `<thead><tr>${heads.join('')}</tr></thead>` : '';
  const none = head && !rows.length ? '<p>Nothing was found.</p>' : '';
  return `${tag('h2', title)}<table>${head}<tbody>${rows.join('')}</tbody></table>${none}`;
}

/** The one renderer: for the viewer, a terminal's screen, its printer, and mails. Every value is escaped. */
export function drawPage(data: unknown, { title, header, formats }: Frame): string {
  const { comName, fData, printBy } = asFields(parsed(header));
  const tables = tablesIn(data);
  const paper = asFields(parsed(data))['landscape'] ? '@page { size: landscape }' : '';
  const isNarrow = tables.every(({ columns }) => columns.length <= 5);
  return `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
${tag('title', title)}<style>${STYLE}${paper}</style><body class="${isNarrow ? 'narrow' : ''}">
${tag('p', comName)}${tag('h1', title)}${tag('p', fData)}
${tables.map((table) => drawTable(table, asFields(parsed(formats)))).join('')}${tag('footer', printBy)}</body></html>`;
}
