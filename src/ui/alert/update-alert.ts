/*
 * Asks in a dialog whether to update and acts on the answer, by opening a link or by handing over
 * to the desktop shell. The loop in offer opens the dialog through ask and repeats it after each
 * attempt that leaves the user here. The open question is shared between calls, so that a later
 * offer can dismiss it or stand back for it.
 */
import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { text } from '../../core/texts/text.ts';
import { AppUpdateInfo } from '../../core/update/app-update-info.ts';
import type { UpdateNotice } from '../../core/update/update-notice.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { InAppBrowser } from '../../platform/in-app-browser.ts';
import { DialogHost, type OpenDialog } from '../modal/dialog-host.ts';
import { lazyDialogs } from '../modal/lazy-dialogs.ts';
import type { ModalResult } from './alert-options.ts';
import { Notices } from './notices.ts';

const NOTICE_MS = 6000;

/** Offers a newer version, again and again until it is put off or the desktop shell takes over. */
@Injectable({ providedIn: 'root' })
export class UpdateAlert {
  private readonly dialogHost = inject(DialogHost);
  private readonly notices = inject(Notices);
  private readonly desktopShell = inject(DesktopShell);
  private readonly inAppBrowser = inject(InAppBrowser);
  private question?: OpenDialog;

  /** A notice of no update takes the offer back, and so does the refusal that has opened the gate. */
  async offer(info: UpdateNotice): Promise<void> {
    // The force flag decides only where available is null or undefined: available false with force
    // true still withdraws the question.
    if (!(info.available ?? info.force)) return this.question?.dismiss();
    if (this.question) return;
    try {
      let answer: ModalResult | undefined;
      while ((answer = await this.ask(info))?.action) {
        if (AppPlatform.isDesktop && !info.downloadLink) {
          if (this.leaveToShell()) return;
        } else this.openLink(info.downloadLink || AppPlatform.STORE_LINK);
      }
      // A dialog closed without a result sets no reminder, so the next offer may ask again at
      // once.
      if (answer) AppUpdateInfo.remindAfter(DateTimeUtil.obj2strTimeStamp(nextMidnight()));
    } finally {
      // Also after an error, or every later offer would stop at the check for an open question.
      this.question = undefined;
    }
  }

  private async ask({ updateTitle, updateMessage, force }: UpdateNotice): Promise<ModalResult | undefined> {
    const usualMessage = force
      ? 'Updating to the latest version is required to continue.'
      : "There's a new version of app available, update now?";
    const params = {
      title: updateTitle || 'Update Available',
      message: updateMessage || usualMessage,
      primaryButton: 'Update',
      cancelButton: 'Remind Later',
      isAlert: !!force,
    };
    const cssClass = 'small-popup app-update-alert';
    this.question = this.dialogHost.open({ component: lazyDialogs.alert(), params, cssClass });
    return (await this.question.closed) as ModalResult | undefined;
  }

  private openLink(url = ''): void {
    const byShell = AppPlatform.isDesktop && this.desktopShell.send('open-url-default', { url });
    if (!byShell && !this.inAppBrowser.openInSystem(url)) this.tell(text('front_common.lbl_no_download'));
  }

  /**
   * True ends the loop in offer. After false the question comes back, with a notice that tells
   * why.
   */
  private leaveToShell(): boolean {
    if (!Common.isInternetAccess()) this.tell('Please check your internet connection and try again!');
    else if (this.desktopShell.send('start-app-update', {})) return true;
    else this.tell(text('front_common.lbl_needs_desktop'));
    return false;
  }

  /**
   * Not awaited, because flash resolves when the notice has gone, and the next question would have
   * to wait for that.
   */
  private tell(message: string): void {
    void this.notices.flash(message, NOTICE_MS);
  }
}

/**
 * Local time. The day may overflow: 31 January plus 1 gives 1 February. Counting days instead of
 * adding 24 hours also holds when the clocks change.
 */
function nextMidnight(): Date {
  const now = new Date();
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1);
}
