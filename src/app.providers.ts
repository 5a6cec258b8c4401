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
import { PendingPostings } from './core/sync/pending-postings.ts';
import { WebUpdateService } from './core/update/web-update.service.ts';
import { ItemDialogs } from './order/items/item-dialogs.ts';
import { LazyPendingPostings } from './order/roads/hotel/lazy-pending-postings.ts';
import { LazyItemDialogs } from './pages/lazy-item-dialogs.ts';
import { LazyManagerCheck } from './services/session/lazy-manager-check.ts';
import { ManagerCheck } from './ui/manager/manager-check.ts';

/** The framework's settings, and who answers for the abstract classes that lower floors declare. */
export const appProviders: (Provider | EnvironmentProviders)[] = [
  provideZoneChangeDetection({ eventCoalescing: true }),
  provideIonicAngular({ mode: 'md', animated: false, scrollAssist: false, rippleEffect: false }),
  provideBrowserGlobalErrorListeners(),
  { provide: ErrorHandler, useClass: AppErrorHandler },
  { provide: ManagerCheck, useClass: LazyManagerCheck },
  { provide: PendingPostings, useClass: LazyPendingPostings },
  { provide: ItemDialogs, useClass: LazyItemDialogs },
  provideAppInitializer(() => inject(WebUpdateService).start()),
];
