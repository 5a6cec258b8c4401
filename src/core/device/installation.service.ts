import { inject, Injectable } from '@angular/core';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DeviceInfo, type SystemInfo } from '../../platform/device-info.ts';
import { EventBus } from '../event-bus.ts';
import { StorageService } from '../records/storage.service.ts';
import { AppUpdateInfo } from '../update/app-update-info.ts';

const UNKNOWN_VERSION = '1.0.0';

/** Which version is installed here, and on which computer. */
@Injectable({ providedIn: 'root' })
export class InstallationService {
  private readonly storage = inject(StorageService);
  private readonly eventListener = inject(EventBus);
  private readonly deviceInfo = inject(DeviceInfo);
  private reading?: Promise<SystemInfo>;

  /** Once at each start: stores `get-system-info` and `app-version`, and announces a forced update still due. */
  async start(): Promise<void> {
    if (AppPlatform.isWeb) return;
    let version: string;
    try {
      if (AppPlatform.isDesktop) await this.readSystemInfo();
      version = await this.installedVersion();
    } catch (error) {
      console.warn('The installed version could not be read', error);
      this.storage.add('app-version', `v${UNKNOWN_VERSION}`);
      return;
    }
    this.storage.add('app-version', `v${version}`);
    AppUpdateInfo.forgetIfInstalled(version);
    if (AppUpdateInfo.hasForceUpdate(version)) {
      this.eventListener.publish('app:update-info', AppUpdateInfo.getUpdateInfo());
    }
  }

  async systemInfo(): Promise<SystemInfo> {
    return this.reading ?? this.storage.read('get-system-info') ?? this.readSystemInfo();
  }

  async installedVersion(): Promise<string> {
    return AppPlatform.isDesktop ? (await this.systemInfo()).appversion : this.deviceInfo.appVersion();
  }

  /** Callers share one reading, or a browser would draw two device ids. */
  private readSystemInfo(): Promise<SystemInfo> {
    return (this.reading ??= this.deviceInfo
      .system(this.storage.read('get-system-info')?.mac)
      .then((info) => {
        this.storage.add('get-system-info', info);
        return info;
      })
      .finally(() => (this.reading = undefined)));
  }
}
