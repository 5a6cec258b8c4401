/*
 * Shows the warning that the day should be closed, in up to two prompts one after the other.
 * Ignoring the first sets a flag that lasts as long as this service and leads on to the second,
 * which names the working date. Later calls then start at the second prompt. Both offer the same
 * way to the day close page.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import { Privilege } from '../../core/privileges.ts';
import { text } from '../../core/texts/text.ts';
import type { AlertButton } from '../../ui/alert/alert-options.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { NavigatorService } from '../navigator.service.ts';

/** Reminds the user that the working day's hours are over. */
@Injectable({ providedIn: 'root' })
export class DayCloseReminder {
  private readonly zqAlert = inject(AlertService);
  private readonly nav = inject(NavigatorService);
  private readonly common = new Common();
  /** Once ignored, the reminder only asks to confirm the date. */
  private isConfirm = false;
  private showing?: Promise<void>;

  presentDaycloseMsg(): Promise<void> {
    // Calls that come while a prompt is open share its promise, so prompts don't pile up. It is
    // cleared after a failure too, or no reminder could follow.
    return (this.showing ??= this.remind().finally(() => (this.showing = undefined)));
  }

  private async remind(): Promise<void> {
    if (!this.isConfirm) {
      const ignore = { text: text('front_common.lbl_ignore'), handler: () => (this.isConfirm = true) };
      await this.ask(text('outlet.lbl_dayclosewarning'), [ignore, this.dayCloseButton()]);
    }
    // Still false when the first prompt ended without Ignore, for instance on the way to the day
    // close.
    if (!this.isConfirm) return;
    const workingDate = this.common.formatDate.date(
      this.common.getOutletConfig('general')?.workingdate ?? '',
    );
    const message = `${text('outlet.lbl_previousdate')} : <strong>${escapeHtml(workingDate)}.</strong>`;
    await this.ask(message, [{ text: text('front_common.lbl_confirm') }, this.dayCloseButton()]);
  }

  private dayCloseButton(): AlertButton {
    // The privilege is checked at the press, not when the prompt is built.
    const handler = () =>
      this.common.hasPrivilege(Privilege.dayClose)
        ? this.nav.leaveTo('DayClosePage')
        : this.ask(text('outlet.lbl_dayclose_priv'), [{ text: text('front_common.lbl_ok') }]);
    return { text: text('outlet.lbl_proceed_dayclose'), handler };
  }

  private ask(message: string, buttons: AlertButton[]): Promise<void> {
    return this.zqAlert.awaitPrompt(text('navigation.lbl_Warning'), message, [], buttons, 'zq-warning');
  }
}
