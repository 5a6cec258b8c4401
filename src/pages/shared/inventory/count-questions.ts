/*
 * Turns changes of stock into short rows of text, and puts a question with two courses to the
 * user. changeList brings both stocks of a change into the line's unit and hands the finished rows
 * to shortList, which cuts a long list. isSecond shows a message with two buttons and reports the
 * one that was tapped.
 */
import { text, type TextKey } from '../../../core/texts/text.ts';
import type { Change } from '../../../services/inventory/engine/late-papers.ts';
import type { PhysicalStockLine as Line } from '../../../services/inventory/engine/stock-vouchers.ts';
import { numberOf } from '../../../services/inventory/engine/values.ts';
import { nameList } from '../../../services/inventory/messages.ts';
import type { AlertService } from '../../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { plain } from './grid.ts';

/**
 * Twelve rows are still shown in full; 15 rows become the first 12 and "... (3)".
 */
const MOST = 12;

/** So many that the buttons under them stay in sight. */
export const shortList = (rows: string[]): string =>
  nameList(rows.length > MOST ? [...rows.slice(0, MOST), `... (${rows.length - MOST})`] : rows);

/** "80 kg", in the line's unit. */
export const inUnit = (quantity: number, { unit_name = '' }: Line): string =>
  `${plain(quantity)} ${unit_name}`.trim();

/** "Rice: 80 kg then, 50 kg now". */
export function changeList(changes: Change[], later: TextKey = 'physicalstock.lbl_now'): string {
  // A stock of 80 with a factor of 10 reads as 8. A factor of 0 counts as 1, so that nothing is
  // divided by zero.
  const shown = (stock: number, line: Line) => inUnit(stock / (numberOf(line.c_factor) || 1), line);
  return shortList(
    changes.map(({ line, then, now }) => {
      const before = `${shown(then, line)} ${text('physicalstock.lbl_then')}`;
      return `${line.name}: ${before}, ${shown(now, line)} ${text(later)}`;
    }),
  );
}

/** Which of two courses was taken; nothing when the user steps back. */
export async function isSecond(
  zqAlert: AlertService,
  title: TextKey,
  message: string,
  [first, second]: [TextKey, TextKey],
): Promise<boolean | undefined> {
  const question = { title: text(title), message, button1: text(first), button2: text(second) };
  const answer = await unlessDismissed(zqAlert.askConfirmationOptions(question));
  // False means the first course and undefined a dismissed question, so callers must not treat the
  // two alike.
  return answer?.action ? answer.data === 'button2' : undefined;
}
