import {
  type EnvironmentProviders,
  ErrorHandler,
  inject,
  provideAppInitializer,
  provideBrowserGlobalErrorListeners,
  type Provider,
  provideZoneChangeDetection,
} from '@angular/core';
import { provideIonicAngular } from '@ionic/angular/provide';
import { AppErrorHandler } from './core/app-error-handler.ts';
import { provideLater } from './core/later.ts';
import { BusyScreen, UserMessages } from './core/ports.ts';
import { OrderBooks } from './core/sync/order-books.ts';
import { ItemDialogs } from './order/items/item-dialogs.ts';
import {
  CardRefunds,
  FiscalPrinters,
  GuestChannel,
  OrderPrinter,
  OutletChannel,
  SettlementDialog,
} from './order/ports.ts';
import { LazyItemDialogs } from './pages/lazy-item-dialogs.ts';
import { OrderDetails } from './services/online-orders/order-details.ts';
import { ReprintDialog } from './services/order-actions/reprint-dialog.ts';
import { RegroupEditors } from './services/regroup/regroup-editors.ts';
import { WindowGuard } from './shell/window-guard.service.ts';
import { AlertService } from './ui/alert/alert.service.ts';
import { LoaderService } from './ui/loader/loader.service.ts';
import { ManagerCheck } from './ui/manager/manager-check.ts';

/** The framework's settings, and who answers for the abstract classes that lower layers declare. */
export const appProviders: (Provider | EnvironmentProviders)[] = [
  provideZoneChangeDetection({ eventCoalescing: true }),
  provideIonicAngular({ mode: 'md', animated: false, scrollAssist: false, rippleEffect: false }),
  provideBrowserGlobalErrorListeners(),
  { provide: ErrorHandler, useClass: AppErrorHandler },
  // Both are in the start anyway, and "No Internet" must not need the network.
  { provide: UserMessages, useExisting: AlertService },
  { provide: BusyScreen, useExisting: LoaderService },
  provideLater(ManagerCheck, async () => (await import('./services/session/auth.service.ts')).AuthService),
  provideLater(OrderPrinter, async () => (await import('./print/print.service.ts')).PrintService),
  provideLater(OrderBooks, async () => (await import('./order/roads/outside-books.ts')).OutsideBooks),
  provideLater(
    RegroupEditors,
    async () => (await import('./pages/shared/division/regroup-dialogs.ts')).RegroupDialogs,
  ),
  provideLater(
    OrderDetails,
    async () => (await import('./pages/online-order-detail/online-order-detail.modal.ts')).OrderDetailDialogs,
  ),
  provideLater(ReprintDialog, async () => (await import('./pages/reprint/reprint.modal.ts')).ReprintOpener),
  provideLater(
    OutletChannel,
    async () => (await import('./services/sockets/socket.service.ts')).SocketService,
  ),
  provideLater(
    SettlementDialog,
    async () => (await import('./pages/settlement/settlement-dialogs.ts')).SettlementDialogs,
  ),
  provideLater(
    CardRefunds,
    async () => (await import('./services/settlement/payment-gateway.service.ts')).PaymentGatewayService,
  ),
  provideLater(
    FiscalPrinters,
    async () => (await import('./services/settlement/fiscal-printer.service.ts')).FiscalPrinterService,
  ),
  provideLater(
    GuestChannel,
    async () =>
      (await import('./services/online-orders/notification-system.service.ts')).NotificationSystemService,
  ),
  { provide: ItemDialogs, useClass: LazyItemDialogs },
  provideAppInitializer(() => inject(WindowGuard).start()),
];
