import { inject } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply } from '../../core/api/server-reply.ts';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { Privilege } from '../../core/privileges.ts';
import type { JsonText, Numeric } from '../../core/records/values.ts';
import type { ContactlessQueueRow } from './contactless.rules.ts';
import { refuseOffline } from './line-check.ts';

export interface QueueUpdate {
  foliounkid: string;
  order_no?: string;
  display_order_no?: string;
  /** The phone's push id; the empty text or "block" for none. */
  fcm_reg_id?: string;
}

export interface BlockedDevice {
  clddeviceunkid: string;
  device_info: JsonText | null;
}

/** By status in lower case: "pending", "accepted", "rejected", and whatever else the back office counts. */
export type QueueCounts = Partial<Record<string, Numeric>>;

const answered = <Data>(data: Data): Reply<Data> =>
  Promise.resolve({ status: 'success', statusCode: 200, message: '', data });

/** The requests to the contactless queue. They show nothing, and reject with a `Refusal` or a `RequestError`. */
export abstract class ContactlessClient {
  private readonly API = inject(ApiService);
  private readonly internetService = inject(NetworkStatusService);
  protected readonly storage = inject(StorageService);
  protected readonly common = new Common();

  get isActive(): boolean {
    return Number(this.storage.read('checkContactLessActive')) > 0;
  }

  _getOrders(status = '', tableunkid = ''): Reply<ContactlessQueueRow[]> {
    return this.isActive ? this._execCLD('contactless/tableorders', { status, tableunkid }) : answered([]);
  }

  _getRoomOrders(status = '', room_no = ''): Reply<ContactlessQueueRow[]> {
    return this.common.allowContactless(Privilege.roomService)
      ? this._execCLD('contactless/roomorders', { status, room_no })
      : answered([]);
  }

  _getOrderCount(): Reply<QueueCounts> {
    return this.isActive ? this._execCLD('contactless/getordercount') : answered({});
  }

  _getAllOrders(status: string): Reply<ContactlessQueueRow[]> {
    return this._execCLD('contactless/getallorders', { outletunkid: '', status });
  }

  _blockedDeviceList(): Reply<BlockedDevice[]> {
    return this._execCLD('contactless/blockeddevicelist');
  }

  _unblockDevice(clddeviceunkid: string): Reply {
    return this._execCLD('contactless/unblockdevice', { clddeviceunkid });
  }

  protected _updateStatus(queueunkid: string, status: string, extras: object): Reply<unknown, QueueUpdate> {
    return this._execCLD('contactless/updatestatus', { queueunkid, status, ...extras }, 'doPostArray');
  }

  protected async sendFCMNotification(
    fcm_reg_id: string | undefined,
    status: string,
    callback_url = '',
  ): Promise<void> {
    if (!fcm_reg_id || fcm_reg_id === 'block') return;
    const body = `Your order is ${status.toLowerCase()}.`;
    await this._execCLD('contactless/sendfcmnotification', {
      fcm_reg_id,
      title: 'Contactless Order',
      body,
      callback_url,
    });
  }

  private async _execCLD<Data, Extra = unknown>(
    path: string,
    data: object = {},
    method: 'doPost' | 'doPostArray' = 'doPost',
  ): Reply<Data, Extra> {
    refuseOffline(this.internetService);
    const request = tunnel(path, { ...data, outletunkid: this.common.getOutletID() });
    return accepted(await this.API[method]<Data, Extra>(request));
  }
}
