export type CellValue = string | number | boolean;

/** Cells by column name. Once validated it has `can_import`, and for each field `FIELD_msg`. */
export type ImportRow = Partial<Record<string, CellValue | null>>;

export interface FieldMapping {
  key: string;
  /** The column that fills the field; empty while there is none. */
  value: string;
}

/** Spreadsheet dates have no zone and are read as UTC; some programs store a time a millisecond short. */
function cellOf(cell: unknown): CellValue | undefined {
  if (!(cell instanceof Date)) return (cell ?? undefined) as CellValue | undefined;
  const second = new Date(Math.round(cell.getTime() / 1000) * 1000);
  return second.toISOString().slice(0, 19).replace('T', ' ').replace(' 00:00:00', '');
}

/** The first row names the columns. Columns without a name and rows without a value are dropped. */
export function readRows([first = [], ...lines]: unknown[][]): { header: string[]; rows: ImportRow[] } {
  const columns = first
    .map((cell, at) => ({ name: String(cellOf(cell) ?? ''), at }))
    .filter(({ name }) => name);
  const rows = lines
    .map((line) => Object.fromEntries(columns.map(({ name, at }) => [name, cellOf(line[at])])))
    .filter((row) => Object.values(row).some((cell) => cell !== undefined));
  return { header: [...new Set(columns.map(({ name }) => name))], rows };
}

/** Every field gets what its column held in the file, also where another field bears that column's name. */
export const mapped = (rows: ImportRow[], mappings: FieldMapping[]): ImportRow[] =>
  rows.map((row) => ({ ...row, ...Object.fromEntries(mappings.map(({ key, value }) => [key, row[value]])) }));

export const isBlank = (row: ImportRow, field: string): boolean =>
  field !== '' && String(row[field] ?? '').trim() === '';

/** The figure is the one with which the file was exported, which `column` still says. */
export const isUnchanged = (row: ImportRow, figure: string, column: string): boolean =>
  !isBlank(row, column) && row[column] === row[figure];

export const isRefused = (row: ImportRow): boolean => String(row['can_import']) === '0';
