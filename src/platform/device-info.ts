import { inject, Injectable } from '@angular/core';
import { version } from '../../package.json';
import { DesktopShell } from './desktop-shell.ts';
import { hasPhoneBridge } from './native-bridges.ts';

/** A desktop computer, as its shell describes it. */
export interface SystemInfo {
  username: string;
  os: string;
  version: string;
  /** The network card's address, by which the back office knows the device. */
  mac: string;
  appversion: string;
}

export interface PhoneInfo {
  bridge: string;
  model: string;
  os: string;
  osVersion: string;
  uuid: string;
  manufacturer: string;
  isVirtual: boolean;
}

const SYSTEMS = ['Android', 'iPhone', 'iPad', 'Windows', 'Mac', 'CrOS', 'Linux'];

/** What the hardware and the installation say about themselves. */
@Injectable({ providedIn: 'root' })
export class DeviceInfo {
  private readonly desktopShell = inject(DesktopShell);

  /** A browser can't see the network card: it goes on with `knownId`, or draws an id for the caller to keep. */
  async system(knownId?: string): Promise<SystemInfo> {
    if (this.desktopShell.available) return this.desktopShell.request<SystemInfo>('get-system-info');
    const os = SYSTEMS.find((name) => navigator.userAgent.includes(name)) ?? 'Unknown';
    return { username: `Browser on ${os}`, os, version: '', mac: knownId ?? randomId(), appversion: version };
  }

  /** Nothing outside the phone app. */
  async phone(): Promise<PhoneInfo | undefined> {
    if (!hasPhoneBridge()) return undefined;
    const { Device } = await import('@capacitor/device');
    const [info, { identifier }] = await Promise.all([Device.getInfo(), Device.getId()]);
    const { model, platform, osVersion, manufacturer, isVirtual, webViewVersion } = info;
    return {
      bridge: webViewVersion,
      model,
      os: platform,
      osVersion,
      uuid: identifier,
      manufacturer,
      isVirtual,
    };
  }

  /** The phone app's version; elsewhere that of these files. */
  async appVersion(): Promise<string> {
    if (!hasPhoneBridge()) return version;
    const { App } = await import('@capacitor/app');
    return (await App.getInfo()).version;
  }
}

// Not `randomUUID`, which pages served over plain http don't have.
function randomId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(12));
  return `browser-${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}
