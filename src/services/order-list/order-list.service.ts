import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isUnanswered, Refusal, SESSION_EXPIRED } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { isWaiting } from '../../core/database/local-orders.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { OrderColumnLayout } from '../../core/records/master-data.ts';
import { type Numeric, sameId } from '../../core/records/values.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { Failures } from '../../ui/failures.ts';
import { rowsOfDevice } from './device-list.rules.ts';
import type { OrderCounts, OrderList, OrderListFilter, OrderListRow } from './order-list.types.ts';

export type { OrderList, OrderListRow };

const MOST_OVER_NIGHT = 200;

function unreadable(error: unknown): never {
  throw new Refusal(SESSION_EXPIRED, error);
}

/** Lists of saved orders. When the back office can't be reached the device answers; the web has none, and rejects. */
@Injectable({ providedIn: 'root' })
export class OrderListService {
  private readonly API = inject(ApiService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('ORDEROPERATION');
  private readonly common = new Common();

  /** The working date's running orders that this user may see: what every other filter starts from. */
  runningFilter(): OrderListFilter {
    return {
      current_user_list_only: !this.common.hasPrivilege(Privilege.seeAllOrders),
      date: dateText(DateTimeUtil.getWorkingDateTime()),
      digits_after_decimal: this.common.getCurDigitsAfterDecimal(),
      order_status: 'running',
      order_type: '',
      outletunkid: this.common.getOutletID(),
      page_no: 1,
      page_size: 20,
      exclude_voided_by_splitormerge: '0',
    };
  }

  /** Of a type, perhaps of one table or room, or of some hotel stays. A refusal is told here, and rejects empty. */
  async getRunningOrders(
    order_type: Numeric,
    place = '',
    folioLinks = '',
    allUsers = false,
    page_size = 20,
  ): Promise<OrderList> {
    try {
      return await this.getList({
        ...this.runningFilter(),
        ...(allUsers && { current_user_list_only: false }),
        order_type,
        page_size,
        roomtableinfo: place || undefined,
        roomlinkmasterunkid: folioLinks.trim() || undefined,
      });
    } catch (error) {
      throw error instanceof Refusal ? this.failures.report(error) : error;
    }
  }

  /** One page. The device gives all its rows at once. */
  async getList(filter: OrderListFilter): Promise<OrderList> {
    const days = [filter, ...this.overNight(filter)];
    const [today, before] = await Promise.all(days.map((day) => this.listOfDay(day)));
    if (filter.page_no > 1 || !before?.list.length) return today;
    const { list, pageLength = list.length } = today;
    return { ...today, list: [...before.list, ...list], pageLength };
  }

  /**
   * They have to come from where the list has come from that they stand over. The device counts all its orders,
   * whatever the filter.
   */
  async getOrderCount(
    filter: OrderListFilter,
    isOfDevice = !AppPlatform.isWeb && !this.internetService.online,
  ): Promise<{ cnt?: OrderCounts }> {
    if (!isOfDevice) return this.countAtBackOffice(filter);
    return { cnt: await this.databaseService.getOrderCount().catch(unreadable) };
  }

  async setCustomColumn(customColumn: OrderColumnLayout[]): Reply {
    this.needConnection();
    const request = { userunkid: this.common.getUserID(), data: JSON.stringify({ customColumn }) };
    return accepted(await this.API.doPost(tunnel('user/setCustomColumn', request)));
  }

  async getDeliveryGuestPastOrders<Order = unknown>(guestunkid: string): Reply<Order[]> {
    this.needConnection();
    const request = { url: 'order/getguestpastordersnew', data: { guestunkid } };
    return accepted(await this.API.doGet<Order[]>(request));
  }

  private needConnection(): void {
    if (!this.internetService.isInternetConnected()) throw new Refusal('No internet!');
  }

  /**
   * Orders that run past midnight, or went up after an outage when their day had been closed, belong to the next day's
   * list, too: nobody else would take their money, and not everybody may look at other days.
   */
  private overNight(filter: OrderListFilter): OrderListFilter[] {
    const today = DateTimeUtil.getWorkingDateTime();
    const isLeftOut = filter.order_status && filter.order_status !== 'running';
    if (isLeftOut || filter.date !== dateText(today)) return [];
    today.setDate(today.getDate() - 1);
    return [
      { ...filter, date: dateText(today), order_status: 'running', page_no: 1, page_size: MOST_OVER_NIGHT },
    ];
  }

  private async countAtBackOffice(filter: OrderListFilter): Promise<{ cnt?: OrderCounts }> {
    const days = [filter, ...this.overNight(filter)];
    const [today, before] = await Promise.all(
      days.map((day) => this.read<{ cnt?: OrderCounts }>('order/getordercount', day)),
    );
    if (!today.cnt || !before?.cnt) return today;
    return { cnt: { ...today.cnt, running: Number(today.cnt['running']) + Number(before.cnt['running']) } };
  }

  private async listOfDay(filter: OrderListFilter): Promise<OrderList> {
    if (AppPlatform.isWeb) return this.listOfBackOffice(filter);
    if (!this.internetService.online) return this.listOfDevice(filter);
    try {
      return await this.listWithWaitingOrders(filter);
    } catch (error) {
      if (!isUnanswered(error)) throw error;
      return this.listOfDevice(filter);
    }
  }

  /** An order changed offline counts as the device has it, until it has gone up; it stands on the first page. */
  private async listWithWaitingOrders(filter: OrderListFilter): Promise<OrderList> {
    if (!(await this.databaseService.countWaitingOrders())) return this.listOfBackOffice(filter);
    // The device first: an order that goes up during the request would be in neither list.
    const waiting = (await this.databaseService.getAllOrders()).filter(isWaiting);
    const waits = (row: OrderListRow) =>
      waiting.some(
        ({ guestdata: { guestunkid, foliounkid } }) =>
          sameId(guestunkid, row.order_timestamp) || (!!foliounkid && sameId(foliounkid, row.foliounkid)),
      );
    const own = filter.page_no === 1 ? (await this.listOfDevice(filter)).list.filter(waits) : [];
    const listed = await this.listOfBackOffice(filter);
    const others = listed.list.filter((row) => !waits(row));
    const list = filter.sort_order === 'desc' ? [...own, ...others] : [...others, ...own];
    return { list, count: listed.count, pageLength: listed.list.length };
  }

  private async listOfBackOffice(filter: OrderListFilter): Promise<OrderList> {
    const { list, count } = await this.read<Partial<OrderList>>('order/list', filter);
    return { list: list ?? [], count: Number(count) };
  }

  private async listOfDevice(filter: OrderListFilter): Promise<OrderList> {
    const rows = await this.databaseService.getOrderList().catch(unreadable);
    const list = rowsOfDevice(rows, filter, this.common.getUserID());
    return { list, count: list.length, isOfDevice: true };
  }

  private async read<Extra>(path: string, filter: OrderListFilter): Reply<unknown, Extra> {
    return accepted(
      await this.internetService.whileReachable((signal) =>
        this.API.doPost<unknown, Extra>(tunnel(path, filter), signal),
      ),
    );
  }
}
