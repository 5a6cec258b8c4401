import type { OrderRecord } from '../../../order/engine/order-record.ts';
import type { TableOrderCard } from '../../../services/dine-in/table-orders.ts';
import type { QueueEntry } from '../../../services/online-orders/online-topics.ts';
import type { OrderKeys } from '../../../services/order-actions/order-actions.service.ts';

/** Without `orderInfo` when the order could not be read. */
export type FullCard = TableOrderCard & { orderInfo?: OrderRecord };

export interface PanelOrders {
  running: FullCard[];
  /** From guests' phones, waiting to be accepted. */
  pending: readonly QueueEntry[];
}

export type PanelTab = keyof PanelOrders;

/** What the panel leaves to its page. */
export type PanelRequest =
  | { action: 'NEWORDER' | 'REFRESHORDERS'; data?: undefined }
  | { action: 'RECALL' | 'SETTLE' | 'POST'; data: OrderKeys };
