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

export interface NewStripOrder extends Pick<
  StripOrder,
  'guestunkid' | 'foliounkid' | 'display_order_no' | 'isNew'
> {
  order_type: Numeric;
  /** It belongs to the table or room `parentId`. */
  isChild?: boolean;
  parentId?: Numeric;
  parentName?: Numeric;
  setDirty?: boolean;
}

/** What the order screen tells the header; the strip changes in no other way. */
export type StripNotice =
  | { action: 'list'; data: RunningOrderStripEntry[] }
  | { action: 'add-new-order'; data: NewStripOrder }
  | { action: 'order-recall-success'; data: { guestunkid: string; foliounkid?: string } }
  | { action: 'modify-dirty-state'; data: { guestunkid: string; foliounkid?: string; state: boolean } }
  | { action: 'remove-order'; data: { guestunkid: string; foliounkid?: string; order_type?: Numeric } };

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    'header:running-order-list': StripNotice;
  }
}
