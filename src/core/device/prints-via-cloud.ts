import { AppPlatform } from '../../platform/app-platform.ts';
import type { StorageService } from '../records/storage.service.ts';
import { isOn } from '../records/values.ts';

/** The terminal wishes to print through its outlet's print server; a browser has no other way. */
export function printsViaCloud(storage: StorageService): boolean {
  return AppPlatform.isWeb
    ? !!storage.read('selectedTerminal')?.cloudserver_terminalunkid
    : isOn(storage.read('appSetting')?.print_via_cloudserver);
}
