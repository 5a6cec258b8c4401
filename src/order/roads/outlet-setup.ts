import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Flag, type Id, isOn, type Numeric, parseJson, sameId } from '../../core/records/values.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { MenuStore } from '../items/menu-store.ts';
import { Failures } from '../../ui/failures.ts';

/** The layout of the order screen's menu. */
export interface MenuDisplaySetting {
  column?: Numeric;
  noOfLines?: Numeric;
  activeItemCodeScane?: Flag | boolean;
}

const GUEST_SWITCHES = new Set([
  'paxwise',
  'guestname',
  'emailinfo',
  'address',
  'mobile',
  'phoneinfo',
  'waiter',
  'remark',
  'businesssource',
  'gstin_number',
  'referenceno',
  'partytype',
]);

/** What the outlet's and the terminal's settings say about taking an order. */
@Injectable({ providedIn: 'root' })
export class OutletSetup {
  private readonly storage = inject(StorageService);
  private readonly menuStore = inject(MenuStore);
  private readonly orderApiService = inject(OrderApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** Writes the rate plan's price into the item, when the plan has one for it. */
  async getItemAsPerRate<Item extends { productunkid: Id }>(ratePlan: Numeric, item: Item): Promise<Item> {
    await this.menuStore.loadRateMatrix().catch(this.failures.log);
    this.menuStore.applyRatePlan(String(ratePlan), item);
    return item;
  }

  canShowGuestModal(orderType: Numeric): boolean {
    const code = Number(orderType);
    if (code === OrderTypeCode.NoCharge || code === OrderTypeCode.RoomService) return true;
    const key = this.common.getOrderTypeFromNumber(code);
    const switches = Object.entries<Flag | null>({ ...(key && this.common.getOutletConfig(key)) });
    return switches.some(([name, value]) => GUEST_SWITCHES.has(name.toLowerCase()) && isOn(value));
  }

  /** Offline the layout is only kept on this device. */
  async saveMenuDisplayConfig(displaySetting: MenuDisplaySetting): Promise<void> {
    const { terminalunkid, terminal_name, jsondata } = this.common.getTerminalConfig();
    if (!terminalunkid) return;
    const devices = parseJson<object[]>(jsondata) ?? [];
    const devicelist = [...devices.filter((entry) => !('displaySetting' in entry)), { displaySetting }];
    const terminal = { terminalunkid, terminalname: terminal_name, devicelist, auditdata: devicelist };
    try {
      if (this.internetService.isInternetConnected()) {
        await this.orderApiService.updateTerminalData(
          { ...terminal, withoutSetting: true },
          this.terminalPath,
        );
      }
    } catch (error) {
      this.failures.log(error);
      return this.zqAlert.showNotification('Something went wrong while saving the configuration!');
    }
    const rows = (this.storage.read('APP_terminal') ?? []).map((row) =>
      sameId(row.terminalunkid, terminalunkid) ? { ...row, jsondata: JSON.stringify(devicelist) } : row,
    );
    this.storage.add('APP_terminal', rows);
  }

  private get terminalPath(): string {
    return this.common.isPeripheralMode() ? 'terminalapp/edit' : 'terminal/edit';
  }
}
