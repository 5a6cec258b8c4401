/*
 * Maps the name of each page or dialog to a dynamic import, and derives the types of names and
 * parameters from that one table. The navigator gives a name to `loadPage` and puts the class it
 * gets on its stack, while the popovers hand the promise of the class to the modal service.
 * `preloadPages` fetches some modules ahead without showing them, and `isPage` tests a name that
 * the compiler can't vouch for.
 */
import type { Type } from '@angular/core';
import { loadOwnCaptions } from '../core/texts/text.ts';

/** Every page by its class name, and the dialogs that the shell opens; each is loaded when first shown. */
const pages = {
  // A key must be the exact name under which its module exports the class, because `loadPage`
  // looks the class up by it. If the two differ, `PageClass` becomes `never` for that name.
  // Renaming a page's class therefore means renaming its key here and every use of the name.
  LoginPage: () => import('../pages/login/login.page.ts'),
  TerminalOutletPage: () => import('../pages/terminal-outlet/terminal-outlet.page.ts'),
  ShiftStartPage: () => import('../pages/shift-start/shift-start.page.ts'),
  ShiftManagementPage: () => import('../pages/shift-management/shift-management.page.ts'),
  ShiftManagerPage: () => import('../pages/shift-manager/shift-manager.page.ts'),
  DayClosePage: () => import('../pages/day-close/day-close.page.ts'),
  DayCloseStepsPage: () => import('../pages/day-close-steps/day-close-steps.page.ts'),
  BulkDayClosePage: () => import('../pages/day-close-bulk/bulk-day-close.page.ts'),
  ForgotPasswordPage: () => import('../pages/forgot-password/forgot-password.page.ts'),
  ResetPasswordPage: () => import('../pages/reset-password/reset-password.page.ts'),
  ExpirePasswordPage: () => import('../pages/expire-password/expire-password.page.ts'),
  ChangePasswordComponent: () => import('../pages/change-password/change-password.component.ts'),
  LockScreenComponent: () => import('../pages/lock-screen/lock-screen.component.ts'),
  OrderscreenPage: () => import('../pages/order-screen/order-screen.page.ts'),
  PeripheralSettingsPage: () => import('../pages/peripheral-settings/peripheral-settings.page.ts'),
  DineInPage: () => import('../pages/dine-in/dine-in.page.ts'),
  AccountLookupPage: () => import('../pages/account-lookup/account-lookup.page.ts'),
  CashieringPage: () => import('../pages/cashiering/cashiering.page.ts'),
  TransactionLockModal: () => import('../pages/transaction-lock/transaction-lock.modal.ts'),
  ReprintModal: () => import('../pages/reprint/reprint.modal.ts'),
  MenuPreviewComponent: () => import('../pages/menu-preview/menu-preview.component.ts'),
  OrderInformationComponent: () => import('../pages/order-information/order-information.component.ts'),
  ContactlessOrdersPage: () => import('../pages/contactless/contactless-orders.page.ts'),
  BlockedDeviceListModal: () => import('../pages/blocked-devices/blocked-device-list.modal.ts'),
  RoomServicePage: () => import('../pages/room-service/room-service.page.ts'),
  DeliveryManagerPage: () => import('../pages/delivery-manager/delivery-manager.page.ts'),
  PortalDeliveryStatusModal: () => import('../pages/portal-delivery-status/portal-delivery-status.modal.ts'),
  OrderSummaryPage: () => import('../pages/order-summary/order-summary.page.ts'),
  PurchaseOrderPage: () => import('../pages/purchase-order/purchase-order.page.ts'),
  NewPoFormPage: () => import('../pages/purchase-order-form/new-po-form.page.ts'),
  PhysicalStockPage: () => import('../pages/physical-stock/physical-stock.page.ts'),
  NewPhysicalStockFormPage: () => import('../pages/new-ps-form/new-ps-form.page.ts'),
  StockAdjustmentPage: () => import('../pages/stock-adjustment/stock-adjustment.page.ts'),
  NewStockAdjustmentFormPage: () => import('../pages/new-sa-form/new-sa-form.page.ts'),
  ManufacturingPage: () => import('../pages/manufacturing/manufacturing.page.ts'),
  NewManufactureFormPage: () => import('../pages/new-manufacture-form/new-manufacture-form.page.ts'),
  MarketListPage: () => import('../pages/market-list/market-list.page.ts'),
  NewMarketListFormPage: () => import('../pages/new-ml-form/new-ml-form.page.ts'),
  GoodReceiptNotePage: () => import('../pages/good-receipt-note/good-receipt-note.page.ts'),
  NewGrnFormPage: () => import('../pages/new-grn-form/new-grn-form.page.ts'),
  GoodsReturnPage: () => import('../pages/goods-return/goods-return.page.ts'),
  NewGoodsReturnFormPage: () => import('../pages/new-goods-return-form/new-goods-return-form.page.ts'),
  IndentPage: () => import('../pages/indent/indent.page.ts'),
  NewIndentFormPage: () => import('../pages/new-indent-form/new-indent-form.page.ts'),
  StockTransferPage: () => import('../pages/stock-transfer/stock-transfer.page.ts'),
  NewStockTransferFormPage: () => import('../pages/new-st-form/new-st-form.page.ts'),
  ItemConsolidatePage: () => import('../pages/item-consolidate/item-consolidate.page.ts'),
  InvVoucherExportComponent: () => import('../pages/inv-voucher-export/inv-voucher-export.component.ts'),
  DashboardPage: () => import('../pages/dashboard/dashboard.page.ts'),
  ChartDetailPage: () => import('../pages/dashboard/chart-detail.page.ts'),
  ItemLookupPage: () => import('../pages/item-lookup/item-lookup.page.ts'),
  GuestDatabasePage: () => import('../pages/guest-database/guest-database.page.ts'),
  PrivilegeAccessPage: () => import('../pages/privilege-access/privilege-access.page.ts'),
  TermsAndConditionComponent: () => import('../pages/terms-and-condition/terms-and-condition.component.ts'),
  FeatureAnnouncementComponent: () =>
    import('../pages/feature-announcement/feature-announcement.component.ts'),
  DownloadApplicationPage: () => import('../pages/download-application/download-application.page.ts'),
  CustomReceiptComponent: () => import('../pages/custom-receipt/custom-receipt.component.ts'),
  DownloadPdfComponent: () => import('../pages/download-pdf/download-pdf.component.ts'),
  ReportPage: () => import('../pages/report/report.page.ts'),
  CashierReportPage: () => import('../pages/cashier-report/cashier-report.page.ts'),
  AppInfoPage: () => import('../pages/app-info/app-info.page.ts'),
  ShortcutListComponent: () => import('../ui/shortcuts/shortcut-list.component.ts'),
};

/**
 * Taken from the table itself, so a new entry is at once a valid `PageName`, and its parameters
 * are checked against the fields of its class.
 */
type Pages = typeof pages;
export type PageName = keyof Pages;

/**
 * Looks at the table's own keys alone. The `in` operator would also accept inherited names such as
 * 'toString', and the navigator uses this test on a text read back from session storage.
 */
export const isPage = (name: string): name is PageName => Object.hasOwn(pages, name);

/** The class of a page, found in its module under the page's own name. */
type PageClass<N extends PageName> =
  Awaited<ReturnType<Pages[N]>> extends Record<N, Type<infer C>> ? C : never;

/** What a page may be given: its own public fields. */
export type PageParams<N extends PageName> = Partial<PageClass<N>>;

/** What a guest is waiting behind. Everything else is loaded when it is first shown. */
const AT_ONCE: PageName[] = [
  'OrderscreenPage',
  'OrderInformationComponent',
  'OrderSummaryPage',
  'DineInPage',
  'ReprintModal',
  'LockScreenComponent',
];

/** One after the other, so that no tap waits behind them. What fails here is reported when it is opened. */
export async function preloadPages(): Promise<void> {
  // The captions come before the pages because `loadPage` waits for them with each page but the
  // login. Here and below a failed load becomes undefined, so it neither stops the ones after it
  // nor rejects the promise that the caller holds.
  await loadOwnCaptions().catch(() => undefined);
  // The `await` inside the loop is what keeps the loads in sequence, in the order of `AT_ONCE`.
  // Only the module is fetched: `beforeShown` isn't called and no page is made. A module that has
  // loaded stays with the module loader, so a later `loadPage` for it needn't fetch it again.
  for (const name of AT_ONCE) await pages[name]().catch(() => undefined);
  // The first kitchen ticket may be due when the network has gone, and before the cache is filled.
  await import('../print/print.service.ts').catch(() => undefined);
}

/** A page's file may export `beforeShown`, for what must be waited for before the page is made. */
export async function loadPage<N extends PageName>(name: N): Promise<Type<PageClass<N>>> {
  // Called without `await`, so that the captions and the page's module load side by side. The
  // login page does without them, and `Promise.all` takes the undefined as already settled. For
  // any other page a failure of the captions rejects the whole call, even when the module has
  // arrived.
  const texts = name === 'LoginPage' ? undefined : loadOwnCaptions();
  const [loaded] = await Promise.all([pages[name](), texts]);
  // While `name` is still generic, TypeScript can't work out that the module holds a class under
  // that same name. The cast asserts it without a check at run time, so a wrong key would only
  // show as an undefined class at the end.
  const module = loaded as unknown as Record<N, Type<PageClass<N>>> & {
    beforeShown?: () => Promise<void>;
  };
  // Runs on each call, also for a module that was loaded long ago, so it can prepare anew each
  // time the page is opened. If it rejects, no class is returned: `setRoot` then clears its
  // `coming` and leaves the names and the stack as they were, and `push` adds nothing.
  await module.beforeShown?.();
  return module[name];
}
