import { AppPlatform } from '../../platform/app-platform.ts';
import { StorageService } from '../records/storage.service.ts';
import type { UpdateNotice } from './update-notice.ts';

const STORAGE_KEY = 'appUpdateInfo';
const storage = new StorageService();

/** The stored update notice, which outlives restarts and logouts. */
export const AppUpdateInfo = {
  STORAGE_KEY,

  getUpdateInfo(): UpdateNotice {
    return storage.read(STORAGE_KEY) ?? {};
  },

  /** Whether the notice is to be shown now. `info` replaces the stored one when one of its two flags differs. */
  isUpdateAvailable(info?: UpdateNotice | null, showAnyway = false): boolean {
    if (AppPlatform.isServed) return false;
    const stored = AppUpdateInfo.getUpdateInfo();
    if (
      info &&
      Object.keys(info).length &&
      (info.available !== stored.available || info.force !== stored.force)
    ) {
      storage.add(STORAGE_KEY, { ...info, remindAfter: stored.remindAfter });
    }
    const { available, remindAfter = 0 } = AppUpdateInfo.getUpdateInfo();
    return Boolean(available) && (showAnyway || remindAfter < Date.now() / 1000);
  },

  /** With `installed`, only a forced update to a later version counts. */
  hasForceUpdate(installed?: string): boolean {
    const { available, force, version = '' } = AppUpdateInfo.getUpdateInfo();
    return (
      !AppPlatform.isServed && Boolean(available && force) && (!installed || isLater(version, installed))
    );
  },

  remindAfter(seconds: number): void {
    storage.add(STORAGE_KEY, { ...AppUpdateInfo.getUpdateInfo(), remindAfter: seconds });
  },

  /** The update check needs a signed-in user, and nobody can sign in until this has opened the gate. */
  forgetIfInstalled(installed: string): void {
    const { version } = AppUpdateInfo.getUpdateInfo();
    if (version && !isLater(version, installed)) storage.remove(STORAGE_KEY);
  },
};

/** Compares numbers joined by dots: 1.10 is later than 1.9, and 1.2.0 is the same as 1.2. */
function isLater(version: string, than: string): boolean {
  const [ours, theirs] = [version, than].map((text) => text.match(/\d+/g)?.map(Number) ?? []);
  for (let place = 0; place < ours.length; place++) {
    const difference = ours[place] - (theirs.at(place) ?? 0);
    if (difference) return difference > 0;
  }
  return false;
}
