import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { printsViaCloud } from '../../core/device/prints-via-cloud.ts';
import { EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, parseJson, sameId } from '../../core/records/values.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import type { CloudPrintLink, PaymentNotice } from './socket-messages.ts';

/** What the terminal does with the notices of the cloud-print socket. */
@Injectable({ providedIn: 'root' })
export class CloudPrintNotices {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly desktopShell = inject(DesktopShell);
  private readonly common = new Common();

  showStatus(active: boolean): void {
    this.eventListener.publish('cloudprint:update-cloudprint-name', {
      status: active ? 'active' : 'inactive',
    });
  }

  serverCameOrWent(terminalunkid: Id, active: boolean): void {
    const ours = sameId(terminalunkid, this.common.getFromTerminalConfig('cloudserver_terminalunkid'));
    if (ours && printsViaCloud(this.storage)) this.showStatus(active);
  }

  linkChanged({ outletunkid, terminalunkid }: CloudPrintLink): void {
    const terminal = this.storage.read('selectedTerminal');
    if (!terminal || !sameId(outletunkid, terminal.outletunkid)) return;
    // One that is newer than this session has no name here, but prints all the same.
    const server = this.storage.read('APP_terminal')?.find((row) => sameId(row.terminalunkid, terminalunkid));
    const name = server?.terminal_name ?? '';
    this.storeLink({ outletunkid, terminalunkid }, name);
    this.storage.add('selectedTerminal', { ...terminal, cloudserver_terminalunkid: terminalunkid });
    const device = this.storage.read('appSetting');
    if (device && !AppPlatform.isWeb)
      this.storage.add('appSetting', { ...device, print_via_cloudserver: terminalunkid ? 1 : 0 });
    this.eventListener.publish('cloudprint:update-cloudprint-name', name);
  }

  /** Enters the printing terminal in the stored outlet lists. */
  storeLink({ outletunkid, terminalunkid }: CloudPrintLink, name: string): void {
    const link = { cloudserver_terminalunkid: terminalunkid, cloudserver_terminal_name: name };
    for (const key of ['APP_outlet', 'APP_all_outlet'] as const) {
      const outlets = this.storage.read(key);
      const linked = outlets?.map((row) =>
        sameId(row.outletunkid, outletunkid) ? { ...row, ...link } : row,
      );
      if (linked) this.storage.add(key, linked);
    }
  }

  paymentEnded(text: string): void {
    const notice = parseJson<PaymentNotice>(text);
    if (!notice?.cmnpgtransactionid) return;
    if (AppPlatform.isDesktop) this.desktopShell.send('openNewWindow', { senurl: '', action: 'close' });
    if (AppPlatform.isPhone)
      this.eventListener.publish('app:manageInAppBrowser', { url: '', action: 'close' });
    this.eventListener.publish('socket:pgNotification', notice);
  }
}
