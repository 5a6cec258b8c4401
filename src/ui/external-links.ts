/*
 * Sends an address that passes `isWebAddress` to the desktop shell first, and to the system's
 * browser only when the shell's `send` answers with something falsy. Any other address opens
 * nothing: the user gets a notification instead.
 */
import { inject, Injectable } from '@angular/core';
import { text } from '../core/texts/text.ts';
import { DesktopShell } from '../platform/desktop-shell.ts';
import { InAppBrowser, isWebAddress } from '../platform/in-app-browser.ts';
import { AlertService } from './alert/alert.service.ts';

/** Opens web pages beside the application, never in its place. */
@Injectable({ providedIn: 'root' })
export class ExternalLinks {
  private readonly desktopShell = inject(DesktopShell);
  private readonly inAppBrowser = inject(InAppBrowser);
  private readonly zqAlert = inject(AlertService);

  open(url = ''): void {
    if (!isWebAddress(url)) this.zqAlert.showNotification(text('front_common.lbl_page_unavailable'));
    else if (!this.desktopShell.send('open-url-default', { url })) this.inAppBrowser.openInSystem(url);
  }
}
