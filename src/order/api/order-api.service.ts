import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isAccepted, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { VoidedOrderNotice } from '../../core/guest-message.ts';
import type { MenuStock } from '../../core/records/master-data.ts';
import type { Numeric } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { OrderDataFilter } from '../engine/order-data-filter.ts';
import { ABSORBED, type ContactlessData, type OrderRecord, type VoidKind } from '../engine/order-record.ts';
import { readOrder } from '../engine/read-order.ts';
import { TypedNames } from './typed-names.ts';

/** Orders by their client key. */
export type OrderMap = Record<string, OrderRecord>;
export type RegroupOperation = 'SPLIT' | 'MERGE' | 'OTHER';

export interface SavedOrders {
  saved_orders?: { guestunkid: string; oldguestunkid?: string; foliounkid: Numeric }[];
}

export interface VoidReply {
  stockitem?: MenuStock[];
  /** One entry for each voided order. */
  notification_data?: (Omit<VoidedOrderNotice, 'orderdata'> & { foliounkid: Numeric })[];
  contactless?: ContactlessData[];
}

/** The back office's paths for whole orders. Shows nothing and logs nothing; several ids are joined by ",". */
@Injectable({ providedIn: 'root' })
export class OrderApiService {
  private readonly API = inject(ApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly typedNames = inject(TypedNames);
  private readonly common = new Common();

  /** `status` is "success", "orderchanged" or a refusal. */
  syncOrder(orders: OrderMap): Reply<unknown, { foliounkid: Numeric; stockitem?: MenuStock[] }> {
    const body = { ...tunnel('order/save', sentForms(orders)), ...this.outlet };
    return this.internetService.whileReachable((signal) => this.API.doSyncOrder(body, signal));
  }

  syncMultipleOrder(orders: OrderMap): Reply<unknown, SavedOrders> {
    return this.API.doSyncOrder(tunnel('order/saveall', sentForms(orders)));
  }

  saveSpliteMergeTransfer(
    orders: OrderMap,
    operation: RegroupOperation = 'OTHER',
  ): Reply<unknown, SavedOrders> {
    return this.API.doSyncOrder(tunnel('order/save_splite_merge_transfer', sentForms(orders, operation)));
  }

  /** One order for one id; for several, joined by ",", the list of them. */
  getOrderData(foliounkids: `${string},${string}`): Promise<OrderRecord[]>;
  getOrderData(foliounkid: string): Promise<OrderRecord>;
  async getOrderData(foliounkid: string): Promise<OrderRecord | OrderRecord[]> {
    const orders = await this.getmultiOrderData(foliounkid);
    if (foliounkid.includes(',')) return orders;
    const order = orders.at(0);
    if (!order) throw new Refusal(text('order.lbl_not_found'));
    return order;
  }

  async getmultiOrderData(foliounkid: string): Promise<OrderRecord[]> {
    const { data } = await this.post<OrderRecord[]>('order/get', { ...this.outlet, foliounkid });
    return this.typedNames.restore(data.map((order) => readOrder(order)));
  }

  voidOrder(
    foliounkid: string,
    voidedby: string,
    reasonunkid = '',
    voidType: VoidKind,
  ): Reply<unknown, VoidReply> {
    const menuitemstockisactive = this.common.menuitemstockisactive();
    const request = { foliounkid, reasonunkid, voidedby, voidType, ...this.outlet, menuitemstockisactive };
    return this.API.doVoidOrder<unknown, VoidReply>(tunnel('order/void', request)).then(accepted);
  }

  /** What a no-charge account has paid in the day or month up to `enddate`. */
  getncAccountAmount(
    ncaccountunkid: string,
    type: string,
    enddate: string,
  ): Reply<unknown, { paymentTotal: Numeric }> {
    return this.post('cashiering/getNoChargeAccountBalance', {
      ncaccountunkid,
      type,
      enddate,
      ...this.outlet,
    });
  }

  /** Those of the orders that hold payments already. */
  async getPostedPaymentIds(foliounkids: string): Promise<unknown[]> {
    return (await this.post<unknown[]>('order/getpostedpayment', { ...this.outlet, foliounkids })).data;
  }

  async updateTerminalData(terminal: object, path: string): Reply {
    const reply = await this.API.doPostArray(tunnel(path, terminal));
    if (!isAccepted(reply, 'Success')) throw false;
    return reply;
  }

  /** `islock` is the text "true" while somebody else holds one of the orders. */
  checkIsGuestLock(foliounkid: string): Reply<{ islock?: string } | undefined> {
    return this.read('frontservice/checkisguestlock', { foliounkid });
  }

  saveOrderCancelReason(entry: { foliounkid: string; description: string; operation: string }): Reply {
    return this.API.doPost(tunnel('frontservice/frontaudittrail', entry));
  }

  /** `counter` is the count with this print. */
  updatePrintCount(foliounkid: string, countertype: 'GUESTCHECK' | 'RECEIPT', counter: number): Reply {
    return this.post('order/updatePrintCount', { foliounkid, countertype, counter });
  }

  updateTableNotification(request: object): Reply {
    return this.API.doPost(tunnel('frontservice/updateNotificationIcon', request));
  }

  /** Moves orders to another table. */
  updateTableunkid(request: { foliounkid: string; tableunkid: string }): Reply {
    return this.API.doPost(tunnel('frontservice/updateGuestTransfer', request));
  }

  private get outlet(): { outletunkid: string } {
    return { outletunkid: this.common.getOutletID() };
  }

  private post<Data = unknown, Extra = unknown>(path: string, request: object): Reply<Data, Extra> {
    return this.read<Data, Extra>(path, request).then(accepted);
  }

  private read<Data, Extra>(path: string, request: object): Reply<Data, Extra> {
    return this.internetService.whileReachable((signal) => this.API.doPost(tunnel(path, request), signal));
  }
}

function sentForms(orders: OrderMap, operation_name?: RegroupOperation): object {
  const central = Common.manageCentralizeOrder();
  const entries = Object.entries(orders).map(([key, order]) => {
    const absorbed = operation_name && order.guestdata.updated === ABSORBED;
    const sent = OrderDataFilter.filterOrderData(absorbed ? headerOnly(order) : order);
    // It stands on the order's tickets.
    const hasOwnNumber = !sent.guestdata.foliounkid && !!sent.guestdata.display_order_no;
    const manageordno = hasOwnNumber ? sent.guestdata.manageordno : central;
    return [key, { ...sent, guestdata: { ...sent.guestdata, manageordno, operation_name } }] as const;
  });
  return Object.fromEntries(entries);
}

function headerOnly({ guestdata, trandata, menuitemstockisactive }: OrderRecord): OrderRecord {
  return { guestdata, orderdata: [], trandata, menuitemstockisactive } as Partial<OrderRecord> as OrderRecord;
}
