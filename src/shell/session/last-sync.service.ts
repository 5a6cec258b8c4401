import { inject, Injectable } from '@angular/core';
import { EventBus } from '../../core/event-bus.ts';
import { OrderSyncService } from '../../core/sync/order-sync.service.ts';

export type LastSyncOutcome = 'sent' | 'error' | 'blocked';

/** The synchronisation before the device leaves a session or an outlet, its user a shift, or the outlet its day. */
@Injectable({ providedIn: 'root' })
export class LastSyncService {
  private readonly eventListener = inject(EventBus);
  private readonly syncService = inject(OrderSyncService);

  /** A run that is under way may have missed the newest order: it is waited for, and followed by one of our own. */
  run(caller: 'logout' | 'outletChange' | 'shiftEnd' | 'dayClose'): Promise<LastSyncOutcome> {
    return new Promise((resolve) => {
      const end = (outcome: LastSyncOutcome) => {
        for (const stop of listeners) stop();
        resolve(outcome);
      };
      const listeners = [
        this.eventListener.subscribe('app:block', ({ block }) => block && end('blocked')),
        this.eventListener.subscribe('app:callFromSyncService', ({ action, value }) => {
          if (action === 'alreadyInProgress') return;
          if (action === 'error') end('error');
          else if (value === caller) end('sent');
          else this.syncService.startSyncProcess(caller);
        }),
      ];
      this.syncService.startSyncProcess(caller);
    });
  }
}
