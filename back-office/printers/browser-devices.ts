import { isDeepStrictEqual } from 'node:util';
import { printers } from './test-printers.ts';

type Device = Record<string, unknown>;

const LETTERS_PER_LINE = '48';

/** The online-only build has no desktop's printers. It reaches the same ones over the network, and sends them text. */
export function forBrowser(device: Device): Device {
  const printer = printers.find(({ name }) => name === device['devicename']);
  if (device['connectiontype'] !== 'NATIVEPRINTING' || !printer) return device;
  return {
    ...device,
    connectiontype: 'NETWORKPRINTING',
    deviceip: printer.ip,
    deviceport: '9100',
    isTextPrint: true,
    totalCharacters: LETTERS_PER_LINE,
  };
}

/** A browser sends a terminal's whole list back, also for a change of its own settings. */
export const asStored = (device: Device, stored: Device[]): Device =>
  stored.find((own) => isDeepStrictEqual(forBrowser(own), device)) ?? device;
