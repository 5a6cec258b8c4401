/*
 * Builds the HTML for dialog messages; names are escaped here, so callers pass them raw.
 */
import { escapeHtml } from '../../core/html.ts';
import { text } from '../../core/texts/text.ts';
import type { AlertService } from '../../ui/alert/alert.service.ts';

/** Names as a bulleted list in a dialog's message. */
export const nameList = (names: readonly string[]): string =>
  `<ul class="item_list">${names.map((name) => `<li><b>${escapeHtml(name)}</b></li>`).join('')}</ul>`;

/**
 * Seven names are shown in full; of eight, the first seven appear, followed by "...".
 */
const NAMES_SHOWN = 7;

/** The first of them in a sentence. */
export const someNames = (names: readonly string[]): string =>
  escapeHtml(names.slice(0, NAMES_SHOWN).join(', ')) + (names.length > NAMES_SHOWN ? '...' : '');

export const footnote = (sentence: string): string => `<b><i> **${sentence}</i></b>`;

export function warnOfOtherDays(zqAlert: AlertService): void {
  const warning = footnote(text('common.lbl_inventorystock_date'));
  void zqAlert.showAlertMessage(text('front_common.lbl_warning'), warning);
}
