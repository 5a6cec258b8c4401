import type { Numeric } from '../../../core/records/values.ts';
import { toDecimals } from '../../../order/engine/amounts.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import type { DocumentLine } from '../../../services/inventory/engine/records.ts';
import { numberOf, priceText, quantityText } from '../../../services/inventory/engine/values.ts';

/** A small button before a number: percent or amount, plus or minus. */
export interface Sign<Line> {
  label: string;
  text(line: Line): string;
  flip(line: Line): void;
}

/** A price on offer under a cell, such as the last purchase. A tap takes it, and shows where it comes from. */
export interface Hint {
  text: string;
  details: string[];
  apply(): void;
}

/**
 * A cell shows `text`. With `enter` it is typed in, with `pick` it opens something. All run at every check.
 * A column is as wide as its longest text; the first one names the row, and takes the rest.
 */
export interface Column<Line> {
  label: string;
  /** Text columns start at the start and may be cut; numbers are the default. */
  words?: boolean;
  strong?: boolean;
  /** Where there is little room it stands behind the line's arrow. */
  away?: boolean;
  /** Said before the arrow, because the total has it in it. */
  mark?(line: Line): string;
  /** What the figures before it are multiplied by. */
  times?: boolean;
  text(line: Line): string;
  /** When a changed cell is left. `value` is always a number: 0 for nonsense and for an empty `typed`. */
  enter?(line: Line, value: number, typed: string): void;
  /** `enter` runs at every key. */
  atOnce?: boolean;
  /** A figure that was found: typed again, the same one says something new. */
  counted?: boolean;
  pick?(line: Line, tap: Event): unknown;
  /** This line's cell only shows. */
  locked?(line: Line): boolean;
  sign?: Sign<Line>;
  hint?(line: Line): Hint | undefined;
  footer?(): string;
  hidden?(): boolean;
}

export interface LineTable<Line> {
  heading: string;
  /** Removed ones too: the grid leaves them out. */
  lines(): readonly Line[];
  columns: Column<Line>[];
  /** Enter goes along the row: its figures are typed one after the other. Else it goes down the column. */
  typedByRow?: boolean;
  /** The button under the table. */
  add?: {
    label: string;
    run(): Promise<void>;
    /** What must be done first: it stands in the button's place. */
    lacks?(): string | undefined;
  };
  remove?(line: Line): unknown;
  /** This line can't be removed. */
  keeps?(line: Line): boolean;
  /** Tick boxes before the rows. */
  ticks?: {
    has(line: Line): boolean;
    set(line: Line, isTicked: boolean): void;
    offered?(line: Line): boolean;
  };
  /** The pointer has come onto a row, or has left it. */
  pointed?(line?: Line): void;
}

/** A table of whatever lines, for the parts that only place it. */
export type AnyTable = LineTable<Pick<DocumentLine, 'name' | 'isvoid' | 'isNew'>>;

export interface TotalRow extends Pick<Column<void>, 'label' | 'text' | 'enter' | 'sign'> {
  grand?: boolean;
}

/** With the currency's decimals. */
export const money = (value: Numeric | undefined): string => toDecimals(numberOf(value), storedMaster.digits);

/** As few decimals as it has, for a cell that is typed in. */
export const plain = (value: Numeric | undefined): string => String(Number(toDecimals(numberOf(value), 6)));

export const rateText = (rate: Numeric): string => priceText(rate, storedMaster.digits);

/** With its unit. */
export const quantity = (value: Numeric | undefined, line: Pick<DocumentLine, 'dad' | 'unit_name'>): string =>
  `${quantityText(value, line.dad)} ${line.unit_name ?? ''}`;

/** Of a field with this text that stands free. */
export const fieldWidth = (text: string): string => `${text.length + 1.5}ch`;

/** Hands a changed cell to its column, and shows what has become of it. */
export function commit<Line>(
  cell: HTMLInputElement,
  column: Pick<Column<Line>, 'text' | 'enter' | 'counted'>,
  line: Line,
  isTyped = false,
): void {
  if (cell.value === column.text(line) && !(isTyped && column.counted)) return;
  column.enter?.(line, Math.abs(numberOf(cell.value)), cell.value.trim());
  cell.value = column.text(line);
}
