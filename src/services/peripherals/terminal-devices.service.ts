import { inject, Injectable } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { entriesOf, OwnTerminal } from '../../core/device/own-terminal.ts';
import type { PeripheralDevice } from '../../core/records/master-data.ts';
import type { TerminalPrintSettings, TerminalRow } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type JsonText, parseJson, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { Failures } from '../../ui/failures.ts';
import { templateIds } from './device-templates.ts';
import { PeripheralService } from './peripheral.service.ts';

const PRINT_SETTING = /^(print(onsave|guestcheck|onsettle|onvoid)_|logo_path$)/;

/**
 * This terminal's devices and print settings. The back office takes both only as a whole, so every change
 * goes through here, and is stored once it has been accepted. A save rejects as `Failures` expects.
 */
@Injectable({ providedIn: 'root' })
export class TerminalDevices {
  private readonly storage = inject(StorageService);
  private readonly peripheralService = inject(PeripheralService);
  private readonly ownTerminal = inject(OwnTerminal);
  private readonly log = new Failures('PERIPHERAL').log;
  private readonly common = new Common();
  private lastFetch = 0;

  /** Shared: not to be changed. */
  get devices(): PeripheralDevice[] {
    return (this.storage.read('APP_terminalMapping') ?? []).filter((device) => device.devicetype);
  }

  get printSettings(): TerminalPrintSettings {
    const stored =
      this.storage.read('terminalCommonSetting') ?? this.common.getTerminalConfig().commonsetting;
    const settings = typeof stored === 'string' ? parseJson<TerminalPrintSettings[]>(stored)?.[0] : stored;
    return Object.fromEntries(Object.entries(settings ?? {}).filter(([name]) => PRINT_SETTING.test(name)));
  }

  /** Puts `device` in the place of `old`, adds it when there is no old one, or removes the old one. */
  async change(old?: PeripheralDevice, device?: PeripheralDevice): Promise<boolean> {
    await this.catchUp();
    const devices = [...this.devices];
    // It may have been changed since it was chosen from the list.
    const place = old ? devices.findIndex((other) => isSame(other, old)) : devices.length;
    if (place < 0) throw new Refusal(text('terminal.lbl_device_changed'));
    devices.splice(place, 1, ...(device ? [device] : []));
    return this.saveDevices(devices);
  }

  /** False when the list is saved, but its templates couldn't be fetched. */
  async saveDevices(devices: PeripheralDevice[]): Promise<boolean> {
    return this.keep(await this.send(devices, this.printSettings));
  }

  /** `change` makes the new settings when `printSettings` are up to date. */
  async savePrintSettings(change: () => TerminalPrintSettings): Promise<void> {
    await this.catchUp();
    const settings = change();
    await this.send(this.devices, settings);
    // Should the fetch fail, the next device save mustn't send the old ones.
    this.storePrintSettings(JSON.stringify([settings]));
    await this.fetchPrintSettings();
  }

  /** Never rejects: without an answer the stored ones stay. */
  async fetchPrintSettings(): Promise<void> {
    const { terminalunkid } = this;
    const turn = ++this.lastFetch;
    const fetched = await this.peripheralService.getCommonSettings({ terminalunkid }).catch(this.log);
    // An earlier answer may come late, and knows nothing of a save since.
    if (fetched && turn === this.lastFetch && terminalunkid === this.terminalunkid)
      this.storePrintSettings(fetched);
  }

  private get terminalunkid(): string {
    return this.storage.read('selectedTerminal')?.terminalunkid ?? '';
  }

  private get deviceid(): string | undefined {
    if (AppPlatform.isDesktop) return this.storage.read('get-system-info')?.mac ?? 'not electron';
    if (AppPlatform.isPhone) return this.storage.read('appSetting')?.device_UUID ?? 'not android or ios';
    return undefined;
  }

  private async catchUp(): Promise<void> {
    const row = await this.ownTerminal.read();
    if (row.commonsetting) this.storePrintSettings(row.commonsetting);
    const entries = entriesOf(row);
    if (!isSame(entries, entriesOf(this.common.getTerminalConfig()))) await this.keep(entries);
  }

  /** False when the templates couldn't be fetched. */
  private async keep(entries: object[]): Promise<boolean> {
    const devices = entries.filter((entry): entry is PeripheralDevice => 'devicetype' in entry);
    this.storage.add('APP_terminalMapping', devices);
    this.changeTerminal({ jsondata: JSON.stringify(entries) });

    const ids = templateIds(devices);
    const templates = ids.length ? await this.peripheralService.checkTemplate(ids).catch(this.log) : {};
    if (templates) this.storage.add('APP_printingtemplates', templates);
    return !!templates;
  }

  /** Gives the list as it was sent: with the order screen's layout, which the terminal's row keeps in it. */
  private async send(devices: PeripheralDevice[], settings: TerminalPrintSettings): Promise<object[]> {
    const layout = entriesOf(this.common.getTerminalConfig()).find((entry) => 'displaySetting' in entry);
    const devicelist = layout ? [...devices, layout] : devices;
    await this.peripheralService.printerTypeConnectionUpdate({
      deviceid: this.deviceid,
      terminalunkid: this.terminalunkid,
      terminalname: this.storage.read('selectedTerminal')?.terminal_name ?? '',
      devicelist,
      ...settings,
    });
    return devicelist;
  }

  private storePrintSettings(commonsetting: JsonText): void {
    this.storage.add('terminalCommonSetting', commonsetting);
    this.changeTerminal({ commonsetting });
  }

  private changeTerminal(change: Partial<TerminalRow>): void {
    const rows = this.storage.read('APP_terminal') ?? [];
    this.storage.add(
      'APP_terminal',
      rows.map((row) => (sameId(row.terminalunkid, this.terminalunkid) ? { ...row, ...change } : row)),
    );
  }
}

const isSame = (a: object, b: object): boolean => JSON.stringify(a) === JSON.stringify(b);
