/*
 * Shapes the requests about online orders and hands back the replies that `accepted` lets through.
 * Everything takes one of two roads: `_execMorvel` names an operation and adds the outlet's
 * `morvel_ref_id`, while `_execVeltra` calls a url by GET or POST. Both refuse before sending when
 * there is no network. The getters and `day` at the end supply outlet, working date and user, and
 * read them anew whenever a request is built.
 */
import { inject } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Numeric } from '../../core/records/values.ts';
import { Failures } from '../../ui/failures.ts';
import type { HubOrder, PortalSwitch } from './hub-order.ts';
import { refuseOffline } from './line-check.ts';

export interface HubReply<Result = unknown> {
  status: string;
  message: string;
  resultValue: Result;
  code?: Numeric;
}

export interface Driver {
  driverid: string;
  drivername: string;
  mobile?: string;
}

/** Zomato answers with `code` and `masked_number`, Swiggy with the rest. */
export interface MaskedContact {
  code?: Numeric;
  masked_number?: string;
  statusCode?: Numeric;
  data?: { number?: string; pin?: Numeric };
  statusMessage?: string;
  message?: string;
}

export type SavedOrderCounts = Record<'placed' | 'preparing' | 'ready' | 'dispatched' | 'completed', Numeric>;

export interface SavedOrderQuery {
  /**
   * Any case will do: `_getSavedOrders` lowers it before it is sent.
   */
  status: string;
  pageno: number;
  pagesize: number;
  searchtext?: string;
  /** Counted back from the working date. */
  daysAgo?: number;
}

/** The requests to the hub and the delivery paths. They show nothing, and reject with a `Refusal` or a `RequestError`. */
export abstract class HubClient {
  protected readonly API = inject(ApiService);
  protected readonly internetService = inject(NetworkStatusService);
  protected readonly common = new Common();
  protected readonly failures = new Failures('DELIVERYMANAGER');

  _getMorvelOrders(): Promise<HubReply<HubOrder[]>> {
    return this._execMorvel('listorder');
  }

  _updateStatus(order_id: Numeric, status: string, extras: object, source: string): Promise<HubReply> {
    // `extras` is spread last, so a member of it named order_id, status or source replaces the
    // argument.
    return this._execMorvel('status_update', { order_id, status, source, ...extras });
  }

  _sendMorvelSocketData(data: object): Promise<HubReply> {
    return this._execMorvel('send_socket_data', data);
  }

  _getOutletDeliveryStatus(): Promise<HubReply<PortalSwitch[]>> {
    return this._execMorvel('outlet_delivery_status');
  }

  /**
   * The hub decides: only after it has accepted the switch is the back office told, and the caller
   * gets the hub's reply without waiting for that second call.
   */
  async _updateOutletDeliveryStatus(data: { status: PortalSwitch }): Promise<HubReply> {
    const reply = await this._execMorvel('update_outlet_delivery_status', data);
    const { food_portal: portal, outlet_delivery_status: status } = data.status;
    const change = { portal, status, userunkid: this.common.getUserID(), ...this.outlet };
    // `_execVeltra` is async, so even its refusal for want of a network arrives as a rejection and
    // ends in the log here. Without the catch it would be an unhandled one.
    this._execVeltra('Post', 'morvel/portalstatus', change).catch(this.failures.log);
    return reply;
  }

  _updateItemStock(data: object): Promise<HubReply> {
    return this._execMorvel('update_item_stock', data);
  }

  _getMaskMobileNo(
    order_id: Numeric,
    operation: 'zomatoMaskContactDetail' | 'swiggyMaskContactDetail',
  ): Promise<HubReply<MaskedContact>> {
    return this._execMorvel(operation, { order_id });
  }

  _requestAdditionalDriver(orderId: string): Promise<HubReply> {
    return this._execMorvel('additional_driver', { orderId });
  }

  _trackDriver(order_id: Numeric): Promise<HubReply> {
    return this._execMorvel('track_driver', { order_id });
  }

  _autoCancelOrder({ order }: HubOrder): Promise<HubReply> {
    // Travels as JSON text inside the data, not as a nested object. A text id such as "4711"
    // becomes the number 4711.
    const statusdata = JSON.stringify({
      order_id: Number(order.details.ref_id),
      action: 'timeout',
      reason: 'Order got timeout',
      Status: 'Cancelled',
      outlet_id: this.common.getFromTerminalConfig('morvel_ref_id'),
    });
    return this._execMorvel('autoCancelOrder', { statusdata });
  }

  _getSavedOrdersCount(): Reply<SavedOrderCounts> {
    return this._execVeltra('Get', 'delivery/getordercount', { ...this.day(), ...this.whose });
  }

  /**
   * `page` holds what the other names leave over, pageno and pagesize. Without `daysAgo` the
   * default of `day` applies, and the current working date is asked for.
   */
  _getSavedOrders({ status, searchtext = '', daysAgo, ...page }: SavedOrderQuery): Reply<HubOrder[]> {
    const query = { ...this.day(daysAgo), status: status.toLowerCase(), ...page, ...this.whose, searchtext };
    return this._execVeltra('Post', 'delivery/deliveryorderdetail', query);
  }

  /**
   * Uses the same url as `_getSavedOrders`, but sends neither a date nor the user. An
   * `outletunkid` in the filter comes after the own one and replaces it.
   */
  _getOrder(
    filter: { merchant_ref_id: Numeric; outletunkid?: string } | { foliounkid: Numeric },
  ): Reply<HubOrder[]> {
    return this._execVeltra('Post', 'delivery/deliveryorderdetail', { ...this.outlet, ...filter });
  }

  _getDriverList(): Reply<Driver[]> {
    return this._execVeltra('Post', 'delivery/getdriver', this.outlet);
  }

  /**
   * Called with the folio alone, it sends an empty id and name, still with a time of assignment.
   */
  _assignDriver(foliounkid: Numeric, driverunkid = '', drivername = ''): Reply {
    const driver_assigned_at = DateTimeUtil.getWorkingDateTimeString();
    const assignment = { foliounkid, driverunkid, drivername, driver_assigned_at };
    return this._execVeltra('Post', 'delivery/updatedriver', assignment);
  }

  _addRequestDriverPOS(orderId: string): Reply {
    return this._execVeltra('Post', 'delivery/updateriderrequest', { orderId });
  }

  /**
   * `Result` is the caller's word for what `resultValue` holds; nothing here checks its shape.
   */
  async _execMorvel<Result>(operation: string, data: object = {}): Promise<HubReply<Result>> {
    refuseOffline(this.internetService);
    const authcode = this.common.getFromTerminalConfig('morvel_ref_id');
    // The data stays nested beside the authcode, so no member of it can overwrite the code.
    return accepted(await this.API.morvel2<unknown, HubReply<Result>>(tunnel(operation, { data, authcode })));
  }

  /**
   * A GET hands url and data over as they are, a POST wraps them with `tunnel`; the check of the
   * reply is common to both.
   */
  protected async _execVeltra<Data>(method: 'Get' | 'Post', url: string, data: object): Reply<Data> {
    refuseOffline(this.internetService);
    const reply =
      method === 'Get' ? this.API.doGet<Data>({ url, data }) : this.API.doPost<Data>(tunnel(url, data));
    return accepted(await reply);
  }

  protected get outlet(): { outletunkid: string } {
    return { outletunkid: this.common.getOutletID() };
  }

  private day(daysAgo = 0): object {
    const day = DateTimeUtil.getWorkingDateTime();
    // `setDate` rolls over the month by itself: on 2 March with `daysAgo` 3 it gets -1, which is
    // 27 February, or the 28th in a leap year.
    day.setDate(day.getDate() - daysAgo);
    return { ...this.outlet, filterdate: DateTimeUtil.obj2strDate(day) };
  }

  private get whose(): object {
    // The flag is the privilege turned round: whoever may see all orders sends false. The user's
    // id goes along in both cases.
    const current_user_list_only = !this.common.hasPrivilege(Privilege.seeAllOrders);
    return { current_user_list_only, userunkid: this.common.getUserID() };
  }
}
