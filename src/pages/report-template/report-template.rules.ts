/*
 * Converts template columns between the report's definitions, the rows edited in the dialog and
 * the form that is saved. Rows have members of their own, such as `data` and two summary flags.
 * Conversions copy through `columnOf`, which keeps only what it names, so a new column member has
 * to be added there or it is lost.
 */
import type { Numeric } from '../../core/records/values.ts';
import {
  ColumnBit,
  type ColumnChoice,
  type ReportColumnDefinition,
  type TemplateColumn,
  type TemplateColumnRow,
} from '../../services/reports/report-records.ts';

/**
 * With bits '6', bit 2 is found and bit 1 is not. Undefined counts as no bits.
 */
export const hasBit = (bits: Numeric | undefined, bit: number): boolean => (Number(bits) & bit) === bit;

/** The members stand in the order in which they are saved. */
function columnOf({
  align,
  caption,
  columnname,
  hasgroup,
  hastotal,
  width,
  text_format,
  columnvalue,
  formula,
}: TemplateColumn): TemplateColumn {
  return {
    align,
    caption,
    columnname,
    hasgroup,
    hastotal,
    width,
    text_format,
    columnvalue,
    formula: formula || undefined,
  };
}

/**
 * `column_type` says what a column can have, `default_value` what it starts with; a column must be
 * shown in both to be in a new template.
 */
export const newRows = (definitions: ReportColumnDefinition[]): TemplateColumnRow[] =>
  definitions
    .filter(
      (column) =>
        hasBit(column.column_type, ColumnBit.shown) && hasBit(column.default_value, ColumnBit.shown),
    )
    .map((column) => ({
      ...columnOf(column),
      data: column.caption,
      hasgroup: hasBit(column.default_value, ColumnBit.group),
      hastotal: hasBit(column.default_value, ColumnBit.total),
    }));

/** A column that the report no longer has goes by its own caption. */
export const savedRows = (
  columns: TemplateColumn[],
  definitions: ReportColumnDefinition[],
): TemplateColumnRow[] =>
  columns.map((column) => ({
    ...columnOf(column),
    data: (definitions.find(({ columnname }) => columnname === column.columnname) ?? column).caption,
    hassummary_group: column.hassummary === 'group',
    hassummary_total: column.hassummary === 'total',
  }));

/** The present rows, ticked and as edited; then the report's other columns. */
export function columnChoices(
  rows: TemplateColumnRow[],
  definitions: ReportColumnDefinition[],
): ColumnChoice[] {
  const others = definitions
    .filter((column) => !rows.some(({ columnname }) => columnname === column.columnname))
    .map((column) => ({ ...columnOf(column), data: column.caption }));
  // The present rows come first, so the position tells them apart: with three rows, indexes 0 to 2
  // are ticked.
  return [...rows, ...others].map((row, at) => ({
    id: row.columnname,
    value: row.data,
    selected: at < rows.length,
    row,
  }));
}

/**
 * Folds the two flags back into one value; if both are set, total wins.
 */
export const savedColumns = (rows: TemplateColumnRow[]): TemplateColumn[] =>
  rows.map((row) => ({
    ...columnOf(row),
    hassummary: row.hassummary_total ? 'total' : row.hassummary_group ? 'group' : undefined,
  }));
