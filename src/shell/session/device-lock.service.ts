import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { loadPage } from '../pages.ts';

/** Keeps the lock screen over a device that the back office has deactivated. */
@Injectable({ providedIn: 'root' })
export class DeviceLockService {
  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);
  private showing?: Promise<void>;

  get blocked(): boolean {
    return !AppPlatform.isWeb && this.storage.read('block') === true;
  }

  /** Blocked, or offline for longer than it may be. */
  get locked(): boolean {
    return this.blocked || (!AppPlatform.isWeb && !!this.storage.read('isOfflineRestricted'));
  }

  async setBlocked(block: boolean): Promise<void> {
    this.storage.add('block', block);
    await this.openLockScreen();
  }

  /** There is never more than one; resolves when the device is free again. */
  openLockScreen(): Promise<void> {
    return (this.showing ??= this.showWhileLocked().finally(() => (this.showing = undefined)));
  }

  /** Whoever closes all dialogs must not unlock the device by it. */
  private async showWhileLocked(): Promise<void> {
    while (this.locked) {
      const params = { lockOffline: !this.blocked };
      await unlessDismissed(
        this.modalCtrl.openSmallModal(loadPage('LockScreenComponent'), params, 'lock-modal'),
      );
    }
  }
}
