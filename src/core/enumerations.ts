type ValueOf<T> = T[keyof T];

export const OrderStatusFilter = {
  All: '',
  Running: 'running',
  Settled: 'settled',
  Voided: 'voided',
  Pending: 'pending',
} as const;
export type OrderStatusFilter = ValueOf<typeof OrderStatusFilter>;

export const OrderTypeCode = {
  All: '',
  DineIn: 1,
  TakeAway: 2,
  RoomService: 3,
  Delivery: 4,
  NoCharge: 5,
} as const;
export type OrderTypeCode = ValueOf<typeof OrderTypeCode>;

export const OnlineOrderType = { delivery: 'Delivery', takeaway: 'Takeaway' } as const;
export type OnlineOrderType = ValueOf<typeof OnlineOrderType>;

/** Compared without regard to case. */
export const OnlineOrderStatus = {
  placed: 'Placed',
  confirmed: 'Confirmed',
  acknowledged: 'Acknowledged',
  cancelled: 'Cancelled',
  prepared: 'Prepared',
  foodready: 'FoodReady',
  dispatched: 'Dispatched',
  completed: 'Completed',
  onhold: 'OnHold',
  returned: 'Returned',
} as const;
export type OnlineOrderStatus = ValueOf<typeof OnlineOrderStatus>;

/** The numbers in the keys of guest messages that wait for a connection. */
export const NotificationEvent = {
  ONORDERPLACEMENT: 1,
  ONORDERSETTLEMENT: 2,
  PROMOTIONALNOTIFICATION: 3,
  ONVOIDORDER: 4,
  ONNEWORDERGENERATION: 5,
  ONDAYCLOSE: 6,
  ONRECEIPTPRINTING: 7,
  ONDISPATCH: 8,
} as const;
export type NotificationEvent = ValueOf<typeof NotificationEvent>;

export const ReportAction = {
  PRINT: 'print',
  VIEW: 'view',
  REPORT: 'report',
  RESET: 'reset',
  EXPORTXLXS: 'xlxs',
  XREPORT: 'xreport',
} as const;
export type ReportAction = ValueOf<typeof ReportAction>;

/**
 * What a reason is asked for (`ReasonPicker`). The back office keeps the reasons by these numbers, so it must know a new
 * one, too; the demo's are in `back-office/seed/demo/catalog.json`.
 */
export const ReasonType = {
  VoidPayment: 1,
  VoidOrder: 2,
  VoidItem: 3,
  VoidExtraCharge: 4,
  CancelOrder: 5,
  VoidStockDocument: 6,
  RemoveStockLine: 7,
  PreparationRemark: 8,
} as const;
export type ReasonType = ValueOf<typeof ReasonType>;
