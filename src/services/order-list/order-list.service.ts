import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { isNoSession, isSuccess, RequestError } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { isWaiting } from '../../core/database/local-orders.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import { type Id, type Numeric, sameId } from '../../core/records/values.ts';
import { Failures } from '../../order/roads/failures.ts';
import { AppPlatform } from '../../platform/app-platform.ts';

/** A row of an order list, from the back office or from the device. */
export interface OrderListRow {
  /** Empty for an order that only this device has. */
  foliounkid: string;
  /** The order's `guestunkid`. */
  order_timestamp: string;
  display_order_no: string;
  due: Numeric;
  order_status: string;
  order_type_code: Numeric;
  guest_name: string;
  pax: Numeric;
  tableunkid: Id | null;
  table_name: string;
  room_no: string;
  morvel_ref_id?: string;
}

export interface OrderList {
  list: OrderListRow[];
  count: number;
}

type RunningFilter = ReturnType<OrderListService['runningFilter']>;

/** Lists of saved orders. */
@Injectable({ providedIn: 'root' })
export class OrderListService {
  private readonly API = inject(ApiService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = inject(Failures);
  private readonly common = new Common();

  /**
   * The working date's running orders of a type, perhaps of one table or room, or of some hotel folios.
   * When the back office can't be reached the device answers; the web then has none.
   */
  async getRunningOrders(
    orderType: Numeric,
    place = '',
    folioLinks = '',
    allUsers = false,
    pageSize = 20,
  ): Promise<OrderList> {
    const filter = this.runningFilter(orderType, place, folioLinks, allUsers, pageSize);
    if (!this.internetService.online) return this.listOfDevice(filter);
    try {
      return await this.listWithWaitingOrders(filter);
    } catch (error) {
      if (AppPlatform.isWeb || !(error instanceof RequestError)) throw error;
      return this.listOfDevice(filter);
    }
  }

  private runningFilter(
    order_type: Numeric,
    place: string,
    links: string,
    allUsers: boolean,
    page_size: number,
  ) {
    return {
      current_user_list_only: !allUsers && !this.common.hasPrivilege(Privilege.seeAllOrders),
      date: dateText(DateTimeUtil.getWorkingDateTime()),
      digits_after_decimal: this.common.getCurDigitsAfterDecimal(),
      order_status: 'running',
      order_type,
      outletunkid: this.common.getOutletID(),
      page_no: 1,
      page_size,
      exclude_voided_by_splitormerge: '0',
      roomtableinfo: place || undefined,
      roomlinkmasterunkid: links.trim() || undefined,
    };
  }

  /** An order changed offline counts as the device has it, until it has gone up. */
  private async listWithWaitingOrders(filter: RunningFilter): Promise<OrderList> {
    if (!(await this.databaseService.countWaitingOrders())) return this.listOfBackOffice(filter);
    // The device first: an order that goes up during the request would be in neither list.
    const waiting = (await this.databaseService.getAllOrders()).filter(isWaiting);
    const waits = (row: OrderListRow) =>
      waiting.some(
        ({ guestdata: { guestunkid, foliounkid } }) =>
          sameId(guestunkid, row.order_timestamp) || (!!foliounkid && sameId(foliounkid, row.foliounkid)),
      );
    const own = (await this.listOfDevice(filter)).list.filter(waits);
    const listed = await this.listOfBackOffice(filter);
    const list = [...listed.list.filter((row) => !waits(row)), ...own];
    return { list, count: Number(listed.count) + list.length - listed.list.length };
  }

  private async listOfBackOffice(filter: RunningFilter): Promise<OrderList> {
    const reply = await this.internetService.whileReachable((signal) =>
      this.API.doPost<unknown, OrderList>(tunnel('order/list', filter), signal),
    );
    if (isSuccess(reply)) return { list: reply.list, count: reply.count };
    const message = isNoSession(reply) ? 'Session Expired' : reply.message;
    this.failures.tell('Warning', message);
    throw { status: 'error', message };
  }

  private async listOfDevice(filter: RunningFilter): Promise<OrderList> {
    const place = filter.roomtableinfo;
    const list = (await this.databaseService.getOrderList()).filter(
      (row) =>
        // After a login at another outlet the device still holds the orders of the last.
        (!row.outletunkid || sameId(row.outletunkid, filter.outletunkid)) &&
        row.order_status === filter.order_status &&
        row.order_datetime.startsWith(filter.date) &&
        sameId(row.order_type_code, filter.order_type) &&
        (!place || sameId(row.tableunkid, place) || sameId(row.room_no, place)) &&
        (!filter.current_user_list_only || sameId(row.userunkid, this.common.getUserID())),
    );
    return { list, count: list.length };
  }
}
