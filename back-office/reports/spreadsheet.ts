/*
 * Builds xlsx files directly, writing the XML parts as text and zipping them. Plain rows and
 * report tables are both brought to lists of values, which `workbook` places in cells such as B3
 * while `cell` keeps numbers, dates and texts apart. The parts refer to each other by path and id,
 * so a change to one name has to be made in each place that refers to it.
 */
import { strToU8, zipSync } from 'fflate';
import { Content } from '../core/files.ts';
import { asList, asText, escapeHtml, type Fields } from '../core/values.ts';
import { isDay, tablesIn } from './page.ts';

const SCHEMAS = 'http://schemas.openxmlformats.org';
const MAIN = `xmlns="${SCHEMAS}/spreadsheetml/2006/main"`;
const RELATION = `${SCHEMAS}/officeDocument/2006/relationships`;
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

const DAY_MS = 86_400_000;
/** Spreadsheets count days from 30 December 1899. */
const DAYS_TO_1970 = 25_569;
/** The second cell style shows a date in the reader's own format. */
const STYLES = `<styleSheet ${MAIN}><fonts><font/></fonts><fills><fill><patternFill/></fill></fills><borders><border/></borders><cellStyleXfs><xf/></cellStyleXfs><cellXfs><xf/><xf numFmtId="14" applyNumberFormat="1"/></cellXfs><cellStyles><cellStyle name="Normal" xfId="0"/></cellStyles></styleSheet>`;

/**
 * Each key serves both as the id and as the end of the relation's type, so it must be a type name
 * of the format. The workbook finds its sheet by the id `worksheet`.
 */
const relations = (targets: Record<string, string>) =>
  `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${Object.entries(targets)
    .map(([type, target]) => `<Relationship Id="${type}" Type="${RELATION}/${type}" Target="${target}"/>`)
    .join('')}</Relationships>`;

/**
 * Keeps only ASCII letters, digits and underscores: 'Day-end report' becomes 'Dayendreport.xlsx'.
 * A name with none of these becomes 'Export'.
 */
export const fileName = (name: string, ending: string): string =>
  `${name.replace(/\W/g, '') || 'Export'}.${ending}`;

/**
 * Column letters have no zero, hence the 1 taken off before the next letter: 25 is Z, 26 is AA and
 * 702 is AAA.
 */
const columnName = (at: number): string =>
  (at >= 26 ? columnName(Math.floor(at / 26) - 1) : '') + String.fromCharCode(65 + (at % 26));

/** Texts are never formulas. */
function cell(value: unknown, place: string): string {
  if (typeof value === 'number') return `<c r="${place}"><v>${value}</v></c>`;
  // 1 January 1970 gives 25569, and noon UTC on the next day 25570.5. Styles count from 0, so
  // index 1 is the date style.
  if (value instanceof Date)
    return `<c r="${place}" s="1"><v>${value.getTime() / DAY_MS + DAYS_TO_1970}</v></c>`;
  // Removes control characters except line breaks and tabs, since XML forbids most of them and one
  // could make the sheet unreadable.
  const text = escapeHtml(asText(value).replace(/[^\P{Cc}\n\t]/gu, ''));
  // An empty text makes no cell. The others keep their columns because each cell states its own
  // place.
  return text && `<c r="${place}" t="inlineStr"><is><t>${text}</t></is></c>`;
}

/** The fields of the first row are its columns. */
export function spreadsheet(name: string, rows: Fields[]): Content {
  const columns = Object.keys(rows[0] ?? {});
  return workbook(name, [columns, ...rows.map((row) => columns.map((column) => row[column]))]);
}

/** A report's tables under one another. */
export function reportSpreadsheet(name: string, data: unknown): Content {
  const rows = tablesIn(data).flatMap(({ title, columns, lines }) => {
    // A bare day is read as UTC, so no time zone can move it.
    const typed = (value: unknown, at: number) =>
      columns[at]?.['format'] === 'date' && isDay(value) ? new Date(value) : value;
    const head = columns.map((column) => column['caption']);
    // The empty row at the end parts a table from the next one.
    return [...(title ? [[title]] : []), head, ...lines.map((line) => asList(line['cells']).map(typed)), []];
  });
  return workbook(name, rows);
}

/** One sheet to download. */
function workbook(name: string, rows: unknown[][]): Content {
  const lines = rows.map(
    (values, row) =>
      `<row r="${row + 1}">${values.map((value, at) => cell(value, columnName(at) + (row + 1))).join('')}</row>`,
  );
  const parts = {
    '[Content_Types].xml': `<Types xmlns="${SCHEMAS}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/xl/workbook.xml" ContentType="${TYPE}.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="${TYPE}.worksheet+xml"/><Override PartName="/xl/styles.xml" ContentType="${TYPE}.styles+xml"/></Types>`,
    '_rels/.rels': relations({ officeDocument: 'xl/workbook.xml' }),
    'xl/workbook.xml': `<workbook ${MAIN} xmlns:r="${RELATION}"><sheets><sheet name="Sheet1" sheetId="1" r:id="worksheet"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relations({ worksheet: 'worksheets/sheet1.xml', styles: 'styles.xml' }),
    'xl/styles.xml': STYLES,
    'xl/worksheets/sheet1.xml': `<worksheet ${MAIN}><sheetFormatPr defaultColWidth="16" defaultRowHeight="15"/><sheetData>${lines.join('')}</sheetData></worksheet>`,
  };
  const zip = zipSync(Object.fromEntries(Object.entries(parts).map(([path, xml]) => [path, strToU8(xml)])));
  return new Content(`${TYPE}.sheet`, Buffer.from(zip), fileName(name, 'xlsx'));
}
