import type { Page } from '@playwright/test';
import type { PageName } from '../src/shell/pages.ts';
import { expect } from './expect.ts';

/** A page's element, then what is pressed from the user's first page on: selectors, or the names of buttons. */
export type Road = readonly [element: string, ...presses: string[]];

const TICK = 'tbody [role=checkbox]';

/** On a terminal in the Kitchen, for the manager, who lands on the order summary. */
export const KITCHEN = {
  OrderSummaryPage: ['page-ordersummary', 'Menu', 'Order summary'],
  DownloadPdfComponent: ['download-pdf', TICK, 'Create PDF'],
  CustomReceiptComponent: ['custom-receipt', TICK, 'Reprint receipt'],
  ReprintModal: ['reprint-modal', TICK, 'Reprint KOT'],
  DineInPage: ['page-dinein', 'Menu', 'Dine-in'],
  RoomServicePage: ['page-room-service', 'Menu', 'Room service'],
  OrderscreenPage: ['page-orderscreen', 'Menu', 'Take away'],
  MenuPreviewComponent: ['menu-priview', 'Menu', 'Take away', 'Menu preview'],
  OrderInformationComponent: ['order-information', 'Menu', 'Dine-in', '.table-tile .body'],
  DashboardPage: ['page-dashboard', 'Menu', 'Dashboard'],
  ChartDetailPage: ['page-chart-detail', 'Menu', 'Dashboard', 'Sales'],
  CashierReportPage: ['page-cashier-report', 'Menu', 'Cashier report'],
  AccountLookupPage: ['page-account-lookup', 'Menu', 'Account lookup'],
  CashieringPage: ['page-cashering', 'Menu', 'Account lookup', 'page-account-lookup .link'],
  TransactionLockModal: ['transaction-lock', 'Menu', 'Transaction locks'],
  ShiftManagerPage: ['page-shift-manager', 'Menu', 'Shift manager'],
  DayClosePage: ['page-dayclose', 'Menu', 'Day close'],
  DayCloseStepsPage: ['page-dayclose-orders-listing', 'Menu', 'Day close', 'Audit'],
  ItemLookupPage: ['page-item-lookup', 'Menu', 'Item lookup'],
  GuestDatabasePage: ['page-guest-database', 'Menu', 'Guests'],
  ShortcutListComponent: ['shortcut-list', 'Menu', 'Keyboard shortcuts'],
  AppInfoPage: ['app-info', 'Help', 'App information'],
  ChangePasswordComponent: ['change-password', '[title^=Maya]', 'Change password'],
  DownloadApplicationPage: ['page-download-application', '[title^=Maya]', 'Download the app'],
} satisfies Partial<Record<PageName, Road>>;

/** On a terminal in the Garden Bar, which delivers and takes guests' orders. */
export const BAR = {
  DeliveryManagerPage: ['page-delivery-manager', 'Menu', 'Delivery manager'],
  PortalDeliveryStatusModal: ['delivery-status', 'Online orders'],
  ContactlessOrdersPage: ['contactless', 'Contactless Orders'],
  BlockedDeviceListModal: ['contactless-block-list', 'Menu', 'Blocked devices'],
} satisfies Partial<Record<PageName, Road>>;

/** In the web build, for the manager in the Central Store. */
export const STORE = {
  ReportPage: ['page-report', 'Menu', 'Reports'],
  PurchaseOrderPage: ['page-purchase-order', 'Menu', 'Purchase orders'],
  NewPoFormPage: ['page-new-po-form', 'Menu', 'Purchase orders', 'page-purchase-order [title^=Add]'],
  GoodReceiptNotePage: ['page-good-receipt-note', 'Menu', 'Goods receipt'],
  NewGrnFormPage: ['page-new-grn-form', 'Menu', 'Goods receipt', 'page-good-receipt-note [title^=Add]'],
  GoodsReturnPage: ['page-goods-return', 'Menu', 'Goods return'],
  NewGoodsReturnFormPage: [
    'page-new-goods-return-form',
    'Menu',
    'Goods return',
    'page-goods-return [title^=Add]',
  ],
  IndentPage: ['page-indent', 'Menu', 'Indent'],
  NewIndentFormPage: ['page-new-indent-form', 'Menu', 'Indent', 'page-indent [title^=Add]'],
  StockTransferPage: ['page-stock-transfer', 'Menu', 'Stock transfer'],
  NewStockTransferFormPage: [
    'page-new-st-form',
    'Menu',
    'Stock transfer',
    'page-stock-transfer [title^=Add]',
  ],
  PhysicalStockPage: ['page-physical-stock', 'Menu', 'Physical stock'],
  NewPhysicalStockFormPage: [
    'page-new-ps-form',
    'Menu',
    'Physical stock',
    'page-physical-stock [title^=Add]',
  ],
  InvVoucherExportComponent: [
    'inv-voucher-export',
    'Menu',
    'Physical stock',
    'page-physical-stock [title^=Export]',
  ],
  StockAdjustmentPage: ['page-stock-adjustment', 'Menu', 'Stock adjustment'],
  NewStockAdjustmentFormPage: [
    'page-new-sa-form',
    'Menu',
    'Stock adjustment',
    'page-stock-adjustment [title^=Add]',
  ],
  ManufacturingPage: ['page-manufacturing', 'Menu', 'Manufacturing'],
  NewManufactureFormPage: [
    'page-new-manufacture-form',
    'Menu',
    'Manufacturing',
    'page-manufacturing [title^=Add]',
  ],
  MarketListPage: ['page-market-list', 'Menu', 'Market list'],
  NewMarketListFormPage: ['page-new-ml-form', 'Menu', 'Market list', 'page-market-list [title^=Add]'],
  ItemConsolidatePage: [
    'page-item-consolidate',
    'Menu',
    'Indent',
    'Received',
    'page-indent tr:has(.tag.go) th button',
    'Consolidate',
  ],
} satisfies Partial<Record<PageName, Road>>;

/** Runs in any browser's page: presses what the step names, and tells whether a finger could reach it. */
export const pressing = (step: string): string => `(() => {
  const sought = ${JSON.stringify(step)};
  const named = (one) => (one.ariaLabel || one.title || one.innerText.trim()).replace(/\\p{Script=Greek}/gu, '') === sought;
  const found = ${/[.[]/.test(step)}
    ? [...document.querySelectorAll(sought)]
    : [...document.querySelectorAll('button:enabled:not([aria-disabled=true]), ion-button, [role=option]')].filter(named);
  const shown = found.find((one) => one.checkVisibility());
  shown?.scrollIntoView({ block: 'center' });
  const { x, y, width, height } = shown?.getBoundingClientRect() ?? {};
  const isFree = !!shown?.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  if (isFree) shown.click();
  return isFree;
})()`;

export async function press(page: Page, name: string, ...presses: string[]): Promise<void> {
  for (const step of presses) {
    await expect(page.locator('.loader')).toHaveCount(0);
    await expect.poll(() => page.evaluate<boolean>(pressing(step)), `${name}: ${step}`).toBe(true);
  }
}
