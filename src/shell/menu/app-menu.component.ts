import { ChangeDetectionStrategy, Component, DestroyRef, inject, output } from '@angular/core';
import { IonIcon, IonSearchbar } from '@ionic/angular';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { EventBus } from '../../core/event-bus.ts';
import { Privilege } from '../../core/privileges.ts';
import type { MultiMode } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, parseJson } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { PrintService } from '../../order/ports.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { NavigatorService } from '../navigator.service.ts';
import { hasPage } from '../pages.ts';
import type { MenuEntry } from './menu-entries.ts';
import { buildMenu, isWithinMode, type MenuSection, searchMenu } from './menu.rules.ts';
import { ShiftTimeService } from './shift-time.service.ts';

/** The pages and actions that the user may open on this terminal. */
@Component({
  selector: 'app-menu',
  imports: [ClickDebounceDirective, IonIcon, IonSearchbar, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'side-menu' },
  templateUrl: './app-menu.component.html',
})
export class AppMenuComponent {
  readonly menuChange = output<MenuEntry>();

  protected readonly nav = inject(NavigatorService);
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly printService = inject(PrintService);
  private readonly shiftTimeService = inject(ShiftTimeService);
  private readonly common = new Common();

  protected userNavigation: MenuSection[] = [];
  protected found: MenuSection[] = [];
  protected searchtext = '';

  constructor() {
    this.prepareUserMenu();
    inject(EventBus).subscribe('user:loggedin', () => this.prepareUserMenu(), inject(DestroyRef));
  }

  search(searchtext: string): void {
    this.searchtext = searchtext;
    this.found = searchMenu(this.userNavigation, searchtext);
  }

  protected async openPage(chosen: MenuEntry): Promise<void> {
    void this.API.checkAppUpdate();
    let entry = chosen;
    if (await this.shiftTimeService.checkShiftend()) {
      void this.zqAlert.showAlertMessage('Warning', text('shiftmanagement.lbl_shifttimeover'));
      entry = this.entries.find((other) => other.defaultPageName === 'SHIFTMANAGEMENT') ?? chosen;
    }
    if (!isWithinMode(entry, parseJson<MultiMode>(this.common.getUserSetting().multimode))) {
      void this.zqAlert.showAlertMessage('Warning', 'You do not have access to view this page!');
      return;
    }
    this.menuChange.emit(entry);
    this.search('');
  }

  private get entries(): MenuEntry[] {
    return this.userNavigation.flatMap((section) => section.value);
  }

  private prepareUserMenu(): void {
    const { common, storage } = this;
    const outletHasPeripherals =
      isOn(common.getFromTerminalConfig('outlet_peripheral_enable')) &&
      isOn(storage.read('outletWisePeripheralEnable'));
    this.userNavigation = buildMenu({
      platform: AppPlatform.PLATFORM,
      outletType: common.getFromTerminalConfig('outlettype')?.toUpperCase() ?? '',
      privileges: common.getPrivileges(),
      activeTypes: storage.read('activeOrderType') ?? {},
      hotelPosting: common.getCompanysetting().pmsEnable === 'YES',
      shifts: isOn(common.getUserSetting().shiftEnable),
      dayClose: isOn(common.getOutletConfig('general')?.activatedayclose),
      contactless: common.allowContactless(),
      inventory: common.isInventoryEnabled() && common.hasPrivilege(Privilege.inventory),
      peripheralMode: isOn(storage.read('peripheralEnable')) || outletHasPeripherals,
      printing: this.printService.available,
      hasPage,
      caption: text,
    });
    this.search('');
  }
}
