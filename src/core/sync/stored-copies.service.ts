import { inject, Injectable } from '@angular/core';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { readOrder } from '../../order/engine/read-order.ts';
import { isSameOrder, type OrderIdentity } from '../../order/engine/stored-ids.ts';
import { ApiService } from '../api/api.service.ts';
import { accepted } from '../api/refusal.ts';
import { tunnel } from '../api/request-body.ts';
import { Common } from '../common.ts';
import { DateFormatService } from '../dates/date-format.service.ts';
import type { Numeric } from '../records/values.ts';
import { chunks, FETCH_SIZE } from './sync-plan.ts';

const PAGE_SIZE = 999;
/** An order whose key was taken gets one that is still about its time, since floors count from that. */
const KEY_MOVES_BY = 60;
const STATES = ['running', 'settled', 'voided'];

interface Row {
  foliounkid: Numeric;
  /** The client key, which isn't the device's own if another order had that. */
  order_timestamp: Numeric;
  display_order_no: string;
}

/** Looks up what the back office holds of orders that were sent without being read back. */
@Injectable({ providedIn: 'root' })
export class StoredCopies {
  private readonly API = inject(ApiService);
  private readonly common = new Common();
  private readonly formatDate = new DateFormatService();

  /** For each order its copy, if there is one. Rejects when that can't be told. */
  async of(orders: OrderIdentity[], signal?: AbortSignal): Promise<(OrderRecord | undefined)[]> {
    const withoutId = orders.filter(({ guestdata }) => !guestdata.foliounkid);
    const ids = [
      ...orders.flatMap(({ guestdata }) => guestdata.foliounkid || []),
      ...(await this.idsUnderKeysOf(withoutId, signal)),
    ];
    const copies: OrderRecord[] = [];
    for (const some of chunks(ids, FETCH_SIZE)) {
      const { data } = await this.ask<{ data?: OrderRecord[] }>(
        'order/get',
        { foliounkid: some.join() },
        signal,
      );
      copies.push(...(data ?? []).map((copy) => readOrder(copy)));
    }
    return orders.map((order) => copies.find((copy) => isSameOrder(order, copy)));
  }

  /** In every state: an order that went up paid never was among the running ones. */
  private async idsUnderKeysOf(orders: OrderIdentity[], signal?: AbortSignal): Promise<string[]> {
    if (!orders.length) return [];
    const keys = orders.map(({ guestdata }) => Number(guestdata.guestunkid));
    const isAbout = (key: number) => keys.some((own) => key >= own && key <= own + KEY_MOVES_BY);
    const numbers = new Set(orders.flatMap(({ guestdata }) => guestdata.display_order_no || []));
    const today = this.formatDate.getYMDDate(this.formatDate.getWorkingdate());
    const daysOf = ({ guestdata }: OrderIdentity) => [
      guestdata.time.slice(0, 10),
      ...(guestdata.earlierDays ?? []),
    ];
    const days = new Set([...orders.flatMap(daysOf), today]);
    const lists = [...days].flatMap((day) => STATES.map((state) => this.list(day, state, signal)));
    const rows = (await Promise.all(lists)).flat();
    return rows
      .filter((row) => isAbout(Number(row.order_timestamp)) || numbers.has(row.display_order_no))
      .map((row) => String(row.foliounkid));
  }

  private async list(date: string, order_status: string, signal?: AbortSignal, first = 1): Promise<Row[]> {
    const filter = {
      date,
      order_status,
      order_type: '',
      current_user_list_only: false,
      digits_after_decimal: this.common.getCurDigitsAfterDecimal(),
      page_no: first,
      page_size: PAGE_SIZE,
    };
    const { list = [] } = await this.ask<{ list?: Row[] }>('order/list', filter, signal);
    if (list.length !== PAGE_SIZE) return list;
    return [...list, ...(await this.list(date, order_status, signal, first + PAGE_SIZE))];
  }

  private async ask<Answer>(path: string, request: object, signal?: AbortSignal): Promise<Answer> {
    const body = tunnel(path, { ...request, outletunkid: this.common.getOutletID() });
    return accepted(await this.API.doPost<unknown, Answer>(body, signal));
  }
}
