import type {
  DeviceRecord,
  TerminalPrintSettings,
  TerminalRow,
} from '../../src/core/records/session-records.ts';
import { table } from '../core/store.ts';

export interface Terminal extends Omit<TerminalRow, 'jsondata' | 'commonsetting'> {
  /** Peripheral devices, and one element with the `displaySetting`. */
  devicelist: Record<string, unknown>[];
  printSettings: TerminalPrintSettings;
  /** The device it is bound to in peripheral mode. */
  deviceuuid: string;
}

export interface Device extends DeviceRecord {
  device_UUID: string;
  /** Who signed in on it last. */
  user: string;
}

export const terminals = table<Terminal, 'terminalunkid'>('terminal', 'terminalunkid', ['deviceuuid']);
export const devices = table<Device, 'appdeviceunkid'>('device', 'appdeviceunkid', ['device_UUID']);

export function terminalRow({ devicelist, printSettings, deviceuuid, ...terminal }: Terminal): TerminalRow {
  return {
    ...terminal,
    isNew: terminal.isNew ?? (deviceuuid ? '1' : '0'),
    jsondata: JSON.stringify(devicelist),
    commonsetting: JSON.stringify([printSettings]),
  };
}

export const BLANK_TERMINAL = {
  regno1: '',
  regno2: '',
  regno3: '',
  devicelist: [],
  printSettings: {},
  deviceuuid: '',
};
