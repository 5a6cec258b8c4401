import type { Numeric } from '../../core/records/values.ts';

/** One of the orders at a table or in a room. */
export interface StripOrder {
  guestunkid: string;
  /** Empty until the back office knows the order. */
  foliounkid?: string;
  display_order_no?: Numeric;
  due?: Numeric;
  /** Never saved. */
  isNew?: boolean;
  /** Has unsaved changes. */
  isDirty?: boolean;
}

/** One button of the strip: a single order with `orders` empty, or a table or room with its `orders`. */
export interface RunningOrderStripEntry extends Partial<StripOrder> {
  label: Numeric;
  order_type: Numeric;
  /** The table's id or the room's number. */
  groupedby?: string;
  orders: StripOrder[];
  isactive?: boolean;
}

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** The order screen sends the whole strip at every change; it changes in no other way. */
    'header:running-order-list': { action: 'list'; data: RunningOrderStripEntry[] };
  }
}
