// The cells of a row as lines of a text printer. Nothing is cut: what is too long goes on below.
import type { PrintFormatHelper } from './format-helper.ts';
import { sumOf } from './print-records.ts';

export interface TextCell {
  text: string;
  /** In percent of the line. */
  width: number;
  align?: string;
}

/** Prints as a blank, but no line ends there: "$ 12.50" is one word. */
export const HELD_BLANK = '\u00a0';
/** Between a cell and the next one. That of the last stands beyond the paper. */
const GAP = 1;

/** Cells whose words don't fit side by side stand below one another. Only a word longer than the line is broken. */
export function linesOfCells(cells: TextCell[], maxChar: number, format: PrintFormatHelper): string[] {
  const room = maxChar + GAP;
  const needOf = ({ text }: TextCell) => {
    const longest = Math.max(...text.split(' ').map((word) => word.length));
    return longest && Math.min(longest + GAP, room);
  };
  const rows: TextCell[][] = [[]];
  for (const cell of cells) {
    const row = rows[rows.length - 1];
    if (sumOf([...row, cell], needOf) <= room) row.push(cell);
    else rows.push([cell]);
  }
  return rows.flatMap((row) => {
    const widths = widthsOf(row, row.map(needOf), room);
    const columns = row.map((cell, index) => (needOf(cell) ? wrapped(cell.text, widths[index] - GAP) : ['']));
    const height = Math.max(...columns.map((lines) => lines.length));
    return Array.from({ length: height }, (_, at) =>
      columns
        .map((lines, index) => {
          const align = row[index].align || 'left';
          return format.paddingString(lines[at] ?? '', widths[index] - GAP, align).padEnd(widths[index]);
        })
        .join('')
        .slice(0, maxChar)
        .replaceAll(HELD_BLANK, ' '),
    );
  });
}

/** As the template has them, but a cell with too little takes from the one that has most to spare. */
function widthsOf(cells: TextCell[], needs: number[], room: number): number[] {
  const widths = cells.map(({ width }) => Math.floor((width * (room - GAP)) / 100) || 0);
  widths[widths.length - 1] += room - sumOf(widths, (width) => width);
  for (const index of widths.keys()) {
    while (widths[index] < needs[index]) {
      const spare = widths.map((width, at) => width - needs[at]);
      widths[spare.indexOf(Math.max(...spare))]--;
      widths[index]++;
    }
  }
  return widths;
}

function wrapped(text: string, width: number): string[] {
  if (text.length <= width) return [text];
  const lines = text.matchAll(new RegExp(`(.{1,${width}})(?: +|$)|.{${width}}`, 'gs'));
  return Array.from(lines, ([whole, line = whole]) => line);
}
