import { type ErrorHandler, inject, Injectable, Injector } from '@angular/core';
import { AppPlatform } from '../platform/app-platform.ts';
import { DatabaseService } from './database/database.service.ts';
import { BusyScreen } from './ports.ts';

/** Takes what nothing else caught, so that a failed operation doesn't leave its busy indicator up. */
@Injectable()
export class AppErrorHandler implements ErrorHandler {
  // Services are looked up late: nearly everything that they need, needs this handler.
  private readonly injector = inject(Injector);

  handleError(error: unknown): void {
    // A layout that settles a frame late is no failure.
    if (error instanceof Error && error.message.includes('ResizeObserver loop')) return;
    // An empty rejection was cancelled or has been told.
    if (error) {
      console.warn('--- Error handler ---');
      console.error(error);
    }
    try {
      this.injector.get(BusyScreen).closeLoader();
      if (error && !AppPlatform.isWeb) this.injector.get(DatabaseService).logIt('ERROR', error, 'UNEXPECTED');
    } catch (further) {
      console.error(further);
    }
  }
}

declare const Zone: Record<string, unknown> & { __symbol__(name: string): string };

/**
 * Promises that reject outside Angular's zone, as in timers and listeners that spare change detection.
 * Zone.js raises no `unhandledrejection` event for them and would only print them.
 */
export function takeStrayRejections(handle: (reason: unknown) => void): void {
  Zone[Zone.__symbol__('ignoreConsoleErrorUncaughtError')] = true;
  Zone[Zone.__symbol__('unhandledPromiseRejectionHandler')] = handle;
}
