/** The codes of a user's general list. */
export const Privilege = {
  // Pages
  peripheralSettings: '37',
  backOffice: '47',
  dashboard: '150',
  /** Also contactless ordering and its blocked devices. */
  dineIn: '151',
  takeAway: '152',
  orderSummary: '154',
  reports: '155',
  transactionLock: '156',
  guestDatabase: '157',
  accountLookup: '158',
  itemLookup: '159',
  dayClose: '160',
  roomService: '170',
  deliveryManager: '189',
  noCharge: '251',
  noSale: '313',

  // Orders
  newOrder: '72',
  assignWaiter: '73',
  unassignWaiter: '74',
  recallRunningOrder: '75',
  settleOrder: '76',
  transferTable: '80',
  splitOrder: '81',
  mergeOrders: '82',
  printGuestCheck: '83',
  orderDiscount: '85',
  /** Closing an order without saving its changes. */
  cancelOrder: '94',
  finishOrder: '95',
  printReceipt: '100',
  extraCharge: '124',
  voidEarlierOrder: '138',
  changeRatePlan: '164',
  reprintKot: '168',
  recallSettledOrder: '172',
  voidSettlement: '173',
  recallFrozenOrder: '178',
  seeAllOrders: '187',
  changeOwner: '188',
  chooseWaiter: '246',
  quickPay: '260',
  exceedCreditLimit: '261',
  voidRunningOrder: '267',
  voidSettledOrder: '268',
  reprintBill: '271',
  orderAfterDayCloseHours: '300',

  // Lines
  /** Firing a held item takes this code too. */
  sendToKitchen: '78',
  editQuantity: '84',
  itemDiscount: '86',
  holdItem: '87',
  fireItem: '88',
  holdCourse: '89',
  fireCourse: '90',
  addModifier: '91',
  voidItem: '92',
  exemptTax: '93',
  changeCourse: '96',
  changeSeat: '97',
  changeRemark: '98',
  orderInactiveItem: '166',
  orderFrozenItem: '269',
  orderOutOfStock: '357',

  // Shifts
  viewShiftBalance: '176',
  shiftManager: '182',
  startOwnShift: '183',
  printShiftReports: '348',

  // Inventory
  inventory: '192',
  purchaseOrder: '193',
  physicalStock: '209',
  goodsReceipt: '212',
  stockAdjustment: '213',
  manufacturing: '214',
  stockTransfer: '226',
  indent: '238',
  marketList: '239',
  goodsReturn: '263',
} as const;
export type Privilege = (typeof Privilege)[keyof typeof Privilege];

/** The codes of a user's order list. Being system-defined doesn't grant these. */
export const OrderListPrivilege = { hideSettledOrders: '345', hideVoidedOrders: '346' } as const;
