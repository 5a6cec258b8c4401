import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { escapeHtml } from '../../core/html.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { InAppBrowser, isWebAddress } from '../../platform/in-app-browser.ts';
import { hasPhoneBridge } from '../../platform/native-bridges.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { LateWindow } from '../../ui/late-window.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';

export type WebTarget = 'BACKOFFICE' | 'REPORT' | 'INVENTORY';

declare module '../../core/records/stored-records.ts' {
  interface StoredRecords {
    /** What the session has opened beside the application, where its user is signed in, too. */
    signedInWindows: WebTarget[];
  }
}

const NOT_OPENED = 'Something went wrong, Please try again';

/** Opens the web back office with the user already signed in. */
@Injectable({ providedIn: 'root' })
export class WebSignOn {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly loader = inject(LoaderService);
  private readonly zqAlert = inject(AlertService);
  private readonly desktopShell = inject(DesktopShell);
  private readonly inAppBrowser = inject(InAppBrowser);
  private readonly lateWindow = inject(LateWindow);
  private readonly common = new Common();

  async open(target: WebTarget, generation: 'VELTRA' | 'R4'): Promise<void> {
    const request = {
      user_name: this.storage.get('encUsn'),
      password: this.storage.get('encPass'),
      companycode: this.common.getCompanyunkid(),
      access_to: target,
      appversion: generation,
      platform: AppPlatform.PLATFORM,
      ...(target !== 'BACKOFFICE' && {
        outlet_id: this.common.getOutletID(),
        terminal_id: this.common.getFromTerminalConfig('terminalunkid'),
      }),
    };
    try {
      const reply = await this.loader.during(() =>
        this.API.webLogin<unknown, { redirect_url?: string }>(request),
      );
      if (!isAccepted(reply)) this.tell(reply.message);
      else if (!this.openURL(reply.redirect_url ?? '')) this.tell();
      else if (!AppPlatform.isWeb) this.note(target);
    } catch (error) {
      this.tell((error as Partial<Error>).message);
    }
  }

  /** False for anything but a web address. */
  openURL(url: string): boolean {
    if (!isWebAddress(url)) return false;
    if (AppPlatform.isWeb) {
      location.assign(url);
      return true;
    }
    if (hasPhoneBridge()) return this.inAppBrowser.openInSystem(url);
    if (!AppPlatform.isDesktop || !this.desktopShell.send('open-url-default', { url }))
      void this.lateWindow.open((view) => view.location.replace(url));
    return true;
  }

  private note(target: WebTarget): void {
    const opened = this.storage.read('signedInWindows') ?? [];
    this.storage.add('signedInWindows', [...new Set([...opened, target])]);
  }

  private tell(message?: string): void {
    void this.zqAlert.showAlertMessage('Alert', escapeHtml(message || NOT_OPENED));
  }
}
