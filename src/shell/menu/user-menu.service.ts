/*
 * Gathers terminal, outlet, company and user settings into the input from which `buildMenu` makes
 * the menu's sections, and decides what a chosen entry may open. No result is kept here, so each
 * call of `sections` reads the settings again. `admit` looks at the shift first and at the user's
 * mode second, and answers with an entry or undefined; the opening is left to its caller.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { Privilege } from '../../core/privileges.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import type { MenuEntry } from './menu-entries.ts';
import { buildMenu, isWithinMode, type MenuSection } from './menu.rules.ts';
import { ShiftTimeService } from './shift-time.service.ts';

/** What the user may open on this terminal, for the side menu. */
@Injectable({ providedIn: 'root' })
export class UserMenuService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly shiftTimeService = inject(ShiftTimeService);
  private readonly common = new Common();

  sections(): MenuSection[] {
    const { common } = this;
    return buildMenu({
      platform: AppPlatform.PLATFORM,
      outletType: common.getFromTerminalConfig('outlettype')?.toUpperCase() ?? '',
      privileges: common.getPrivileges(),
      activeTypes: this.storage.read('activeOrderType') ?? {},
      hotelPosting: common.getCompanysetting().pmsEnable === 'YES',
      shifts: isOn(common.getUserSetting().shiftEnable),
      dayClose: isOn(common.getOutletConfig('general')?.activatedayclose),
      contactless: common.allowContactless(),
      inventory: common.isInventoryEnabled() && common.hasPrivilege(Privilege.inventory),
      peripheralMode: common.isPeripheralMode(),
      caption: text,
    });
  }

  /** Without those that the user's mode would refuse. */
  private usableEntries(): MenuEntry[] {
    return this.sections()
      .flatMap((section) => section.value)
      .filter((entry) => isWithinMode(entry, this.common.getMultiMode()));
  }

  /** What opens for a choice: the shift's page once its time is over, and nothing outside the user's mode. */
  async admit(chosen: MenuEntry): Promise<MenuEntry | undefined> {
    // Not awaited, so a slow answer doesn't hold up the choice.
    void this.API.checkAppUpdate();
    if (await this.shiftTimeService.checkShiftend()) {
      void this.zqAlert.showAlertMessage('Warning', text('shiftmanagement.lbl_shifttimeover'));
      // An ended shift overrides the choice, whatever it was. If the shift's page isn't among the
      // usable entries, `find` gives undefined, and the user gets the warning alone.
      return this.usableEntries().find((other) => other.defaultPageName === 'SHIFTMANAGEMENT');
    }
    // Reached only while the shift isn't over; the chosen entry is then returned unchanged.
    if (isWithinMode(chosen, this.common.getMultiMode())) return chosen;
    void this.zqAlert.showAlertMessage('Warning', 'You do not have access to view this page!');
    return undefined;
  }
}
