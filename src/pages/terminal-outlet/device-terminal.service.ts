import { inject, Injectable } from '@angular/core';
import { isAccepted } from '../../core/api/refusal.ts';
import type { DeviceDescription } from '../../core/device/device-description.ts';
import { DeviceService } from '../../core/device/device.service.ts';
import type { OutletRow, TerminalRow } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { EntryService } from '../shared/entry/entry.service.ts';
import { FIRST_PRINT_SWITCHES, terminalName } from './terminal-outlet.rules.ts';

const NO_DEVICE_ID = 'No Device Id Found, please check your network or reopen the app!';

/** Peripheral mode: the device itself is the terminal. */
@Injectable({ providedIn: 'root' })
export class DeviceTerminalService {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly deviceService = inject(DeviceService);
  private readonly entryService = inject(EntryService);
  private readonly zqAlert = inject(AlertService);

  /** The device's terminal, which the user names the first time; undefined when there is none in the end. */
  async find(outlet: OutletRow): Promise<TerminalRow | undefined> {
    const known = await this.entryService.attempt(() => this.lookUp(outlet));
    if (!known || known.terminal || !known.device.uuid) return known?.terminal;
    const name = await this.askName();
    return name ? this.entryService.attempt(() => this.add(name, known.device)) : undefined;
  }

  private async lookUp(outlet: OutletRow): Promise<{ device: DeviceDescription; terminal?: TerminalRow }> {
    const device = await this.deviceService.getDeviceInfo();
    const lastUsed = this.storage.getChild('selectedTerminal', 'terminalunkid');
    const terminalunkid = isOn(outlet.outlet_peripheral_enable) ? '' : lastUsed;
    if (!device.uuid && !terminalunkid) void this.zqAlert.showAlertMessage('Warning', NO_DEVICE_ID);
    return {
      device,
      terminal: await this.auth.getDeviceTerminal({ deviceuuid: device.uuid, terminalunkid }),
    };
  }

  private async askName(): Promise<string> {
    const title = text('terminal.lbl3');
    const [cancel, button] = [text('front_common.lbl_cancel'), text('common.lbl1')];
    const typed = await this.zqAlert.askText({ title, name: 'terminal', placeholder: title, cancel, button });
    const name = terminalName(typed ?? '');
    if (typed !== undefined && !name) this.zqAlert.showNotification('Enter Terminal Name');
    return name;
  }

  private async add(terminalname: string, device: DeviceDescription): Promise<TerminalRow | undefined> {
    const reply = await this.auth.addTerminal({
      terminalname,
      devicename: device.device_name,
      deviceuuid: device.uuid,
      deviceinfo: device,
      ...FIRST_PRINT_SWITCHES,
    });
    if (isAccepted(reply, 'Success')) return { ...reply.data, isNew: 1 };
    this.zqAlert.showNotification('Record already exists');
    return undefined;
  }
}
