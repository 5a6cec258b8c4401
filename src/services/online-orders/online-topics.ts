import type { Numeric } from '../../core/records/values.ts';
import type { GuestOrder, HubOrder } from './hub-order.ts';

/** An order in the contactless queue. */
export interface QueueEntry {
  queueunkid: string;
  device_id: string;
  outletunkid?: string;
  orderInfo: GuestOrder;
}

/** What this terminal has done with a queue entry. */
export interface QueueOutcome {
  status: 'ACCEPTED' | 'REJECTED';
  queueunkid: string;
  device_id: string;
  outletunkid?: string;
  foliounkid?: string;
  block?: 0 | 1;
}

/** An event of the hub or the relay, whose `data` nobody has checked yet, or a notice about their line. */
export interface ChannelNotice {
  type: string;
  data?: unknown;
  retryNow?: () => void;
  reloadSystem?: () => void;
}

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    'morvel:new-notification': ChannelNotice;
    /** A push message was tapped while the application was in the background. */
    'morvel:notification-clicked': ChannelNotice;
    'morvel:new-order': HubOrder;
    /** Both members are empty when any order may have changed. */
    'morvel:status-update': { ref_id: Numeric; status: string };
    /** The hub has news of this order, whoever is signed in. Without an id, any may be meant. */
    'morvel:order-changed': Numeric | undefined;
    /** A channel stands: what was sent before has to be asked for. True after the line had been lost. */
    'morvel:connected': boolean;
    'contactless:connected': boolean;
    /** What the relay has passed on, or a notice about its line. Anybody may send there: see `GuestQueue`. */
    'contactless:new-notification': ChannelNotice;
    'contactless:order-manipulated-notification': ChannelNotice;
    /** The guests' waiting orders, oldest first, when they are others than before. */
    'contactless:queue-changed': QueueEntry[];
    /** A guest has paid an order at the back office. */
    'contactless:order-paid': QueueEntry;
    'contactless:status-update': QueueOutcome;
    /** The queue is not as this terminal thought. */
    'contactless:update-orders': undefined;
    /** These pages show the guests' waiting orders themselves. */
    'dinein:page-loaded': undefined;
    'roomservice:page-loaded': undefined;
    'item-lookup:update-stock-notification': undefined;
  }
}
