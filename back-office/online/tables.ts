import type { OrderRecord } from '../../src/order/engine/order-record.ts';
import type { HubOrderDetails } from '../../src/services/online-orders/hub-order.ts';
import { table } from '../core/store.ts';

/** What the hub knows of a marketplace's order; its lines and money are in the folio. */
export interface MarketOrder {
  ref_id: string;
  foliounkid: string;
  outlet: string;
  /** In lower case. */
  source: string;
  platform_ref_id: string;
  /** An `OnlineOrderStatus` word. */
  status: string;
  /** In ms. */
  orderedAt: number;
  /** Times, rider and complaints, under the names that terminals read. */
  details: Partial<HubOrderDetails>;
}

export interface Portal {
  id: string;
  outlet: string;
  food_portal: string;
  outlet_delivery_status: 0 | 1;
  help_url?: string;
  reason: string;
  username: string;
}

/** An order from a guest's phone. */
export interface QueueRow {
  cldorderqueueunkid: string;
  outletunkid: string;
  device_UUID: string;
  status: 'PENDING' | 'ACCEPTED' | 'REJECTED';
  order: OrderRecord;
  foliounkid?: string;
}

export interface BlockedDevice {
  clddeviceunkid: string;
  outletunkid: string;
  device_UUID: string;
  device_info: string;
}

export const marketOrders = table<MarketOrder, 'ref_id'>('market_order', 'ref_id', ['foliounkid', 'outlet']);
export const portals = table<Portal, 'id'>('portal', 'id', ['outlet']);
export const queue = table<QueueRow, 'cldorderqueueunkid'>('queue', 'cldorderqueueunkid', ['outletunkid']);
export const blockedDevices = table<BlockedDevice, 'clddeviceunkid'>('blocked_device', 'clddeviceunkid');
