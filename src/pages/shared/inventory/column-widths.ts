import type { Column } from './grid.ts';

// In pixels, as the style sheet has them.
const CELL = 8;
const FIELD = 16;
const SIGN = 28;
const ARROW = 20;

// In digits.
const NAME = 14;
const LONGEST_WORDS = 18;
const LETTER = 0.85;
const POINT = 0.5;
/** Headings and hints are set smaller. */
const SMALL = 0.95;

/** In letters, of which some take the room of one and a half. */
const wordLength = (word: string): number => word.length + (word.match(/[mw]/gi)?.length ?? 0) / 2;

/** What a text needs where it may take two lines. */
function inTwoLines(text: string): number {
  const longestWord = Math.max(...text.split(' ').map(wordLength));
  return LETTER * (text.length <= 8 ? text.length : Math.max(longestWord, text.length / 2 + 1));
}

const inOneLine = (text: string): number => text.length - (1 - POINT) * (text.match(/[ .,]/g)?.length ?? 0);

/** Notes the texts that a table shows, so that no amount in it is cut. A column grows under the user, and never shrinks. */
export class ColumnWidths<Line> {
  private readonly digits = new Map<Column<Line>, number>();
  /** What words and hints would like to have: they are cut before a line takes two rows. */
  private readonly wished = new Map<Column<Line>, number>();

  clear(): void {
    this.digits.clear();
    this.wished.clear();
  }

  /** Gives the text back. */
  note(column: Column<Line>, text: string): string {
    grow(this.digits, column, column.words ? Math.min(inTwoLines(text), LONGEST_WORDS) : inOneLine(text));
    if (column.words) grow(this.wished, column, Math.min(text.length * LETTER, LONGEST_WORDS));
    return text;
  }

  noteLine(column: Column<Line>, line: Line): void {
    this.note(column, column.text(line));
    const hint = column.hint?.(line);
    // Behind an icon.
    if (hint) grow(this.wished, column, (inOneLine(hint.text) + 2) * SMALL * LETTER);
  }

  /** The least and the best width of a column, in CSS. `ch` is the width of a digit. */
  of(column: Column<Line>, isName = false): [least: string, best: string] {
    const around = CELL + (column.enter ? FIELD : 0) + (column.sign ? SIGN : 0) + (column.pick ? ARROW : 0);
    if (isName) return [`calc(${NAME}ch + ${around}px)`, '1fr'];
    const heading = `${(inTwoLines(column.label) * SMALL).toFixed(1)}ch + ${CELL}px`;
    const digits = this.digits.get(column) ?? 0;
    const [least, best] = [digits, Math.max(digits, this.wished.get(column) ?? 0)].map(
      (count) => `max(${heading}, ${(count + POINT).toFixed(1)}ch + ${around}px)`,
    );
    return [least, best];
  }
}

function grow<Key>(widths: Map<Key, number>, key: Key, width: number): void {
  if (width > (widths.get(key) ?? 0)) widths.set(key, width);
}
