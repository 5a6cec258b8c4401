/*
 * Builds the two questions a user gets when the connection to the back office is lost or comes
 * back. Each message is HTML, so its texts pass through `html` and are joined by blank lines,
 * while title and buttons are plain text and come straight from `text`.
 */
import { escapeHtml } from '../html.ts';
import type { ConnectionQuestion } from '../ports.ts';
import { text, type TextKey } from '../texts/text.ts';

/**
 * Escaping comes before the tags are put around a text, so a `<` or `&` in it is shown as typed.
 */
const html = (key: TextKey) => escapeHtml(text(key));

export function offlineQuestion(): ConnectionQuestion {
  return {
    type: 'offline',
    title: text('front_common.lbl_lost_internet_connectivity'),
    message: [
      html('front_common.lbl_device_is_not_connected'),
      `<b>${html('front_common.lbl_continue_offline')}</b>`,
      `<i><b>${html('front_common.lbl_note')}</b> ${html('front_common.lbl_offline_mode_msg')}</i>`,
    ].join('<br><br>'),
    primaryButton: text('front_common.lbl_go_offline'),
    secondaryButton: text('front_common.lbl_retry_connection'),
  };
}

export function onlineQuestion(): ConnectionQuestion {
  return {
    type: 'online',
    title: text('front_common.lbl_connected_to_internet'),
    message: [
      html('front_common.lbl_device_is_reconnected'),
      `<b>${html('front_common.lbl_switch_centralize')}</b>`,
    ].join('<br><br>'),
    primaryButton: text('common.lbl63'),
    secondaryButton: text('front_common.lbl_snooze'),
  };
}
