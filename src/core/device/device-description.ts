import type { PhoneInfo, SystemInfo } from '../../platform/device-info.ts';
import { APP_NAME } from '../api/request-body.ts';

/** How a device introduces itself to the back office. */
export interface DeviceDescription {
  cordova_version: string;
  device_name: string;
  model: string;
  os: string;
  os_version: string;
  uuid: string;
  manufacturer: string;
  device_serial: string;
  is_virtual: boolean;
  appversion: string;
  app_name: string;
}

const MANUFACTURER = 'TAVLO';

export function describeDesktop(system: SystemInfo): DeviceDescription {
  return {
    cordova_version: 'ELECTRON',
    device_name: system.username,
    model: system.os,
    os: system.os,
    os_version: system.version,
    uuid: system.mac,
    manufacturer: MANUFACTURER,
    device_serial: system.mac,
    is_virtual: false,
    appversion: system.appversion,
    app_name: APP_NAME,
  };
}

/** Without `phone`, the build runs outside the phone app and knows nothing of its hardware. */
export function describePhone(phone: PhoneInfo | undefined, appversion: string): DeviceDescription {
  return {
    cordova_version: phone?.bridge ?? '',
    device_name: phone?.model ?? 'Browser',
    model: phone?.model ?? 'Browser',
    os: phone?.os ?? '',
    os_version: phone?.osVersion ?? '',
    uuid: phone?.uuid ?? '',
    manufacturer: phone?.manufacturer ?? '',
    // Phones no longer tell apps their serial number.
    device_serial: 'unknown',
    is_virtual: phone?.isVirtual ?? false,
    appversion,
    app_name: APP_NAME,
  };
}

/** Every browser is the same device: terminals are bound to this id. */
export function describeWeb(appversion: string): DeviceDescription {
  return {
    cordova_version: 'IONBROWSER',
    device_name: 'IONBROWSER',
    model: 'IONBROWSER',
    os: 'UBUNTU',
    os_version: '14.06 LTS',
    uuid: '1234567890123452685',
    manufacturer: MANUFACTURER,
    device_serial: '9876543210987',
    is_virtual: false,
    appversion,
    app_name: APP_NAME,
  };
}
