import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import type { TerminalPrintSettings } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, parseJson, sameId } from '../../core/records/values.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { escapeHtml } from '../../ui/html.ts';
import { ShellLog } from './shell-log.ts';

const IDLE_TEXT = 'Tavlo Veltra';
const PRINT_SWITCH = /^print(onsave|guestcheck|onsettle|onvoid)_/;

/** What the session arranges with the desktop shell: the pole display and the file of the receipt logo. */
@Injectable({ providedIn: 'root' })
export class DesktopDevices {
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly desktopShell = inject(DesktopShell);
  private readonly log = inject(ShellLog).log;
  private readonly common = new Common();

  async connectPoleDisplay(): Promise<void> {
    if (!AppPlatform.isDesktop) return;
    this.storage.add('pole-display-connection', 'disconnected');
    const device = this.storage.read('APP_terminalMapping')?.find((row) => row.devicetype === 'POLEDISPLAY');
    if (!device || !this.desktopShell.available) return;

    const integer = (setting: string) => parseInt(String(device[setting]));
    const config = {
      baudRate: integer('baudRate'),
      dataBits: integer('dataBit'),
      parity: device['parity'],
      stopBits: integer('stopBit'),
    };
    const { type, message } = await this.desktopShell.request<{ type: string; message?: string }>(
      'connect-device',
      { port: device['port'], config },
      'connection-status',
    );
    if (type === 'error') return void this.zqAlert.showAlertMessage('Error', escapeHtml(message));
    this.storage.add('pole-display-connection', 'connected');
    this.desktopShell.send('display-on-pole', {
      firstRow: device['displayText'] || IDLE_TEXT,
      secondRow: '',
    });
  }

  /** A device that is its own terminal tells the back office where the shell keeps the logo. */
  keepLogoPath(): void {
    if (!isOn(this.storage.read('peripheralEnable'))) return;
    this.desktopShell.on<{ logo: string }>('update-logo-path-reply', ({ logo }) => {
      this.saveLogoPath(logo).catch(this.log);
    });
    if ((this.printSettings.logo_path ?? 'new') === 'new') this.desktopShell.send('update-logo-path');
  }

  private get printSettings(): TerminalPrintSettings {
    return parseJson<TerminalPrintSettings[]>(this.common.getTerminalConfig().commonsetting)?.[0] ?? {};
  }

  private async saveLogoPath(logo_path: string): Promise<void> {
    const { terminalunkid, terminal_name } = this.common.getTerminalConfig();
    if (!terminalunkid) return;
    const saved = await this.API.doPostArray(
      tunnel('terminalapp/edit', {
        deviceid: this.storage.read('get-system-info')?.mac ?? 'not electron',
        terminalunkid,
        terminalname: terminal_name,
        devicelist: this.storage.read('APP_terminalMapping') ?? [],
        logo_path,
        ...Object.fromEntries(Object.entries(this.printSettings).filter(([name]) => PRINT_SWITCH.test(name))),
      }),
    );
    if (saved.status !== 'Success') throw saved;

    const commonsetting = (await this.auth.getCommonSettings({ terminalunkid })).data?.commonsetting;
    if (!commonsetting) return;
    this.storage.addAll({
      terminalCommonSetting: commonsetting,
      APP_terminal: this.storage
        .read('APP_terminal')
        ?.map((row) => (sameId(row.terminalunkid, terminalunkid) ? { ...row, commonsetting } : row)),
    });
  }
}
