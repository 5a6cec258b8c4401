import type {
  ModifierLine,
  OrderHeader,
  OrderItemLine,
  OrderRecord,
} from '../../../order/engine/order-record.ts';
import type { LineAction } from '../../../order/items/line-action.ts';
import type { OrderChoice } from '../order-screen.types.ts';

/** Where a card stands. In the panel of a table or room it only shows the order. */
export type CardHost = 'ORDERSCREEN' | 'TABLEACTION';

/** A tap on a line or on one of its modifiers. `item` is the order's own record, `index` its position. */
export type LineActionEvent =
  | { action: Exclude<LineAction, 'showModifInfo'>; item: OrderItemLine; index: number; product?: undefined }
  | { action: 'showModifInfo'; item: ModifierLine; index: number; product: OrderItemLine };

/** `metadata` is there only in the panel of a table or room. */
export interface CardOrder extends OrderRecord {
  metadata?: { finalTotal: number; canEdit: boolean; isContactless: boolean; expanded: boolean };
}

export type CardHeaderEvent =
  | { action: 'order-change'; data: OrderChoice }
  | { action: 'guest-information-changed'; data: OrderHeader }
  | { action: 'bulk-operation' | 'expand' | 'recall' | 'cld_view_order'; data: Record<string, never> };
