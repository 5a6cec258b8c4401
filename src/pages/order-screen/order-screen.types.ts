import type { Numeric } from '../../core/records/values.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';

export type { UnsavedOrderEntry } from '../../services/order-actions/unsaved-orders.ts';

/** The page to return to. */
export type OrderScreenOrigin = 'ORDERSUMMARY' | 'DINEIN' | 'ROOMSERVICE' | 'DELIVERY' | 'CONTACTLESS';

export interface OrderScreenParams {
  /** A new order (`isNewOrder` 1) or a recalled one. */
  orderInfo: OrderRecord;
  openFrom?: OrderScreenOrigin;
  /** Opens the settlement dialog as soon as the page is shown. */
  openSettlement?: boolean;
  /** Only its presence counts. */
  multiModeTakeAway?: unknown;
}

export type OrderAction =
  'appliedExtraCharge' | 'appliedDiscount' | 'closeOrder' | 'printReceipt' | 'saveOrder' | 'settleOrder';

/** The button bar's `onOrderAction`, which the menu side passes on as `callOrderDetail`. */
export interface OrderActionEvent {
  action: OrderAction;
  data: OrderRecord;
  printAndSave: boolean;
}

/** The order side's `onOrderDetailAction`. */
export interface OrderDetailEvent {
  action: 'quickPay' | 'settleByDefault' | 'postNfinish' | 'detailViewer' | 'guestdata-changed';
  data: OrderRecord;
}

/** Another order to turn to: the order side's `onOrderSelectedFromRunningOrderList`, the header's "recall-order". */
export interface OrderChoice {
  guestunkid: string;
  foliounkid?: string;
  due?: Numeric;
  isNew?: boolean;
}

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** A request to save the order with that client key has ended, in whatever way. */
    'electron:ordersaved': string;
    /** Asks the button bar to save the no-charge order; the payload is `printAndSave`. */
    'order-screen:save-no-charge': boolean;
  }
}
