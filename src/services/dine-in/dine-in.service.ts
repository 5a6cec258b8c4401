import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isUnanswered } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { isWaiting } from '../../core/database/local-orders.ts';
import { dineInCards } from '../../core/database/order-rows.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { FloorTable } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import type { OrderHeader } from '../../order/engine/order-record.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { guestFormWaits } from '../guests/late-guest-form.ts';
import { type TableOrderCard, type TableOrders, withOwnCards } from './table-orders.ts';

export interface WaiterAssignmentRow {
  waiterunkid: Id;
  Waiter_Name: string;
  /** How many tables are theirs. */
  assigncnt: Numeric;
  color?: string;
}

/** The outlet's tables: what runs on them, and whose they are. Shows nothing; a refusal is thrown. */
@Injectable({ providedIn: 'root' })
export class DineInService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly common = new Common();
  /** The back office's last answer, and for which outlet it was. */
  private known: { outlet: Id; tables: TableOrders } | undefined;

  /** What a new order takes from its table. No guests, where the form is to insist on their number. */
  headerFor({ tableunkid, table_name, capacity, waiterunkid }: FloorTable): Partial<OrderHeader> {
    const settings = this.common.getOutletConfig('dinein');
    const asksForPax = isOn(settings?.mandatorypaxwise) && !guestFormWaits('dinein');
    return {
      tableunkid,
      table_name,
      pax: asksForPax ? 0 : Number(capacity) || 1,
      waiterunkid: waiterunkid || (this.common.getUserSetting().waiterunkid ?? ''),
    };
  }

  /** Of all floors and users. When the back office can't be reached the device answers; the web rejects. */
  async getRunningOrders(): Promise<TableOrders> {
    if (AppPlatform.isWeb) return this.ordersOfBackOffice();
    if (!this.internetService.online) return this.ordersOfDevice();
    try {
      // The device first: an order that goes up during the request would be in neither list.
      const waiting = await this.waitingCards();
      return withOwnCards(await this.ordersOfBackOffice(), waiting);
    } catch (error) {
      if (!isUnanswered(error)) throw error;
      return this.ordersOfDevice();
    }
  }

  async isBusy({ tableunkid }: FloorTable): Promise<boolean> {
    return !!(await this.getRunningOrders())[tableunkid]?.guestdata?.length;
  }

  /** As far as this terminal knows, without asking. Undefined before the first answer. */
  async lastKnownOrders(): Promise<TableOrders | undefined> {
    return this.known && sameId(this.known.outlet, this.common.getOutletID())
      ? this.ordersOfDevice()
      : undefined;
  }

  /** The empty waiter takes the tables' waiter off. */
  async assignWaiter(tableIds: readonly Id[], waiterunkid: Id): Promise<true> {
    const request = { tableunkid: tableIds.join(), waiterunkid };
    accepted(await this.API.doPost(tunnel('frontservice/assignwaiter', request)));
    const floors = (this.storage.read('APP_floor') ?? []).map((floor) => ({
      ...floor,
      tablelist: floor.tablelist.map((table) =>
        tableIds.includes(table.tableunkid) ? { ...table, waiterunkid } : table,
      ),
    }));
    this.storage.add('APP_floor', floors);
    return true;
  }

  async getAssignedWaiterList(): Promise<WaiterAssignmentRow[]> {
    const request = tunnel('frontservice/WaiterAssignmentList', { outletunkid: this.common.getOutletID() });
    return accepted(await this.API.doPost<WaiterAssignmentRow[]>(request)).data;
  }

  private async ordersOfBackOffice(): Promise<TableOrders> {
    const general = this.common.getOutletConfig('general');
    const request = tunnel('frontservice/gettableguestlist', {
      outletunkid: this.common.getOutletID(),
      digits: this.common.getCurDigitsAfterDecimal(),
      istranworkingdate: isOn(general?.activatedayclose) && isOn(general?.workingtrandate) ? 1 : 0,
      current_user_list_only: false,
      userunkid: this.common.getUserID(),
    });
    const reply = await this.internetService.whileReachable((signal) =>
      this.API.doPost<TableOrders | null>(request, signal),
    );
    const tables = accepted(reply, 'Success').data ?? {};
    this.known = { outlet: this.common.getOutletID(), tables };
    return tables;
  }

  /** A table where another terminal's order ran when the network went is still taken. */
  private async ordersOfDevice(): Promise<TableOrders> {
    const known = this.known && sameId(this.known.outlet, this.common.getOutletID()) ? this.known.tables : {};
    return withOwnCards(known, Object.values(await this.databaseService.getAllDineinOrders()).flat());
  }

  /** An order changed offline counts as the device has it, until it has gone up. */
  private async waitingCards(): Promise<TableOrderCard[]> {
    if (!(await this.databaseService.countWaitingOrders())) return [];
    const waiting = (await this.databaseService.getAllOrders()).filter(isWaiting);
    return Object.values(dineInCards(waiting, () => true)).flat();
  }
}
