import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isUnanswered } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { isWaiting } from '../../core/database/local-orders.ts';
import { utcDateTimeText } from '../../core/dates/date-forms.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { FloorTable } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import type { OrderHeader, OrderRecord } from '../../order/engine/order-record.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { guestFormWaits } from '../guests/late-guest-form.ts';
import { dueOf, type TableOrderCard, type TableOrders, withOwnCards } from './table-orders.ts';

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    /** The back office's last answer, for which outlet and when it was, and since when an order's stamp is newer. */
    knownFloor: { outlet: Id; tables: TableOrders; at: string; readAt?: string };
  }
}

/** A save of this device may be too late for the floor that is read just then. */
const ON_ITS_WAY_MS = 10_000;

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

  /** What was due at the back office when it was last heard; undefined if the device's copy is from a later time. */
  lastDueOf(order: OrderRecord): number | undefined {
    const { tables = {}, readAt = '' } = this.knownFloor() ?? {};
    const { foliounkid, updated_at } = order.guestdata;
    if (isWaiting(order) || updated_at >= readAt) return undefined;
    const cards = Object.values(tables).flatMap((table) => table?.guestdata ?? []);
    const card = cards.find((one) => sameId(one.foliounkid, foliounkid));
    return card && dueOf(card);
  }

  async isBusy({ tableunkid }: FloorTable): Promise<boolean> {
    return !!(await this.getRunningOrders())[tableunkid]?.guestdata?.length;
  }

  /** As far as this terminal knows, without asking. Undefined before the first answer. */
  async lastKnownOrders(): Promise<TableOrders | undefined> {
    return this.knownFloor() && this.ordersOfDevice();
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
    const now = Date.now();
    const reply = await this.internetService.whileReachable((signal) =>
      this.API.doPost<TableOrders | null>(request, signal),
    );
    const tables = accepted(reply, 'Success').data ?? {};
    const [at, readAt] = [now - ON_ITS_WAY_MS, now].map((time) => utcDateTimeText(new Date(time)));
    this.storage.add('knownFloor', { outlet: this.common.getOutletID(), tables, at, readAt });
    return tables;
  }

  /**
   * As the floor was when the network went, also after a restart, and as the device has changed it since. Its copy of an
   * order that another terminal has paid may be older.
   */
  private async ordersOfDevice(): Promise<TableOrders> {
    const { tables = {}, at = '' } = this.knownFloor() ?? {};
    return withOwnCards(
      tables,
      await this.ownCards((order) => isWaiting(order) || order.guestdata.updated_at >= at),
    );
  }

  private knownFloor() {
    const known = this.storage.get('knownFloor');
    return known && sameId(known.outlet, this.common.getOutletID()) ? known : undefined;
  }

  /** An order changed offline counts as the device has it, until it has gone up. */
  private async waitingCards(): Promise<TableOrderCard[]> {
    return (await this.databaseService.countWaitingOrders()) ? this.ownCards(isWaiting) : [];
  }

  private async ownCards(isWanted: (order: OrderRecord) => boolean): Promise<TableOrderCard[]> {
    return Object.values(await this.databaseService.getAllDineinOrders(isWanted)).flat();
  }
}
