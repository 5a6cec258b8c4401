import { Privilege } from '../../core/privileges.ts';
import type { OrderTypeKey } from '../../core/records/session-records.ts';
import type { TextKey } from '../../core/texts/text.ts';
import type { PageName } from '../pages.ts';

export const MenuGroup = { Ordering: 1, Manager: 2, Inventory: 3, Other: 4, StoreManager: 5 } as const;
export type MenuGroup = (typeof MenuGroup)[keyof typeof MenuGroup];

/** "page" becomes the root; "web" is a module of the web back office; "action" is the menu's own. */
export type Opens = 'page' | 'modal' | 'newOrder' | 'web' | 'action';

export interface MenuRow {
  defaultPageName: string;
  /** A caption, or a fixed text. */
  title: TextKey | { fixed: string };
  /** Empty: the entry has a rule of its own. */
  privilege: Privilege | '';
  /** The page or dialog that opens, if any. */
  componentName: PageName | '';
  icon: string;
  opens: Opens;
  requireInternet: boolean;
  /** Of the ordering entries: the type's code, and its switch in the outlet. */
  orderType?: number;
  needs?: OrderTypeKey;
}

export interface MenuEntry extends MenuRow {
  pagetitle: string;
  group: MenuGroup;
}

function row(
  defaultPageName: string,
  title: MenuRow['title'],
  privilege: MenuRow['privilege'],
  componentName: MenuRow['componentName'],
  icon: string,
  more: Partial<MenuRow> = {},
): MenuRow {
  return {
    defaultPageName,
    title,
    privilege,
    componentName,
    icon,
    opens: 'page',
    requireInternet: true,
    ...more,
  };
}

const P = Privilege;
const OFFLINE = { requireInternet: false };
const MODAL = { opens: 'modal' } as const;
const NEW_ORDER = { opens: 'newOrder', ...OFFLINE } as const;

// prettier-ignore
export const ORDERING_MENU = [
  row('DINEIN', 'navigation.lbl21', P.dineIn, 'DineInPage', 'restaurant-outline', { orderType: 1, needs: 'dinein', ...OFFLINE }),
  row('TAKEAWAY', 'navigation.lbl22', P.takeAway, 'OrderscreenPage', 'bag-handle-outline', { orderType: 2, needs: 'takeaway', ...NEW_ORDER }),
  row('ROOMSERVICE', 'navigation.lbl23', P.roomService, 'RoomServicePage', 'bed-outline', { orderType: 3, needs: 'roomservice' }),
  row('DELIVERYMANAGER', 'navigation.lblDeliveryManager', P.deliveryManager, 'DeliveryManagerPage', 'bicycle-outline', { orderType: 4, needs: 'delivery' }),
  row('NOCHARGE', 'navigation.lbl_nocharge', P.noCharge, 'OrderscreenPage', 'gift-outline', { orderType: 5, needs: 'nocharge', ...NEW_ORDER }),
  row('ORDERSUMMARY', 'navigation.lbl50', P.orderSummary, 'OrderSummaryPage', 'receipt-outline', OFFLINE),
];

// prettier-ignore
export const MANAGER_MENU = [
  row('DASHBOARD', 'navigation.lbl32', P.dashboard, 'DashboardPage', 'stats-chart-outline'),
  row('REPORT', 'navigation.lbl27', P.reports, 'ReportPage', 'document-text-outline'),
  row('MINIREPORT', 'navigation.lbl_cashier_report', P.reports, 'CashierReportPage', 'calculator-outline'),
  row('ACCOUNTLOOKUP', 'navigation.lbl30', P.accountLookup, 'AccountLookupPage', 'wallet-outline'),
  row('TRANSACTIONLOCK', 'navigation.lbl28', P.transactionLock, 'TransactionLockModal', 'lock-closed-outline', MODAL),
  row('BLOCKLIST', 'navigation.lbl_blocked_devices', P.dineIn, 'BlockedDeviceListModal', 'ban-outline', MODAL),
  row('SHIFTMANAGEMENT', 'shiftmanagement.lbl_shiftmanagement', '', 'ShiftManagementPage', 'time-outline'),
  row('SHIFTMANAGER', 'navigation.lbl_shiftmanager', P.shiftManager, 'ShiftManagerPage', 'timer-outline'),
  row('DAYCLOSE', 'navigation.lbl33', P.dayClose, 'DayClosePage', 'moon-outline'),
  row('NOSALE', 'navigation.lbl_nosale', P.noSale, '', 'file-tray-outline', { opens: 'action' }),
];

/** Phones and the desktop do their inventory in the web back office, which has these pages too. */
// prettier-ignore
export const WEB_INVENTORY = row('INVENTORY', { fixed: 'Inventory' }, P.inventory, 'PurchaseOrderPage', 'cube-outline', { opens: 'web' });

// prettier-ignore
export const INVENTORY_MENU = [
  row('PURCHASEORDER', 'navigation.lbl_purchaseorder', P.purchaseOrder, 'PurchaseOrderPage', 'clipboard-outline'),
  row('GOODSRECEIPTNOTE', 'navigation.lbl_purchasegrn', P.goodsReceipt, 'GoodReceiptNotePage', 'download-outline'),
  row('PHYSICALSTOCK', 'navigation.lbl_phystock', P.physicalStock, 'PhysicalStockPage', 'cube-outline'),
  row('STOCKADJUSTMENT', 'navigation.lbl_psadjust', P.stockAdjustment, 'StockAdjustmentPage', 'medkit-outline'),
  row('MANUFACTURING', 'navigation.lbl_manufecture', P.manufacturing, 'ManufacturingPage', 'construct-outline'),
  row('STOCKTRANSFERDETAIL', 'navigation.lbl_stocktrasfer', P.stockTransfer, 'StockTransferPage', 'swap-horizontal-outline'),
  row('MARKETLIST', 'navigation.lbl_marketlist', P.marketList, 'MarketListPage', 'basket-outline'),
  row('INDENT', 'navigation.lbl_indent', P.indent, 'IndentPage', 'list-outline'),
  row('GOODSRETURN', 'navigation.lbl_goodsreturn', P.goodsReturn, 'GoodsReturnPage', 'return-up-back-outline'),
];

// prettier-ignore
export const OTHER_MENU = [
  row('ITEMLOOKUP', 'itemlookup.lbl_itemlookup', P.itemLookup, 'ItemLookupPage', 'search-outline'),
  row('GuestDatabase', 'navigation.lbl51', P.guestDatabase, 'GuestDatabasePage', 'people-outline'),
  row('SHORTCUTLIST', 'navigation.lbl_keyboardshortcut', '', 'ShortcutListComponent', 'keypad-outline', { ...MODAL, ...OFFLINE }),
  row('PeripheralSettings', { fixed: 'Peripheral Settings' }, P.peripheralSettings, 'PeripheralSettingsPage', 'print-outline'),
];
