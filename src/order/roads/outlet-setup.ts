import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { entriesOf, OwnTerminal } from '../../core/device/own-terminal.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { TerminalRow } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Flag, type Id, type Numeric, sameId } from '../../core/records/values.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { OrderApiService } from '../api/order-api.service.ts';
import { MenuStore } from '../items/menu-store.ts';
import { Failures } from '../../ui/failures.ts';
import { asksAboutGuest } from './guest-form.rules.ts';

/** The layout of the order screen's menu. */
export interface MenuDisplaySetting {
  column?: Numeric;
  noOfLines?: Numeric;
  activeItemCodeScane?: Flag | boolean;
}

/** What the outlet's and the terminal's settings say about taking an order. */
@Injectable({ providedIn: 'root' })
export class OutletSetup {
  private readonly storage = inject(StorageService);
  private readonly menuStore = inject(MenuStore);
  private readonly orderApiService = inject(OrderApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly ownTerminal = inject(OwnTerminal);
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
    const key = this.common.getOrderTypeFromNumber(code);
    return asksAboutGuest({ orderType: code, config: (key && this.common.getOutletConfig(key)) || {} });
  }

  /** Offline the layout is only kept on this device. */
  async saveMenuDisplayConfig(displaySetting: MenuDisplaySetting): Promise<void> {
    const stored = this.common.getTerminalConfig();
    const { terminalunkid, terminal_name: terminalname } = stored;
    if (!terminalunkid) return;
    const withLayout = (row: Partial<TerminalRow>) => [
      ...entriesOf(row).filter((entry) => !('displaySetting' in entry)),
      { displaySetting },
    ];
    const isOnline = this.internetService.isInternetConnected();
    const row = isOnline && (await this.ownTerminal.read().catch(this.failures.log));
    if (row) {
      const devicelist = withLayout(row);
      const terminal = {
        terminalunkid,
        terminalname,
        devicelist,
        auditdata: devicelist,
        withoutSetting: true,
      };
      try {
        await this.orderApiService.updateTerminalData(terminal, this.terminalPath);
      } catch (error) {
        this.failures.log(error);
        return this.zqAlert.showNotification('Something went wrong while saving the configuration!');
      }
    }
    // Devices that are new there come with the next sign-in, and their templates with them.
    const jsondata = JSON.stringify(withLayout(stored));
    const rows = (this.storage.read('APP_terminal') ?? []).map((other) =>
      sameId(other.terminalunkid, terminalunkid) ? { ...other, jsondata } : other,
    );
    this.storage.add('APP_terminal', rows);
  }

  private get terminalPath(): string {
    return this.common.isPeripheralMode() ? 'terminalapp/edit' : 'terminal/edit';
  }
}
