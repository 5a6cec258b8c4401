import { asFields, asList, asText, parsed } from '../core/values.ts';
import { drawPage, type ReportTable } from './page.ts';

type Captioned = Record<string, string>;

/** A printed document: values under their captions. Empty values of the heading are left out. */
export interface Sheet {
  title: string;
  heading: Captioned;
  lines: Captioned[];
  totals: Captioned;
}

/** The form in which a sheet travels: flat rows, and a template that names their fields. */
export function printData({ title, heading, lines, totals }: Sheet, extra: object = {}): object {
  const mrt = {
    title,
    heading: Object.keys(heading),
    columns: Object.keys(lines[0] ?? {}),
    totals: Object.keys(totals),
  };
  return { data: { data: lines.map((line) => ({ ...extra, ...heading, ...line, ...totals })) }, mrt };
}

export const isSheetTemplate = (template: unknown): boolean =>
  Array.isArray(asFields(parsed(template))['columns']);

/** The page for rows and a template as `printData` made them. */
export function drawSheet(data: unknown, template: unknown): string {
  const mrt = asFields(parsed(template));
  const rows = asList(asFields(parsed(data))['data'] ?? parsed(data)).map(asFields);
  const [first = {}] = rows;
  const fields = (part: string) => asList(mrt[part]).map(asText);
  const pairs = (part: string, align: string): ReportTable => ({
    columns: [{}, { align }],
    lines: fields(part).flatMap((field) => (first[field] ? { cells: [field, asText(first[field])] } : [])),
  });
  const lines: ReportTable = {
    columns: fields('columns').map((caption, at) => ({ caption, align: at ? 'Right' : 'Left' })),
    lines: rows.map((row) => ({ cells: fields('columns').map((field) => asText(row[field])) })),
  };
  const tables = [pairs('heading', 'Left'), lines, pairs('totals', 'Right')];
  return drawPage({ tables }, { title: first['VoucherType'] ?? mrt['title'] });
}
